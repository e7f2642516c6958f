/*
 * Runs the rift popup around one piece of state, SelectedStone. Taps on cells, merges and changes
 * of the stone resource lead to RefreshStoneList, which reads the player's stones again, drops a
 * selection that no longer exists and sets the buttons and rewards to match. The leaderboard loads
 * in a routine of its own, which repeats failed requests. The popup closes itself when the timer
 * ends or the rift state is no longer open. Before a battle, OnClickGoGame checks the rift, the
 * stone and the ticket in this order.
 */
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
#include "playerdata/rules/stage_rewards.h"
#include "playerdata/saving/player_signals.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "ui/frame/dialogs.h"
#include "ui/kit/amounts/battle_entry.h"
#include "ui/screens/dungeons/leaderboards.h"
#include "ui/screens/dungeons/rift_entry.h"
#include "ui/screens/dungeons/tickets.h"
#include "ui/screens/home/main_buttons.h"

POPUP(UIPopup_SpicyRift)
POPUP(UIPopup_SpicyRiftGuide)
COMPONENT(UIRiftStone)

namespace {
constexpr StageType riftDungeon = StageType::Dungeon_Rift;
constexpr int noStone = 0, stonesPerMerge = 2;
RankDataManager& GetRankManager() { return *RankDataManager::Instance(); }
UserRiftData& GetRiftData() { return UserDataManager::UserRiftData; }

BigInteger GetRiftVariable(const char* name) {
  // A variable without a row counts as 0, so the gold formula in ShowStoneRewards still gets a
  // number.
  const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(name);
  return row ? row->GetAmountBigInteger() : 0;
}

// Returns the chance that a rift battle has a final boss, from 0 to 1. Each battle uses a random stage, and some stages
// have no final boss.
float GetShareOfStagesWithLastBoss() {
  constexpr int firstRiftStageLevel = 2;  // the rift doesn't use the first stage of the game
  const int highestStageLevel =
      Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo());
  // Keeps the range at one stage or more, so the division at the end can't divide by zero. A
  // player whose highest stage level is 1 gets the range 2 to 2.
  const int lastStageLevel = std::max(highestStageLevel, firstRiftStageLevel);
  int stagesWithLastBoss = 0;
  for (int stageLevel = firstRiftStageLevel; stageLevel <= lastStageLevel; ++stageLevel) {
    const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(
        Function::GetChapterNo(stageLevel), Function::GetStageNo(stageLevel));
    // A stage without a row still counts in stageCount, so it lowers the share just like a stage
    // without a final boss.
    const bool hasLastBoss = row && row->LB_Min > 0;
    if (hasLastBoss) ++stagesWithLastBoss;
  }
  // Both ends are included: levels 2 to 11 are 10 stages. If 4 of them have a final boss, the
  // result is 0.4.
  const int stageCount = lastStageLevel - firstRiftStageLevel + 1;
  return float(stagesWithLastBoss) / float(stageCount);
}

// Hides the notification about the rift on the main page.
void HideRiftNotification() {
  const UIOutGame_MenuPage_Main* mainPage = UIOutGame_MenuPage_Main::Instance();
  if (!mainPage) return;
  UIOutGame_MainButton* button = mainPage->Button(MainPageButtonKind::Rift);
  // The cast gives null both for a missing button and for a button of another class, so this one
  // test covers both cases.
  if (auto* riftButton = dynamic_cast<UIOutGame_MenuPage_Main_Button_Rift*>(button)) riftButton->HideNotification();
}
}  // namespace

// ---- a cell of stones ----

void UIRiftStone::Show(int stoneLevel, int stoneCount, bool isSelected, std::function<void()> onSelect) {
  onSelect_ = std::move(onSelect);
  txt_Level->SetText(std::to_string(stoneLevel));
  txt_Count->SetText(FormatText("{0}/{1}", stoneCount, stonesPerMerge));
  const bool canMerge = stoneCount >= stonesPerMerge;
  constexpr float hiddenGauge = 0, gaugeForOneOfTwoStones = 0.5f;
  // Below a pair the gauge stands at half. From two stones on it is emptied, and go_Pair is shown
  // instead.
  m_img_Gauge->fillRatio = canMerge ? hiddenGauge : gaugeForOneOfTwoStones;
  go_Pair->SetActive(canMerge);
  m_go_Selected->SetActive(isSelected);
}

