/*
 * Keeps the ACME state in one private folder. The constructor makes and protects the folder, takes
 * the lease, closes the known files to others, and then checks that the folder was claimed for the
 * same domain and authority. After that, `read` and `save` carry the files' whole contents, and
 * the retry record goes through both as JSON.
 */
#include "server/certificates/state_folder.h"

#include "base/files.h"
#include "data/archives/virtual_path.h"
#include "platform/private_file.h"
#include "platform/private_folder.h"
#include "server/certificates/fault.h"
#include "server/certificates/json.h"

#include <algorithm>

namespace vh::srv::acme {

namespace {

namespace fs = std::filesystem;

// In bytes, so 1 MiB. `read` checks it before it loads anything.
constexpr std::uintmax_t largestFile = 1 << 20;

std::string about(const char* fault, const fs::path& path) {
    return std::string(fault) + " ('" + utf8(path) + "')";
}

fs::path madePrivate(const fs::path& given) {
    // An absolute path keeps its meaning if the working directory changes later.
    const fs::path folder = fs::absolute(given);
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) fail(about("cannot create state directory", folder) + ": " + error.message());
    const platform::Protection outcome = platform::protectFolder(folder);
    require(outcome != platform::Protection::UserUnknown, "cannot inspect state owner");
    if (outcome != platform::Protection::Done)
        fail(about("cannot protect state directory", folder) +
             ": it must belong to the user who runs the server");
    return folder;
}

platform::LockedFile leaseOn(const fs::path& file) {
    // The status is that of the entry itself, so a symbolic link is not a regular file and is
    // refused. So is a file with a second hard link.
    const fs::file_status status = fs::symlink_status(file);
    if (fs::exists(status) && (!fs::is_regular_file(status) || fs::hard_link_count(file) != 1))
        throw std::runtime_error(about("lease file must be a regular file without aliases", file));
    std::optional<platform::LockedFile> lease = platform::LockedFile::create(file);
    if (!lease) lease = platform::LockedFile::open(file);
    if (lease) return std::move(*lease);
    // Neither creating nor opening gave a lease. If the file is there, another server is taken to
    // hold it.
    if (!fs::exists(file)) throw std::runtime_error(about("cannot open lease file", file));
    throw std::runtime_error(about("already in use by another running vhserver", file));
}

}  // namespace

// Members are initialized in the order of their declaration, so `folder` must stay before `lease`,
// whose path needs it. The body runs with the lease already held, so two servers cannot claim the
// folder at once.
StateFolder::StateFolder(const AcmeOptions& options)
    : folder(madePrivate(u8path(options.stateFolder))), lease(leaseOn(folder / state_file::lease)) {
    closeFilesToOthers();
    claimFor(options);
}

// Files that come back from a backup may have lost their rights. Whatever else lies here is not ours to
// change.
void StateFolder::closeFilesToOthers() const {
    using namespace state_file;
    // The lease is spelled out in full because the member of the same name would hide it.
    for (const char* const name : {identity, accountKey, bundle, retry, state_file::lease}) {
        // Missing files and symbolic links are skipped; changing the rights of a link would reach
        // its target.
        if (!fs::is_regular_file(fs::symlink_status(folder / name))) continue;
        std::error_code error;
        fs::permissions(folder / name, fs::perms::owner_read | fs::perms::owner_write, error);
        if (error) fail(about("cannot protect state directory", folder / name) + ": " + error.message());
    }
}

void StateFolder::claimFor(const AcmeOptions& options) const {
    // The stored text is compared as a whole, so a change to its fields or spelling would shut out
    // the folders already in use.
    const std::string wanted = Json{{"directory", options.directory}, {"domain", options.domain}}.dump();
    const Secret found = read(state_file::identity);
    if (found.empty()) save(state_file::identity, wanted);
    else if (found.view() != wanted)
        fail(about("state directory belongs to another hostname or CA", folder) +
             ": name another with --acme-state");
}

Secret StateFolder::read(const char* name) const {
    const fs::path file = folder / name;
    std::error_code error;
    const std::uintmax_t size = fs::file_size(file, error);
    if (error == std::errc::no_such_file_or_directory) return {};
    if (!error && size > largestFile) fail(about("state file too large", file));
    try {
        // Thrown in here so that a failed size query gets the same message as a failed read.
        if (error) throw std::system_error(error);
        Bytes bytes = readFile(file);
        Secret text({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        // The secret has its text by now, and this plain copy of it must not linger in freed
        // memory.
        wipe(bytes.data(), bytes.size());
        return text;
    } catch (const std::runtime_error& fault) {
        fail(about("cannot read state file", file) + ": " + fault.what());
    }
}

void StateFolder::save(const char* name, std::string_view text) const try {
    platform::replacePrivateFile(folder / name, viewOf(text));
} catch (const std::runtime_error& fault) {
    fail(std::string("cannot persist state: ") + fault.what());
}

Retry StateFolder::readRetry() const {
    // `backoff` reaches its longest wait at three earlier failures, so a higher count changes
    // nothing. A stored 900 reads as 4.
    constexpr unsigned mostThatCount = 4;
    const Secret text = read(state_file::retry);
    if (text.empty()) return {};
    try {
        const Json stored = json(text.view());
        // A missing field reads as zero, which means no failures or no wait.
        return {std::min(stored.value("failures", 0U), mostThatCount), stored.value("next", UnixTime{0})};
    } catch (const Json::exception& fault) {
        fail(about("damaged state file", folder / state_file::retry) + ": " + fault.what());
    }
}

// The field names must match those in `readRetry`, which would take a renamed one for missing.
void StateFolder::saveRetry(const Retry& retry) const {
    save(state_file::retry, Json{{"failures", retry.failures}, {"next", retry.next}}.dump());
}

std::string StateFolder::nameOf(const char* name) const { return utf8(folder / name); }

}  // namespace vh::srv::acme
