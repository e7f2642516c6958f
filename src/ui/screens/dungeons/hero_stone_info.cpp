/*
 * Shows the mine's current hero stone in a popup and switches the notifications for single
 * elements. SetStone draws everything that depends on the current stone. It runs when the popup
 * opens and when the stone timer ends. The pay button only requests the change and redraws nothing
 * itself.
 */
#include "ui/screens/dungeons/hero_stone_info.h"

#include "media/sprite_manager.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "tables/game_config_manager.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/dungeons/dungeon_page.h"

POPUP(UIPopup_Dungeon_HeroStone_Info)
COMPONENT(UIStoneNotificationSwitch)

constexpr int firstStoneId = int(CurrencyType::HeroStone_Normal);

void UIStoneNotificationSwitch::Refresh() {
  const bool isEnabled = UserDataManager::UserOptionData.GetAttributeNoti(Type);
  EnableObject->SetActive(isEnabled);
  DisableObject->SetActive(!isEnabled);
}

void UIStoneNotificationSwitch::OnClick_Button() {
  UserOptionData& options = UserDataManager::UserOptionData;
  // Writes the opposite of the stored value. Refresh then reads the option again, so the switch
  // shows what is really stored.
  options.SetAttributeNoti(Type, !options.GetAttributeNoti(Type));
  Refresh();
}

void UIPopup_Dungeon_HeroStone_Info::Initialize() {
  const LocalDungeonHeroStoneInfo& stoneChangePrice = GameConfigManager::Instance()->HeroStoneInfo;
  Price->Show(stoneChangePrice.currencyType, stoneChangePrice.currenyValue);
  for (UIStoneNotificationSwitch* notificationSwitch : m_noties) notificationSwitch->Refresh();
  Listen(UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd, [this] {
    SetStone();
    Change->RestartTapDelay();
  });
}

void UIPopup_Dungeon_HeroStone_Info::SetStone() {
  constexpr float currentStoneScale = 1.3f;
  const CurrencyType currentStone = UserDataManager::UserResourceData.CurrentStoneType;
  txt_Time->CountDownTo(UserDataManager::HeroStoneChangeTime());
  Rock->SetArt(GetRockFigure(currentStone));
  for (Image* stoneImage : Chips) stoneImage->SetPicture(SpriteManager::GetSprite(currentStone));
  // The same index is used for the stone, its frame and its cart, so the three lists must have the
  // same order and length. Index 0 is the first stone id and index 2 is that id plus 2, so the ids
  // must be consecutive.
  for (size_t i = 0; i < m_img_Stones.size(); ++i) {
    const bool isCurrentStone = firstStoneId + int(i) == int(currentStone);
    go_Featured[i].SetActive(isCurrentStone);
    go_CurrentStoneCart[i].SetActive(isCurrentStone);
    // The other stones are set back to 1, because one of them may still be enlarged from the last
    // change.
    m_img_Stones[i].SetScale(isCurrentStone ? currentStoneScale : 1);
  }
}

void UIPopup_Dungeon_HeroStone_Info::OnClick_Info(int stoneIndex) {
  Object& stoneObject = m_img_Stones[size_t(stoneIndex)];
  ShowCurrencyBubble(stoneObject, stoneObject, CurrencyType(firstStoneId + stoneIndex));
}

void UIPopup_Dungeon_HeroStone_Info::OnClickUserCurrencyBtn() { DungeonRewards::PayToChangeFeaturedStone(); }
