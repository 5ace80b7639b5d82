#include "data/archives/mount_set.h"

#include "base/ascii.h"
#include "base/files.h"
#include "base/report.h"
#include "platform/large_results.h"

#include <algorithm>
#include <stdexcept>
#include <tuple>

namespace vh::hpi {

namespace fs = std::filesystem;

namespace {

// A downloaded pack can hold a link to any file of its user, and packs are sent to other players.
bool leadsOutOf(const fs::path& folder, const fs::directory_entry& entry) {
    std::error_code fault;
    if (!entry.is_symlink(fault)) return false;
    const fs::path target = fs::canonical(entry.path(), fault);
    const fs::path home = fault ? fs::path() : fs::canonical(folder, fault);
    return fault || std::ranges::mismatch(home, target).in1 != home.end();
}

void reportSkipped(const std::string& kind, const fs::path& file, const std::string& fault) {
    const std::string name = utf8(file);
    const bool named = fault.find(name) != std::string::npos;
    reportOnce("data: " + kind + " " + (named ? "" : name + " ") + "skipped -- " + fault);
}

bool isForeign(const std::string& kind, const fs::path& folder, const fs::directory_entry& entry) {
    const bool foreign = leadsOutOf(folder, entry);
    if (foreign) reportSkipped(kind, entry.path(), "it is a link that leads out of the folder");
    return foreign;
}

auto rankOf(const MountConfig& config, const fs::path& file) {
    return std::ranges::find(config.extensions, vpath::extension(utf8(file.filename()))) -
           config.extensions.begin();
}
bool isArchive(const MountConfig& config, const fs::path& file) {
    return rankOf(config, file) != std::ssize(config.extensions);
}

// Archives in mount order: by the order of their extensions, then by name.
std::vector<fs::path> chooseArchives(const fs::path& root, const MountConfig& config) {
    std::vector<std::tuple<std::ptrdiff_t, std::string, fs::path>> chosen;
    if (config.extensions.empty() || !fs::is_directory(root)) return {};
    for (const fs::directory_entry& entry : fs::directory_iterator(root)) {
        std::error_code fault;
        if (!entry.is_regular_file(fault)) continue;
        const std::string name = lowered(utf8(entry.path().filename()));
        if (!isArchive(config, entry.path())) continue;
        if (!config.onlyArchives.empty() &&
            std::ranges::find(config.onlyArchives, name) == config.onlyArchives.end())
            continue;
        if (config.wantArchive && !config.wantArchive(name)) continue;
        if (!config.linkedArchives && isForeign("archive", root, entry)) continue;
        chosen.emplace_back(rankOf(config, entry.path()), name, entry.path());
    }
    std::ranges::sort(chosen);
    std::vector<fs::path> paths;
    for (auto& [rank, name, path] : chosen) paths.push_back(std::move(path));
    return paths;
}

}  // namespace

MountSet::MountSet(fs::path folder, MountConfig choice) : root(std::move(folder)), config(std::move(choice)) {
    std::size_t total = 0;
    for (const fs::path& archive : chooseArchives(root, config)) {
        try {
            total += archives.emplace_back(archive).entries.size();
        } catch (const std::exception& fault) {
            reportSkipped("archive", archive, fault.what());
        }
    }
    index.reserve(total);
    for (std::size_t i = 0; i < archives.size(); ++i) indexArchive(static_cast<int>(i));
    indexLooseFiles();
}

void MountSet::indexArchive(int number) {
    const Archive& archive = archives[static_cast<std::size_t>(number)];
    std::size_t lost = 0;
    for (const Entry& entry : archive.entries) {
        if (entry.isDirectory || (config.keep && !config.keep(entry.name))) continue;
        // Another archive may hold a good copy, which a name without contents would hide.
        if (!archive.holds(entry)) {
            ++lost;
            continue;
        }
        const File file{.archive = number, .entry = &entry};
        const auto [place, isNew] = index.try_emplace(key(entry.name), file);
        if (!isNew && !config.firstArchiveWins && entry.tag > place->second.entry->tag) place->second = file;
    }
    if (lost > 0)
        reportOnce("data: " + utf8(archive.path) + " is incomplete, copy it again -- " +
                   std::to_string(lost) + (lost == 1 ? " file is" : " files are") + " missing from it");
}

void MountSet::indexLooseFiles() {
    looseFiles.clear();
    if (!config.includeLoose) return;
    std::error_code fault;
    fs::recursive_directory_iterator entry(root, fs::directory_options::skip_permission_denied, fault);
    for (; !fault && entry != fs::recursive_directory_iterator(); entry.increment(fault)) {
        std::error_code unknown;
        if (!entry->is_regular_file(unknown) || isForeign("file", root, *entry)) continue;
        // An archive counts for what it holds. As a file of its own it would be loaded and sent a second
        // time.
        if (entry.depth() == 0 && isArchive(config, entry->path())) continue;
        const fs::path path = entry->path().lexically_relative(root);
        const std::string name = utf8(path);
        if (config.keep && !config.keep(name)) continue;
        // Disks list their files in any order: of two spellings the first in the alphabet counts everywhere.
        const auto [place, isNew] = looseFiles.try_emplace(key(name), path);
        if (!isNew && path < place->second) place->second = path;
    }
}

std::optional<MountSet::File> MountSet::find(std::string_view key) const {
    if (const auto loose = looseFiles.find(key); loose != looseFiles.end())
        return File{.loose = &loose->second};
    if (const auto stored = index.find(key); stored != index.end()) return stored->second;
    return std::nullopt;
}

std::optional<std::uint64_t> MountSet::sizeOf(const File& file) const {
    if (file.entry) return file.entry->size;
    std::error_code fault;
    const std::uintmax_t size = fs::file_size(root / *file.loose, fault);
    return fault ? std::nullopt : std::optional<std::uint64_t>(size);
}

Bytes MountSet::read(const File& file) const {
    if (file.entry) return archives[static_cast<std::size_t>(file.archive)].read(*file.entry);
    return readPart(file, 0, platform::OpenFile(root / *file.loose).size());
}

Bytes MountSet::readPart(const File& file, std::uint64_t offset, std::uint64_t length) const {
    if (file.entry)
        return archives[static_cast<std::size_t>(file.archive)].readPart(*file.entry, offset, length);
    const platform::OpenFile opened(root / *file.loose);
    Bytes bytes;
    if (offset <= opened.size() && length <= opened.size() - offset) {
        platform::reserveLarge(bytes, length);
        bytes.resize(length);
        if (opened.read(offset, bytes)) return bytes;
    }
    throw std::runtime_error("short read on " + utf8(root / *file.loose));
}

bool MountSet::has(std::string_view name) const { return find(key(std::string(name))).has_value(); }

std::optional<std::uint64_t> MountSet::sizeOf(std::string_view name) const {
    const auto file = find(key(std::string(name)));
    return file ? sizeOf(*file) : std::nullopt;
}

Bytes MountSet::read(std::string_view name) const {
    const std::string text(name);
    if (const auto file = find(key(text))) return read(*file);
    throw std::runtime_error((config.keep && !config.keep(text) ? "filtered: " : "not in mount set: ") +
                             text);
}

void MountSet::collect(std::string_view start, const std::string& prefix, KeyMap<std::string>& names) const {
    for (const auto& [key, file] : index)
        if (key.starts_with(start)) names[prefix + key] = prefix + file.entry->name;
    for (const auto& [key, path] : looseFiles)
        if (key.starts_with(start)) names[prefix + key] = prefix + utf8(path);
}

std::vector<std::string> sortedNames(KeyMap<std::string> names) {
    std::vector<std::string> result;
    result.reserve(names.size());
    for (auto& [key, name] : names) result.push_back(std::move(name));
    std::ranges::sort(result);
    return result;
}

std::vector<std::string> MountSet::list(std::string_view folder) const {
    std::string start = key(std::string(folder));
    if (!start.empty() && !start.ends_with('/')) start += '/';
    KeyMap<std::string> names;
    collect(start, "", names);
    return sortedNames(std::move(names));
}

std::vector<std::string> MountSet::paths() const {
    std::vector<std::string> result;
    for (const auto& [key, file] : index) result.push_back(file.entry->name);
    std::ranges::sort(result);
    return result;
}

std::string MountSet::sourceOf(const File& file) const {
    if (!file.entry) return utf8(root / *file.loose) + " (loose)";
    return utf8(archives[static_cast<std::size_t>(file.archive)].path.filename()) + "!" + file.entry->name;
}

std::string MountSet::sourceOf(std::string_view name) const {
    const auto file = find(key(std::string(name)));
    return file ? sourceOf(*file) : "<absent>";
}

int MountSet::archiveOf(std::string_view name) const {
    const auto file = find(key(std::string(name)));
    return file ? file->archive : -1;
}

std::vector<std::string> MountSet::archivePaths(int archive) const {
    std::vector<std::string> result;
    if (archive < 0 || archive >= std::ssize(archives)) return result;
    for (const Entry& entry : archives[static_cast<std::size_t>(archive)].entries)
        if (!entry.isDirectory && (!config.keep || config.keep(entry.name)))
            result.push_back(key(entry.name));
    return result;
}

std::optional<Bytes> MountSet::readFromArchive(int archive, std::string_view name) const {
    if (archive < 0 || archive >= std::ssize(archives)) return std::nullopt;
    const Archive& source = archives[static_cast<std::size_t>(archive)];
    const Entry* entry = source.find(key(std::string(name)));
    if (!entry || (config.keep && !config.keep(entry->name))) return std::nullopt;
    return source.read(*entry);
}

}  // namespace vh::hpi
