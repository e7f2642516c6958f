// Particle effects: sparks, smoke, rings. A recipe describes an effect:
//
//   // assets/particles/hit.json
//   { "duration": 0.4, "emitters": [
//       {"picture": "particle/ring", "count": 1, "life": [0.2, 0.2], "sizes": [0.2, 1], "colors": ["#ffffff",
//       "#ffffff00"]},
//       {"picture": "particle/spark", "count": 8, "speed": [2, 4], "gravity": [0, -6], "sizes": [1, 0]} ]}
//
// Particles are only visual: nothing is calculated until they are drawn, and no rule of the game may depend on a
// particle's position. Rules may only use the duration of an effect. Equal seeds give equal effects.
#pragma once

#include <string>
#include <vector>

#include "engine/view/visual.h"

struct ParticleEmitter {
  std::string picture = "particle/spark";
  float start = 0;            // seconds until this emitter begins
  int count = 0;              // number of particles that appear at once
  float repeatInterval = 0;   // seconds after which `count` particles appear again; 0: they appear only once
  float rate = 0;             // number of particles that appear one by one per second
  Vec2 life{0.5f, 0.5f};      // lifetime in seconds; this and other pairs are the minimum and the maximum
  Vec2 radius;                // distance from the centre at the start
  Vec2 speed;                 // world units per second, in the direction of the particle
  float direction = 90;       // direction in which the particles fly, in degrees
  float spread = 360;         // size of the range around `direction`, in degrees
  Vec2 gravity;               // acceleration, in world units per second per second
  float drag = 0;             // the approximate part of the speed that is lost per second
  Vec2 size{1, 1};            // scale of the picture
  std::vector<float> sizes;   // factors for `size`, distributed evenly over the lifetime
  std::vector<Color> colors;  // colours, distributed evenly over the lifetime
  Vec2 turn;                  // rotation at the start, in degrees
  Vec2 spin;                  // speed of the rotation, in degrees per second
  bool aligned = false;       // the picture is rotated in the direction of flight
  bool additive = false;      // additive blending
  bool staysInPlace = false;  // a particle doesn't move with its object after it has appeared
  FIELDS(picture, start, count, repeatInterval, rate, life, radius, speed, direction, spread, gravity, drag, size,
         sizes, colors, turn, spin, aligned, additive, staysInPlace)

  mutable const Picture* loaded = nullptr;  // loaded when a particle is first drawn
};

struct ParticleRecipe {
  float duration = 1;  // seconds in which new particles appear
  bool loop = false;
  std::vector<ParticleEmitter> emitters;
  FIELDS(duration, loop, emitters)

  static const ParticleRecipe& Load(std::string_view name);  // assets/particles/<name>.json
};

class Particles : public Visual {
 public:
  void Draw(Painter& painter) const override;

  void Play();                        // starts from the beginning; existing particles stay
  void Stop();                        // no new particles appear
  void Clear();                       // removes all particles
  void SetEmitting(bool isEmitting);  // enables or disables new particles, while the effect's time continues
  bool IsPlaying() const;             // whether new particles may still appear
  float Duration() const;
  // Lets all particles fly to `target` and disappear there. If `target` is null, they fly normally again.
  void PullTo(Object* target, float unitsPerSecond);

  std::string recipe;
  float duration = 0;  // if not 0, used instead of the recipe's duration
  float speed = 1;     // factor for the effect's time; 0: all particles stop
  bool playOnShow = true;
  bool ignorePause = false;  // uses real seconds, also while the game is paused
  int seed = 0;              // 0: random
  FIELDS_AFTER(Visual, recipe, duration, speed, playOnShow, ignorePause, seed)

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  struct Particle {
    int emitterIndex;  // index in the recipe's emitters
    uint32_t seed;
    double birthTime;  // the effect's time at which the particle appeared
    Matrix transform;  // transform of the object when the particle appeared, for emitters with `staysInPlace`
  };
  const ParticleRecipe& GetRecipe() const;
  double AdvanceEffectTime() const;
  void EmitPendingParticles() const;
  void AddParticle(int emitterIndex, double birthTime) const;
  void DrawParticle(const Particle& particle, float ageSeconds, float lifetimeSeconds, Painter& painter) const;

  mutable const ParticleRecipe* recipe_ = nullptr;
  mutable std::vector<Particle> particles_;
  mutable double lastWorldTime_ = 0;  // the world's time when effectTime_ was last updated
  mutable double effectTime_ = 0;     // seconds since Play(), multiplied by `speed`
  mutable double emittedUntil_ = 0;   // all particles up to this effect time have been added
  mutable uint32_t emittedCount_ = 0;
  bool isPlaying_ = false, isEmitting_ = true;
  Handle<Object> target_;
  float pullSpeed_ = 0;
};
