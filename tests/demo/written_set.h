#pragma once

#include "base/ascii.h"
#include "demo/installation.h"

#include <map>
#include <set>
#include <string>
#include <vector>

// The files of the demo as a stranger would read them: small readers that share no code with the writers, nor
// with the readers of the game.
namespace vh::test {

struct Text {
    std::map<std::string, std::string> values;
    std::vector<std::pair<std::string, Text>> sections;

    std::string operator[](const std::string& key) const {
        const auto found = values.find(key);
        return found == values.end() ? "" : found->second;
    }
    double number(const std::string& key) const { return std::atof((*this)[key].c_str()); }
    const Text* section(const std::string& name) const {
        for (const auto& [own, text] : sections)
            if (own == name) return &text;
        return nullptr;
    }
};

// Names and keys in lower case.
Text readText(ByteView bytes);

// Names of the sequences.
std::set<std::string> readAnimation(ByteView bytes);

struct Model {
    std::set<std::string> pieces, textures;
};
Model readModel(ByteView bytes);

struct ScriptFile {
    std::set<std::string> functions, pieces, sounds;
    std::vector<std::uint32_t> code;

    // A place where the script sets one of its unit's values to a constant.
    bool sets(std::uint32_t value, std::uint32_t constant) const;
};
ScriptFile readScript(ByteView bytes);

struct WrittenSet {
    std::map<std::string, Bytes> files;  // by lower-case path
    std::map<std::string, Text> units, weapons, features, moveClasses, soundClasses;
    std::set<std::string> textures;  // of models

    explicit WrittenSet(const demo::Files& written);
    bool has(const std::string& path) const { return files.contains(path); }
    std::set<std::string> sequences(const std::string& animation) const;
};

// The whole demo, made once.
const WrittenSet& writtenSet();

}  // namespace vh::test
