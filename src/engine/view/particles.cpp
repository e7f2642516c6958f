/*
 * Calculates each particle directly from its seed and its age, so that no position or speed is
 * stored between frames. Draw first adds the particles that are due since `emittedUntil_`, then
 * removes the expired ones and paints the rest. The effect has its own clock, which only moves
 * when a method calls AdvanceEffectTime. That is why const methods change the mutable fields, and
 * why methods that change the emission bring the clock up to date first.
 */
#include "engine/view/particles.h"

#include <algorithm>
#include <map>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/world/world.h"

COMPONENT(Particles)

namespace {
// The limit for one component. Particles beyond it are left out, not delayed, because
// `emittedUntil_` has already moved on.
constexpr size_t maxParticles = 2000;

// The random properties of a particle.
enum RandomProperty : uint32_t {
  // These numbers are part of the hash, so a new order would change the look of effects with a
  // fixed seed.
  lifetimeProperty,
  directionProperty,
  radiusProperty,
  speedProperty,
  rotationProperty,
  spinProperty,
  sizeProperty
};

// Returns a random number from 0 to 1. The same arguments always give the same number.
float GetRandomRatio(uint32_t seed, RandomProperty property) {
  uint32_t hash = seed * 0x9e3779b9u + property * 0x85ebca6bu;
  hash = (hash ^ hash >> 16) * 0x7feb352du;
  hash = (hash ^ hash >> 15) * 0x846ca68bu;
  // Keeps the upper 24 bits, which a float can hold exactly. The largest value, 0xffffff, gives
  // exactly 1.
  return float((hash ^ hash >> 16) >> 8) / float(0xffffff);
}
float GetRandomInRange(Vec2 range, uint32_t seed, RandomProperty property) {
  return Lerp(range.x, range.y, GetRandomRatio(seed, property));
}

// Returns the value at a position in the list: `ratio` 0 is the first value, and 1 is the last value. Blends
// neighbouring values.
template <class T>
T InterpolateAt(const std::vector<T>& values, float ratio) {
  // With three values and `ratio` 0.75, the exact index is 1.5: halfway between the second and the
  // third value. The list must not be empty, because `size() - 1` would wrap around.
  const float exactIndex = ratio * float(values.size() - 1);
  const size_t index = std::min(size_t(exactIndex), values.size() - 1),
               nextIndex = std::min(index + 1, values.size() - 1);
  return Lerp(values[index], values[nextIndex], exactIndex - float(index));
}
}  // namespace

const ParticleRecipe& ParticleRecipe::Load(std::string_view name) {
  static std::map<std::string, ParticleRecipe, std::less<>> loadedRecipes;
  if (const auto found = loadedRecipes.find(name); found != loadedRecipes.end()) return found->second;
  // The entry is made before the file is read, so a missing file leaves a recipe without emitters
  // and isn't searched for again. References to entries of a std::map stay valid when others are
  // added.
  ParticleRecipe& recipe = loadedRecipes[std::string(name)];
  if (const auto file = DataFile::Load(AssetPath("particles/" + std::string(name) + ".json")); file && file->Root())
    Read(recipe, *file->Root());
  return recipe;
}

const ParticleRecipe& Particles::GetRecipe() const {
  if (!recipe_) recipe_ = &ParticleRecipe::Load(recipe);
  return *recipe_;
}

float Particles::Duration() const { return duration > 0 ? duration : GetRecipe().duration; }

// ---- time ----

void Particles::OnShown() {
  particles_.clear();
  if (playOnShow) Play();
}

void Particles::OnHidden() {
  particles_.clear();
  isPlaying_ = false;
}

// Adds the world time since the last call, multiplied by `speed`: 2 seconds at speed 0.5 add 1. A
// second call at the same world time adds nothing.
double Particles::AdvanceEffectTime() const {
  const Time& time = GetWorld().time;
  const double worldTime = ignorePause ? time.real : time.game;
  const double passedSeconds = worldTime - std::exchange(lastWorldTime_, worldTime);
  effectTime_ += passedSeconds * speed;
  return effectTime_;
}

