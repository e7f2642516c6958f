/*
 * Keeps the dungeon panels of the menu page up to date and opens the popup that belongs to a
 * dungeon. The page collects its panels once in Initialize, then refreshes them when it is entered
 * or focused and when the day ends. A panel's Refresh stores the highest open level, and the lock
 * state, the badge, the sorting and the level passed to the popup are read from that number. So a
 * panel must be refreshed before it is sorted or tapped. The mine and the tower first run the
 * shared steps and then add their own.
 */
#include "ui/screens/dungeons/dungeon_page.h"

#include <algorithm>
#include <climits>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/hero_stone_info.h"
#include "ui/screens/dungeons/infinity_tower.h"
#include "ui/screens/dungeons/spicy_rift.h"

COMPONENT(UIOutGame_MenuPage_Dungeon)
COMPONENT(UIOutGame_MenuPage_Dungeon_Item)
COMPONENT(UIOutGame_MenuPage_Dungeon_Item_Stone)
COMPONENT(UIOutGame_MenuPage_Dungeon_Item_InfinityTower)

void OpenDungeonPopup(StageType dungeon, int level) {
  // The level matters only for the three dungeons that share one popup. The tower and the rift
  // popups open without it. All and Normal have no popup, so nothing happens for them.
  switch (dungeon) {
    case StageType::Dungeon_InfinityTower: return (void)UIPopup_InfinityTower::Open();
    case StageType::Dungeon_Rift: return (void)UIPopup_SpicyRift::Open();
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold:
    case StageType::Dungeon_Ingredient: return (void)UIPopup_Dungeon::Open(dungeon, level);
    case StageType::All:
    case StageType::Normal: break;
  }
}

// Explains why a level is locked, but doesn't check that it is locked. If the stage condition is
// met, the text names the previous level as the reason, even for a level that is already open.
// Without a table row the text is empty.
std::string GetDungeonLockText(StageType dungeon, int level) {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  const TableDungeonData* dungeonRow = table.GetTableDungeonData(dungeon, level);
  if (!dungeonRow) return "";
  const bool isRequiredStageCleared = table.IsOpenDungeonCondition(dungeon, level);
  const bool mustClearPreviousLevel = isRequiredStageCleared;
  if (mustClearPreviousLevel) return Translate("Desc_Dungeon_Lock3");
  // A stage number below 1 means that no single stage is named. For example, chapter 3 with stage
  // 0 gives the text with only the 3, and chapter 3 with stage 5 gives the text with both numbers.
  const bool mustClearWholeChapter = dungeonRow->UnlockStageNo < 1;
  if (mustClearWholeChapter) return FormatText(Translate("Desc_Dungeon_Lock2"), dungeonRow->UnlockChapterNo);
  return FormatText(Translate("Desc_Dungeon_Lock"), dungeonRow->UnlockChapterNo, dungeonRow->UnlockStageNo);
}

std::string GetRankText(int rank) {
  return rank < 1 ? Translate("Label_Rank") + " -" : FormatText(Translate("Desc_Rank"), rank);
}

// The end of the path is the name of the stone type, so the figures must be named exactly like
// these types.
std::string GetRockFigure(CurrencyType stone) { return "figure/Dungeon_Stone_" + Name(Function::GetStoneType(stone)); }

// ---- the panel of a dungeon ----

void UIOutGame_MenuPage_Dungeon_Item::Initialize() {
  // A change of this currency affects whether the player can pay, not which level is open, so
  // updating the badge and the button is enough here.
  Listen(UserResourceManager::OnRefreshResource(UserResourceManager::GetDungeonCurrencyType(DungeonType)),
         [this] { RefrestNoti(); });
}

