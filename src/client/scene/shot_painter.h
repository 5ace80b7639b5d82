#pragma once

#include "client/scene/line_shots.h"
#include "client/scene/plain_shots.h"
#include "client/scene/shot_models.h"

namespace vh::sim {
struct Projectile;
}

namespace vh::client {

struct BeamFx;
class DrawList;

// Shows what weapons fire. A shot looks as the `rendertype` of its weapon says; one that has no such look
// gets a plain one of our own.
class ShotPainter {
  public:
    ShotPainter(Gpu& target, GameArt& source) : gpu(target), art(source), models(source) {}

    // The plain looks add light to the picture, so they are drawn by themselves. All others join a list.
    static bool isPlain(const sim::Projectile& shot);
    static bool isPlain(const BeamFx& beam);
    void drawPlain(const Moment& m, const sim::Projectile& shot);
    void drawPlain(const Moment& m, const BeamFx& beam) { drawBeamLine(gpu, m, beam); }
    void add(DrawList& list, const Moment& m, const sim::Projectile& shot);
    void add(DrawList& list, const Moment& m, const BeamFx& beam);

  private:
    void addLine(DrawList& list, const Moment& m, const sim::Projectile& shot);
    void addShadow(DrawList& list, const Moment& m, const sim::Projectile& shot);

    Gpu& gpu;
    GameArt& art;
    ShotModels models;
    FxRandom lightning;
    std::vector<VhShotLine> lines;
    Vertices vertices;
};

}  // namespace vh::client
