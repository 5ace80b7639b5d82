#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vh::platform {

// How busy the graphics card is, with all programs together. What could not be read is empty or 0.
struct GpuSample {
    std::optional<double> utilization = {};  // In percent.
    std::uint64_t memoryUsed = 0, memoryTotal = 0;
    std::string name = {};

    bool hasValue() const { return utilization || memoryTotal != 0; }
};

// Any thread may ask. On Windows the answer can take 200 ms.
GpuSample gpuSample();

}  // namespace vh::platform
