#include "ui/screens/rewards/spare_cards_popup.h"

#include "foundation/values/text_format.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/spare_cards.h"
#include "tables/language.h"

POPUP(UIPopup_Announce)

void UIPopup_Announce::OnEnter() {
  if (soulStones_.empty()) soulStones_ = ConvertSpareCardsToSoulStones();
  if (soulStones_.empty()) return ForceClose();
  const std::string playerName = UserDataManager::FreeChangeName() ? "" : UserDataManager::Name();
  const std::string announcement = FormatText(Translate("Desc_Update_Convert_02"), playerName);
  // The text begins with a line for the player's name. Removes this line if it is empty.
  txt_Desc->SetText(announcement.substr(announcement.find_first_not_of('\n')));
}

void UIPopup_Announce::Close() {
  const Rewards soulStones = std::move(soulStones_);
  ForceClose();
  constexpr bool grantRewards = false;  // the player already has them
  if (!soulStones.empty())
    UserResourceManager::SetRewardReceivedPopup(soulStones, "Convert_SoulStone", {}, grantRewards);
}
