/*
 * Turns the loaded rows of the gold, food and facility tables into maps and lists, and answers
 * lookups from them. Each table does this work in its Initialize, so lookups need that call first.
 * It also fills the fields that aren't loaded: parsed amounts, highest levels and the type of each
 * facility. The maps are given addresses of rows, so the row vectors mustn't grow or be reordered
 * afterwards.
 */
#include "tables/restaurant.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/values/lists.h"
#include "tables/language.h"
#include "tables/stage_number.h"

TABLE(Table_EarningGold)
TABLE(Table_Food)
TABLE(Table_Restaurant)

namespace {
std::string TranslateName(std::string_view keyPrefix, const std::string& name) {
  return Translate(std::string(keyPrefix) + name);
}
const std::vector<CurrencyType>& GetCurrenciesOfChapter(
    const OrderedMap<int, std::vector<CurrencyType>>& currenciesByChapter, int chapter) {
  // Static, because the function returns a reference that must stay valid when the chapter has no
  // entry.
  static const std::vector<CurrencyType> noCurrencies;
  const auto* currencies = currenciesByChapter.Find(chapter);
  return currencies ? *currencies : noCurrencies;
}
}  // namespace

// ---- gold ----

void Table_EarningGold::IndexGoldRowsByStageLevel(RowMap<int, TableEarningGoldData>& rowsByStageLevel,
                                                  std::vector<TableEarningGoldData>& rows, int& maxStageLevel,
                                                  std::string_view listName) {
  // The key comes from ChapterNo and StageNo. The Level column appears only in the error message.
  const auto getStageLevel = [](const TableEarningGoldData& row) {
    return Function::GetStageLevel(row.ChapterNo, row.StageNo);
  };
  IndexRows(rowsByStageLevel, rows, getStageLevel,
            [&](auto& row) { DebugErrorLog(fmt::format("Table EarningGold Error : {} {}", listName, row.Level)); });
  // Visits every row, also those that were reported above, so the maximum is never below a key in
  // the map.
  for (TableEarningGoldData& row : rows) {
    row.RewardValue = ParseAmount(row.RewardCount01);
    maxStageLevel = std::max(maxStageLevel, getStageLevel(row));
  }
}

void Table_EarningGold::Initialize() {
  Table::Initialize();
  IndexGoldRowsByStageLevel(offlineGoldRows_, OfflineEarning_Gold, MaxOfflineEarningLevel, "OfflineEarning");
  IndexGoldRowsByStageLevel(battleGoldRows_, InGameBattle_Gold, MaxBattleEarningLevel, "InGameBattle");
}

const TableEarningGoldData* Table_EarningGold::GetOfflineEarningGoldData(int level) const {
  // Levels outside the table move to its ends: with a maximum of 300, level 0 becomes 1 and level
  // 350 becomes 300. For an empty table the maximum is 0 and so is the key. std::clamp would be
  // undefined there, because its lower bound would exceed the upper one.
  return FindRow(offlineGoldRows_, std::min(std::max(level, 1), MaxOfflineEarningLevel));
}
const TableEarningGoldData* Table_EarningGold::GetBattleEarningGoldData(int level) const {
  return FindRow(battleGoldRows_, std::min(std::max(level, 1), MaxBattleEarningLevel));
}
const TableEarningGoldData* Table_EarningGold::GetBattleEarningGoldData(int chapter, int stage) const {
  // Uses the same conversion as the index, so that the keys agree.
  return GetBattleEarningGoldData(Function::GetStageLevel(chapter, stage));
}

// ---- food ----

std::string TableFoodData::Name() const { return TranslateName("Name_", ::Name(FoodID)); }
// The leading :: is needed: a plain Name would find the member function, which takes no argument.
std::string TableFoodData::Desc() const { return TranslateName("Desc_", ::Name(FoodID)); }
std::string TableIngredientData::Name() const { return TranslateName("CurrencyName_", ::Name(IngredientID)); }
std::string TableIngredientData::Desc() const { return TranslateName("CurrencyDesc_", ::Name(IngredientID)); }

