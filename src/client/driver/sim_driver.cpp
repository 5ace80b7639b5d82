/*
 * Advances the World tick by tick and publishes frames of it, either by direct calls or through
 * jobs on a thread of its own. A queued job passes from queue() through nextJob() to run(), which
 * ticks the World while it holds the door, or to plan(), which obeys waiting orders on a copy.
 * That copy is dropped before the next real tick. Jobs, digests and the fault text cross between
 * the threads under one mutex, progress through atomics. Set-up and beginMatch() need the thread
 * to be stopped.
 */
#include "client/driver/sim_driver.h"

#include "base/report.h"
#include "client/driver/capture.h"
#include "client/driver/outcome_watch.h"
#include "client/frame/snapshots.h"
#include "platform/wall_clock.h"
#include "sim/commands/commands.h"
#include "sim/world/world.h"

#include <cassert>

namespace vh::client {

namespace {

constexpr int mostTicksInAFrame = 16;  // A long frame must not make the next one longer still.
constexpr unsigned mostWorkers = 63;

}  // namespace

// Members are built in the order of their declaration, so the World exists before the door and the
// Capture refer to it.
SimDriver::SimDriver(const sim::TypeRegistry& types, Snapshots& ring, const WallClock& wallClock)
    : registry(types),
      snapshots(ring),
      clock(wallClock),
      world(std::make_unique<sim::World>()),
      worldDoor(*world),
      capture(std::make_unique<Capture>(*world, registry)),
      outcome(std::make_unique<OutcomeWatch>()) {}

// The thread uses nearly all members, so it has to be joined before the first of them goes.
SimDriver::~SimDriver() { stopSimThread(Stop::Discard); }

void SimDriver::latchSimThreads(const SimThreads& wish) {
    threadWish = wish;
    threadWish.requested = std::max(wish.requested, 0);
    const platform::Cpus cpus = platform::detectCpus();
    const auto session =
        sim::SimPool::session(threadWish.requested, cpus, wish.shareWithLocalServer, nullptr);
    totalThreads = session.total, ownThreads = session.client, serverThreads = session.server;
    threadWish.pin = wish.pin && cpus.pinnable;
    simCpus = sim::SimPool::handOut(cpus.list, session, wish.shareWithLocalServer, threadWish.pin).client;

    sim::Runtime& runtime = idleWorld().runtime;
    // The simulation thread is one of its own count: 4 threads make 3 workers. Raising the count
    // to 1 first keeps the unsigned subtraction from wrapping at 0.
    runtime.wantedWorkers = static_cast<int>(std::min(std::max(ownThreads, 1U) - 1, mostWorkers));
    runtime.pinWorkers = threadWish.pin;
    runtime.workerCpus = threadWish.pin ? simCpus : std::vector<int>{};
}

void SimDriver::logSimThreads() const {
    std::string share = threadWish.requested == 0 ? " (auto)" : "";
    // A wish for 8 threads of which each side gets 4 reads " (of 8, half; local server 4)".
    if (threadWish.shareWithLocalServer)
        share = std::string(threadWish.requested == 0 ? " (auto: " : " (of ") + std::to_string(totalThreads) +
                ", half; local server " + std::to_string(serverThreads) + ")";
    // Threads without a processor in the list: 8 threads and 3 processors leave 5. The inner
    // minimum keeps a longer list from wrapping the result.
    const unsigned unpinned = ownThreads - std::min(ownThreads, static_cast<unsigned>(simCpus.size()));
    logLine("sim threads: %u%s%s", ownThreads, share.c_str(),
            platform::pinnedText(platform::cpuListText(simCpus), unpinned).c_str());
}

sim::World& SimDriver::idleWorld() {
    assert(!simThreadRunning() && "the World belongs to the simulation thread");
    return *world;
}

// The lists are cleared without the mutex, which is right only because no simulation thread runs
// here. Capture and OutcomeWatch are replaced so that nothing they remember reaches the new match.
// The first frame comes last, when all that is reset.
void SimDriver::beginMatch(const ViewerFacts& viewerFacts) {
    snapshots.clear();
    snapshots.facts = factsOf(idleWorld());
    capture = std::make_unique<Capture>(*world, registry);
    outcome = std::make_unique<OutcomeWatch>();
    owedSeconds = 0;
    hashJobs.clear();
    faultText.clear();
    workingTick = finishedTick = 0;
    captureFrame(viewerFacts);
    snapshots.presentNewest(clock.ns());
}

void SimDriver::applyLocal(std::span<const net::Command> commands) {
    for (const net::Command& command : commands) sim::applyCommand(idleWorld(), registry, command);
}

void SimDriver::update(float seconds, const ViewerFacts& viewerFacts) {
    constexpr float rounding = 1e-5f;  // Three thirtieths must be a tenth.
    owedSeconds += seconds;
    int ticks = 0;
    for (; ticks < mostTicksInAFrame && owedSeconds + rounding >= tickSeconds; ++ticks) {
        tick({}, viewerFacts);
        owedSeconds -= tickSeconds;
    }
    // After 16 ticks a whole tick may still be owed. That debt is dropped, so the game falls
    // behind the clock after a long stall and does not race to catch up. A smaller rest is kept
    // for the next call.
    if (owedSeconds >= tickSeconds) owedSeconds = 0;
    if (ticks > 0) captureFrame(viewerFacts);
}

void SimDriver::skipTick(const net::Bundle& bundle) {
    applyAndTick(bundle);
    // These two wait for whoever listens next.
    world->output.sounds.clear();
    sim::drainMessages(*world);
}

// Seen and unseen ticks both come through here, so a replay that jumps advances the World by the
// same steps as one that is watched.
void SimDriver::applyAndTick(const net::Bundle& bundle) {
    for (const net::Command& command : bundle.commands) sim::applyCommand(*world, registry, command);
    for (const net::Event& event : bundle.events) sim::applyEvent(*world, event);
    world->tick();
}

void SimDriver::tick(const net::Bundle& bundle, const ViewerFacts& viewerFacts) {
    applyAndTick(bundle);
    // Events are taken after each tick, since a series of ticks gets only one frame at its end and
    // those of the earlier ticks would be missed.
    capture->events(*world, viewerFacts, snapshots);
    if (!viewerFacts.replaying) outcome->look(*world, viewerFacts);
}

void SimDriver::captureFrame(const ViewerFacts& viewerFacts) {
    capture->frame(*world, viewerFacts, snapshots, clock.ns());
    // Only a frame of the real World moves this on; plan() captures without it.
    worldDoor.featureRevision = world->terrain.featureChanges;
}

void SimDriver::startSimThread() {
    if (simThreadRunning()) return;
    if (threadWish.pin) capture->pool();
    // An earlier stop has left this true, and the new thread would end as soon as its queue was
    // empty. No lock is needed before the thread exists.
    stopping = false;
    thread = std::thread([this] { work(); });
}

void SimDriver::stopSimThread(Stop how) {
    if (!simThreadRunning()) return;
    {
        // The flag changes under the lock, or the thread could test it, miss the notification and
        // sleep on, and join() would never return.
        const std::lock_guard lock(mailMutex);
        if (how == Stop::Discard) simJobs.clear();
        stopping = true;
    }
    jobReady.notify_one();
    thread.join();
    simJobs.clear();  // What a fault has left.
    // Touches the plan without the door, so it has to wait until the thread is joined.
    forgetPlan();
}

void SimDriver::queue(SimJob job) {
    {
        const std::lock_guard lock(mailMutex);
        simJobs.push_back(std::move(job));
    }
    jobReady.notify_one();
}

std::size_t SimDriver::waitingJobs() const {
    const std::lock_guard lock(mailMutex);
    return simJobs.size();
}

std::optional<std::size_t> SimDriver::tryWaitingJobs() const {
    const std::unique_lock lock(mailMutex, std::try_to_lock);
    return lock ? std::optional(simJobs.size()) : std::nullopt;
}

void SimDriver::takeHashes(std::vector<HashJob>& reports) {
    // Cleared before the swap, so that the queue gets an empty vector back and keeps its memory in
    // use.
    reports.clear();
    const std::lock_guard lock(mailMutex);
    reports.swap(hashJobs);
}

std::string SimDriver::fault() const {
    const std::lock_guard lock(mailMutex);
    return faultText;
}

int SimDriver::matchOutcome() const { return outcome->matchOutcome; }
std::uint32_t SimDriver::outcomeTick() const { return outcome->outcomeTick; }
bool SimDriver::takeResultReached() { return outcome->resultReached.exchange(false); }

void SimDriver::surrender() {
    int undecided = 0;
    // Takes effect only while the outcome is still 0; one that is already there stays.
    outcome->matchOutcome.compare_exchange_strong(undecided, -1);
}

std::optional<SimJob> SimDriver::nextJob() {
    std::unique_lock lock(mailMutex);
    jobReady.wait(lock, [this] { return stopping || !simJobs.empty(); });
    // Stopping alone does not end the thread: jobs that still wait are handed out first. This is
    // how Drain finishes them, while Discard has emptied the queue.
    if (simJobs.empty()) return std::nullopt;
    SimJob job = std::move(simJobs.front());
    simJobs.pop_front();
    return job;
}

void SimDriver::forgetPlan() {
    // The door is turned back to the real World before the copy dies, or it would point at freed
    // memory.
    worldDoor.world = world.get();
    plannedWorld.reset();
}

// The World itself must not obey before its tick, or it would no longer be that of the other peers. A copy
// knows exactly what the tick will refuse, take back or append, which no rule written for the picture would.
void SimDriver::plan(const SimJob& job) {
    const std::unique_lock inside = worldDoor.enter();
    if (job.kind == SimJob::Kind::PlanAnew) forgetPlan();
    try {
        // The first plan with commands makes the copy, and later ones add their orders to it. As a
        // bundle with commands always leads to a copy here, the loop below never changes the real
        // World.
        if (!plannedWorld && !job.bundle.commands.empty())
            plannedWorld = std::make_unique<sim::World>(*world);
    } catch (const std::bad_alloc&) {
        return logLine("no memory to show orders before the game goes on");
    }
    sim::World& shown = plannedWorld ? *plannedWorld : *world;
    worldDoor.world = &shown;
    for (const net::Command& command : job.bundle.commands) sim::applyCommand(shown, registry, command);
    capture->frame(shown, job.viewerFacts, snapshots, clock.ns());
}

void SimDriver::run(const SimJob& job) {
    if (job.kind == SimJob::Kind::Plan || job.kind == SimJob::Kind::PlanAnew) return plan(job);
    HashJob report{job.tick};
    {
        const std::unique_lock inside = worldDoor.enter();
        // The tick is about to take orders that the copy has obeyed already, so the copy is out of
        // date from here on.
        forgetPlan();
        if (job.kind == SimJob::Kind::Unseen) {
            skipTick(job.bundle);
        } else {
            tick(job.bundle, job.viewerFacts);
            captureFrame(job.viewerFacts);
        }
        if (job.wantHash && !job.watchOnly) report.stateHash = world->stateHash();
        if (job.wantPosition) report.posDigest = world->posDigest();
        // Runs while the door is held, so a slow callback holds up whoever waits to enter.
        if (job.afterTick) job.afterTick(*world);
    }
    if (!job.wantHash) return;
    // The door has been left by the end of the block above; the two locks are taken one after the
    // other.
    const std::lock_guard lock(mailMutex);
    hashJobs.push_back(report);
}

void SimDriver::work() {
    if (threadWish.pin && (simCpus.empty() || simCpus[0] < 0 || !platform::pinThisThread(simCpus[0])))
        platform::unpinThisThread();
    while (const std::optional<SimJob> job = nextJob()) {
        // Tick first, then the start time: who reads a time other than 0 finds the tick that
        // belongs to it.
        workingTick = job->tick;
        workingSinceMs = clock.ms();
        try {
            run(*job);
            worldDoor.answerAllLeft();
        } catch (const std::exception& error) {
            // An exception that left the thread's function would end the program. Returning ends
            // only the thread, which stays joinable, and the jobs behind this one wait for
            // stopSimThread() to clear them.
            return recordSimFault(job->tick, error.what());
        } catch (...) {
            return recordSimFault(job->tick, "unknown error");
        }
        workingSinceMs = 0;
        finishedTick = job->tick;
    }
}

void SimDriver::recordSimFault(std::uint32_t tick, const char* message) {
    workingSinceMs = 0;
    logLine("simulation error at tick %u: %s", tick, message);
    const std::lock_guard lock(mailMutex);
    // The first fault is kept until the next match begins.
    if (faultText.empty()) faultText = std::string("simulation error: ") + message;
}

}  // namespace vh::client
