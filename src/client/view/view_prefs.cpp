#include "client/view/view_prefs.h"

#include "ui/settings/settings.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

float panelScale(float scale) { return std::clamp(scale, 0.5f, 4.0f); }

}  // namespace

ViewPrefs::ViewPrefs() : ViewPrefs(Settings{}) {}

ViewPrefs::ViewPrefs(const Settings& s)
    : uiScale(s.uiScale),
      scorecardScale(s.scorecardScale),
      buildBarScale(panelScale(s.buildBarScale)),
      resourceBarScale(panelScale(s.resourceBarScale)),
      minimapScale(panelScale(s.minimapScale)),
      statsScale(panelScale(s.statsScale)),
      ordersScale(panelScale(s.ordersScale)),
      idleBuildersScale(panelScale(s.idleBuildersScale)),
      chatScale(std::clamp(s.chatScale, 0.5f, 3.0f)),
      hudSide(s.hudSide == 1),
      buildBarAlign(std::clamp(s.buildBarAlign, 0, 2)),
      resourceBarAlign(std::clamp(s.resourceBarAlign, 0, 2)),
      chatAlign(s.chatAlign > 0),
      idleBuilders(std::clamp(s.idleBuilders, 0, 3)),
      healthBars(std::clamp(s.healthBars, 0, 2)),
      statsPanel(s.statsPanel),
      hoverCard(s.hoverCard),
      smoothArt(s.smoothArt),
      hardwareCursor(s.hardwareCursor),
      cursorScale(std::max(s.cursorScale, 1)),
      textureFilter(std::clamp(s.textureFilter, 0, 2)),
      unitShadows(s.unitShadows),
      treeSway(s.treeSway),
      smoothMotion(s.smoothMotion),
      screenShake(s.screenShake),
      tacticalDots(s.tacticalDots && s.mouseZoom),
      tacticalDotsZoom(s.tacticalDotsZoom),
      hiddenUnits(std::clamp(s.hiddenUnits, 0, 2)),
      hiddenFadeAlpha(static_cast<std::uint8_t>((std::clamp(s.hiddenFadeOpacity, 0, 100) * 255 + 50) / 100)),
      edgeScroll(s.edgeScroll),
      mouseZoom(s.mouseZoom),
      edgeScrollSpeed(s.edgeScrollSpeed),
      mouseZoomSpeed(std::clamp(s.mouseZoomSpeed, 0.25f, 4.0f)),
      emgSoundEvery(std::clamp(s.emgSoundEvery, 1, 20)),
      unitSpeech(std::clamp(s.unitSpeech, 0, 10)),
      unitChatText(std::clamp(s.unitChatText, 0, 10)) {
    hotkeys.load(s.hotkeys);
}

int ViewPrefs::minWindowWidth() const { return static_cast<int>(std::lround(642 * uiScale)); }

}  // namespace vh::client
