#pragma once

namespace vh {

constexpr const char* version = "0.0.1";

}  // namespace vh
