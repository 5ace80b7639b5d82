#pragma once

#include <initializer_list>
#include <string_view>

namespace vh::app {

struct Shell;

// Plays movies of the installation, such as "3.zrb", one after the other while the menu's music keeps quiet.
// Each can be skipped, and one that is missing is passed over.
void playMovies(Shell& shell, std::initializer_list<std::string_view> names);

// Plays the guilds' marks, and at the first start the intro too.
void playOpeningMovies(Shell& shell);

}  // namespace vh::app
