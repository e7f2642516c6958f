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
// Types that aren't named here are shown, so that new items appear without a change of this function.
bool IsShownInInventory(CurrencyType type) {
  for (const StageType dungeon : members<StageType>)
    if (dungeon > StageType::Normal && type == UserResourceManager::GetDungeonCurrencyType(dungeon))
      return Table_Dungeon::Instance()->IsOpenDungen(dungeon, 1);
  switch (type) {
    // Shown on other screens, or not an item.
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
      return type < Ingd_Start && Function::HasAmount(type) && !Function::IsPermanent(type) &&
             UserResourceManager::CanGrant(type);
  }
}

BigInteger GetOwnedAmount(CurrencyType type) {
  if (type != RiftStone) return UserDataManager::UserResourceData.GetCurrency(type);
  size_t stoneCount = 0;  // of all levels
  for (const auto& [level, stones] : UserDataManager::UserRiftData.RiftStoneDataDictionary) stoneCount += stones.size();
  return BigInteger(int64_t(stoneCount));
}
}  // namespace

void UIPopup_Inventory::Initialize() {
  knownTypes_ = UserDataManager::UserResourceData.GetCurrencyTypeList();
  std::ranges::sort(knownTypes_);
  std::ranges::copy_if(knownTypes_, std::back_inserter(shownTypes_), IsShownInInventory);
  if (GetOwnedAmount(RiftStone) > 0) shownTypes_.push_back(RiftStone);
  Show();
  Listen(UserResourceManager::OnRefreshResource(None), [this] { Refresh(); });
}

// Updates the amounts. Types that the player gets for the first time while the inventory is open are added at its end.
void UIPopup_Inventory::Refresh() {
  const size_t previousCount = knownTypes_.size();
  for (const CurrencyType type : UserDataManager::UserResourceData.GetCurrencyTypeList())
    if (AddIfMissing(knownTypes_, type)) shownTypes_.push_back(type);
  if (knownTypes_.size() != previousCount)
    Show();
  else
    Cells->Refresh();
}

// Fills the rest of the popup with empty cells.
void UIPopup_Inventory::Show() {
  const float height = Box::Find(Cells->Owner())->Area().Size().y;
  const int visibleCellCount = int(height / Cells->lineHeight) * Cells->columns;
  Cells->Show({{"", std::max(visibleCellCount, int(shownTypes_.size()))}}, [this](Object& cell, int, int index) {
    const bool hasItem = index < int(shownTypes_.size());
    Box::Find(cell)->opacity = hasItem;
    cell.Get<Button>()->SetEnabled(hasItem);
    if (!hasItem) return cell.Get<UICurrency>()->Clear();
    const CurrencyType type = shownTypes_[size_t(index)];
    cell.Get<UICurrency>()->UpdateData(UICurrencyItemData{type, GetOwnedAmount(type)});
  });
}
