#include "base/files.h"
#include "data/archives/installation.h"
#include "data/archives/pack.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"
#include "data/maps/scenario.h"
#include "data/text/tdf.h"
#include "demo/writers/writers.h"
#include "net/packages/cache.h"
#include "net/packages/generated_map.h"
#include "net/packages/map_building.h"
#include "net/packages/mod_doubts.h"
#include "net/packages/mod_package.h"
#include "net/packages/storage.h"
#include "net/packages/transfer.h"
#include "net/wire/replay_header.h"
#include "sim/setup/schemas.h"
#include "tests/net/packages/small_map.h"
#include "tests/support/data_set.h"
#include "tests/support/fault.h"
#include "tests/support/map_snapshot.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using test::bytesOf;
using test::faultOf;

std::string faultOfMap(const Bytes& bytes) {
    return faultOf([&] { maps::decode(bytes, maps::digestOf(bytes)); });
}

TEST(MapPackage, CarriesNothingButWhatTheMapRefersTo) {
    const std::pair<std::string, std::string> extras[] = {
        {"maps/dune.crt", "none"},
        {"ai/default.txt", "none"},
        {"features/../x.tdf", "invalid map resource"},
        {"features/c:x.tdf", "invalid map resource"},
        {"features/a\\x.tdf", "invalid map resource"},
        {"features/a\0.tdf"s, "invalid map resource"},
        {"features//x.tdf", "invalid map resource"},
        {"features/X.tdf", "invalid map resource"},
        {"units/x.fbi", "invalid map resource"},
        {"ai/extra/x.txt", "invalid map resource"},
        {"ai/other.txt", "unreferenced map resources"},
        {"anims/other.gaf", "unreferenced map resources"},
        {"features/other.tdf", "unreferenced map resources"},
    };
    for (const auto& [path, fault] : extras) {
        hpi::FileMap files = test::smallMapFiles();
        files[path] = bytesOf("[other]{}");
        EXPECT_EQ(faultOfMap(maps::encode("maps/dune.tnt", files)), fault) << path;
    }
}

TEST(MapPackage, RefusesBrokenStructure) {
    hpi::FileMap files = test::smallMapFiles();
    Bytes bytes = maps::encode("maps/dune.tnt", files);
    for (std::size_t size = 0; size < bytes.size(); ++size)
        EXPECT_NE(faultOfMap({bytes.data(), bytes.data() + size}), "none");
    EXPECT_EQ(faultOf([&] { maps::decode(bytes, std::string(64, '0')); }), "map checksum mismatch");
    EXPECT_EQ(faultOf([&] { maps::decode(bytes, {}, std::make_shared<std::atomic<bool>>(true)); }),
              "map validation cancelled");
    bytes.push_back(0);
    EXPECT_EQ(faultOfMap(bytes), "incomplete map package");
    EXPECT_EQ(faultOfMap(maps::encode("units/dune.tnt", files)), "invalid map path");

    files["features/trees.tdf"].resize((8 << 20) + 1, ' ');
    EXPECT_EQ(faultOfMap(maps::encode("maps/dune.tnt", files)), "feature parsing budget exceeded/cancelled");
    setU32(files["maps/dune.tnt"], 4, 4098);
    EXPECT_EQ(faultOfMap(maps::encode("maps/dune.tnt", files)), "invalid map dimensions");
}

// Frames may point to the same pixels: a few bytes that would take gigabytes from everybody who plays.
TEST(MapPackage, RefusesPicturesThatFillTheMemory) {
    const auto sharing = [](std::uint16_t frames) {
        constexpr std::uint16_t side = 8000;
        demo::Writer gaf;
        for (const std::uint32_t word : {0x10100u, 1u, 0u, 16u}) gaf.u32(word);
        gaf.u16(frames);
        gaf.field("stumps", 38);
        const auto head = gaf.at() + 8 * frames;
        for (int i = 0; i < frames; ++i) gaf.u32(head), gaf.u32(1);
        gaf.u16(side), gaf.u16(side);
        gaf.bytes.resize(gaf.bytes.size() + 20);
        return gaf.bytes;
    };
    for (const auto& [frames, fault] :
         {std::pair(1, "none"), {2, "its pictures take more than 256 MiB of memory"}}) {
        hpi::FileMap files = test::smallMapFiles();
        files["anims/stumps.gaf"] = sharing(static_cast<std::uint16_t>(frames));
        EXPECT_EQ(faultOfMap(maps::encode("maps/dune.tnt", files)), fault);
    }
}

