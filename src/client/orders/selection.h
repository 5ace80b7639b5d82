#pragma once

#include "client/orders/order_issuer.h"
#include "client/view/control.h"

#include <functional>
#include <span>

// How the selection changes by mouse, by keys and by squads. A `Reply` names the unit that says it is
// selected.
namespace vh::client {

struct Camera;

// Whether the pending left press has been dragged far enough to be a box.
bool isSelectionBox(const Moment& m, const Control& control);

// `inBox` and `inView` hold the living units that are drawn there, in frame order.
void selectByBox(Control& control, const Moment& m, const Held& held, std::span<const UnitR* const> inBox);
// The second of two quick clicks on a unit takes all of its type in the view.
Reply selectByClick(Control& control, const Moment& m, const Held& held, const UnitR* clicked,
                    std::span<const UnitR* const> inView);

// Selects those finished units of the HUD's player that pass the test.
Reply selectWhere(Control& control, const Moment& m, const std::function<bool(const UnitR&)>& test);
// Selects the unit that can move and follows the first selected one, round the list. 0 when there is none.
std::int32_t cycleNextUnit(Control& control, const Moment& m);

// Squads are numbered from 1 to 10. A player's are kept by the World; a watcher's in `Control`.
Reply recallSquad(Control& control, Camera& camera, const Moment& m, int squad);
struct SquadChange {
    int squad = 1;
    bool formation = false;     // Its units keep together when they move.
    bool keepsMembers = false;  // The selection joins the squad and does not replace it.
};
void assignSquad(Control& control, OrderIssuer& orders, const Moment& m, const SquadChange& change);
// Takes the selected units out of their squads.
void clearSquad(Control& control, OrderIssuer& orders, const Moment& m);

// Gives away those of the selected units that the seat may have. The others stay selected.
void giveSelectedUnits(Control& control, OrderIssuer& orders, const Moment& m, int recipient);

}  // namespace vh::client
