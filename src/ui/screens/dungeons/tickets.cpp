#include "ui/screens/dungeons/tickets.h"

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/battle_entry.h"
#include "playerdata/saving/hooks.h"
#include "tables/language.h"

bool RequireTicket(StageType dungeon) {
  if (CanPayEntry(dungeon)) return true;
  if (!Hooks::Get().CheckPackage_DungeonPackage_Ticket(dungeon)) ShowToast(Translate("Desc_DungeonTicketSoldout"));
  return false;
}

void OfferTicketsOnceADay(StageType dungeon) {
  if (Session::Current().IsLoading) return;  // after a battle, the rewards are shown first
  UserShopData& shop = UserDataManager::UserShopData;
  if (CanPayEntry(dungeon) || shop.IsOpenDungeonPackagePopup(dungeon)) return;
  shop.SetOpenDungeonPackagePopup(dungeon);
  Hooks::Get().CheckPackage_DungeonPackage_Ticket(dungeon);
}