void Table_Food::Initialize() {
  Table::Initialize();
  // The lists and the maximum are only added to below, so a second call must start from empty
  // ones.
  foodsByChapter_.clear();
  cookableFoods_.clear();
  maxChapter_ = 0;
  for (TableFoodData& row : FoodData) {
    maxChapter_ = std::max(maxChapter_, row.Chapter);
    // Collects the dishes of all chapters in one list, while the next line keeps a list for each
    // chapter.
    AddIfMissing(cookableFoods_, row.FoodID);
    AddIfMissing(foodsByChapter_[row.Chapter], row.FoodID);
    row.Price = ParseAmount(row.PriceValue);
  }
  // A dish may occur in several rows, for example once per chapter, so repeated FoodIDs aren't
  // reported here.
  IndexRows(
      foods_, FoodData, [](auto& row) { return row.FoodID; }, [](auto&) {});
  IndexRows(
      byIngredient_, FoodData, [](auto& row) { return row.ReqType; },
      [&](auto& row) {
        DebugErrorLog(fmt::format("Table Food Error : Food - Ingredient Link Error - {}", ::Name(row.FoodID)));
      });
  ingredientsByChapter_.clear();
  for (const TableIngredientData& row : IngredientData)
    AddIfMissing(ingredientsByChapter_[row.Chapter], row.IngredientID);
  IndexRows(
      ingredients_, IngredientData, [](auto& row) { return row.IngredientID; },
      [&](auto& row) { DebugErrorLog(fmt::format("Table Food Error : IngredientData_{}", ::Name(row.IngredientID))); });
}

const std::vector<CurrencyType>& Table_Food::GetFoodIDList(int chapter) const {
  return GetCurrenciesOfChapter(foodsByChapter_, chapter);
}
const std::vector<CurrencyType>& Table_Food::GetIngredientIDList(int chapter) const {
  return GetCurrenciesOfChapter(ingredientsByChapter_, chapter);
}
const std::vector<CurrencyType>& Table_Food::GetCookableFoodIDList(int chapter) const {
  static const std::vector<CurrencyType> emptyList;
  // The chapter only decides whether there is a list at all. With a highest chapter of 12,
  // chapters 1 to 12 share one list, and 0 and 13 get the empty one.
  return chapter >= 1 && chapter <= maxChapter_ ? cookableFoods_ : emptyList;
}

// ---- facilities ----

namespace {
std::string FacilityText(std::string_view keyPrefix, FacilityType type) {
  // Other facility types have no texts and give an empty string without a translation lookup.
  return type == FacilityType::Table || type == FacilityType::FirePit ? TranslateName(keyPrefix, Name(type)) : "";
}
}  // namespace

// FacilityType is the member here. It isn't a loaded field: Table_Restaurant::Initialize sets it,
// so the texts are right only after that.
std::string TableRestaurantFacilityData::Name() const { return FacilityText("Name_Facility_", FacilityType); }
std::string TableRestaurantFacilityData::Desc() const { return FacilityText("Desc_Facility_", FacilityType); }

void Table_Restaurant::Initialize() {
  Table::Initialize();
  facilities_.clear();
  // Holds pointers to the vectors, not copies, because the loop writes to the rows themselves.
  const std::pair<FacilityType, std::vector<TableRestaurantFacilityData>*> rowsByType[] = {
      {FacilityType::FirePit, &Restaurant_FirePit}, {FacilityType::Table, &Restaurant_Table}};
  for (const auto& [type, rows] : rowsByType)
    for (TableRestaurantFacilityData& row : *rows) {
      if (!facilities_[row.Chapter][type][row.FacilityNo].TryAdd(row.Lv, &row))
        DebugErrorLog(fmt::format("Table Restaurant Data Error : Facility {}_{}_{}_{}", row.Chapter, ::Name(type),
                                  row.FacilityNo, row.Lv));
      // Outside the if above, so rows with a repeated level get their type too.
      row.FacilityType = type;
    }
}

// Returns 0 if the chapter, the type or the number has no rows.
int Table_Restaurant::GetFacilityMaxLevel(int chapter, FacilityType facilityType, int facilityNo) const {
  const auto* facilitiesByType = facilities_.Find(chapter);
  const auto* facilitiesByNumber = facilitiesByType ? facilitiesByType->Find(facilityType) : nullptr;
  const auto* rowsByLevel = facilitiesByNumber ? facilitiesByNumber->Find(facilityNo) : nullptr;
  int maxLevel = 0;
  // Compares all keys, so neither their order nor gaps matter: levels 1, 2 and 5 give 5.
  if (rowsByLevel)
    for (const int level : rowsByLevel->Keys()) maxLevel = std::max(maxLevel, level);
  return maxLevel;
}
