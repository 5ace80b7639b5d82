#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace vh::tdo {

struct Primitive {
    std::int32_t color = 0;
    std::string texture;                 // empty: drawn in its colour
    std::vector<std::uint16_t> indices;  // unchecked
};

// A piece holds its geometry twice: 16.16 integers for the simulation, whose results must be the same on
// every machine, and floats for drawing.
struct Object {
    std::string name;
    std::int32_t selectionPrimitive = -1;  // unchecked
    std::vector<std::array<std::int32_t, 3>> rawVertices;
    std::array<std::int32_t, 3> rawOffset{};  // from the parent
    std::array<float, 3> offset{};
    std::vector<float> vertices;  // x, y, z of each
    std::vector<Primitive> primitives;
    std::vector<Object> children;
};

struct Model {
    Object root;

    std::vector<std::string> textures() const;  // each name once, sorted
};

Model load(ByteView bytes);
Model load(const std::filesystem::path& file);

}  // namespace vh::tdo
