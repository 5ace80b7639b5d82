/*
 * Checks how names are compared, split and turned into paths, with tables that hold a spelling and
 * its expected result.
 */
#include "data/archives/virtual_path.h"

#include <gtest/gtest.h>

namespace vh::vpath {
namespace {

TEST(VirtualPath, KeysAreEqualForEverySpellingOfAFile) {
    // One leading slash goes and capitals become small in ASCII only; dots in the path are not
    // resolved, and bytes beyond ASCII stay.
    for (const auto& [path, expected] :
         std::vector<std::pair<std::string, std::string>>{{"\\Units\\UNIT1.FBI", "units/unit1.fbi"},
                                                          {"//maps/a.tnt", "/maps/a.tnt"},
                                                          {"a/./b/../C", "a/./b/../c"},
                                                          {"\xC3\x89.TNT", "\xC3\x89.tnt"},
                                                          {"/", ""}}) {
        EXPECT_EQ(key(path), expected);
        EXPECT_TRUE(hasKey(path, expected)) << path;
        // The longer key catches a comparison that stops at the end of the path.
        EXPECT_FALSE(hasKey(path, expected + "x")) << path;
    }
}

TEST(VirtualPath, SplitsNames) {
    struct Case {
        std::string path, stem, extension, replaced;
    };
    // A dot at the start of a name begins no extension. The extension comes back in small letters,
    // while stem and replacement keep their case.
    for (const Case& c : std::vector<Case>{{"maps\\Foo.TNT", "Foo", ".tnt", "maps\\Foo.Ota"},
                                           {"a.b/c", "c", "", "a.b/c.Ota"},
                                           {".hidden", ".hidden", "", ".hidden.Ota"},
                                           {"a/..", "..", "", "a/...Ota"},
                                           {"x.", "x", ".", "x.Ota"},
                                           {"a.b.c", "a.b", ".c", "a.b.Ota"},
                                           {"maps/", "", "", "maps/.Ota"}}) {
        EXPECT_EQ(stem(c.path), c.stem) << c.path;
        EXPECT_EQ(extension(c.path), c.extension) << c.path;
        EXPECT_EQ(replaceExtension(c.path, "Ota"), c.replaced);
    }
    EXPECT_EQ(replaceExtension("maps/Foo.tnt", ""), "maps/Foo");
}

TEST(VirtualPath, RefusesWhatIsNotUtf8) {
    EXPECT_EQ(u8path("Caf\xC3\xA9/\xF0\x9F\x8C\x8A").filename(), std::filesystem::path(u8"\U0001F30A"));
    // Refused are a stray continuation byte, sequences cut short, an overlong slash, a surrogate,
    // a value beyond U+10FFFF and a lead byte with a wrong follower.
    for (const char* bad :
         {"\x80", "a\xC3", "\xE2\x82", "\xC0\xAF", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xC3("})
        EXPECT_THROW(u8path(bad), std::filesystem::filesystem_error) << bad;
}

}  // namespace
}  // namespace vh::vpath
