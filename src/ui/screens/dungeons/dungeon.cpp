/*
 * Lets the player browse the levels of one dungeon and then fight or sweep the chosen one. OnEnter
 * stores the dungeon before it calls SetLevel, which updates the arrows, locks, buttons and
 * rewards from `DungeonType` and `Level`. The enter and sweep buttons build their battle from the
 * same two fields. The rewards also depend on the current stone, so they are shown again when the
 * hero stone timer ends.
 */
#include "ui/screens/dungeons/dungeon.h"

#include <algorithm>

#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "ui/kit/amounts/battle_entry.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/tickets.h"
#include "ui/screens/rewards/reward_received.h"

POPUP(UIPopup_Dungeon)

namespace {
CurrencyType GetCurrentStone() { return UserDataManager::UserResourceData.CurrentStoneType; }

void SweepDungeon(const BattleEntry& sweepEntry) {
  const auto playRewardSound = [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); };
  const bool wasSwept = DungeonRewards::Sweep(sweepEntry, playRewardSound);
  if (!wasSwept) return;
  const StageType dungeon = sweepEntry.setup.stageType;
  // The advert is counted only here, after the sweep has succeeded.
  if (sweepEntry.currency == CurrencyType::Ad) Analytics::LogDesignEvent("Ads:RV:" + Name(dungeon) + "Sweep");
  UIPopup_RewardReceived* rewardPopup = UIPopup_RewardReceived::Instance();
  // The rewards have been handled by now, so without an open popup only its decoration is skipped.
  if (!rewardPopup) return;
  if (dungeon != StageType::Dungeon_Gold) rewardPopup->SetActiveDoubleReward(true);
  rewardPopup->ReplaceGiftPictureWithLayout("layouts/cells/sweep-scene");
}
}  // namespace

void UIPopup_Dungeon::Initialize() {
  Listen(UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd, [this] {
    SetReward();
    if (DungeonType != StageType::Dungeon_Stone) return;
    // In the stone dungeon, the rewards may have just changed under the player's finger. Both
    // buttons wait again, so that a tap meant for the old stone doesn't count.
    for (const Object* button : {&*go_EnableEnter, &*go_EnableSweep}) button->Get<Button>()->RestartTapDelay();
  });
}

void UIPopup_Dungeon::OnEnter(StageType dungeonType, int level) {
  DungeonType = dungeonType;
  // SetLevel keeps the old `Level` if the requested one doesn't exist. The reset makes sure that
  // this is level 1 and not a level from another dungeon.
  Level = 1;
  Ribbon->SetText(Translate("Title_" + Name(dungeonType)));
  txt_Desc->SetText(Translate("Desc_" + Name(dungeonType)));
  for (Object* scene : Scenes->Children()) scene->SetActive(scene->Name() == Name(dungeonType));
  for (UICost* price : Price) price->ShowDungeonTicketsOrAdverts(dungeonType);
  SetLevel(std::min(level, Table_Dungeon::Instance()->GetDungeonMaxLevel(dungeonType)));
  OfferTicketsOnceADay(dungeonType);
}

void UIPopup_Dungeon::SetLevel(int requestedLevel) {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  requestedLevel = std::max(requestedLevel, 1);
  const bool levelExists = table.GetTableDungeonData(DungeonType, requestedLevel);
  // A request for 0 or less becomes level 1. If the table ends at level 30, a request for 31
  // leaves `Level` as it was. The arrows below are hidden by the same test: no table row, no
  // arrow.
  if (levelExists) Level = requestedLevel;
  txt_Level->SetText(FormatText(Translate("Desc_DungeonLevel"), Level));
  go_Prev->SetActive(table.GetTableDungeonData(DungeonType, Level - 1));
  go_Next->SetActive(table.GetTableDungeonData(DungeonType, Level + 1));
  const bool isOpen = table.IsOpenDungen(DungeonType, Level);
  go_EnableLevel->SetActive(isOpen);
  go_DisableLevel->SetActive(!isOpen);
  if (!isOpen) txt_LevelCondition->SetText(GetDungeonLockText(DungeonType, Level));
  go_EnableEnter->SetActive(isOpen);
  go_DisableEnter->SetActive(!isOpen);
  // If GetDungeonLv returns 5, levels 1 to 4 can be swept, while level 5 must still be fought.
  const bool isCleared = Level < UserDataManager::GetDungeonLv(DungeonType);
  go_EnableSweep->SetActive(isOpen && isCleared);
  SetReward();
}

void UIPopup_Dungeon::SetReward() {
  const DungeonRewards::Amounts rewards = DungeonRewards::GetRewards(DungeonType, Level, GetCurrentStone());
  // With 2 rewards and 4 cells, the last two cells are hidden. If there are more rewards than
  // cells, the loop below leaves out the surplus.
  for (size_t i = 0; i < currencyItems.size(); ++i) currencyItems[i].Owner().SetActive(i < rewards.size());
  size_t cellIndex = 0;
  for (const auto& [type, amount] : rewards)
    if (cellIndex < currencyItems.size()) currencyItems[cellIndex++].SetCurrency(type, amount);
  Rock->SetArt(GetRockFigure(GetCurrentStone()));
}

// Shows the previous level. The enter button then reacts to taps at once, without its usual delay.
void UIPopup_Dungeon::OnClick_PrevLevel() {
  SetLevel(Level - 1);
  go_EnableEnter->Get<Button>()->EndTapDelay();
}

void UIPopup_Dungeon::OnClick_Enter() {
  // The lock is tested first, so a locked level doesn't lead to an offer of tickets.
  if (!Table_Dungeon::Instance()->IsOpenDungen(DungeonType, Level) || !HasTicketElseOfferTickets(DungeonType)) return;
  // Other dungeons have no stone, so they pass None instead of the stone that happens to be
  // current.
  const CurrencyType stone = DungeonType == StageType::Dungeon_Stone ? GetCurrentStone() : CurrencyType::None;
  EnterBattle({{.stageType = DungeonType, .chapterNo = int(DungeonType), .stageNo = Level, .stone = stone}});
}

void UIPopup_Dungeon::OnClick_Sweep() {
  const BattleEntry sweepEntry{.setup = {.stageType = DungeonType, .chapterNo = int(DungeonType), .stageNo = Level},
                               .isSweep = true};
  // The sweep itself runs only in the callback. It captures the entry by value, so it sweeps the
  // level chosen at the tap, even if the player has moved to another level since then.
  if (sweepEntry.IsOpen() && HasTicketElseOfferTickets(DungeonType))
    RequireAffordableEntry(sweepEntry, [sweepEntry] { SweepDungeon(sweepEntry); });
}
