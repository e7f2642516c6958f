#include "ui/screens/rewards/spare_cards_popup.h"

#include "foundation/values/text_format.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/spare_cards.h"
#include "tables/language.h"

POPUP(UIPopup_Announce)

void UIPopup_Announce::OnEnter() {
  if (soulStones_.empty()) soulStones_ = ConvertSpareCards();
  if (soulStones_.empty()) return Dismiss();
  const std::string name = UserDataManager::FreeChangeName() ? "" : UserDataManager::Name();
  const std::string text = FormatText(Translate("Desc_Update_Convert_02"), name);
  // The text begins with a line for the player's name. Removes this line if it is empty.
  txt_Desc->SetText(text.substr(text.find_first_not_of('\n')));
}

void UIPopup_Announce::Close() {
  const Rewards soulStones = std::move(soulStones_);
  Dismiss();
  constexpr bool grantRewards = false;  // the player already has them
  if (!soulStones.empty())
    UserResourceManager::SetRewardReceivedPopup(soulStones, "Convert_SoulStone", {}, grantRewards);
}
