/*
 * Keeps a stream going across failures. Each session is built, connected and run in turn, while
 * the phase records how far it came. What it throws decides the next step: change to the CPU
 * encoder, wait and try again, or set the failure text, which ends the loop. The control is told
 * of the end only after the last session is gone.
 */
#include "media/video/stream_worker.h"

#include "media/video/stream_log.h"
#include "media/video/stream_session.h"

#include <algorithm>

namespace vh::video {
namespace {

constexpr int retries = 3;
constexpr std::chrono::seconds provenAfter(60);  // A session that lasts longer earns all retries anew.

enum class Phase { Preparing, Connecting, Live };

// What the player is told of a lost session: while it is tried again, and in the end.
struct Trouble {
    const char *retrying, *failed;
};

// The certificate is asked about before the phase is told apart, because a refusal explains the
// trouble better than a failed connection does. While preparing, nothing has been connected yet.
Trouble troubleIn(Phase phase) {
    if (phase == Phase::Preparing) return {"", "FAILED - CHECK KEY, CONNECTION OR ENCODER"};
    if (certificateWasRejected()) return {" - TLS CERTIFICATE", "FAILED - TLS CERTIFICATE NOT TRUSTED"};
    if (phase == Phase::Connecting)
        return {" - CANNOT CONNECT", "FAILED - CANNOT CONNECT - CHECK KEY, NETWORK"};
    return {" - CONNECTION DROPPED", "FAILED - CONNECTION DROPPED - CHECK NETWORK"};
}

// Holds references only, so what it is given must outlive it. It changes the configuration, which
// makes the choice of the CPU encoder last for later sessions.
class Worker {
  public:
    Worker(StreamConfig& configured, const Destination& to, StreamExchange& shared)
        : config(configured), destination(to), exchange(shared) {}

    // Returns why the run has ended, unless it was asked to.
    std::string_view run() {
        while (failure.empty() && !control.stopRequested()) {
            try {
                runSession();
            } catch (const HardwareUnavailable&) {
                failure = "FAILED - NO GPU ENCODER FOR THIS SIZE";
            } catch (const EncodeFailure&) {
                fallBackToCpu();
            } catch (const FfmpegError&) {
                waitToRetry();
            } catch (const std::exception&) {
                // The first handler that matches wins, so the general one has to stay last.
                failure = "FAILED - STREAMING RESOURCE ERROR";
            }
        }
        return failure;
    }

  private:
    using Clock = RunControl::Clock;

    void runSession() {
        phase = Phase::Preparing;
        // The flag outlives a session. Left set, it would blame the certificate for a later,
        // unrelated loss.
        forgetRejectedCertificate();
        StreamSession session(config, destination, exchange);
        phase = Phase::Connecting;
        session.connect();
        phase = Phase::Live;
        liveSince = Clock::now();
        session.run();
    }

    void fallBackToCpu() {
        // The change is made once and uses up no retry. A second encoder failure finds the
        // software encoder already chosen and ends the run.
        if (config.encoder == softwareEncoder) {
            failure = "FAILED - ENCODER ERROR";
        } else if (std::max(config.width, config.height) > largestCpuSide) {
            failure = "FAILED - GPU ENCODER ERROR; TRY 4K";
        } else {
            config.encoder = softwareEncoder;
            control.report("RESTARTING WITH CPU ENCODER");
        }
    }

    void waitToRetry() {
        // A recording is not tried again: an FFmpeg error in any phase ends it.
        if (destination.kind == Destination::Kind::Recording) {
            failure = troubleIn(Phase::Preparing).failed;
            return;
        }
        if (phase == Phase::Live && Clock::now() - liveSince > provenAfter) attempts = 0;
        const Trouble trouble = troubleIn(phase);
        // Attempts 1 to 3 wait and go round again; the fourth loss in a row ends the run.
        if (++attempts > retries) {
            failure = trouble.failed;
            return;
        }
        control.report("RECONNECTING " + std::to_string(attempts) + "/" + std::to_string(retries) +
                       trouble.retrying);
        // The count has already been raised, so the first factor is 2. A stop request ends the
        // wait early.
        control.sleepUntil(Clock::now() + destination.service.retryUnit * (1 << attempts));
    }

    StreamConfig& config;
    const Destination& destination;
    StreamExchange& exchange;
    RunControl& control = exchange.control;

    Phase phase = Phase::Preparing;
    Clock::time_point liveSince;
    int attempts = 0;
    // Views string literals only, so it stays valid after the worker is gone. Empty means that the
    // run may go on.
    std::string_view failure;
};

}  // namespace

void runStream(StreamConfig config, const Destination& destination, StreamExchange& exchange) {
    // Must come before the first session, since the setting holds for this thread and FFmpeg may
    // log as soon as it is used.
    keepLogPrivate();
    const std::string_view failure = Worker(config, destination, exchange).run();
    // Drops a picture that nobody took before the run is declared over, so the next one does not
    // open with it.
    exchange.pictures.clear();
    exchange.control.end(failure);
}

}  // namespace vh::video
