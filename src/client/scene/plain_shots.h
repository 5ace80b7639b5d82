#pragma once

#include "ui/gfx/gpu.h"

namespace vh::sim {
struct Projectile;
}

// Shots and beams that have no art are drawn from lines and rectangles.
namespace vh::client {

struct BeamFx;
struct Moment;

// Where a shot without a height is drawn. Its arc is the higher the greater `duration` is, up to a limit.
ViewPoint arcPoint(const Moment& m, const sim::Projectile& shot, float duration);

// The light that the shot's weapon throws on the ground below it.
void drawShotGlow(Gpu& gpu, const Moment& m, const sim::Projectile& shot);
// Sparks, puffs of flame or a tracer, by the shot's style. One that does not move has no direction and is
// left out.
void drawBareShot(Gpu& gpu, const Moment& m, const sim::Projectile& shot);
// A line of light that grows from the start to the end, and fades in the last quarter of its life.
void drawBeamLine(Gpu& gpu, const Moment& m, const BeamFx& beam);

}  // namespace vh::client
