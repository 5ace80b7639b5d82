// Units that go with others or make room for them, played by commands alone.

#include "sim/core/cells.h"
#include "tests/support/play.h"

namespace vh::sim {
namespace {

using net::Cmd;
using test::Play;

constexpr PathfindingMode bothModes[] = {PathfindingMode::Retail, PathfindingMode::Rirozo};

TEST_F(Play, GuardsFollowAWardThatDrivesAway) {
    for (const PathfindingMode mode : bothModes) {
        for (const int guards : {4, 32}) {
            SCOPED_TRACE(testing::Message() << guards << " guards, mode " << static_cast<int>(mode));
            match.pathfinding = mode;
            match.begin("plainfield", 2);
            const std::int32_t ward = add("tartnk", 300, 300);
            const std::vector<std::int32_t> ids = match.addRows("tartnk", guards, 8, 400, 300, 40);
            for (const std::int32_t id : ids) tell(id, Cmd::Guard, ward);
            run(900);
            send(ward, Cmd::Move, 900, 850);
            run(3000);
            EXPECT_GT(unit(ward).x, Fixed::fromInt(800));
            for (const std::int32_t id : ids)
                EXPECT_LT(distanceSq(unit(id).x, unit(id).z, unit(ward).x, unit(ward).z), 300 * 300);
        }
    }
}

}  // namespace
}  // namespace vh::sim
