/*
 * Reads the OpenGL renderer's picture through pixel buffers, which the card fills while the
 * program goes on. A call to GlReader::read() first fits the buffers to the present sizes, then
 * hands over the pictures whose fences have passed, oldest first, and at last issues a read of the
 * current frame into a free buffer. For a stream smaller than the window, the picture is blitted
 * into a smaller framebuffer before it is read. The objects belong to the context that was current
 * when the reader was made; in another one, read() returns false and the caller turns to
 * SDL_RenderReadPixels.
 */
#include "ui/streaming/picture_reader.h"

#include <SDL_opengl.h>
#include <algorithm>
#include <array>
#include <memory>
#include <string_view>
#include <utility>

// No GL library is linked, since the renderer may be of another kind.
// clang-format off
#define VH_BASIC_CALLS(CALL) \
    CALL(Disable) CALL(Enable) CALL(GetIntegerv) CALL(IsEnabled) CALL(PixelStorei) CALL(ReadPixels)
// The second name completes the function pointer type: BindBuffer is looked up as glBindBuffer and
// has the type PFNGLBINDBUFFERPROC.
#define VH_BUFFER_CALLS(CALL) \
    CALL(BindBuffer, BINDBUFFER) CALL(BufferData, BUFFERDATA) CALL(ClientWaitSync, CLIENTWAITSYNC) \
    CALL(DeleteBuffers, DELETEBUFFERS) CALL(DeleteSync, DELETESYNC) CALL(FenceSync, FENCESYNC) \
    CALL(GenBuffers, GENBUFFERS) CALL(MapBuffer, MAPBUFFER) CALL(UnmapBuffer, UNMAPBUFFER)
#define VH_BLIT_CALLS(CALL) \
    CALL(BindFramebuffer, BINDFRAMEBUFFER) CALL(BindRenderbuffer, BINDRENDERBUFFER) \
    CALL(BlitFramebuffer, BLITFRAMEBUFFER) CALL(CheckFramebufferStatus, CHECKFRAMEBUFFERSTATUS) \
    CALL(DeleteFramebuffers, DELETEFRAMEBUFFERS) CALL(DeleteRenderbuffers, DELETERENDERBUFFERS) \
    CALL(FramebufferRenderbuffer, FRAMEBUFFERRENDERBUFFER) CALL(GenFramebuffers, GENFRAMEBUFFERS) \
    CALL(GenRenderbuffers, GENRENDERBUFFERS) CALL(RenderbufferStorage, RENDERBUFFERSTORAGE)
// clang-format on

namespace vh {
namespace {

// The entry points of the context that is current when it is made.
struct Gl {
    // Members are initialised in this order, so the two flags must stand before the function
    // pointers whose look-up can clear them.
    SDL_GLContext context = SDL_GL_GetCurrentContext();
    bool canRead = context && SDL_GL_ExtensionSupported("GL_ARB_sync");
    bool canBlit = context && SDL_GL_ExtensionSupported("GL_ARB_framebuffer_object");

// A call missing from the first two lists clears canRead, and makeGlReader() then makes no reader.
// One missing from the third clears canBlit, and pictures are read at the window's size.
#define VH_MEMBER(name) decltype(&::gl##name) name = lookUp<decltype(&::gl##name)>("gl" #name, canRead);
    VH_BASIC_CALLS(VH_MEMBER)
#undef VH_MEMBER
#define VH_MEMBER(name, type) PFNGL##type##PROC name = lookUp<PFNGL##type##PROC>("gl" #name, canRead);
    VH_BUFFER_CALLS(VH_MEMBER)
#undef VH_MEMBER
#define VH_MEMBER(name, type) PFNGL##type##PROC name = lookUp<PFNGL##type##PROC>("gl" #name, canBlit);
    VH_BLIT_CALLS(VH_MEMBER)
#undef VH_MEMBER

    template <class Function>
    static Function lookUp(const char* name, bool& complete) {
        const auto function = reinterpret_cast<Function>(SDL_GL_GetProcAddress(name));
        complete = complete && function;
        return function;
    }

