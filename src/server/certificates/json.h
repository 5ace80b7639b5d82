#pragma once

#include <nlohmann/json.hpp>
#include <string_view>

namespace vh::srv::acme {

// Its `dump` writes members in the order of their names and without blanks, which thumbprints rely on.
using Json = nlohmann::json;

// Parses a stranger's text. Throws for bad syntax and for values 32 levels deep.
Json json(std::string_view text);

}  // namespace vh::srv::acme
