/*
 * Checks that the facilities of each restaurant can be placed and unlocked, and that its food fits
 * its chapter. CheckFacilities follows the conditions of each firepit and table from one facility
 * to the next, and compares their numbers with the positions in the restaurant templates.
 * CheckFood makes sure that a chapter can begin at all, and then compares foods and ingredients
 * with the chapter in their ids. The two don't depend on each other.
 */
#include "tables/restaurant.h"

#include <filesystem>
#include <set>
#include <tuple>

#include "foundation/ids/currency_kinds.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/tables.h"

namespace {
// Whether the restaurant of a chapter has a position for this facility.
bool HasPosition(int chapter, FacilityType type, int no) {
  const std::string diner = fmt::format("templates/restaurants/diner{}", chapter);
  if (!std::filesystem::exists(GetAssetPath(diner))) return true;  // CheckTemplates reports the missing template
  bool isFound = false;
  ForEachNode(diner, [&](const DataNode& node) {
    const DataNode* facilityRow = node.Find("FacilityObject");
    // One node must have both: the number in its "FacilityObject", and a template in "use" that
    // ends with the right kind. Firepit 2 and table 2 share a number, so the number alone wouldn't
    // do. It is compared as text, so "02" isn't 2.
    isFound |= facilityRow && GetText(*facilityRow, "facilityNo") == std::to_string(no) &&
               GetText(node, "use").ends_with(type == FacilityType::Table ? "table" : "pit");
  });
  return isFound;
}
}  // namespace

// Checks that all firepits and tables of the restaurants can be built, one after the other.
void TableCheck::CheckFacilities() {
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (const auto& [list, type, rows] :
       {std::tuple{"Restaurant_FirePit", FacilityType::FirePit, &restaurant.Restaurant_FirePit},
        std::tuple{"Restaurant_Table", FacilityType::Table, &restaurant.Restaurant_Table}}) {
    int index = 0;
    for (const TableRestaurantFacilityData& facilityRow : *rows) {
      const int row = index++;
      if (facilityRow.UnlockStage > Function::GetStageCount())
        ReportError("Table_Restaurant", list, row, "a chapter has no stage {}", facilityRow.UnlockStage);
      // Only level 1 is checked, as higher levels stand in the same place and would repeat the
      // report.
      if (facilityRow.Lv == 1 && !HasPosition(facilityRow.Chapter, type, facilityRow.FacilityNo))
        ReportError("Table_Restaurant", list, row, "templates/restaurants/diner{} has no position for it",
                    facilityRow.Chapter);
      // Compares two truths: both set or both unset is fine, while ConditionNo 3 with ConditionLv
      // 0 is reported.
      if ((facilityRow.ConditionNo > 0) != (facilityRow.ConditionLv > 0))
        ReportError("Table_Restaurant", list, row,
                    "ConditionNo and ConditionLv are only valid together: the facility, and its level");
      // Remembers the facilities on the way, starting with this one, so that a circle of
      // conditions ends the loop.
      std::set<int> checkedFacilities{facilityRow.FacilityNo};
      const TableRestaurantFacilityData* requiredFacility = &facilityRow;
      // Follows the conditions of first levels only, since those decide whether something can be
      // built at all. It ends at a facility without a condition.
      while (requiredFacility && requiredFacility->Lv == 1 && requiredFacility->ConditionNo > 0 &&
             requiredFacility->ConditionLv > 0) {
        const int requiredNo = requiredFacility->ConditionNo;
        if (!restaurant.GetFacilityData(facilityRow.Chapter, type, requiredNo, requiredFacility->ConditionLv)) {
          ReportError("Table_Restaurant", list, row, "needs number {} with level {}, which doesn't exist", requiredNo,
                      requiredFacility->ConditionLv);
          break;
        }
        // If 2 needs 3 and 3 needs 2, the way from 2 comes back to 2 and is reported, and so is
        // the way from 3.
        if (requiredNo == facilityRow.FacilityNo)
          ReportError("Table_Restaurant", list, row, "can never be built: it needs number {}, which needs this one",
                      facilityRow.ConditionNo);
        // Ends the loop at any repeated facility. If 1 needs 2, and 2 and 3 need each other, row 1
        // stops here without a report, as the rows of 2 and 3 report the circle.
        if (!checkedFacilities.insert(requiredNo).second) break;
        // Goes on with level 1 of the required facility even if a higher level is needed, because
        // it has to be built first.
        requiredFacility = restaurant.GetFacilityData(facilityRow.Chapter, type, requiredNo, 1);
      }
    }
  }
}

// Checks which facilities are available from the start, and what is cooked.
void TableCheck::CheckFood() {
  // The tutorials after the first battle need a firepit and a table.
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    for (const FacilityType facility : {FacilityType::FirePit, FacilityType::Table}) {
      const TableRestaurantFacilityData* first = restaurant.GetFacilityData(chapter, facility, 1, 1);
      // Available from the start means no stage to reach and no other facility to build before.
      if (!first || first->UnlockStage > 0 || first->ConditionNo > 0)
        ReportError("Table_Restaurant", facility == FacilityType::Table ? "Restaurant_Table" : "Restaurant_FirePit",
                    "the first one of chapter {} should be available from the start", chapter);
    }
  const auto chapterOf = [](CurrencyType type) {  // "Food_1002" is the second food of chapter 1
    const std::string name = Name(type);
    // Reads the number after the underscore, and the division drops the last three digits: 1002 /
    // 1000 is 1.
    return std::atoi(name.c_str() + name.find('_') + 1) / 1000;
  };
  ForEachRow("Table_Food", "FoodData", Table_Food::Instance()->FoodData,
             [&](const TableFoodData& food, const auto& reportError) {
               const int chapter = chapterOf(food.FoodID);
               // The ingredient must belong to this food and also have a row of its own in
               // IngredientData.
               if (Function::GetIngredient(food.FoodID) != food.ReqType ||
                   !Table_Food::Instance()->GetIngredientData(food.ReqType))
                 reportError("should need the ingredient of its own number");
               if (food.PriceType != CurrencyType::Gold || food.Price < 1)
                 reportError(fmt::format("{} should be sold for some Gold", Name(food.FoodID)));
               if (food.Chapter != chapter)
                 reportError(fmt::format("{} belongs to chapter {}", Name(food.FoodID), chapter));
             });
  ForEachRow("Table_Food", "IngredientData", Table_Food::Instance()->IngredientData,
             [&](const TableIngredientData& ingredient, const auto& reportError) {
               const int chapter = chapterOf(ingredient.IngredientID);
               if (ingredient.Chapter != chapter)
                 reportError(fmt::format("{} belongs to chapter {}", Name(ingredient.IngredientID), chapter));
             });
}