TEST(MapPackage, EveryDemoMapComesBackFromTheCacheWithItsDigest) {
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    for (const auto& [name, path] : hpi::listMaps(data)) {
        const test::TempFolder cache;
        const auto package = maps::build(data, name);
        EXPECT_TRUE(package->files->at(package->name) == data.read(path));
        maps::saveCache(cache.path, *package);
        hpi::Vfs elsewhere;
        elsewhere.refreshMapCache(cache.path);
        const std::string shown = vpath::stem(package->name) + " [" + package->digest.substr(0, 16) + "]";
        EXPECT_EQ(maps::build(elsewhere, shown)->digest, package->digest) << name;
    }
    EXPECT_EQ(faultOf([&] { maps::build(data, "~gen1~x"); }), "map not installed: ~gen1~x");
}

bool isMarked(const maps::Package& package) {
    const Bytes& scenario = package.files->at(vpath::replaceExtension(package.name, ".ota"));
    return tdf::parseText(scenario, "").children.at("vhplaytest").numberOr("authoredscenario", 0) == 1;
}

TEST(MapSnapshot, BringsItsProfileAndIsMarked) {
    const test::TempFolder folder;
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    const auto package = maps::importSnapshot(data, test::writeMapSnapshot(data, folder.path));
    EXPECT_EQ(package->name, "kmap/trial.tnt");
    EXPECT_TRUE(package->files->contains("ai/trial.txt") && !package->files->contains("notes.txt"));
    EXPECT_TRUE(isMarked(*package));

    const Bytes terrain = test::smallMapFiles().at("maps/dune.tnt");
    const auto import = [&](const std::vector<hpi::PackFile>& files) {
        return maps::importSnapshot(data, folder.write("other.kmp", hpi::pack(files, 0)));
    };
    EXPECT_TRUE(isMarked(*import({{"maps/a.tnt", terrain}})));
    EXPECT_TRUE(isMarked(
        *import({{"maps/a.tnt", terrain}, {"maps/a.ota", bytesOf("[VHPlaytest]{authoredscenario=0;}")}})));
    EXPECT_EQ(faultOf([&] {
                  import({{"maps/a.tnt", terrain}, { "maps/b.TNT", terrain }});
              }),
              "Test Map requires a KMP containing exactly one map");
    EXPECT_EQ(faultOf([&] {
                  import({{"Maps/A.OTA", terrain}, { "maps/a.ota", terrain }});
              }),
              "Test map has duplicate file names");
    EXPECT_EQ(faultOf([&] { import({{ "maps/a.ota", terrain }}); }), "Test map contains no terrain");
}

TEST(ModPackage, HasOneEncodingAndOnlySafePaths) {
    EXPECT_EQ(mods::build(test::demoInstallation(), {})->digest,
              "2e3218d24b3155c50ef02133ca8e88f7834ca0965b769f3a0e51b677026d3b44");
    const struct {
        std::vector<std::string> packs, paths;
        std::size_t fileSize;
        std::string_view fault;
    } cases[] = {
        {{"a: b", "c"}, {"ai/sub/x.txt", "units/x.fbi"}, 262145, "none"},
        {{"b", "a"}, {}, 1, "invalid mod pack name"},
        {{"a/b"}, {}, 1, "invalid mod pack name"},
        {{}, {"b", "b"}, 1, "invalid mod file path"},
        {{}, {"../x"}, 1, "invalid mod file path"},
        {{}, {"/x"}, 1, "invalid mod file path"},
        {{}, {"ai/x.txt"}, 262145, "mod AI profile truncated or over 256 KiB"},
    };
    for (const auto& package : cases) {
        Writer writer;
        writer.raw(viewOf("TOV2"));
        writer.u32(static_cast<std::uint32_t>(package.packs.size()));
        for (const std::string& name : package.packs) writer.str(name);
        writer.u32(static_cast<std::uint32_t>(package.paths.size()));
        for (const std::string& path : package.paths) {
            writer.str(path);
            writer.u32(static_cast<std::uint32_t>(package.fileSize));
            writer.raw(Bytes(package.fileSize));
        }
        EXPECT_EQ(faultOf([&] { mods::decode(writer.payload, maps::digestOf(writer.payload)); }),
                  package.fault);
        EXPECT_EQ(faultOf([&] { mods::decode(writer.payload, {}); }), "mod package checksum mismatch");
    }
}

