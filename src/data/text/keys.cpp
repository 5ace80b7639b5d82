#include "data/text/keys.h"

#include "base/report.h"

#include <algorithm>
#include <map>

namespace vh::tdf {

std::string Spelling::of(std::string_view guess, const Sections& sections, const Fits& fits) {
    const std::string guessed(guess);
    const auto isRight = [&](const Node* section) {
        const std::string* const value = section->value(guess);
        return value && !value->empty() && fits(*section, *value);
    };
    if (std::ranges::any_of(sections, isRight)) return guessed;

    std::map<std::string_view, int> votes;
    for (const Node* section : sections)
        for (const auto& [key, value] : section->values)
            if (!value.empty() && !taken.contains(key)) votes[key] += fits(*section, value) ? 1 : -1;
    const auto found = std::ranges::find_if(votes, [](const auto& key) { return key.second > 0; });
    if (found == votes.end()) return guessed;
    reportOnce("data: " + where + " knows no \"" + guessed + "\"; \"" + std::string(found->first) +
               "\" is read in its place");
    return *taken.insert(std::string(found->first)).first;
}

}  // namespace vh::tdf
