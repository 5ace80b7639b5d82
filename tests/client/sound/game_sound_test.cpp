/*
 * Checks which sounds, spoken reports and music tracks a match starts, and when. The fixture
 * drives the sound code with a captured match and SDL's dummy driver, then reads the mixer's
 * voices instead of listening. Each reading also stops the voices, so the next one sees only what
 * was started after it. The speech queue and the choice of battle music are tested alone, with
 * made-up ticks and milliseconds in place of a running match.
 */
#include "client/sound/game_sound.h"

#include "tests/support/client/captured_match.h"

#include <SDL_stdinc.h>
#include <gmock/gmock.h>

namespace vh::client {
namespace {

using battlemusic::BattleMusic;

// The map has to start unexplored, or no cell would be unseen for the fog cases.
sim::MatchConfig unexplored() {
    sim::MatchConfig config = test::matchOf(2);
    config.mapExplored = false;
    return config;
}

struct Hearing : testing::Test {
    static GameSound silentOutput(test::CapturedMatch& match) {
        // The driver must be chosen before the sound object is built in the next statement, so
        // that no audio device is needed.
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        return {match.data.vfs, match.messages, 1};
    }

    // The voices that were started since the last call, also those that have ended meanwhile.
    std::vector<audio::Voice> started() {
        const auto mixer = sound.bank.mixer();
        std::vector<audio::Voice> voices;
        std::ranges::copy_if(mixer->voices(), std::back_inserter(voices),
                             [](const audio::Voice& v) { return v.pcm; });
        // Stopping comes after the copy, because it clears the voices that the next call would
        // otherwise count again.
        mixer->stopVoices();
        return voices;
    }
    std::size_t count(const TickEvents& events, std::vector<std::int32_t> selection = {}) {
        sound.listen(match.moment());
        sound.playTick(match.moment(), selection, events);
        return started().size();
    }