TEST(ModPackage, ThickerHullsChangesTheUnits) {
    const auto package = mods::build(test::demoInstallation(), {"Thicker Hulls"});
    const auto healthIn = [](const Bytes& file) {
        return tdf::parseText(file, "").children.at("unitinfo").intOr("maxdamage", 0);
    };
    const int usual =
        healthIn(hpi::mountRetailRoot(test::demoInstallation(), {}, {}).read("units/tarlit.fbi"));
    EXPECT_EQ(healthIn(package->files->at("units/tarlit.fbi")), usual * 3 / 2);

    const test::TempFolder cache;
    cache.write("ModCache/" + package->digest + ".vhmods", Bytes(package->bytes.size()));
    EXPECT_FALSE(mods::loadCache(cache.path, package->digest));
    mods::saveCache(cache.path, *package, {package->bytes.size()});
    EXPECT_EQ(mods::loadCache(cache.path, package->digest)->name, "Thicker Hulls");
}

TEST(ModPackage, WhatDoesNothingInItIsNamed) {
    const test::TempFolder folder;
    for (const fs::directory_entry& part : fs::directory_iterator(test::demoInstallation()))
        if (part.path().filename() != "mods")
            fs::create_symlink(part.path(), folder.path / part.path().filename());
    const auto unit = [](const char* corpse) {
        return "[UNITINFO]{unitname=tartnk;corpse="s + corpse + ";}";
    };
    folder.write("mods/game/good/units/tartnk.fbi", unit("TarTnk_dead"));
    folder.write("mods/game/good/readme.txt", "hello");
    folder.write("mods/game/nested/nested/units/tartnk.fbi", unit("tartnk_dead"));
    folder.write("mods/game/zipped/fast.zip", "PK");
    folder.write("mods/game/misspelt/units/tartnk.fbi", unit("tartnk_daed"));
    folder.write("mods/game/maps/maps/plainfield.tnt", "changed");
    folder.write("mods/game/maps/maps/owlwood.tnt", "new");
    folder.write("mods/game/atlas/kmap/fen.tnt", "new");
    folder.write("mods/game/atlas/maps/owlwood.tnt", "new");
    const Bytes archive = readFile(test::demoInstallation() / "sidings.ufo");
    folder.write("mods/game/cut/half.ufo", ByteView(archive).first(archive.size() / 2));

    const std::pair<const char*, const char*> cases[] = {
        {"good", ""},
        {"nested", "nested DOES NOTHING: THE GAME NEVER LOOKS FOR nested/units/tartnk.fbi"},
        {"zipped", "zipped DOES NOTHING: THE GAME NEVER LOOKS FOR fast.zip"},
        {"cut", "cut IS NOT WHOLE: COPY half.ufo AGAIN"},
        {"misspelt", "units/tartnk.fbi LEAVES NO WRECK: NO FEATURE IS CALLED tartnk_daed"},
        {"maps", "maps/owlwood.tnt IS NOT LISTED: NEW MAPS COME IN NO MOD"},
        {"atlas", "kmap/fen.tnt AND 1 MORE ARE NOT LISTED: NEW MAPS COME IN NO MOD"}};
    for (const auto& [pack, doubt] : cases) {
        const std::vector<std::string> doubts =
            mods::doubtsAbout(folder.path, {pack}, mods::build(folder.path, {pack})->files);
        EXPECT_EQ(doubts, *doubt ? std::vector<std::string>{doubt} : std::vector<std::string>{});
    }
}

