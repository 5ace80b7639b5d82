/*
 * Counts the holders of each field and, when the last one lets go, takes the field out of the
 * account, releases its tiles and erases it.
 */
#include "sim/membership/field_store.h"

#include "sim/core/require.h"

#include <cstdint>
#include <utility>

namespace vh::sim::nav {

void releaseField(Routes& routes, FieldId& held) {
    const FieldId id = std::exchange(held, noField);
    if (id == noField) return;
    Field* const field = routes.field(id);
    require(field && field->holders > 0, "a field is let go more often than it is held");
    if (--field->holders > 0) return;

    FieldAccount& account = routes.fieldAccount;
    --account.fields;
    if (field->mode == FieldMode::Chain) --account.chainFields;
    account.cells -= field->cells;
    account.openBytes -= field->openBytes;
    for (const TileCache::Serial tile : field->tileRefs) routes.tiles.release(tile);
    routes.fields.erase(static_cast<std::int32_t>(id));
}

void holdField(Routes& routes, FieldId& held, FieldId id) {
    // Counts the new hold first: if `held` already has this id as its only holder, releasing first
    // would destroy the field.
    if (id != noField) ++routes.field(id)->holders;
    releaseField(routes, held);
    held = id;
}

}  // namespace vh::sim::nav
