// Particle effects: sparks, smoke, rings. A recipe describes them:
//
//   // assets/particles/hit.json
//   { "duration": 0.4, "emitters": [
//       {"picture": "particle/ring", "count": 1, "life": [0.2, 0.2], "sizes": [0.2, 1], "colors": ["#ffffff",
//       "#ffffff00"]},
//       {"picture": "particle/spark", "count": 8, "speed": [2, 4], "gravity": [0, -6], "sizes": [1, 0]} ]}
//
// They are only visual: nothing is calculated until they are drawn, and no rule may depend on a particle's position.
// Rules may only use how long an effect plays. Equal seeds give equal effects.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

struct ParticleEmitter {
  std::string picture = "particle/spark";
  float start = 0;            // seconds until it begins
  int count = 0;              // how many appear at once
  float every = 0;            // seconds until the same number appears again; 0: once
  float rate = 0;             // how many appear one by one per second
  Vec2 life{0.5f, 0.5f};      // seconds; this and other pairs are the least and the greatest value
  Vec2 radius;                // distance from the middle at the beginning
  Vec2 speed;                 // world units per second, away from the middle or in `direction`
  float direction = 90;       // degrees
  float spread = 360;         // degrees of variation around `direction`
  Vec2 gravity;               // acceleration in units per second, per second
  float drag = 0;             // approximate share of the speed that is lost per second
  Vec2 size{1, 1};            // scale of the picture
  std::vector<float> sizes;   // factors for `size`, spread over the life
  std::vector<Color> colors;  // spread over the life
  Vec2 turn;                  // rotation at the beginning, in degrees
  Vec2 spin;                  // degrees per second
  bool aligned = false;       // rotated in the direction of flight
  bool additive = false;      // additive blending
  bool stays = false;         // stays where it appeared when its object moves
  FIELDS(picture, start, count, every, rate, life, radius, speed, direction, spread, gravity, drag, size, sizes, colors,
         turn, spin, aligned, additive, stays)

  mutable const Picture* loaded = nullptr;  // set when it is first drawn
};

struct ParticleRecipe {
  float duration = 1;  // seconds in which new ones appear
  bool loop = false;
  std::vector<ParticleEmitter> emitters;
  FIELDS(duration, loop, emitters)

  static const ParticleRecipe& Load(std::string_view name);  // assets/particles/<name>.json
};

class Particles : public Visual {
 public:
  void Draw(Painter& painter) const override;

  void Play();                // from the beginning; present particles go on
  void Stop();                // no new particles
  void Clear();               // removes all particles
  void SetEmission(bool on);  // switches new particles on or off, while the time goes on
  bool IsPlaying() const;     // new particles may still appear. Nothing uses it yet
  float Duration() const;
  // From now on, particles fly straight to an object and disappear there. Null ends it.
  void PullTo(Object* target, float unitsPerSecond);

  std::string recipe;
  float duration = 0;  // instead of the recipe's, if not 0
  float speed = 1;     // 0: they stand still
  bool playOnShow = true;
  bool ignorePause = false;  // counts real seconds
  int seed = 0;              // 0: random
  FIELDS_AFTER(Visual, recipe, duration, speed, playOnShow, ignorePause, seed)

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  struct Particle {
    int emitter;
    uint32_t seed;
    double birth;
    Matrix place;  // the object's place when it appeared, if it stays there
  };
  const ParticleRecipe& Recipe() const;
  double Now() const;
  void CatchUp() const;
  void Add(int emitter, double birth) const;
  void DrawOne(const Particle& particle, float age, float life, Painter& painter) const;

  mutable const ParticleRecipe* recipe_ = nullptr;
  mutable std::vector<Particle> flying_;
  // Times are counted from Play().
  mutable double worldTime_ = 0, time_ = 0, emittedUntil_ = 0;
  mutable uint32_t born_ = 0;
  bool plays_ = false, emits_ = true;
  Handle<Object> target_;
  float pull_ = 0;
};
