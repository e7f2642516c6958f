// What the equipped relics add up to. A sum is found by ability and two targets: an element, a hero or a step of a
// skill, or "-1" and -1 for bonuses that apply to everything.
#pragma once

#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/runtime/singleton.h"

struct CharacterAwakeAbilityData;

class RelicManager : public SceneSingleton<RelicManager> {
 public:
  void Load() override;

  static void RefreshRelicAbility();  // the player's data does so after every change
  static float GetRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01 = "-1",
                               int target02 = -1);
  static std::vector<CharacterAwakeAbilityData> GetRelicAbility(CharacterType characterType);  // its skills' bonuses

  // Told the new sum.
  static Signal<float>& OnRefreshRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01 = "-1",
                                              int target02 = -1);

 private:
  using Key = std::tuple<UpgradeAbilityType, std::string, int>;
  template <class Value>
  using KeyMap = std::map<Key, Value, std::less<>>;  // finds without copying texts
  static KeyMap<Signal<float>>& Signals();
  void SumUp();
  KeyMap<float> sums_;
};
