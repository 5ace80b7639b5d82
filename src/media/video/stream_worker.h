#pragma once

#include "media/video/outputs.h"

namespace vh::video {

// The thread of one run of a stream: it opens session after session until it is asked to stop or a failure is
// past mending, and then ends the run in `exchange.control`.
void runStream(StreamConfig config, const Destination& destination, StreamExchange& exchange);

}  // namespace vh::video
