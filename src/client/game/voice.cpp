#include "client/flow/voice_chat.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/panels/voice_indicator.h"
#include "media/voice/voice_engine.h"
#include "ui/gfx/gpu.h"
#include "ui/options/voice_config.h"
#include "ui/settings/hotkeys.h"
#include "ui/settings/settings_store.h"

#include <SDL_keyboard.h>
#include <algorithm>

namespace vh::client {
namespace {

// Every text field asks for text input while it has the focus.
bool keysTaken() { return SDL_IsTextInputActive() || hotkeyCaptureActive; }

bool talkKeyDown(const GameView& v) {
    const SDL_Keycode key = v.prefs.hotkeys.chord(Act::PushToTalk).key;
    return key != 0 && SDL_GetKeyboardState(nullptr)[SDL_GetScancodeFromKey(key)] &&
           (SDL_GetWindowFlags(v.lent.gpu.window()) & SDL_WINDOW_INPUT_FOCUS);
}

}  // namespace

bool voiceKey(GameView& v, const SDL_Event& event) { return v.voice && v.voice->key(event, keysTaken()); }

void pumpVoice(GameView& v) {
    if (!v.lent.voice) return;
    v.lent.voice->configure(voiceConfig(v.lent.settings.value));
    if (v.voice) v.voice->pump(!keysTaken() && talkKeyDown(v));
    else v.lent.voice->update(false, false, {});  // The options show the microphone's level in a replay too.
}

void drawVoices(GameView& v) {
    if (!v.voice) return;
    constexpr float aboveTheRoomsName = 6, belowTheBars = 55;
    const Layout layout = v.moment().layout;
    const float k = layout.overlayScale;
    const int left = v.lobby ? 0 : layout.viewX0;
    float& statusTop = v.stage->control.hudRects.statusTop;
    float top = v.lobby ? aboveTheRoomsName : std::max(belowTheBars, statusTop / k);
    const RenderState outside(v.lent.gpu);
    const SDL_Rect port{left, 0, v.window.w - left, v.window.h};
    SDL_RenderSetViewport(v.lent.gpu.renderer(), &port);
    SDL_RenderSetScale(v.lent.gpu.renderer(), k, k);
    drawVoiceIndicator(v.lent.gpu, *v.voice, v.viewer.seats, static_cast<int>(static_cast<float>(port.w) / k),
                       top);
    statusTop = top * k;
}

}  // namespace vh::client
