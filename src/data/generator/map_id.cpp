/*
 * Turns a recipe into the text of an id and back, and makes the names shown for maps. `eachField`
 * holds the one order of fields that `encodeMapId` writes and `tryDecode` reads, so the two cannot
 * drift apart. Both pass the recipe through `sanitize`. `parseMapId` and `decodeMapId` differ only
 * in how they answer a failed `tryDecode`.
 */
#include "data/generator/map_id.h"

#include "base/ascii.h"
#include "base/bytes.h"

#include <optional>
#include <stdexcept>

namespace vh::mapgen {

namespace {

constexpr std::string_view hexDigits = "0123456789abcdef";
constexpr std::size_t savedDigits = 16;

// Visits the numbers of a record in their order. Each is stored with its low byte first, and the name fills
// the rest of the record.
void eachField(Params& recipe, auto visit) {
    // The version comes first because the choice of the last fields depends on it, and in decoding
    // it has only just been read. Moving or resizing a field changes the meaning of ids that
    // already exist.
    visit(recipe.version);
    visit(recipe.seed);
    visit(recipe.world);
    visit(recipe.width);
    visit(recipe.height);
    for (const auto field :
         {&Params::players, &Params::trees, &Params::rocks, &Params::metal, &Params::water, &Params::hills})
        visit(recipe.*field);
    if (recipe.version == versions::oldest) {
        for (std::uint8_t& extra : recipe.v10Extra) visit(extra);
    } else {
        visit(recipe.shoreline);
        visit(recipe.islands);
    }
}

std::optional<Bytes> fromHex(std::string_view text) {
    if (text.size() % 2 != 0) return std::nullopt;
    Bytes bytes;
    for (std::size_t at = 0; at < text.size(); at += 2) {
        const std::size_t high = hexDigits.find(lowered(text[at])),
                          low = hexDigits.find(lowered(text[at + 1]));
        if (high == std::string_view::npos || low == std::string_view::npos) return std::nullopt;
        bytes.push_back(static_cast<std::uint8_t>(high << 4 | low));
    }
    return bytes;
}

std::optional<Params> tryDecode(std::string_view id) {
    const std::optional<Bytes> record =
        isGeneratedMapId(id) ? fromHex(id.substr(idMark.size())) : std::nullopt;
    if (!record) return std::nullopt;
    Params recipe;
    std::size_t at = 0;
    eachField(recipe, [&]<class Field>(Field& field) {
        std::uint64_t value = 0;
        // `at` advances past the end of a short record too, while the missing bytes read as zero,
        // so that the length check below can tell. With the low byte first, 2c 01 gives 0x012c, or
        // 300.
        for (std::size_t i = 0; i < sizeof field; ++i, ++at)
            if (at < record->size()) value |= std::uint64_t{(*record)[at]} << 8 * i;
        field = static_cast<Field>(value);
    });
    if (recipe.version < versions::oldest || recipe.version > versions::current) return std::nullopt;
    // `at` is now the size of all the fields in this version's record. Only a name of up to
    // `longestName` bytes may follow them.
    if (record->size() < at || record->size() > at + longestName) return std::nullopt;
    for (; at < record->size(); ++at) recipe.name += static_cast<char>((*record)[at]);
    return sanitize(std::move(recipe));
}

}  // namespace

std::string encodeMapId(const Params& recipe) {
    Params clean = sanitize(recipe);
    std::string id(idMark);
    const auto append = [&id](auto field) {
        for (std::size_t i = 0; i < sizeof field; ++i) {
            const std::uint64_t byte = static_cast<std::uint64_t>(field) >> 8 * i & 255;
            id += hexDigits[byte >> 4];
            id += hexDigits[byte & 15];
        }
    };
    eachField(clean, append);
    for (const char character : clean.name) append(character);
    return id;
}

Params parseMapId(std::string_view id) {
    if (std::optional<Params> recipe = tryDecode(id)) return std::move(*recipe);
    throw std::runtime_error("unknown random-map recipe (this build makes version " +
                             std::to_string(versions::current) +
                             " and reads 16, 15, 14, 13, 12, 11 and 10); generate a new map");
}

Params decodeMapId(std::string_view id) { return tryDecode(id).value_or(Params{}); }

std::string friendlyLabel(const Params& recipe) {
    const Params clean = sanitize(recipe);
    if (!clean.name.empty()) return clean.name;
    return "Random " + std::to_string(clean.width / cellsPerSizeUnit) + "x" +
           std::to_string(clean.height / cellsPerSizeUnit) + " " + std::to_string(clean.players) + "P " +
           std::string(worldRow(clean.world).name);
}

// `shownMapName` recognises the result only when `digest` offers at least sixteen digits, with its
// letters in lower case.
std::string savedMapName(const Params& recipe, std::string_view digest) {
    std::string name(recipe.name.empty() ? savedMark : "");
    return name.append(friendlyLabel(recipe)).append("-").append(digest.substr(0, savedDigits));
}

std::string_view shownMapName(std::string_view name) {
    // At least one character must stand before the dash and the sixteen digits, so 17 characters
    // are too few.
    if (name.size() <= savedDigits + 1) return name;
    const std::size_t dash = name.size() - savedDigits - 1;
    if (name[dash] != '-' || name.find_first_not_of(hexDigits, dash + 1) != name.npos) return name;
    // "Generated-Hills-0123456789abcdef" is shown as "Hills". The result is a view into the text
    // of `name` and must not outlive it.
    const std::string_view label = name.substr(0, dash);
    return label.starts_with(savedMark) ? label.substr(savedMark.size()) : label;
}

}  // namespace vh::mapgen
