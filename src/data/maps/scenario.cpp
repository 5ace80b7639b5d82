/*
 * Reads a scenario file into a Scenario and writes a Scenario back as text. parse takes the known
 * keys from the parsed nodes, keeps unknown keys as extras and turns sections it does not
 * interpret into finished text, which write splices in at fixed places. Tables of keys and member
 * pointers drive both directions, so a new key has to enter the right tables or it is lost or
 * written twice. A text that would change as a plain value is written a second time in
 * hexadecimal, and parse applies that copy last so that it wins.
 */
#include "data/maps/scenario.h"

#include "base/ascii.h"
#include "base/leading_integer.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>

namespace vh::tnt {

namespace {

// Start positions are kept in whole cells, so they snap to this grid: an xpos of 100 becomes cell
// 6 and is written back as 96.
constexpr std::int32_t unitsPerCell = 16;
// parse looks up each number from 1 to this one and does not stop at a gap.
constexpr int lastExtraSchema = 15;

// Ties a key to the member that holds it, so that one loop can read or write a whole table through
// scenario.*field.
struct NumberKey {
    std::string_view key;
    std::int32_t Scenario::*field;
};

constexpr NumberKey headerNumbers[] = {
    {"solarstrength", &Scenario::solarStrength}, {"minwindspeed", &Scenario::minWindSpeed},
    {"maxwindspeed", &Scenario::maxWindSpeed},   {"gravity", &Scenario::gravity},
    {"lavaworld", &Scenario::lavaWorld},         {"killmul", &Scenario::killMul},
    {"numplayers", &Scenario::numPlayers},
};

constexpr NumberKey schemaNumbers[] = {
    {"SurfaceMetal", &Scenario::surfaceMetal}, {"MohoMetal", &Scenario::mohoMetal},
    {"HumanMetal", &Scenario::humanMetal},     {"ComputerMetal", &Scenario::computerMetal},
    {"HumanEnergy", &Scenario::humanEnergy},   {"ComputerEnergy", &Scenario::computerEnergy},
};

// Texts that a plain value cannot always hold. Where it cannot, a section of its own keeps their exact bytes
// in hexadecimal; "kingdom" is the key that files in players' hands already use for the planet.
struct ExactText {
    // Serves as the key inside the exact section only; the header may use another one, as it does
    // for the planet.
    std::string_view key;
    std::string Scenario::*field;
};

constexpr std::string_view exactSection = "VHKText";
// Holds in both directions: write leaves out a longer text and fromHex refuses one.
constexpr std::size_t maxExactBytes = 65536;
constexpr ExactText exactTexts[] = {
    {"copyright", &Scenario::copyright},
    {"missionname", &Scenario::missionName},
    {"missiondescription", &Scenario::missionDescription},
    {"vhgeneratorrecipe", &Scenario::generatorRecipe},
    {"kingdom", &Scenario::planet},
    {"useonlyunits", &Scenario::useOnlyUnits},
    {"type", &Scenario::type},
    {"aiprofile", &Scenario::aiProfile},
};

// Keys that must not land in headerExtras, since they have fields or, like schemacount, are worked
// out by write. The keys of headerDefaults are absent on purpose: they have no fields, and
// defaulted finds their values in the extras.
constexpr std::string_view headerKeys[] = {"size",
                                           "planet",
                                           "killmul",
                                           "gravity",
                                           "copyright",
                                           "lavaworld",
                                           "numplayers",
                                           "missionname",
                                           "hasscenario",
                                           "schemacount",
                                           "minwindspeed",
                                           "maxwindspeed",
                                           "useonlyunits",
                                           "tidalstrength",
                                           "solarstrength",
                                           "vhgeneratorrecipe",
                                           "missiondescription"};
// The meteor keys are not here, because write takes their values from schemaExtras.
constexpr std::string_view schemaKeys[] = {"type",       "aiprofile",     "surfacemetal", "mohometal",
                                           "humanmetal", "computermetal", "humanenergy",  "computerenergy"};

// Keys that every written file has in a fixed place, whether the map sets them or not.
struct Defaulted {
    // Spelled as it is written; valueIn lowers it before searching the extras.
    std::string_view key;
    std::string_view fallback;
};
constexpr Defaulted headerDefaults[] = {{"missionhint", ""}, {"brief", ""},        {"narration", ""},
                                        {"glamour", ""},     {"lineofsight", "0"}, {"mapping", "0"},
                                        {"timemul", "0"},    {"memory", "32 MB"}};
constexpr Defaulted meteorDefaults[] = {{"MeteorWeapon", ""},
                                        {"MeteorRadius", "0"},
                                        {"MeteorDensity", "0"},
                                        {"MeteorDuration", "0"},
                                        {"MeteorInterval", "0"}};

// Lines end in CR LF and are indented by tabs, as the tools of map makers expect.
void addLine(std::string& out, std::size_t tabs, std::string_view text) {
    out.append(tabs, '\t').append(text).append("\r\n");
}

// Writes the value as it stands. Free text has to pass through legacyText first, or a ";" in it
// would end the item early.
void addItem(std::string& out, std::size_t tabs, std::string_view key, std::string_view value) {
    out.append(tabs, '\t').append(key).append("=").append(value).append(";\r\n");
}

// Declared ahead because addBody and addSection call each other, one level of tabs deeper for each
// nested section.
void addSection(std::string& out, std::size_t tabs, std::string_view name, const tdf::Node& node);

// Leaves out the name and the braces, so that a caller can put the body under a new number, as
// write does with specials and extra schemas.
void addBody(std::string& out, std::size_t tabs, const tdf::Node& node) {
    for (const auto& [key, value] : node.values) addItem(out, tabs, key, value);
    for (const std::string& name : node.childNames) addSection(out, tabs, name, node.children.at(name));
}

void addSection(std::string& out, std::size_t tabs, std::string_view name, const tdf::Node& node) {
    addLine(out, tabs, "[" + std::string(name) + "]");
    addLine(out, tabs, "{");
    addBody(out, tabs + 1, node);
    addLine(out, tabs, "}");
}

template <std::size_t N>
std::map<std::string, std::string> othersThan(const std::string_view (&known)[N], const tdf::Node& node) {
    // The comparison is exact, so the tables of known keys are in lower case.
    std::map<std::string, std::string> others;
    for (const auto& [key, value] : node.values)
        if (std::ranges::find(known, key) == std::end(known)) others.emplace(key, value);
    return others;
}

// "16 x 12": whatever does not read leaves the fields after it alone.
void readSize(Scenario& scenario, std::string_view text) {
    // takeInteger moves the text past the number it took, which leaves " x 12" of "16 x 12". A
    // text of just "16" sets the width and keeps the height.
    const auto width = takeInteger(text);
    if (!width) return;
    scenario.width = *width;
    skipWhiteSpace(text);
    if (!text.starts_with('x')) return;
    text.remove_prefix(1);
    scenario.height = takeInteger(text).value_or(scenario.height);
}

constexpr std::string_view startPosWord = "StartPos";

bool isStartPos(const tdf::Node& special) {
    // True also promises that specialwhat exists, on which readTypeAndStarts relies when it
    // dereferences the value. A text shorter than the word simply fails to match, since substr
    // stops at the end.
    const std::string* what = special.value("specialwhat");
    return what && sameName(std::string_view(*what).substr(0, startPosWord.size()), startPosWord);
}

// Runs for schema 0, and for "map data" only when no start positions came from there, so the two
// never add up. A missing key keeps the value the field already has.
void readTypeAndStarts(Scenario& scenario, const tdf::Node& schema) {
    scenario.type = schema.valueOr("type", scenario.type);
    scenario.aiProfile = schema.valueOr("aiprofile", scenario.aiProfile);
    const tdf::Node* specials = schema.child("specials");
    if (!specials) return;
    for (const std::string& name : specials->childNames) {
        const tdf::Node& special = specials->children.at(name);
        if (!isStartPos(special)) continue;
        std::string_view number = *special.value("specialwhat");
        // Leaves the digits behind the word: "StartPos3" gives number 3.
        number.remove_prefix(startPosWord.size());
        scenario.startPositions.push_back({leadingInteger(number), special.intOr("xpos", 0) / unitsPerCell,
                                           special.intOr("zpos", 0) / unitsPerCell});
    }
}

// The depths of 2 and 4 tabs are those at which write splices these texts in. Start positions are
// skipped here because they live on as fields and would otherwise be written twice.
void keepSections(Scenario& scenario, const tdf::Node& schema) {
    for (const std::string& name : schema.childNames)
        if (name != "specials") addSection(scenario.schemaSectionsText, 2, name, schema.children.at(name));
    const tdf::Node* specials = schema.child("specials");
    if (!specials) return;
    for (const std::string& name : specials->childNames)
        if (const tdf::Node& special = specials->children.at(name); !isStartPos(special))
            addBody(scenario.otherSpecials.emplace_back(), 4, special);
}

std::optional<std::string> fromHex(std::string_view digits) {
    // A character that is no hexadecimal digit gives npos, which the test against 15 below turns
    // into a refusal of the whole text.
    const auto valueOf = [](char c) { return std::string_view("0123456789abcdef").find(lowered(c)); };
    if (digits.size() % 2 != 0 || digits.size() / 2 > maxExactBytes) return {};
    std::string text;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        const std::size_t high = valueOf(digits[i]), low = valueOf(digits[i + 1]);
        if (high > 15 || low > 15) return {};
        // "4a" gives 4 << 4 | 10 = 74, the letter J.
        text.push_back(static_cast<char>(high << 4 | low));
    }
    return text;
}

std::string toHex(std::string_view text) {
    constexpr std::string_view digits = "0123456789abcdef";
    std::string hex;
    for (const char c : text) {
        // Without the cast a char above 127 could be negative and index in front of the digits.
        const auto byte = static_cast<std::uint8_t>(c);
        hex.push_back(digits[byte >> 4]);
        hex.push_back(digits[byte & 15]);
    }
    return hex;
}

// The nearest text that reads back as the value of a key: one line without braces, ";" or a comment.
std::string legacyText(std::string_view text) {
    std::string legacy;
    for (const char c : text) {
        const bool isControl = static_cast<std::uint8_t>(c) < 32 || c == 127;
        // A space between two slashes keeps a comment from starting: "a//b" becomes "a/ /b".
        if (c == '/' && legacy.ends_with('/')) legacy.push_back(' ');
        legacy.push_back(isControl || c == '{' || c == '}' ? ' ' : c);
    }
    // Has to precede the replacement, which would turn a closing ";" into a comma: "one; two;"
    // ends as "one, two". For a text of nothing but blanks, npos + 1 is 0 and everything goes.
    legacy.erase(legacy.find_last_not_of(" ;") + 1);
    std::ranges::replace(legacy, ';', ',');
    legacy.erase(0, legacy.find_first_not_of(' '));
    return legacy;
}

std::string numberText(double number) {
    // An infinity or NaN has no integer form and would be written as a word.
    if (!std::isfinite(number)) return "0";
    // Whole numbers go out without point or exponent, so 20.0 is "20". The limit keeps the
    // conversion to 64 bits in range.
    if (number == std::trunc(number) && std::abs(number) < 1e15)
        return std::to_string(static_cast<std::int64_t>(number));
    char text[32];
    // Nine significant digits hide the noise of binary fractions: 0.1 + 0.2 comes out as 0.3.
    // to_chars also ignores the locale, so the point never turns into a comma.
    const auto end = std::to_chars(text, std::end(text), number, std::chars_format::general, 9).ptr;
    return {text, end};
}

}  // namespace

