/*
 * Turns what happens in a match into sounds, after checking whether the viewer may hear them.
 * Sounds of interface priority go straight to the bank, while those of scripts, launches and hits
 * have a place in the world and can be stopped by fog. Reports by units pass through a queue that
 * decides which are spoken and which are only written to the message board. Once a frame the
 * listener is set to the middle of the view and the music is brought up to date. The speech queue
 * and the tick of the last shots carry over between calls, so a reload clears them.
 */
#include "client/sound/game_sound.h"

#include "base/ascii.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "media/audio/music_files.h"
#include "ui/settings/settings.h"

#include <algorithm>
#include <charconv>

namespace vh::client {

namespace {

// Priorities of the mixer.
constexpr int lowestForAll = 2;  // Below it a sound is heard only from a selected unit.
constexpr int inTheWorld = 3;
constexpr int interface = 7;  // It has no place, and no fog stops it.

// The priority is the lowest three bits: flags of 0x27 mean priority 7 and a loop.
constexpr std::int32_t priorityBits = 7, loopBit = 0x20;  // Of the flags of a sound request.

// A voice named "_2" stands for click tone 2, and one that begins with "tone" for the first.
std::optional<int> clickToneNamed(std::string_view name) {
    if (name.starts_with("tone")) return 0;
    if (!name.starts_with('_')) return std::nullopt;
    // Stays 0 if no number can be read after the underscore, which gives the first tone.
    unsigned short kind = 0;
    std::from_chars(name.data() + 1, name.data() + name.size(), kind);
    return kind;
}

// Explored ground is not enough here: the spot must be in sight now. A hit with an impact point is
// tested where it is drawn, raised by its height; one without is tested on the ground.
bool hitIsSeen(const Moment& m, const sim::HitFx& hit) {
    if (!hit.impact) return m.fogCellR({hit.hitX, hit.hitZ}) == fog_cell::inSight;
    const auto whole = [&](std::size_t axis) { return static_cast<float>((*hit.impact)[axis].floorInt()); };
    return m.projectedFogCellR({whole(0), whole(2) - whole(1) * heightRise}) == fog_cell::inSight;
}

}  // namespace

// The foot must be drawn on explored ground, whoever owns the unit. That is enough for the
// viewer's own units, but for others a corner of the footprint must be explored as well.
bool unitSoundVisibleR(const Moment& m, const sim::ScriptSound& sound) {
    if (m.viewer.revealAll) return true;
    if (m.frame.fog.empty() || !sound.type) return false;
    const auto explored = [&](std::int32_t x, std::int32_t z, sim::Fixed height) {
        // Height moves a point up the picture by half its amount: z 100 at height 40 is looked up
        // at 80.
        const WorldPoint drawnAt{static_cast<float>(x), static_cast<float>(z - (height.floorInt() >> 1))};
        return m.frame.projectedFogCell(drawnAt) != fog_cell::unseen;
    };
    const std::int32_t x = sound.pos[0].floorInt(), z = sound.pos[2].floorInt();
    const sim::Fixed foot = sound.pos[1], top = foot + sim::Fixed::fromRaw(sound.type->modelTop);
    if (!explored(x, z, foot)) return false;
    if (sound.owner == m.viewer.localPlayer) return true;
    if (sound.ownerOnly) return false;
    // The two far corners are tested at the height of the model's top, the two near ones at its
    // foot. A footprint of 4 puts them 32 units to either side.
    const std::int32_t halfX = sound.type->footprintX * 8, halfZ = sound.type->footprintZ * 8;
    return explored(x - halfX, z - halfZ, top) || explored(x + halfX, z - halfZ, top) ||
           explored(x + halfX, z + halfZ, foot) || explored(x - halfX, z + halfZ, foot);
}

GameSound::GameSound(const hpi::Vfs& data, Messages& board, std::uint32_t seed)
    : vfs(data), messages(board), battleMusic(seed) {
    reload();
}

void GameSound::stopReaders() {
    playlist.reset();
    battleMusic.stop();
}

void GameSound::reload() {
    // Must come first, since the music's thread may still be reading the data that is replaced
    // here.
    stopReaders();
    bank.init(vfs);
    soundClasses.load(vfs);
    guiSounds = {};
    speechQueue = {};
    // Ticks of a new match start low again, and shots up to the old mark would be taken for ones
    // already heard.
    lastShotTick = 0;
}

void GameSound::applySettings(const Settings& settings) {
    bank.apply({.levels = {settings.masterVol, settings.sfxVol, settings.bgmVol, settings.chanGain},
                .voices = settings.soundVoices,
                .evenLevels = settings.evenSoundLevels});
    music::setCustom(settings.customMusic);
}

void GameSound::playGuiSound(std::string_view key, std::string_view area, std::string_view detail) {
    if (key.empty()) return;
    const std::string& file = guiSounds.fileFor(vfs, key);
    const std::string name = audio::soundNameOf(file);
    const bool found = bank.has(name);
    guisound::log({area, detail, key, file, found, found});
    bank.playAt(name, {.priority = interface});
}

void GameSound::playClickTone(int kind) {
    constexpr std::array<std::string_view, 3> keys{"SMLBUTTON", "IMMEDIATEORDERS", "SPECIALORDERS"};
    // Any kind finds a key: 2 is the third, and 3 comes round to the first. The cast keeps a
    // negative kind from giving a negative index.
    const std::string name =
        audio::soundNameOf(guiSounds.fileFor(vfs, keys[static_cast<unsigned>(kind) % keys.size()]));
    const audio::Pcm* const tone = bank.load(name);
    if (!tone) return;
    // Whatever the file's level, the click reaches the same share of full scale on each speaker.
    constexpr float wantedPeak = 0.7F, leftByMixer = 0.5F * 0.707F, silent = 0.01F;
    const float peak = static_cast<float>(audio::peakOf(*tone)) / 32767;
    // A tone that peaks at full scale gets about 1.98 and one at half scale 3.96; a peak of 0.1
    // would need 19.8 and is held at 8. Nearly silent tones take a flat 2, so a peak of 0 is never
    // a divisor.
    const float volume = peak > silent ? std::clamp(wantedPeak / (leftByMixer * peak), 1.0F, 8.0F) : 2;
    bank.playAt(name, {.priority = interface, .volume = volume});
}

const std::string* GameSound::pick(std::string_view soundClass, std::string_view event) {
    // One counter serves all classes and steps on with each lookup, so the same event asked for
    // twice comes with a different number. The result may be null, and callers must check it.
    return soundClass.empty() ? nullptr : soundClasses.pick(soundClass, event, pickCounter++);
}

void GameSound::voice(const Moment& m, std::int32_t unitId, std::string_view event) {
    if (m.viewer.watches()) return;
    const UnitR* const unit = m.frame.unit(unitId);
    const std::string* const name = unit ? pick(unit->type->soundClass, event) : nullptr;
    if (!name) {
        // Also reached when the unit is no longer in the frame: an order still clicks, a selection
        // stays silent.
        if (event != "select") playClickTone(0);
    } else if (const std::optional<int> tone = clickToneNamed(*name)) {
        playClickTone(*tone);
    } else {
        bank.playWorld(*name, unit->x, unit->z, inTheWorld);
    }
}

void GameSound::playTick(const Moment& m, std::span<const std::int32_t> selection, const TickEvents& events) {
    for (const sim::SoundReq& sound : events.sounds)
        bank.playAt(audio::soundNameOf(sound.name), {.priority = sound.kind & priorityBits});
    for (const QueuedUnitSound& sound : events.unitSounds)
        if (sound.tick >= soundsFrom) playUnitSound(m, selection, sound);

    // Only units off the screen warn of an attack. Requests go in before the turn is taken, so
    // that a report can be spoken in the tick in which it arrives.
    for (const AttackedUnit& attacked : events.attacked)
        if (const UnitR* const unit = m.frame.unit(attacked.unit); unit && !m.onScreen(*unit))
            requestSpeech(m, {attacked.tick, attacked.unit, underAttackSpeech});
    for (const TickSpeech& speech : events.speech) requestSpeech(m, speech);
    playTurn(m, speechQueue.takeTurn(m.frame.tick));

    playLaunches(m);
    for (const QueuedHit& queued : events.hits) playHit(m, queued.hit);
}

void GameSound::playUnitSound(const Moment& m, std::span<const std::int32_t> selection,
                              const QueuedUnitSound& sound) {
    const int priority = sound.flags & priorityBits;
    if (priority == interface)
        return bank.playAt(sound.name, {.priority = priority, .loop = (sound.flags & loopBit) != 0});
    if (!unitSoundVisibleR(m, sound)) return;
    // Priorities 0 and 1 need the unit to be selected, and a watcher does not hear them at all.
    if (priority < lowestForAll && (m.viewer.watches() || std::ranges::count(selection, sound.unit) == 0))
        return;
    bank.playWorld(sound.name, sound.pos[0].toFloat(), sound.pos[2].toFloat(), priority);
}

void GameSound::requestSpeech(const Moment& m, const TickSpeech& request) {
    const UnitR* const unit = m.frame.unit(request.unit);
    if (!unit || m.viewer.watches() || unit->owner != m.viewer.localPlayer) return;
    // This also guards the table below: a kind beyond its rows is refused here, before it is used
    // as an index.
    if (!speechQueue.mayRequest(request.kind, request.tick)) return;
    // A null text means the row's own message, while an empty one is kept and writes nothing.
    const std::string_view text = request.text ? request.text : unitSpeechRows[request.kind].message;
    // What comes back is an entry pushed out of a full queue, not the new one. It has no voice, so
    // at most its text appears.
    playTurn(m, speechQueue.request(
                    {request.kind, unit->type->displayName, unit->type->soundClass, std::string(text)}));
}

void GameSound::playTurn(const Moment& m, const std::optional<SpeechQueue::Turn>& turn) {
    if (!turn) return;
    const SpeechEntry& entry = turn->entry;
    // Voice and text have separate settings. A row of priority 9 passes from level 2 upwards,
    // since 9 must exceed 10 less the level.
    if (turn->voiced && entry.row().passes(m.prefs.unitSpeech)) {
        if (const std::string* const name = pick(entry.soundClass, entry.row().event)) {
            bank.playAt(*name, {.priority = interface});
            // The cool-down begins only when a sound was found, so a unit without one does not
            // hold back the next report of its kind.
            speechQueue.startCooldown(entry.kind, m.frame.tick);
        }
    }
    if (!entry.text.empty() && entry.row().passes(m.prefs.unitChatText))
        messages.remark(entry.unitName + ": " + entry.text);
}

void GameSound::playLaunches(const Moment& m) {
    for (const sim::Projectile& shot : m.frame.projectiles) {
        // A projectile stays in the frame while it flies, so its launch tick tells whether it was
        // dealt with before.
        if (static_cast<std::uint32_t>(shot.emitTick) <= lastShotTick) continue;
        if (!shot.weapon || shot.weapon->soundStart.empty()) continue;
        const WorldPoint point{shot.x.toFloat(), shot.z.toFloat()};
        if (m.fogCellR(point) != fog_cell::inSight) continue;
        // This gun fires so fast that players may want to hear only some of its shots.
        if (shot.weapon->name == "E.M.G." && emgCounter++ % static_cast<unsigned>(m.prefs.emgSoundEvery) != 0)
            continue;
        bank.playWorld(shot.weapon->soundStart, point.x, point.z, inTheWorld);
    }
    // Moved on only after the loop, so that all shots of one tick are heard. Launches hidden by
    // fog are passed over for good.
    lastShotTick = std::max(lastShotTick, m.frame.tick);
}

// What a weapon names as its hit may be a sound class, with a sound for each kind of body.
void GameSound::playHit(const Moment& m, const sim::HitFx& hit) {
    if (!hit.weapon || !hit.showBlast || hit.weapon->soundHit.empty() || !hitIsSeen(m, hit)) return;
    const std::string named = lowered(hit.weapon->soundHit);
    const std::string* name = hit.struckType ? pick(named, hit.struckType->bodyType) : nullptr;
    // If the struck body has no sound of its own the class's default serves, and failing that the
    // name itself is played as a sound.
    if (!name) name = pick(named, "default");
    bank.playWorld(name ? *name : named, hit.hitX, hit.hitZ, inTheWorld);
}

void GameSound::listen(const Moment& m) {
    // The camera's position is the view's upper left corner, in world units. At zoom 2 a view 800
    // pixels wide spans 400 units, so its middle lies 200 to the right.
    const float unitsAPixel = 1 / std::max(m.camera.zoom, 0.001F);
    const float halfWidth = static_cast<float>(m.layout.view.w) / 2 * unitsAPixel;
    const float halfHeight = static_cast<float>(m.layout.view.h) / 2 * unitsAPixel;
    bank.listen({m.camera.x + halfWidth, m.camera.z + halfHeight, halfWidth, halfHeight});
}

void GameSound::manageMusic(const Moment& m) {
    if (m.viewer.inLobby) {
        // Stops the playlist just once, on entering the lobby; after that, whatever plays there is
        // left alone.
        if (battleMusic.isRunning()) playlist.stop();
        return battleMusic.stop();
    }
    // Stays empty for spectators and for a player number outside the match, who then get music for
    // building.
    std::optional<battlemusic::Fortunes> fortunes;
    if (const int player = m.viewer.localPlayer;
        !m.viewer.spectator && player >= 0 && player < m.frame.playerCount) {
        const FramePlayer& followed = m.frame.player(player);
        fortunes = {followed.combatHits, followed.kills, followed.unitCount};
    }
    // Comes before needsTrack is asked, and the new track before the fade level, which is empty
    // again once a fade is over.
    playlist.update();
    if (const std::optional<int> track = battleMusic.update(m.nowMs, fortunes, playlist.needsTrack()))
        playlist.play(vfs, battlemusic::withStandIns(*track), audio::Playlist::AtEnd::Hold);
    if (const std::optional<int> level = battleMusic.fadeLevel()) bank.mixer()->musicFade = *level;
}

}  // namespace vh::client
