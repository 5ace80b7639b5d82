#include "net/link/auth.h"
#include "platform/quit.h"
#include "tests/soak/children.h"
#include "tests/support/server/rig.h"

#include <cstdio>
#include <thread>

namespace vh::soak {

namespace {

using namespace std::chrono_literals;
using namespace test;
using net::Msg;

struct Gang {
    std::list<Bot> bots;

    void listen() {
        for (Bot& bot : bots) bot.listen();
        std::this_thread::sleep_for(2ms);
    }

    void await(const std::function<bool()>& done) {
        for (; !done(); listen())
            if (platform::quitRequested()) throw std::runtime_error("stopped before its time");
    }

    Bot& signIn(const std::string& name, U16 port) {
        Bot& bot = bots.emplace_back();
        if (!bot.conn.connect("tls://127.0.0.1", port, 60000)) throw std::runtime_error(bot.conn.error);
        const Bytes nonce = crypto::randomVec(net::loginBlock);
        bot.say(Msg::Hello, net::protocolNumber, "", demoData()->hash, name);
        bot.say(Msg::AuthBegin, name, nonce);
        await([&] { return bot.count(Msg::AuthChallenge) > 0; });
        const Bytes challenge = *bot.last(Msg::AuthChallenge);
        net::Reader reader(challenge);
        reader.u8();
        const Bytes salt = reader.bytes();
        const U32 rounds = reader.u32();
        const Bytes message = auth::authMessage(name, nonce, reader.bytes(), salt, rounds);
        bot.say(Msg::AuthProof, auth::clientProof(auth::deriveKeys(password, salt, rounds), message));
        await([&] { return bot.id != 0; });
        return bot;
    }

    // Guesses until the server makes it wait, and then comes in with the password.
    void enter(Bot& bot, U32 game) {
        const auto isIn = [&](const char* word) {
            const std::size_t answers = bot.count(Msg::JoinResult);
            bot.say(Msg::JoinGame, game, word);
            await([&] { return bot.count(Msg::JoinResult) > answers; });
            std::this_thread::sleep_for(100ms);
            return bot.joinRefusal().empty();
        };
        for (int i = 0; i < 5; ++i)
            if (isIn("guess")) throw std::runtime_error("a guess has opened the room");
        while (!isIn(password)) listen();
    }

    void startGame(const ChildPlan& plan) {
        const net::maps::PackagePtr package = demoPackage(plan.map);
        Bot& host = signIn(plan.account + "0", plan.port);
        host.say(Msg::CreateGame, "", password, plan.map, "", net::GameOptions(), U8{10}, false, true);
        await([&] { return host.room.gameId != 0; });
        host.offer(Msg::MapOffer, plan.map, package);
        for (int seat = 0; seat < vandalCount; ++seat) {
            Bot& bot = seat == 0 ? host : signIn(plan.account + std::to_string(seat), plan.port);
            if (seat > 0) enter(bot, host.room.gameId);
            await([&] { return bot.room.gameId != 0; });
            bot.setSeat(seat, net::SeatKind::Human);
            await([&] { return host.room.slots[seat].ready != 0; });
        }
        await([&] { return host.room.mapReady; });
        host.say(Msg::StartGame);
        await([&] { return host.count(Msg::GameStarting) > 0; });
    }

    // Together they ask for more work than the whole server grants, and repeat what the room would be told.
    void flood() {
        constexpr U32 count = 7000;
        net::Writer commands;
        commands.u32(count);
        for (U32 i = 0; i < count; ++i) commands.cmd({});
        for (const auto end = std::chrono::steady_clock::now() + 4s; std::chrono::steady_clock::now() < end;
             listen()) {
            for (Bot& bot : bots) {
                if (bot.conn.unsent() > 0) continue;
                bot.say(Msg::LoadProgress, U8{50});
                bot.say(Msg::Loaded);
                bot.sendRaw(Msg::Commands, commands.payload);
            }
        }
    }
};

}  // namespace

void runVandal(const ChildPlan& plan) {
    Gang gang;
    gang.startGame(plan);
    gang.flood();
    std::puts("flooded");
}

}  // namespace vh::soak
