#include "platform/desktop.h"
#include "ui/options/pages.h"

#include <algorithm>
#include <memory>

namespace vh::options {
namespace {

using platform::Ccd;
using std::to_string;

constexpr int mostThreads = 64;
constexpr int automaticCcd = -1;
constexpr const char* fromNextGame =
    "IT NEVER CHANGES A GAME'S OUTCOME. APPLIES FROM THE NEXT GAME YOU OPEN.";
constexpr const char* cannotPin = "OFF: MACOS DOES NOT LET A GAME PIN THREADS.";

std::string counted(int count, const char* thing) {
    return to_string(count) + " " + thing + (count == 1 ? "" : "S");
}

std::string cacheSize(unsigned kibibytes) {
    return kibibytes >= 1024 && kibibytes % 1024 == 0 ? to_string(kibibytes / 1024) + " MB"
                                                      : to_string(kibibytes) + " KB";
}

std::string cachesOf(const Ccd& group) {
    std::string text;
    if (group.l1Data || group.l1Instruction)
        text = "L1 " + cacheSize(group.l1Data) + " DATA + " + cacheSize(group.l1Instruction) + " INSTRUCTION";
    if (group.l2) text += (text.empty() ? "L2 " : ", L2 ") + cacheSize(group.l2);
    if (!text.empty()) text += " PER CORE";
    if (group.l3) text += (text.empty() ? "L3 " : "; L3 ") + cacheSize(group.l3) + " SHARED BY ITS CORES";
    return text;
}

std::string coresOf(const Ccd& group) {
    if (group.efficiencyCores == 0) return counted(group.performanceCores, "CORE");
    return to_string(group.performanceCores) + " PERFORMANCE + " + to_string(group.efficiencyCores) +
           " EFFICIENCY CORES";
}

// This computer's processor, and what the settings mean on it in words.
struct Machine {
    const Settings& settings;
    int fast, efficient, hyper;
    bool canPin;
    std::vector<Ccd> groups;

    int total() const { return fast + efficient + hyper; }
    int sliderEnd() const { return 2 * std::clamp(total(), 1, mostThreads); }
    int autoThreads() const { return std::clamp(fast, 1, sliderEnd()); }
    bool multiCcd() const { return groups.size() >= 2 && canPin; }
    bool pinsToCcds() const { return multiCcd() && settings.ccdPin; }
    bool isGroup(int index) const { return index >= 0 && index < std::ssize(groups); }
    int gameGroup() const {
        return isGroup(settings.ccdGame) ? settings.ccdGame : std::max(0, platform::largestL3(groups));
    }
    int serverGroup() const { return isGroup(settings.ccdServer) ? settings.ccdServer : gameGroup() == 0; }
    int bandOf(int threads) const {
        return (threads > fast) + (threads > fast + efficient) + (threads > total());
    }

    Lines threadsHelp() const {
        const std::string core = efficient ? "PERFORMANCE CORE" : "CORE";
        return {"HOW MANY CPU THREADS THE GAME'S SIMULATIONS MAY USE. AUTO IS ONE FOR EACH " + core + ".",
                "A GAME WITH ITS OWN LOCAL SERVER GIVES HALF TO EACH. A GAME ON SOMEONE ELSE'S SERVER USES "
                "THEM ALL.",
                "BLUE REACHES THE " + core + "S" + (efficient ? ", GREEN THE EFFICIENCY CORES" : "") +
                    (hyper ? ", YELLOW THE HYPERTHREADS" : "") +
                    ". RED IS MORE THREADS THAN THIS COMPUTER HAS.",
                fromNextGame};
    }

