// The popup of the endless tower. It shows the next floor, the resistances of the monsters on this floor, and the team.
// When the popup opens, the player gets the rewards of all floors that he has cleared since he last opened it.
//
// A battle costs a ticket or energy. When the player starts a battle, an animation shows how the team walks into the
// tower. The price is paid after the animation. During the animation, all other buttons are disabled.
#pragma once

#include "engine/view/clip.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/battle_entry.h"
#include "ui/kit/amounts/cost.h"
#include "ui/screens/heroes/collection_deck.h"

// Shows one resistance or immunity of the monsters on the next floor.
class UIPopup_InfinityTower_CautionItem : public UIPart {
 public:
  void Setting(const std::string& icon, const std::string& desc);

 private:
  WIDGET(Image, m_img_Icon)
  WIDGET(Label, m_txt_Desc)
};

class UIPopup_InfinityTower : public UIPopup<UIPopup_InfinityTower> {
 public:
  void Initialize() override;
  void OnEnter();
  // Does nothing while the team is walking into the tower.
  void Close() override;
  bool IsEntryAnimationPlaying() const { return isEntryAnimationPlaying_; }  // the team is walking into the tower
  Object& Button_Enter_Currency() const { return *m_go_Enter_Currency; }

 private:
  void RefreshFloor();
  void RefreshDeck();
  void RefreshRank();
  void RefreshPassNoti();
  // Plays the entry animation if the player can enter. Then EnterDungeon starts the battle.
  void StartDungeon(const BattleEntry& entry);
  void EnterDungeon();
  void OnClick_Ticket();
  // Enters the next floor. This costs energy, except in the tutorial.
  void OnClick_Currency();
  void OnClick_Info();
  void OnClick_Pass();
  void OnClick_Rank();
  void OnClick_Character(int slotNo);

  WIDGET(Object, m_go_Normal)
  WIDGET(Object, m_go_AllClear)
  WIDGET(ClipPlayer, m_ani_EnterDungeon)
  WIDGET(UIOutGame_Collection_Deck, m_collectionDeck)
  WIDGET(Label, m_txt_Floor)
  WIDGET(Object, m_go_Caution)
  WIDGET(Object, m_tr_CautionParent)
  WIDGET(Object, m_go_PassNoti)
  WIDGET(Label, m_txt_Rank)
  WIDGET(Image, m_img_Trophy)
  WIDGET(UICost, TicketPrice)
  WIDGET(UICost, EnergyPrice)
  WIDGET(Object, m_go_Enter_Currency)
  CLICKS(OnClick_Ticket, OnClick_Currency, OnClick_Info, OnClick_Pass, OnClick_Rank, OnClick_Character)
  int nextFloor_ = 0;  // 0: all floors are cleared
  bool isEntryAnimationPlaying_ = false;
  BattleEntry pendingBattle_;  // the battle that starts after the animation
};

class UIPopup_InfinityTowerGuide : public UIPopup<UIPopup_InfinityTowerGuide> {};
