// What the player has in one battle beside his heroes: passive skills, rerolls, the three items. The skills of heroes
// stand in skills/, and InGameSkillManager has their pools.
#pragma once

#include "battle/stage/in_game_stage.h"

class InGameSkillController : public InGameStageObject {
 public:
  void Initialize() override;

  int GetPassiveSkillLevel(PassiveSkillType type) const;
  float GetPassiveSkillValue(PassiveSkillType type) const;  // at its level; 0 when it was never picked
  void SetPassiveSkillLevel(PassiveSkillType type, int addLevel);
  const OrderedMap<PassiveSkillType, int>& GetPassiveSkillTypeDictionary() const { return passives_; }
  std::vector<PassiveSkillType> GetEnableLevelUpPassiveSkillTypeList() const;  // that may be offered now

  int AdsRetryCount = 0;      // rerolls that an advert pays for
  int AbilityRetryCount = 0;  // free ones, of relics
  int RetryCount() const { return AdsRetryCount + AbilityRetryCount; }
  bool UseRetryCount();

  float GetMaxHP() const;  // factors of talents
  float GetBaseAttackPowerValue() const;
  bool GetCriticalChance(float addValue) const;   // one roll
  float GetCriticalDamage(float addValue) const;  // percent
  float GetExpAddValue(float exp) const;

  // ---- items: how many of each this battle still allows ----
  int RemainReviveCount = 0, RemainHealCount = 0, RemainDamageBuffCount = 0;
  int RemainCount(CurrencyType itemType) const;
  bool MayUseItem(CurrencyType itemType) const;  // one is allowed, and of use: it says if it isn't
  // Checks that, takes one from the player's stock, and lets it work. What is missing is offered in a small shop.
  bool UseItem(CurrencyType itemType);

 private:
  OrderedMap<PassiveSkillType, int> passives_;
  OrderedMap<TalentUpgradeType, float> talents_;
};
