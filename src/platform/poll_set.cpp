#include "platform/poll_set.h"

#include "platform/socket_system.h"

#include <algorithm>
#include <cerrno>
#include <tuple>

namespace vh::platform {

namespace {

pollfd entryFor(Waitable handle, Interest interest) {
    pollfd entry{};
    entry.fd = static_cast<sockets::Native>(interest == Interest::None ? noWaitable : handle);
    if (interest == Interest::Read || interest == Interest::ReadAndWrite) entry.events |= POLLIN;
    if (interest == Interest::Write || interest == Interest::ReadAndWrite) entry.events |= POLLOUT;
    return entry;
}

bool wasInterrupted() { return sockets::classify(sockets::lastFault()) == sockets::Fault::Interrupted; }

}  // namespace

struct PollSet::Entries : std::vector<pollfd> {};

PollSet::PollSet() : entries(std::make_unique<Entries>()) {}
PollSet::~PollSet() = default;

void PollSet::clear() { entries->clear(); }

std::size_t PollSet::add(Waitable handle, Interest interest) {
    entries->push_back(entryFor(handle, interest));
    return entries->size() - 1;
}

bool PollSet::wait(std::chrono::nanoseconds timeout) {
    for (pollfd& entry : *entries) entry.revents = 0;
    return sockets::poll(entries->data(), entries->size(), std::max(timeout, {})) >= 0 || wasInterrupted();
}

Readiness PollSet::at(std::size_t index) const {
    const pollfd& entry = (*entries)[index];
    if (entry.events == 0 || entry.fd == static_cast<sockets::Native>(noWaitable)) return {};
    const bool broken = entry.revents & (POLLERR | POLLHUP | POLLNVAL);
    return {broken || entry.revents & POLLIN, broken || entry.revents & POLLOUT};
}

bool waitFor(const Socket& socket, Interest interest, Deadline deadline) {
    for (;;) {
        const std::chrono::nanoseconds left = deadline - std::chrono::steady_clock::now();
        if (left.count() <= 0) return false;
        pollfd entry = entryFor(socket.handle(), interest);
        const int ready = sockets::poll(&entry, 1, left);
        if (ready > 0) return true;
        if (ready < 0 && !wasInterrupted()) return false;
    }
}

Waker::Waker() { std::tie(heard, rung) = socketPair(); }

void Waker::wake() const noexcept {
    // A signal handler must leave errno as it found it. A full socket is as good as a delivered byte.
    const int interruptedFault = errno;
    const std::uint8_t bell = 1;
    rung.send({&bell, 1});
    errno = interruptedFault;
}

void Waker::drain() const {
    std::array<std::uint8_t, 256> bells;
    while (heard.receive(bells).bytes == bells.size()) {}
}

}  // namespace vh::platform
