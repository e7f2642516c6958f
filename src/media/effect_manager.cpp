/*
 * Lends out pooled effects and takes them back. A request loads the template on first use, takes
 * an object from the pool of its type and stamps it with a rising number. The effect ends through
 * its timer, through the loss of the object it follows or through a direct call, and each of these
 * paths runs through ReturnEffect. The static functions give null or do nothing without a manager,
 * so callers check only the result.
 */
#include "media/effect_manager.h"

#include "engine/files/assets.h"
#include "engine/view/particles.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

COMPONENT(Effect)
COMPONENT(EffectManager)

// ---- an effect ----

void Effect::Generate(::EffectType type) {
  type_ = type;
  // A reused object still has the state of its last use, so following and a stopped emission are
  // undone here.
  isFollowing_ = false;
  if (!isEmitting_) SetActiveEmit(true);
  if (time > 0) DelayReturnEffect(time);
}

void Effect::ReturnEffect() { EffectManager::Return(*this); }

void Effect::DelayReturnEffect(float seconds) { Start(ReturnEffectAfter(seconds)); }

Routine Effect::ReturnEffectAfter(float seconds) {
  if (ignoreTimeScale)
    co_await RealSeconds(seconds);
  else
    co_await Seconds(seconds);
  ReturnEffect();
}

void Effect::Follow(Object& target, Vec2 offset) {
  followedObject_ = target;
  followOffset_ = offset;
  isFollowing_ = true;
  Owner().SetWorldPosition(target.WorldPosition() + offset);
}

void Effect::OnLateUpdate(float) {
  if (!isFollowing_) return;
  if (!followedObject_ || !followedObject_->IsShown()) return ReturnEffect();
  Owner().SetWorldPosition(followedObject_->WorldPosition() + followOffset_);
}

void Effect::SetActiveEmit(bool active) {
  isEmitting_ = active;
  for (Particles* particles : Owner().GetAllInTree<Particles>(includeHidden)) particles->SetEmitting(active);
}

// ---- the manager ----

void EffectManager::Load() {
  // Names that don't parse as an EffectType are skipped. Loading here spares the first Generate of
  // a type the work.
  for (const std::string& name : FindAssetNames("templates/effects"))
    if (const auto type = Parse<EffectType>(name)) LoadTemplate(*type);
  SceneSingleton::Load();
}

bool EffectManager::LoadTemplate(EffectType effectType) {
  // A new entry starts as false and stays so if loading fails, so a missing template is looked up
  // only once.
  const auto [entry, isFirstCall] = hasTemplate_.try_emplace(effectType, false);
  bool& hasTemplate = entry->second;
  if (isFirstCall)
    if (const Template* effectTemplate = Template::Load("templates/effects/" + Name(effectType))) {
      pool_.SetParent(Owner());
      pool_.Add(effectType, effectTemplate);
      hasTemplate = true;
    }
  return hasTemplate;
}

Effect* EffectManager::Generate(EffectType effectType) {
  if (effectType == EffectType::None || !IsInstance()) return nullptr;
  EffectManager& manager = *Instance();
  const EffectType poolKey = effectType;
  Effect* effect = manager.LoadTemplate(effectType) ? manager.pool_.Generate(poolKey, effectType) : nullptr;
  // GetUseEffect relies on this order: the lowest number in use belongs to the oldest effect.
  if (effect) effect->generationNumber_ = ++manager.lastGenerationNumber_;
  return effect;
}

Effect* EffectManager::Generate(EffectType effectType, Vec2 position) {
  Effect* effect = Generate(effectType);
  if (effect) effect->Owner().SetWorldPosition(position);
  return effect;
}

void EffectManager::Return(Effect& effect) {
  if (IsInstance()) Instance()->pool_.Return(effect);
}

Effect* EffectManager::GetUseEffect(EffectType effectType) {
  Effect* oldestEffect = nullptr;
  if (IsInstance())
    for (Effect* effect : Instance()->pool_.GetUseObjects(effectType))
      if (!oldestEffect || effect->generationNumber_ < oldestEffect->generationNumber_) oldestEffect = effect;
  return oldestEffect;
}

void EffectManager::Clear() { pool_.Clear(); }

Object& EffectManager::GetOrAddCanvas() {
  if (!canvas_) {
    Object& canvas = Owner().AddChild("Interface");
    canvas.Add<Canvas>([](Canvas& c) { c.order = 1000, c.takesInput = false; });
    canvas_ = canvas;
  }
  return *canvas_;
}
