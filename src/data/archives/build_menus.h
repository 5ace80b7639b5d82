#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {

class Vfs;

// What each builder can make, in the order of its menu. All names are in lower case.
using BuildMenus = std::map<std::string, std::vector<std::string>>;

// Tells the names of units, in lower case, from other words.
using IsUnit = std::function<bool(const std::string& name)>;

// Reads the lists below a folder. No document gives their form, so several are understood: a section or a
// file that is called like its builder and names units under any keys or as keys, or a folder that is called
// like it and has a file for each unit. Adds a line to `faults` for each file that cannot be read.
BuildMenus readBuildLists(const Vfs& data, std::string_view folder, const IsUnit& isUnit,
                          std::vector<std::string>& faults);

// The whole menu of a builder. Its units stand on its screens, guis/<builder>1.gui and so on, whose buttons
// are called like them; its list may hold all of them too, or only what add-ons have brought since.
std::vector<std::string> buildMenuOf(const std::string& builder, const BuildMenus& lists, const Vfs& data,
                                     const IsUnit& isUnit);

}  // namespace vh::hpi
