#include "ui/menu/connect_form.h"

#include "base/ascii.h"
#include "net/link/auth.h"

#include <algorithm>
#include <utility>

namespace vh::menu {

namespace {

using Kind = ServerRow::Kind;

constexpr std::size_t longestAccount = 16, longestPassword = 128, longestAddress = 64;
constexpr int localRow = 1;

constexpr std::string_view signsOfNames = "A NAME CAN ONLY USE A TO Z, NUMBERS, AND _ - .",
                           lengthOfNames = "A NAME CAN HAVE 16 CHARACTERS AT MOST",
                           signsOfPasswords = "A PASSWORD CAN ONLY USE A TO Z, NUMBERS, AND PLAIN SIGNS";

bool isAmong(char c, std::string_view signs) {
    const bool plain = (lowered(c) >= 'a' && lowered(c) <= 'z') || (c >= '0' && c <= '9');
    return plain || signs.find(c) != std::string_view::npos;
}

// Nobody can join it yet, so that Enter neither opens a server nor signs in to one.
ServerRow gameToCome(const std::string& address) {
    ServerRow row{Kind::Lan, address};
    row.game.name = "LOOKING FOR YOUR LAST GAME";
    row.game.started = true;
    row.game.allowSpectators = false;
    return row;
}

}  // namespace

std::string_view defaultServer() { return VH_DEFAULT_SERVER; }

ConnectForm::ConnectForm(std::span<const std::string> knownServers, std::string accountName)
    : account(std::move(accountName)), focus(account.empty() ? Field::Account : Field::Password) {
    list.push_back({Kind::Default, std::string(defaultServer())});
    list.push_back({Kind::Local});
    list.push_back({Kind::New});
    for (const std::string& server : knownServers)
        if (std::ranges::none_of(list, [&](const ServerRow& r) { return sameName(r.address, server); }))
            list.push_back({Kind::Saved, server});
}

int ConnectForm::count(Kind kind) const {
    return static_cast<int>(std::ranges::count(list, kind, &ServerRow::kind));
}

void ConnectForm::select(int index) {
    const ServerRow& previous = row();
    selection = std::clamp(index, 0, static_cast<int>(list.size()) - 1);
    if (!isAwaited(row())) awaited.clear();
    arriveFrom(previous);
}

void ConnectForm::arriveFrom(const ServerRow& previous) {
    // An account's password must never go to a stranger's game, nor a game's to an account.
    if (previous.needsAccount() != row().needsAccount()) password.clear();
    if (row().kind == Kind::New && previous.kind != Kind::New) focus = Field::Address;
    if (row().kind != Kind::New && focus == Field::Address)
        focus = account.empty() ? Field::Account : Field::Password;
}

void ConnectForm::resume(const Connection& earlier) {
    account = earlier.account;
    if (earlier.kind == Connection::Kind::SignIn) {
        auto found = std::ranges::find_if(
            list, [&](const ServerRow& r) { return sameName(r.address, earlier.address); });
        if (found == list.end()) {
            found = std::ranges::find(list, Kind::New, &ServerRow::kind);
            address = earlier.address;
        }
        select(static_cast<int>(found - list.begin()));
    } else if (earlier.kind == Connection::Kind::HostLan) {
        select(localRow);
    } else {
        awaited = earlier.address;
        showGames({});
        select(firstLanRow);
    }
    focus = account.empty() ? Field::Account : Field::Password;
}

void ConnectForm::showGames(std::span<const net::LanGame> games) {
    const ServerRow previous = row();
    std::erase_if(list, [](const ServerRow& r) { return r.kind == Kind::Lan; });
    auto place = list.begin() + firstLanRow;
    for (const net::LanGame& game : games)
        place =
            list.insert(place, {Kind::Lan, "tcp://" + game.address + ':' + std::to_string(game.port), game}) +
            1;

    // What is being typed for a game that falls silent for a moment must not go to the default server.
    const auto isChosen = [&](const ServerRow& r) {
        return r.kind == Kind::Lan && r.address == previous.address &&
               r.game.serverId == previous.game.serverId;
    };
    if (awaited.empty() && previous.kind == Kind::Lan && std::ranges::none_of(list, isChosen))
        awaited = previous.address;

    const bool isBack = std::ranges::any_of(list, [&](const ServerRow& r) { return isAwaited(r); });
    if (!awaited.empty() && !isBack) {
        ServerRow row = gameToCome(awaited);
        if (isAwaited(previous)) row.game.name = previous.game.name;
        list.insert(list.begin() + firstLanRow, std::move(row));
    }

    // A game that only claims to be the chosen one has another address, and must not get the password.
    const auto found = std::ranges::find_if(list, [&](const ServerRow& r) {
        return r.kind == previous.kind && r.address == previous.address &&
               (!awaited.empty() || r.game.serverId == previous.game.serverId);
    });
    if (isBack) awaited.clear();
    selection = found == list.end() ? 0 : static_cast<int>(found - list.begin());
    arriveFrom(previous);
}

void ConnectForm::removeSaved(int index) {
    list.erase(list.begin() + index);
    if (index < selection) --selection;
    if (selection == std::ssize(list)) selection = list.back().kind == Kind::Saved ? selection - 1 : 0;
}

void ConnectForm::type(std::string_view text) {
    for (const char& c : text) {
        if (focus == Field::Address) {
            if (isAmong(c, "-.:/[]") && address.size() < longestAddress) address += c;
        } else if (focus == Field::Account) {
            if (!isAmong(c, "-._")) leftOut = signsOfNames;
            else if (account.size() == longestAccount) leftOut = lengthOfNames;
            else account += c;
        } else {
            if (!isPrintable(c)) leftOut = signsOfPasswords;
            else if (password.size() < longestPassword) password.append({&c, 1});
        }
    }
}

void ConnectForm::erase() {
    leftOut = {};
    if (focus == Field::Address && !address.empty()) address.pop_back();
    if (focus == Field::Account && !account.empty()) account.pop_back();
    if (focus == Field::Password && !password.empty()) password.cut(password.size() - 1);
}

void ConnectForm::stepFocus(int step) {
    constexpr int fields = 3;
    do focus = static_cast<Field>((static_cast<int>(focus) + fields + step) % fields);
    while (focus == Field::Address && row().kind != Kind::New);
}

std::string_view ConnectForm::obstacle() const {
    const ServerRow& chosen = row();
    if (chosen.kind == Kind::New && address.empty()) return "ENTER THE SERVER'S ADDRESS";
    if (account.empty()) return "ENTER A NAME";
    if (chosen.needsAccount()) return password.empty() ? "ENTER A PASSWORD" : "";
    if (isAwaited(chosen)) return "THE GAME IS NOT HEARD YET";
    return chosen.game.started ? "THE GAME HAS STARTED" : "";
}

bool ConnectForm::ready(Role role) const {
    if (role == Role::Player) return obstacle().empty();
    return !account.empty() && row().kind == Kind::Lan && row().game.allowSpectators;
}

std::optional<Connection> ConnectForm::submit(Role role) {
    if (!ready(role)) return std::nullopt;
    if (!auth::validUsername(account, &error)) {
        focus = Field::Account;
        return std::nullopt;
    }
    using To = Connection::Kind;
    const To kind = row().needsAccount()        ? To::SignIn
                    : row().kind == Kind::Local ? To::HostLan
                    : role == Role::Player      ? To::JoinLan
                                                : To::WatchLan;
    return Connection{kind, row().kind == Kind::New ? address : row().address, account, password};
}

}  // namespace vh::menu