void UIRiftStone::SetActiveCombine() {
  for (Particles* particles : Owner().GetAllInTree<Particles>()) particles->Play();
}

// ---- the popup ----

void UIPopup_SpicyRift::Initialize() {
  // The list follows this signal, so code that changes the stones must raise it, as both merge
  // methods do. Otherwise the cells and the buttons keep showing the old stones.
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::RiftStone), [this] { RefreshStoneList(); });
  Listen(PlayerDataChanged(PlayerTopic::Rift), [this] { RefreshMyInfos(); });
  Listen(m_txt_Timer->ended, [this] { ForceClose(); });
  Listen(GetRankManager().riftStateUpdateNotification, [this] {
    if (!GetRankManager().currentState.IsOpen()) ForceClose();
  });
}

void UIPopup_SpicyRift::OnEnter() {
  HideRiftNotification();
  const RiftRankState& riftState = GetRankManager().currentState;
  // If the rift is already over, this leaves before the widgets are filled, rankings are requested
  // or tickets are offered.
  if (!riftState.IsOpen()) return ForceClose();
  Ribbon->SetText(FormatText(Translate("Desc_Rift_Season"), Translate("Title_Dungeon_Rift"), riftState.weekNo));
  // CountDownTo takes a moment rather than a duration, so the remaining time is added to the
  // present UTC time.
  m_txt_Timer->CountDownTo(TimeManager::GetCurrentTime(inUtc) + riftState.GetRemainTime());
  for (UICost* price : Price) price->ShowDungeonTicketsOrAdverts(riftDungeon);
  RefreshMyInfos();
  // Besides clearing the selection, this fills the stone list for the first time, because
  // SelectStone calls RefreshStoneList.
  SelectStone(noStone);
  RefreshRankerInfo();
  OfferTicketsOnceADay(riftDungeon);
}

void UIPopup_SpicyRift::OnExit() { HideRiftNotification(); }

void UIPopup_SpicyRift::RefreshMyInfos() {
  ShowPlayerRiftRank(*m_txt_MyRank, *m_txt_MyStage, *m_txt_MyRecord, *m_TrophyIcon);
}

void UIPopup_SpicyRift::RefreshRankerInfo() {
  m_Ranker->SetActive(false);
  m_RankerLoading->SetActive(true);
  // Stops a load that may still be waiting for a response or a retry. Without this, two loops
  // could send requests and fill the same rows.
  loadRankersRoutine_.Stop();
  loadRankersRoutine_ = Start(LoadRankers());
}

// Each attempt first sends the player's points, then asks for as many entries as there are rows,
// and waits for the response without blocking the popup. The loop has no limit on attempts: it
// ends when a request succeeds or when the routine is stopped.
Routine UIPopup_SpicyRift::LoadRankers() {
  constexpr float retryDelaySeconds = 61;  // real seconds until a failed request is repeated
  for (bool isFirstAttempt = true;; isFirstAttempt = false) {
    GetRankManager().SendPointsAndRefreshRiftRank();
    Future<RankList> response;
    GetRankManager().RequestRiftGetRankListCount(int(m_RankerList.size()), response);
    RankList rankList = co_await response;
    if (rankList.outcome == Outcome::Done) {
      ShowRankers(rankList.entries);
      co_return;
    }
    const bool hasNoResponse = rankList.outcome == Outcome::NoResponse;
    // Only the first failure shows an error. The later attempts fail silently, since a player who
    // stays offline would otherwise get a message about once a minute.
    if (isFirstAttempt) Network::ShowError(hasNoResponse);
    co_await RealSeconds(retryDelaySeconds);
  }
}