TEST(MapCache, KeepsToItsQuotaAndMendsItself) {
    const test::TempFolder measured, cache;
    const auto package = test::smallMapPackage();
    maps::saveCache(measured.path, *package);
    const std::uint64_t size = storageUsage(measured.path / "MapCache");
    EXPECT_LT(size, package->bytes.size() * 3 / 2) << "one copy is enough";
    EXPECT_EQ(faultOf([&] { maps::saveCache(cache.path, *package, {size - 1}); }), "storage quota reached");
    EXPECT_EQ(storageUsage(cache.path / "MapCache"), 0U);
    maps::saveCache(cache.path, *package, {size});
    maps::saveCache(cache.path, *package, {1});
    EXPECT_EQ(faultOf([&] { maps::loadCache(cache.path, package->digest, 10); }),
              "cached map size/budget mismatch");
    EXPECT_FALSE(maps::loadCache(cache.path, package->digest, maps::maxPackageBytes, 0,
                                 std::make_shared<std::atomic<bool>>(true)));
    EXPECT_TRUE(maps::loadCache(cache.path, package->digest));

    const fs::path file = cache.path / "MapCache" / (package->digest + ".kmp");
    Bytes hugeFile = readFile(file);
    hugeFile[hugeFile.size() - 13] = 0x90;  // in the size of the last file
    for (const Bytes& damaged : {Bytes(size / 2), Bytes(size), hugeFile}) {
        cache.write("MapCache/" + package->digest + ".kmp", damaged);
        EXPECT_FALSE(maps::loadCache(cache.path, package->digest) || fs::exists(file)) << damaged.size();
    }
    cache.write("MapCache/" + package->digest + ".vhmap", package->bytes);  // as older versions kept them
    EXPECT_TRUE(maps::loadCache(cache.path, package->digest));
}

TEST(PackageCaches, NoDamagedByteKeepsAPackageFromItsPlayers) {
    const auto map = test::smallMapPackage();
    const auto mod = mods::build(test::demoInstallation(), {});
    const struct {
        maps::PackagePtr package;
        std::string file;
        void (*save)(const fs::path&, const maps::Package&, const StorageLimit&);
        std::function<maps::PackagePtr(const fs::path&, std::uint64_t)> load;
    } cases[] = {
        {map, "MapCache/" + map->digest + ".kmp", maps::saveCache,
         [&](const fs::path& root, std::uint64_t size) {
             return maps::loadCache(root, map->digest, size ? size : maps::maxPackageBytes, size);
         }},
        {mod, "ModCache/" + mod->digest + ".vhmods", mods::saveCache,
         [&](const fs::path& root, std::uint64_t size) {
             return mods::loadCache(root, mod->digest, size ? size : maps::maxPackageBytes, size);
         }},
    };
    for (const auto& c : cases) {
        const test::TempFolder cache;
        c.save(cache.path, *c.package, {});
        const Bytes sound = readFile(cache.path / c.file);
        for (std::size_t at = 0; at < sound.size(); ++at) {
            Bytes damaged = sound;
            damaged[at] ^= 0x80;
            // The server knows what size the host has offered, a member does not.
            for (const std::uint64_t size : {std::uint64_t{c.package->bytes.size()}, std::uint64_t{0}}) {
                cache.write(c.file, damaged);
                EXPECT_EQ(faultOf([&] { c.load(cache.path, size); }), "none") << c.file << " " << at;
            }
            if (at % 101 != 0) continue;
            cache.write(c.file, damaged);
            c.save(cache.path, *c.package, {sound.size()});
            EXPECT_EQ(readFile(cache.path / c.file), sound) << "its replay would miss it";
        }
    }
}

TEST(MapCache, KeepsAMapThatCannotBeReadForAMoment) {
    const test::TempFolder cache;
    const std::string digest = test::smallMapPackage()->digest;
    const fs::path file = cache.path / "MapCache" / (digest + ".kmp");
    fs::create_directories(file.parent_path());
    // The system says that this file has 4,096 bytes, and gives only a few.
    fs::create_symlink("/sys/devices/system/cpu/online", file);
    EXPECT_FALSE(maps::loadCache(cache.path, digest));
    EXPECT_TRUE(fs::exists(file));
}

TEST(MapCache, MakesRoomOnlyWithWhatNoReplayNeeds) {
    const test::TempFolder user;
    std::vector<std::string> digests;
    const auto save = [&](int tiles, std::uint64_t quota, std::uint64_t& removed) {
        const auto package = test::smallMapPackage(tiles);
        digests.push_back(package->digest);
        maps::saveCache(user.path, *package,
                        {quota, user.path, [&](std::uint64_t bytes) { removed += bytes; }});
    };
    const auto fileOf = [&](std::size_t i) { return user.path / "MapCache" / (digests[i] + ".kmp"); };
    std::uint64_t removed = 0;
    for (int i = 0; i < 3; ++i) {
        save(10 + i, 0, removed);
        fs::last_write_time(fileOf(i), fs::file_time_type::clock::now() - std::chrono::hours(9 - i));
    }
    Writer replay;
    ReplayHeader header;
    header.mapKey = digests[0];
    writeReplayHeader(replay, header);
    user.write("game-1.vhrep.part", replay.payload);

    const std::uint64_t used = storageUsage(user.path / "MapCache"), oldest = fs::file_size(fileOf(1));
    EXPECT_EQ(faultOf([&] { save(40, used, removed); }), "storage quota reached");
    EXPECT_EQ(storageUsage(user.path / "MapCache"), used);
    save(9, used, removed);
    EXPECT_TRUE(fs::exists(fileOf(0)) && !fs::exists(fileOf(1)) && fs::exists(fileOf(2)));
    EXPECT_EQ(removed, oldest);
}

