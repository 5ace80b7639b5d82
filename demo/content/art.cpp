#include "demo/art/effects.h"
#include "demo/art/noise.h"
#include "demo/art/palette.h"
#include "demo/content/effects.h"
#include "demo/content/growth.h"
#include "demo/installation.h"
#include "demo/writers/gaf.h"
#include "demo/writers/pictures.h"

namespace vh::demo {

namespace {

constexpr Ramp smokeTones{20, 14}, steamTones{28, 12};

GafSequence once(std::string name, std::vector<GafFrame> frames) {
    return {std::move(name), std::move(frames), false};
}

std::vector<GafFrame> shotShadow(double radius) { return drawShell(Ramp{colors::black, 1}, radius, 1); }

std::vector<GafSequence> battle() {
    std::vector<GafSequence> fx{
        once("explosion", drawExplosion(13, 12, 1)),
        once("explode2", drawExplosion(20, 14, 2)),
        once("explode3", drawExplosion(30, 16, 3)),
        once("explode4", drawExplosion(44, 18, 4)),
        once("explode5", drawExplosion(64, 20, 5)),
        once("nuke1", drawExplosion(110, 24, 6)),
        once("h2oboom2", drawSplash(colors::foam, 22, 7)),
        once("lavasplash", drawSplash(colors::lava, 22, 8)),
        once("flamestream", drawSmoke(Ramp{213, 13}, 11, 14, 9)),
        {"cannonshell", drawShell(colors::steel, 2.4, 1)},
        {"plasmasm", drawShell(colors::fire, 3, 2)},
        {"plasmamd", drawShell(colors::fire, 4.4, 2)},
        {"ultrashell", drawShell(colors::brass, 4, 2)},
        {"shadow", shotShadow(2.6)},
    };
    for (GafFrame& frame : fx[5].frames) frame.duration = 4;
    // Two bursts in one picture, as tools of the time stored them, and a last frame with nothing in it.
    GafFrame twin;
    twin.parts = {fx[1].frames[4], fx[0].frames[6]};
    twin.picture = Canvas(48, 48), twin.xOffset = twin.yOffset = 24;
    twin.parts[1].xOffset += 9;
    fx[1].frames[4] = twin;
    fx[0].frames.push_back({}), fx[0].frames.back().duration = 0;
    return fx;
}

// What a fiery shot leaves where it lands. It is over sooner than the fire of a tree.
std::vector<GafFrame> groundFire() {
    std::vector<GafFrame> frames = drawBlaze(20, 26, 10);
    for (GafFrame& frame : frames) frame.duration = 2;
    return frames;
}

// The cells that a unit sees round itself, a disc for each length of sight.
std::vector<GafFrame> sightDiscs() {
    std::vector<GafFrame> discs;
    for (int radius = 5; radius < 15; ++radius) {
        GafFrame frame;
        frame.picture = Canvas(2 * radius + 1, 2 * radius + 1, colors::spriteKey);
        frame.xOffset = frame.yOffset = radius;
        for (int y = -radius; y <= radius; ++y)
            for (int x = -radius; x <= radius; ++x)
                if (x * x + y * y <= radius * (radius + 1))
                    frame.picture.at(x + radius, y + radius) = colors::white;
        frame.coding = radius % 2 ? GafCoding::Raw : GafCoding::Runs;
        discs.push_back(std::move(frame));
    }
    return discs;
}

// The edges of the fog: one piece for each way in which some corners of a cell lie in it, 1 = upper left,
// 2 = upper right, 4 and 8 below. The edge wanders, but leaves the cell where its neighbour goes on.
std::vector<GafFrame> fogPieces(std::uint8_t index, std::uint32_t seed) {
    constexpr int size = 32;
    std::vector<GafFrame> pieces;
    for (int corners = 1; corners < 15; ++corners) {
        GafFrame piece;
        piece.picture = Canvas(size, size, colors::spriteKey);
        auto fogged = [&](int bit) { return corners & bit ? 1.0 : 0.0; };
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                const double u = (x + 0.5) / size, v = (y + 0.5) / size;
                const double fog = mixed(mixed(fogged(1), fogged(2), u), mixed(fogged(4), fogged(8), u), v);
                const double wander = noise(x / 7.0, y / 7.0, seed) * 16 * u * (1 - u) * v * (1 - v);
                if (fog + 0.16 * wander > 0.5) piece.picture.at(x, y) = index;
            }
        pieces.push_back(std::move(piece));
    }
    return pieces;
}

std::vector<GafSequence> fog() {
    std::vector<GafSequence> sequences;
    for (int variant = 1; variant <= 4; ++variant) {
        const std::string number = std::to_string(variant);
        const auto seed = static_cast<std::uint32_t>(variant);
        sequences.push_back({"gray" + number, fogPieces(colors::grey[8], seed)});
        sequences.push_back({"black" + number, fogPieces(colors::black, seed + 4)});
    }
    return sequences;
}

}  // namespace

const std::vector<EffectFile>& effectFiles() {
    static const std::vector<EffectFile> table{
        {"anims/fx.gaf", battle()},
        {"anims/flames.gaf",
         {{"flame small", drawFlame(10, 14, 1)},
          {"flame medium", drawFlame(16, 24, 2)},
          {"flame large", drawFlame(24, 38, 3)}}},
        {"anims/blaze.gaf", {once("blaze", drawBlaze(22, 34, 8))}},
        {"anims/backblaze.gaf", {once("backblaze", drawBlaze(34, 40, 9))}},
        {"anims/smoke.gaf", {once("smoke01", drawSmoke(smokeTones, 8, 12, 4))}},
        {"anims/bigsmoke.gaf", {once("bigsmoke", drawSmoke(smokeTones, 16, 16, 5))}},
        {"anims/steam.gaf", {once("steam", drawSmoke(steamTones, 9, 12, 6))}},
        {"anims/flame.gaf", {once("flame", groundFire())}},
        {"anims/pillaroflight.gaf", {once("pillaroflight", drawPillar(colors::ice, 9, 96))}},
        {"anims/deathmagic.gaf", {once("purpledeath", drawSplash(colors::crystal, 26, 11))}},
        {"anims/shadows.gaf", {{"shell", shotShadow(4.4)}}},
    };
    return table;
}

void addArt(Files& files) {
    files["palettes/PALETTE.PAL"] = writePalette();
    files["palettes/guipal.pal"] = writePalette();
    files["palettes/palette.shd"] = writeShades();
    files["palettes/palette.lht"] = writeLights();

    addGrowth(files);
    for (const EffectFile& file : effectFiles()) files[file.path] = writeGaf(file.sequences);
    files["anims/fog.gaf"] = writeGaf(fog());
    files["anims/vismasks.gaf"] = writeGaf({{"vismask", sightDiscs()}});
}

}  // namespace vh::demo
