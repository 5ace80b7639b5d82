#pragma once

#include "sim/world/navigator/routes.h"

// A field lives as long as some group has it as its `field` or `nextField`. Change those two only through
// these functions, and call listGroup afterwards.
namespace vh::sim::nav {

// Lets go of the field in `held`, if any, and empties it. The last holder destroys the field.
void releaseField(Routes& routes, FieldId& held);
// Puts a living field, or noField, into `held` in place of the one that was there.
void holdField(Routes& routes, FieldId& held, FieldId id);

}  // namespace vh::sim::nav
