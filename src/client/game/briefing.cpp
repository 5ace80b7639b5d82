#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "net/session/mp_client.h"
#include "platform/wall_clock.h"
#include "ui/screens/briefing_screen.h"

namespace vh::client {

namespace {

// Returns no texture when the renderer cannot read its picture back.
Texture firstPicture(GameView& v) {
    Gpu& gpu = v.lent.gpu;
    v.viewer.inLobby = false;  // Or the camera would wait with going to the start.
    prepare(v, gpu.outputSize());
    v.terrain.view.finishChunks();
    cosmeticStep(v, 0);
    gpu.clear({0, 0, 0, 255});
    drawMatch(v);
    gpu.resetState();
    Texture picture = gpu.create(v.window.w, v.window.h);
    return picture && picture.upload(readPixels(gpu)) ? std::move(picture) : Texture();
}

std::string modsLine(const std::vector<std::string>& packs) {
    std::string line;
    for (const std::string& pack : packs) line += (line.empty() ? "Always-on mods: " : ", ") + pack;
    return line;
}

}  // namespace

void showBriefing(GameView& v) {
    if (headlessVideo()) return;
    const RenderState restored(v.lent.gpu);
    v.lent.gpu.resetState();
    const Texture backdrop = firstPicture(v);
    // When the line is lost meanwhile, the next step of the match says so.
    BriefingScreen::run({v.lent.gpu, v.data.vfs, v.lent.settings, v.lent.clock},
                        {.chapter = v.chapter.number,
                         .heading = v.chapter.title,
                         .notice = modsLine(v.data.cosmeticModsInUse),
                         .background = backdrop.get()},
                        [&v] { return v.lent.session->poll(v.lent.clock.ms()); });
}

}  // namespace vh::client
