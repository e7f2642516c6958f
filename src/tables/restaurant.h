// Ingredients, dishes and prices of the restaurant, and how it can grow. The gold that battles give is here, too.
// Functions that read the player's own data are defined in playerdata/owned/table_answers.cpp.
#pragma once

#include "foundation/ids/types.h"
#include "tables/table.h"

struct TableEarningGoldData {
  int Level = 0, ChapterNo = 0, StageNo = 0;
  CurrencyType RewardType01{};
  std::string RewardCount01;
  FIELDS(Level, ChapterNo, StageNo, RewardType01, RewardCount01)
  BigInteger RewardValue;
};

// Gold by stage, counted over all chapters. For a number outside of the table, the nearest one counts.
// OfflineEarning_Gold is empty: what the diner earns while the player is away follows from its stock and from
// GameConfigManager::OfflineSecondsPerDish.
class Table_EarningGold : public Table<Table_EarningGold> {
 public:
  std::vector<TableEarningGoldData> InGameBattle_Gold, OfflineEarning_Gold;
  FIELDS(InGameBattle_Gold, OfflineEarning_Gold)
  void Initialize() override;

  const TableEarningGoldData* GetOfflineEarningGoldData(int level) const;  // nothing uses it yet
  const TableEarningGoldData* GetBattleEarningGoldData(int level) const;
  const TableEarningGoldData* GetBattleEarningGoldData(int chapter, int stage) const;
  int MaxOfflineEarningLevel = 0, MaxBattleEarningLevel = 0;

 private:
  void Load(RowMap<int, TableEarningGoldData>& map, std::vector<TableEarningGoldData>& rows, int& last,
            std::string_view name);
  RowMap<int, TableEarningGoldData> offline_, battle_;
};

struct TableFoodData {
  int Chapter = 0;
  CurrencyType FoodID{};
  CurrencyType ReqType{};  // the ingredient
  CurrencyType PriceType{};
  std::string PriceValue;
  FIELDS(Chapter, FoodID, ReqType, PriceType, PriceValue)
  std::string Name() const;
  std::string Desc() const;
  BigInteger Price;
};

struct TableIngredientData {
  int Chapter = 0;
  CurrencyType IngredientID{};
  ::Tier Tier{};
  FIELDS(Chapter, IngredientID, Tier)
  std::string Name() const;
  std::string Desc() const;
};

class Table_Food : public Table<Table_Food> {
 public:
  std::vector<TableFoodData> FoodData;
  std::vector<TableIngredientData> IngredientData;
  FIELDS(FoodData, IngredientData)
  void Initialize() override;

  const TableFoodData* GetFoodData(CurrencyType foodID) const { return FindRow(foods_, foodID); }
  const TableFoodData* GetFoodData_Ingredient(CurrencyType currencyType) const {
    return FindRow(byIngredient_, currencyType);
  }
  const TableIngredientData* GetIngredientData(CurrencyType ingdID) const { return FindRow(ingredients_, ingdID); }
  const std::vector<CurrencyType>& GetFoodIDList(int chapter) const;          // dishes of this chapter
  const std::vector<CurrencyType>& GetCookableFoodIDList(int chapter) const;  // all foods, in every chapter
  const std::vector<CurrencyType>& GetIngredientIDList(int chapter) const;

  // These depend on the player's selected chapter, talents and relics.
  const std::vector<CurrencyType>& GetCookableFoodIDList() const;
  const std::vector<CurrencyType>& GetIngredientIDList() const;
  bool IsOpenRestaurantFood() const;
  BigInteger GetFoodPriceData(CurrencyType foodID, int64_t portions = 1) const;  // in whole coins

 private:
  RowMap<CurrencyType, TableFoodData> foods_, byIngredient_;
  RowMap<CurrencyType, TableIngredientData> ingredients_;
  OrderedMap<int, std::vector<CurrencyType>> foodsByChapter_, ingredientsByChapter_;
  std::vector<CurrencyType> cookable_;
  int lastChapter_ = 0;
};

// One level of a fire pit or a table in the restaurant of a chapter.
struct TableRestaurantFacilityData {
  int Chapter = 0, FacilityNo = 0, Lv = 0;
  int UnlockStage = 0;                   // the stage of the chapter that must be cleared first; below 1: none
  int ConditionNo = 0, ConditionLv = 0;  // only for level 1: the facility of the same type that must be built before
  FIELDS(Chapter, FacilityNo, Lv, UnlockStage, ConditionNo, ConditionLv)
  ::FacilityType FacilityType{};
  std::string Name() const;
  std::string Desc() const;
  bool IsEnableUpgrade() const;  // whether the player has cleared the stage
};

class Table_Restaurant : public Table<Table_Restaurant> {
 public:
  std::vector<TableRestaurantFacilityData> Restaurant_FirePit, Restaurant_Table;
  FIELDS(Restaurant_FirePit, Restaurant_Table)
  void Initialize() override;

  const TableRestaurantFacilityData* GetFacilityData(int chapter, FacilityType facilityType, int facilityNo,
                                                     int lv) const {
    return FindRow(facilities_, chapter, facilityType, facilityNo, lv);
  }
  int GetFacilityMaxLevel(int chapter, FacilityType facilityType, int facilityNo) const;

  // In the player's selected chapter.
  const TableRestaurantFacilityData* GetFacilityData(FacilityType facilityType, int facilityNo, int lv) const;
  int GetFacilityMaxLevel(FacilityType facilityType, int facilityNo) const;

 private:
  OrderedMap<int, OrderedMap<FacilityType, OrderedMap<int, RowMap<int, TableRestaurantFacilityData>>>> facilities_;
};
