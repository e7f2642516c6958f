// The page of the five dungeons. Each has an entry with its level, what it gives and what it costs today; those that
// are open come first. A tap opens the dungeon's popup.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "engine/view/widgets/scroll.h"
#include "foundation/runtime/popups.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/home/menu.h"

void OpenDungeon(StageType dungeon, int level);             // its popup, from which one enters
std::string DungeonLockText(StageType dungeon, int level);  // why a level can't be played yet
std::string RankText(int rank);                             // "Rank 128", or "Rank -" without one
constexpr bool IsOnPodium(int rank) { return rank >= 1 && rank <= 3; }
std::string RockFigure(CurrencyType stone);  // what the mine's rock looks like

class UIOutGame_MenuPage_Dungeon_Item : public UIPart {
 public:
  virtual void Initialize();
  virtual void Refresh();
  void RefrestNoti();
  bool IsOpen() const { return level_ > 0; }
  Object& Button() const { return *go_Button; }

  // settings
  StageType DungeonType = StageType::Normal;
  int OpenOrder = 0;  // its place among the open ones
  FIELDS(DungeonType, OpenOrder)

 protected:
  void OnClick_Enter();
  virtual bool CanEnterNow() const;
  WIDGET(Object, go_Unlock)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_Button)
  WIDGET(Object, go_Noti)
  WIDGET(Label, txt_UnlockCondition)
  WIDGET(Label, txt_Step)
  WIDGET(UICost, Price)
  OPTIONAL_WIDGETS(UICurrency, Rewards)
  CLICKS(OnClick_Enter)
  int level_ = 0;  // the highest that is open
};

// The mine: another stone every hour.
class UIOutGame_MenuPage_Dungeon_Item_Stone : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  void OnClick_Info() { OpenPopup("UIPopup_Dungeon_HeroStone_Info"); }
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(FigureImage, Rock)
  CLICKS_AFTER(UIOutGame_MenuPage_Dungeon_Item, OnClick_Info)
};

// The endless tower: floors, and the rank that they have earned. Energy opens it, too.
class UIOutGame_MenuPage_Dungeon_Item_InfinityTower : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  bool CanEnterNow() const override;
  WIDGET(UICost, EnergyPrice)
  WIDGET(Image, img_TrophyIcon)
  WIDGET(Object, go_RankEffect)  // of the first three
  WIDGET(Label, txt_Rank)
};

class UIOutGame_MenuPage_Dungeon : public UIOutGame_MenuPage<UIOutGame_MenuPage_Dungeon> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void SetPage(::MenuType focused) override;
  void SetLockScroll(bool locked) { scrollRect->SetEnabled(!locked); }  // until the page is chosen again
  UIOutGame_MenuPage_Dungeon_Item* GetDungeon_Item(StageType dungeonType) const;

 private:
  void Refresh();
  void RefreshOrder();
  WIDGET(Scroll, scrollRect)
  WIDGET(UITimeLeft, txt_ResetTimer)
  std::vector<UIOutGame_MenuPage_Dungeon_Item*> items_;  // in the order of the layout
};
