#include "ui/screens/dungeons/spicy_rift.h"

#include <algorithm>

#include "engine/view/particles.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "net/network.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/stage_gains.h"
#include "playerdata/saving/player_changes.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "ui/frame/dialogs.h"
#include "ui/kit/amounts/entry.h"
#include "ui/screens/dungeons/rift_entry.h"
#include "ui/screens/dungeons/tickets.h"
#include "ui/screens/home/main_buttons.h"

POPUP(UIPopup_SpicyRift)
POPUP(UIPopup_SpicyRiftGuide)
COMPONENT(UIRiftStone)

namespace {
constexpr StageType dungeon = StageType::Dungeon_Rift;
RankDataManager& Ranks() { return *RankDataManager::Instance(); }
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

BigInteger Variable(const char* name) {
  const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(name);
  return row ? row->GetAmountBigInteger() : 0;
}

// The rift borrows one of the stages that the player has reached, and each chapter's first has no last boss.
float LastBossRatio() {
  const int highest =
      std::max(Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo()), 2);
  int count = 0;
  for (int level = 2; level <= highest; ++level) {
    const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(
        Function::GetChapterNo(level), Function::GetStageNo(level));
    count += row && row->LB_Min > 0;
  }
  return float(count) / float(highest - 1);
}

// Whoever is here has heard the news.
void HideAlarm() {
  const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance();
  if (auto* button =
          page ? dynamic_cast<UIOutGame_MenuPage_Main_Button_Rift*>(page->Button(MainButtonKind::Rift)) : nullptr)
    button->HideNotification();
}
}  // namespace

// ---- a stone ----

void UIRiftStone::Show(int level, int count, bool isSelected, std::function<void()> select) {
  select_ = std::move(select);
  txt_Level->SetText(std::to_string(level));
  txt_Count->SetText(FormatText("{0}/2", count));
  m_img_Gauge->amount = count < 2 ? 0.5f : 0;
  go_Pair->SetActive(count >= 2);
  m_go_Selected->SetActive(isSelected);
}

void UIRiftStone::SetActiveCombine() {
  for (Particles* sparks : Owner().All<Particles>()) sparks->Play();
}

// ---- the lobby ----

void UIPopup_SpicyRift::Initialize() {
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::RiftStone), [this] { RefreshStoneList(); });
  Listen(Changed(PlayerTopic::Rift), [this] { RefreshMyInfos(); });
  Listen(m_txt_Timer->over, [this] { Dismiss(); });
  Listen(Ranks().riftStateUpdateNotification, [this] {
    if (!Ranks().currentState.IsOpen()) Dismiss();
  });
}

void UIPopup_SpicyRift::OnEnter() {
  HideAlarm();
  const RiftRankState& week = Ranks().currentState;
  if (!week.IsOpen()) return Dismiss();
  Ribbon->SetText(FormatText(Translate("Desc_Rift_Season"), Translate("Title_Dungeon_Rift"), week.weekNo));
  m_txt_Timer->Until(TimeManager::GetCurrentTime(true) + week.GetRemainTime());
  for (UICost* price : Price) price->ShowEntries(dungeon);
  RefreshMyInfos();
  SelectStone(0);
  RefreshRankerInfo();
  OfferTickets(dungeon);
}

void UIPopup_SpicyRift::OnExit() { HideAlarm(); }

void UIPopup_SpicyRift::RefreshMyInfos() {
  ShowOwnRiftRank(*m_txt_MyRank, *m_txt_MyStage, *m_txt_MyRecord, *m_TrophyIcon);
}

void UIPopup_SpicyRift::RefreshRankerInfo() {
  m_Ranker->SetActive(false);
  m_RankerLoading->SetActive(true);
  asking_.Stop();
  asking_ = Start(RequestRankers());
}

Routine UIPopup_SpicyRift::RequestRankers() {
  constexpr float pause = 61;  // seconds, after which a board that didn't answer is asked again
  for (bool isFirst = true;; isFirst = false) {
    Ranks().RefreshRiftRank();
    Future<RankList> answer;
    Ranks().RequestRiftGetRankListCount(int(m_RankerList.size()), answer);
    RankList list = co_await answer;
    if (list.how == Outcome::Done) {
      ShowRankers(list.entries);
      co_return;
    }
    if (isFirst) Network::ShowError(list.how == Outcome::NoResponse);
    co_await RealSeconds(pause);
  }
}

void UIPopup_SpicyRift::ShowRankers(const std::vector<UserRankInfo>& best) {
  const auto holders = ByRank(best, m_RankerList.size());
  for (size_t i = 0; i < holders.size(); ++i)
    m_RankerList[i].Show(holders[i] ? holders[i]->rank : int(i) + 1, holders[i]);
  m_Ranker->SetActive(true);
  m_RankerLoading->SetActive(false);
}

// ---- stones ----

