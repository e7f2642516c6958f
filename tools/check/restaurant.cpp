#include "tables/restaurant.h"

#include <filesystem>
#include <set>
#include <tuple>

#include "foundation/ids/currency_kinds.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

namespace {
// Whether a chapter's diner has room for a place.
bool HasPlace(int chapter, FacilityType type, int no) {
  const std::string diner = fmt::format("templates/restaurants/diner{}", chapter);
  if (!std::filesystem::exists(PathOf(diner))) return true;  // it is missing itself, and told with the templates
  bool has = false;
  EachNode(diner, [&](const DataNode& node) {
    const DataNode* place = node.Find("FacilityObject");
    has |= place && TextOf(*place, "facilityNo") == std::to_string(no) &&
           TextOf(node, "use").ends_with(type == FacilityType::Table ? "table" : "pit");
  });
  return has;
}
}  // namespace

// Each place of a restaurant can be opened, one after the other.
void TableCheck::Places() {
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (const auto& [list, type, rows] :
       {std::tuple{"Restaurant_FirePit", FacilityType::FirePit, &restaurant.Restaurant_FirePit},
        std::tuple{"Restaurant_Table", FacilityType::Table, &restaurant.Restaurant_Table}}) {
    int index = 0;
    for (const TableRestaurantFacilityData& place : *rows) {
      const int row = index++;
      if (place.UnlockStage > Function::StageCount())
        Complain("Table_Restaurant", list, row, "a chapter has no stage {}", place.UnlockStage);
      if (place.Lv == 1 && !HasPlace(place.Chapter, type, place.FacilityNo))
        Complain("Table_Restaurant", list, row, "templates/restaurants/diner{} has no room for it", place.Chapter);
      if ((place.ConditionNo > 0) != (place.ConditionLv > 0))
        Complain("Table_Restaurant", list, row,
                 "ConditionNo and ConditionLv need each other: the place, and its level");
      std::set<int> before{place.FacilityNo};
      const TableRestaurantFacilityData* next = &place;
      while (next && next->Lv == 1 && next->ConditionNo > 0 && next->ConditionLv > 0) {
        const int needed = next->ConditionNo;
        if (!restaurant.GetFacilityData(place.Chapter, type, needed, next->ConditionLv)) {
          Complain("Table_Restaurant", list, row, "waits for number {} with level {}, which isn't there", needed,
                   next->ConditionLv);
          break;
        }
        if (needed == place.FacilityNo)
          Complain("Table_Restaurant", list, row, "can never be built: it waits for number {}, and that for this one",
                   place.ConditionNo);
        if (!before.insert(needed).second) break;
        next = restaurant.GetFacilityData(place.Chapter, type, needed, 1);
      }
    }
  }
}

// What is open from the start, and what is cooked.
void TableCheck::Food() {
  // Whatever the lessons ask for right after the first battle must be open by then.
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    for (const FacilityType facility : {FacilityType::FirePit, FacilityType::Table}) {
      const TableRestaurantFacilityData* first = restaurant.GetFacilityData(chapter, facility, 1, 1);
      if (!first || first->UnlockStage > 0 || first->ConditionNo > 0)
        Complain("Table_Restaurant", facility == FacilityType::Table ? "Restaurant_Table" : "Restaurant_FirePit",
                 "the first one of chapter {} should be open from the start", chapter);
    }
  const auto chapterOf = [](CurrencyType type) {  // "Food_1002" is the second of chapter 1
    const std::string name = Name(type);
    return std::atoi(name.c_str() + name.find('_') + 1) / 1000;
  };
  EachRow("Table_Food", "FoodData", Table_Food::Instance()->FoodData, [&](const TableFoodData& food, const auto& say) {
    const int chapter = chapterOf(food.FoodID);
    if (Function::GetIngredient(food.FoodID) != food.ReqType ||
        !Table_Food::Instance()->GetIngredientData(food.ReqType))
      say("should need the ingredient of its own number");
    if (food.PriceType != CurrencyType::Gold || food.Price < 1)
      say(fmt::format("{} should be sold for some Gold", Name(food.FoodID)));
    if (food.Chapter != chapter) say(fmt::format("{} belongs to chapter {}", Name(food.FoodID), chapter));
  });
  EachRow("Table_Food", "IngredientData", Table_Food::Instance()->IngredientData,
          [&](const TableIngredientData& ingredient, const auto& say) {
            const int chapter = chapterOf(ingredient.IngredientID);
            if (ingredient.Chapter != chapter)
              say(fmt::format("{} belongs to chapter {}", Name(ingredient.IngredientID), chapter));
          });
}