void UIOutGame_MenuPage_Dungeon_Item::Refresh() {
  // This must come first, because IsOpen reads the stored level in the lines below.
  highestOpenLevel_ = DungeonRewards::GetHighestOpenLevel(DungeonType);
  go_Unlock->SetActive(IsOpen());
  go_Lock->SetActive(!IsOpen());
  // This runs before the return for locked dungeons, so a locked panel also loses its badge.
  RefrestNoti();
  constexpr int firstLevel = 1;
  if (!IsOpen()) return txt_UnlockCondition->SetText(GetDungeonLockText(DungeonType, firstLevel));
  txt_Step->SetText(FormatText(Translate("Desc_DungeonLevel"), highestOpenLevel_));
  Price->ShowDungeonTicketsOrAdverts(DungeonType);
  // The rewards are those of the highest open level, the same level that a tap passes to the
  // popup.
  const DungeonRewards::Amounts rewardAmounts =
      DungeonRewards::GetRewards(DungeonType, highestOpenLevel_, UserDataManager::UserResourceData.CurrentStoneType);
  // Cells without a reward are hidden, and rewards without a cell are left out. With 3 cells, 2
  // rewards hide the last cell, and of 4 rewards the fourth isn't shown. A panel without reward
  // cells skips both loops.
  for (size_t i = 0; i < Rewards.size(); ++i) Rewards[i].Owner().SetActive(i < rewardAmounts.size());
  size_t cellIndex = 0;
  for (const auto& [type, amount] : rewardAmounts)
    if (cellIndex < Rewards.size()) Rewards[cellIndex++].SetCurrency(type, amount);
}

bool UIOutGame_MenuPage_Dungeon_Item::CanEnterNow() const { return CanPayDungeonEntry(DungeonType); }

// If the player can enter now, the enter button has a badge and its normal colour.
void UIOutGame_MenuPage_Dungeon_Item::RefrestNoti() {
  // CanEnterNow is virtual, so the tower's own rule applies here. It isn't asked while the dungeon
  // is locked.
  const bool canEnter = IsOpen() && CanEnterNow();
  go_Noti->SetActive(canEnter);
  SetAffordableStyle(*go_Button, canEnter);
}

void UIOutGame_MenuPage_Dungeon_Item::OnClick_Enter() {
  // The type and the level are copied into the function, so it doesn't need the panel when it
  // runs.
  UIOutGame_NavigatorController::Instance()->OpenPopupUnlessTutorialStarts(
      [dungeon = DungeonType, level = highestOpenLevel_] { OpenDungeonPopup(dungeon, level); });
}

// ---- the mine ----

void UIOutGame_MenuPage_Dungeon_Item_Stone::Initialize() {
  UIOutGame_MenuPage_Dungeon_Item::Initialize();
  // A new stone changes the rewards, the rock and the countdown, so the whole panel is refreshed
  // and not just the badge.
  Listen(UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd, [this] { Refresh(); });
}

void UIOutGame_MenuPage_Dungeon_Item_Stone::Refresh() {
  UIOutGame_MenuPage_Dungeon_Item::Refresh();
  txt_Time->CountDownTo(UserDataManager::HeroStoneChangeTime());
  Rock->SetArt(GetRockFigure(UserDataManager::UserResourceData.CurrentStoneType));
}

void UIOutGame_MenuPage_Dungeon_Item_Stone::OnClick_Info() { UIPopup_Dungeon_HeroStone_Info::Open(); }

// ---- the tower ----

void UIOutGame_MenuPage_Dungeon_Item_InfinityTower::Initialize() {
  UIOutGame_MenuPage_Dungeon_Item::Initialize();
  // The tower can also be entered with energy, so the badge has to follow the energy as well as
  // the tickets.
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::Energy), [this] { RefrestNoti(); });
  Listen(PlayerDataChanged(PlayerTopic::Tower), [this] { Refresh(); });
}