    Lines threadsInfo() const {
        if (pinsToCcds())
            return {"PIN TO CCDS IS ON: EACH SIMULATION GETS A THREAD FOR EACH CORE OF ITS CCD."};
        const int threads =
            settings.simThreads > 0 ? std::min(settings.simThreads, sliderEnd()) : autoThreads();
        const std::string cores =
            efficient ? counted(fast, "PERFORMANCE CORE") + " AND " + counted(efficient, "EFFICIENCY CORE")
                      : counted(fast, "CORE");
        return {
            "THIS COMPUTER HAS " + cores + (hyper ? " WITH HYPERTHREADING: " : ", NO HYPERTHREADING: ") +
                counted(total(), "THREAD") + ".",
            "SINGLE PLAYER, A LOCAL SERVER YOU HOST AND THE BENCHMARK: HALF OF THE THREADS SET HERE GO TO "
            "THE GAME (" +
                to_string((threads + 1) / 2) + "), HALF TO ITS LOCAL SERVER (" +
                to_string(std::max(1, threads / 2)) + ").",
            "A GAME ON SOMEONE ELSE'S SERVER: THE GAME USES ALL OF THEM (" +
                to_string(std::min(threads, mostThreads)) + ")."};
    }

    std::string pinInfo() const {
        if (pinsToCcds()) return "PIN TO CCDS IS ON: THE GAME AND ITS LOCAL SERVER EACH STAY ON THEIR CCD.";
        if (!canPin) return "MACOS DOES NOT LET A GAME PIN THREADS, SO THE SYSTEM PLACES THEM.";
        if (!settings.simPin) return "THREADS ARE NOT PINNED: THE SYSTEM PLACES THEM.";
        return std::string("EACH THREAD IS PINNED TO ITS OWN CORE: ") +
               (efficient ? "PERFORMANCE CORES FIRST, THEN EFFICIENCY CORES" : "CORES FIRST") +
               ", THEN HYPERTHREADS. THREADS BEYOND THE COMPUTER'S " + to_string(total()) +
               " ARE NOT PINNED.";
    }

    Lines ccdHelp() const {
        if (!canPin) return {cannotPin};
        if (!multiCcd()) return {"OFF: ALL OF THIS CPU'S CORES SHARE ONE L3 CACHE (ONE CCD)."};
        return {
            "KEEPS EVERY THREAD OF THE GAME ON ONE CCD AND EVERY THREAD OF ITS LOCAL SERVER ON ONE (THE SAME "
            "ONE IF YOU LIKE).",
            "WHILE ON, IT REPLACES SIMULATION THREADS AND PIN SIMULATION THREADS: EACH SIMULATION GETS A "
            "THREAD FOR EACH CORE OF ITS CCD, HALF EACH WHEN THEY SHARE ONE.",
            fromNextGame};
    }

    const char* whyNoCcds() const {
        if (!canPin) return "MACOS DOES NOT LET A GAME PIN THREADS.";
        return groups.empty() ? "THIS CPU'S CCDS COULD NOT BE READ."
                              : "THIS CPU HAS ONE CCD: ALL ITS CORES SHARE ONE L3 CACHE.";
    }

