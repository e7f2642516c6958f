/*
 * Holds the passive skill levels, talent values and counters of one battle and turns them into the
 * numbers that the battle asks for. Initialize has to run first, as it drops old levels, reads the
 * talents and sets the counters. SetPassiveSkillLevel then raises levels, and the getters look
 * them up at each call, so a new level counts at once. Items go through UseItem, which checks,
 * takes payment and only then acts.
 */
#include "battle/board/player_skills.h"

#include "battle/board/board.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"
#include "platform/analytics.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/skill.h"
#include "tables/talent.h"

COMPONENT(InGameSkillController)

using enum CurrencyType;

void InGameSkillController::Initialize() {
  passiveSkillLevels_.clear();
  for (const TalentUpgradeType talent : enumValues<TalentUpgradeType>)
    talentValues_[talent] = Table_Talent::Instance()->GetTalentValue(talent, UserDataManager::GetTalentLv(talent));
  // In a resource dungeon the counters for rerolls and items aren't set, while the talents above
  // still count.
  if (Stage().IsResourceDungeon()) return;

  const GameConfigManager& config = *GameConfigManager::Instance();
  // Stages 1 to 3 of chapter 1 give no advert rerolls, but those of a relic are granted all the
  // same.
  const bool isEarlyStage = Stage().IsNormal() && Stage().Setup.chapterNo == 1 && Stage().Setup.stageNo <= 3;
  AdsRetryCount = isEarlyStage ? 0 : config.SkillSelectRerollCount;
  AbilityRetryCount = Function::RoundToInt(RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Reroll));
  if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_SpecialItem)) return;
  RemainReviveCount = config.Item_UseCount_Revive;
  RemainHealCount = config.Item_UseCount_Heal;
  RemainDamageBuffCount = config.Item_UseCount_DamageBuff;
}

// ---- passive skills ----

int InGameSkillController::GetPassiveSkillLevel(PassiveSkillType type) const {
  const int* level = passiveSkillLevels_.Find(type);
  return level ? *level : 0;
}

float InGameSkillController::GetPassiveSkillValue(PassiveSkillType type) const {
  const PassiveSkillData* row = Table_Skill::Instance()->GetPassiveSkillData(type);
  return row ? row->GetValue(GetPassiveSkillLevel(type)) : 0;
}

// Adds to the level rather than setting it, and listeners get the new total: 1 added to level 2
// emits 3. Skills at their maximum are kept out of the offers beforehand, by
// GetEnableLevelUpPassiveSkillTypeList.
void InGameSkillController::SetPassiveSkillLevel(PassiveSkillType type, int addedLevels) {
  if (addedLevels <= 0) return;
  const int level = passiveSkillLevels_[type] += addedLevels;
  Stage().Delegate->SkillInfoChange.Emit(type, level);
}

// The result depends on the moment, so ask again for each level-up or box. Outside resource
// dungeons and below their maximum, both healing skills are listed at 40% wall health, only
// Passive_HPRegenerationUp at 80%, and neither at full health.
std::vector<PassiveSkillType> InGameSkillController::GetEnableLevelUpPassiveSkillTypeList() const {
  using enum PassiveSkillType;
  const float wallHealthRatio = Stage().Wall->HP().HPRatio();
  const auto canBeOffered = [&](PassiveSkillType type) {
    if (GetPassiveSkillLevel(type) >= Table_Skill::Instance()->GetPassSkillMaxLv(type)) return false;
    if (type == Passive_HPRegenerationUp) return wallHealthRatio < 1 && !Stage().IsResourceDungeon();
    if (type == Passive_HPRecovery) return wallHealthRatio <= 0.5f && !Stage().IsResourceDungeon();
    const bool isUselessInDungeon = type == Passive_ExpGainUp || type == Passive_BossBonusDamageUp;
    return !isUselessInDungeon || !Stage().IsResourceDungeon();
  };
  std::vector<PassiveSkillType> offeredSkills;
  for (const PassiveSkillType type : enumValues<PassiveSkillType>)
    if (type != None && canBeOffered(type)) offeredSkills.push_back(type);
  return offeredSkills;
}

bool InGameSkillController::UseRetryCount() {
  if (RetryCount() <= 0) return false;
  // Relic rerolls go first: with 1 of them and 2 for adverts, the first call leaves 0 and 2.
  --(AbilityRetryCount > 0 ? AbilityRetryCount : AdsRetryCount);
  return true;
}

// ---- bonuses ----

