/*
 * Turns the events of the ticks that the picture has reached into sounds, effects and messages,
 * and ages what is already on display. All consumers share one batch from takeDue and one Moment,
 * so they agree on the frame.
 */
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/visuals/impacts.h"
#include "client/visuals/notices.h"
#include "client/visuals/smoke.h"

namespace vh::client {

void cosmeticStep(GameView& v, float dt) {
    Stage& s = *v.stage;
    const Moment m = v.moment();
    const FxContext fx{m, s.art, s.effects};
    const TickEvents& events = v.snapshots.events.takeDue(m.frame.tick);

    v.sound.playTick(m, s.control.selection, events);
    showHits(fx, events.hits);
    s.features.syncBurningFeatures(v.driver.door(), m.facts);
    s.visuals.nanoStep(m, s.features);
    updateEffects(fx, dt);

    s.visuals.registerUnits(m);
    s.visuals.pruneRetiredAnims(m);
    consumeSmokeTicks(fx, events.smokeTicks);
    s.visuals.ageBirths(dt);
    s.visuals.callIns(m, s.features, events);

    ageNotices(m.frame, s.control, v.messages, dt);
    showScenarioMessages(events.messages, v.messages);
}

// The waiting events go together with the effects, so nothing queued before the reset is played
// after it.
void resetDisplay(GameView& v) {
    v.snapshots.events.clear();
    v.sound.resetDisplay(v.snapshots.frame().tick);
    v.stage->visuals.resetDisplay();
    v.stage->effects.clear();
    v.stage->features.resetDisplay();
}

}  // namespace vh::client
