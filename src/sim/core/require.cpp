#include "sim/core/require.h"

#include <stdexcept>

namespace vh::sim {

void endMatch(const char* broken, const std::source_location& where) {
    throw std::logic_error(std::string(broken) + " (" + placeInSource(where) + ")");
}

std::string placeInSource(const std::source_location& where) {
    const std::string file = where.file_name();
    const std::size_t source = file.rfind("src/");
    return file.substr(source == std::string::npos ? 0 : source) + ':' + std::to_string(where.line());
}

}  // namespace vh::sim
