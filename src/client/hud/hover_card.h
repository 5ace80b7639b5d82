#pragma once

#include "client/hud/hud_links.h"

#include <string>
#include <vector>

namespace vh::client {

struct FeatureInst;
struct PagePicture;

// What the pointer rests on. At most one of `type`, `unit` and `feature` is set.
struct CardSubject {
    const sim::UnitType* type = nullptr;     // Of a picture in a panel.
    const sim::UnitType* builder = nullptr;  // Set when that picture is in its build menu.
    Rect icon = {};
    std::int32_t unit = 0;  // Living or dead.
    std::optional<std::int32_t> feature = {};

    bool operator==(const CardSubject&) const = default;
};

// What a card says.
struct Card {
    std::string title, subtitle;
    std::vector<std::string> lines;
    const sim::UnitType* type = nullptr;  // Its picture, unless there is a sprite.
    const PagePicture* sprite = nullptr;
    int owner = 0;
    const UnitR* living = nullptr;  // It has its owner's colour and a health gauge.
};

// The plate that appears beside the pointer when that has rested on something.
class HoverCard {
  public:
    explicit HoverCard(const HudLinks& hudLinks) : links(hudLinks) {}

    // Where the outcome of the match stands, or what holds it up. No card of something in the world may cover
    // it.
    Rect keepOff;

    // What lies under the pointer in the world, or on the map when that fills the view.
    CardSubject subjectInWorld(const Moment& m) const;
    // Call it every frame, with an empty subject while no card may show.
    void draw(const Moment& m, const CardSubject& now);

    // Empty when there is nothing to tell.
    std::optional<Card> cardOf(const Moment& m, const CardSubject& about);

  private:
    Card typeCard(const Moment& m, const CardSubject& about);
    std::optional<Card> featureCard(const std::string& name) const;
    Rect placeOf(const Moment& m, float width, float height) const;

    const HudLinks& links;
    CardSubject subject;
    std::uint64_t sinceMs = 0;
    std::string buildTime;  // Of the subject. It can take milliseconds to work out.
};

}  // namespace vh::client
