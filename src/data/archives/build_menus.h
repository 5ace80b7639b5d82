#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {

class Vfs;

// What one builder can make. All names are in lower case.
struct BuildList {
    std::vector<std::string> units;
    bool inOrder = true;  // False when they were found as files in a folder, which have no order.
};
using BuildLists = std::map<std::string, BuildList>;

// Tells the names of units, in lower case, from other words.
using IsUnit = std::function<bool(const std::string& name)>;

// Reads the lists below a folder. No document gives their form, so several are understood: a section or a
// file that is called like its builder and names units under any keys or as keys, or a folder that is called
// like it and has a file for each unit. Adds a line to `faults` for each file that cannot be read.
BuildLists readBuildLists(const Vfs& data, std::string_view folder, const IsUnit& isUnit,
                          std::vector<std::string>& faults);

// The whole menu of a builder. Its units stand on its screens, guis/<builder>1.gui and so on, whose buttons
// are called like them; its list may hold all of them too, or only what add-ons have brought since.
std::vector<std::string> buildMenuOf(const std::string& builder, const BuildLists& lists, const Vfs& data,
                                     const IsUnit& isUnit);

}  // namespace vh::hpi
