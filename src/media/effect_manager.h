// Generates effects, and returns them to their pools.
//
//   EffectManager::Generate(EffectType::HitEffect_NormalHit, position);
//   EffectManager::Generate<Effect_Money>(EffectType::Resource_Money, position, amount);
//   if (Effect* aura = EffectManager::Generate(EffectType::DungeonEffect_Red)) aura->Follow(monster);
//
// Generate returns null if the effect has no template, or if there is no EffectManager, as in most tests. `position` is
// a position in the world. For effects of the user interface, it is in canvas units from the center of the screen.
#pragma once

#include <unordered_map>

#include "foundation/runtime/singleton.h"
#include "media/effect.h"

class EffectManager : public SceneSingleton<EffectManager> {
 public:
  void Load() override;

  static Effect* Generate(EffectType effectType);
  static Effect* Generate(EffectType effectType, Vec2 position);
  template <class Kind, class... Parameters>
  static Kind* Generate(EffectType effectType, Vec2 position, Parameters&&... parameters) {
    Kind* effect = dynamic_cast<Kind*>(Generate(effectType, position));
    if (effect) effect->Generate(std::forward<Parameters>(parameters)...);
    return effect;
  }
  static void Return(Effect& effect);
  static Effect* GetUseEffect(EffectType effectType);  // the oldest effect of this type in use, or null

  void Clear();  // returns all effects; called when the game switches between restaurant and battle

  // Returns the parent object for effects of the user interface. This object is in front of all screens, and ignores
  // taps.
  Object& GetOrAddCanvas();

 private:
  bool LoadTemplate(EffectType effectType);
  PoolDictionary<EffectType, Effect> pool_;
  std::unordered_map<EffectType, bool> hasTemplate_;
  Handle<Object> canvas_;
  int lastGenerationNumber_ = 0;
};
