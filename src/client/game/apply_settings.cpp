/*
 * Brings the view in line with the stored settings. Cursors and interface art are reloaded only
 * when a preference they depend on has changed; the rest is passed on at every call.
 */
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/view/camera_moves.h"
#include "ui/settings/settings_store.h"
#include "ui/text/runtime_settings.h"

namespace vh::client {

void applySettings(GameView& v) {
    const Settings& settings = v.lent.settings.value;
    // From here v.prefs holds the new values, and the old ones remain only for comparison.
    const ViewPrefs before = std::exchange(v.prefs, ViewPrefs(settings));

    applyRuntimeSettings(v.lent.gpu, settings);
    if (before.smoothArt != v.prefs.smoothArt || before.cursorScale != v.prefs.cursorScale)
        v.cursors.load(v.lent.gpu, v.data.vfs);
    if (before.smoothArt != v.prefs.smoothArt) v.stage->hud.reloadInterfaceArt();
    v.sound.applySettings(settings);
    v.stage->art.setTextureFilter(v.prefs.textureFilter);
    // The column may have changed its width or its side.
    if (v.pointer.pointerInWindow) trackMouse(v.pointer, v.moment().layout, v.pointer.pointerRaw);
}

}  // namespace vh::client