void UIPopup_SpicyRift::ShowRankers(const std::vector<UserRankInfo>& entries) {
  const auto topPlayers = GetTopPlayers(entries, m_RankerList.size());
  for (size_t i = 0; i < topPlayers.size(); ++i)
    m_RankerList[i].Show(topPlayers[i] ? topPlayers[i]->rank : int(i) + 1, topPlayers[i]);
  // The rows become visible only after they are filled, so the player sees the loading sign until
  // then and not old entries.
  m_Ranker->SetActive(true);
  m_RankerLoading->SetActive(false);
}

// ---- stones ----

void UIPopup_SpicyRift::SelectStone(int stoneLevel) {
  SelectedStone = stoneLevel;
  RefreshStoneList();
  m_go_ButtonRiftStart_Enable->Get<Button>()->EndTapDelay();
}

void UIPopup_SpicyRift::RefreshStoneList() {
  stoneLevels_ = GetRiftData().RiftStoneDataDictionary.Keys();
  std::ranges::sort(stoneLevels_, std::greater());
  // The selection is checked against the new levels before anything below reads it. If level 3 was
  // selected and is no longer among the keys, it falls back to 0, and the start and merge buttons
  // turn off.
  if (!Contains(stoneLevels_, SelectedStone)) SelectedStone = noStone;
  m_go_NoneStone->SetActive(stoneLevels_.empty());
  // The cell index is also the index in stoneLevels_, and PlayMergeEffects relies on this. The tap
  // handler captures the level instead of the index, so it still means the same stone after the
  // list has been sorted again.
  Stones->Show(int(stoneLevels_.size()), [this](Object& cell, int index) {
    const int level = stoneLevels_[size_t(index)];
    cell.Get<UIRiftStone>()->Show(level, GetRiftData().GetRiftStoneCount(level), level == SelectedStone,
                                  [this, level] { SelectStone(level); });
  });
  MergeButton->SetEnabled(SelectedStone > 0 && GetRiftData().GetRiftStoneCount(SelectedStone) >= stonesPerMerge);
  // Any stone enables this button, even if no level has a pair. OnClick_AutoMerge answers that
  // case with a toast.
  MergeAllButton->SetEnabled(!stoneLevels_.empty());
  RewardPanel->SetActive(!stoneLevels_.empty());  // the rewards depend on the selected stone
  m_go_Stone_Selected->SetActive(SelectedStone > 0);
  m_go_Stone_Unselected->SetActive(SelectedStone == 0);
  m_go_ButtonRiftStart_Enable->SetActive(SelectedStone > 0);
  m_go_ButtonRiftStart_Disbble->SetActive(SelectedStone == 0);
  if (SelectedStone > 0) ShowStoneRewards();
}

void UIPopup_SpicyRift::ShowStoneRewards() {
  const int level = SelectedStone;
  txt_Rewards->SetText(FormatText(Translate("Desc_Rift_Rewards"), level));
  constexpr int treasureCount = 3;  // the gold of a battle is divided into three treasures
  // Level 1 gives the base amount, and each further level adds the increase once. With a base of
  // 1000 and an increase of 200, level 4 gives 1000 + 200 * 3 = 1600.
  const BigInteger gold = GetRiftVariable("Rift_DropGold") + GetRiftVariable("Rift_Increase_Gold") * (level - 1);
  // The two stones must stay first and in this order, because the drop chances below are written
  // to cells 0 and 1. Their count is 1, so the loop never skips them and the cells can't shift.
  const UICurrencyItemData rewards[] = {
      {CurrencyType::RiftStone, 1, std::to_string(level + 1)},  // dropped by the final boss
      {CurrencyType::RiftStone, 1, std::to_string(level)},      // dropped by the middle boss
      {CurrencyType::RiftPoint, Table_Dungeon::Instance()->GetDungeonRiftPoint(level)},
      {CurrencyType::Gold, StageRewards::GetMinTreasureGold(gold) * treasureCount}};
  // Hides the cells left from the stone selected before. The loop then fills them from the front,
  // so a reward with a count of 0 leaves no gap.
  for (UICurrency* cell : m_item_ClearRewards) cell->Owner().SetActive(false);
  size_t cellIndex = 0;
  for (const UICurrencyItemData& reward : rewards) {
    if (reward.Count <= 0) continue;
    m_item_ClearRewards[cellIndex].Owner().SetActive(true);
    m_item_ClearRewards[cellIndex++].SetCurrency(reward);
  }
  // The dungeon type stands in for the chapter and the stone level for the stage, the same pair
  // that OnClickGoGame passes to EnterBattle.
  const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(int(riftDungeon), level);
  if (!row) return;
  // The final boss must first appear and then drop its stone, so the two chances are multiplied:
  // 50 percent with a share of 0.4 gives 20 percent. The chance of the middle boss is taken as it
  // is.
  const float dropChances[] = {row->LastBoss_RSMin * GetShareOfStagesWithLastBoss(), row->MidBoss_RSMin};  // percent
  for (size_t i = 0; i < std::size(dropChances); ++i) {
    Label& chanceText = *m_item_ClearRewards[i].Owner().Find<Label>("txt_Currency");
    chanceText.SetText(std::to_string(Function::RoundToInt(dropChances[i])) + "%");
    chanceText.Owner().SetActive(true);
  }
}

