/*
 * Shows one battle item with its effect, the owned amount and the remaining uses, and uses it on a
 * tap. OnEnter stores the item in `itemType_`, which the other methods read, so it must run before
 * them. It also subscribes to changes of the owned amount, which keeps the count current while the
 * popup is open. The popup for the destroyed wall reuses all this with a fixed item and reports to
 * the wall when it is destroyed.
 */
#include "ui/screens/battle/use_item.h"

#include <algorithm>

#include "battle/board/player_skills.h"
#include "battle/stage/wall.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "ui/screens/shop/small_shops.h"

POPUP(UIPopup_UseItem_Default)
POPUP(UIPopup_UseItem_Revive)

using enum CurrencyType;

void UIPopup_UseItem::OnEnter(CurrencyType item) {
  itemType_ = item;
  for (Image* icon : img_Icons) icon->SetPicture(SpriteManager::GetSprite(item));
  // A layout may lack these scenes, so a missing one is skipped. Of those that exist, only the
  // scene of the current item stays visible.
  for (const CurrencyType anyItem : {InGameItem_Heal, InGameItem_Berserk})
    if (Object* scene = Owner().Find("Scene/" + Name(anyItem))) scene->SetActive(anyItem == item);
  const GameConfigManager& config = *GameConfigManager::Instance();
  txt_Title->SetText(Translate("CurrencyName_" + Name(item)));
  const std::string desc = Translate("Desc_" + Name(item));
  switch (item) {
    case InGameItem_Revive:
      txt_Desc->SetText(FormatText(desc, config.Effect_InGameItem_Revive));
      ShowWallRepair(config.Effect_InGameItem_Revive);
      break;
    case InGameItem_Heal:
      txt_Desc->SetText(FormatText(desc, config.Effect_InGameItem_Heal));
      ShowWallRepair(config.Effect_InGameItem_Heal);
      break;
    case InGameItem_Berserk:
      txt_Desc->SetText(FormatText(desc, config.Effect_InGameItem_Berserk_Time,
                                   config.Effect_InGameItem_Berserk_AttackSpeed,
                                   config.Effect_InGameItem_Berserk_Damage));
      // Berserk doesn't repair the wall, so it shares the step that hides the wall's health.
      [[fallthrough]];
    default: go_Wall->SetActive(false);
  }
  itemSubscription_ = UserResourceManager::OnRefreshResource(item).Listen([this] { SetItemCount(); });
  SetItemCount();
}

void UIPopup_UseItem::SetItemCount() {
  const BigInteger ownedItems = UserDataManager::UserResourceData.GetCurrency(itemType_);
  txt_Count->SetText(Function::MoneyFormatter::GetMoneyString(ownedItems, itemType_));
  const int remainingUses = InGameStage::Instance()->Skill->GetRemainingUses(itemType_);
  txt_Desc2->SetText(FormatText(Translate("Desc_UsesInBattle"), remainingUses));
  // As soon as the player owns at least one item, for example after buying it, the small shop is
  // no longer needed and closes.
  const bool isShopNeeded = ownedItems <= 0;
  if (!isShopNeeded) UIPopup_PurchaseSmallShop_Item::CloseIfOpen();
}

void UIPopup_UseItem::ShowWallRepair(float repairedPercent) {
  const HPController_Wall& wall = InGameStage::Instance()->Wall->HP();
  // With 1000 maximum health, 300 left and a repair of 50 percent, the result is 300 + 500 = 800.
  // With 700 left, it would be 1200 and is capped at 1000.
  const float nextHp = std::min(wall.MaxHP, wall.CurHP + wall.MaxHP * repairedPercent / 100);
  go_Wall->SetActive(true);
  txt_WallNow->SetText(std::to_string(int(wall.CurHP)));
  txt_WallNext->SetText(std::to_string(int(nextHp)));
  img_WallNext->fillRatio = wall.MaxHP > 0 ? nextHp / wall.MaxHP : 0;
}

void UIPopup_UseItem::OnClick_Use() {
  const bool isUsed = InGameStage::Instance()->Skill->UseItem(itemType_);
  // If the item couldn't be used, the popup stays open and no sound plays.
  if (!isUsed) return;
  SoundManager::ActiveSound(itemType_ == InGameItem_Berserk ? SoundType::InGame_Spell_02 : SoundType::OutGame_Build);
  Close();
}

void UIPopup_UseItem_Revive::Destroy() {
  // The battle is lost now, unless the player has used the item that rebuilds the wall.
  if (InGameStage::IsInstance()) InGameStage::Instance()->Wall->DeclineRevive();
}
