#pragma once

#include "client/view/load_meter.h"
#include "ui/gfx/points.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh {
class TextureBudget;
}

namespace vh::client {

struct Camera;
struct Moment;
struct NetStatus;

struct BenchSample {
    int second = 0;
    int units = 0;
    ProcessLoad client, server;
    platform::GpuSample gpu;
    std::uint64_t textureBytes = 0;
    float fps = 0, simSpeed = 0;
};

// One minute of a match of ten computer players whose armies keep growing. It leads the camera from one
// commander to the next, and notes every ten seconds how the machine bears it.
class Benchmark {
  public:
    static constexpr int runSeconds = 60;

    Benchmark(int loadLevel, std::string arenaName, const NetStatus& netStatus, const TextureBudget& budget);

    // The match has been set up. The first sample's processor figures count from here.
    void baseline(std::uint64_t nowMs);
    bool started() const { return load.readAtMs != 0; }
    bool done() const { return ended; }

    // Once a frame, from the start until it is done.
    void step(const Moment& m, Camera& camera);
    // Ends a run that has started before its time, with a last sample.
    void stop(const Moment& m);

    // The clock starts with the first tick that is shown.
    int elapsedSeconds(std::uint64_t nowMs) const;
    const std::vector<BenchSample>& samples() const { return taken; }
    // What was drawn on when the last sample was taken.
    PixelSize window() const { return sampledWindow; }

    const int level;  // 1 to 6; each has twice the units of the one before.
    const std::string arena;

  private:
    void tour(const Moment& m, Camera& camera) const;
    void takeSample(const Moment& m, int second);

    const NetStatus& status;
    const TextureBudget& textures;
    std::vector<BenchSample> taken;
    PixelSize sampledWindow;
    LoadMeter load;
    GpuMeter gpuLoad;
    std::uint64_t runStartMs = 0;
    bool ended = false;
};

}  // namespace vh::client