TEST(MapCache, KeepsThePackagesOfRunningGamesForTheirReplays) {
    const test::TempFolder cache;
    const std::string running(64, 'a'), other(64, 'b');
    for (const std::string& digest : {running, other}) cache.write(digest + ".kmp", Bytes(10));
    makeRoom(cache.path, 10, {.quota = 20, .inUse = running});
    EXPECT_TRUE(fs::exists(cache.path / (running + ".kmp")) && !fs::exists(cache.path / (other + ".kmp")));
}

TEST(MapCache, SweepsOnlyItsOwnOldTemporaries) {
    const test::TempFolder cache;
    const fs::path stale = cache.write("MapCache/a.0123456789abcdef.tmp", "x"),
                   foreign = cache.write("Maps/notes.tmp", "x"),
                   fresh = cache.write("ModCache/a.0123456789abcdef.tmp", "x");
    for (const fs::path& file : {stale, foreign})
        fs::last_write_time(file, fs::last_write_time(file) - std::chrono::hours(2));
    maps::sweepCaches(cache.path);
    EXPECT_TRUE(!fs::exists(stale) && fs::exists(foreign) && fs::exists(fresh));
}

TEST(Receiver, TakesOnlyTheNextBytesOfItsOwnRequest) {
    maps::Receiver receiver;
    const auto append = [&](std::uint32_t serial, std::uint32_t offset, std::size_t size) {
        Writer chunk;
        for (const std::uint32_t word : {5U, serial, offset}) chunk.u32(word);
        chunk.raw(Bytes(size));
        Reader reader(chunk.payload);
        return receiver.append(reader);
    };
    EXPECT_THROW(receiver.begin(5, 2, maps::maxPackageBytes + 1, std::string(64, 'a')), std::runtime_error);
    EXPECT_THROW(receiver.begin(5, 2, 1, "../" + std::string(61, 'a')), std::runtime_error);
    receiver.begin(5, 2, 65546, std::string(64, 'a'));
    EXPECT_EQ(append(1, 0, 10), maps::Receiver::Ignored);
    EXPECT_THROW(append(2, 0, 65537), std::runtime_error);
    EXPECT_EQ(append(2, 0, 65536), maps::Receiver::More);
    EXPECT_THROW(append(2, 0, 10), std::runtime_error);
    EXPECT_THROW(append(2, 65536, 11), std::runtime_error);
    EXPECT_THROW(append(2, 65536, 0), std::runtime_error);
    EXPECT_EQ(append(2, 65536, 10), maps::Receiver::Complete);
}

TEST(GeneratedMap, IsSavedOnceAndCanThenBePlayedLikeAnyOther) {
    const test::TempFolder root;
    hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    const std::string id = mapgen::encodeMapId({.name = "Fire", .world = mapgen::worlds::lava, .players = 3});
    EXPECT_EQ(maps::saveGenerated(root.path, data, "alderbrook", 0), fs::path());
    EXPECT_EQ(faultOf([&] { maps::saveGenerated(root.path, data, id, 1000); }), "storage quota reached");
    const fs::path file = maps::saveGenerated(root.path, data, id, 0);
    EXPECT_EQ(maps::saveGenerated(root.path, {}, id, 1), file);

    data.addLayer(hpi::MountSet(root.path / "Maps", {.extensions = {".kmp"}}), "", true);
    const std::string name =
        utf8(file.filename()).substr(std::size("Generated-") - 1, std::size("Fire-") + 15);
    const maps::PackagePtr package = maps::build(data, name);
    EXPECT_EQ(sim::parseStartPositions(data, package->name, 3, -1),
              sim::parseStartPositions(data, id, 3, -1));
    EXPECT_EQ(tnt::Scenario::parse(data.read(vpath::replaceExtension(package->name, ".ota"))).lavaWorld, 1);
}

}  // namespace
}  // namespace vh::net
