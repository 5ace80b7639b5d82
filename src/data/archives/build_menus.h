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
// file that is called like its builder and names units under any keys, or a folder that is called like it and
// has a file for each unit. Adds a line to `faults` for each file that cannot be read.
BuildMenus readBuildMenus(const Vfs& data, std::string_view folder, const IsUnit& isUnit,
                          std::vector<std::string>& faults);

// Reads a menu off the builder's screens, guis/<builder>1.gui and so on, whose buttons are called like the
// units that they build.
std::vector<std::string> readBuildPages(const Vfs& data, const std::string& builder, const IsUnit& isUnit);

}  // namespace vh::hpi
