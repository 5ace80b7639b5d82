/*
 * Parses short texts and checks what the tree of sections holds, from ordinary unit files to
 * damaged ones. read() parses and errorOf() turns a refusal into its message, so that a test can
 * compare it with a plain string. outline() writes a whole tree as one line, which lets many
 * damaged texts be compared with the outline of the sound one. The later tests cover nesting,
 * limits on size, cancelling and the reading of numbers.
 */
#include "data/text/tdf.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::tdf {
namespace {

Node read(std::string_view text, ParseLimits limits = {}) { return parseText(viewOf(text), "a.tdf", limits); }

std::string errorOf(std::string_view text, ParseLimits limits = {}) {
    try {
        read(text, limits);
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}

TEST(Tdf, ReadsAUnitFileAsPlayersWriteThem) {
    // An item ends at its semicolon or at the end of the line: the comment in Path swallows the
    // semicolon, and Last has none. The first '=' divides key and value, and junk without one is
    // dropped. Of a repeated key the last value counts, but child() gives the first of several
    // sections with one name, while orderedChildren() has both.
    const Node root = read(
        "// a comment\r\n"
        "[UnitInfo]\r\n\t{\r\n"
        "\tName = Heavy Tank ;\r\n"
        "\tMaxVelocity=1.5;;Side=A;side=B;\r\n"
        "\tPath=a/b//c;\r\n"
        "\tjunk\r\n\tLast=x=y\r\n"
        "\t/* [hidden]{ */ [Weapon]{Name=One;}\r\n"
        "\t[weapon]{name=Two}[Other]{}\r\n"
        "\t}\r\n");
    const Node* unit = root.child("UNITINFO");
    ASSERT_TRUE(unit);
    EXPECT_EQ(unit->valueOr("NAME", ""), "Heavy Tank");
    EXPECT_EQ(unit->numberOr("maxvelocity", 0), 1.5);
    EXPECT_EQ(unit->valueOr("side", ""), "B");
    EXPECT_EQ(unit->valueOr("path", ""), "a/b");
    EXPECT_EQ(unit->valueOr("last", ""), "x=y");
    EXPECT_EQ(unit->child("weapon")->valueOr("name", ""), "One");

    std::string order;
    for (const auto& [name, child] : unit->orderedChildren())
        order += std::string(name) + ":" + child->valueOr("name", "-") + " ";
    EXPECT_EQ(order, "weapon:One weapon:Two other:- ");
    EXPECT_EQ(unit->childNames, (std::vector<std::string>{"weapon", "other"}));
}

TEST(Tdf, KeepsTheOdditiesThatRetailTextRestsOn) {
    EXPECT_EQ(read("[s]{k=v}").child("s")->valueOr("k", ""), "v");
    // After a blank value the brace is taken as the value, so the second one closes the section;
    // directly behind a value, as in k=v}, it closes at once.
    EXPECT_EQ(read("[s]{k= }\n}").child("s")->valueOr("k", ""), "}");
    EXPECT_TRUE(read("[s]{junk}").child("s")->values.empty());
    EXPECT_EQ(read("[s]{k=a\v}").child("s")->valueOr("k", ""), "a\v");
}

std::string outline(const Node& node) {
    std::string text;
    // Values come before child sections wherever they stood in the text.
    for (const auto& [key, value] : node.values) text += key + "=" + value + " ";
    for (const auto& [name, child] : node.orderedChildren())
        text += std::string(name) + "(" + outline(*child) + ") ";
    return text;
}

// Each fault once cost the whole file.
TEST(Tdf, NoFaultCostsACompleteSection) {
    using namespace std::string_view_literals;
    constexpr std::string_view good = "[a]\n{\n\tk=1;\n}\n[b]\n{\n\t[c]\n\t{\n\t\tk=2;\n\t}\n}";
    ASSERT_EQ(outline(read(good)), "a(k=1 ) b(c(k=2 ) ) ");
    const std::string whole(good);
    // The cases put rubbish behind or before the sound text, cut off its last braces, or drop or
    // double a single bracket or brace. Where a brace is missing, indentation decides: [b] at the
    // left margin ends an [a] that is still open.
    const std::string cases[] = {
        whole + "\x1A",
        whole + std::string("\r\n\x1A\0\0"sv),
        whole + ";",
        whole + "\n}\n",
        whole + "\nend of file",
        whole + "\n[",
        whole.substr(0, whole.size() - 1),
        whole.substr(0, whole.rfind("\n\t}")),
        "My weapons, version 1.2 [beta]\n\n" + whole,
        "\xEF\xBB\xBF" + whole,
        "k=1;\n" + whole,
        "/* old /* [x]{} */ parts */" + whole,
        "/* never ends\n" + whole,
        // No brace where [a] ends, or where it begins; no bracket behind its name.
        "[a]\n{\n\tk=1;\n" + whole.substr(whole.find("[b]")),
        "[a]\n\tk=1;\n}\n" + whole.substr(whole.find("[b]")),
        "[a\n{\n\tk=1;\n}\n" + whole.substr(whole.find("[b]")),
        "[a]]\n{\n\tk=1;\n}\n" + whole.substr(whole.find("[b]")),
        whole.substr(0, whole.find("[b]")) + "[b]" + whole.substr(whole.find("\n\t[c]")),
    };
    for (const std::string& text : cases) EXPECT_EQ(outline(read(text)), outline(read(good))) << text;
    // The comment in front must end at a lone '\r' too, or it would swallow the whole text.
    std::string fromAnotherMachine = "// my weapons\n" + whole;
    std::ranges::replace(fromAnotherMachine, '\n', '\r');
    EXPECT_EQ(outline(read(fromAnotherMachine)), outline(read(good)));
    // Without indentation only the braces count.
    EXPECT_EQ(outline(read("[a]{\n[c]\n{\nk=2;\n}\nj=1;\n}\n[b]\n{\n[c]\n{\nk=3;\n}")),
              "a(j=1 c(k=2 ) ) b(c(k=3 ) ) ");
    EXPECT_EQ(outline(read("[a]{ /* x /* y */ z */ k=1; lost; k2=2 }")), "a(k=1 k2=2 ) ");
}

TEST(Tdf, ATextWithoutAnySectionIsRefusedWithItsPlace) {
    EXPECT_EQ(errorOf("\n\nk=1;"), "a.tdf:3: expected section");
    EXPECT_EQ(errorOf("\n[s"), "a.tdf:2: expected section");
    EXPECT_EQ(errorOf("// nothing\n\x1A"), "no error");
}

TEST(Tdf, RefusesDeepNesting) {
    const auto nested = [](int levels) {
        std::string text;
        for (int i = 0; i < levels; ++i) text += "[s]{";
        return text + std::string(static_cast<std::size_t>(levels), '}');
    };
    EXPECT_EQ(errorOf(nested(33)), "no error");
    EXPECT_EQ(errorOf(nested(34)), "a.tdf:1: sections nested too deep");
}

TEST(Tdf, LimitsHoldOverSeveralTextsAndAllowTheirExactValue) {
    // Two sections, one item with one byte of key and one of value.
    constexpr std::string_view text = "[s]{[t]{k=v}}";
    constexpr std::uint64_t bytes = 2 * (760 + 8) + 256 + 8;
    EXPECT_EQ(errorOf(text, {.maxSections = 2, .maxNodes = 3, .maxBytes = bytes}), "no error");
    // The two sections and the item make three nodes. With room for one the second section fails,
    // with room for two the item does, and the messages tell which.
    EXPECT_EQ(errorOf(text, {.maxSections = 1}), "a.tdf: section/node limit exceeded");
    EXPECT_EQ(errorOf(text, {.maxNodes = 1}), "a.tdf: section/node limit exceeded");
    EXPECT_EQ(errorOf(text, {.maxNodes = 2}), "a.tdf: node limit exceeded");
    EXPECT_EQ(errorOf(text, {.maxBytes = bytes - 1}), "a.tdf: parsed memory limit exceeded");

    // The usage adds up over both texts: two sections stay within the limit of 3, four do not.
    ParseUsage shared;
    const ParseLimits both{.maxSections = 3, .usage = &shared};
    read(text, both);
    EXPECT_THROW(read(text, both), ParseLimitError);
}

TEST(Tdf, AParseCanBeCancelled) {
    const auto stop = std::make_shared<std::atomic<bool>>(true);
    EXPECT_EQ(errorOf("[s]{}", {.stop = stop}), "a.tdf: parsing cancelled");
    // An empty text ends before the flag has any effect.
    EXPECT_EQ(errorOf("", {.stop = stop}), "no error");
}

TEST(Tdf, NumbersAreTheSameOnEveryMachine) {
    const Node root = read("[s]{a=12abc;b=0x10;c=abc;d=;e=1e10;f=nan;g=-3.7;h= +2.9}");
    const Node& s = *root.child("s");
    const std::pair<const char*, double> numbers[] = {{"a", 12}, {"b", 16}, {"c", 7}, {"d", 7}, {"none", 7}};
    for (const auto& [key, number] : numbers) EXPECT_EQ(s.numberOr(key, 7), number) << key;
    // intOr cuts the fraction off, that of the fallback too: -5.5 gives -5. 1e10 is held at the
    // largest int32, and nan gives 0 rather than the fallback.
    const std::pair<const char*, std::int32_t> integers[] = {
        {"e", 2147483647}, {"f", 0}, {"g", -3}, {"h", 2}, {"c", -5}};
    for (const auto& [key, number] : integers) EXPECT_EQ(s.intOr(key, -5.5), number) << key;
}

}  // namespace
}  // namespace vh::tdf
