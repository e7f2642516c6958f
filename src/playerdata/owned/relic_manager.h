// Adds up the bonuses of the equipped relics. Each bonus improves an ability of a target, for example of a hero or an
// element. Some bonuses only improve the skill of one step of a hero. The target name "-1" stands for all targets, and
// the skill step -1 stands for all steps.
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
  // Returns the total bonus of the equipped relics for exactly this ability, target and step.
  static float GetRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& targetName = "-1",
                               int skillStep = -1);
  // Returns the bonuses for the skills of this hero.
  static std::vector<CharacterAwakeAbilityData> GetRelicAbility(CharacterType characterType);

  // Returns the signal that is emitted with the new bonus after each change of relics or decks.
  static Signal<float>& OnRefreshRelicAbility(UpgradeAbilityType relicAbilityType, const std::string& targetName = "-1",
                                              int skillStep = -1);

 private:
  // Identifies a bonus: the ability, the name of its target, and the skill step.
  using Key = std::tuple<UpgradeAbilityType, std::string, int>;
  template <class Value>
  using KeyMap = std::map<Key, Value, std::less<>>;  // with std::less<>, `find` doesn't need to copy the text
  static KeyMap<Signal<float>>& AbilityBonusSignals();
  void RecalculateAbilityBonuses();
  KeyMap<float> abilityBonuses_;  // of all equipped relics together
};
