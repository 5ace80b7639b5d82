#pragma once

#include "ui/menu/connect_form.h"
#include "ui/menu/page.h"
#include "ui/screens/row_list.h"

namespace vh::menu {

// The page on which the player signs in to a server, or hosts, joins or watches a game of the local network.
class ConnectPage final : public Page {
  public:
    ConnectForm form;

    explicit ConnectPage(Visit& shared);
    ~ConnectPage() override;

    void draw(Pen& pen) override;
    void input(const SDL_Event& event) override;

  private:
    void drawPanel(Pen& pen);
    void pressKey(const SDL_Keysym& key);
    void submit(ConnectForm::Role role);
    void forget(int index);

    // Chooses how many games and saved servers are in view, and returns the height of the panel.
    float fitLists(int windowHeight);
    float panelWidth(PixelSize window) const;
    float fixedHeight() const;
    int firstSaved() const;

    void drawError(Pen& pen, const Rect& line) const;
    // These draw from the top of `line`, whose height means nothing, and move it below what they drew.
    void drawServers(Pen& pen, Rect& line);
    void drawSaved(Pen& pen, Rect& line);
    void drawRow(Pen& pen, Rect& line, int index);
    void drawCredentials(Pen& pen, Rect& line);
    void drawButtons(Pen& pen, const Rect& line);
    void drawField(Pen& pen, const Rect& box, ConnectForm::Field field);

    net::LanListener lan;
    float scale = 1;  // Pixels in the unit in which everything here is measured.
    RowList games, saved;
    int revealed = -1;  // The row last scrolled into view. The wheel may move it out again.
};

}  // namespace vh::menu
