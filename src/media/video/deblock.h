#pragma once

#include <cstdint>
#include <span>

namespace vh::video {

// Softens the seams between the blocks of 4 x 4 pixels that old movies are made of. A seam is a small step
// between two flat areas; the edges of things are larger steps, and stay.
void deblock(std::span<std::uint8_t> rgba, int width, int height);

}  // namespace vh::video
