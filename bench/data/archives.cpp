// Reading game data: one large entry, mounting, looking up names, and the digest that players compare.

#include "base/ascii.h"
#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "demo/installation.h"
#include "demo/writers/compression.h"
#include "demo/writers/gaf.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <zlib.h>

namespace {

using namespace vh;

constexpr std::size_t large = 64 << 20;

// The demo's models, scripts and texts, again and again.
const Bytes& gameContent() {
    static const Bytes content = [] {
        const demo::Files files = demo::makeFiles("text,units");
        Bytes once, result;
        for (const auto& [path, bytes] : files)
            for (const char* kind : {".3do", ".cob", ".fbi", ".tdf"})
                if (vpath::extension(path) == kind) once.insert(once.end(), bytes.begin(), bytes.end());
        while (result.size() < large)
            result.insert(
                result.end(), once.begin(),
                once.begin() + static_cast<std::ptrdiff_t>(std::min(once.size(), large - result.size())));
        return result;
    }();
    return content;
}

void readEntry(benchmark::State& state, demo::Method method) {
    const test::TempFolder folder;
    const demo::ArchiveFile file{"a", gameContent(), {.method = method}};
    const hpi::Archive archive(folder.write("a.hpi", demo::packArchive({&file, 1}, 0)));
    for (auto _ : state) benchmark::DoNotOptimize(archive.read(archive.entries[0]));
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(large));
}
BENCHMARK_CAPTURE(readEntry, zlib, demo::Method::Zlib)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readEntry, lz77, demo::Method::Lz77)->Unit(benchmark::kMillisecond);

// What reading the same entry costs at the very least.
void bareUncompress(benchmark::State& state) {
    constexpr std::size_t slice = 65536, header = 19;
    std::vector<Bytes> chunks;
    for (std::size_t at = 0; at < large; at += slice)
        chunks.push_back(
            demo::packChunk(ByteView(gameContent()).subspan(at, slice), demo::Method::Zlib, false));
    for (auto _ : state) {
        const std::unique_ptr<std::uint8_t[]> out(new std::uint8_t[large]);
        for (std::size_t i = 0; i < chunks.size(); ++i) {
            uLongf size = slice;
            uncompress(out.get() + i * slice, &size, chunks[i].data() + header, chunks[i].size() - header);
        }
        benchmark::DoNotOptimize(out.get());
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(large));
}
BENCHMARK(bareUncompress)->Unit(benchmark::kMillisecond);

// Forty scrambled archives with 50,000 files, as in an installation to which its owner has added for years.
struct Collection {
    test::TempFolder folder;
    std::vector<std::string> names;

    Collection() {
        static const char* const kinds[] = {"Units/%s%05d.fbi", "objects3d/%s%05d.3do", "Scripts/%s%05d.COB",
                                            "anims/%s_%05d_dead.gaf", "unitpics/%s%05d.pcx"};
        std::vector<demo::ArchiveFile> files;
        for (int archive = 0; archive < 40; ++archive) {
            files.clear();
            for (int i = 0; i < 1250; ++i) {
                std::array<char, 64> name;
                std::snprintf(name.data(), name.size(), kinds[i % 5], i % 2 ? "tar" : "SCR",
                              archive * 1250 + i);
                names.push_back(name.data());
                files.push_back({name.data(), {}, {.chunked = false}});
            }
            const std::string file = archive == 0 ? "varnho1.hpi" : "more" + std::to_string(archive) + ".ufo";
            folder.write(file, demo::packArchive(files, 0x40 + static_cast<std::uint32_t>(archive)));
        }
    }
};

void mount(benchmark::State& state) {
    const Collection collection;
    for (auto _ : state) benchmark::DoNotOptimize(hpi::mountRetailRoot(collection.folder.path, {}, {}));
}
BENCHMARK(mount)->Unit(benchmark::kMillisecond);

void hasMillionNames(benchmark::State& state) {
    const Collection collection;
    for (const char* file : {"music/Units/a.fbi", "maps/anims/a.gaf", "own/Maps/anims/b.gaf"})
        collection.folder.write(file, "a");
    hpi::setUserMapRoot(collection.folder.path / "own");
    const hpi::Vfs data = hpi::mountRetailRoot(collection.folder.path, {}, {});
    hpi::setUserMapRoot({});

    std::vector<std::string> asked;
    for (std::size_t i = 0; i < 1'000'000; ++i) {
        std::string name = collection.names[i * 7919 % collection.names.size()];
        for (std::size_t k = i % 3; k < name.size(); k += 3)
            if (name[k] >= 'a' && name[k] <= 'z') name[k] = static_cast<char>(name[k] - 32);
        if (i % 2) name[name.size() - 5] = 'x';
        asked.push_back(std::move(name));
    }
    for (auto _ : state) {
        std::size_t found = 0;
        for (const std::string& name : asked) found += data.has(name);
        if (found != asked.size() / 2) state.SkipWithError("half of the names should be there");
    }
}
BENCHMARK(hasMillionNames)->Unit(benchmark::kMillisecond);

void digest(benchmark::State& state) {
    const test::TempFolder folder;
    std::vector<demo::ArchiveFile> files;
    constexpr std::size_t size = 32768;
    for (std::size_t at = 0; at < large; at += size)
        files.push_back({"objects3d/unit" + std::to_string(at / size) + ".3do",
                         ByteView(gameContent()).subspan(at, size),
                         {}});

    // 500 features, each burning for 20 frames.
    std::vector<Bytes> made;
    for (int set = 0; set < 50; ++set) {
        std::vector<demo::GafSequence> art;
        std::string text;
        const std::string name = "trees" + std::to_string(set);
        for (int i = 0; i < 10; ++i) {
            const std::string number = std::to_string(i);
            demo::GafFrame frame;
            frame.picture = demo::Canvas(48, 64, 9);
            for (std::size_t p = 0; p < 48 * 64; p += 1 + p % 7) frame.picture.pixels[p] = 30;
            art.push_back({"burn" + number, std::vector<demo::GafFrame>(20, frame)});
            text += "[" + name + number +
                    "]\n{\n\tmetal=10;\n\tenergy=250;\n\tcategory=trees;\n\tflamable=1;\n" +
                    "\tfootprintx=2;\n\tfootprintz=2;\n\theight=40;\n\tfilename=" + name +
                    ";\n\tseqnameburn=burn" + number + ";\n}\n";
        }
        files.push_back({"anims/" + name + ".gaf", made.emplace_back(demo::writeGaf(art)), {}});
        files.push_back({"features/green/" + name + ".tdf", made.emplace_back(text.begin(), text.end()), {}});
    }
    folder.write("varnho1.hpi", demo::packArchive(files, 0x7D));
    const hpi::Vfs data = hpi::mountRetailRoot(folder.path, {}, {});
    for (auto _ : state) benchmark::DoNotOptimize(hpi::gameplayHash(data));
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(large));
}
BENCHMARK(digest)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
