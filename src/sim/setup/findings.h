#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace vh::sim {

class TypeRegistry;

// What was found in a data set. A file that is not understood leaves no error behind, only units that never
// fire or builders that build nothing; the numbers give it away at once.
struct Findings {
    std::size_t types = 0, armed = 0, scripted = 0, withModel = 0;
    std::size_t builders = 0, withMenu = 0;
    std::size_t moveClasses = 0;
    std::vector<std::string> sidesWithoutCommander;

    std::string summary() const;
    // Says what cannot be right, each with the file to look at.
    std::vector<std::string> doubts() const;
};

Findings findingsIn(const TypeRegistry& registry);

}  // namespace vh::sim