Scenario Scenario::parse(ByteView text) {
    Scenario scenario;
    const tdf::Node root = tdf::parseText(text, "<ota>");
    const tdf::Node* header = root.child("GlobalHeader");
    // A text without this section gives a Scenario of default values, not an error.
    if (!header) return scenario;

    scenario.copyright = header->valueOr("copyright", scenario.copyright);
    scenario.missionName = header->valueOr("missionname", "");
    scenario.missionDescription = header->valueOr("missiondescription", "");
    scenario.generatorRecipe = header->valueOr("vhgeneratorrecipe", "");
    scenario.planet = header->valueOr("planet", "");
    scenario.useOnlyUnits = header->valueOr("useonlyunits", "");
    scenario.tidalStrength = header->numberOr("tidalstrength", 0);
    // The present value is the fallback, so the defaults in the struct hold for keys that are
    // missing.
    for (const auto& [key, field] : headerNumbers) scenario.*field = header->intOr(key, scenario.*field);
    scenario.hasScenario = header->numberOr("hasscenario", 0) != 0;
    readSize(scenario, header->valueOr("size", ""));
    scenario.headerExtras = othersThan(headerKeys, *header);

    // The bodies are stored without their numbers: schemas 1 and 3 become entries 0 and 1, and are
    // written as 1 and 2.
    for (int i = 1; i <= lastExtraSchema; ++i)
        if (const tdf::Node* schema = header->child("schema " + std::to_string(i)))
            addBody(scenario.extraSchemas.emplace_back(), 2, *schema);

    if (const tdf::Node* schema = header->child("schema 0")) {
        for (const auto& [key, field] : schemaNumbers) scenario.*field = schema->intOr(key, scenario.*field);
        scenario.schemaExtras = othersThan(schemaKeys, *schema);
        keepSections(scenario, *schema);
        readTypeAndStarts(scenario, *schema);
    }
    // Early map tools wrote their only schema under this name.
    if (const tdf::Node* schema = header->child("map data"); schema && scenario.startPositions.empty())
        readTypeAndStarts(scenario, *schema);

    // Comes after all plain values, which it replaces. Digits that fromHex refuses leave the plain
    // value standing.
    if (const tdf::Node* exact = root.child(exactSection))
        for (const auto& [key, field] : exactTexts)
            if (const std::string* digits = exact->value(key))
                if (auto decoded = fromHex(*digits)) scenario.*field = std::move(*decoded);
    return scenario;
}

