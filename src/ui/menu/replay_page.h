#pragma once

#include "ui/menu/page.h"
#include "ui/menu/replay_list.h"

#include <optional>
#include <string>

namespace vh::menu {

// The recorded games, ten at a time. The folder is read once, when the page opens.
class ReplayPage final : public Page {
  public:
    // `failure` tells why the replay that was chosen last did not play.
    explicit ReplayPage(Visit& shared, std::string failure = {});

    void draw(Pen& pen) override;
    void input(const SDL_Event& event) override;

  private:
    int count() const { return static_cast<int>(replays.playable.size()); }
    int lastScroll() const;
    void scrollTo(int first);
    void pressTrack();
    void dragThumb();

    void drawRow(Pen& pen, const Rect& box, const ReplayList::Entry& replay, float scale);
    void drawEmpty(Pen& pen, const Rect& box, float scale) const;
    void drawScrollBar(Pen& pen, float scale);
    void drawCounts(Pen& pen, const Rect& footer, float scale) const;

    const ReplayList replays;
    const std::string notice;
    int scroll = 0;
    Rect track, thumb;
    std::optional<float> grab;  // How far below its top the thumb is held.
};

}  // namespace vh::menu
