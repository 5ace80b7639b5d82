#include "client/hud/hover_card.h"

#include "base/ascii.h"
#include "base/numbers.h"
#include "client/art/game_art.h"
#include "client/hud/chat_box.h"
#include "client/hud/paint.h"
#include "client/hud/unit_sheet.h"
#include "client/hud/unit_words.h"
#include "client/picking/picker.h"
#include "client/view/game_data.h"
#include "client/view/messages.h"
#include "client/view/printed.h"
#include "client/visuals/features.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr float cardWidth = 220, headHeight = 60, lineStep = 15, textX = 60, textRoom = 154;
constexpr std::uint64_t worldDelayMs = 400, iconDelayMs = 150;

Card unitCard(const Moment& m, const UnitR& unit) {
    Card card{nameOf(unit), m.viewer.seats.nameOf(unit.owner), {}, unit.type, nullptr, unit.owner, &unit};
    card.lines.push_back(killsText(unit));
    if (isKnown(m, unit)) {
        card.lines.push_back("METAL  " + metalRate('+', unit.metalMade) + "  " +
                             metalRate('-', unit.metalUsed));
        card.lines.push_back("ENERGY  " + energyRate('+', unit.energyMade) + "  " +
                             energyRate('-', unit.energyUsed));
        card.lines.push_back(activityOf(m.frame, unit).text);
    }
    std::erase(card.lines, "");
    return card;
}

std::vector<std::string> featureLines(const tdf::Node& definition) {
    const auto number = [&](std::string_view key) { return definition.intOr(key, 0); };
    if (number("nodisplayinfo") != 0) return {};
    const bool lasting = number("indestructible") != 0;
    std::vector<std::string> lines;
    if (number("geothermal") != 0) lines.emplace_back("GEOTHERMAL VENT");
    if (number("metal") > 0)
        lines.push_back(lasting ? "METAL DEPOSIT" : printed("METAL %d", number("metal")));
    if (number("energy") > 0 && !(lasting && number("metal") > 0))
        lines.push_back(printed("ENERGY %d", number("energy")));
    if (!lasting) lines.push_back(printed("HIT POINTS %d", number("damage")));

    constexpr std::pair<const char*, const char*> traits[] = {
        {"reclaimable", "RECLAIMABLE"}, {"blocking", "BLOCKS"}, {"flamable", "BURNS"}};
    std::string all;
    for (const auto& [key, word] : traits)
        if (number(key) != 0) all.append(all.empty() ? "" : ", ").append(word);
    if (!all.empty()) lines.push_back(all);
    return lines;
}

// As large as fits, in its own proportions.
void drawSprite(Gpu& gpu, const PagePicture& sprite, const Rect& area) {
    const SDL_Rect& from = sprite.texels;
    const float scale = area.w / static_cast<float>(std::max(from.w, from.h));
    const float width = static_cast<float>(from.w) * scale, height = static_cast<float>(from.h) * scale;
    const SDL_FRect to{area.x + (area.w - width) / 2, area.y + (area.h - height) / 2, width, height};
    SDL_RenderCopyF(gpu.renderer(), sprite.texture, &from, &to);
}

}  // namespace

CardSubject HoverCard::subjectInWorld(const Moment& m) const {
    const PointerArea area = links.picker.pointerArea(m);
    if (!m.prefs.hoverCard || area != (m.camera.fullScreenMap ? PointerArea::Minimap : PointerArea::World))
        return {};
    if (const UnitR* const unit = links.picker.pointerUnit(m))
        return {.unit = isShown(m, *unit) ? unit->id : 0};
    if (area != PointerArea::World) return {};
    const Remains remains =
        links.picker.remainsAt(m, m.layout.toView(links.pointer.pointerRaw), Picker::Wanted::Anything);
    if (remains.feature) return {.feature = remains.feature->id};
    return {.unit = remains.corpse ? remains.corpse->id : 0};
}

std::optional<Card> HoverCard::cardOf(const Moment& m, const CardSubject& about) {
    if (about.type) return typeCard(m, about);
    if (const FeatureInst* const feature =
            about.feature ? links.features.featureBySimId(*about.feature) : nullptr) {
        std::optional<Card> card = featureCard(feature->name);
        if (card && feature->art) card->sprite = &feature->art->frames[0];
        return card;
    }
    const UnitR* const unit = about.unit != 0 ? m.frame.unit(about.unit) : nullptr;
    if (unit && unit->alive()) return unitCard(m, *unit);
    const sim::FeatType* const wreck = unit ? m.facts.featType(unit->corpseDef) : nullptr;
    std::optional<Card> card = wreck ? featureCard(wreck->name) : std::nullopt;
    if (card) card->type = unit->type;
    return card;
}