    // The match must be declared before the sound, which is built from its files and messages and
    // is destroyed first.
    test::CapturedMatch match{"broadlevels", unexplored()};
    GameSound sound = silentOutput(match);
};

TEST_F(Hearing, AUnitAnswersFromWhereItStandsOrWithAClick) {
    const std::int32_t left = match.add("tartnk", 50, 300), tower = match.add("tarlit", 900, 300);
    match.run(1);
    sound.listen(match.moment());
    sound.voice(match.moment(), left, "select");
    EXPECT_LT(started().at(0).pan.x, -0.8);
    // The tower has no answer to "guard", so the click is played in its place. The unknown unit
    // 999 and the spectator's request must both stay silent, which the one check at the end
    // covers.
    sound.voice(match.moment(), tower, "guard");
    EXPECT_EQ(started().at(0).pcm, sound.bank.load("smlbtn"));
    sound.voice(match.moment(), 999, "select");
    match.viewer.spectator = true;
    sound.voice(match.moment(), left, "move");
    EXPECT_TRUE(started().empty());
}

TEST_F(Hearing, ScriptSoundsObeyFogOwnerSelectionAndPriority) {
    const std::int32_t tank = match.add("tartnk", 100, 100);
    match.run(10);
    ASSERT_EQ(match.frame().projectedFogCell({1000, 600}), fog_cell::unseen);
    // Priority 7 is heard even from an unseen cell, where 3 is not. A sound for the owner only is
    // heard for owner 0 but not for 1, and priority 1 needs its unit to be selected.
    const struct {
        int x, z, owner, priority;
        bool ownerOnly, selected;
        std::size_t heard;
    } cases[] = {{100, 100, 1, 3, false, false, 1},  {1000, 600, 1, 3, false, false, 0},
                 {1000, 600, 1, 7, false, false, 1}, {100, 100, 1, 3, true, false, 0},
                 {100, 100, 0, 3, true, false, 1},   {100, 100, 0, 1, false, false, 0},
                 {100, 100, 0, 1, false, true, 1}};
    for (const auto& c : cases) {
        TickEvents events;
        const sim::Point3 pos{sim::Fixed::fromInt(c.x), {}, sim::Fixed::fromInt(c.z)};
        events.unitSounds.push_back(
            {{10, tank, c.owner, pos, match.unit(tank).type, 0, c.priority, c.ownerOnly}, "clang"});
        // The loop variable is a reference into the array, so this subtraction gives the index of
        // the failing case.
        EXPECT_EQ(count(events, {c.selected ? tank : 0}), c.heard) << &c - cases;
    }
}

TEST_F(Hearing, AnAttackOffTheScreenIsReportedOnceInTwentySeconds) {
    const std::int32_t near = match.add("tartnk", 300, 300), far = match.add("tartnk", 3000, 3000);
    const auto attack = [&](int ticksLater, std::int32_t unit) {
        match.run(ticksLater);
        TickEvents events;
        // The same attack is entered twice to show that one tick gives only one report.
        events.attacked = {{match.frame().tick, unit}, {match.frame().tick, unit}};
        return count(events);
    };
    // The attack in view is not reported and does not start the wait, as the far one is reported
    // in the same tick. At 599 ticks it is still too early, and that attempt does not restart the
    // wait, since one tick more, 600 in all, is enough.
    EXPECT_EQ(attack(40, near), 0U);
    EXPECT_EQ(attack(0, far), 1U);
    EXPECT_EQ(attack(599, far), 0U);
    match.messages.ageChat(20, 0);
    EXPECT_EQ(attack(1, far), 1U);
    ASSERT_EQ(match.messages.chatLines.size(), 1U);
    EXPECT_EQ(match.messages.chatLines[0].age, 0) << "it is written anew";
    EXPECT_EQ(match.messages.chatLines[0].text, match.unit(far).type->displayName + ": Under Attack");
}

TEST_F(Hearing, AShotSoundsOnceAndAgainAfterARewind) {
    match.camera.x = match.camera.z = 1700;
    match.add("tartnk", 2100, 1900);
    match.add("screng", 2100, 2050, 1);
    // The limit of 300 ticks ends the wait if nobody fires. The match then stands still, so the
    // later counts look at the very same projectile, and only the reset makes it sound again.
    for (int tick = 0; tick < 300 && match.frame().projectiles.empty(); ++tick) match.run(1);
    ASSERT_EQ(match.frame().projectiles.size(), 1U);
    EXPECT_EQ(count({}), 1U);
    EXPECT_EQ(count({}), 0U);
    sound.resetDisplay(0);
    EXPECT_EQ(count({}), 1U);
}

// A single call may pick a missing track and start nothing, so the calls are repeated until one
// plays.
TEST_F(Hearing, MusicStartsInAMatchThoughMostTracksAreMissingAndEndsInTheLobby) {
    match.run(1);
    while (!sound.bank.mixer()->hasMusic()) sound.manageMusic(match.moment());
    match.viewer.inLobby = true;
    sound.manageMusic(match.moment());
    EXPECT_FALSE(sound.bank.mixer()->hasMusic());
}

// The second 7 is not queued again, which leaves eight entries, and the request for 10 then pushes
// out 11 and returns it. Turns come every 10 ticks but only those at 100, 130 and 160 are voiced.
// Their order follows importance, neither kind number nor time of request: 6 was asked for first
// and comes seventh.
TEST(SpeechQueue, TheMostImportantSpeaksAndTheRestAreOnlyWritten) {
    SpeechQueue queue;
    for (const std::uint32_t kind : {6, 7, 7, 12, 13, 14, 15, 3, 11})
        EXPECT_FALSE(queue.request({kind, "", "", ""}));
    EXPECT_EQ(queue.request({10, "", "", ""}).value().entry.kind, 11U);
    std::string turns;
    for (std::uint32_t tick = 100; const auto turn = queue.takeTurn(tick); tick += 10)
        turns += std::to_string(turn->entry.kind) + (turn->voiced ? "! " : " ");
    EXPECT_EQ(turns, "7! 12 13 14! 15 3 6! 10 ");
}

// The moments, in seconds, at which tracks start: negative for those of battle.
std::vector<int> tracksOver(int seconds, int units, int firstHit, int lastHit) {
    BattleMusic music(1);
    battlemusic::Fortunes fortunes{.units = units};
    std::vector<int> starts;
    for (int ms = 0; ms < seconds * 1000; ms += 10) {
        // This makes ten hits a second while the fight lasts, so the skirmish of three seconds
        // comes to 30.
        if (ms >= firstHit * 1000 && ms < lastHit * 1000 && ms % 100 == 0) ++fortunes.hits;
        if (const std::optional<int> track = music.update(ms, fortunes, false))
            starts.push_back(*track <= 7 ? -ms / 1000 : ms / 1000);
    }
    return starts;
}

TEST(BattleMusic, ComesWithARealFightAndOutlastsIt) {
    using testing::ElementsAre;
    EXPECT_THAT(tracksOver(120, 31, 0, 20), ElementsAre(0, -12, 79))
        << "eleven seconds and a fade; a minute, a fade and a gap";
    EXPECT_THAT(tracksOver(120, 31, 0, 100), ElementsAre(0, -12));
    EXPECT_THAT(tracksOver(120, 30, 0, 100), ElementsAre(0)) << "too few units";
    EXPECT_THAT(tracksOver(120, 31, 20, 23), ElementsAre(0)) << "a skirmish";
}

TEST(BattleMusic, ATrackThatFailsIsFollowedByOthersOfItsMood) {
    EXPECT_THAT(battlemusic::withStandIns(6), testing::ElementsAre(6, 7, 1, 2, 3, 4, 5));
    EXPECT_THAT(battlemusic::withStandIns(15), testing::ElementsAre(15, 16, 8, 9, 10, 11, 12, 13, 14));
}

}  // namespace
}  // namespace vh::client
