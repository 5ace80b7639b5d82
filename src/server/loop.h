#pragma once

#include "platform/poll_set.h"
#include "server/house.h"

#include <vector>

// The network thread. It sleeps until a socket, a worker or a deadline needs it, and then takes one turn.
namespace vh::srv {

// Where there is something to read.
struct Ready {
    bool listener = false, status = false;
    std::vector<PeerId> peers;
};

// Everything that the server does, once. It reads no clock and never waits.
void turn(House& house, const Ready& ready, Time now);

// The latest time for the next turn, if no socket and no worker calls for one before.
Time nextDeadline(House& house, Time now);

class Watch {
  public:
    // Sleeps until a socket is ready, `waker` is rung or the time is over. Throws when the system refuses.
    Ready wait(House& house, const platform::Waker& waker, Time now, Micros longest);

  private:
    platform::PollSet sockets;
};

}  // namespace vh::srv
