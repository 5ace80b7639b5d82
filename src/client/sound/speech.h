#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What units report by themselves: warnings, and that they have arrived, finished or failed.
namespace vh::client {

struct SpeechRow {
    std::int32_t priority;          // The higher is said first.
    std::uint32_t cooldown;         // Seconds for which this kind is not taken again once it was spoken.
    std::string_view event;         // Of the unit's sound class.
    std::string_view message = {};  // For the chat box, unless the simulation gives another.

    // Whether a setting from 0 (nothing) to 10 (everything) lets it through.
    constexpr bool passes(int level) const { return priority > 10 - level; }
};

// By the kind that the simulation names.
inline constexpr std::array<SpeechRow, 16> unitSpeechRows{{{0, 0, ""},
                                                           {10, 0, "select"},
                                                           {9, 20, "underattack", "Under Attack"},
                                                           {4, 2, "activate"},
                                                           {4, 2, "deactivate"},
                                                           {5, 1, "ok"},
                                                           {3, 4, "arrived", "Arrived"},
                                                           {8, 1, "cant", "Cannot Comply"},
                                                           {3, 3, "unitcomplete", "Nanolathe Complete"},
                                                           {4, 2, "build"},
                                                           {3, 1, "repair"},
                                                           {2, 1, "working"},
                                                           {7, 1, "load"},
                                                           {7, 1, "unload"},
                                                           {7, 1, "cloak", "Cloaked"},
                                                           {7, 1, "uncloak", "Visible"}}};
inline constexpr std::uint32_t underAttackSpeech = 2;

struct SpeechEntry {
    std::uint32_t kind = 0;  // Into unitSpeechRows.
    std::string unitName, soundClass;
    std::string text;  // Empty: nothing is written.

    const SpeechRow& row() const { return unitSpeechRows[kind]; }
};

// Lets one unit speak at a time, the most important first, and at most one a second. What comes in between is
// only written.
class SpeechQueue {
  public:
    struct Turn {
        SpeechEntry entry;
        bool voiced = false;
    };

    // Drops the entry if one of its kind waits. A full queue makes room by handing out its last, unvoiced.
    std::optional<Turn> request(SpeechEntry entry);
    std::optional<Turn> takeTurn(std::uint32_t tick);

    // Whether a request of that kind from that tick is past the cool-down.
    bool mayRequest(std::uint32_t kind, std::uint32_t tick) const;
    void startCooldown(std::uint32_t kind, std::uint32_t tick);

  private:
    std::vector<SpeechEntry> entries;
    std::uint32_t lastVoiced = 0;
    std::array<std::uint32_t, unitSpeechRows.size()> coolUntil{};
};

}  // namespace vh::client
