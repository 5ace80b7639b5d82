/*
 * Passes real traffic through loopback sockets and checks how transfers report data, an empty
 * queue, the end of a stream and a datagram that is too large. Sockets are waited for before they
 * are read, with a minute as the upper bound. The last case does the same for a set of handles,
 * some of which must not wake it.
 */
#include "platform/socket.h"

#include "platform/poll_set.h"

#include <gtest/gtest.h>

namespace vh::platform {
namespace {

using namespace std::chrono_literals;

Deadline soon() { return std::chrono::steady_clock::now() + 60s; }

TEST(Socket, AStreamCarriesBytesAndTellsItsEnd) {
    std::string error;
    const Socket listener = listenOn(0, error, Reach::Anywhere);
    ASSERT_TRUE(listener) << error;
    // The port is taken by the listener above, so a second one must fail.
    EXPECT_FALSE(listenOn(listener.localPort(), error, Reach::Anywhere));
    Socket client = connectTo(SocketAddress::loopback(listener.localPort()), soon());
    ASSERT_TRUE(client && waitFor(listener, Interest::Read, soon()));
    const Accepted served = acceptFrom(listener);
    EXPECT_EQ(served.address, "127.0.0.1");

    std::array<std::uint8_t, 8> got{};
    // Nothing has been sent yet, and the call has to say so instead of blocking.
    EXPECT_EQ(served.socket.receive(got).status, Transfer::WouldBlock);
    EXPECT_EQ(client.send(viewOf("a")).bytes, 1U);
    // Closes the client. The byte already sent must still arrive before the end is told.
    client = {};
    for (const Transfer::Status status : {Transfer::Moved, Transfer::Ended}) {
        ASSERT_TRUE(waitFor(served.socket, Interest::Read, soon()));
        EXPECT_EQ(served.socket.receive(got).status, status);
    }
}

TEST(Socket, ADatagramThatDoesNotFitIsDropped) {
    const Socket receiver = datagramReceiver(SocketAddress::loopback(0), PortUse::Exclusive);
    const Socket sender = datagramSender();
    for (const auto& [text, status] : {std::pair{"too long", Transfer::Failed}, {"fits", Transfer::Moved}}) {
        sender.sendTo(viewOf(text), SocketAddress::loopback(receiver.localPort()));
        ASSERT_TRUE(waitFor(receiver, Interest::Read, soon()));
        // Four bytes hold "fits" exactly, but not the eight of "too long". The rest of the first
        // must not turn up in front of the second.
        std::array<std::uint8_t, 4> got{};
        SocketAddress from;
        EXPECT_EQ(receiver.receiveFrom(got, from).status, status);
    }
}

TEST(PollSet, WakesForTheOneThatIsReadyAmongEntriesWithoutInterest) {
    const Waker waker, ignored;
    PollSet set;
    set.add(noWaitable, Interest::Read);
    const std::size_t deaf = set.add(ignored.handle(), Interest::None),
                      heard = set.add(waker.handle(), Interest::Read);
    ignored.wake();
    waker.wake();
    EXPECT_TRUE(set.wait(60s) && set.at(heard).readable && !set.at(deaf).readable);
    waker.drain();
    // A timeout also counts as success; it only leaves nothing readable.
    EXPECT_TRUE(set.wait(1ms) && !set.at(heard).readable);
}

}  // namespace
}  // namespace vh::platform