    // In another context the names of our objects would be those of somebody else's.
    bool isCurrent() const { return SDL_GL_GetCurrentContext() == context; }
    GLint integer(GLenum state) const {
        GLint value = 0;
        GetIntegerv(state, &value);
        return value;
    }
};

std::size_t bytesOf(PixelSize size) { return std::size_t{4} * size.w * size.h; }

// While it lives, pixels are read tightly packed. The renderer believes that it knows GL's state, so this and
// the next leave it as they found it.
class TightPacking {
  public:
    explicit TightPacking(const Gl& api) : gl(api), buffer(gl.integer(GL_PIXEL_PACK_BUFFER_BINDING)) {
        for (std::size_t i = 0; i < names.size(); ++i) {
            before[i] = gl.integer(names[i]);
            // Alignment 1 and zeros elsewhere put each row right after the one before it, which
            // fits the 4 * w * h bytes that a Slot allocates.
            gl.PixelStorei(names[i], names[i] == GL_PACK_ALIGNMENT ? 1 : 0);
        }
    }
    ~TightPacking() {
        for (std::size_t i = 0; i < names.size(); ++i) gl.PixelStorei(names[i], before[i]);
        // A buffer left bound would make the renderer's own ReadPixels write into it, taking the
        // pointer for an offset.
        gl.BindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
    }

  private:
    static constexpr std::array<GLenum, 4> names{GL_PACK_ALIGNMENT, GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS,
                                                 GL_PACK_SKIP_PIXELS};
    const Gl& gl;
    const GLint buffer;
    std::array<GLint, names.size()> before{};
};

// The bindings are read when it is made from `gl` and set again at the end of the scope. `gl` must
// stay the first member, since the others are read through it.
struct KeptFramebuffers {
    const Gl& gl;
    const GLint read = gl.integer(GL_READ_FRAMEBUFFER_BINDING),
                draw = gl.integer(GL_DRAW_FRAMEBUFFER_BINDING), storage = gl.integer(GL_RENDERBUFFER_BINDING);

    ~KeptFramebuffers() {
        gl.BindFramebuffer(GL_READ_FRAMEBUFFER, read);
        gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, draw);
        gl.BindRenderbuffer(GL_RENDERBUFFER, storage);
    }
};

// A framebuffer of the size that is read, so that less has to cross the bus.
class Shrinker {
  public:
    Shrinker(const Gl& api, TextureBudget& budget, PixelSize shrunk)
        : gl(api), size(shrunk), share(budget, bytesOf(shrunk)) {
        const KeptFramebuffers kept{gl};
        gl.GenFramebuffers(1, &framebuffer);
        gl.GenRenderbuffers(1, &storage);
        gl.BindRenderbuffer(GL_RENDERBUFFER, storage);
        gl.RenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, size.w, size.h);
        gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
        gl.FramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, storage);
        complete = gl.CheckFramebufferStatus(GL_DRAW_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    }
    Shrinker(const Shrinker&) = delete;
    Shrinker& operator=(const Shrinker&) = delete;
    ~Shrinker() {
        if (!gl.isCurrent()) return;
        gl.DeleteFramebuffers(1, &framebuffer);
        gl.DeleteRenderbuffers(1, &storage);
    }

    bool works() const { return complete; }

    // Reads the shrunk window into the pixel buffer that is bound.
    void read(PixelSize window) const {
        const KeptFramebuffers kept{gl};
        const bool clipped = gl.IsEnabled(GL_SCISSOR_TEST);
        // The scissor test clips blits too, and would leave old pixels outside its rectangle.
        gl.Disable(GL_SCISSOR_TEST);
        gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
        gl.BlitFramebuffer(0, 0, window.w, window.h, 0, 0, size.w, size.h, GL_COLOR_BUFFER_BIT, GL_LINEAR);
        if (clipped) gl.Enable(GL_SCISSOR_TEST);
        gl.BindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
        // With a pixel buffer bound, the null pointer is offset 0 in it, and the call need not
        // wait for the pixels.
        gl.ReadPixels(0, 0, size.w, size.h, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    }

  private:
    const Gl& gl;
    const PixelSize size;
    const BudgetShare share;
    GLuint framebuffer = 0, storage = 0;
    bool complete = false;
};

// One pixel buffer, which the card fills while the game goes on.
class Slot {
  public:
    Slot(const Gl& api, TextureBudget& budget, PixelSize pixels)
        : gl(api), size(pixels), share(budget, bytesOf(pixels)) {
        gl.GenBuffers(1, &buffer);
        gl.BindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
        gl.BufferData(GL_PIXEL_PACK_BUFFER, static_cast<GLsizeiptr>(bytesOf(size)), nullptr, GL_STREAM_READ);
    }
    Slot(const Slot&) = delete;
    Slot& operator=(const Slot&) = delete;
    ~Slot() {
        if (!gl.isCurrent()) return;
        gl.DeleteSync(fence);
        gl.DeleteBuffers(1, &buffer);
    }

