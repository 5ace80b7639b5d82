#pragma once

#include "client/visuals/anim.h"
#include "client/visuals/cob_cache.h"
#include "client/visuals/features.h"
#include "client/visuals/nano_spray.h"
#include "client/visuals/script_clock.h"
#include "client/visuals/script_host.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace vh::sim {
struct FeatType;
struct UnitType;
}  // namespace vh::sim

namespace vh::client {

class ThreadPool;
struct TickEvents;
struct UnitR;
struct Visual;

// How the units of a match look at this moment: the model each is drawn with and the state of its moving
// parts. The cosmetic step and the script tick write it; while they do not run, any thread may ask.
class UnitVisuals {
  public:
    UnitVisuals(GameArt& art, Effects& effects, GameSound& sound, ThreadPool& pool);

    // ---- The cosmetic step, in this order.

    void nanoStep(const Moment& m, const Features& features);
    // Sets up the units that are new in the frame, 64 in a step, so that an army does not load in one frame.
    void registerUnits(const Moment& m);
    // Forgets the units that have been gone for ten seconds.
    void pruneRetiredAnims(const Moment& m);
    void ageBirths(float dt);
    // Tells the scripts what has become of their units, and gives the dead their wrecks.
    void callIns(const Moment& m, const Features& features, const TickEvents& events);
    // Forgets all units, as after a jump in a replay. The next step sets up all of them at once, and as they
    // look after a while.
    void resetDisplay();

    // ---- Once a drawn frame, of `dt` seconds on the wall clock.

    // Runs the scripts and delivers the effects and sounds that they ask for.
    void animFrame(const Moment& m, std::span<const std::int32_t> selection, float dt);

    // ---- For drawing and picking.

    // Null until the unit is registered, and for good when its type has no usable script.
    const Anim* anim(std::int32_t id) const { return recordOf(id).anim.get(); }
    // The name of the model that the unit is drawn with: its type's, later its corpse's. Null until the unit
    // is registered.
    const std::string* modelName(std::int32_t id) const { return recordOf(id).modelName; }
    // The model that the unit is drawn with, or null.
    const Visual* model(std::int32_t id) const { return recordOf(id).model; }
    // What is left of a dead unit whose remains have a picture and no model; else null.
    const FeatureInst* remainsPicture(std::int32_t id) const { return recordOf(id).picture.get(); }
    // It is dead, and for want of anything else drawn with the model of the living.
    bool burntOut(std::int32_t id) const { return recordOf(id).burntOut; }
    bool registered(std::int32_t id) const { return model(id) != nullptr; }
    // How far a unit that a factory has just begun has faded in, from 0 to 1; 1 for all others. Only one that
    // is finished at once is ever drawn like that: the others are nanoframes meanwhile.
    float birthProgress(std::int32_t id) const { return recordOf(id).birthProgress; }
    // The units on which a flame or smoke of their script shows, by ascending id.
    std::span<const Anim* const> withPieceEffects() const { return burning; }
    // The greatest height above its ground at which a flyer has been seen.
    float flyerPeak() const { return highestFlight; }
    // True when every unit of the last frame that the cosmetic step saw is registered.
    bool pickReady() const { return allRegistered; }

  private:
    // A unit that gets its script in this step.
    struct Newcomer {
        const UnitR* unit;
        const CobCache* script;
    };
    struct Record {
        const sim::UnitType* type = nullptr;  // Set also when its model is missing, which is not tried again.
        const Visual* model = nullptr;
        const std::string* modelName = nullptr;
        const sim::FeatType* wreck = nullptr;  // For which the model and the next two were chosen.
        std::unique_ptr<FeatureInst> picture;
        bool burntOut = false;
        std::unique_ptr<Anim> anim;
        float birthProgress = 1;
        std::uint32_t lastSeen = 0;  // A tick.
        bool alive = false;          // When it was last seen.
        bool born = false;           // It has had its fade, or came without one.
    };

    const Record& recordOf(std::int32_t id) const {
        return static_cast<std::size_t>(id) < records.size() ? records[static_cast<std::size_t>(id)] : nobody;
    }
    Anim* livingAnim(const Moment& m, std::int32_t id);
    void registerUnit(const UnitR& unit, Record& record);
    void startScripts(const Moment& m);
    void forget(Record& record);
    void noteBirth(std::int32_t id);
    void showRemains(const Moment& m, const UnitR& unit, Record& record);
    void unfold();
    void tickScripts(double seconds);
    void deliverOutput(std::span<const std::int32_t> selection);

    GameArt& art;
    Effects& effects;
    ThreadPool& pool;
    ScriptHost host;
    std::unordered_map<const sim::UnitType*, CobCache> cobCaches;
    std::vector<Record> records;  // By unit id.
    const Record nobody{};
    std::vector<Newcomer> newcomers;
    std::vector<Anim*> anims, burning;     // By ascending id.
    std::vector<std::int32_t> births;      // The units that are fading in.
    std::vector<std::uint8_t> mayExplode;  // For each of `anims`, during a tick on the pool.
    NanoSpray spray;
    ScriptClock clock;
    std::uint32_t registeredStamp = 0, calledStamp = 0;  // Of the frames with which those passes are done.
    std::uint32_t lastPruneTick = 0;
    float highestFlight = 0;
    bool registerAll = false, allRegistered = false;
    bool jumped = false;  // All scripts have begun anew in the middle of the match.
};

}  // namespace vh::client
