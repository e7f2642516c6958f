#include "ui/screens/dungeons/dungeon.h"

#include <algorithm>

#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/dungeon_gains.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "ui/kit/amounts/entry.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/tickets.h"
#include "ui/screens/rewards/reward_received.h"

POPUP(UIPopup_Dungeon)

namespace {
CurrencyType TodaysStone() { return UserDataManager::UserResourceData.CurrentStoneType; }

void SweepDungeon(const Entry& entry) {
  if (!DungeonRewards::Sweep(entry, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); })) return;
  const StageType dungeon = entry.battle.stageType;
  if (entry.price == CurrencyType::Ad) Analytics::LogDesignEvent("Ads:RV:" + Name(dungeon) + "Sweep");
  UIPopup_RewardReceived* notice = UIPopup_RewardReceived::Instance();
  if (!notice) return;
  if (dungeon != StageType::Dungeon_Gold) notice->SetActiveDoubleReward(true);
  notice->SetScene("layouts/cells/sweep-scene");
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
  OfferTickets(dungeonType);
}

void UIPopup_Dungeon::SetLevel(int lv) {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  lv = std::max(lv, 1);
  if (table.GetTableDungeonData(DungeonType, lv)) Level = lv;
  txt_Level->SetText(FormatText(Translate("Desc_DungeonLevel"), Level));
  go_Prev->SetActive(table.GetTableDungeonData(DungeonType, Level - 1));
  go_Next->SetActive(table.GetTableDungeonData(DungeonType, Level + 1));
  const bool isOpen = table.IsOpenDungen(DungeonType, Level);
  go_EnableLevel->SetActive(isOpen);
  go_DisableLevel->SetActive(!isOpen);
  if (!isOpen) txt_LevelCondition->SetText(DungeonLockText(DungeonType, Level));
  go_EnableEnter->SetActive(isOpen);
  go_DisableEnter->SetActive(!isOpen);
  go_EnableSweep->SetActive(isOpen && Level < UserDataManager::GetDungeonLv(DungeonType));
  SetReward();
}

void UIPopup_Dungeon::SetReward() {
  const DungeonRewards::Amounts gains = DungeonRewards::Of(DungeonType, Level, TodaysStone());
  for (size_t i = 0; i < currencyItems.size(); ++i) currencyItems[i].Owner().SetActive(i < gains.size());
  size_t shown = 0;
  for (const auto& [type, amount] : gains)
    if (shown < currencyItems.size()) currencyItems[shown++].SetCurrency(type, amount);
  Rock->SetFigure(RockFigure(TodaysStone()));
}

// Back from a locked level there is a way in again.
void UIPopup_Dungeon::OnClick_PrevLevel() {
  SetLevel(Level - 1);
  go_EnableEnter->Get<Button>()->SkipTapDelay();
}

void UIPopup_Dungeon::OnClick_Enter() {
  if (!Table_Dungeon::Instance()->IsOpenDungen(DungeonType, Level) || !HasTicket(DungeonType)) return;
  const CurrencyType stone = DungeonType == StageType::Dungeon_Stone ? TodaysStone() : CurrencyType::None;
  EnterBattle({{DungeonType, int(DungeonType), Level, stone}});
}

void UIPopup_Dungeon::OnClick_Sweep() {
  const Entry entry{{DungeonType, int(DungeonType), Level}, true};
  if (entry.IsOpen() && HasTicket(DungeonType)) PrepareEntry(entry, [entry] { SweepDungeon(entry); });
}
