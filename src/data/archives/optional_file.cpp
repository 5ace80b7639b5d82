#include "data/archives/optional_file.h"

namespace vh::hpi {

tdf::Node readOptionalText(const Vfs& data, std::string_view path, IfMissing ifMissing) {
    return readOptional(
               data, path, [&](const Bytes& text) { return tdf::parseText(text, path); }, ifMissing)
        .value_or(tdf::Node());
}

}  // namespace vh::hpi