void UIPopup_SpicyRift::OnClick_Merge() {
  if (SelectedStone < 1) return;
  // The new level is selected before the refresh, so the rebuilt list already marks the merged
  // stone. With the old level still selected, the refresh could drop the selection or mark the
  // wrong cell.
  SelectedStone = GetRiftData().CombineRiftStone({SelectedStone}).Level;
  UserResourceManager::RefreshResource(CurrencyType::RiftStone);
  PlayMergeEffects({SelectedStone});
}

void UIPopup_SpicyRift::OnClick_AutoMerge() {
  SelectedStone = noStone;
  const std::vector<int> mergedLevels = GetRiftData().CombineAllRiftStone();
  // This has to come before the effects: the listener brings stoneLevels_ and the cells up to
  // date, and PlayMergeEffects looks for the merged levels in them.
  UserResourceManager::RefreshResource(CurrencyType::RiftStone);
  PlayMergeEffects(mergedLevels);
  if (mergedLevels.empty()) ShowToast(Translate("Desc_Rift_NoPair"));
}

void UIPopup_SpicyRift::PlayMergeEffects(const std::vector<int>& mergedLevels) {
  Stones->ForEachRow([&](Object& cell, int index) {
    if (Contains(mergedLevels, stoneLevels_[size_t(index)])) cell.Get<UIRiftStone>()->SetActiveCombine();
  });
}

// ---- starting a battle ----

void UIPopup_SpicyRift::OnClickGoGame() {
  constexpr int firstLevel = 1;
  // The rift can end while the popup is showing, so its state is checked again at the tap.
  if (!GetRankManager().currentState.IsOpen() || !Table_Dungeon::Instance()->IsOpenDungen(riftDungeon, firstLevel))
    return ShowToast(Translate("Desc_Error"));
  if (SelectedStone < 1)
    return ShowToast(Translate(stoneLevels_.empty() ? "Desc_Rift_NoStone" : "Desc_Rift_SelectStone"));
  // Closes toasts about stones, because they would cover the beginning of the battle.
  for (const char* textKey : {"Desc_Rift_NoPair", "Desc_Rift_SelectStone"})
    UIPopup_GeneralNotify::CloseIfShowing(Translate(textKey));
  // If the entry can't be paid, this call has already offered tickets or shown a toast, so there
  // is nothing left to do here.
  if (HasTicketElseOfferTickets(riftDungeon))
    EnterBattle({{.stageType = riftDungeon, .chapterNo = int(riftDungeon), .stageNo = SelectedStone}});
}

void UIPopup_SpicyRift::OnClickInfo() { UIPopup_SpicyRiftGuide::Open(); }

void UIPopup_SpicyRift::OnClickAllRank() { UIPopup_RiftWorldRank::Open(); }
