// Makes effects and takes them back into their pools.
//
//   EffectManager::Generate(EffectType::HitEffect_NormalHit, place);
//   EffectManager::Generate<Effect_Money>(EffectType::Resource_Money, place, amount);
//   if (Effect* aura = EffectManager::Generate(EffectType::DungeonEffect_Red)) aura->Follow(monster);
//
// Without a manager, as in most tests, or without a template, nothing is shown and Generate returns null. Positions are
// in the world. For effects of the user interface, they are in the canvas, whose middle is (0, 0).
#pragma once

#include <unordered_map>

#include "foundation/runtime/singleton.h"
#include "media/effect.h"

class EffectManager : public SceneSingleton<EffectManager> {
 public:
  void Load() override;

  static Effect* Generate(EffectType effectType);
  static Effect* Generate(EffectType effectType, Vec2 place);
  template <class Kind, class... Parameters>
  static Kind* Generate(EffectType effectType, Vec2 place, Parameters&&... parameters) {
    Kind* effect = dynamic_cast<Kind*>(Generate(effectType, place));
    if (effect) effect->Generate(std::forward<Parameters>(parameters)...);
    return effect;
  }
  static void Return(Effect& effect);
  static Effect* GetUseEffect(EffectType effectType);  // the oldest one in use, or null

  void Clear();  // returns all effects, when a half of the game is left

  // The parent of effects of the user interface: in front of all screens, and without taking taps.
  Object& Interface();

 private:
  bool LoadTemplate(EffectType effectType);
  PoolDictionary<EffectType, Effect> pool_;
  std::unordered_map<EffectType, bool> known_;  // whether there is a template
  Handle<Object> interface_;
  int uses_ = 0;
};
