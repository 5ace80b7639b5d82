#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <random>
#include <vector>

namespace vh::battlemusic {

// The running totals of the player whose fortunes the music follows.
struct Fortunes {
    std::int32_t hits = 0;  // Given and taken.
    std::int32_t kills = 0;
    std::int32_t units = 0;
};

// The track, and after it the others of its mood, which stand in for it in this order if it will not play.
std::vector<int> withStandIns(int track);

// Chooses between music for building and for battle by how much a player has fought lately. It is quick to
// take up arms and slow to lay them down. It only decides; its owner plays.
class BattleMusic {
  public:
    enum class Mood : std::uint8_t { Building, Battle };

    explicit BattleMusic(std::uint32_t seed) : random(seed) {}

    // Once a frame. Answers with the track to start, if one is due. A watcher has no fortunes, and so no
    // battle music. `silent` says that no track plays or is on its way.
    std::optional<int> update(std::uint64_t nowMs, const std::optional<Fortunes>& fortunes, bool silent);
    // The next update begins anew, with music for building.
    void stop() { running = false; }

    bool isRunning() const { return running; }
    Mood mood() const { return currentMood; }
    // The level, 0 to 256, of the track that fades out; empty while none does.
    std::optional<int> fadeLevel() const;

  private:
    enum class Fade : std::uint8_t { None, Out, Gap };
    static constexpr std::size_t secondsKept = 30;

    void start(const Fortunes& fortunes);
    void count(const Fortunes& fortunes);
    void endSecond(std::int32_t units);
    bool moodIsOver(std::int32_t units) const;
    bool fadeIsOver();
    int pick();

    std::minstd_rand random;
    bool running = false;
    Mood currentMood = Mood::Building;
    int current = 0;  // The track chosen last.
    Fortunes seen;
    std::array<std::int64_t, secondsKept> intensity{};  // Points of fighting in each second: a ring.
    std::size_t slot = 0;
    int moodSeconds = 0;
    Fade fade = Fade::None;
    std::uint64_t now = 0, lastSample = 0, fadeStart = 0;  // In thirtieths of a second.
};

}  // namespace vh::battlemusic
