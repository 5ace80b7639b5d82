/*
 * Parses JSON with a callback that throws as soon as a value lies too deep, before the rest is
 * read.
 */
#include "server/certificates/json.h"

#include "server/certificates/fault.h"

namespace vh::srv::acme {

Json json(std::string_view text) {
    return Json::parse(text, [](int depth, Json::parse_event_t, Json&) {
        constexpr int nestingLimit = 32;
        require(depth < nestingLimit, "JSON nesting limit");
        return true;
    });
}

}  // namespace vh::srv::acme
