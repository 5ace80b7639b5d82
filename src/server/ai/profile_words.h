#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The words and numbers of a profile. Profiles come from strangers: nothing here fails, overflows or asks the
// locale.
namespace vh::ai {

// Returns the words of a line in small letters. A "#" ends the line, also inside a word.
std::vector<std::string> tokens(std::string_view line);

// These read the number at the start of the text, and give 0 when there is none. What is too large saturates.
// An exponent may be marked with a "d" as well as with an "e".
double classicAtof(std::string_view text);
std::int32_t classicAtoi(std::string_view text);

// Returns a weight times a factor, cut to 0 to 100. A factor beyond all reason gives 0.
int classicScaledPref(std::uint8_t pref, double scale);

// What a profile says about one unit type.
struct Taste {
    static constexpr std::int32_t noLimit = -1;

    std::uint8_t weight = 100;  // Percent of the type's usual score.
    std::int32_t limit = noLimit;
    // The first line that names the type itself has the last word on it.
    bool weightPinned = false, limitPinned = false;
};

// A line that changes the weight or the limit of its target, which is a type or a group of types.
class Statement {
  public:
    enum class Naming { Type, Group };

    // Gives nothing for any other line.
    static std::optional<Statement> of(const std::vector<std::string>& words);
    void applyTo(Taste& taste, Naming naming) const;

    std::string target;

  private:
    bool setsLimit = false;
    double factor = 0;
    std::int32_t count = 0;
};

}  // namespace vh::ai