    void issue(const video::StreamCursor& pointer, const auto& readPixels) {
        gl.BindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
        readPixels();
        // Placed after the read, so that it passes only when the pixels are in the buffer. The
        // slot must have been collected before, or its old fence would be lost.
        fence = gl.FenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
        cursor = pointer;
    }

    // False while the card is still at it.
    bool collect(video::Stream& stream, Bytes& pixels) {
        // The timeout of 0 only asks. Without the flush bit the fence might still lie in the
        // command queue and never pass.
        if (gl.ClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED) return false;
        gl.DeleteSync(std::exchange(fence, nullptr));
        gl.BindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
        const auto* const rows =
            static_cast<const std::uint8_t*>(gl.MapBuffer(GL_PIXEL_PACK_BUFFER, GL_READ_ONLY));
        // True counts the picture as done, so a failed mapping loses this one and does not block
        // the next.
        if (!rows) return true;
        pixels.resize(bytesOf(size));
        const std::size_t row = std::size_t{4} * size.w;
        // GL gives the bottom row first, and the stream gets the top one first. With a height of
        // 1080, row 0 is taken from row 1079.
        for (int y = 0; y < size.h; ++y) std::copy_n(rows + (size.h - 1 - y) * row, row, &pixels[y * row]);
        gl.UnmapBuffer(GL_PIXEL_PACK_BUFFER);
        stream.cursor(cursor);
        stream.video(pixels, size.w, size.h);
        return true;
    }

  private:
    const Gl& gl;
    const PixelSize size;
    const BudgetShare share;
    GLuint buffer = 0;
    GLsync fence = nullptr;
    video::StreamCursor cursor;
};

class GlReader final : public PictureReader {
  public:
    GlReader(Gpu& target, const Gl& api) : gpu(target), gl(api) {}

    bool read(video::Stream& stream, PixelSize streamSize, const video::StreamCursor& cursor) override {
        SDL_RenderFlush(gpu.renderer());
        if (!gl.isCurrent()) return false;
        const TightPacking packing(gl);
        const PixelSize window = gpu.outputSize();
        prepare(window, gl.canBlit ? shrunkToFit(window, streamSize) : window);

        while (collected < issued && slotOf(collected).collect(stream, pixels)) ++collected;
        if (issued - collected == slots.size()) return true;  // A picture is left out rather than waited for.
        slotOf(issued++).issue(cursor, [&] {
            if (shrinker) shrinker->read(window);
            else gl.ReadPixels(0, 0, window.w, window.h, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
        });
        return true;
    }

  private:
    void prepare(PixelSize window, PixelSize wanted) {
        // Equal sizes are not enough: if the window grows from 1280x720 to 1920x1080 and the
        // wanted size stays 1280x720, a shrinker is needed where there was none.
        if (wanted == size && (shrinker != nullptr) == (wanted != window)) return;
        size = wanted;
        shrinker.reset();
        if (size != window) shrinker = std::make_unique<Shrinker>(gl, gpu.budget, size);
        if (shrinker && !shrinker->works()) {
            shrinker.reset();
            // The flag stays off for the life of this reader, so later calls ask for the window's
            // size and do not try again.
            gl.canBlit = false;
            size = window;
        }
        for (std::unique_ptr<Slot>& slot : slots) {
            slot.reset();  // The old buffer goes before the new one comes.
            slot = std::make_unique<Slot>(gl, gpu.budget, size);
        }
        // Pictures pending in the old slots are gone, and the new slots have no fence to wait for.
        issued = collected = 0;
    }

    Slot& slotOf(std::uint64_t picture) { return *slots[picture % slots.size()]; }

    Gpu& gpu;
    // The shrinker and the slots refer to this copy, so it is declared before them and destroyed
    // after them.
    Gl gl;
    PixelSize size;                      // Of the pictures that are read.
    std::unique_ptr<Shrinker> shrinker;  // While the stream is smaller than the window.
    std::array<std::unique_ptr<Slot>, 2> slots;
    std::uint64_t issued = 0, collected = 0;
    Bytes pixels;
};

}  // namespace

std::unique_ptr<PictureReader> makeGlReader(Gpu& gpu) {
    if (std::string_view(gpu.driverName()) != "opengl") return nullptr;
    // If a needed call is missing here, the result is null and FrameCapture goes on to
    // makeDirect3dReader().
    const Gl gl;
    return gl.canRead ? std::make_unique<GlReader>(gpu, gl) : nullptr;
}

}  // namespace vh