void Particles::Play() {
  const double timeBeforeRestart = AdvanceEffectTime();
  // Keeps the age of existing particles: one born at 4.5 has the birth time -0.5 after a restart
  // at 5, so its age is still 0.5.
  for (Particle& particle : particles_) particle.birthTime -= timeBeforeRestart;
  effectTime_ = 0;
  // Only births after `emittedUntil_` are added, so it must be below 0 for particles that appear
  // at 0.
  constexpr double justBeforeStart = -1e-6;
  emittedUntil_ = justBeforeStart;
  isPlaying_ = true;
}

void Particles::Stop() {
  // Must come first, because nothing is added once `isPlaying_` is false, not even births since
  // the last frame.
  EmitPendingParticles();
  isPlaying_ = false;
}

void Particles::Clear() {
  AdvanceEffectTime();
  // Births that are due but not yet added are dropped as well. The effect goes on from here.
  emittedUntil_ = effectTime_;
  particles_.clear();
}

void Particles::SetEmitting(bool isEmitting) {
  if (isEmitting_ == isEmitting) return;
  // When emission is switched on, this call only moves `emittedUntil_` to now, so the particles of
  // the pause don't appear all at once.
  EmitPendingParticles();
  isEmitting_ = isEmitting;
}

bool Particles::IsPlaying() const { return isPlaying_ && (GetRecipe().loop || AdvanceEffectTime() < Duration()); }

void Particles::PullTo(Object* target, float unitsPerSecond) {
  target_ = target;
  pullSpeed_ = unitsPerSecond;
}

// Adds the particles that should have appeared since the last call. Skips particles whose lifetime has already ended.
void Particles::EmitPendingParticles() const {
  const double now = AdvanceEffectTime(), previousTime = std::exchange(emittedUntil_, now);
  const ParticleRecipe& usedRecipe = GetRecipe();
  const double effectDuration = Duration(), maxBirth = usedRecipe.loop ? now : std::min(now, effectDuration);
  if (!isPlaying_ || !isEmitting_ || maxBirth <= previousTime) return;
  for (int i = 0; i < int(usedRecipe.emitters.size()); ++i) {
    const ParticleEmitter& emitter = usedRecipe.emitters[size_t(i)];
    // After a long time without drawing, older births are skipped: at 100 seconds with a longest
    // lifetime of 2, only those after 98 count.
    const double minBirth = std::max(previousTime, now - emitter.life.y);
    // The emitter adds particles every `step` seconds. This function calls `addParticles(birthTime)` for each such
    // moment between `minBirth` and `maxBirth`.
    const auto emitInSteps = [&](double step, auto addParticles) {
      // The first step after `minBirth`: with start 0, step 0.5 and `minBirth` 1.2, n is 3 and the
      // birth time 1.5. A step of 0 means a single birth at `start`.
      double n = step > 0 ? std::max(0.0, std::floor((minBirth - emitter.start) / step) + 1) : 0;
      for (double birthTime; birthTime = emitter.start + n * step, birthTime <= maxBirth; ++n) {
        // For a step of 0, this check keeps the single birth from being added again in later
        // frames.
        if (birthTime > minBirth) addParticles(birthTime);
        if (step <= 0 || particles_.size() >= maxParticles) break;
      }
    };
    if (emitter.count > 0)
      emitInSteps(emitter.repeatInterval > 0 ? emitter.repeatInterval
                  : usedRecipe.loop          ? effectDuration
                                             : 0,
                  [&](double birthTime) {
                    for (int n = 0; n < emitter.count; ++n) AddParticle(i, birthTime);
                  });
    if (emitter.rate > 0) emitInSteps(1 / double(emitter.rate), [&](double birthTime) { AddParticle(i, birthTime); });
  }
}

void Particles::AddParticle(int emitterIndex, double birthTime) const {
  // Checked here too, because one burst can pass the limit between two checks in the loop.
  if (particles_.size() >= maxParticles) return;
  constexpr uint32_t prime = 7919;
  // The factor keeps neighbouring seeds apart: seeds 3 and 4 begin at 23758 and 31677, so their
  // first 7919 particles share no seed.
  const uint32_t effectSeed = seed ? uint32_t(seed) : uint32_t(Id()),
                 particleSeed = effectSeed * prime + ++emittedCount_;
  particles_.push_back({emitterIndex, particleSeed, birthTime, Owner().WorldMatrix()});
}

