/*
 * Keeps a score of recent fighting and decides from it which track to start and how loud the old
 * one still is. Once running, each update adds what the totals have gained to the current slot of
 * a ring, and about once a second asks whether the mood is over. A change of mood starts a fade,
 * and the new track is picked only when that has run its course. Without a fade, a track is picked
 * when silence falls.
 */
#include "client/sound/battle_music.h"

#include "media/audio/mixer.h"
#include "media/audio/music_files.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vh::battlemusic {

namespace {

constexpr std::uint64_t stepsASecond = 30;
constexpr std::uint64_t fadeSteps = 36, gapSteps = 4 * stepsASecond;
constexpr int pointsAKill = 5;

int following(int track) { return track % music::trackCount + 1; }
bool isForBattle(int track) { return track <= music::battleTracks; }

}  // namespace

std::vector<int> withStandIns(int track) {
    std::vector<int> tracks{track};
    // `track` must lie on the ring, 1 to trackCount, because the walk ends only when it comes back
    // to it.
    for (int other = following(track); other != track; other = following(other))
        if (isForBattle(other) == isForBattle(track)) tracks.push_back(other);
    return tracks;
}

std::optional<int> BattleMusic::update(std::uint64_t nowMs, const std::optional<Fortunes>& fortunes,
                                       bool silent) {
    now = nowMs * stepsASecond / 1000;
    if (!running) {
        start(fortunes.value_or(Fortunes{}));
        return pick();
    }
    if (fortunes) count(*fortunes);
    if (now - lastSample > stepsASecond) endSecond(fortunes ? fortunes->units : 0);

    // During a fade silence alone starts nothing; the fade, and the gap before peace, run to their
    // end.
    const bool due = fade == Fade::None ? silent : fadeIsOver();
    if (!due) return std::nullopt;
    fade = Fade::None;
    return pick();
}

std::optional<int> BattleMusic::fadeLevel() const {
    if (fade == Fade::None) return std::nullopt;
    if (fade == Fade::Gap) return 0;
    // Moves in steps of two: 9 steps in, 4 of 18 are gone and the level is 199.
    const float gone = static_cast<float>((now - fadeStart) / 2) / (fadeSteps / 2);
    return static_cast<int>(std::lround((1 - gone) * audio::fullLevel));
}

void BattleMusic::start(const Fortunes& fortunes) {
    running = true;
    // Totals reached before the start are not fresh fighting, so counting begins from them.
    seen = fortunes;
    intensity = {};
    lastSample = now;
    moodSeconds = 0;
    currentMood = Mood::Building;
    fade = Fade::None;
}

void BattleMusic::count(const Fortunes& fortunes) {
    intensity[slot] += std::int64_t{fortunes.hits} - seen.hits;
    intensity[slot] += pointsAKill * std::max<std::int64_t>(std::int64_t{fortunes.kills} - seen.kills, 0);
    seen = fortunes;
}

void BattleMusic::endSecond(std::int32_t units) {
    lastSample = now;
    ++moodSeconds;
    if (moodIsOver(units)) {
        currentMood = currentMood == Mood::Battle ? Mood::Building : Mood::Battle;
        moodSeconds = 0;
        fade = Fade::Out;
        fadeStart = now;
    }
    slot = (slot + 1) % secondsKept;
    intensity[slot] = 0;
}

bool BattleMusic::moodIsOver(std::int32_t units) const {
    const std::int64_t halfMinute = std::accumulate(intensity.begin(), intensity.end(), std::int64_t{0});
    std::int64_t fiveSeconds = 0;
    // Adding secondsKept keeps the unsigned index from wrapping below zero: from slot 2, five ago
    // is slot 27.
    for (std::size_t ago = 1; ago <= 5; ++ago)
        fiveSeconds += intensity[(slot + secondsKept - ago) % secondsKept];
    if (currentMood == Mood::Battle) return moodSeconds > 60 && halfMinute <= 9 && fiveSeconds == 0;
    // Eleven kills in half a minute make 55 points, and seven in the five seconds make 35. Either
    // is enough for battle, given more than 30 units.
    return moodSeconds > 10 && units > 30 && (halfMinute > 50 || fiveSeconds > 30);
}

// Battle music follows the fade at once; peace begins with a silence.
bool BattleMusic::fadeIsOver() {
    if (fade == Fade::Gap) return now - fadeStart >= gapSteps;
    if (now - fadeStart < fadeSteps) return false;
    if (currentMood == Mood::Battle) return true;
    fade = Fade::Gap;
    fadeStart = now;
    return false;
}

// Goes on by 1 to 15 tracks of the mood, round the ring of all tracks.
int BattleMusic::pick() {
    for (auto left = std::max<std::uint_fast32_t>(random() % 16, 1); left > 0;) {
        current = following(current);
        if (isForBattle(current) == (currentMood == Mood::Battle)) --left;
    }
    return current;
}

}  // namespace vh::battlemusic
