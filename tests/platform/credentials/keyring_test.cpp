/*
 * Tests the credential store against a real keyring daemon on a private session bus. The test
 * starts the bus, then the daemon, and follows one key through storing, replacing, loading and
 * erasing. It ends by locking the keyring. The environment must be set before the store first
 * touches the bus, because the connection stays for the life of the process.
 */
#include "base/files.h"
#include "platform/credentials/store.h"
#include "platform/process.h"
#include "tests/support/stream/footage.h"
#include "tests/support/temp_folder.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace vh::credstore {
namespace {

namespace fs = std::filesystem;
using Words = std::vector<std::string>;
using enum Store::Loaded;

// A session bus of the test's own, which starts no service by itself.
platform::Process startBus(const test::TempFolder& home) {
    const std::string address = "unix:path=" + utf8(home.path / "bus");
    // Child processes inherit these, so the keyring's files land in the temporary folder, where
    // the test can search them.
    for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) setenv(name, home.path.c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
    // Without a display, no child can open an X11 window to ask for a password.
    unsetenv("DISPLAY");
    const fs::path rules = home.write(
        "bus.conf",
        "<busconfig><type>session</type><listen>" + address +
            "</listen><policy context='default'>"
            "<allow send_destination='*'/><allow receive_sender='*'/><allow own='*'/></policy></busconfig>");
    platform::Process bus("dbus-daemon", {"--nofork", "--config-file=" + utf8(rules)});
    // The process starts at once but listens a little later; its socket appearing in the folder is
    // the sign to go on.
    EXPECT_TRUE(test::eventually([&] { return fs::exists(home.path / "bus"); }));
    return bus;
}

// One test, since a process keeps its connection to the bus for good.
TEST(Keyring, KeepsAKeyOutOfPlainFilesAndOwnsUpWhenItIsLocked) {
    // Locals end in reverse order, so the daemon and the bus go before the folder they work in.
    const test::TempFolder home;
    const platform::Process bus = startBus(home);
    const auto store = system({"Test service", "test account"});
    EXPECT_EQ(store->probe(), "NO SYSTEM PASSWORD STORE");

    // The shell passes the password file, its $0, to the daemon as standard input. With exec the
    // daemon takes the shell's place, so this Process is the daemon itself.
    const platform::Process keyring(
        "sh",
        Words{"-c", "exec gnome-keyring-daemon --foreground --unlock --components=secrets <\"$0\"",
              utf8(home.write("password", "sesame"))},
        {.capture = platform::Capture::OutputAndErrors});
    ASSERT_TRUE(test::eventually([&] { return store->probe().empty(); }));

    // The key starts with a text so that a load that finds nothing can be seen to leave it alone.
    Secret key("typed");
    // The literal is split because a hex escape takes in each hex digit that follows, and the c of
    // "cond" is one.
    const Secret first("first-key"), second(
                                         "s\xC3\xA9"
                                         "cond-key");
    EXPECT_EQ(store->load(key), Nothing);
    EXPECT_EQ(key.view(), "typed");
    EXPECT_TRUE(store->erase());
    EXPECT_TRUE(store->store(first) && store->store(second));
    EXPECT_EQ(store->load(key), Found);
    EXPECT_EQ(key.view(), second.view());
    // Another program finds the key by the same two attributes, and gets the later of the two.
    EXPECT_EQ(test::outputOf("secret-tool", {"lookup", "service", "Test service", "account", "test account"}),
              second.view());
    // The search uses the plain ASCII end of the key. Sockets and folders are passed over.
    for (const auto& entry : fs::recursive_directory_iterator(home.path))
        EXPECT_FALSE(entry.is_regular_file() && test::fileHolds(entry, "cond-key")) << entry;
    EXPECT_TRUE(store->erase());
    EXPECT_EQ(store->load(key), Nothing);

    // A key must be there when the keyring is locked; otherwise Nothing would be a fair answer and
    // could not be told from Failed.
    ASSERT_TRUE(store->store(first));
    test::outputOf("dbus-send", {"--session", "--print-reply", "--dest=org.freedesktop.secrets",
                                 "/org/freedesktop/secrets", "org.freedesktop.Secret.Service.Lock",
                                 "array:objpath:/org/freedesktop/secrets/collection/login"});
    EXPECT_EQ(store->load(key), Failed);
    EXPECT_FALSE(store->erase());
}

}  // namespace
}  // namespace vh::credstore
