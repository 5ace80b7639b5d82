#include "app/server_visit.h"

#include "app/connection.h"
#include "app/shell.h"
#include "base/report.h"
#include "data/archives/gameplay_digest.h"
#include "data/archives/virtual_path.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/settings/settings_store.h"

#include <SDL_events.h>
#include <algorithm>
#include <array>

namespace vh::app {

namespace {

using Kind = Launch::Kind;

constexpr std::uint64_t stepEveryMs = 100;
constexpr std::size_t mostKnownServers = 64;

std::string addressOf(const Launch& launch) { return launch.address.empty() ? "127.0.0.1" : launch.address; }

std::string playerNameOf(const Launch& launch, const Settings& settings) {
    if (!launch.account.empty()) return launch.account;
    return settings.playerName.empty() ? "player" : settings.playerName;
}

// The name comes from a stranger, and goes into a file of lines.
bool fitToKeep(const std::string& name) {
    return !name.empty() && std::ranges::none_of(name, [](unsigned char c) { return c < ' ' || c == 0x7F; });
}

// The events stay in the queue: the loading screen drops them with all the others.
bool playerGivesUp() {
    std::array<SDL_Event, 64> waiting;
    SDL_PumpEvents();
    const int count = SDL_PeepEvents(waiting.data(), static_cast<int>(waiting.size()), SDL_PEEKEVENT,
                                     SDL_QUIT, SDL_KEYDOWN);
    return std::any_of(waiting.begin(), waiting.begin() + std::max(count, 0), [](const SDL_Event& event) {
        return event.type == SDL_QUIT ||
               (event.type == SDL_KEYDOWN && event.key.repeat == 0 && event.key.keysym.sym == SDLK_ESCAPE);
    });
}

}  // namespace

ServerVisit::ServerVisit(Shell& lent, const Launch& launch, const std::optional<CcdPlan>& plan)
    : shell(lent) {
    if (launch.remote() && !net::parseServerAddress(addressOf(launch)))
        throw std::runtime_error("INVALID SERVER ADDRESS OR PORT");
    if (launch.remote() || launch.onLan() || launch.kind == Kind::SinglePlay) {
        progress.emplace(shell.window.gpu, shell.data, shell.clock).useLobbyParts(true);
        progress->overlay = &shell.streaming;
        step(launch.kind == Kind::SinglePlay ? "Starting..." : "Connecting...");
    }
    if (launch.needsLocalServer()) startServer(launch, plan);
    prepareSession(launch);
    connect(launch);
    remember(launch);
}

ServerVisit::~ServerVisit() {
    if (!platform::quitRequested()) session.leaveRunningGame();
}

void ServerVisit::step(const std::string& text) {
    if (playerGivesUp()) {
        SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);
        throw VisitCancelled();
    }
    if (!progress || shell.clock.ms() - shownAtMs < stepEveryMs) return;
    progress->step(text + "  (Esc to cancel)");
    shownAtMs = shell.clock.ms();
}

void ServerVisit::done(LoadPart part) {
    if (progress) progress->setPartQuiet(part, 100);
}

void ServerVisit::startServer(const Launch& launch, const std::optional<CcdPlan>& plan) {
    const auto guests = launch.onLan() ? LocalServer::Guests::Lan : LocalServer::Guests::None;
    server.emplace(LocalServer::Wish{shell.program, shell.folder.path, guests}, shell.settings.value, plan);
    const char* const suffix = launch.onLan()                    ? " (LAN, unencrypted)"
                               : launch.kind == Kind::Mission    ? " (campaign)"
                               : launch.kind == Kind::SinglePlay ? " (lobby)"
                                                                 : "";
    logLine("%s: local server on port %d%s", launch.onLan() ? "local server" : "single-player",
            server->port(), suffix);
}

void ServerVisit::prepareSession(const Launch& launch) {
    const Settings& settings = shell.settings.value;
    const bool alone = !launch.remote() && !launch.onLan();
    const bool chosenMods = launch.kind != Kind::Benchmark && launch.kind != Kind::Mission;
    session.folders.dataFolder = u8path(shell.folder.path);
    session.mods.setGameModsAllowed(launch.kind != Kind::Benchmark);
    session.mods.rescanAlwaysGameMods();
    if (chosenMods) session.mods.setGameModPacks((alone ? settings.spRoom : settings.mpRoom).gamePacks);

    step("Checking game data");
    if (shell.identity.gameplayHash == 0) shell.identity.gameplayHash = hpi::gameplayHash(shell.data);
    session.line.dataHash = shell.identity.gameplayHash;
    done(LoadPart::GameData);

    if (!launch.withAccount() || launch.account.empty()) return;
    session.signIn.setLogin(launch.account, launch.password);
    session.signIn.setSessionToken(&shell.identity.token, launch.kind == Kind::Rejoin);
}

void ServerVisit::connect(const Launch& launch) {
    Connector connector(session, playerNameOf(launch, shell.settings.value), shell.clock,
                        [this](const std::string& text) { step(text); });
    if (server) {
        connector.connectLocal(*server);
    } else {
        net::ServerAddress address = *net::parseServerAddress(addressOf(launch));
        // Tokens come only over TLS, and nobody has been asked whether to go on without it.
        if (launch.kind == Kind::Rejoin) address.schemeImplied = false;
        connector.connectRemote(address);
    }
    done(LoadPart::Server);
    connector.awaitWelcome(server ? "Connecting to local server"
                                  : (launch.withAccount() ? "Signing in to " : "Connecting to ") +
                                        session.line.host);
    done(LoadPart::SignIn);

    const net::ServerLine& line = session.line;
    if (session.signIn.authState == net::AuthState::Registered)
        logLine("created account '%s' on %s", session.signIn.accountName.c_str(), line.host.c_str());
    logLine("connected to %s:%d as '%s'", line.host.c_str(), line.port, line.playerName.c_str());
}

void ServerVisit::remember(const Launch& launch) {
    if (!launch.onLan() && !launch.withAccount()) return;
    Settings& settings = shell.settings.value;
    const std::string& name = launch.onLan() ? launch.account : session.signIn.accountName;
    if (fitToKeep(name)) settings.accountName = name;
    if (launch.withAccount()) {
        std::erase(settings.knownServers, addressOf(launch));
        settings.knownServers.insert(settings.knownServers.begin(), addressOf(launch));
        settings.knownServers.resize(std::min(settings.knownServers.size(), mostKnownServers));
    }
    shell.settings.save();
}

}  // namespace vh::app
