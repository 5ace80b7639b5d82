/*
 * Fills a form for creating, joining or watching a game and turns it into a request, through
 * `opener` for a new game and through `entrance` for a listed one. An unlocked game skips the form
 * and is asked for at once. `commit` sends the form and sets `waiting`; `step` then follows that
 * request each round and puts a failure into `message`, while the typed text stays for another
 * try. Leaving the list of games, as on success, resets the form.
 */
#include "client/room/browser_window.h"

#include "base/strings.h"

namespace vh::client {

using As = Entrance::As;

void BrowserWindow::openCreateWindow() {
    if (!links.inBrowser()) return links.refuse("not in the game list");
    form = {.mode = Mode::Create,
            .gameName = suggestedGameName(links.session.line.playerName),
            .nameIsSelected = true};
}

void BrowserWindow::gameClick(std::uint32_t gameId, As role) {
    const net::GameInfo* const game = entrance.listed(gameId);
    if (!game) return links.refuse("the game is no longer listed");
    // No password opens a game that takes no watchers. The server is left to say so.
    if (game->locked && (role == As::Player || game->watchable))
        form = {role == As::Player ? Mode::Join : Mode::Watch, gameId, game->name};
    else entrance.join(gameId, {}, role);
}

void BrowserWindow::cancel() {
    // This must come before the reset, which clears `waiting`. An unanswered request that was not
    // sent from this form is left alone.
    if (form.waiting && entrance.outstanding()) entrance.takeBack();
    form = {};
}

std::string_view BrowserWindow::gone() const {
    if (form.mode != Mode::Join && form.mode != Mode::Watch) return {};
    const net::GameInfo* const game = entrance.listed(form.gameId);
    if (!game) return "THE GAME HAS CLOSED";
    // A running game shuts out players only; a watcher may still enter it.
    return form.mode == Mode::Join && game->running ? "THE GAME HAS STARTED" : "";
}

bool BrowserWindow::ready() const {
    if (!isOpen() || entrance.busy()) return false;
    return form.mode == Mode::Create || (!form.password.empty() && gone().empty());
}

void BrowserWindow::commit() {
    if (entrance.busy()) return links.refuse("the server has not answered the last request yet");
    if (!ready())
        return links.refuse(gone().empty() ? "a locked game needs its password" : std::string(gone()));
    form.message.clear();
    if (form.mode == Mode::Create) return create();
    form.waiting =
        entrance.join(form.gameId, form.password, form.mode == Mode::Watch ? As::Watcher : As::Player);
}

void BrowserWindow::replaceSelectedName() {
    // The exchange drops the mark, so only the first letter clears the name and later ones add to
    // it.
    if (std::exchange(form.nameIsSelected, false)) form.gameName.clear();
}

void BrowserWindow::create() {
    std::string name(withoutBlanks(form.gameName));
    if (name.empty()) name = suggestedGameName(links.session.line.playerName);
    form.waiting = entrance.makeFree() && opener.createRoomFromPrefs(name, form.password);
    if (!form.waiting) form.message = "CANNOT OPEN A GAME: " + links.roomNote;
}

void BrowserWindow::step() {
    if (!links.inBrowser()) form = {};
    if (!form.waiting) return;
    // `Entrance::step` drops the request when a refusal arrives, so it has to run before this.
    if (!entrance.outstanding()) {
        form.waiting = false;
        form.message = (form.mode == Mode::Create ? "CANNOT OPEN A GAME: " : "CANNOT JOIN: ") +
                       links.session.lobby.joinText;
        entrance.refusalShown = true;
    } else if (!entrance.busy()) {
        // `waiting` stays true here, so a late refusal can still replace this message, and
        // `commit` may send again because `busy` is over.
        form.message = "NO ANSWER FROM THE SERVER";
    }
}

}  // namespace vh::client