void UIPopup_SpicyRift::SelectStone(int level) {
  SelectedStone = level;
  RefreshStoneList();
  m_go_ButtonRiftStart_Enable->Get<Button>()->SkipTapDelay();
}

void UIPopup_SpicyRift::RefreshStoneList() {
  levels_ = Rift().RiftStoneDataDictionary.Keys();
  std::ranges::sort(levels_, std::greater());
  if (!Contains(levels_, SelectedStone)) SelectedStone = 0;
  m_go_NoneStone->SetActive(levels_.empty());
  Stones->Show(int(levels_.size()), [this](Object& cell, int index) {
    const int level = levels_[size_t(index)];
    cell.Get<UIRiftStone>()->Show(level, Rift().GetRiftStoneCount(level), level == SelectedStone,
                                  [this, level] { SelectStone(level); });
  });
  MergeButton->SetEnabled(SelectedStone > 0 && Rift().GetRiftStoneCount(SelectedStone) >= 2);
  MergeAllButton->SetEnabled(!levels_.empty());
  Gains->SetActive(!levels_.empty());  // without a stone there is none to pick
  m_go_Stone_Selected->SetActive(SelectedStone > 0);
  m_go_Stone_Unselected->SetActive(SelectedStone == 0);
  m_go_ButtonRiftStart_Enable->SetActive(SelectedStone > 0);
  m_go_ButtonRiftStart_Disbble->SetActive(SelectedStone == 0);
  if (SelectedStone > 0) ShowRewards();
}

void UIPopup_SpicyRift::ShowRewards() {
  const int level = SelectedStone;
  txt_Rewards->SetText(FormatText(Translate("Desc_Rift_Rewards"), level));
  // Gold comes in three treasures, as in a stage.
  const BigInteger gold = Variable("Rift_DropGold") + Variable("Rift_Increase_Gold") * (level - 1);
  const UICurrencyItemData rewards[] = {
      {CurrencyType::RiftStone, 1, std::to_string(level + 1)},  // of the last boss
      {CurrencyType::RiftStone, 1, std::to_string(level)},      // and of the one before
      {CurrencyType::RiftPoint, Table_Dungeon::Instance()->GetDungeonRiftPoint(level)},
      {CurrencyType::Gold, StageRewards::TreasureGold(gold) * 3}};
  for (UICurrency* cell : m_item_ClearRewards) cell->Owner().SetActive(false);
  size_t shown = 0;
  for (const UICurrencyItemData& reward : rewards) {
    if (reward.Count <= 0) continue;
    m_item_ClearRewards[shown].Owner().SetActive(true);
    m_item_ClearRewards[shown++].SetCurrency(reward);
  }
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(int(dungeon), level);
  if (!row) return;
  for (const auto& [cell, odds] : {std::pair(0, row->LastBoss_RSMin * LastBossRatio()), {1, row->MidBoss_RSMin}}) {
    Label& text = *m_item_ClearRewards[size_t(cell)].Owner().Find<Label>("txt_Currency");
    text.SetText(std::to_string(Function::RoundToInt(odds)) + "%");
    text.Owner().SetActive(true);
  }
}

void UIPopup_SpicyRift::OnClick_Merge() {
  if (SelectedStone < 1) return;
  SelectedStone = Rift().CombineRiftStone({SelectedStone}).Level;
  UserResourceManager::RefreshResource(CurrencyType::RiftStone);
  Sparkle({SelectedStone});
}

void UIPopup_SpicyRift::OnClick_AutoMerge() {
  SelectedStone = 0;
  const std::vector<int> merged = Rift().CombineAllRiftStone();
  UserResourceManager::RefreshResource(CurrencyType::RiftStone);
  Sparkle(merged);
  if (merged.empty()) ShowToast(Translate("Desc_Rift_NoPair"));
}

void UIPopup_SpicyRift::Sparkle(const std::vector<int>& levels) {
  Stones->EachRow([&](Object& cell, int index) {
    if (Contains(levels, levels_[size_t(index)])) cell.Get<UIRiftStone>()->SetActiveCombine();
  });
}

// ---- the way in ----

void UIPopup_SpicyRift::OnClickGoGame() {
  if (!Ranks().currentState.IsOpen() || !Table_Dungeon::Instance()->IsOpenDungen(dungeon, 1))
    return ShowToast(Translate("Desc_Error"));
  if (SelectedStone < 1) return ShowToast(Translate(levels_.empty() ? "Desc_Rift_NoStone" : "Desc_Rift_SelectStone"));
  // Toasts about stones would still cover the beginning of the battle.
  for (const char* toast : {"Desc_Rift_NoPair", "Desc_Rift_SelectStone"})
    UIPopup_GeneralNotify::CloseIfShowing(Translate(toast));
  if (HasTicket(dungeon)) EnterBattle({{dungeon, int(dungeon), SelectedStone}});
}
