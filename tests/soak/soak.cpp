#include "tests/soak/soak.h"

#include "base/files.h"
#include "platform/socket.h"
#include "server/accounts/accounts_file.h"
#include "tests/soak/table.h"
#include "tests/support/data_set.h"
#include "tests/support/server/server_program.h"
#include "tests/support/temp_folder.h"

#include <sys/resource.h>
#include <thread>

namespace vh::soak {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int tableCount = 4;

double secondsSince(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// Registering this many accounts from one address would lock it out.
std::string accountsForAll() {
    const Bytes salt(16, 1);
    const auth::Credential credential =
        auth::makeCredential(auth::deriveKeys(password, salt, 1000), salt, 1000);
    srv::AccountMap accounts;
    const auto add = [&](const std::string& name) { accounts[name] = {name, credential}; };
    for (int i = 0; i < 4 * tableCount; ++i) add(accountOf(i / 4, i % 4));
    for (int i = 0; i < vandalCount; ++i) add("vandal" + std::to_string(i));
    return srv::accountsText(accounts);
}

// To a process whose files may not grow, the disk is full.
void limitFiles(const platform::Process& process, rlim_t bytes) {
    const rlimit limit = {bytes, RLIM_INFINITY};
    prlimit(static_cast<pid_t>(process.id()), RLIMIT_FSIZE, &limit, nullptr);
}

struct Footprint {
    std::ptrdiff_t descriptors = 0, threads = 0;

    explicit Footprint(const platform::Process& process) {
        const fs::path folder = "/proc/" + std::to_string(process.id());
        descriptors = std::distance(fs::directory_iterator(folder / "fd"), {});
        threads = std::distance(fs::directory_iterator(folder / "task"), {});
    }
};

class Soak {
  public:
    Report report;

    explicit Soak(std::uint32_t seed) : random(seed) {
        test::makeCertificate(folder.path);
        folder.write("accounts.conf", accountsForAll());
        startServer();
    }

    void breakLines();
    void fillDiskAndFlood();
    void checkIdle();
    void stopServer();
    void killServer();
    std::string logTail() {
        return server->log().substr(server->log().size() - std::min<std::size_t>(server->log().size(), 4000));
    }

  private:
    test::TempFolder folder;
    std::mt19937 random;
    FixtureDeck deck;
    std::uint16_t port = platform::portForProgram();
    std::optional<test::ServerProgram> server;
    std::optional<Footprint> fresh;
    std::optional<double> mibAfterFirstGames;
    std::size_t roundBegins = 0;  // in the server's log
    std::list<Table> tables;
    std::optional<Child> vandal;

    Table& table(int index) { return *std::next(tables.begin(), index); }
    bool logged(const std::string& text) {
        return server->log().find(text, roundBegins) != std::string::npos;
    }
    bool loggedOf(const Table& one, const std::string& text) {
        return logged("game " + std::to_string(one.game()) + text);
    }

    void startServer();
    double mibInUse();
    void await(const std::string& what, const std::function<bool()>& done);
    void pass(Clock::duration time);
    void beginRound();
    void dismiss(Table& one);
    void endRound();
    void awaitPlay(const std::string& what, Child& child);
};

void Soak::startServer() {
    server.reset();
    server.emplace(folder.path, port,
                   std::vector<std::string>{"--local", "--max-running-games", "5", "--sim-threads", "1"});
    fresh.emplace(server->process);
}

// Keeps all lines and pipes moving meanwhile.
void Soak::await(const std::string& what, const std::function<bool()>& done) {
    for (const auto start = Clock::now(); !done(); std::this_thread::sleep_for(5ms)) {
        server->log();
        if (vandal) vandal->pump();
        for (Table& one : tables)
            for (Child& child : one.children) child.pump();
        if (Clock::now() - start < 3min) continue;
        std::string said = vandal ? vandal->said : "";
        for (Table& one : tables)
            for (Child& child : one.children) said += child.said.substr(0, 300);
        throw std::runtime_error("waited in vain until " + what + "\n" + said);
    }
}

void Soak::pass(Clock::duration time) {
    await("time passes", [end = Clock::now() + time] { return Clock::now() >= end; });
}

void Soak::beginRound() {
    roundBegins = server->log().size();
    for (int number = 0; number < tableCount; ++number) {
        Fixture fixture = deck.deal(random);
        tables.emplace_back(folder.path / "clients", number, port, std::move(fixture), random());
    }
    for (Table& one : tables)
        for (Child& child : one.children)
            await("all are playing", [&] {
                if (child.process.exitCode())
                    throw std::runtime_error("a client has ended: " + child.said +
                                             child.process.readOutput());
                return child.tick > 30;
            });
}

void Soak::dismiss(Table& one) {
    // The line has to move while a child says goodbye, so nothing waits for it here.
    for (Child& child : one.children) child.askToEnd();
    for (Child& child : one.children)
        await("a client has ended", [&] { return child.process.exitCode().has_value(); });
    if (!server->process.exitCode()) await("a game has ended", [&] { return loggedOf(one, " ended"); });
}

void Soak::endRound() {
    for (Table& one : tables) dismiss(one);
    for (Table& one : tables) {
        if (one.hasServerReplay)
            await("a replay is written", [&] { return loggedOf(one, ": wrote replay"); });
        one.checkReplays(folder.path / "replays", report);
        for (Child& child : one.children) {
            report.check("always: no client is desynchronised", !child.hasSaid("desynced"));
            report.check("always: no client loses a command", !child.hasSaid("input dropped"));
            report.check("always: no client crashes", child.wasKilled || child.process.exitCode() == 0,
                         child.said);
        }
    }
    report.check("always: the referee is not suspected", !logged("REFEREE SUSPECT") && !logged("DESYNCED"));
    tables.clear();
    fs::remove_all(folder.path / "clients");
    for (const fs::path& file : fs::directory_iterator(folder.path / "replays"))
        if (file.extension() == ".vhrep") fs::remove(file);
}

void Soak::awaitPlay(const std::string& what, Child& child) {
    const auto start = Clock::now();
    await("a player plays again", [&, tick = child.tick] {
        child.wasSentAway = child.hasSaid("invalid or expired resume token");
        return child.tick > tick + 10 || child.wasSentAway;
    });
    report.measure("seconds to play again after " + what + " (target 3)", secondsSince(start));
}

void Soak::breakLines() {
    beginRound();
    Child& victim = table(0).child(static_cast<int>(random() % 3));
    victim.process.kill();
    victim.wasKilled = true;
    const auto killedAt = Clock::now();

    for (int index = 1; index < tableCount; ++index) {
        Child& cut = table(index).child(static_cast<int>(random() % 3));
        cut.relay.cutAfter = 1 + random() % 1000;
        await("a line is cut", [&] { return !cut.relay.cutAfter; });
        awaitPlay("a cut", cut);
    }
    for (int index = 1; index < 3; ++index) {
        Child& stalled = table(index).child(static_cast<int>(random() % 3));
        stalled.relay.stalled = true;
        pass(2s + 1ms * (random() % 8000));
        stalled.relay.stalled = false;
        awaitPlay("a stall", stalled);
    }
    // On a slow machine the others may have beaten the victim before it died. Nobody waits for such a player.
    const auto hadLost = [&] { return logged("left game " + std::to_string(table(0).game()) + " ("); };
    await("an AI takes over", [&] { return loggedOf(table(0), ": player ") || hadLost(); });
    if (!hadLost())
        report.measure("seconds from a client's death to its AI (the wait is 30)", secondsSince(killedAt));
    awaitPlay("a take-over", table(0).child(3));
    for (int index = 1; index < tableCount; ++index)
        report.check("line cut or stalled: no seat is lost", !loggedOf(table(index), ": player "));
    endRound();
}

void Soak::fillDiskAndFlood() {
    beginRound();
    const auto limitAll = [&](rlim_t bytes) {
        limitFiles(server->process, bytes);
        for (Child& child : table(1).children) limitFiles(child.process, bytes);
    };
    const auto fullUntil = Clock::now() + 20s;
    limitAll(300);
    vandal.emplace(ChildPlan{"vandal", "vandal", folder.path, port, "broadlevels", 0}, port);
    table(0).hasServerReplay = false;
    dismiss(table(0));

    // A client reports four times a second, so that is the gap of a game that never stutters.
    std::uint32_t tick = 0;
    auto movedAt = Clock::now();
    await("the flood is over", [&] {
        report.measure("seconds between a bystander's reports during the flood (0.25 at best)",
                       secondsSince(movedAt));
        if (table(2).child(0).tick != tick) movedAt = Clock::now();
        tick = table(2).child(0).tick;
        return vandal->process.exitCode() && Clock::now() >= fullUntil;
    });
    vandal->pump();
    report.check("flood: it ran and was cut down",
                 vandal->hasSaid("flooded") && logged("budget/queue exceeded"), vandal->said);
    vandal.reset();
    report.check("disk full: the server says what it could not save",
                 loggedOf(table(0), ": replay not saved"));
    limitAll(RLIM_INFINITY);
    awaitPlay("a full disk", table(1).child(0));
    endRound();
}

// The server says so whenever it has freed a game. Its resident pages would not do: they swing by megabytes.
double Soak::mibInUse() {
    constexpr std::string_view words = ": memory freed; the server uses ";
    const auto count = [&](std::string_view text) {
        const std::string& log = server->log();
        int found = 0;
        for (std::size_t at = 0; (at = log.find(text, at)) != std::string::npos; ++at) ++found;
        return found;
    };
    await("the last game is freed", [&] { return count(words) == count(" ended ("); });
    const std::string& log = server->log();
    return std::stod(log.substr(log.rfind(words) + words.size()));
}

void Soak::checkIdle() {
    await("the server holds no more than at its start", [&] {
        const Footprint now(server->process);
        return now.descriptors == fresh->descriptors && now.threads == fresh->threads;
    });
    report.check("all have left: descriptors and threads are as at the start", true);
    const auto isTemporary = [](const fs::path& file) { return file.extension() == ".tmp"; };
    report.check("disk full: no temporary file stays",
                 std::ranges::none_of(fs::recursive_directory_iterator(folder.path), isTemporary));

    const double used = mibInUse();
    if (!mibAfterFirstGames) mibAfterFirstGames = used;
    report.measure("MiB that the idle server uses", used);
    // Single readings differ by 2 MiB. A game that stays takes 5.
    report.check("all have left: the server uses at most 4 MiB more than after the first games",
                 used <= *mibAfterFirstGames + 4,
                 std::to_string(used) + " MiB after " + std::to_string(*mibAfterFirstGames));
}

void Soak::stopServer() {
    beginRound();
    const auto start = Clock::now();
    report.check("server stopped: exit code 0", server->process.stop(3min) == 0);
    report.measure("seconds to stop (target 2)", secondsSince(start));
    endRound();
    startServer();
}

// The round that follows shows that every account can still sign in.
void Soak::killServer() {
    beginRound();
    server->process.kill();
    for (Table& one : tables) one.hasServerReplay = false;
    endRound();
    const auto start = Clock::now();
    startServer();
    report.measure("seconds to listen again after a kill (target 2)", secondsSince(start));
    report.check("server killed: no account is lost",
                 server->logged("-- " + std::to_string(4 * tableCount + vandalCount) + " in "));
}

}  // namespace

bool runSoak(std::chrono::minutes length, std::uint32_t seed) {
    setenv("VH_TEST_INSTALLATION", utf8(test::demoInstallation()).c_str(), 1);
    const auto start = Clock::now();
    Soak soak(seed);
    try {
        do {
            soak.breakLines();
            soak.fillDiskAndFlood();
            soak.checkIdle();
            std::printf("%.0f s: %s so far\n", secondsSince(start),
                        soak.report.passed() ? "all held" : "FAILURES");
        } while (Clock::now() + 1min < start + length);
        soak.killServer();
        soak.stopServer();
    } catch (const std::exception& fault) {
        soak.report.check("the run comes to its end", false, fault.what() + ("\n" + soak.logTail()));
    }
    soak.report.print();
    return soak.report.passed();
}

}  // namespace vh::soak
