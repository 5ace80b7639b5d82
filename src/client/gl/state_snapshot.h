#pragma once

#include <string>
#include <vector>

namespace vh::client {

struct GlApi;

// A reading of every GL state that the renderer relies on. Two readings around draws of our own tell what
// those have failed to put back.
struct GLStateSnapshot {
    struct Value {
        std::string name;  // the parts of a rectangle, a colour or a matrix share it
        double number;
    };
    std::vector<Value> values;

    // Changes no state. The reading is empty without a usable context.
    static GLStateSnapshot capture(const GlApi& gl);

    // Names the first eight states that differ in `after`, and `error` if it is one. Empty when all is well.
    std::string differences(const GLStateSnapshot& after, unsigned error) const;
};

}  // namespace vh::client