// ---- drawing ----

void Particles::Draw(Painter& painter) const {
  EmitPendingParticles();
  size_t remainingCount = 0;
  for (size_t i = 0; i < particles_.size(); ++i) {
    // Must be a copy or stay unchanged while the list is compacted in place. If the second of
    // three particles has expired, the third moves to its slot.
    const Particle particle = particles_[i];
    const float lifetimeSeconds =
        GetRandomInRange(GetRecipe().emitters[size_t(particle.emitterIndex)].life, particle.seed, lifetimeProperty);
    const float ageSeconds = float(effectTime_ - particle.birthTime);
    if (ageSeconds >= lifetimeSeconds) continue;
    particles_[remainingCount++] = particle;
    DrawParticle(particle, std::max(ageSeconds, 0.f), lifetimeSeconds, painter);
  }
  particles_.resize(remainingCount);
}

void Particles::DrawParticle(const Particle& particle, float ageSeconds, float lifetimeSeconds,
                             Painter& painter) const {
  const ParticleEmitter& emitter = GetRecipe().emitters[size_t(particle.emitterIndex)];
  const uint32_t particleSeed = particle.seed;
  const float ageRatio = ageSeconds / lifetimeSeconds;

  // The spread lies evenly around the direction: 90 with a spread of 60 gives 60 to 120 degrees.
  const Vec2 direction =
      DirectionOf(emitter.direction + emitter.spread * (GetRandomRatio(particleSeed, directionProperty) - 0.5f));
  const Vec2 start = direction * GetRandomInRange(emitter.radius, particleSeed, radiusProperty),
             startVelocity = direction * GetRandomInRange(emitter.speed, particleSeed, speedProperty);
  // Drag shortens the flight as if time ran out: with drag 2, one second counts as about 0.43, and
  // never more than 0.5. Gravity isn't slowed by it.
  const float flightTime = emitter.drag > 0 ? (1 - std::exp(-emitter.drag * ageSeconds)) / emitter.drag : ageSeconds;
  Vec2 position = start + startVelocity * flightTime + emitter.gravity * (ageSeconds * ageSeconds / 2);
  const Matrix& transform = emitter.staysInPlace ? particle.transform : Owner().WorldMatrix();
  if (const Object* target = target_.Get()) {
    const Vec2 distanceToTarget = transform.Inverse().TransformPoint(target->WorldPosition()) - start;
    const float distance = distanceToTarget.Length();
    // A particle that has arrived isn't drawn, but stays in the list until its lifetime ends. This
    // also prevents a division by a distance of 0.
    if (pullSpeed_ * ageSeconds >= distance) return;
    position = start + distanceToTarget * (pullSpeed_ * ageSeconds / distance);
  }

  float rotation = GetRandomInRange(emitter.turn, particleSeed, rotationProperty) +
                   GetRandomInRange(emitter.spin, particleSeed, spinProperty) * ageSeconds;
  if (emitter.aligned)
    rotation += AngleOf(startVelocity * std::exp(-emitter.drag * ageSeconds) + emitter.gravity * ageSeconds);
  float size = GetRandomInRange(emitter.size, particleSeed, sizeProperty) * worldUnitsPerArtUnit;
  if (!emitter.sizes.empty()) size *= InterpolateAt(emitter.sizes, ageRatio);
  PaintStyle style = GetPaintStyle();
  style.additive |= emitter.additive;
  if (!emitter.colors.empty()) style.tint = style.tint.Times(InterpolateAt(emitter.colors, ageRatio));
  // The recipe is shared, so the picture is looked up once for all effects that use it.
  if (!emitter.loaded) emitter.loaded = &Picture::Load(emitter.picture);
  painter.Draw(*emitter.loaded, transform * Matrix::Compose(position, rotation, {size, size}), style);
}
