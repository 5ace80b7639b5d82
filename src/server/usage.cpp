#include "server/command_line.h"

namespace vh::srv {

const char* usageText() {
    return R"usage(usage: vhserver --data <retail-install-dir> [--port N]
                 [--replaydir <dir>] [--accounts <file>]
                 [--no-auth] [--local] [--lan] [--closed-registration]
                 [--tls-cert fullchain.pem --tls-key private.pem]
                 [--acme-domain hostname --acme-agree-tos]
                 [--acme-email address] [--acme-state directory] [--acme-staging]
                 [--allow-plaintext] (trusted LAN/test networks only)
                 [--map-cache-dir <writable directory>]
                 [--sim-threads <auto|N>] [--sim-cpus <list|auto|none>] [--cpus <list>]
                 [--max-games N] [--max-running-games N] [--max-accounts N]
                 [--map-memory-mib N] [--map-storage-mib N] [--match-memory-mib N]
                 [--replay-memory-mib N] [--replay-storage-mib N]
       vhserver --status [--port N]
  --status queries the local running server and prints JSON, then exits.
  No data, account, or TLS arguments are needed; default port is 7677.
  Status uses loopback-only UDP on the game port's numeric value.
  --data is REQUIRED when hosting: it is what the referee sim and the
  server-hosted AI players read; every game runs both.
  --replaydir writes a .vhrep replay file per finished game.
  --map-cache-dir holds uploaded maps and game mods (default:
  ZEruzeze/vhserver in the per-user data folder, e.g. ~/.local/share).
  The --data folder is never written.
  --sim-threads is how many CPU threads the running games' simulations
  share: auto (the default: every CPU thread the server may use) or a
  number from 1 (a number above those CPU threads means all of them).
  Each running game gets that total divided by the number of running
  games, rounded down, but at least 2 threads (1 when the total is 1).
  It never changes a game's outcome.
  --sim-cpus pins those simulation threads to CPUs: none (the default)
  pins nothing; a list such as 1,3,5-7 is the CPU numbers to use, in
  order; auto is every CPU the server may use, performance cores first,
  then efficiency cores, then hyperthreads. Each running game takes the
  next CPUs of the list, one per thread; threads beyond the end of the
  list are not pinned.
  --cpus keeps every thread of the server on those CPUs (a list such as
  8-15,24-31); --sim-threads auto then counts only them.
  --seed N (0 included) pins every game's RNG seed, so a headless run is
  repeatable. Games are otherwise seeded randomly (which is what
  makes Random Start Locations differ game to game).
  --accounts is the account file (default vhserver-accounts.conf).
  Players sign in with a name and password; an unused name is
  registered on the spot. No password is stored or transmitted --
  see src/net/link/auth.h.
  --acme-domain obtains and renews a certificate for that name. The
  server needs the right to listen on TCP port 80 for it, and keeps its
  keys in --acme-state (default vhserver-acme). See docs/server.md.
  --no-auth serves anyone who connects, with no account at all. Only
  for a private or LAN server; pair it with --local.
  --local binds loopback only, so nothing off this machine connects.
  --lan is a player's LOCAL SERVER: --no-auth --allow-plaintext on every
  interface, announcing its open game on the LAN (UDP 7678) each second.
  --parent-pid N (Linux, macOS, BSD) stops the server when process N is
  gone: the client passes its own for the server it starts for a
  single-player game or a LOCAL SERVER, so a client that crashed or was
  killed leaves no server behind.
  --closed-registration allows existing accounts only.
  Limits default to 16 games / 4 running, 10000 accounts, 512 MiB
  shared map memory, 4096 MiB map storage, 256 MiB replay memory
  per game and 4096 MiB replay storage. Limits must be positive.
  --match-memory-mib is what all running games may take together
  (default: half of the machine's memory). One game takes three
  quarters of that at most where others may run beside it, and never
  more than 2048.
  Benchmark/stress and local campaign missions require --local --no-auth.
)usage";
}

}  // namespace vh::srv
