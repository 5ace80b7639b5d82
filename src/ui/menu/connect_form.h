#pragma once

#include "net/link/lan.h"
#include "ui/menu/choice.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vh::menu {

// The public server that is always offered. The build names it.
std::string_view defaultServer();

constexpr int firstLanRow = 2;  // The games on the network stand below the default and the local server.

struct ServerRow {
    // In the order of the list.
    enum class Kind { Default, Local, Lan, New, Saved };

    Kind kind;
    std::string address = {};  // Empty for Local and New.
    net::LanGame game = {};    // Only for Lan.

    // The other rows take a player's name and a game's password, and send both unencrypted.
    bool needsAccount() const { return kind != Kind::Local && kind != Kind::Lan; }
};

// All that the player has chosen and typed on the connect page, without its looks.
class ConnectForm {
  public:
    enum class Field { Address, Account, Password };
    enum class Role { Player, Spectator };

    std::string address = "127.0.0.1";  // Of the row NEW SERVER.
    std::string account;
    Secret password;
    Field focus;
    std::string error;
    // Why a name or password lacks something that was typed. It stays until something is erased: who types
    // fast is in the next field before he looks up.
    std::string_view leftOut;

    ConnectForm(std::span<const std::string> knownServers, std::string accountName);

    const std::vector<ServerRow>& rows() const { return list; }
    int selected() const { return selection; }
    const ServerRow& row() const { return list[selection]; }
    int count(ServerRow::Kind kind) const;

    // Selects the nearest row that exists. The password is wiped on the way between an account and the LAN.
    void select(int index);
    // Goes back to where an earlier connection led. An address that is not listed becomes the new server, and
    // a game on the LAN has a row also before it is heard.
    void resume(const Connection& earlier);
    // Replaces the games of the LAN. The selection stays with its server for as long as that is listed.
    void showGames(std::span<const net::LanGame> games);
    void removeSaved(int index);

    void type(std::string_view text);
    void erase();
    // Moves the focus by 1 or -1 among the fields that are shown.
    void stepFocus(int step);

    // What the player still has to enter, or why nobody can join; empty when he can.
    std::string_view obstacle() const;
    bool ready(Role role) const;
    // Returns nothing when the form is not ready or the name is refused; a refusal is put into `error`.
    std::optional<Connection> submit(Role role);

  private:
    void arriveFrom(const ServerRow& previous);
    bool isAwaited(const ServerRow& row) const {
        return row.kind == ServerRow::Kind::Lan && row.address == awaited;
    }

    std::vector<ServerRow> list;
    int selection = 0;
    std::string awaited;  // Of the game on the LAN that `resume` goes back to, until it is heard.
};

}  // namespace vh::menu
