/*
 * Turns the arguments and the environment into the options of the server. `readCommandLine` hands
 * the rest of the list to `readOption` again and again, which looks the name up in three tables:
 * switches without a value, numeric limits, and other settings. Their entries write straight into
 * `Options`, so a repeated option generally overrides the earlier one. Rules that span several
 * options wait until all are read: `completeForServing` checks them and fills in the defaults, and
 * only when the server is to serve.
 */
#include "server/command_line.h"

#include "base/report.h"
#include "platform/cpus.h"
#include "platform/spare_memory.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdlib>

namespace vh::srv {

namespace {

using Value = const std::string&;

// Digits and nothing else. A number too large for 64 bits reads as the largest.
std::optional<std::uint64_t> decimal(Value text) {
    // std::from_chars leaves the number alone when it does not fit, yet moves past all its digits,
    // so the preset maximum remains. For 12x it stops before the x, and for -1 at the sign, so
    // both give nothing.
    std::uint64_t number = UINT64_MAX;
    const char* const end = text.data() + text.size();
    if (text.empty() || std::from_chars(text.data(), end, number).ptr != end) return {};
    return number;
}

void readPort(Options& options, Value value) {
    // Text that is no number becomes 0, and so fails the same range check.
    const std::uint64_t port = decimal(value).value_or(0);
    if (port < 1 || port > UINT16_MAX) throw UsageError("--port must be between 1 and 65535");
    options.port = static_cast<std::uint16_t>(port);
}

void readSeed(Options& options, Value value) {
    // Base 0 lets the prefix decide: 0x10 is 16, and 010 is 8. Text without a number gives 0, and
    // only the low 32 bits are kept.
    options.seed = static_cast<std::uint32_t>(std::strtoull(value.c_str(), nullptr, 0));
}

void readParent(Options& options, Value value) {
    const long long id = std::strtoll(value.c_str(), nullptr, 10);
    // An id that is not positive or exceeds INT_MAX leaves the option as it was.
    if (id > 0 && id <= INT_MAX) options.parentPid = static_cast<std::uint32_t>(id);
}

void readSimThreads(Options& options, Value value) {
    options.sim.automatic = value == "auto";
    if (options.sim.automatic) return;
    const std::uint64_t threads = decimal(value).value_or(0);
    if (threads == 0) throw UsageError("--sim-threads must be auto or a number of threads, 1 or more");
    // This cap only makes the number fit. `completeForServing` later lowers it to the CPUs that
    // can be used.
    options.sim.total = static_cast<unsigned>(std::min<std::uint64_t>(threads, INT_MAX));
}

// Takes effect at once instead of being stored, and so before `completeForServing` counts the
// usable CPUs. A malformed list is an error, but a system that refuses the change only causes a
// message.
void keepToCpus(Options&, Value value) {
    std::vector<int> cpus;
    if (!platform::parseCpuList(value, cpus))
        throw UsageError("--cpus must be a list of CPU numbers such as 8-15,24-31");
    const std::string list = platform::cpuRangesText(cpus);
    if (platform::setProcessCpus(cpus)) logLine("vhserver: running on cpus %s", list.c_str());
    else
        logLine("vhserver: could not keep this server to cpus %s; it runs on every CPU it may use",
                list.c_str());
}

// A processor that cannot be used keeps its place in the list, so that the others stay with their threads.
void unpinUnusable(std::vector<int>& cpus) {
    std::vector<int> refused;
    for (int& cpu : cpus) {
        if (platform::usableCpu(cpu)) continue;
        // Each refused CPU is reported once, however often it is listed. If 1 is refused, the list
        // 1,3,1 becomes -1,3,-1 and the message names 1.
        if (std::ranges::find(refused, cpu) == refused.end()) refused.push_back(cpu);
        cpu = -1;
    }
    if (!refused.empty())
        logLine(
            "vhserver: --sim-cpus: this server may not use cpus %s; a thread given one of them is not pinned",
            platform::cpuListText(refused).c_str());
}

void readSimCpus(Options& options, Value value) {
    std::vector<int>& cpus = options.sim.cpus;
    // Clearing first lets a later --sim-cpus replace an earlier one. An empty list is also what
    // none leaves behind.
    cpus.clear();
    if (value == "none") return;
    const platform::Cpus machine = platform::detectCpus();
    if (value == "auto") {
        // Without pinning, auto quietly leaves the list empty, while a list given by hand gets a
        // message below.
        if (machine.pinnable) cpus = machine.list;
    } else if (!platform::parseCpuList(value, cpus)) {
        // The list is parsed before pinning is considered, so a typing error is reported even
        // where the option would be ignored.
        throw UsageError("--sim-cpus must be auto, none or a list of CPU numbers such as 1,3,5-7");
    } else if (machine.pinnable) {
        unpinUnusable(cpus);
    } else {
        logLine("vhserver: this system does not let a program pin threads; --sim-cpus is ignored");
        cpus.clear();
    }
}

// The first ACME option of any kind creates the settings with the usual directory, and later ones
// find them there. So --acme-staging works before or after the others. Their mere presence makes
// `checkTransport` treat the server as one that uses ACME.
AcmeOptions& acmeOf(Options& options) {
    if (!options.acme) options.acme.emplace().directory = VH_ACME_DIRECTORY;
    return *options.acme;
}

// Setting `allowPlaintext` as well is what lets a LAN server pass the last check of
// `checkTransport`.
void beLanServer(Options& options) {
    options.lan = options.allowPlaintext = true;
    options.requireAuth = false;
}

// These take no value. Lambdas without captures turn into plain function pointers, so the table
// can be a constant.
constexpr struct {
    std::string_view name;
    void (*apply)(Options&);
} switches[] = {
    {"--no-auth", [](Options& o) { o.requireAuth = false; }},
    {"--closed-registration", [](Options& o) { o.openRegistration = false; }},
    {"--allow-plaintext", [](Options& o) { o.allowPlaintext = true; }},
    {"--local", [](Options& o) { o.local = true; }},
    {"--lan", beLanServer},
    {"--acme-agree-tos", [](Options& o) { acmeOf(o).termsAgreed = true; }},
    {"--acme-staging", [](Options& o) { acmeOf(o).directory = VH_ACME_STAGING_DIRECTORY; }},
};

// These need a value, which `readOption` makes sure of before it calls `apply`.
constexpr struct {
    std::string_view name;
    void (*apply)(Options&, Value);
} settings[] = {
    {"--data", [](Options& o, Value v) { o.dataDir = v; }},
    {"--port", readPort},
    {"--replaydir", [](Options& o, Value v) { o.replayDir = v; }},
    {"--map-cache-dir", [](Options& o, Value v) { o.mapCacheDir = v; }},
    {"--accounts", [](Options& o, Value v) { o.accountsFile = v; }},
    {"--seed", readSeed},
    {"--sim-threads", readSimThreads},
    {"--cpus", keepToCpus},
    {"--sim-cpus", readSimCpus},
    {"--tls-cert", [](Options& o, Value v) { o.tlsCert = v; }},
    {"--tls-key", [](Options& o, Value v) { o.tlsKey = v; }},
    {"--acme-domain", [](Options& o, Value v) { acmeOf(o).domain = v; }},
    {"--acme-email", [](Options& o, Value v) { acmeOf(o).email = v; }},
    {"--acme-state", [](Options& o, Value v) { acmeOf(o).stateFolder = v; }},
    {"--parent-pid", readParent},
};

// The pointer to member says which limit to set, so one reader serves them all. `most` bounds the
// number as typed, before it is multiplied by `unit`.
constexpr struct LimitOption {
    std::string_view name;
    std::uint64_t Limits::*limit;
    std::uint64_t most, unit;
} limitOptions[] = {
    {"--max-games", &Limits::games, 64, 1},
    {"--max-running-games", &Limits::runningGames, 64, 1},
    {"--max-accounts", &Limits::accounts, 100000, 1},
    {"--map-memory-mib", &Limits::mapMemory, 65536, mib},
    {"--map-storage-mib", &Limits::mapStorage, 65536, mib},
    {"--match-memory-mib", &Limits::jointMatchMemory, 65536, mib},
    {"--replay-memory-mib", &Limits::replayMemory, 65536, mib},
    {"--replay-storage-mib", &Limits::replayStorage, 65536, mib},
};

void readLimit(Limits& limits, const LimitOption& option, Value value) {
    // Zero, a missing value and text that is no number all end as 0 here and get the same error. A
    // number too large for 64 bits reads as the largest and fails the upper bound.
    const std::uint64_t number = decimal(value).value_or(0);
    if (number < 1 || number > option.most)
        throw UsageError(std::string(option.name) + ": invalid server resource limit");
    limits.*option.limit = number * option.unit;
}

// Taking the array by reference keeps its length, so tables of different entry types and sizes
// share this search. The result points into the table, or is null for an unknown name.
template <class Entry, std::size_t size>
const Entry* named(const Entry (&table)[size], std::string_view name) {
    const Entry* const entry = std::ranges::find(table, name, &Entry::name);
    return entry == table + size ? nullptr : entry;
}

// Reads the first option of the list, and returns how many arguments that took.
std::size_t readOption(Options& options, std::span<const std::string> arguments) {
    // The list must not be empty; the loop in `readCommandLine` sees to that.
    const std::string& name = arguments[0];
    const bool hasValue = arguments.size() > 1;
    if (const auto* const flag = named(switches, name)) {
        flag->apply(options);
        return 1;
    }
    if (const auto* const limit = named(limitOptions, name)) {
        // A missing value is passed on as empty text, which `readLimit` rejects by throwing. So
        // the 2 below never counts past the end of the list.
        readLimit(options.limits, *limit, hasValue ? arguments[1] : std::string());
        return 2;
    }
    const auto* const setting = named(settings, name);
    if (!setting || !hasValue) throw UsageError("unknown option or missing value: " + name);
    setting->apply(options, arguments[1]);
    return 2;
}

Timeouts readTimeouts(const Environment& environment) {
    // An unset variable keeps the default. One that is set is forced into the range, not refused:
    // for VH_STALL_MS, 250 stays 250, while 20 and text without a number both become 100.
    const auto read = [&](const char* name, Millis& value, Millis least) {
        // A hundred years are as good as for ever, and can still be added to a time.
        constexpr Millis most = 24h * 36500;
        if (const auto text = environment(name))
            value = std::clamp(Millis(std::strtoll(text->c_str(), nullptr, 10)), least, most);
    };
    Timeouts timeouts;
    read("VH_STALL_MS", timeouts.stall, 100ms);
    read("VH_DROP_WAIT_MS", timeouts.dropWait, 100ms);
    read("VH_TIMEOUT_MS", timeouts.silence, 500ms);
    read("VH_LOAD_TIMEOUT_MS", timeouts.loading, 500ms);
    read("VH_OVER_DRAIN_MS", timeouts.overDrain, 500ms);
    return timeouts;
}

// Nobody gets an unencrypted public server without having asked for one in so many words.
void checkTransport(const Options& o) {
    const bool hasCert = !o.tlsCert.empty(), hasKey = !o.tlsKey.empty();
    // A key without a certificate is not caught here but by the comparison of the two below.
    if (o.lan && (o.acme || o.local || hasCert))
        throw UsageError("--lan is an unencrypted LAN server; it cannot be combined with --local or TLS.");
    // A manual certificate or plaintext would contradict ACME, and port 80 is where the HTTP-01
    // challenge is answered.
    if (o.acme && (o.acme->domain.empty() || !o.acme->termsAgreed || hasCert || hasKey || o.allowPlaintext ||
                   o.local || o.port == 80))
        throw UsageError(
            "ACME requires --acme-domain and --acme-agree-tos; cannot combine with manual TLS, plaintext, "
            "--local, or game port 80.");
    // Certificate and key come together or not at all, and at least one of the four ways to run
    // must have been chosen.
    if (hasCert != hasKey || !(o.acme || hasCert || o.local || o.allowPlaintext))
        throw UsageError(
            "public listeners require --tls-cert and --tls-key, or --acme-domain and --acme-agree-tos. Use "
            "--local for private games, or explicitly --allow-plaintext for a trusted LAN/test network.");
}

std::string defaultMapCache(const Environment& environment) {
    // The first variable that is set and not empty wins. HOME is the last resort and needs the
    // extra folders, which are the customary default of XDG_DATA_HOME.
    const std::pair<const char*, const char*> places[] = {
        {"XDG_DATA_HOME", ""}, {"APPDATA", ""}, {"HOME", "/.local/share"}};
    for (const auto& [variable, below] : places)
        if (const std::string base = environment(variable).value_or(""); !base.empty())
            return base + below + "/ZEruzeze/vhserver";
    throw UsageError("no per-user folder for map downloads; pass --map-cache-dir <dir>.");
}

void completeForServing(Options& options, const Environment& environment) {
    checkTransport(options);
    if (options.dataDir.empty())
        throw UsageError(
            "--data <retail-install-dir> is required.\n"
            "  It is what the referee sim and the AI players read. Point it at a\n"
            "  Varnholt install (the folder holding the root *.hpi and Maps/).\n"
            "  Run with --help for the full usage.");
    if (options.mapCacheDir.empty()) options.mapCacheDir = defaultMapCache(environment);
    const unsigned usable = platform::usableCpus();
    // More threads than usable CPUs are never kept: with 8 usable, --sim-threads 12 gives 8 and
    // --sim-threads 4 stays 4.
    options.sim.total = options.sim.automatic ? usable : std::min(options.sim.total, usable);
    options.timeouts = readTimeouts(environment);
}

}  // namespace

CommandLine readCommandLine(std::span<const std::string> arguments, const Environment& environment) {
    using Action = CommandLine::Action;
    CommandLine line;
    // Set before the arguments are read, so that --match-memory-mib can override it.
    line.options.limits.jointMatchMemory = platform::machineMemory() / 2;
    while (!arguments.empty()) {
        const std::string& name = arguments[0];
        // Help and version end the reading at once and return fresh options. What follows them is
        // not checked, but a bad option before them has already thrown.
        if (name == "--help") return {Action::Help, {}};
        if (name == "--version" || name == "-v") return {Action::Version, {}};
        if (name == "--status") line.action = Action::Status;
        // At least one argument is taken each time, so the loop ends. --status stands outside the
        // tables because it changes the action, not the options.
        arguments = arguments.subspan(name == "--status" ? 1 : readOption(line.options, arguments));
    }
    // Asking for the status needs neither a data folder nor a choice of transport.
    if (line.action == Action::Serve) completeForServing(line.options, environment);
    return line;
}

}  // namespace vh::srv
