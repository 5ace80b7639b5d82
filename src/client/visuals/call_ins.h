#pragma once

#include "client/frame/tick_events.h"
#include "client/visuals/anim.h"

// Tells a shown unit's script what the simulation's own copy of it has been told: each call starts a function
// of the script, which then runs with the script tick. A script that lacks the function ignores the call.
namespace vh::client {

class Features;
struct Moment;
struct UnitR;

// What every script hears first.
void callCreate(const Moment& m, const UnitR& unit, Anim& anim);
// Every state of the unit that differs from what the script last heard, its death among them.
void callChanges(const Moment& m, const Features& features, const UnitR& unit, Anim& anim);
// Aiming, firing, being hit.
void callWeapon(Anim& anim, const sim::RetailWeaponAnimation& event);
// Take-offs and landings up to that snapshot. Either may be counted before the unit leaves or meets the
// ground.
void callFlight(Anim& anim, const FlightSnapshot& now, bool canLoad);

}  // namespace vh::client
