// The menu page of the five dungeons. Each dungeon has a panel with its level, its rewards and the price of an entry.
// Open dungeons come first. A tap on a panel opens the popup of the dungeon.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "engine/view/widgets/scroll.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/home/menu.h"

void OpenDungeonPopup(StageType dungeon, int level);           // the popup in which the player starts the battle
std::string GetDungeonLockText(StageType dungeon, int level);  // what the player has to do to open this level
std::string GetRankText(int rank);                             // "Rank 128", or "Rank -" if the player has no rank
constexpr bool IsTopThree(int rank) { return rank >= 1 && rank <= 3; }
std::string GetRockFigure(CurrencyType stone);  // the rock in the mine that contains this stone

class UIOutGame_MenuPage_Dungeon_Item : public UIPart {
 public:
  virtual void Initialize();
  virtual void Refresh();
  void RefrestNoti();  // updates the badge and the colour of the button
  bool IsOpen() const { return highestOpenLevel_ > 0; }
  Object& Button() const { return *go_Button; }

  // settings
  StageType DungeonType = StageType::Normal;
  int OpenOrder = 0;  // the position of this panel among the panels of open dungeons
  FIELDS(DungeonType, OpenOrder)

 protected:
  void OnClick_Enter();  // opens the popup of the dungeon, unless a tutorial or another popup opens first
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
  int highestOpenLevel_ = 0;  // 0: the dungeon is locked
};

// The panel of the mine. The mine contains one kind of hero stone, which changes every hour.
class UIOutGame_MenuPage_Dungeon_Item_Stone : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  void OnClick_Info();
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(FigureImage, Rock)
  CLICKS_AFTER(UIOutGame_MenuPage_Dungeon_Item, OnClick_Info)
};

// The panel of the endless tower. It shows the next floor and the player's rank. An entry costs a ticket or energy.
class UIOutGame_MenuPage_Dungeon_Item_InfinityTower : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  bool CanEnterNow() const override;
  WIDGET(UICost, EnergyPrice)
  WIDGET(Image, img_TrophyIcon)
  WIDGET(Object, go_RankEffect)  // only for the ranks 1 to 3
  WIDGET(Label, txt_Rank)
};

class UIOutGame_MenuPage_Dungeon : public UIOutGame_MenuPage<UIOutGame_MenuPage_Dungeon> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void SetPage(::MenuType focusedMenu) override;
  // Locks or unlocks the scrolling of this page. Opening the page always unlocks it.
  void SetLockScroll(bool locked) { scrollRect->SetEnabled(!locked); }
  UIOutGame_MenuPage_Dungeon_Item* GetDungeon_Item(StageType dungeonType) const;

 private:
  void Refresh();
  void RefreshOrder();
  WIDGET(Scroll, scrollRect)
  WIDGET(UITimeLeft, txt_ResetTimer)
  std::vector<UIOutGame_MenuPage_Dungeon_Item*> items_;  // in the order of the layout
};