float InGameSkillController::GetMaxHP() const {
  // The talent is the whole percentage, not a bonus: 120 gives 1.2. A value of 0 means no change,
  // so it becomes 1 and not a factor that wipes out all health.
  const float talent = talentValues_[TalentUpgradeType::HP];
  return talent > 0 ? talent / 100 : 1;
}

float InGameSkillController::GetBaseAttackPowerValue() const {
  const float talent = talentValues_[TalentUpgradeType::Damage];
  return talent > 0 ? talent / 100 : 1;
}

bool InGameSkillController::GetCriticalChance(float bonusPercent) const {
  // The three percentages add up: 5 + 10 + 15 gives a chance of 0.3. Each call rolls anew, so keep
  // the result if one hit needs it twice.
  const float chancePercent = GameConfigManager::Instance()->DefaultCriticalChance + bonusPercent +
                              GetPassiveSkillValue(PassiveSkillType::Passive_CriticalRatioUp);
  const bool isCritical = GetRandom().Chance(chancePercent * 0.01f);
  return isCritical;
}

float InGameSkillController::GetCriticalDamage(float bonusPercent) const {
  // The sum stays in percent, unlike the factors of GetMaxHP and GetBaseAttackPowerValue.
  return GameConfigManager::Instance()->DefaultCriticalDamage + bonusPercent +
         GetPassiveSkillValue(PassiveSkillType::Passive_CriticalDamageUp);
}

float InGameSkillController::GetExpAddValue(float exp) const {
  // This is only the extra part: at 20 percent, 50 exp give 10, which the caller has to add.
  return GetPassiveSkillValue(PassiveSkillType::Passive_ExpGainUp) * exp * 0.01f;
}

// ---- items ----

int InGameSkillController::GetRemainingUses(CurrencyType itemType) const {
  switch (itemType) {
    case InGameItem_Revive: return RemainReviveCount;
    case InGameItem_Heal: return RemainHealCount;
    case InGameItem_Berserk: return RemainDamageBuffCount;
    // With 0 uses, any other currency is refused by CanUseItemOrShowReason.
    default: return 0;
  }
}

bool InGameSkillController::CanUseItemOrShowReason(CurrencyType itemType) const {
  // InGameItem_Revive replaces a destroyed wall. All other items need a wall that still stands.
  const bool isWallDestroyed = Stage().Wall->IsReviveOffered(), needsDestroyedWall = itemType == InGameItem_Revive;
  // These refusals are silent; a message appears only for an allowed item that would have no
  // effect now.
  if (GetRemainingUses(itemType) < 1 || isWallDestroyed != needsDestroyedWall) return false;
  const bool isUselessHeal = itemType == InGameItem_Heal && Stage().Wall->HP().HPRatio() >= 1;
  const bool isUselessBerserk = itemType == InGameItem_Berserk && Stage().Time->BerserkTime > 0;
  if (isUselessHeal || isUselessBerserk)
    ShowToast(Translate(isUselessHeal ? "Desc_WallIsWhole" : "Desc_SauceStillBurns"));
  return !isUselessHeal && !isUselessBerserk;
}

bool InGameSkillController::UseItem(CurrencyType itemType) {
  // The check must come before the payment, or the player would pay for an item that does nothing.
  // The counters below go down only once the payment has succeeded.
  if (!CanUseItemOrShowReason(itemType) || !UserDataManager::UserResourceData.UseCurrency(itemType, 1, "IG_ItemUse"))
    return false;
  const GameConfigManager& config = *GameConfigManager::Instance();
  HPController_Wall& wall = Stage().Wall->HP();
  switch (itemType) {
    case InGameItem_Berserk:
      --RemainDamageBuffCount;
      // The time is set, not added to; an effect that still runs was refused above.
      Stage().Time->BerserkTime = config.Effect_InGameItem_Berserk_Time;
      Stage().Board->RefreshItemBuff(true);
      break;
    case InGameItem_Heal:
      --RemainHealCount;
      // The effect is a percentage of the maximum: 30 with a MaxHP of 1000 adds 300.
      wall.AddHP(wall.MaxHP * config.Effect_InGameItem_Heal / 100);
      break;
    // Nothing but a revive gets here, because only the three items can have uses left.
    default:  // InGameItem_Revive: a spare wall
      --RemainReviveCount;
      wall.AddHP(wall.MaxHP * config.Effect_InGameItem_Revive / 100);
      Stage().Spawner->SetAllMonseterKnockback();
      Stage().Wall->SetAllMonseterKnockback();
      Stage().Wall->Revive();
  }
  // Updates the displayed number of remaining uses.
  UserResourceManager::RefreshResource(itemType);
  Analytics::LogDesignEvent("UseItem:" + Name(itemType));
  return true;
}
