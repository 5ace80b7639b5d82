/*
 * Loads fuzzed bytes as a script file and runs it through both interpreters. RetailVm plays up to
 * 16 scripts against a host that starts further scripts whenever it is asked or told something; Vm
 * then runs the first script with the gait and explosion analyses. A runtime_error is an accepted
 * refusal.
 */
#include "data/scripts/interpreter.h"
#include "data/scripts/vm.h"

namespace {

using namespace vh::cob;

// Answers with whatever comes, and starts scripts of the same unit from inside, as the World does.
struct RestlessHost : QuietHost {
    RestlessHost(const File& script, RetailScriptState& running) : file(script), state(running) {
        work() = workCeiling - 20'000;  // keeps endless loops short
    }
    std::int32_t random(std::int32_t n) { return static_cast<std::int32_t>(work()) % n; }
    std::int32_t get(std::int32_t value, const std::array<std::int32_t, 4>&) {
        set(value, 0);
        // Mixing in the work counter makes answers vary during a run, yet repeat for the same
        // input.
        return value ^ static_cast<std::int32_t>(work());
    }
    void set(std::int32_t value, std::int32_t) {
        state.start(file, value % 8);
        RetailVm(file, state, *this).runNow();
    }
    const File& file;
    RetailScriptState& state;
};

void play(const File& file) {
    RetailScriptState state(file);
    RestlessHost host(file, state);
    for (int script = 0; script < static_cast<int>(file.scripts.size()) && script < 16; ++script) {
        disassemble(file, script);
        std::array<std::int32_t, 4> words{1, 2, 3, 4};
        // The query runs on a copy, so its own changes stay out of the state. Scripts that the
        // host starts meanwhile still land in the original.
        RetailScriptState copy = state;
        RetailVm(file, copy, host).query(script, words);
        state.start(file, script, words);
        RetailVm(file, state, host).tick();
    }
    // Gives sleeping and waiting threads time to go on.
    for (int i = 0; i < 20; ++i) RetailVm(file, state, host).tick();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        const auto file = std::make_shared<const File>(load(vh::ByteView(data, size), "fuzz"));
        play(*file);

        const std::vector<std::uint8_t> gait = gaitCode(*file), reach = explosionReachability(*file);
        transportBoomReach(*file);
        queryTransportPiece(*file);
        Vm vm(file);
        vm.setGaitCode(gait);
        vm.setGaitRate(0.5F);
        if (!file->scripts.empty()) vm.start(file->scripts[0].name, {1});
        vm.tick(0.2);
        vm.mayReachExplosion(reach);
    } catch (const std::runtime_error&) {}
    return 0;
}
