#include "client/art/feature_art.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/art/sprite_files.h"
#include "data/archives/vfs.h"
#include "data/maps/feature_files.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr std::uint8_t shadowAlpha = 90;

std::string sequenceKey(FeatureLook look) {
    return look == FeatureLook::Burning ? "seqnameburn"
           : look == FeatureLook::Dying ? "seqnamedie"
                                        : "seqname";
}

FrameRect rectOf(const gaf::Frame& frame) {
    return {frame.width, frame.height, frame.xOffset, frame.yOffset};
}

HitMask hitMaskOf(const gaf::Frame& frame) {
    if (frame.width == 0 || frame.height == 0) return {};
    const std::size_t width = frame.width, height = frame.height, words = (width + 63) / 64;
    HitMask mask{frame.width, frame.height, words, std::vector<std::uint64_t>(words * height)};
    for (std::size_t y = 0; y < height; ++y)
        for (std::size_t x = 0; x < width; ++x)
            mask.bits[y * words + x / 64] |= std::uint64_t{frame.pixels[4 * (y * width + x) + 3] >= 128}
                                             << x % 64;
    return mask;
}

const FeatArt* ifPresent(const FeatArt& art) { return art.frames.empty() ? nullptr : &art; }

}  // namespace

FeatureDefs loadFeatureDefs(const hpi::Vfs& vfs) {
    FeatureDefs definitions;
    tnt::forEachFeatureFile(vfs, [&](const tdf::Node& file) {
        for (const auto& [name, section] : file.orderedChildren()) definitions[std::string(name)] = *section;
    });
    return definitions;
}

const FeatArt* FeatureArt::featureArtFor(const tdf::Node& definition, FeatureLook look) {
    const Key key{definition.valueOr("filename", ""), definition.valueOr(sequenceKey(look), ""),
                  definition.valueOr(sequenceKey(look) + "shad", ""),
                  look != FeatureLook::Normal || definition.numberOr("animating", 0) != 0, look};
    if (key.file.empty()) return nullptr;
    auto found = cache.find(key);
    if (found == cache.end()) found = cache.emplace(key, load(key)).first;
    return ifPresent(found->second);
}

const FeatArt* FeatureArt::modelPicture(std::string_view object, const std::function<gaf::Image()>& paint) {
    const auto [entry, isNew] = cache.try_emplace(Key{"~model", lowered(object), ""});
    if (!isNew) return ifPresent(entry->second);
    try {
        gaf::Image picture = paint();
        if (picture.width > 0 && picture.height > 0)
            addFrame(entry->second,
                     {.width = picture.width, .height = picture.height, .pixels = std::move(picture.pixels)});
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    return ifPresent(entry->second);
}

PagePicture FeatureArt::fadeSilhouette(const FeatArt& art, std::size_t frame) {
    if (frame >= art.hitMasks.size() || art.hitMasks[frame].bits.empty()) return {};
    const HitMask& mask = art.hitMasks[frame];
    PagePicture& silhouette = silhouettes[&mask];
    if (silhouette.texture) return silhouette;

    Bytes pixels;
    for (std::int32_t y = 0; y < mask.height; ++y)
        for (std::int32_t x = 0; x < mask.width; ++x)
            pixels.insert(pixels.end(),
                          {255, 255, 255, static_cast<std::uint8_t>(mask.covers(x, y) ? 255 : 0)});
    return silhouette = pages.add(mask.width, mask.height, pixels);
}

FeatArt FeatureArt::load(const Key& key) {
    FeatArt art;
    const auto isWanted = [&](std::string_view sequence) {
        return sameName(sequence, key.sequence) || (!key.shadow.empty() && sameName(sequence, key.shadow));
    };
    for (const gaf::Sequence& sequence : files.sequencesOf(key.file, isWanted)) {
        if (sequence.frames.empty()) continue;
        const auto frames = std::span(sequence.frames).first(key.animated ? sequence.frames.size() : 1);
        const bool repeats = !key.animated || sequence.entryFlag != 0;
        if (sameName(sequence.name, key.sequence)) {
            art.loops = repeats && key.look != FeatureLook::Dying;
            for (const gaf::Frame& frame : frames) addFrame(art, frame);
        } else {
            art.shadowLoops = repeats && key.look == FeatureLook::Normal;
            for (const gaf::Frame& frame : frames) addShadowFrame(art, frame);
        }
    }
    return art;
}

void FeatureArt::addFrame(FeatArt& art, const gaf::Frame& frame) {
    const PagePicture picture = pages.add(frame.width, frame.height, frame.pixels);
    if (!picture.texture) return;
    art.frames.push_back(picture);
    art.frameRects.push_back(rectOf(frame));
    art.hitMasks.push_back(hitMaskOf(frame));
    art.totalTime += std::min(std::max<std::int32_t>(frame.rawDuration, 1), INT32_MAX - art.totalTime);
    art.frameEnds.push_back(art.totalTime);
}

void FeatureArt::addShadowFrame(FeatArt& art, const gaf::Frame& frame) {
    Bytes shade(frame.pixels.size());
    for (std::size_t alpha = 3; alpha < shade.size(); alpha += 4)
        shade[alpha] = frame.pixels[alpha] ? shadowAlpha : 0;
    art.shadowFrames.push_back(pages.add(frame.width, frame.height, shade));
    art.shadowRects.push_back(rectOf(frame));
    art.shadowDelays.push_back(frame.rawDuration);
}

}  // namespace vh::client
