// The foot of the endless tower: the floor that is next, what its monsters shrug off, and the team that climbs. A
// battle costs a ticket or energy, and only once the team has walked in: until then nothing is paid, and nothing else
// can be done here. Who comes back finds the rewards of the floors that he has cleared.
#pragma once

#include "engine/view/clip.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/entry.h"
#include "ui/screens/heroes/collection_deck.h"

// Something to watch out for on this floor.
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
  void Close() override;
  bool IsEntering() const { return enterDungeon_; }  // the team walks in
  Object& Button_Enter_Currency() const { return *m_go_Enter_Currency; }

 private:
  void RefreshFloor();
  void RefreshDeck();
  void RefreshRank();
  void RefreshPassNoti();
  void StartDungeon(const Entry& entry);
  void EnterDungeon();
  void OnClick_Ticket();
  void OnClick_Currency();
  void OnClick_Info();
  void OnClick_Pass();
  void OnClick_Rank();
  void OnClick_Character(int no);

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
  int selectedFloor_ = 0;  // 0: all are cleared
  bool enterDungeon_ = false;
  Entry entry_;
};

class UIPopup_InfinityTowerGuide : public UIPopup<UIPopup_InfinityTowerGuide> {};
