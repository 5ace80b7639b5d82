#pragma once

#include "server/peers/peer.h"

namespace vh::srv {

// What the connections of one address, of one account, and of the whole server may use in a second. A
// server-wide window binds only the connections that use much themselves: otherwise a few of them could fill
// it and silence everybody else.
class SharedBudgets {
  public:
    static constexpr unsigned dearestRequest = 16;

    // Charges a request to the connection alone. Over its limit the connection is closed.
    static bool takeOwnRequest(Peer& peer, unsigned cost, Time now);
    // Charges it also to what the connection shares with others. Over those limits it is only refused.
    bool takeRequest(Peer& peer, unsigned cost, Time now);

    // Admits commands of so many bytes that cause so much work. What is refused costs nothing.
    bool takeInput(Peer& peer, std::uint64_t bytes, std::uint64_t work, Time now);
    // Stops reading a connection that has been refused, for one second.
    static void exhaustInput(Peer& peer, Time now);
    bool hasInputLeft(const Peer& peer, Time now) const;

    // An upload is read in pieces of this size, each of which is charged.
    static constexpr std::size_t uploadPiece = 64 << 10;
    bool hasUploadLeft(const Peer& peer, Time now) const;
    void chargeUpload(Peer& peer, std::size_t bytes, Time now);

    bool takeVoiceFrame(Time now) { return voiceFrames.take(now, 4000); }

  private:
    KeyedBudget requestsByKey, bytesByKey, workByKey;
    RateWindow requests, inputBytes, inputWork, uploadBytes, voiceFrames;
};

}  // namespace vh::srv
