/*
 * Reads GL state into a flat list of named numbers and reports where two such lists differ.
 * capture() walks the table of states and then the texture units, and read() turns each answer
 * into doubles whatever its GL type. differences() pairs the values by position alone, so both
 * readings should come from the same context, where the version and the unit count yield the same
 * list.
 */
#include "client/gl/state_snapshot.h"

#include "client/gl/gl_api.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>

namespace vh::client {
namespace {

enum Kind { Integer, Float, Switch, Pointer };

// `parts` is how many numbers the query yields and may not exceed the 16 that read() has room for.
// A state is skipped on contexts older than `sinceMajor`, where asking for it could raise a GL
// error.
struct State {
    const char* name;
    GLenum query;
    Kind kind = Integer;
    std::size_t parts = 1;
    int sinceMajor = 2;
};

// The current texture coordinate belongs to the active unit and the texture coordinate array to
// the client's active unit; the bindings of each unit are left to readUnits().
constexpr State states[] = {
    {"program", GL_CURRENT_PROGRAM},
    {"draw_framebuffer", GL_DRAW_FRAMEBUFFER_BINDING},
    {"read_framebuffer", GL_READ_FRAMEBUFFER_BINDING, Integer, 1, 3},
    {"viewport", GL_VIEWPORT, Integer, 4},
    {"scissor_test", GL_SCISSOR_TEST, Switch},
    {"scissor_box", GL_SCISSOR_BOX, Integer, 4},
    {"blend", GL_BLEND, Switch},
    {"blend_src_rgb", GL_BLEND_SRC_RGB},
    {"blend_dst_rgb", GL_BLEND_DST_RGB},
    {"blend_src_alpha", GL_BLEND_SRC_ALPHA},
    {"blend_dst_alpha", GL_BLEND_DST_ALPHA},
    {"blend_equation_rgb", GL_BLEND_EQUATION_RGB},
    {"blend_equation_alpha", GL_BLEND_EQUATION_ALPHA},
    {"blend_color", GL_BLEND_COLOR, Float, 4},
    {"color_writemask", GL_COLOR_WRITEMASK, Integer, 4},
    {"depth_test", GL_DEPTH_TEST, Switch},
    {"stencil_test", GL_STENCIL_TEST, Switch},
    {"cull_face", GL_CULL_FACE, Switch},
    {"alpha_test", GL_ALPHA_TEST, Switch},
    {"matrix_mode", GL_MATRIX_MODE},
    {"modelview", GL_MODELVIEW_MATRIX, Float, 16},
    {"projection", GL_PROJECTION_MATRIX, Float, 16},
    {"modelview_depth", GL_MODELVIEW_STACK_DEPTH},
    {"projection_depth", GL_PROJECTION_STACK_DEPTH},
    {"attrib_depth", GL_ATTRIB_STACK_DEPTH},
    {"client_attrib_depth", GL_CLIENT_ATTRIB_STACK_DEPTH},
    {"current_color", GL_CURRENT_COLOR, Float, 4},
    {"current_texcoord", GL_CURRENT_TEXTURE_COORDS, Float, 4},
    {"array_buffer", GL_ARRAY_BUFFER_BINDING},
    {"element_array_buffer", GL_ELEMENT_ARRAY_BUFFER_BINDING},
    {"pixel_unpack_buffer", GL_PIXEL_UNPACK_BUFFER_BINDING},
    {"vertex_array_object", GL_VERTEX_ARRAY_BINDING, Integer, 1, 3},
    {"client_active_texture", GL_CLIENT_ACTIVE_TEXTURE},
    {"vertex_array", GL_VERTEX_ARRAY, Switch},
    {"color_array", GL_COLOR_ARRAY, Switch},
    {"texcoord_array", GL_TEXTURE_COORD_ARRAY, Switch},
    {"normal_array", GL_NORMAL_ARRAY, Switch},
    {"vertex_array_size", GL_VERTEX_ARRAY_SIZE},
    {"vertex_array_type", GL_VERTEX_ARRAY_TYPE},
    {"vertex_array_stride", GL_VERTEX_ARRAY_STRIDE},
    {"vertex_array_buffer", GL_VERTEX_ARRAY_BUFFER_BINDING},
    {"vertex_array_pointer", GL_VERTEX_ARRAY_POINTER, Pointer},
    {"color_array_size", GL_COLOR_ARRAY_SIZE},
    {"color_array_type", GL_COLOR_ARRAY_TYPE},
    {"color_array_stride", GL_COLOR_ARRAY_STRIDE},
    {"color_array_buffer", GL_COLOR_ARRAY_BUFFER_BINDING},
    {"color_array_pointer", GL_COLOR_ARRAY_POINTER, Pointer},
    {"texcoord_array_size", GL_TEXTURE_COORD_ARRAY_SIZE},
    {"texcoord_array_type", GL_TEXTURE_COORD_ARRAY_TYPE},
    {"texcoord_array_stride", GL_TEXTURE_COORD_ARRAY_STRIDE},
    {"texcoord_array_buffer", GL_TEXTURE_COORD_ARRAY_BUFFER_BINDING},
    {"texcoord_array_pointer", GL_TEXTURE_COORD_ARRAY_POINTER, Pointer},
    {"unpack_alignment", GL_UNPACK_ALIGNMENT},
    {"unpack_row_length", GL_UNPACK_ROW_LENGTH},
    {"active_texture", GL_ACTIVE_TEXTURE},
};

// The arrays hold 16 numbers, enough for a matrix, and start at zero so that those a query does
// not fill add nothing to the sum. A double holds 32-bit integers and floats exactly, so comparing
// them later loses nothing.
void read(const GlApi& gl, const State& state, std::vector<GLStateSnapshot::Value>& values) {
    std::array<GLint, 16> integers{};
    std::array<GLfloat, 16> floats{};
    void* pointer = nullptr;
    switch (state.kind) {
        case Integer:
            gl.GetIntegerv(state.query, integers.data());
            break;
        case Float:
            gl.GetFloatv(state.query, floats.data());
            break;
        case Switch:
            integers[0] = gl.IsEnabled(state.query);
            break;
        case Pointer:
            gl.GetPointerv(state.query, &pointer);
            break;
    }
    // Two of the three terms are zero.
    const auto address = static_cast<double>(reinterpret_cast<std::uintptr_t>(pointer));
    for (std::size_t i = 0; i < state.parts; ++i)
        values.push_back({state.name, address + integers[i] + floats[i]});
}

void readUnits(const GlApi& gl, std::vector<GLStateSnapshot::Value>& values) {
    constexpr int lastOwnUnit = 4;
    // Sampler objects entered core GL in 3.3, so 3.2 skips their query while 3.3 and 4.0 make it.
    const bool hasSamplers = gl.major > 3 || (gl.major == 3 && gl.minor >= 3);
    // The queries below answer for the active unit only, so the loop has to switch it, and this
    // one is put back at the end.
    const GLenum active = gl.bound(GL_ACTIVE_TEXTURE);
    const int units = std::clamp(gl.integer(GL_MAX_TEXTURE_IMAGE_UNITS), 1, 8);
    for (int unit = 0; unit < units; ++unit) {
        const std::string name = "unit" + std::to_string(unit);
        gl.ActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
        // The temporary name lives until the call returns, and read() copies it into a
        // std::string, so the bare pointer in State is not used after that.
        read(gl, {(name + "_texture").c_str(), GL_TEXTURE_BINDING_2D}, values);
        if (unit <= lastOwnUnit) read(gl, {(name + "_texture_2d").c_str(), GL_TEXTURE_2D, Switch}, values);
        if (hasSamplers) read(gl, {(name + "_sampler").c_str(), GL_SAMPLER_BINDING}, values);
    }
    gl.ActiveTexture(active);
}

}  // namespace

GLStateSnapshot GLStateSnapshot::capture(const GlApi& gl) {
    GLStateSnapshot snapshot;
    if (!gl.usable) return snapshot;
    for (const State& state : states)
        if (gl.major >= state.sinceMajor) read(gl, state, snapshot.values);
    readUnits(gl, snapshot.values);
    return snapshot;
}

std::string GLStateSnapshot::differences(const GLStateSnapshot& after, unsigned error) const {
    constexpr int mostListed = 8;
    std::array<char, 128> text{};
    if (error != GL_NO_ERROR) std::snprintf(text.data(), text.size(), "GL error 0x%04x; ", error);
    std::string report = text.data();
    if (values.size() != after.values.size()) return report + "snapshot sizes differ";

    int listed = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (values[i].number == after.values[i].number) continue;
        // Each differing number counts towards the limit, so a matrix with all 16 elements changed
        // fills the list alone under one name. A ninth difference ends it with dots.
        if (listed == mostListed) return report + " ...";
        // Nine significant digits tell any two floats apart; long addresses can print alike and
        // still be listed as different. Text beyond 127 characters is cut off.
        std::snprintf(text.data(), text.size(), "%s%s: %.9g -> %.9g", listed++ > 0 ? "; " : "",
                      values[i].name.c_str(), values[i].number, after.values[i].number);
        report += text.data();
    }
    return report;
}

}  // namespace vh::client
