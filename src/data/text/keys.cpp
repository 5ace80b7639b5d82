/*
 * Finds the key that stands in for a guessed one by letting the values vote, then copies them
 * under the guessed name. Both methods add to `taken`, and settle skips what is in it, so the
 * order of calls affects the result.
 */
#include "data/text/keys.h"

#include "base/ascii.h"
#include "base/report.h"

#include <algorithm>
#include <map>

namespace vh::tdf {

void Spelling::settle(std::string_view guess, const Sections& sections, const Fits& fits) {
    const std::string guessed(guess);
    Sections open;
    for (Node* section : sections) {
        const std::string* const value = section->value(guess);
        if (!value || value->empty() || !fits({*section, guessed, *value})) open.push_back(section);
    }
    const std::ptrdiff_t settled = std::ssize(sections) - std::ssize(open);
    // With 10 sections, 5 that fit the guess are enough to keep it; an empty list also ends here.
    if (settled >= std::ssize(open)) return;

    std::map<std::string, std::ptrdiff_t, std::less<>> votes;
    // A key that fits 6 open sections and misfits 2 scores 4, and wins only if fewer than 4 were
    // settled.
    for (const Node* section : open)
        for (const auto& [key, value] : section->values)
            if (!value.empty() && !taken.contains(key)) votes[key] += fits({*section, key, value}) ? 1 : -1;
    const auto found = std::ranges::max_element(votes, {}, [](const auto& key) { return key.second; });
    if (found == votes.end() || found->second <= settled) return;

    const std::string& key = found->first;
    reportOnce("data: " + where +
               (settled == 0 ? " knows no \"" + guessed + "\"; \"" + key + "\" is read in its place"
                             : " has \"" + key + "\" more often than \"" + guessed + "\"; both are read"));
    for (Node* section : open)
        if (const std::string value = section->valueOr(key, ""); !value.empty())
            section->values[guessed] = value;
    taken.insert(key);
}

// The limit is strict: 9 echoes in 10 uses leave a key in play, 10 in 10 take it out.
void Spelling::passOverEchoesOf(std::string_view key, const Sections& sections) {
    struct Uses {
        int all = 0, echoes = 0;
    };
    std::map<std::string_view, Uses> uses;
    for (const Node* section : sections) {
        const std::string original = section->valueOr(key, "");
        for (const auto& [other, value] : section->values) {
            if (value.empty() || taken.contains(other)) continue;
            ++uses[other].all;
            uses[other].echoes += sameName(value, original);
        }
    }
    // Many units carry the same gun twice, so only a key that hardly ever says anything else is an echo.
    for (const auto& [other, count] : uses)
        if (count.echoes * 10 > count.all * 9) taken.insert(std::string(other));
}

}  // namespace vh::tdf
