#include "ui/screens/rewards/spare_cards_popup.h"

#include "foundation/values/text_format.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/spare_cards.h"
#include "tables/language.h"

POPUP(UIPopup_Announce)

void UIPopup_Announce::OnEnter() {
  if (stones_.empty()) stones_ = ConvertSpareCards();
  if (stones_.empty()) return Dismiss();
  const std::string name = UserDataManager::FreeChangeName() ? "" : UserDataManager::Name();
  const std::string text = FormatText(Translate("Desc_Update_Convert_02"), name);
  // Without a name, the text would begin with empty lines.
  txt_Desc->SetText(text.substr(text.find_first_not_of('\n')));
}

void UIPopup_Announce::Close() {
  const Rewards stones = std::move(stones_);
  Dismiss();
  if (!stones.empty()) UserResourceManager::SetRewardReceivedPopup(stones, "Convert_SoulStone", {}, false);
}
