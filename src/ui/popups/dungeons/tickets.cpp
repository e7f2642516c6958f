#include "ui/popups/dungeons/tickets.h"

#include "foundation/runtime/popups.h"
#include "playerdata/owned/resource_manager.h"
#include "tables/language.h"

EntryPrice TicketFor(StageType dungeon, const char* purpose) {
  return {UserResourceManager::GetDungeonCurrencyType(dungeon), 1, purpose + Name(dungeon), dungeon};
}

bool HasTicket(StageType dungeon) {
  if (CanEnter(TicketFor(dungeon, ""))) return true;
  ShowNotice(Table_Language::Instance()->GetLanguage("Desc_DungeonTicketSoldout"));
  return false;
}
