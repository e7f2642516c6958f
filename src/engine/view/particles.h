// Sparks, smoke, rings: many small pictures that fly for a moment. What they do stands in a recipe:
//
//   // assets/particles/hit.json
//   { "duration": 0.4, "emitters": [
//       {"picture": "particle/ring", "count": 1, "life": [0.2, 0.2], "sizes": [0.2, 1], "colors": ["#ffffff",
//       "#ffffff00"]},
//       {"picture": "particle/spark", "count": 8, "speed": [2, 4], "gravity": [0, -6], "sizes": [1, 0]} ]}
//
// They are only looks: nothing is worked out before they are drawn, and no rule may ask where one is. What rules may
// ask is how long they play. Equal seeds look equal.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

struct ParticleEmitter {
  std::string picture = "particle/spark";
  float start = 0;            // seconds until it begins
  int count = 0;              // that come at once
  float every = 0;            // and again after so many seconds; 0: once
  float rate = 0;             // that come one by one in each second
  Vec2 life{0.5f, 0.5f};      // seconds; this and other pairs are the least and the most
  Vec2 radius;                // how far from the middle they begin
  Vec2 speed;                 // units of the world in a second, away from the middle or in `direction`
  float direction = 90;       // degrees
  float spread = 360;         // around it
  Vec2 gravity;               // units in a second, each second
  float drag = 0;             // share of the speed that is lost in a second, about
  Vec2 size{1, 1};            // of the picture
  std::vector<float> sizes;   // times this, over the life
  std::vector<Color> colors;  // over the life
  Vec2 turn;                  // degrees at the beginning
  Vec2 spin;                  // degrees in a second
  bool aligned = false;       // points where it flies
  bool additive = false;      // adds light
  bool stays = false;         // where it came into being, when its object moves on
  FIELDS(picture, start, count, every, rate, life, radius, speed, direction, spread, gravity, drag, size, sizes, colors,
         turn, spin, aligned, additive, stays)

  mutable const Picture* loaded = nullptr;  // when it is first drawn
};

struct ParticleRecipe {
  float duration = 1;  // seconds in which new ones come
  bool loop = false;
  std::vector<ParticleEmitter> emitters;
  FIELDS(duration, loop, emitters)

  static const ParticleRecipe& Load(std::string_view name);  // assets/particles/<name>.json
};

class Particles : public Visual {
 public:
  void Draw(Painter& painter) const override;

  void Play();                // from the beginning; those that fly go on
  void Stop();                // no new ones
  void Clear();               // takes away those that fly
  void SetEmission(bool on);  // new ones or none, while the time goes on
  bool IsPlaying() const;     // new ones may still come
  float Duration() const;
  // From now on they fly straight to an object and vanish there; null ends it.
  void PullTo(Object* target, float unitsPerSecond);

  std::string recipe;
  float duration = 0;  // instead of the recipe's, if not 0
  float speed = 1;     // 0 stands still
  bool playOnShow = true;
  bool ignorePause = false;  // counts real seconds
  int seed = 0;              // 0: each one looks different
  FIELDS_AFTER(Visual, recipe, duration, speed, playOnShow, ignorePause, seed)

 protected:
  void Shown() override;
  void Hidden() override;

 private:
  struct Particle {
    int emitter;
    uint32_t seed;
    double birth;
    Matrix place;  // of its object when it came into being, if it stays there
  };
  const ParticleRecipe& Recipe() const;
  double Now() const;
  void CatchUp() const;
  void Add(int emitter, double birth) const;
  void DrawOne(const Particle& particle, float age, float life, Painter& painter) const;

  mutable const ParticleRecipe* recipe_ = nullptr;
  mutable std::vector<Particle> flying_;
  // Times count from Play().
  mutable double worldTime_ = 0, time_ = 0, emittedUntil_ = 0;
  mutable uint32_t born_ = 0;
  bool plays_ = false, emits_ = true;
  Handle<Object> target_;
  float pull_ = 0;
};
