#include "client/gl/large_faces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace vh::client {
namespace {

using Triangle = std::array<SDL_Vertex, 3>;

SDL_Vertex halfway(const SDL_Vertex& a, const SDL_Vertex& b) {
    const auto between = [](SDL_FPoint p, SDL_FPoint q) {
        return SDL_FPoint{(p.x + q.x) / 2, (p.y + q.y) / 2};
    };
    return {between(a.position, b.position),
            {std::midpoint(a.color.r, b.color.r), std::midpoint(a.color.g, b.color.g),
             std::midpoint(a.color.b, b.color.b), std::midpoint(a.color.a, b.color.a)},
            between(a.tex_coord, b.tex_coord)};
}

class Cutter {
  public:
    Cutter(Gpu& gpu, SDL_Texture* texture) {
        SDL_RenderGetScale(gpu.renderer(), &scale.x, &scale.y);
        SDL_RenderGetViewport(gpu.renderer(), &view);
        int width = 0, height = 0;
        SDL_QueryTexture(texture, nullptr, nullptr, &width, &height);
        // The renderer counts in half pixels, and multiplies their number by the place of a texel.
        constexpr int usualPage = 2048;
        mostPixels = 2e9F / 4 / static_cast<float>(std::max({width, height, usualPage}));
    }

    bool fits(const SDL_Vertex* corners) const { return isSmall(boxOf(corners)); }

    void cut(const Triangle& face, std::vector<SDL_Vertex>& pieces) const {
        const Box box = boxOf(face.data());
        const bool inView = box.right >= 0 && box.bottom >= 0 && box.left <= static_cast<float>(view.w + 1) &&
                            box.top <= static_cast<float>(view.h + 1);
        if (!inView) return;
        if (isSmall(box)) {
            pieces.insert(pieces.end(), face.begin(), face.end());
            return;
        }
        const auto lengthFrom = [&](std::size_t corner) {
            const SDL_FPoint from = face[corner].position, to = face[(corner + 1) % 3].position;
            return std::hypot(to.x - from.x, to.y - from.y);
        };
        const std::size_t longest = std::ranges::max({0, 1, 2}, {}, lengthFrom);
        const SDL_Vertex &a = face[longest], &b = face[(longest + 1) % 3], &c = face[(longest + 2) % 3];
        const SDL_Vertex middle = halfway(a, b);
        cut({a, middle, c}, pieces);
        cut({middle, b, c}, pieces);
    }

  private:
    struct Box {
        float left, right, top, bottom;
    };

    static Box boxOf(const SDL_Vertex* corners) {
        const SDL_FPoint a = corners[0].position, b = corners[1].position, c = corners[2].position;
        return {std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}),
                std::max({a.y, b.y, c.y})};
    }
    // Positions are rounded to whole pixels, so that each side can grow by one.
    bool isSmall(const Box& box) const {
        return ((box.right - box.left) * scale.x + 1) * ((box.bottom - box.top) * scale.y + 1) < mostPixels;
    }

    SDL_FPoint scale{1, 1};
    SDL_Rect view{};
    float mostPixels = 0;
};

}  // namespace

std::span<const SDL_Vertex> withoutLargeFaces(Gpu& gpu, SDL_Texture* texture,
                                              std::span<const SDL_Vertex> triangles,
                                              std::vector<SDL_Vertex>& pieces) {
    const Cutter cutter(gpu, texture);
    const auto isLarge = [&](std::size_t first) { return !cutter.fits(&triangles[first]); };
    const std::size_t end = triangles.size() / 3 * 3;
    std::size_t first = 0;
    while (first < end && !isLarge(first)) first += 3;
    if (first == end) return triangles;

    pieces.assign(triangles.begin(), triangles.begin() + static_cast<std::ptrdiff_t>(first));
    for (; first < end; first += 3)
        cutter.cut({triangles[first], triangles[first + 1], triangles[first + 2]}, pieces);
    return pieces;
}

}  // namespace vh::client
