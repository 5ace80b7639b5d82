#pragma once

namespace vh::bench {

// Sets up a match of ten seats with full armies on a large map, the dearest start that players ask for.
// Prints how long each phase takes.
void runSetUp();

}  // namespace vh::bench
