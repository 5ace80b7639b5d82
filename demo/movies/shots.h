#pragma once

#include "demo/movies/reel.h"
#include "demo/screens/vista.h"

#include <string>
#include <vector>

namespace vh::demo {

// The marks of the two guilds: a brass wheel that turns, and a slate that catches the light.
Shot guildMarks(double seconds);
// The camera crosses a chart of the land, on which the two armies march to meet.
Shot marchOverTheChart(double seconds);
// Three machines of a side turn on their stands.
Shot parade(double seconds, std::size_t side);

struct Tableau {
    const Mood& mood;
    std::vector<std::size_t> armies;  // the aircraft of the first fly past
    std::string heading, caption;
};
// The landscape of the menus, with words that come up over it.
Shot tableau(double seconds, const Tableau& scene);

}  // namespace vh::demo
