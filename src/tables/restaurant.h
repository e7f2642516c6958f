// The ingredients, dishes, prices and facilities of the restaurant, and the gold that battles give. Functions that need
// the player's save are defined in playerdata/owned/table_player_functions.cpp.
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

// The gold that each stage gives. `level` is the stage level: the number of the stage, counted from the first stage of
// chapter 1. If the table has no row for a level, the functions use the row with the nearest level.
class Table_EarningGold : public Table<Table_EarningGold> {
 public:
  std::vector<TableEarningGoldData> InGameBattle_Gold;
  std::vector<TableEarningGoldData> OfflineEarning_Gold;  // not used, see GameConfigManager::OfflineSecondsPerDish
  FIELDS(InGameBattle_Gold, OfflineEarning_Gold)
  void Initialize() override;

  const TableEarningGoldData* GetOfflineEarningGoldData(int level) const;
  const TableEarningGoldData* GetBattleEarningGoldData(int level) const;
  const TableEarningGoldData* GetBattleEarningGoldData(int chapter, int stage) const;
  int MaxOfflineEarningLevel = 0, MaxBattleEarningLevel = 0;

 private:
  void IndexGoldRowsByStageLevel(RowMap<int, TableEarningGoldData>& rowsByStageLevel,
                                 std::vector<TableEarningGoldData>& rows, int& maxStageLevel,
                                 std::string_view listName);
  RowMap<int, TableEarningGoldData> offlineGoldRows_, battleGoldRows_;
};

struct TableFoodData {
  int Chapter = 0;
  CurrencyType FoodID{};
  CurrencyType ReqType{};  // the ingredient that the dish needs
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
  const std::vector<CurrencyType>& GetFoodIDList(int chapter) const;  // the dishes of this chapter
  // Returns the dishes that can be cooked. They are the same in all chapters. Returns an empty list if `chapter`
  // doesn't exist.
  const std::vector<CurrencyType>& GetCookableFoodIDList(int chapter) const;
  const std::vector<CurrencyType>& GetIngredientIDList(int chapter) const;

  // The results of these four functions depend on the player's save: on the selected chapter, the talents and the
  // relics.
  const std::vector<CurrencyType>& GetCookableFoodIDList() const;
  const std::vector<CurrencyType>& GetIngredientIDList() const;
  // Returns whether the player knows the recipe of any dish. He may have no ingredients for it.
  bool IsOpenRestaurantFood() const;
  BigInteger GetFoodPriceData(CurrencyType foodID, int64_t portions = 1) const;  // in whole coins

 private:
  RowMap<CurrencyType, TableFoodData> foods_, byIngredient_;
  RowMap<CurrencyType, TableIngredientData> ingredients_;
  OrderedMap<int, std::vector<CurrencyType>> foodsByChapter_, ingredientsByChapter_;
  std::vector<CurrencyType> cookableFoods_;
  int maxChapter_ = 0;
};

// One level of a fire pit or a table in the restaurant of a chapter.
struct TableRestaurantFacilityData {
  int Chapter = 0, FacilityNo = 0, Lv = 0;
  int UnlockStage = 0;  // the stage of this chapter that the player must clear first; below 1 if there is none
  // To build this facility, the player first needs facility number ConditionNo of the same type, at level ConditionLv.
  int ConditionNo = 0, ConditionLv = 0;
  FIELDS(Chapter, FacilityNo, Lv, UnlockStage, ConditionNo, ConditionLv)
  ::FacilityType FacilityType{};
  std::string Name() const;
  std::string Desc() const;
  bool IsEnableUpgrade() const;  // whether the player has cleared UnlockStage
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

  // These functions use the chapter that the player has selected.
  const TableRestaurantFacilityData* GetFacilityData(FacilityType facilityType, int facilityNo, int lv) const;
  int GetFacilityMaxLevel(FacilityType facilityType, int facilityNo) const;

 private:
  OrderedMap<int, OrderedMap<FacilityType, OrderedMap<int, RowMap<int, TableRestaurantFacilityData>>>> facilities_;
};
