/*
 * Checks decisions made at the start of the program: which arguments are accepted, where the game
 * data comes from and how processor groups are divided. The folder test is one sequence, in which
 * the settings and the queue of answers carry over from step to step.
 */
#include "app/cpu_plan.h"
#include "app/data_folder.h"
#include "app/launch_options.h"
#include "app/start_failure.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"
#include "ui/settings/settings_store.h"

#include <gtest/gtest.h>

namespace vh::app {
namespace {

using Arguments = std::vector<std::string>;

TEST(ReleaseGate, TakesThreeOptionsAndRefusesAllElse) {
    // No exit code means that the start goes on. "--data" takes the next word as its value
    // whatever it is, so "--version" is a folder in the second row, while "-h" in the third is an
    // option.
    const std::pair<Arguments, std::optional<int>> cases[] = {
        {{}, std::nullopt},
        {{"--data", "--version"}, std::nullopt},
        {{"--data", "x", "-h"}, 0},
        {{"--data"}, 2},
        {{"menu"}, 2},
    };
    for (const auto& [arguments, exitCode] : cases) EXPECT_EQ(releaseGate(arguments).exitCode, exitCode);

    const Arguments all{"--data", "a", "--play-map", "m", "--data", "b", "--game-mod", "p"};
    EXPECT_EQ(releaseGate(all).dataDir, "b");
    // A restart keeps both "--data" pairs in order, so the later one wins again, and drops the
    // other options with their values.
    EXPECT_EQ(clientRestartArguments(all), (Arguments{"--data", "a", "--data", "b"}));
}

TEST(DataFolder, ComesFromTheFirstSourceThatHasOneAndIsRemembered) {
    const test::TempFolder home;
    SettingsStore settings(home.path / "settings.ini");
    const std::filesystem::path demo = std::filesystem::absolute(test::demoInstallation());
    Arguments answers;
    int refusals = 0;
    const FolderPrompt prompt{[&](const std::string&, const std::string&) {
                                  // Answers are taken from the back, so a list is written in
                                  // reverse.
                                  const std::string next = answers.back();
                                  answers.pop_back();
                                  return next;
                              },
                              [&](const std::string&, const std::string&) { ++refusals; }};

    // A named folder without data fails at once, although the second argument would have served.
    EXPECT_THROW(resolveDataDir(home.path, demo, settings, prompt), StartFailure);
    EXPECT_EQ(resolveDataDir("", demo, settings, prompt).source, DataDirSource::LocalDirectory);
    // The prompt first gets a folder without data, which is refused once, and then an empty
    // answer, which ends the start and leaves the setting empty.
    answers = {"", home.path};
    EXPECT_THROW(resolveDataDir("", home.path, settings, prompt), StartFailure);
    EXPECT_EQ(refusals, 1);
    EXPECT_EQ(settings.value.dataDir, "");

    try {
        resolveDataDir("", home.path, settings,
                       {[](const std::string&, const std::string&) -> std::string {
                            throw std::runtime_error("no dialog here");
                        },
                        prompt.refuse});
        ADD_FAILURE() << "started without data";
    } catch (const StartFailure& failure) {
        // The text of the prompt's own error must reach the player.
        EXPECT_TRUE(failure.boxText.find("no dialog here") != std::string::npos) << failure.boxText;
    }

    answers = {demo};
    EXPECT_EQ(resolveDataDir("", home.path, settings, prompt).lockedNote(), "");
    // A second store on the same file shows that the choice was written to disk. No answers are
    // left, so it has to come from there.
    SettingsStore nextStart(home.path / "settings.ini");
    EXPECT_EQ(resolveDataDir("", home.path, nextStart, prompt).source, DataDirSource::SavedSetting);
    EXPECT_EQ(nextStart.value.dataDir, demo);
}

TEST(CcdPlan, GivesTheGameTheLargestCacheAndHalvesAGroupThatIsShared) {
    std::vector<platform::Ccd> groups(2);
    groups[0].cpus = {0, 1}, groups[0].performanceCores = 8, groups[0].l3 = 32;
    groups[1].cpus = {2, 3}, groups[1].performanceCores = 7, groups[1].l3 = 96;
    Settings settings;
    // Without the pin setting there is no plan, and below, a single group gives none either.
    EXPECT_FALSE(planCcds(settings, groups, true));

    settings.ccdPin = true;
    EXPECT_FALSE(planCcds(settings, std::span(groups).first(1), true));
    CcdPlan plan = *planCcds(settings, groups, true);
    // Group 1 goes to the game for its cache of 96 against 32, although it has fewer performance
    // cores.
    EXPECT_EQ(std::pair(plan.gameCpus, plan.serverCpus), std::pair(groups[1].cpus, groups[0].cpus));

    settings.ccdServer = 1;
    plan = *planCcds(settings, groups, true);
    // Seven performance cores are shared as 4 and 3, with the odd one for the game.
    EXPECT_EQ(std::pair(plan.gameThreads, plan.serverThreads), std::pair(4U, 3U));
}

}  // namespace
}  // namespace vh::app
