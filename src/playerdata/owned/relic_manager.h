// Adds up the bonuses of the equipped relics. A sum is identified by its ability and two targets, such as an element, a
// hero or a step of a skill. For bonuses that apply to everything, the targets are "-1" and -1.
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

  static void RefreshRelicAbility();  // called by the player's data after each change of relics or decks
  static float GetRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01 = "-1",
                               int target02 = -1);
  // The bonuses for this hero's skills.
  static std::vector<CharacterAwakeAbilityData> GetRelicAbility(CharacterType characterType);

  // Emitted with the present sum after each change of relics or decks.
  static Signal<float>& OnRefreshRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& target01 = "-1",
                                              int target02 = -1);

 private:
  using Key = std::tuple<UpgradeAbilityType, std::string, int>;
  template <class Value>
  using KeyMap = std::map<Key, Value, std::less<>>;  // std::less<> allows finding entries without copying texts
  static KeyMap<Signal<float>>& Signals();
  void UpdateSums();
  KeyMap<float> sums_;
};
