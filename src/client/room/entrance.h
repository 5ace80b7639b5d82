#pragma once

#include "client/room/room_memory.h"

namespace vh::client {

// The way from the list of games into a room: the one request to create, join or watch that may be under way,
// and the password that goes into the room with it.
class Entrance {
  public:
    explicit Entrance(LobbyLinks& shared) : links(shared) {}

    enum class As { Player, Watcher };

    // Set once the server's refusal has been shown elsewhere, so that `statusLine` does not repeat it.
    bool refusalShown = false;
    // For the room to show once it has been entered.
    std::string entryNote;

    // Asks for the list of games, at most once a second.
    void keepListFresh();
    const net::GameInfo* listed(std::uint32_t gameId) const;

    // False while an earlier request still has time to be answered.
    bool join(std::uint32_t gameId, const Secret& password, As role);
    // Returns why the room could not be asked for, or nothing.
    std::string create(net::NewRoom wanted, const Secret& password);
    void takeBack();
    // Takes back a request that has had its time, and says whether the way is free for another.
    bool makeFree();

    bool outstanding() const { return request != Request::None; }
    bool creating() const { return request == Request::Create; }
    // True for ten seconds after a request, and for as long as the map of a watched game is coming.
    bool busy() const;
    bool watchLoading() const;
    // Both are empty when there is nothing to say.
    std::string loadingLine() const;
    std::string statusLine() const;

    // The password of the room that we are in, if it has one and we gave it.
    const Secret& roomPassword() const { return known; }
    bool passwordShown() const { return shown; }
    void showPassword(bool show);

    void step();

  private:
    enum class Request { None, Create, Join, Watch };

    void sent(Request kind, const Secret& password);
    void followPassword();

    LobbyLinks& links;
    Request request = Request::None;
    std::uint64_t requestAtMs = 0;
    std::optional<std::uint64_t> listAskedAtMs;
    std::uint32_t watchGameId = 0;
    Secret offered, known;
    bool shown = false;
};

}  // namespace vh::client
