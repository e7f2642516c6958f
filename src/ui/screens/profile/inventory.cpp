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
// What isn't named here lies in the bag, as most of what is new will.
bool IsWorthALook(CurrencyType type) {
  for (const StageType dungeon : members<StageType>)
    if (dungeon > StageType::Normal && type == UserResourceManager::GetDungeonCurrencyType(dungeon))
      return Table_Dungeon::Instance()->IsOpenDungen(dungeon, 1);
  switch (type) {
    // seen elsewhere, or no things at all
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
      return type < Ingd_Start && Function::IsAmount(type) && !Function::IsPermanent(type) &&
             UserResourceManager::CanGrant(type);
  }
}

BigInteger Owned(CurrencyType type) {
  if (type != RiftStone) return UserDataManager::UserResourceData.GetCurrency(type);
  size_t stones = 0;  // of all levels
  for (const auto& [level, ofLevel] : UserDataManager::UserRiftData.RiftStoneDataDictionary) stones += ofLevel.size();
  return BigInteger(int64_t(stones));
}
}  // namespace

void UIPopup_Inventory::Initialize() {
  known_ = UserDataManager::UserResourceData.GetCurrencyTypeList();
  std::ranges::sort(known_);
  std::ranges::copy_if(known_, std::back_inserter(shown_), IsWorthALook);
  if (Owned(RiftStone) > 0) shown_.push_back(RiftStone);
  Show();
  Listen(UserResourceManager::OnRefreshResource(None), [this] { Refresh(); });
}

// What is won for the first time while the bag is open comes last.
void UIPopup_Inventory::Refresh() {
  const size_t before = known_.size();
  for (const CurrencyType type : UserDataManager::UserResourceData.GetCurrencyTypeList())
    if (AddNew(known_, type)) shown_.push_back(type);
  if (known_.size() != before)
    Show();
  else
    Shelves->Refresh();
}

// Empty shelves fill the rest of the bag.
void UIPopup_Inventory::Show() {
  const float height = Box::Find(Shelves->Owner())->Area().Size().y;
  const int places = int(height / Shelves->lineHeight) * Shelves->columns;
  Shelves->Show({{"", std::max(places, int(shown_.size()))}}, [this](Object& cell, int, int index) {
    const bool isThere = index < int(shown_.size());
    Box::Find(cell)->fade = isThere;
    cell.Get<Button>()->SetEnabled(isThere);
    if (!isThere) return cell.Get<UICurrency>()->Clear();
    const CurrencyType type = shown_[size_t(index)];
    cell.Get<UICurrency>()->UpdateData(UICurrencyItemData{type, Owned(type)});
  });
}
