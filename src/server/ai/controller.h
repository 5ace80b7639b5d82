#pragma once

#include "net/wire/command.h"
#include "net/wire/room.h"

#include <cstdint>
#include <functional>
#include <memory>

namespace vh::sim {
class TypeRegistry;
class World;
}  // namespace vh::sim

// Computer players. They only read the World and act through commands, as a person does.
namespace vh::ai {

struct Brain;
struct ClassicProfileScript;
struct MapSurvey;

using Difficulty = net::AiLevel;  // A number that has no name plays as Normal.
using Emit = std::function<void(const net::Command&)>;

// Finds what all computer players of a match need to know about its map. This reads every cell, so call it
// once, where the World is built, and hand the result to each controller.
std::shared_ptr<const MapSurvey> surveyMap(const sim::World& world, const sim::TypeRegistry& types);

// One computer player. Controllers of one World must tick one after the other: the World builds its grids
// inside const calls.
class Controller {
  public:
    // `types` must outlive the controller. Seats of one match may share a seed.
    Controller(int player, const sim::TypeRegistry& types, std::uint32_t seed, Difficulty difficulty);
    Controller(Controller&&) noexcept;
    Controller& operator=(Controller&&) noexcept;
    ~Controller();

    // In a campaign the player builds no type that is marked as downloadable.
    void setCampaign(bool campaign);
    // Call this also with an empty profile: it applies the weights in the unit types' own files too.
    void setClassicProfile(const ClassicProfileScript& script);
    // A controller that is given no survey makes its own in its first tick.
    void setSurvey(std::shared_ptr<const MapSurvey> survey);

    // Emits the commands for tick number `tick`. `world` is the state before that tick.
    void tick(const sim::World& world, std::uint32_t tick, const Emit& emit);

    int player() const;
    const Brain& brain() const { return *mind; }

  private:
    std::unique_ptr<Brain> mind;
};

}  // namespace vh::ai
