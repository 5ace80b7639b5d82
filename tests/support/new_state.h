#pragma once

#include <cstdint>
#include <string>

// What a test says to whoever has made a scene end in another state than the expected one.
namespace vh::test {

// One number for all that a match takes from the demo: its units, weapons, features and maps.
std::uint64_t demoDigest();

std::string afterANewRule();       // for a scene that reads no data
std::string afterNewDataOrRule();  // for a match on the demo

}  // namespace vh::test
