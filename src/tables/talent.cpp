/*
 * Builds lookups from the loaded talent rows. Initialize first indexes the rows and finds the
 * highest talent level for each account level, and then adds up the running totals, which need
 * both results. The getters only read these maps, so they depend on Initialize, and a missing key
 * gives 0.
 */
#include "tables/talent.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/ranges.h"

TABLE(Table_Talent)

RANGES(TableTalentData, {"Step", 0, 10000}, {"Level", 0, 10000})

int TableTalentData::GetValue(TalentUpgradeType upgradeType) const {
  switch (upgradeType) {
    case TalentUpgradeType::Damage: return DamageValue;
    case TalentUpgradeType::HP: return HPValue;
    case TalentUpgradeType::FoodPrice: return FoodValue;
  }
  return 0;
}

void Table_Talent::Initialize() {
  Table::Initialize();
  TalentMaxLv = 0;
  talents_.clear();
  maxLevels_.clear();
  totalValues_.clear();
  for (TableTalentData& row : TalentData) {
    // The map points into TalentData, so the vector must not grow or move its rows later. A
    // repeated Level keeps the first row, even if Step differs.
    if (!talents_.TryAdd(row.Level, &row)) {
      DebugErrorLog(fmt::format("Table Error : TalentData - {}_{}", row.Step, row.Level));
      continue;
    }
    int& maxLevel = maxLevels_[row.Step];
    maxLevel = std::max(maxLevel, row.Level);
    TalentMaxLv = std::max(TalentMaxLv, row.Step);
    row.Currency = ParseAmount(row.CurrencyValue);
  }
  // Carried from level to level: values of 100, 5 and 5 give totals of 100, 105 and 110. A level
  // without a row repeats the previous total.
  EnumArray<TalentUpgradeType, int> total;
  for (int level = 0, maxLevel = GetTalentMaxLevel(TalentMaxLv); level <= maxLevel; ++level) {
    if (const TableTalentData* row = GetTalentData(level))
      for (const TalentUpgradeType talent : enumValues<TalentUpgradeType>) total[talent] += row->GetValue(talent);
    totalValues_[level] = total;
  }

  rewards_.clear();
  for (TableTalentRewardData& row : TalentRewardData) {
    if (!rewards_.TryAdd(row.Step, &row)) {
      DebugErrorLog(fmt::format("Table Error : TalentRewardData - {}", row.Step));
      continue;
    }
    row.RewardDictionary = ReadRewards({{row.RewardType01, row.RewardValue01},
                                        {row.RewardType02, row.RewardValue02},
                                        {row.RewardType03, row.RewardValue03}});
  }
}

int Table_Talent::GetTalentValue(TalentUpgradeType type, int level) const {
  const auto* total = totalValues_.Find(level);
  return total ? (*total)[type] : 0;
}

int Table_Talent::GetTalentMaxLevel(int accountLevel) const {
  // With a TalentMaxLv of 30, account level 45 reads the entry of 30.
  const int* maxLevel = maxLevels_.Find(std::min(accountLevel, TalentMaxLv));
  return maxLevel ? *maxLevel : 0;
}
