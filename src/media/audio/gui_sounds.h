#pragma once

#include <map>
#include <string>
#include <string_view>

namespace vh::hpi {
class Vfs;
}

// Which sound a button or a panel makes, as "gamedata/allsound.tdf" says.
namespace vh::guisound {

class Table {
  public:
    // Replaces the entries. Throws for a broken text.
    void parse(std::string_view tdfText);
    // The lower-case name, ending in ".wav", of the file under "sounds" for a key in any letter case; empty
    // when the key has none. The first call reads the table from `data`; a missing or broken one stays empty.
    const std::string& fileFor(const hpi::Vfs& data, std::string_view key);

  private:
    std::map<std::string, std::string> entries;  // by lower-case key
    bool loaded = false;
};

// Whether the environment variable VH_GUISOUNDLOG asks for a line about every interface sound.
bool logging();

struct Lookup {
    std::string_view area, detail;  // the part of the interface, and what was pressed there
    std::string_view key, file;
    bool decoded = false, queued = false;
};
// Prints that line, if it is asked for.
void log(const Lookup& lookup);

}  // namespace vh::guisound
