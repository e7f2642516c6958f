// Settings that designers can tune: what a new player has, when features unlock, how long things take. The values in
// this file are only defaults. The game reads the real values from assets/tables/GameConfigManager.json, or from the
// downloaded asset pack.
#pragma once

#include <array>
#include <vector>

#include "engine/base/geometry.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/currency_info.h"
#include "foundation/values/mail_records.h"

class GameConfigManager : public SceneSingleton<GameConfigManager> {
 public:
  void Load() override;

  int ReviewClearStage = 5;  // after this stage of a chapter, the game asks the player to rate it

  // ---- the account levels that unlock features ----
  int Shop_OpenLevel = 2;
  int Shop_SpecialRecruit_OpenLevel = 3;
  int Talent_OpenLevel = 3;
  int Attendance_OpenLevel = 4;

  // ---- what a new player has ----
  int Initial_Gold = 0;
  int Initial_Energy = 100;
  int Initial_Energy_Max = 100;
  int Initial_Gem = 0;

  int StageCount = 10;  // stages in a chapter

  // ---- dungeons ----
  int DungeonInfinityTowerPass_DailyTicket = 5;
  int DungeonInfinityTowerEnergy = 8;   // the energy that one battle in the tower costs
  int DungeonTicketRefillMaxCount = 3;  // each day, tickets are refilled up to this number
  int DungeonAdsRefillMaxCount = 2;

  int GameStartNeedEnergy = 20;
  int EnergyRefillTime = 120;  // seconds until one energy is refilled
  int StoneChangeTime = 3600;  // seconds between changes of the stone dungeon's hero stone

  // ---- mails that the game sends itself ----
  std::vector<UpdateMailRewardInfo> UpdateMailRewards;
  LocalMailRewardInfo InstallMailReward;
  std::vector<LocalMailRewardInfo> DailyEnergyMailRewards;

  // The price for changing the hero stone of the stone dungeon before StoneChangeTime has passed.
  LocalDungeonHeroStoneInfo HeroStoneInfo;

  // ---- restaurant; times in seconds ----
  float DefaultStaffSpeed = 0;
  float DefaultCustomerSpeed = 0;
  Vec2 DefaultCustomerEntranceWaitTime{0, 0};  // minimum and maximum
  float DefaultOrderTime = 4;
  float DefaultCookTime = 4;
  float DefaultEatTime = 4;
  int RestaurantSpeedUpTime = 300;
  float RestaurantSpeedUp = 2;
  int AngrySpeechCount = 4;  // taps until a character gets angry
  float SpeechOnTime = 3;
  float SpeechResetTime = 5;
  Vec2 CustomerWaitTime{120, 200};  // how long a customer waits for his dish: minimum and maximum
  float CustomerWait01Sec = 120;    // seconds left when a customer first complains; 02 and 03: his next complaints
  float CustomerWait02Sec = 60;
  float CustomerWait03Sec = 30;
  std::array<int, 2> OfflineEarning_EarnTime{600, 10800};
  float OfflineSecondsPerDish = 40;  // while the player is offline, each fire pit sells one dish in this time

  // ---- shop ----
  int LevelUpPass_OpenLevel = 3;
  int SpecialRecruit_Time = 3600;
  // The packages for hero growth are offered only after a lost battle that lasted longer than this many seconds.
  int HeroGrowthPackageShowCondition = 30;
  int DailyShopResetCount_Ads = 2;
  int DailyShopResetCount_Currency = 2;
  CurrencyType DailyShopResetCount_CurrenyType = CurrencyType::Crystal;
  int DailyShopResetCount_Currency_Value = 100;
  int CrystalJarOpenLevel = 3;
  int CrystalJarActiveTime = 259200;
  int CrystalJarResetTime = 604800;

  // ---- battle ----
  int MaxGenerateMonsterCount = 220;   // the maximum number of living monsters, not counting bosses
  int MaxSpawnAreaMonsterCount = 100;  // the maximum number of living monsters that the heroes can't reach yet
  int MoveCharacter_OpenUserLevel = 0;
  int MoveCharacter_OpenStageLevel = 0;
  std::vector<StageType> MoveCharacterOpenStageTypeList;
  int SpeedUp_OpenStageLevel = 1;
  std::vector<StageType> SpeedUpOpenStageTypeList;
  std::vector<StageType> AutoCollectStageTypeList;
  int SkillSelectRerollLevel = 5;
  int SkillSelectRerollCount = 3;
  float DefaultCriticalChance = 0;    // percent
  float DefaultCriticalDamage = 200;  // percent
  Vec2 GoldRatioRange{20, 30};  // factor for the gold that the player can choose at a level-up: minimum and maximum

  // ---- battle items ----
  int Item_OpenLevel = 5;
  int Item_UseCount_Revive = 1;
  int Item_UseCount_Heal = 3;
  int Item_UseCount_DamageBuff = 3;
  float Effect_InGameItem_Revive = 50;  // percent of the wall's health
  float Effect_InGameItem_Heal = 30;
  float Effect_InGameItem_Berserk_Time = 10;  // seconds
  float Effect_InGameItem_Berserk_AttackSpeed = 50;
  float Effect_InGameItem_Berserk_Damage = 50;

  FIELDS(ReviewClearStage, Shop_OpenLevel, Shop_SpecialRecruit_OpenLevel, Talent_OpenLevel, Attendance_OpenLevel,
         Initial_Gold, Initial_Energy, Initial_Energy_Max, Initial_Gem, StageCount,
         DungeonInfinityTowerPass_DailyTicket, DungeonInfinityTowerEnergy, DungeonTicketRefillMaxCount,
         DungeonAdsRefillMaxCount, GameStartNeedEnergy, EnergyRefillTime, StoneChangeTime, UpdateMailRewards,
         InstallMailReward, DailyEnergyMailRewards, HeroStoneInfo, DefaultStaffSpeed, DefaultCustomerSpeed,
         DefaultCustomerEntranceWaitTime, DefaultOrderTime, DefaultCookTime, DefaultEatTime, RestaurantSpeedUpTime,
         RestaurantSpeedUp, AngrySpeechCount, SpeechOnTime, SpeechResetTime, CustomerWaitTime, CustomerWait01Sec,
         CustomerWait02Sec, CustomerWait03Sec, OfflineEarning_EarnTime, OfflineSecondsPerDish, LevelUpPass_OpenLevel,
         SpecialRecruit_Time, HeroGrowthPackageShowCondition, DailyShopResetCount_Ads, DailyShopResetCount_Currency,
         DailyShopResetCount_CurrenyType, DailyShopResetCount_Currency_Value, CrystalJarOpenLevel, CrystalJarActiveTime,
         CrystalJarResetTime, MaxGenerateMonsterCount, MaxSpawnAreaMonsterCount, MoveCharacter_OpenUserLevel,
         MoveCharacter_OpenStageLevel, MoveCharacterOpenStageTypeList, SpeedUp_OpenStageLevel, SpeedUpOpenStageTypeList,
         AutoCollectStageTypeList, SkillSelectRerollLevel, SkillSelectRerollCount, DefaultCriticalChance,
         DefaultCriticalDamage, GoldRatioRange, Item_OpenLevel, Item_UseCount_Revive, Item_UseCount_Heal,
         Item_UseCount_DamageBuff, Effect_InGameItem_Revive, Effect_InGameItem_Heal, Effect_InGameItem_Berserk_Time,
         Effect_InGameItem_Berserk_AttackSpeed, Effect_InGameItem_Berserk_Damage)
};