std::string Scenario::write() const {
    std::string out;
    // The fallback is for a missing key only; a key that the map sets to nothing stays empty.
    const auto valueIn = [](const std::map<std::string, std::string>& extras, const Defaulted& item) {
        const auto found = extras.find(lowered(item.key));
        return found == extras.end() ? std::string(item.fallback) : found->second;
    };
    const auto header = [&](std::string_view key, std::string_view value) { addItem(out, 1, key, value); };
    const auto number = [&](std::string_view key, std::int64_t value) { header(key, std::to_string(value)); };
    const auto defaulted = [&](std::string_view key) {
        // The result is dereferenced unchecked, so the key must stand in headerDefaults.
        const auto* item = std::ranges::find(headerDefaults, key, &Defaulted::key);
        header(key, valueIn(headerExtras, *item));
    };

    addLine(out, 0, "[GlobalHeader]");
    addLine(out, 1, "{");
    header("missionname", legacyText(missionName));
    header("missiondescription", legacyText(missionDescription));
    // A key without a value is left out here, unlike the defaulted ones, which always appear.
    if (!generatorRecipe.empty()) header("vhgeneratorrecipe", legacyText(generatorRecipe));
    header("planet", legacyText(planet));
    for (const std::string_view key :
         {"missionhint", "brief", "narration", "glamour", "lineofsight", "mapping"})
        defaulted(key);
    header("tidalstrength", numberText(tidalStrength));
    number("solarstrength", solarStrength);
    number("lavaworld", lavaWorld);
    number("killmul", killMul);
    defaulted("timemul");
    number("minwindspeed", minWindSpeed);
    number("maxwindspeed", maxWindSpeed);
    number("gravity", gravity);
    // Never fewer than the start positions: 2 players with 4 starts are written as 4.
    number("numplayers",
           std::max<std::int64_t>(numPlayers, static_cast<std::int64_t>(startPositions.size())));
    // The form that readSize takes apart again.
    header("size", std::to_string(width) + " x " + std::to_string(height));
    defaulted("memory");
    if (!useOnlyUnits.empty()) header("useonlyunits", legacyText(useOnlyUnits));
    if (hasScenario) header("hasscenario", "1");
    // The defaulted keys have been written above, and a second copy would come from here without
    // the test.
    for (const auto& [key, value] : headerExtras)
        if (std::ranges::find(headerDefaults, key, &Defaulted::key) == std::end(headerDefaults))
            header(key, value);
    // Counts schema 0 as well, so two extra schemas give 3.
    header("SCHEMACOUNT", std::to_string(extraSchemas.size() + 1));

    addLine(out, 1, "[Schema 0]");
    addLine(out, 2, "{");
    addItem(out, 2, "Type", legacyText(type));
    addItem(out, 2, "aiprofile", legacyText(aiProfile));
    for (const auto& [key, field] : schemaNumbers) addItem(out, 2, key, std::to_string(this->*field));
    for (const Defaulted& item : meteorDefaults) addItem(out, 2, item.key, valueIn(schemaExtras, item));
    // The test on the prefix keeps the meteor keys written just above from standing twice.
    for (const auto& [key, value] : schemaExtras)
        if (!key.starts_with("meteor")) addItem(out, 2, key, value);
    // Already carries its tabs and line ends from keepSections.
    out += schemaSectionsText;

    addLine(out, 2, "[specials]");
    addLine(out, 3, "{");
    // One counter runs through both loops below: with four start positions the other specials
    // begin at special4.
    std::size_t specialCount = 0;
    const auto addSpecial = [&](std::string_view body) {
        addLine(out, 3, "[special" + std::to_string(specialCount++) + "]");
        addLine(out, 4, "{");
        out += body;
        addLine(out, 4, "}");
    };
    for (const StartPos& start : startPositions) {
        std::string body;
        addItem(body, 4, "specialwhat", std::string(startPosWord) + std::to_string(start.number));
        // Widened before the multiplication, so a large cell number cannot overflow 32 bits.
        addItem(body, 4, "XPos", std::to_string(std::int64_t{start.x} * unitsPerCell));
        addItem(body, 4, "ZPos", std::to_string(std::int64_t{start.z} * unitsPerCell));
        addSpecial(body);
    }
    for (const std::string& body : otherSpecials) addSpecial(body);
    addLine(out, 3, "}");
    addLine(out, 2, "}");

    for (std::size_t i = 0; i < extraSchemas.size(); ++i) {
        addLine(out, 1, "[Schema " + std::to_string(i + 1) + "]");
        addLine(out, 2, "{");
        out += extraSchemas[i];
        addLine(out, 2, "}");
    }
    addLine(out, 1, "}");

    // Collects the texts that legacyText would change. "A;B" stands in its plain item as "A,B" and
    // here as 413b42, from which parse restores it.
    std::string exact;
    for (const auto& [key, field] : exactTexts)
        if (const std::string& text = this->*field; legacyText(text) != text && text.size() <= maxExactBytes)
            addItem(exact, 1, key, toHex(text));
    // A scenario of plain texts gets no extra section at all.
    if (exact.empty()) return out;
    addLine(out, 0, "[" + std::string(exactSection) + "]");
    addLine(out, 0, "{");
    out += exact;
    addLine(out, 0, "}");
    return out;
}

}  // namespace vh::tnt
