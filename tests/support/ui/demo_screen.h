#pragma once

#include "data/archives/installation.h"
#include "tests/support/data_set.h"
#include "tests/support/ui/surface.h"
#include "ui/settings/settings_store.h"

namespace vh::test {

// A surface with the demo's data and default settings: all that a screen borrows.
struct DemoScreen : Surface {
    using Surface::Surface;

    hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    SettingsStore settings;
};

}  // namespace vh::test
