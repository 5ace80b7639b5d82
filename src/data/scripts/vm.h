#pragma once

#include "data/scripts/script_state.h"

#include <functional>
#include <initializer_list>
#include <optional>
#include <random>

namespace vh::cob {

// A piece as drawing reads it: model units and radians. It stays at the last whole tick.
struct PieceState {
    std::array<float, 3> position{}, angle{};
    std::uint8_t visible = 1, cache = 1, shade = 1, renderOn = 1;
};
PieceState drawnState(const RetailPiece& piece);

// Runs a unit's script a second time, for the eye only: walk cycles, turrets, doors, flying pieces. What it
// does never reaches the simulation. One machine stands for one displayed unit and belongs to one thread at a
// time.
class Vm {
  public:
    explicit Vm(std::shared_ptr<const File> script);

    // What the script asks of the game view; each may be empty. A copy of the machine keeps calling the owner
    // of the first, until it gets hooks of its own.
    std::function<std::int32_t(std::int32_t value, std::span<const std::int32_t> arguments)> getHook;
    std::function<void(std::int32_t value, std::int32_t to)> setHook;
    std::function<void(std::uint32_t piece, std::int32_t kind)> sfxHook;
    std::function<void(std::int32_t sound, std::int32_t flags)> soundHook;
    std::function<bool(std::uint32_t piece, std::int32_t flags)>
        explodeHook;  // says whether to hide the piece
    // By piece: those that vanish with it. The table has to outlive the machine.
    std::span<const std::vector<std::int32_t>> dependents;

    void seedRandom(std::uint32_t seed);
    // The code that walks or rows, from cob::gaitCode, and how fast it runs: 0 stands still, 1 is the
    // script's own pace. The table has to outlive the machine.
    void setGaitCode(std::span<const std::uint8_t> table) { gaitTable = table; }
    void setGaitRate(float rate);
    float gaitRate() const { return gaitSpeed; }

    // Starts a script in a thread of its own and runs it until it waits. False = no such script, or no free
    // slot.
    bool start(std::string_view name, std::initializer_list<std::int32_t> arguments = {});
    // Calls a script as a function: its first four locals, which begin as the arguments. Empty = no such
    // script.
    std::optional<std::array<std::int32_t, 4>> call(std::string_view name,
                                                    std::initializer_list<std::int32_t> arguments = {});
    void tick(double seconds);
    void reset();  // ends all threads; pieces and statics stay

    std::span<const PieceState> pieces() const { return shown; }
    std::span<const RetailPiece> retailPieces() const { return state.pieces(); }
    void hideExplodedPiece(std::int32_t piece, std::int32_t flags);
    bool mayReachExplosion(std::span<const std::uint8_t> table) const;  // of cob::explosionReachability

    std::int32_t getStatic(std::size_t index) const;
    void setStatic(std::size_t index, std::int32_t value);

  private:
    struct Host;

    bool inGait(std::uint32_t pc) const { return pc < gaitTable.size() && gaitTable[pc] != 0; }
    void step();
    void hide(std::int32_t piece);
    void showPieces();

    std::shared_ptr<const File> file;
    RetailScriptState state;
    std::vector<PieceState> shown;
    std::uint64_t changed = 0;     // pieces that `shown` is behind with; those from 64 on are always written
    std::uint64_t gaitPieces = 0;  // last moved by gait code
    std::minstd_rand0 random{12345};
    double timeOwed = 0;  // ticks
    std::span<const std::uint8_t> gaitTable;
    float gaitSpeed = 1;
    double gaitOwed = 0;  // part of a tick that gait code has a right to
};

}  // namespace vh::cob
