#include "engine/view/particles.h"

#include <algorithm>
#include <map>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/world/world.h"

COMPONENT(Particles)

namespace {
constexpr size_t mostFlying = 2000;

// A number from 0 to 1 for each question about a particle.
float RandomFor(uint32_t seed, uint32_t question) {
  uint32_t x = seed * 0x9e3779b9u + question * 0x85ebca6bu;
  x = (x ^ x >> 16) * 0x7feb352du;
  x = (x ^ x >> 15) * 0x846ca68bu;
  return float((x ^ x >> 16) >> 8) / float(0xffffff);
}
float Between(Vec2 range, uint32_t seed, uint32_t question) {
  return Lerp(range.x, range.y, RandomFor(seed, question));
}

// From the first to the last in even steps.
template <class T>
T Along(const std::vector<T>& values, float ratio) {
  const float place = ratio * float(values.size() - 1);
  const size_t before = std::min(size_t(place), values.size() - 1), after = std::min(before + 1, values.size() - 1);
  return Lerp(values[before], values[after], place - float(before));
}
}  // namespace

const ParticleRecipe& ParticleRecipe::Load(std::string_view name) {
  static std::map<std::string, ParticleRecipe, std::less<>> loaded;
  if (const auto found = loaded.find(name); found != loaded.end()) return found->second;
  ParticleRecipe& recipe = loaded[std::string(name)];
  if (const auto file = DataFile::Load(AssetPath("particles/" + std::string(name) + ".json")); file && file->Root())
    Read(recipe, *file->Root());
  return recipe;
}

const ParticleRecipe& Particles::Recipe() const {
  if (!recipe_) recipe_ = &ParticleRecipe::Load(recipe);
  return *recipe_;
}

float Particles::Duration() const { return duration > 0 ? duration : Recipe().duration; }

// ---- time ----

void Particles::OnShown() {
  flying_.clear();
  if (playOnShow) Play();
}

void Particles::OnHidden() {
  flying_.clear();
  plays_ = false;
}

double Particles::Now() const {
  const Time& time = GetWorld().time;
  const double world = ignorePause ? time.real : time.game;
  time_ += (world - std::exchange(worldTime_, world)) * speed;
  return time_;
}

void Particles::Play() {
  const double past = Now();
  for (Particle& particle : flying_) particle.birth -= past;
  time_ = 0;
  emittedUntil_ = -1e-6;
  plays_ = true;
}

void Particles::Stop() {
  CatchUp();
  plays_ = false;
}

void Particles::Clear() {
  Now();
  emittedUntil_ = time_;
  flying_.clear();
}

void Particles::SetEmission(bool on) {
  if (emits_ == on) return;
  CatchUp();
  emits_ = on;
}

bool Particles::IsPlaying() const { return plays_ && (Recipe().loop || Now() < Duration()); }

void Particles::PullTo(Object* target, float unitsPerSecond) {
  target_ = target;
  pull_ = unitsPerSecond;
}

// Brings into being what came since it was last drawn, as far as it still flies.
void Particles::CatchUp() const {
  const double now = Now(), from = std::exchange(emittedUntil_, now);
  const ParticleRecipe& made = Recipe();
  const double length = Duration(), until = made.loop ? now : std::min(now, length);
  if (!plays_ || !emits_ || until <= from) return;
  for (int i = 0; i < int(made.emitters.size()); ++i) {
    const ParticleEmitter& emitter = made.emitters[size_t(i)];
    const double since = std::max(from, now - emitter.life.y);
    // Times are start + n * step, behind `since`.
    const auto each = [&](double step, auto add) {
      double n = step > 0 ? std::max(0.0, std::floor((since - emitter.start) / step) + 1) : 0;
      for (double birth; birth = emitter.start + n * step, birth <= until; ++n) {
        if (birth > since) add(birth);
        if (step <= 0 || flying_.size() >= mostFlying) break;
      }
    };
    if (emitter.count > 0)
      each(emitter.every > 0 ? emitter.every
           : made.loop       ? length
                             : 0,
           [&](double birth) {
             for (int n = 0; n < emitter.count; ++n) Add(i, birth);
           });
    if (emitter.rate > 0) each(1 / double(emitter.rate), [&](double birth) { Add(i, birth); });
  }
}

void Particles::Add(int emitter, double birth) const {
  if (flying_.size() >= mostFlying) return;
  const uint32_t own = seed ? uint32_t(seed) : uint32_t(Id());
  flying_.push_back({emitter, own * 7919u + ++born_, birth, Owner().WorldMatrix()});
}

// ---- looks ----

void Particles::Draw(Painter& painter) const {
  CatchUp();
  size_t kept = 0;
  for (size_t i = 0; i < flying_.size(); ++i) {
    const Particle particle = flying_[i];
    const float life = Between(Recipe().emitters[size_t(particle.emitter)].life, particle.seed, 0);
    const float age = float(time_ - particle.birth);
    if (age >= life) continue;
    flying_[kept++] = particle;
    DrawOne(particle, std::max(age, 0.f), life, painter);
  }
  flying_.resize(kept);
}

void Particles::DrawOne(const Particle& particle, float age, float life, Painter& painter) const {
  const ParticleEmitter& emitter = Recipe().emitters[size_t(particle.emitter)];
  const uint32_t seed = particle.seed;
  const float ratio = age / life;

  const Vec2 way = Towards(emitter.direction + emitter.spread * (RandomFor(seed, 1) - 0.5f));
  const Vec2 start = way * Between(emitter.radius, seed, 2), speed = way * Between(emitter.speed, seed, 3);
  const float slowed = emitter.drag > 0 ? (1 - std::exp(-emitter.drag * age)) / emitter.drag : age;
  Vec2 position = start + speed * slowed + emitter.gravity * (age * age / 2);
  const Matrix& place = emitter.stays ? particle.place : Owner().WorldMatrix();
  if (const Object* target = target_.Get()) {
    const Vec2 rest = place.Inverse().Point(target->WorldPosition()) - start;
    const float distance = rest.Length();
    if (pull_ * age >= distance) return;
    position = start + rest * (pull_ * age / distance);
  }

  float turn = Between(emitter.turn, seed, 4) + Between(emitter.spin, seed, 5) * age;
  if (emitter.aligned) turn += AngleOf(speed * std::exp(-emitter.drag * age) + emitter.gravity * age);
  float size = Between(emitter.size, seed, 6) * artUnit;
  if (!emitter.sizes.empty()) size *= Along(emitter.sizes, ratio);
  PaintStyle style = Style();
  style.additive |= emitter.additive;
  if (!emitter.colors.empty()) style.tint = style.tint.Times(Along(emitter.colors, ratio));
  if (!emitter.loaded) emitter.loaded = &Picture::Load(emitter.picture);
  painter.Draw(*emitter.loaded, place * Matrix::Compose(position, turn, {size, size}), style);
}
