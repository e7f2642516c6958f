#include "engine/view/particles.h"

#include <algorithm>
#include <map>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/world/world.h"

COMPONENT(Particles)

namespace {
constexpr size_t maxParticles = 2000;

// Returns a random number from 0 to 1. The same arguments always give the same number.
float GetRandomRatio(uint32_t seed, uint32_t propertyIndex) {
  uint32_t hash = seed * 0x9e3779b9u + propertyIndex * 0x85ebca6bu;
  hash = (hash ^ hash >> 16) * 0x7feb352du;
  hash = (hash ^ hash >> 15) * 0x846ca68bu;
  return float((hash ^ hash >> 16) >> 8) / float(0xffffff);
}
float GetRandomInRange(Vec2 range, uint32_t seed, uint32_t propertyIndex) {
  return Lerp(range.x, range.y, GetRandomRatio(seed, propertyIndex));
}

// Returns the value at `ratio`, from 0 (the first value) to 1 (the last value). Blends neighbouring values.
template <class T>
T InterpolateAt(const std::vector<T>& values, float ratio) {
  const float position = ratio * float(values.size() - 1);
  const size_t index = std::min(size_t(position), values.size() - 1),
               nextIndex = std::min(index + 1, values.size() - 1);
  return Lerp(values[index], values[nextIndex], position - float(index));
}
}  // namespace

const ParticleRecipe& ParticleRecipe::Load(std::string_view name) {
  static std::map<std::string, ParticleRecipe, std::less<>> loadedRecipes;
  if (const auto found = loadedRecipes.find(name); found != loadedRecipes.end()) return found->second;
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

double Particles::UpdateTime() const {
  const Time& time = GetWorld().time;
  const double worldTime = ignorePause ? time.real : time.game;
  const double passedSeconds = worldTime - std::exchange(lastWorldTime_, worldTime);
  effectTime_ += passedSeconds * speed;
  return effectTime_;
}

void Particles::Play() {
  const double timeBeforeRestart = UpdateTime();
  for (Particle& particle : particles_) particle.birthTime -= timeBeforeRestart;
  effectTime_ = 0;
  constexpr double justBeforeStart = -1e-6;
  emittedUntil_ = justBeforeStart;
  isPlaying_ = true;
}

void Particles::Stop() {
  EmitPending();
  isPlaying_ = false;
}

void Particles::Clear() {
  UpdateTime();
  emittedUntil_ = effectTime_;
  particles_.clear();
}

void Particles::SetEmitting(bool on) {
  if (isEmitting_ == on) return;
  EmitPending();
  isEmitting_ = on;
}

bool Particles::IsPlaying() const { return isPlaying_ && (GetRecipe().loop || UpdateTime() < Duration()); }

void Particles::PullTo(Object* target, float unitsPerSecond) {
  target_ = target;
  pullSpeed_ = unitsPerSecond;
}

// Adds the particles that should have appeared since the last call. Skips particles whose lifetime has already ended.
void Particles::EmitPending() const {
  const double now = UpdateTime(), previousTime = std::exchange(emittedUntil_, now);
  const ParticleRecipe& usedRecipe = GetRecipe();
  const double effectDuration = Duration(), maxBirth = usedRecipe.loop ? now : std::min(now, effectDuration);
  if (!isPlaying_ || !isEmitting_ || maxBirth <= previousTime) return;
  for (int i = 0; i < int(usedRecipe.emitters.size()); ++i) {
    const ParticleEmitter& emitter = usedRecipe.emitters[size_t(i)];
    const double minBirth = std::max(previousTime, now - emitter.life.y);
    // The emitter adds particles every `step` seconds. Calls `addParticles(time)` for each time between `minBirth` and
    // `maxBirth` at which it does this.
    const auto emitInSteps = [&](double step, auto addParticles) {
      double n = step > 0 ? std::max(0.0, std::floor((minBirth - emitter.start) / step) + 1) : 0;
      for (double birthTime; birthTime = emitter.start + n * step, birthTime <= maxBirth; ++n) {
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
  if (particles_.size() >= maxParticles) return;
  constexpr uint32_t prime = 7919;
  const uint32_t effectSeed = seed ? uint32_t(seed) : uint32_t(Id()),
                 particleSeed = effectSeed * prime + ++emittedCount_;
  particles_.push_back({emitterIndex, particleSeed, birthTime, Owner().WorldMatrix()});
}

// ---- drawing ----

void Particles::Draw(Painter& painter) const {
  EmitPending();
  size_t remainingCount = 0;
  for (size_t i = 0; i < particles_.size(); ++i) {
    const Particle particle = particles_[i];
    const float life = GetRandomInRange(GetRecipe().emitters[size_t(particle.emitterIndex)].life, particle.seed, 0);
    const float age = float(effectTime_ - particle.birthTime);
    if (age >= life) continue;
    particles_[remainingCount++] = particle;
    DrawParticle(particle, std::max(age, 0.f), life, painter);
  }
  particles_.resize(remainingCount);
}

void Particles::DrawParticle(const Particle& particle, float age, float life, Painter& painter) const {
  const ParticleEmitter& emitter = GetRecipe().emitters[size_t(particle.emitterIndex)];
  const uint32_t seed = particle.seed;
  const float ratio = age / life;

  const Vec2 direction = DirectionOf(emitter.direction + emitter.spread * (GetRandomRatio(seed, 1) - 0.5f));
  const Vec2 start = direction * GetRandomInRange(emitter.radius, seed, 2),
             speed = direction * GetRandomInRange(emitter.speed, seed, 3);
  const float flightTime = emitter.drag > 0 ? (1 - std::exp(-emitter.drag * age)) / emitter.drag : age;
  Vec2 position = start + speed * flightTime + emitter.gravity * (age * age / 2);
  const Matrix& transform = emitter.staysInPlace ? particle.transform : Owner().WorldMatrix();
  if (const Object* target = target_.Get()) {
    const Vec2 distanceToTarget = transform.Inverse().TransformPoint(target->WorldPosition()) - start;
    const float distance = distanceToTarget.Length();
    if (pullSpeed_ * age >= distance) return;
    position = start + distanceToTarget * (pullSpeed_ * age / distance);
  }

  float rotation = GetRandomInRange(emitter.turn, seed, 4) + GetRandomInRange(emitter.spin, seed, 5) * age;
  if (emitter.aligned) rotation += AngleOf(speed * std::exp(-emitter.drag * age) + emitter.gravity * age);
  float size = GetRandomInRange(emitter.size, seed, 6) * worldUnitsPerArtUnit;
  if (!emitter.sizes.empty()) size *= InterpolateAt(emitter.sizes, ratio);
  PaintStyle style = Style();
  style.additive |= emitter.additive;
  if (!emitter.colors.empty()) style.tint = style.tint.Times(InterpolateAt(emitter.colors, ratio));
  if (!emitter.loaded) emitter.loaded = &Picture::Load(emitter.picture);
  painter.Draw(*emitter.loaded, transform * Matrix::Compose(position, rotation, {size, size}), style);
}
