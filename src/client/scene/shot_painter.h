#pragma once

#include "client/scene/line_shots.h"
#include "client/scene/shot_models.h"

namespace vh::sim {
struct Projectile;
}

namespace vh::client {

struct BeamFx;

// Draws what weapons fire. A shot looks as the `rendertype` of its weapon says; one that has no such look
// gets a plain one of our own.
class ShotPainter {
  public:
    ShotPainter(Gpu& target, GameArt& source) : gpu(target), art(source), models(source) {}

    void draw(const Moment& m, const sim::Projectile& shot);
    void draw(const Moment& m, const BeamFx& beam);

  private:
    void drawLine(const Moment& m, const sim::Projectile& shot);
    void drawRetail(const Moment& m, const sim::Projectile& shot);
    void drawShadow(const Moment& m, const sim::Projectile& shot);
    void drawPlain(const Moment& m, const sim::Projectile& shot);

    Gpu& gpu;
    GameArt& art;
    ShotModels models;
    FxRandom lightning;
    std::vector<VhShotLine> lines;
    Vertices vertices;
};

}  // namespace vh::client
