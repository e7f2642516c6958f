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

void SweepDungeon(const BattleEntry& entry) {
  if (!DungeonRewards::Sweep(entry, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); })) return;
  const StageType dungeon = entry.setup.stageType;
  if (entry.currency == CurrencyType::Ad) Analytics::LogDesignEvent("Ads:RV:" + Name(dungeon) + "Sweep");
  UIPopup_RewardReceived* rewardPopup = UIPopup_RewardReceived::Instance();
  if (!rewardPopup) return;
  if (dungeon != StageType::Dungeon_Gold) rewardPopup->SetActiveDoubleReward(true);
  rewardPopup->SetScene("layouts/cells/sweep-scene");
}
}  // namespace

void UIPopup_Dungeon::Initialize() {
  Listen(UserScheduleManager::Get(SchedulerType::HeroStone).TimerEnd, [this] { SetReward(); });
}

void UIPopup_Dungeon::OnEnter(StageType dungeonType, int level) {
  DungeonType = dungeonType;
  Level = 1;
  Ribbon->SetText(Translate("Title_" + Name(dungeonType)));
  txt_Desc->SetText(Translate("Desc_" + Name(dungeonType)));
  for (size_t i = 0; i < go_Scenes.size(); ++i)
    go_Scenes[i].SetActive(int(i) == int(dungeonType) - int(StageType::Dungeon_Stone));
  for (UICost* price : Price) price->ShowEntries(dungeonType);
  SetLevel(std::min(level, Table_Dungeon::Instance()->GetDungeonMaxLevel(dungeonType)));
  OfferTicketsOnceADay(dungeonType);
}

void UIPopup_Dungeon::SetLevel(int level) {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  level = std::max(level, 1);
  if (table.GetTableDungeonData(DungeonType, level)) Level = level;
  txt_Level->SetText(FormatText(Translate("Desc_DungeonLevel"), Level));
  go_Prev->SetActive(table.GetTableDungeonData(DungeonType, Level - 1));
  go_Next->SetActive(table.GetTableDungeonData(DungeonType, Level + 1));
  const bool isOpen = table.IsOpenDungen(DungeonType, Level);
  go_EnableLevel->SetActive(isOpen);
  go_DisableLevel->SetActive(!isOpen);
  if (!isOpen) txt_LevelCondition->SetText(GetDungeonLockText(DungeonType, Level));
  go_EnableEnter->SetActive(isOpen);
  go_DisableEnter->SetActive(!isOpen);
  go_EnableSweep->SetActive(isOpen && Level < UserDataManager::GetDungeonLv(DungeonType));
  SetReward();
}

void UIPopup_Dungeon::SetReward() {
  const DungeonRewards::Amounts rewards = DungeonRewards::GetRewards(DungeonType, Level, GetCurrentStone());
  for (size_t i = 0; i < currencyItems.size(); ++i) currencyItems[i].Owner().SetActive(i < rewards.size());
  size_t itemIndex = 0;
  for (const auto& [type, amount] : rewards)
    if (itemIndex < currencyItems.size()) currencyItems[itemIndex++].SetCurrency(type, amount);
  Rock->SetFigure(GetRockFigure(GetCurrentStone()));
}

// The enter button appears again after a locked level. The player has seen it before, so it needs no tap delay.
void UIPopup_Dungeon::OnClick_PrevLevel() {
  SetLevel(Level - 1);
  go_EnableEnter->Get<Button>()->SkipTapDelay();
}

void UIPopup_Dungeon::OnClick_Enter() {
  if (!Table_Dungeon::Instance()->IsOpenDungen(DungeonType, Level) || !RequireTicket(DungeonType)) return;
  const CurrencyType stone = DungeonType == StageType::Dungeon_Stone ? GetCurrentStone() : CurrencyType::None;
  EnterBattle({{DungeonType, int(DungeonType), Level, stone}});
}

void UIPopup_Dungeon::OnClick_Sweep() {
  const BattleEntry entry{{DungeonType, int(DungeonType), Level}, true};
  if (entry.IsOpen() && RequireTicket(DungeonType)) PrepareEntry(entry, [entry] { SweepDungeon(entry); });
}
