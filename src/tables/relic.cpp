/*
 * Indexes relics, their upgrade levels and the slot unlock levels, and computes relic levels,
 * experience progress and ability titles from them. A relic's id contains both its RealID and its
 * tier, so another tier of the same relic is found by arithmetic and one lookup. The level
 * functions rely on upgrade rows whose experience is a running total. Initialize must run before
 * the lookups, and the row vectors must not be resized afterwards, because the maps point into
 * them.
 */
#include "tables/relic.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "foundation/runtime/log_manager.h"
#include "foundation/values/text_format.h"
#include "tables/ability_text.h"
#include "tables/language.h"

TABLE(Table_Relic)

std::string TableRelicItemData::Name() const { return Translate(fmt::format("Relic_{}_Name", RealID)); }
std::string TableRelicItemData::Desc() const { return Translate(fmt::format("Relic_{}_Desc", RealID)); }
::Tier TableRelicItemData::Tier() const { return Table_Relic::ConvertTier(ID); }

bool ImprovesOnlyCertainElements(UpgradeAbilityType ability) {
  switch (ability) {
    case UpgradeAbilityType::IG_Type_Dmg:
    case UpgradeAbilityType::IG_Type_AS:
    case UpgradeAbilityType::IG_Type_CDmg:
    case UpgradeAbilityType::IG_Type_CDmgRatio:
    case UpgradeAbilityType::IG_Type_Dmg_Dungeon_Normal:
    case UpgradeAbilityType::IG_Type_Dmg_Dungeon_Rift:
    case UpgradeAbilityType::IG_Type_Dmg_Dungeon_InfinityTower: return true;
    default: return false;
  }
}

std::string TableRelicItemData::DefaultAbilityTitle() const {
  const std::string title = Translate("RelicAbility_" + ::Name(DefaultAbility));
  if (!ImprovesOnlyCertainElements(DefaultAbility)) return title;
  const auto getElementName = [](const std::string& name) {
    const auto type = Parse<AttributeType>(name);
    return type ? Function::GetTypeLanguage(*type) : std::string();
  };
  // Two targets are joined by a slash; a single target stands alone. A name that isn't an element
  // adds empty text.
  std::string elements = getElementName(DefaultTarget01);
  if (!DefaultTarget02.empty()) elements += "/" + getElementName(DefaultTarget02);
  return FormatText(title, elements);
}

int TableRelicItemData::GetTarget02() const {
  int number = 0;
  const auto [end, error] = std::from_chars(Target02.data(), Target02.data() + Target02.size(), number);
  // The whole text must be a number: "12" gives 12, but "12a" leaves a rest and an empty text is
  // an error, so both give -1.
  const bool isNumber = error == std::errc() && end == Target02.data() + Target02.size();
  constexpr int notANumber = -1;
  return isNumber ? number : notANumber;
}

const TableRelicItemData* TableRelicItemData::GetNextTierData() const {
  if (Tier() >= ::Tier::Legend) return nullptr;
  // For RealID 25 and a next tier with the value 2, the id is 25 + 1000000 x 3 = 3000025. The
  // result is null if the table has no such row.
  return Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(RealID, ::Tier(int(Tier()) + 1)));
}

void Table_Relic::Initialize() {
  Table::Initialize();
  relics_.clear();
  relicsByRealID_.clear();
  for (const TableRelicItemData& row : RelicInfo) {
    if (!relics_.TryAdd(row.ID, &row)) {
      LogManager::DebugLogError(fmt::format("Table Relic - duplicated id : {}", row.ID));
      // Skips the index by RealID too, or the two maps could hold different rows for one id.
      continue;
    }
    // Hidden relics can be found only by ID. Hide is tested first because the brackets would
    // otherwise create an empty entry, and GetRelicRealKeyList would list the hidden relic.
    if (!row.Hide && !relicsByRealID_[row.RealID].TryAdd(row.Tier(), &row))
      LogManager::DebugLogError(fmt::format("Table Relic - duplicated tier : {}", row.ID));
  }
  upgrades_.clear();
  for (const TableRelicUpgradeData& row : RelicUpgrade)
    if (!upgrades_[row.Tier].TryAdd(row.Lv, &row))
      LogManager::DebugLogError(fmt::format("Table Relic - duplicated lv : {}_{}", Name(row.Tier), row.Lv));
  slotUnlockLevels_.clear();
  for (const TableRelicSlotData& row : RelicSlot)
    if (!slotUnlockLevels_.TryAdd(row.SlotNo, row.UnlockLv))
      LogManager::DebugLogError(
          fmt::format("Table Relic - duplicated slot unlock lv : {}_{}", row.SlotNo, row.UnlockLv));
}

// The ids are computed without a lookup, so GetRelicData can return null for some of them.
std::vector<int> Table_Relic::GetRelicRealKeyList(Tier tier) const {
  std::vector<int> idsInTier;
  for (const int realId : GetRelicRealKeyList()) idsInTier.push_back(ConvertID(realId, tier));
  return idsInTier;
}

int Table_Relic::GetRelicLevel(Tier tier, int startLevel, float totalExp, float& remainExp) const {
  remainExp = totalExp;
  for (int reachedLevel = startLevel;; ++reachedLevel) {
    const TableRelicUpgradeData* row = GetRelicUpgradeData(tier, reachedLevel);
    // The highest level has a row too, but never leads to another level, however much experience
    // there is. With totals of 100 and 250 for levels 1 and 2, and 3 as the highest level, a relic
    // at level 1 with 300 reaches level 3 and keeps 50.
    const bool reachesNextLevel = row && !IsRelicMaxLevel(tier, reachedLevel) && totalExp >= row->Exp;
    if (!reachesNextLevel) return reachedLevel;
    remainExp = totalExp - row->Exp;
  }
}

// Measures within the level, since the rows hold totals: with totals of 100 and 250 for levels 1
// and 2, 160 at level 2 gives 60 / 150 = 0.4. A missing row counts as full. The result isn't
// clamped, so `exp` must belong to level `lv`.
float Table_Relic::GetRelicExpFillAmount(Tier tier, int lv, float exp) const {
  const TableRelicUpgradeData* row = GetRelicUpgradeData(tier, lv);
  if (!row) return 1;
  const TableRelicUpgradeData* previousRow = lv >= 2 ? GetRelicUpgradeData(tier, lv - 1) : nullptr;
  const float expAtLevelStart = previousRow ? previousRow->Exp : 0;
  const float expForLevel = row->Exp - expAtLevelStart;
  return expForLevel > 0 ? (exp - expAtLevelStart) / expForLevel : 0;
}

int Table_Relic::GetRelicMaxLevel(Tier tier) const {
  int maxLevel = 0;
  if (const auto* upgradesByLevel = upgrades_.Find(tier))
    for (const int level : upgradesByLevel->Keys()) maxLevel = std::max(maxLevel, level);
  return maxLevel;
}

// Returns -1 for an unknown slot. Test for it before comparing, because any ordinary level is
// higher.
int Table_Relic::GetUnlockRelicSlotLevel(int slotNo) const {
  const int* level = slotUnlockLevels_.Find(slotNo);
  return level ? *level : -1;
}

// True only at the exact level that opens a slot, not at the levels above it.
bool Table_Relic::IsUnlockRelicSlotLevel(int level) const {
  for (const auto& [slot, unlockLevel] : slotUnlockLevels_)
    if (unlockLevel == level) return true;
  return false;
}
