#pragma once

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>

namespace vh::soak {

// What held and what did not. Times are shown beside their targets and never judged, because they depend on
// what else the machine does.
class Report {
  public:
    bool check(const std::string& claim, bool holds, const std::string& detail = "") {
        ++rows[claim].times;
        if (holds) return true;
        ++rows[claim].failures;
        std::printf("FAILED: %s %s\n", claim.c_str(), detail.c_str());
        return false;
    }

    void measure(const std::string& what, double value) { worst[what] = std::max(worst[what], value); }

    bool passed() const {
        return std::ranges::all_of(rows, [](const auto& row) { return row.second.failures == 0; });
    }

    void print() const {
        for (const auto& [claim, row] : rows)
            std::printf("%5d of %5d  %s\n", row.times - row.failures, row.times, claim.c_str());
        for (const auto& [what, value] : worst) std::printf("worst %8.2f  %s\n", value, what.c_str());
        std::puts(passed() ? "PASSED" : "FAILED");
    }

  private:
    struct Row {
        int times = 0, failures = 0;
    };
    std::map<std::string, Row> rows;
    std::map<std::string, double> worst;
};

}  // namespace vh::soak
