#include "server/ai/brain.h"

namespace vh::ai {

Temper temperOf(net::AiLevel difficulty) {
    using enum net::AiLevel;
    switch (difficulty) {
        case Defensive:
            return {.aggressive = false};
        case Easy:
            return {.level = "easy", .wary = false};
        case Hard:
        case Absurd:
            return {.level = "hard", .buildNukes = true, .buildLongGuns = true, .buildAntiNukes = true};
        case AbsurdlyDefensive:
            return {.aggressive = false, .buildLongGuns = true, .buildAntiNukes = true};
        case Passive:
            return {.level = "easy", .aggressive = false, .wary = false};
        case RetailEasy:
            return {.level = "easy", .smart = false, .wary = false};
        case RetailMedium:
            return {.smart = false, .wary = false};
        case RetailHard:
            return {.level = "hard", .smart = false, .wary = false};
        case Normal:
            break;
    }
    return {};
}

}  // namespace vh::ai
