#include "app/trace_log.h"

#include "data/scenarios/crt.h"
#include "tests/support/temp_folder.h"

#include <gmock/gmock.h>
#include <sstream>

namespace vh::app {
namespace {

TEST(TraceLog, KeepsEachRecordOnOneLineAndStopsAtItsLimit) {
    const test::TempFolder folder;
    const std::filesystem::path file = scenarioTracePath(folder.path, "maps/My Map/test.kmp");
    EXPECT_EQ(file, folder.path / "playtest-logs" / "My Map.log");
    EXPECT_EQ(scenarioTracePath(folder.path, "test.kmp").filename(), "test.log");

    const std::string records =
        "tick=90 player=1 group=2 FIRED\n"
        R"(tick=90 player=1 group=2 action=1 opcode=13 "All" "\x0a\"\\" "" "" "")"
        "\n";
    ScenarioTraceLog log(file, records.size());
    const crt::Rule rule{13, {"All", "\n\"\\"}};
    log.append(90, 0, 1, -1, nullptr);
    for (int action = 0; action < 3; ++action) log.append(90, 0, 1, action, &rule);

    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_THAT(text.str(),
                testing::EndsWith(".\n" + records + "LOG LIMIT REACHED; further records omitted.\n"));
}

}  // namespace
}  // namespace vh::app