Card HoverCard::typeCard(const Moment& m, const CardSubject& about) {
    const sim::UnitType& type = *about.type;
    Card card{nameOf(type), {}, {}, &type, nullptr, hudPlayer(links.control, m.frame, m.viewer)};
    card.lines = {printed("METAL %d", toInt32(type.buildCostMetal)),
                  printed("ENERGY %d", toInt32(type.buildCostEnergy))};
    if (!about.builder) return card;
    if (buildTime.empty()) buildTime = unitinfo::buildTimeText(type, about.builder);
    card.lines.push_back("BUILD TIME " + buildTime);
    return card;
}

std::optional<Card> HoverCard::featureCard(const std::string& name) const {
    const FeatureDefs& definitions = links.art.featureDefs();
    const auto found = definitions.find(lowered(name));
    if (found == definitions.end()) return std::nullopt;
    const tdf::Node& definition = found->second;
    const FeatArt* art = links.art.featureArtFor(definition);
    if (!art) art = modelFeaturePicture(links.art, links.data.vfs, name);
    return Card{definition.valueOr("description", name), definition.valueOr("category", ""),
                featureLines(definition), nullptr, art ? &art->frames[0] : nullptr};
}

Rect HoverCard::placeOf(const Moment& m, float width, float height) const {
    const float gap = 18 * m.layout.s, right = static_cast<float>(m.layout.window.w),
                bottom = static_cast<float>(m.layout.window.h);
    const WindowPoint at = links.pointer.pointerRaw;
    float x = at.x + gap + width <= right ? at.x + gap : at.x - gap - width;
    float y = at.y + gap + height <= bottom ? at.y + gap : at.y - gap - height;
    const auto covers = [&](const Rect& place) {
        return x < place.right() && x + width > place.x && y < place.bottom() && y + height > place.y;
    };
    if (subject.type) {  // It must not cover the pictures beside its own.
        const Rect& icon = subject.icon;
        const bool inColumn =
            std::ranges::any_of(links.control.hudRects.idleBuilders,
                                [&](const Rect& place) { return place.holds(icon.x, icon.y); });
        const float clear = m.layout.pad;
        x = !inColumn              ? icon.x + (icon.w - width) / 2
            : m.prefs.hudSide == 0 ? icon.right() + clear
                                   : icon.x - clear - width;
        y = inColumn ? icon.y : icon.y - clear - height;
    } else if (covers(keepOff)) {
        y = keepOff.bottom() + height <= bottom ? keepOff.bottom() : keepOff.y - height;
    }
    if (const Rect typed = typedLinePlace(m).rect; links.messages.chatOpen && covers(typed))
        y = typed.y - height;
    return {std::round(std::max(0.0f, std::min(x, right - width))),
            std::round(std::max(0.0f, std::min(y, bottom - height))), std::round(width), std::round(height)};
}

void HoverCard::draw(const Moment& m, const CardSubject& now) {
    if (now != subject) {
        subject = now;
        sinceMs = m.nowMs;
        buildTime.clear();
    }
    if (m.nowMs - sinceMs < (subject.type ? iconDelayMs : worldDelayMs)) return;
    const std::optional<Card> card = cardOf(m, subject);
    if (!card) return;

    const float k = m.layout.s;
    const float height =
        card->lines.empty() ? headHeight : headHeight + 1 + lineStep * static_cast<float>(card->lines.size());
    const Paint paint(links, {placeOf(m, cardWidth * k, height * k), k});
    paint.plate();
    if (const Rect area = paint.box(6, 6, 48, 48); card->sprite) drawSprite(links.gpu, *card->sprite, area);
    else if (card->type) paint.picture(m, area, *card->type, card->owner);
    paint.textFitted(card->title, textX, 8, hud_text::title, textRoom);

    const float square = card->living ? 13 : 0;
    paint.textFitted(card->subtitle, textX + square, 26, hud_text::plain, textRoom - square, hud_colour::dim);
    if (const UnitR* const unit = card->living) {
        paint.fill(paint.box(textX, 26, 9, 9), m.viewer.playerColor(unit->owner));
        paint.healthGauge(paint.box(textX, 44, 76, 8), unit->health,
                          static_cast<float>(unit->type->maxDamage));
        paint.textEndingAt(healthText(*unit), textX + textRoom, 44, hud_text::small, hud_colour::dim);
    }
    float y = headHeight + 1 - lineStep;
    for (const std::string& line : card->lines)
        paint.textFitted(line, 6, y += lineStep, hud_text::plain, cardWidth - 12);
}

}  // namespace vh::client
