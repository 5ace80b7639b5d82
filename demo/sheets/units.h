#pragma once

#include <filesystem>

namespace vh::demo {

// Every unit from eight sides, at the size of play, at half of it and in black; its picture and its wreck.
void drawUnitSheets(const std::filesystem::path& folder);

// Both sides meet at a ford: the picture that shows what this is about.
void drawBattle(const std::filesystem::path& file);

}  // namespace vh::demo
