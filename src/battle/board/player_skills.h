// The player's passive skills, rerolls and items in one battle. The heroes' skills are defined in skills/, and
// InGameSkillManager has their pools.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameSkillController : public InGameStageObject {
 public:
  void Initialize() override;

  int GetPassiveSkillLevel(PassiveSkillType type) const;
  // The value at the skill's present level; 0 without the skill.
  float GetPassiveSkillValue(PassiveSkillType type) const;
  void SetPassiveSkillLevel(PassiveSkillType type, int addLevel);
  const OrderedMap<PassiveSkillType, int>& GetPassiveSkillTypeDictionary() const { return passives_; }
  // The skills that a level-up may offer now.
  std::vector<PassiveSkillType> GetEnableLevelUpPassiveSkillTypeList() const;

  int AdsRetryCount = 0;      // rerolls for which the player watches an advert
  int AbilityRetryCount = 0;  // free rerolls, which relics give
  int RetryCount() const { return AdsRetryCount + AbilityRetryCount; }
  bool UseRetryCount();  // uses one reroll, a free one first; false if there is none

  float GetMaxHP() const;                         // the factor by which talents raise the wall's health
  float GetBaseAttackPowerValue() const;          // the factor by which talents raise the heroes' damage
  bool GetCriticalChance(float addValue) const;   // whether this hit is critical, at random; `addValue` is in percent
  float GetCriticalDamage(float addValue) const;  // percent
  float GetExpAddValue(float exp) const;          // the bonus for this amount of experience

  // ---- items; the counts are how often this battle still allows each of them ----
  int RemainReviveCount = 0, RemainHealCount = 0, RemainDamageBuffCount = 0;
  int GetRemainingUses(CurrencyType itemType) const;
  // Whether the item is allowed and useful now; if it isn't useful, shows a message that says why.
  bool RequireUsableItem(CurrencyType itemType) const;
  // Calls RequireUsableItem, takes one item from the player's stock and uses it. If the player has none, UseCurrency
  // opens a small shop, and UseItem returns false.
  bool UseItem(CurrencyType itemType);

 private:
  OrderedMap<PassiveSkillType, int> passives_;
  OrderedMap<TalentUpgradeType, float> talents_;
};