void UIOutGame_MenuPage_Dungeon_Item_InfinityTower::Refresh() {
  UIOutGame_MenuPage_Dungeon_Item::Refresh();
  if (!IsOpen()) return;
  // Replaces the level text that the base class has just written, so it must come after the base
  // Refresh.
  txt_Step->SetText(FormatText(Translate("Desc_Floor"), highestOpenLevel_));
  EnergyPrice->Show(CurrencyType::Energy, GameConfigManager::Instance()->DungeonInfinityTowerEnergy);
  const int rank = UserDataManager::UserInfinityData.Rank;
  txt_Rank->SetText(GetRankText(rank));
  img_TrophyIcon->SetPicture(SpriteManager::GetRankTrophyIcon(rank));
  // Outside the first three ranks, and without a rank, the trophy is drawn as a black shape with
  // about half opacity (128 of 255).
  const Color silhouetteTint{0, 0, 0, 128}, noTint;
  img_TrophyIcon->tint = IsTopThree(rank) ? noTint : silhouetteTint;
  go_RankEffect->SetActive(IsTopThree(rank));
}

bool UIOutGame_MenuPage_Dungeon_Item_InfinityTower::CanEnterNow() const {
  // The result is also true if a pass reward is waiting, so it doesn't prove that the player can
  // pay for an entry.
  return CanEnterTower() || UserDataManager::UserInfinityData.IsExistReceivedPassReward();
}

// ---- the page ----

void UIOutGame_MenuPage_Dungeon::Initialize() {
  UIOutGame_MenuPage::Initialize();
  // Hidden panels are included, so they too are initialized, refreshed and sorted.
  items_ = Owner().GetAllInTree<UIOutGame_MenuPage_Dungeon_Item>(includeHidden);
  for (UIOutGame_MenuPage_Dungeon_Item* item : items_) item->Initialize();
  Listen(UserScheduleManager::Get(SchedulerType::DailyReset).TimerEnd, [this] { Refresh(); });
}

void UIOutGame_MenuPage_Dungeon::OnEnter() {
  // The order depends on which dungeons are open, so the levels are updated first. Later refreshes
  // leave the panels where they are.
  Refresh();
  RefreshOrder();
}

void UIOutGame_MenuPage_Dungeon::SetPage(::MenuType focusedMenu) {
  if (focusedMenu == menuType) {
    SetLockScroll(false);
    Refresh();
  }
  UIOutGame_MenuPage::SetPage(focusedMenu);
}

void UIOutGame_MenuPage_Dungeon::Refresh() {
  // The day ends at local midnight, but the countdown needs a UTC time. Adding the remaining
  // seconds to the current UTC time works in every time zone: with 3600 seconds left, the target
  // is one hour from now.
  const int secondsUntilMidnight = TimeManager::GetTimeUntilNextDay(inLocalTime);
  txt_ResetTimer->CountDownTo(TimeManager::GetCurrentTime(inUtc) + secondsUntilMidnight);
  for (UIOutGame_MenuPage_Dungeon_Item* item : items_) item->Refresh();
}

void UIOutGame_MenuPage_Dungeon::RefreshOrder() {
  // Sorts a copy, so items_ keeps the order of the layout. Locked panels get the largest number
  // and go to the end, and the stable sort keeps equal panels in layout order. For example, a
  // locked panel, one with order 2 and one with order 1 become 1, 2, locked.
  std::vector<UIOutGame_MenuPage_Dungeon_Item*> sortedItems = items_;
  const auto getSortOrder = [](const auto* item) { return item->IsOpen() ? item->OpenOrder : INT_MAX; };
  std::ranges::stable_sort(sortedItems, {}, getSortOrder);
  for (size_t i = 0; i < sortedItems.size(); ++i) sortedItems[i]->Owner().SetSiblingIndex(int(i));
}

// Returns null if no panel has this type, so callers must check the result.
UIOutGame_MenuPage_Dungeon_Item* UIOutGame_MenuPage_Dungeon::GetDungeon_Item(StageType dungeonType) const {
  const auto found = std::ranges::find(items_, dungeonType, &UIOutGame_MenuPage_Dungeon_Item::DungeonType);
  return found == items_.end() ? nullptr : *found;
}
