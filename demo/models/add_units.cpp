/*
 * Fills the map of files with those of the units: texts, textures, shots, and for each unit and
 * side a model, its wreck and a script. Wrecks and heaps are used twice, as models and as drawn
 * sprites. The sprites gather in two lists, which are written as one file each after the last
 * unit.
 */
#include "demo/art/model_picture.h"
#include "demo/art/model_textures.h"
#include "demo/content/mod_packs.h"
#include "demo/installation.h"
#include "demo/models/remains.h"
#include "demo/writers/gaf.h"
#include "demo/writers/pictures.h"

#include <algorithm>
#include <set>

namespace vh::demo {
namespace {

// Pixels that are hardly covered turn into holes: sprites have no soft edges.
Canvas toPalette(const Picture& picture) {
    // Starts out full of the key colour; a pixel with an alpha of 110 or less is skipped and so
    // remains a hole.
    Canvas canvas(picture.width, picture.height, colors::spriteKey);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            if (const Pixel& p = picture.at(x, y); p.a > 110) canvas.at(x, y) = nearest({p.r, p.g, p.b});
    return canvas;
}

Canvas toPalette(const Board& board) {
    Canvas canvas(board.width, board.height);
    for (int y = 0; y < board.height; ++y)
        for (int x = 0; x < board.width; ++x) canvas.at(x, y) = nearest(board.at(x, y));
    return canvas;
}

// The picture's origin goes along as the frame's offset, because the size of the picture alone
// does not tell where the model stands in it.
GafSequence sprite(std::string name, const Piece& model) {
    const Picture picture = drawModel(model, {});
    GafFrame frame;
    frame.picture = toPalette(picture);
    frame.xOffset = picture.originX, frame.yOffset = picture.originY;
    return {std::move(name), {frame}};
}

}  // namespace

void addUnits(Files& files) {
    addUnitTexts(files);
    for (const TextureFile& file : modelTextures()) files[std::string(file.path)] = writeGaf(file.textures);
    for (const std::string_view shot : shotNames)
        files["objects3d/" + std::string(shot) + ".3do"] = writeModel(makeShot(shot));

    std::vector<GafSequence> corpses, heaps;
    std::set<std::pair<int, int>> feet;
    for (const Unit& unit : units()) {
        for (std::size_t side = 0; side < sides.size(); ++side) {
            const std::string name = unitName(sides[side], unit);
            const Machine machine = makeUnit(unit, side);
            const Piece wreck = makeWreck(machine);
            files["objects3d/" + name + ".3do"] = writeModel(machine.model);
            files["objects3d/" + name + "_dead.3do"] = writeModel(wreck);
            files["scripts/" + name + ".cob"] = machine.script.write();
            // One unit has no picture, so that the icon that takes its place is seen, too.
            if (unit.code != "sto")
                files["unitpics/" + name + ".pcx"] = writePcx(
                    toPalette(drawPortrait(machine.model, side == tarn ? colors::brass : colors::rust)));
            corpses.push_back(sprite(name + "_dead", wreck));
        }
        // Heaps depend on the footprint alone, so units of the same size share one: the first with
        // 2 by 2 cells writes heap2x2, and a later one ends its turn here. Both of its sides are
        // finished by then.
        if (!feet.insert({unit.footX, unit.footZ}).second) continue;
        const std::string rubble = "heap" + std::to_string(unit.footX) + "x" + std::to_string(unit.footZ);
        const Piece heap = makeHeap(unit.footX, unit.footZ);
        files["objects3d/" + rubble + ".3do"] = writeModel(heap);
        heaps.push_back(sprite(rubble, heap));
    }
    files["anims/corpses.gaf"] = writeGaf(corpses);
    files["anims/heaps.gaf"] = writeGaf(heaps);
    addThickerHulls(files);
}

}  // namespace vh::demo
