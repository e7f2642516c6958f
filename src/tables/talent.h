// The three talents that the player can raise as the account's level grows. Functions that read the player's own data
// are defined in playerdata/owned/table_answers.cpp.
#pragma once

#include "foundation/ids/types.h"
#include "tables/table.h"

// One level of all talents. The values are what this level adds. Level 0 adds the first 100 percent.
struct TableTalentData {
  int Step = 0;  // the account level that unlocks it
  int Level = 0;
  int DamageValue = 0, HPValue = 0, FoodValue = 0;
  ::CurrencyType CurrencyType{};
  std::string CurrencyValue;
  FIELDS(Step, Level, DamageValue, HPValue, FoodValue, CurrencyType, CurrencyValue)

  int GetValue(TalentUpgradeType upgradeType) const;
  // What it costs to raise the talent from this level. The very first one is free, in a lesson.
  BigInteger GetCurrencyValue(TalentUpgradeType upgradeType) const;
  BigInteger Currency;
};

struct TableTalentRewardData {
  int Step = 0;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{};
  std::string RewardValue01, RewardValue02, RewardValue03;
  FIELDS(Step, RewardType01, RewardType02, RewardType03, RewardValue01, RewardValue02, RewardValue03)
  Rewards RewardDictionary;
};

class Table_Talent : public Table<Table_Talent> {
 public:
  std::vector<TableTalentData> TalentData;
  std::vector<TableTalentRewardData> TalentRewardData;
  FIELDS(TalentData, TalentRewardData)
  void Initialize() override;

  const TableTalentData* GetTalentData(int level) const { return FindRow(talents_, level); }
  int GetTalentValue(TalentUpgradeType type, int level) const;  // the sum of all levels up to this one
  int GetTalentMaxLevel() const;                                // for the player's account level
  int GetTalentMaxLevel(int accountLevel) const;
  const TableTalentRewardData* GetTalentRewardData(int step) const { return FindRow(rewards_, step); }
  int TalentMaxLv = 0;  // the highest step

 private:
  RowMap<int, TableTalentData> talents_;
  OrderedMap<int, int> lastLevels_;  // by step
  OrderedMap<int, PerMember<TalentUpgradeType, int>> totals_;
  RowMap<int, TableTalentRewardData> rewards_;
};
