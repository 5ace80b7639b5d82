#include "base/report.h"

#include <cstdio>
#include <mutex>
#include <set>

namespace vh {

void reportOnce(const std::string& line) {
    static std::mutex mutex;
    static std::set<std::string> reported;
    const std::lock_guard lock(mutex);
    if (reported.insert(line).second) std::fprintf(stderr, "%s\n", line.c_str());
}

}  // namespace vh
