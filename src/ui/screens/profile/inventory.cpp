/*
 * Shows one cell for each type of item, sorted by type when the popup opens. Rift stones are
 * counted from their own data, while the other amounts come from the resource data. When the
 * resources change, the popup either redraws its cells or, if a new type has appeared, lays out
 * the list again. The amounts aren't stored here: each cell looks up its amount while it is being
 * filled.
 */
#include "ui/screens/profile/inventory.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/dungeon.h"
#include "ui/kit/amounts/currency_cell.h"

POPUP(UIPopup_Inventory)

using enum CurrencyType;

namespace {
// Currencies of special dungeons are decided first, by whether the first level of their dungeon is
// open. The switch below therefore sees only the other types.
bool IsShownInInventory(CurrencyType type) {
  constexpr int firstLevel = 1;
  for (const StageType dungeon : enumValues<StageType>)
    if (dungeon > StageType::Normal && type == UserResourceManager::GetDungeonCurrencyType(dungeon))
      return Table_Dungeon::Instance()->IsOpenDungen(dungeon, firstLevel);
  switch (type) {
    // These currencies aren't items, or they are shown on other screens.
    case EnergyMax:
    case Exp:
    case HeroStone:
    case CrystalJar:
    case DailyQuestPoint:
    case ChapterPoint: return false;
    case InGameItem_Revive:
    case InGameItem_Heal:
    case InGameItem_Berserk: return UserDataManager::IsClearTutorial(TutorialType::Tutorial_SpecialItem);
    default:
      // This relies on the order of the enum: a type placed after Ingd_Start is left out of the
      // opening list.
      const bool isIngredientFoodOrRecipe = type >= Ingd_Start;
      return !isIngredientFoodOrRecipe && Function::IsCountedCurrency(type) && !Function::IsOneTimeUnlock(type) &&
             Function::IsGrantableCurrency(type);
  }
}

// Rift stones are stored one by one, grouped by level, so their amount is the sum of the groups.
// Three stones of one level and two of another give 5.
BigInteger GetOwnedAmount(CurrencyType type) {
  if (type != RiftStone) return UserDataManager::UserResourceData.GetCurrency(type);
  size_t stoneCount = 0;
  for (const auto& [level, stones] : UserDataManager::UserRiftData.RiftStoneDataDictionary) stoneCount += stones.size();
  return BigInteger(int64_t(stoneCount));
}
}  // namespace

void UIPopup_Inventory::Initialize() {
  everOwnedItemTypes_ = UserDataManager::UserResourceData.GetCurrencyTypeList();
  // The filter below keeps this order, so the cells are sorted by enum value.
  std::ranges::sort(everOwnedItemTypes_);
  std::ranges::copy_if(everOwnedItemTypes_, std::back_inserter(shownItemTypes_), IsShownInInventory);
  if (GetOwnedAmount(RiftStone) > 0) shownItemTypes_.push_back(RiftStone);
  ShowItems();
  Listen(UserResourceManager::OnRefreshResource(None), [this] { Refresh(); });
}

// Updates the amounts. If the player has received new types of items since the inventory was opened, adds them at the
// end of the list.
void UIPopup_Inventory::Refresh() {
  bool hasNewItemTypes = false;
  for (const CurrencyType type : UserDataManager::UserResourceData.GetCurrencyTypeList()) {
    // The comparison uses the types ever owned, not the types shown. A type that was filtered out
    // at the start therefore doesn't count as new here.
    const bool isNew = AddIfMissing(everOwnedItemTypes_, type);
    if (!isNew) continue;
    shownItemTypes_.push_back(type);
    hasNewItemTypes = true;
  }
  if (hasNewItemTypes)
    ShowItems();
  else
    Cells->Refresh();
}

// Makes a cell for each item. If the items don't fill the popup, empty cells follow.
void UIPopup_Inventory::ShowItems() {
  const float listHeight = Box::Find(Cells->Owner())->Area().Size().y;
  // Only whole rows count. A height of 1000 with lines of 300 and 4 columns gives 3 rows, so 12
  // cells. With 5 items there are still 12 cells, and with 20 items there are 20.
  const int visibleCellCount = int(listHeight / Cells->lineHeight) * Cells->columns;
  const int cellCount = std::max(visibleCellCount, int(shownItemTypes_.size()));
  const UIGroupedList::Group groupWithoutTitle{.title = "", .count = cellCount};
  Cells->Show({groupWithoutTitle}, [this](Object& cell, int, int index) {
    const bool hasItem = index < int(shownItemTypes_.size());
    // A cell without an item keeps its place in the grid but is transparent and can't be tapped.
    Box::Find(cell)->opacity = hasItem ? 1 : 0;
    cell.Get<Button>()->SetEnabled(hasItem);
    if (!hasItem) return cell.Get<UICurrency>()->Clear();
    const CurrencyType type = shownItemTypes_[size_t(index)];
    cell.Get<UICurrency>()->UpdateData(UICurrencyItemData{type, GetOwnedAmount(type)});
  });
}
