// The player's passive skills, rerolls and items in one battle. The heroes' skills are in the folder skills/.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameSkillController : public InGameStageObject {
 public:
  void Initialize() override;

  int GetPassiveSkillLevel(PassiveSkillType type) const;
  // Returns the skill's value from Table_Skill at its current level, or 0 if the player doesn't have this skill.
  float GetPassiveSkillValue(PassiveSkillType type) const;
  void SetPassiveSkillLevel(PassiveSkillType type, int addedLevels);  // raises the level by `addedLevels`
  const OrderedMap<PassiveSkillType, int>& GetPassiveSkillTypeDictionary() const { return passiveSkillLevels_; }
  // Returns the passive skills that a level-up can offer now.
  std::vector<PassiveSkillType> GetEnableLevelUpPassiveSkillTypeList() const;

  int AdsRetryCount = 0;      // remaining rerolls for which the player watches an advert
  int AbilityRetryCount = 0;  // remaining free rerolls from relics
  int RetryCount() const { return AdsRetryCount + AbilityRetryCount; }
  bool UseRetryCount();  // uses up a reroll, if possible a free one; returns false if none is left

  float GetMaxHP() const;                 // the factor by which talents raise the wall's health
  float GetBaseAttackPowerValue() const;  // the factor by which talents raise the heroes' damage
  // Decides at random whether a hit is critical. `bonusPercent` is added to the usual chance.
  bool GetCriticalChance(float bonusPercent) const;
  float GetCriticalDamage(float bonusPercent) const;  // percent
  float GetExpAddValue(float exp) const;              // the bonus experience for `exp`

  // ---- items ----
  int RemainReviveCount = 0, RemainHealCount = 0, RemainDamageBuffCount = 0;  // how often each item can still be used
  int GetRemainingUses(CurrencyType itemType) const;
  // Returns whether the player can use the item now. If the item would have no effect, shows a message with the reason.
  bool CanUseItemOrShowReason(CurrencyType itemType) const;
  // Uses an item of the type `itemType`. Returns false if the player can't use the item now. If he has no such item,
  // also opens a popup in which he can buy it.
  bool UseItem(CurrencyType itemType);

 private:
  OrderedMap<PassiveSkillType, int> passiveSkillLevels_;
  OrderedMap<TalentUpgradeType, float> talentValues_;
};
