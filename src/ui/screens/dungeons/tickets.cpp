/*
 * Both functions test CanPayDungeonEntry first and leave the offer itself to GameCallbacks. The
 * one that answers a tap reports a failed offer with a toast, while the daily one stays silent.
 */
#include "ui/screens/dungeons/tickets.h"

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/battle_entry.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/language.h"

bool HasTicketElseOfferTickets(StageType dungeon) {
  if (CanPayDungeonEntry(dungeon)) return true;
  const bool hasOpenedOffer = GameCallbacks::Get().TryOfferDungeonTickets(dungeon);
  if (!hasOpenedOffer) ShowToast(Translate("Desc_DungeonTicketSoldout"));
  return false;
}

void OfferTicketsOnceADay(StageType dungeon) {
  // Makes no offer right after a battle, because the player sees his rewards then.
  if (Session::Current().IsLoading) return;
  UserShopData& shop = UserDataManager::UserShopData;
  const bool wasOfferedToday = shop.IsOpenDungeonPackagePopup(dungeon);
  if (wasOfferedToday || CanPayDungeonEntry(dungeon)) return;
  // Marked before the offer and whatever its result, so an offer that fails to open isn't tried
  // again that day.
  shop.SetOpenDungeonPackagePopup(dungeon);
  GameCallbacks::Get().TryOfferDungeonTickets(dungeon);
}
