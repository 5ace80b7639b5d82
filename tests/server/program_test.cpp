#include "base/files.h"
#include "base/strings.h"
#include "platform/socket.h"
#include "server/command_line.h"
#include "server/status.h"
#include "tests/support/server/rig.h"
#include "tests/support/server/server_program.h"

#include <gtest/gtest.h>

namespace vh::srv {
namespace {

using namespace test;
using Variables = std::map<std::string, std::string>;

CommandLine read(std::string_view line, Variables variables = {{"HOME", "/home/ann"}}) {
    const std::vector<std::string_view> words = piecesOf(line, ' ');
    const std::vector<std::string> arguments(words.begin(), words.end());
    return readCommandLine(arguments, [&](const std::string& name) {
        return variables.contains(name) ? std::optional(variables[name]) : std::nullopt;
    });
}

std::pair<int, std::string> run(const std::filesystem::path& program,
                                const std::vector<std::string>& arguments) {
    platform::Process process(program, arguments, {.capture = platform::Capture::OutputAndErrors});
    const int code = process.wait(5min).value();
    return {code, process.readOutput()};
}

TEST(CommandLine, RefusesWhatIsMalformedOrUnsafe) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "public listeners"},
        {"--data d --tls-cert c --local", "public listeners"},
        {"--lan --tls-key k", "public listeners"},
        {"--lan --local", "--lan is an unencrypted"},
        {"--acme-staging", "ACME requires"},
        {"--acme-domain a --acme-agree-tos --port 80", "ACME requires"},
        {"--local", "--data <retail-install-dir> is required"},
        {"--status --port 65536", "--port must be"},
        {"--port 12ab --help", "--port must be"},
        {"--data --port 7000", "unknown option or missing value: 7000"},
        {"--seed", "unknown option or missing value: --seed"},
        {"--max-games 65", "--max-games: invalid server resource limit"},
        {"--max-accounts +1", "--max-accounts: invalid"},
        {"--map-memory-mib", "--map-memory-mib: invalid"},
        {"--sim-threads 0", "--sim-threads must be"},
        {"--sim-cpus x", "--sim-cpus must be"},
    };
    for (const auto& [line, text] : cases) {
        try {
            read(line);
            ADD_FAILURE() << line;
        } catch (const UsageError& error) {
            EXPECT_TRUE(std::string_view(error.what()).starts_with(text)) << line << ": " << error.what();
        }
    }
    EXPECT_THROW(read("--local --data d", {}), UsageError);
}

TEST(CommandLine, ReadsValuesAndVariables) {
    const Options o =
        read(
            "--lan --data d --port 080 --seed 0x10 --map-memory-mib 65536 --sim-threads "
            "99999999999999999999999",
            {{"HOME", "/h"}, {"XDG_DATA_HOME", ""}, {"VH_TIMEOUT_MS", "abc"}, {"VH_STALL_MS", "250"}})
            .options;
    EXPECT_EQ(o.port, 80);
    EXPECT_EQ(o.seed, 16U);
    EXPECT_EQ(o.limits.mapMemory, U64{1} << 36);
    EXPECT_EQ(o.sim.total, read("--local --data d").options.sim.total);
    EXPECT_EQ(o.mapCacheDir, "/h/.local/share/ZEruzeze/vhserver");
    EXPECT_EQ(o.timeouts.silence, 500ms);
    EXPECT_EQ(o.timeouts.stall, 250ms);
    EXPECT_TRUE(o.isAmongFriends());
    EXPECT_EQ(read("--help --nonsense").action, CommandLine::Action::Help);
}

TEST(Program, ServesTlsAndItsStatusUntilASignal) {
    const TempFolder folder;
    makeCertificate(folder.path);
    const std::string port = std::to_string(platform::portForProgram());
    ServerProgram server(folder.path, static_cast<U16>(std::stoi(port)), {"--local"});

    const auto shakeHands = [&](const std::string& more) {
        return run(
            "sh",
            {"-c",
             "openssl s_client -brief -verify_return_error -verify_hostname localhost -connect 127.0.0.1:" +
                 port + " " + more + " </dev/null"});
    };
    const auto [code, said] = shakeHands("");
    EXPECT_EQ(code, 0) << said;
    EXPECT_NE(said.find("Verification: OK"), std::string::npos) << said;
    EXPECT_EQ(shakeHands("-tls1_2").first, 0);
    EXPECT_NE(shakeHands("-tls1_1 -cipher DEFAULT@SECLEVEL=0").first, 0);

    const std::vector<std::string> status = {"--status", "--port", port};
    EXPECT_EQ(run(ServerProgram::path(), status), std::pair(0, StatusCounts().json()));
    EXPECT_THROW(ServerProgram(folder.path, platform::portForProgram(), {"--local"}),
                 std::runtime_error);  // on the same accounts
    EXPECT_EQ(server.process.stop(5min), 0);
    EXPECT_TRUE(server.logged("vhserver: stopped by signal"));
    EXPECT_TRUE(
        run(ServerProgram::path(), status).second.starts_with("vhserver: status query to 127.0.0.1:" + port));
}

TEST(Program, RefusesAFolderWithoutAGame) {
    const TempFolder folder;
    const auto [code, said] =
        run(ServerProgram::path(), {"--local", "--data", utf8(folder.path), "--map-cache-dir", "x"});
    EXPECT_EQ(code, 1);
    EXPECT_NE(said.find("it holds no unit types"), std::string::npos) << said;
}

TEST(Status, CountsRoomsAndAnswersOnlySoOften) {
    Rig rig;
    rig.game(2);
    rig.host();
    rig.connect();
    EXPECT_EQ(countStatus(rig.house->rooms, rig.house->peers), (StatusCounts{1, 1, 3}));

    StatusListener& listener = rig.house->status;
    listener.open(0);
    EXPECT_THROW(StatusListener().open(listener.port()), std::runtime_error);
    std::string error;
    const platform::Socket asker =
        platform::datagramLink(platform::SocketAddress::loopback(listener.port()), error);
    asker.send(viewOf("vhserver-status-v1\n+"));
    for (int i = 0; i < 40; ++i) asker.send(viewOf("vhserver-status-v1\n"));
    for (int i = 0; i < 10; ++i) listener.respond({}, rig.now);
    int answers = 0;
    for (Bytes answer(64); asker.receive(answer).bytes == 31;) ++answers;
    EXPECT_EQ(answers, 31);
}

}  // namespace
}  // namespace vh::srv
