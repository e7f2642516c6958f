// The three talents of a player's account: damage, health and food price. With each account level, the player can
// upgrade the talents further. Functions that need the player's save are defined in
// playerdata/owned/table_player_functions.cpp.
#pragma once

#include "foundation/ids/types.h"
#include "tables/table.h"

// One level of the talents. DamageValue, HPValue and FoodValue are the percentages that this level adds. Each player
// starts with level 0, which gives 100 percent.
struct TableTalentData {
  int Step = 0;  // the player can buy this level when his account has the level `Step`
  int Level = 0;
  int DamageValue = 0, HPValue = 0, FoodValue = 0;
  ::CurrencyType CurrencyType{};
  std::string CurrencyValue;
  FIELDS(Step, Level, DamageValue, HPValue, FoodValue, CurrencyType, CurrencyValue)

  int GetValue(TalentUpgradeType upgradeType) const;
  // Returns the cost of the upgrade from this level to the next level. The first upgrade of a player is free, because
  // it is part of a tutorial.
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
  int GetTalentValue(TalentUpgradeType type, int level) const;  // the sum of the values of all levels up to this one
  int GetTalentMaxLevel() const;                                // for the player's account level
  int GetTalentMaxLevel(int accountLevel) const;
  const TableTalentRewardData* GetTalentRewardData(int step) const { return FindRow(rewards_, step); }
  int TalentMaxLv = 0;  // the highest account level with a row

 private:
  RowMap<int, TableTalentData> talents_;
  OrderedMap<int, int> maxLevels_;                                  // by account level
  OrderedMap<int, EnumArray<TalentUpgradeType, int>> totalValues_;  // by talent level
  RowMap<int, TableTalentRewardData> rewards_;
};
