#include "data/archives/pack.h"

#include "data/archives/archive.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string_view>

namespace vh::hpi {

namespace {

constexpr std::uint32_t dataStart = 28;

struct Folder {
    std::map<std::string, Folder, std::less<>> folders;
    std::vector<std::pair<std::string_view, std::size_t>> files;  // name, number in the list
};

class DirectoryBlocks {
  public:
    Bytes records = Bytes(20);
    Bytes names = Bytes(1);  // begins with the empty name of the root

    DirectoryBlocks(std::span<const PackEntry> packed, std::uint32_t fileTag) : tag(fileTag) {
        for (const PackEntry& file : packed) {
            places.push_back({end, file.size});
            end += file.size;
        }
    }

    // The record itself is there already, among those of its siblings.
    void write(std::size_t record, std::string_view name, const Folder& folder) {
        const std::size_t inner = records.size(), own = inner + 20 * folder.folders.size();
        records.resize(own + 24 * folder.files.size());
        store(record, {place(name), inner, folder.folders.size(), own, folder.files.size()});
        std::size_t at = own;
        for (const auto& [fileName, number] : folder.files) {
            store(at, {place(fileName), places[number].first, places[number].second, 0, tag});
            at += 24;
        }
        at = inner;
        for (const auto& [folderName, content] : folder.folders) {
            write(at, folderName, content);
            at += 20;
        }
    }

    std::uint64_t dataEnd() const { return end; }

  private:
    void store(std::size_t record, std::initializer_list<std::uint64_t> words) {
        for (const std::uint64_t word : words) {
            setU32(records, record, static_cast<std::uint32_t>(word));
            record += 4;
        }
    }

    std::uint64_t place(std::string_view name) {
        const auto [known, isNew] = namePlaces.try_emplace(name, names.size());
        if (isNew) {
            names.insert(names.end(), name.begin(), name.end());
            names.push_back(0);
        }
        return known->second;
    }

    std::uint32_t tag;
    std::uint64_t end = dataStart;
    std::vector<std::pair<std::uint64_t, std::uint64_t>> places;  // of each file's data, and its size
    std::map<std::string_view, std::uint64_t> namePlaces{{"", 0}};
};

}  // namespace

BundleFrame bundleFrame(std::span<const PackEntry> files, std::uint32_t tag) {
    constexpr const char* tooMuch = "too many files for one archive, or too large ones";
    Folder root;
    std::uint64_t entries = 1, nameBytes = 0;
    for (std::size_t i = 0; i < files.size(); ++i) {
        std::string_view rest = files[i].name;
        if (rest.size() > limits::path || std::ranges::count(rest, '/') > limits::depth ||
            rest.find('\0') != std::string_view::npos)
            throw std::runtime_error("cannot pack a file of this name: " + std::string(rest.substr(0, 80)));
        nameBytes += rest.size();
        Folder* folder = &root;
        for (std::size_t slash; (slash = rest.find('/')) != std::string_view::npos;
             rest.remove_prefix(slash + 1)) {
            const auto [inner, isNew] = folder->folders.try_emplace(std::string(rest.substr(0, slash)));
            folder = &inner->second;
            if (!isNew) continue;
            ++entries;
            nameBytes += files[i].name.size() - rest.size() + slash;
        }
        folder->files.emplace_back(rest, i);
        if (++entries > limits::entries || nameBytes > limits::directory) throw std::runtime_error(tooMuch);
    }

    DirectoryBlocks blocks(files, tag);
    blocks.write(0, "", root);
    const std::uint64_t nameStart = blocks.dataEnd(), recordStart = nameStart + blocks.names.size();
    const std::uint64_t size = recordStart + blocks.records.size();
    if (size > UINT32_MAX || std::max(blocks.names.size(), blocks.records.size()) > limits::directory)
        throw std::runtime_error(tooMuch);

    BundleFrame frame{Bytes(dataStart), blocks.names, size};
    std::ranges::copy(std::string_view("HAPI"), frame.head.begin());
    std::size_t at = 4;
    for (const std::uint64_t word : {std::uint64_t{bundleVersion}, recordStart, blocks.records.size(),
                                     nameStart, blocks.names.size(), std::uint64_t{dataStart}}) {
        setU32(frame.head, at, static_cast<std::uint32_t>(word));
        at += 4;
    }
    frame.tail.insert(frame.tail.end(), blocks.records.begin(), blocks.records.end());
    return frame;
}

Bytes pack(const std::vector<PackFile>& files, std::uint32_t tag) {
    std::vector<PackEntry> entries;
    for (const PackFile& file : files) entries.push_back({file.name, file.bytes.size()});
    const BundleFrame frame = bundleFrame(entries, tag);
    Bytes bundle = frame.head;
    bundle.reserve(frame.size);
    for (const PackFile& file : files) bundle.insert(bundle.end(), file.bytes.begin(), file.bytes.end());
    bundle.insert(bundle.end(), frame.tail.begin(), frame.tail.end());
    return bundle;
}

}  // namespace vh::hpi
