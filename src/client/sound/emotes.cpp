/*
 * Gives each player's emote its tune, heard from the average position of the dancers in the
 * viewer's sight. Each update works out anew from the start time which emote runs. A change since
 * the last update starts the tune, and later updates only move its voices along with the dancers.
 */
#include "client/sound/emotes.h"

#include "client/view/moment.h"
#include "media/audio/emote_tunes.h"
#include "media/audio/sound_bank.h"

namespace vh::client {

namespace {

constexpr std::uint64_t emoteMs = 10'000;
constexpr int tunePriority = 3;

std::optional<WorldPoint> middleOfDancers(const Moment& m, int player, Emote emote) {
    double x = 0, z = 0;
    int count = 0;
    for (const UnitR* unit : m.frame.liveUnits) {
        if (unit->owner != player || unit->underConstruction || !takesPart(*unit, emote) ||
            !m.viewer.sees(*unit))
            continue;
        x += unit->x;
        z += unit->z;
        ++count;
    }
    // With no dancer in sight there is no middle, and the division below must not be reached.
    if (count == 0) return std::nullopt;
    return WorldPoint{static_cast<float>(x / count), static_cast<float>(z / count)};
}

}  // namespace

Emote runningEmote(const Moment& m, int player) {
    if (!isSeat(player)) return Emote::None;
    const std::uint64_t start = m.viewer.seats.danceStartMs[player];
    // A start that lies ahead of the clock must be ruled out before the subtraction, which is
    // unsigned and would wrap.
    if (start == 0 || m.nowMs < start || m.nowMs - start >= emoteMs) return Emote::None;
    return m.frame.player(player).danceKind != 0 ? Emote::Disco : Emote::Headbang;
}

bool takesPart(const UnitR& unit, Emote emote) {
    const bool asked = emote == Emote::Disco ? unit.disco : emote == Emote::Headbang && unit.headbang;
    return asked && unit.type && unit.type->maxVelocity > sim::Fixed();
}

void EmoteSounds::update(const Moment& m, audio::SoundBank& bank) {
    for (int player = 0; player < seatCount; ++player) {
        const Emote emote = runningEmote(m, player);
        // Noted before anyone is looked for, so an emote whose dancers are out of sight at its
        // start stays without a tune even if they appear later.
        const bool begins = std::exchange(begun[player], emote) != emote;
        if (emote == Emote::None) continue;
        const std::optional<WorldPoint> middle = middleOfDancers(m, player, emote);
        if (!middle) continue;

        const char* const tune = emote == Emote::Disco ? "disco" : "metal";
        if (!begins) {
            bank.moveVoicesOf(tune, middle->x, middle->z);
            continue;
        }
        if (!bank.load(tune))
            bank.add(tune, emote == Emote::Disco ? audio::buildDisco() : audio::buildMetal());
        bank.playWorld(tune, middle->x, middle->z, tunePriority);
    }
}

}  // namespace vh::client
