#pragma once

#include "client/panels/panel_links.h"

#include <array>
#include <string>
#include <vector>

// The texts of the page that shows a benchmark's results.
namespace vh::client {

struct BenchSample;
struct Moment;

using BenchRow = std::array<std::string, 10>;
struct BenchSetting {
    std::string label, value;
};

BenchRow benchHeadings();
BenchRow benchRow(const BenchSample& sample);
// Says in one line what was run.
std::string benchTestLine(const Benchmark& benchmark);
// All settings that bear on the result.
std::vector<BenchSetting> benchSettings(const PanelLinks& links, const Moment& m);

}  // namespace vh::client
