#pragma once

#include "client/bodies/vertex_arena.h"
#include "client/gl/native_pass.h"
#include "client/work/raw_list.h"
#include "client/work/retained.h"
#include "client/work/work_plan.h"

namespace vh::client {

class PaletteSheets;

// Puts the model runs of a draw list on the screen. On OpenGL, neighbouring runs form a span that one native
// pass draws, from the arena where it can. Every other run is copied together into one list of vertices for
// the frame.
class ModelRuns {
  public:
    struct Counts {
        std::uint64_t spans = 0, failedBegins = 0;
    };

    ModelRuns(Gpu& gpu, ThreadPool& threads, GeometrySubmit& submit, PaletteSheets& modelSheets)
        : pass(submit), arena(gpu, submit.gl()), pool(threads), sheets(modelSheets) {}

    void place(const DrawList& list, std::uint64_t nowMs);
    // Draws the model run at `index`, or the whole span that begins there. Returns the index after it.
    std::size_t draw(const DrawList& list, std::size_t index);
    // Draws one body that is in no run.
    void drawBody(std::span<const TextureRun> runs, std::span<const SDL_Vertex> vertices);
    void trim(render::RetainedLists& retained);

    NativePassGL pass;
    VertexArena arena;
    Counts counts;  // of the last frame

  private:
    // How one op of the list is drawn.
    struct Route {
        PassMaterial material;             // empty outside a span
        std::size_t spanEnd = 0;           // only on the first op of a span
        GLuint buffer = 0;                 // 0: its vertices are in the frame's list
        std::size_t first = 0, count = 0;  // its vertices there, or its draws in `firsts` and `lengths`
    };
    struct Copy {
        std::span<const SDL_Vertex> from;
        std::size_t to;
    };

    PassMaterial materialOf(SDL_Texture* texture);
    void planSpans(const DrawList& list);
    bool fillArena(const DrawList& list, std::uint64_t nowMs);
    void routeThroughArena(const DrawList& list);
    void enlist(std::span<const SDL_Vertex> vertices);
    void runCopies();
    bool drawSpan(const DrawList& list, std::size_t first);

    ThreadPool& pool;
    PaletteSheets& sheets;
    bool nativeOk = false;
    std::vector<std::pair<SDL_Texture*, PassMaterial>> materials;  // of this frame
    std::vector<Route> routes;                                     // parallel to the ops
    std::vector<VertexArena::Planner::Command> commands;
    std::vector<GLint> firsts;
    std::vector<GLsizei> lengths;
    render::RefilledList<Copy> copies;
    std::size_t listed = 0, mostListed = 0;  // vertices: so far, and at any time of this frame
    render::RawList<SDL_Vertex> frameVertices;
    render::WorkPlan plan;
};

}  // namespace vh::client
