#include "client/bodies/model_runs.h"

#include "client/art/palette_sheets.h"

#include <algorithm>

namespace vh::client {
namespace {

std::span<const SDL_Vertex> verticesOf(const DrawList& list, const BodyRange& range) {
    return list.sources[range.source].vertices.subspan(range.first, range.count);
}

bool joinsSpans(const DrawOp& op) { return op.kind == DrawOp::ModelRun || op.kind == DrawOp::Triangles; }

}  // namespace

void ModelRuns::place(const DrawList& list, std::uint64_t nowMs) {
    counts = {};
    mostListed = 0;
    materials.clear();
    routes.resize(list.ops.size());  // unlike assign, this grows with room to spare
    std::ranges::fill(routes, Route{});
    nativeOk = pass.ready();
    if (nativeOk) planSpans(list);
    if (fillArena(list, nowMs)) routeThroughArena(list);

    listed = 0;
    for (std::size_t i = 0; i < routes.size(); ++i) {
        if (list.ops[i].kind != DrawOp::ModelRun || routes[i].buffer != 0) continue;
        routes[i].first = listed;
        routes[i].count = list.ops[i].vertexCount;
        for (const BodyRange& range : list.rangesOf(list.ops[i])) enlist(verticesOf(list, range));
    }
    runCopies();
}

// Asking the renderer about a texture costs a flush, so it is done once a frame.
PassMaterial ModelRuns::materialOf(SDL_Texture* texture) {
    for (const auto& [known, material] : materials)
        if (known == texture) return material;
    const PaletteIndexedGL::Page* page = sheets.paletteProgram(texture);
    return materials.emplace_back(texture, page ? page->material() : pass.plainMaterial(texture)).second;
}

void ModelRuns::planSpans(const DrawList& list) {
    for (std::size_t first = 0, end = 0; first < routes.size(); first = std::max(end, first + 1)) {
        const std::size_t limit = list.partEnd(first);
        std::size_t vertices = 0;
        bool indexed = false;
        for (end = first; end < limit && joinsSpans(list.ops[end]); ++end) {
            routes[end].material = materialOf(list.ops[end].texture);
            if (!routes[end].material) break;
            vertices += list.ops[end].vertexCount;
            indexed |= sheets.paletteProgram(list.ops[end].texture) != nullptr;
        }
        if (indexed || vertices >= GeometrySubmit::nativeThreshold) routes[first].spanEnd = end;
        else std::fill(routes.begin() + first, routes.begin() + end, Route{});
    }
}

bool ModelRuns::fillArena(const DrawList& list, std::uint64_t nowMs) {
    commands.clear();
    for (std::size_t i = 0; i < routes.size(); ++i)
        if (routes[i].material && list.ops[i].kind == DrawOp::ModelRun)
            commands.push_back({list.rangesOf(list.ops[i])});
    const VertexArena::Planner::Plan& placed = arena.plan(list.sources, commands, nowMs);
    if (!placed.placed()) return false;

    listed = 0;
    for (const std::uint32_t body : placed.copies) enlist(list.sources[body].vertices);
    runCopies();
    return arena.upload({frameVertices.data(), listed});
}

void ModelRuns::routeThroughArena(const DrawList& list) {
    firsts.clear();
    lengths.clear();
    auto next = commands.begin();
    for (std::size_t i = 0; i < routes.size(); ++i) {
        Route& route = routes[i];
        if (!route.material || list.ops[i].kind != DrawOp::ModelRun) continue;
        const VertexArena::Planner::Command& command = *next++;
        if (command.slot == VertexArena::Planner::nowhere) continue;
        route.buffer = arena.buffer(command.slot);
        route.first = firsts.size();
        for (const BodyRange& range : command.ranges) {
            const auto start = static_cast<GLint>(
                arena.planner().positionOf(list.sources[range.source], command.slot) + range.first);
            if (firsts.size() == route.first || firsts.back() + lengths.back() != start) {
                firsts.push_back(start);
                lengths.push_back(0);
            }
            lengths.back() += static_cast<GLsizei>(range.count);
        }
        route.count = firsts.size() - route.first;
    }
}

void ModelRuns::enlist(std::span<const SDL_Vertex> vertices) {
    copies.push_back({vertices, listed});
    listed += vertices.size();
}

void ModelRuns::trim(render::RetainedLists& retained) {
    retained.trimToUse(frameVertices, mostListed);
    retained.trim(routes, commands, firsts, lengths, copies);
}

void ModelRuns::runCopies() {
    mostListed = std::max(mostListed, listed);
    if (frameVertices.size() < listed) {
        frameVertices = {};
        frameVertices.resize(listed + listed / 4);
    }
    plan.run(
        pool, copies.size(),
        [&](std::size_t i) { return 40 + 0.1 * static_cast<double>(copies[i].from.size_bytes()); },
        [&](std::size_t first, std::size_t end) {
            for (std::size_t i = first; i < end; ++i)
                std::ranges::copy(copies[i].from, frameVertices.data() + copies[i].to);
        });
    copies.clear();
}

std::size_t ModelRuns::draw(const DrawList& list, std::size_t index) {
    const Route& route = routes[index];
    if (route.spanEnd > index && drawSpan(list, index)) return route.spanEnd;

    const DrawOp& op = list.ops[index];
    if (op.kind == DrawOp::Triangles) sheets.drawModelRun(op.texture, list.trianglesOf(op));
    else if (route.buffer == 0)
        sheets.drawModelRun(op.texture, {frameVertices.data() + route.first, route.count});
    else
        for (const BodyRange& range : list.rangesOf(op))
            sheets.drawModelRun(op.texture, verticesOf(list, range));
    return index + 1;
}

bool ModelRuns::drawSpan(const DrawList& list, std::size_t first) {
    if (!pass.begin(list.ops[first].texture, routes[first].material)) {
        ++counts.failedBegins;
        return false;
    }
    for (std::size_t i = first; i < routes[first].spanEnd; ++i) {
        const Route& route = routes[i];
        VertexArrays& arrays = pass.use(route.material);
        if (list.ops[i].kind == DrawOp::Triangles) arrays.draw(list.trianglesOf(list.ops[i]));
        else if (route.buffer == 0) arrays.draw({frameVertices.data() + route.first, route.count});
        else
            arrays.draw(route.buffer, {&firsts[route.first], route.count},
                        {&lengths[route.first], route.count});
        if (sheets.paletteProgram(list.ops[i].texture)) ++sheets.counts.indexedDraws;
    }
    pass.end();
    ++counts.spans;
    return true;
}

// Outside a pass each run on an index page would prime the renderer for itself.
void ModelRuns::drawBody(std::span<const TextureRun> runs, std::span<const SDL_Vertex> vertices) {
    const auto indexed =
        std::ranges::find_if(runs, [&](const TextureRun& run) { return sheets.paletteProgram(run.texture); });
    const bool inPass =
        nativeOk && indexed != runs.end() &&
        std::ranges::all_of(runs,
                            [&](const TextureRun& run) { return !run.texture || materialOf(run.texture); }) &&
        pass.begin(indexed->texture, materialOf(indexed->texture));
    forEachRun(runs, vertices, [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
        if (!texture) return;
        if (inPass) pass.use(materialOf(texture)).draw(run);
        else sheets.drawModelRun(texture, run);
    });
    pass.end();
}

}  // namespace vh::client
