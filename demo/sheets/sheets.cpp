#include "demo/installation.h"
#include "demo/sheets/land.h"

namespace vh::demo {

void drawSheets(const Files&, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    drawLandSheets(folder);
}

}  // namespace vh::demo
