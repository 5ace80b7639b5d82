#pragma once

#include <string>
#include <string_view>

namespace vh::hpi {
class Vfs;
}

// The sides of the game, one table for the whole process. Every access copies: another thread may load a
// data set, and with it the table, at any time.
namespace vh::sides {

struct Side {
    std::string name;
    std::string prefix;     // of its unit names, lower case
    std::string commander;  // unit name, lower case
};

unsigned load(const hpi::Vfs& data);  // keeps the old table on any fault; the count afterwards
int count();                          // at least 1
Side at(int index);                   // out of range: the nearest
int find(std::string_view name);      // by name, else by prefix; -1 = none
std::string commander(int index);
std::string lowerPrefix(int index);
bool isCommander(std::string_view typeName);

}  // namespace vh::sides
