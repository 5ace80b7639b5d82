#pragma once

#include "data/text/tdf.h"

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Keys whose spelling nobody has yet checked against an owner's installation. One that an installation does
// not have is found there by what its values mean, except for plain numbers, which could mean anything. To
// correct a guess, change it here and nowhere else.
namespace vh::guessed {

// gamedata/sidedata.tdf: the name that unit files give the side, the beginning of its unit names, and the
// unit it starts with.
constexpr const char *sideName = "name", *sidePrefix = "prefix", *sideCommander = "commander";

// gamedata/moveinfo.tdf: the name that unit files give the class.
constexpr const char* moveClassName = "name";

// units/*.fbi: three weapons, the one that goes off when the player destroys the unit, the movement class,
// and the model of a unit that has none of its own name.
constexpr const char* weapon[] = {"weapon1", "weapon2", "weapon3"};
constexpr const char *selfDestructAs = "selfdestructas", *movementClass = "movementclass",
                     *objectName = "objectname";
// Numbers: how far from south a new unit may face, and the speeds at which its script changes gait.
constexpr const char *headingSpread = "headingspread", *moveRate1 = "moverate1", *moveRate2 = "moverate2";

}  // namespace vh::guessed

namespace vh::tdf {

// What a value says for or against its key being the one that is searched for.
struct Clue {
    const Node& section;
    const std::string &key, &value;
};

// Finds out how one installation spells the guessed keys of sections of one kind, and gives their values the
// guessed names, so that no reader has to know.
class Spelling {
  public:
    using Sections = std::vector<Node*>;
    using Fits = std::function<bool(const Clue& clue)>;

    // `files` tells a reader of the log where the keys stand. `known` keys have another meaning for certain.
    Spelling(std::string files, std::set<std::string, std::less<>> known)
        : where(std::move(files)), taken(std::move(known)) {}

    // In sections where the guess has no value that fits, the key that fits most of them stands in for it.
    // It must fit more sections than the guess does: a few may agree with a wrong guess by chance, and a few
    // with any other key. No key is found twice.
    void settle(std::string_view guess, const Sections& sections, const Fits& fits);
    // From now on passes over keys that only repeat this one.
    void passOverEchoesOf(std::string_view key, const Sections& sections);

  private:
    std::string where;
    std::set<std::string, std::less<>> taken;
};

}  // namespace vh::tdf
