#include "demo/content/plans.h"

#include "demo/content/units.h"

namespace vh::demo {
namespace {

// A line with a $ is written for the unit of each side, and left out as long as the set lacks it. A weight is
// a factor of at most 1: to favour some units, lower all others.
constexpr std::string_view everywhere =
    R"(# The computer player's taste, used on every map that names no other.
plan easy
weight AIR 0.5
plan any
// The next two lines are here to be read over.
favour $tnk 2
weight WOOD 1.0x
)";

constexpr std::string_view islands = R"(# For maps with more water than land.
plan any
weight $shp 1   # named alone, a unit keeps its weight whatever its group gets
weight $sub 1
weight $bar 1
weight $hov 1
weight MOBILE 0.4
)";

// What is too much of a good thing anywhere.
constexpr std::string_view limits = R"(plan easy
limit $nuk 0
limit $ant 0
limit $gun 0
plan medium hard
weight $wlk 0.7 # an army of tanks beats all others of its price
weight $hov 0.6
weight $art 0.3
weight $aac 0.2
weight $sct 0.1
weight $jam 0.1
limit $gun 1    # one is enough to be hated
limit $nuk 2
plan any
limit $jam 2    # each takes all the power of a roof
limit $wri 2
limit $kam 0    # only a person knows when to set it off
)";

Bytes written(const std::string& lines) {
    std::string_view text = lines;
    std::string out;
    while (!text.empty()) {
        const std::string line(text.substr(0, text.find('\n') + 1));
        text.remove_prefix(line.size());
        const std::size_t mark = line.find('$');
        if (mark == std::string::npos) {
            out += line;
        } else if (inSet(line.substr(mark + 1, 3))) {
            for (const Side& side : sides) out += std::string(line).replace(mark, 1, side.prefix);
        }
    }
    const ByteView bytes = viewOf(out);
    return {bytes.begin(), bytes.end()};
}

}  // namespace

void addPlans(Files& files) {
    files["ai/default.txt"] = written(std::string(everywhere).append(limits));
    files["ai/islands.txt"] = written(std::string(islands).append(limits));
}

}  // namespace vh::demo