    Lines groupInfo(int index) const {
        const Ccd& group = groups[index];
        Lines lines{"CCD " + to_string(index + 1) + " OF " + to_string(groups.size()) + ": CPUS " +
                    platform::cpuRangesText(group.cpus) + ". " + coresOf(group) + ", " +
                    to_string(group.threads) + " THREADS" +
                    (group.megahertz ? ", UP TO " + to_string(group.megahertz) + " MHZ." : ".")};
        if (const std::string caches = cachesOf(group); !caches.empty())
            lines.push_back("CACHE: " + caches + ".");
        if (index == platform::largestL3(groups))
            lines.push_back("THE LARGEST L3 OF THIS CPU (3D V-CACHE): USUALLY THE BEST CCD FOR THE GAME.");
        if (gameGroup() == serverGroup())
            lines.push_back("THE GAME AND ITS LOCAL SERVER SHARE THIS CCD: HALF ITS CORES' THREADS EACH.");
        return lines;
    }
};
using SharedMachine = std::shared_ptr<const Machine>;

void addThreadRows(Rows& rows, Settings& s, const SharedMachine& machine) {
    Control& threads =
        rows.slider("SIMULATION THREADS", s.simThreads, 0, machine->sliderEnd(), [machine](float n) {
            return rounded(n) == 0 ? "AUTO (" + to_string(machine->autoThreads()) + ")" : plainNumber(n);
        });
    threads.band = [machine](float n) { return machine->bandOf(rounded(n)); };
    threads.enabled = [machine] { return !machine->pinsToCcds(); };
    threads.withHelp(machine->threadsHelp());
    rows.info([machine] { return machine->threadsInfo(); });

    Control& pin = rows.toggle("PIN SIMULATION THREADS", s.simPin);
    pin.get = [&s, machine] { return s.simPin && machine->canPin; };
    pin.enabled = [machine] { return machine->canPin && !machine->pinsToCcds(); };
    pin.withHelp(
        machine->canPin
            ? Lines{"KEEPS EACH SIMULATION THREAD ON A CPU CORE OF ITS OWN. OFF LETS THE SYSTEM MOVE THEM.",
                    fromNextGame}
            : Lines{cannotPin});
    rows.info([machine] { return Lines{machine->pinInfo()}; });
}

void addGroupRows(Rows& rows, const SharedMachine& machine, const char* label, int& field,
                  int (Machine::*groupInUse)() const, const char* help) {
    const auto inUse = [machine, groupInUse] { return std::invoke(groupInUse, *machine); };
    Control& row = rows.slider(label, field, automaticCcd, machine->groups.size() - 1, [inUse](float index) {
        return rounded(index) == automaticCcd ? "AUTO (CCD " + to_string(inUse() + 1) + ")"
                                              : "CCD " + plainNumber(index + 1);
    });
    row.get = [&field, machine] { return machine->isGroup(field) ? field : automaticCcd; };
    row.onlyWhile(machine->settings.ccdPin).withHelp({help});
    rows.info([machine, inUse] { return machine->groupInfo(inUse()); });
}

}  // namespace

void addPlayerRows(Rows& rows, Settings& s, const DataFolderRow& folder) {
    rows.heading("PLAYER (NEW GAMES)");
    rows.add(Control::Kind::PlayerName, "PLAYER NAME");
    rows.heading("GAME DATA");
    Control& row = rows.add(Control::Kind::DataFolder, "DATA FOLDER");
    row.enabled = [&folder] { return folder.lockReason.empty(); };
    row.help = [&s, &folder] {
        Lines lines{"IN USE: " + folder.current};
        if (!s.dataDir.empty() && !platform::sameFolder(s.dataDir, folder.current))
            lines.push_back("> AFTER A RESTART: " + s.dataDir);
        lines.push_back(
            !folder.lockReason.empty()
                ? folder.lockReason
                : "THE VARNHOLT INSTALL THE GAME READS. PLOTWRIGHT USES THE SAME ONE. CLICK TO CHOOSE "
                  "ANOTHER. THE GAME RESTARTS TO LOAD IT.");
        return lines;
    };
}

void addPerformanceRows(Rows& rows, Settings& s, const platform::Cpus& cpus, std::vector<Ccd> groups) {
    const auto machine =
        std::make_shared<const Machine>(Machine{s, int(cpus.performanceCores), int(cpus.efficiencyCores),
                                                int(cpus.secondThreads), cpus.pinnable, std::move(groups)});
    rows.heading("PERFORMANCE");
    addThreadRows(rows, s, machine);
    Control& pin = rows.toggle("PIN TO CCDS", s.ccdPin).withHelp(machine->ccdHelp());
    pin.get = [machine] { return machine->pinsToCcds(); };
    pin.enabled = [machine] { return machine->multiCcd(); };
    if (!machine->multiCcd()) {
        rows.info([machine] { return Lines{machine->whyNoCcds()}; });
        return;
    }
    addGroupRows(
        rows, machine, "GAME CCD", s.ccdGame, &Machine::gameGroup,
        "THE CCD EVERY THREAD OF THE GAME RUNS ON. AUTO IS THE ONE WITH THE LARGEST L3, ELSE THE FIRST.");
    addGroupRows(
        rows, machine, "LOCAL SERVER CCD", s.ccdServer, &Machine::serverGroup,
        "THE CCD EVERY THREAD OF THE LOCAL SERVER RUNS ON (SINGLE PLAYER, A LOCAL SERVER YOU HOST, THE "
        "BENCHMARK). AUTO IS THE FIRST ONE THE GAME IS NOT ON. IT MAY BE THE GAME'S OWN.");
}

}  // namespace vh::options
