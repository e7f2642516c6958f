/*
 * Lets the player scroll through the stages of a chapter, and start, sweep or collect chests for
 * the stage in the center. The list controls what is shown: a drag hides the details through
 * OnStartSnap(), and a stop brings them back through OnEndSnap(). In between, CurrentSelectStage()
 * returns 0, so code that needs a stage must expect this value. RefreshStageInfo() redraws the
 * centered stage with its rewards and chest markers, after a stop and after quest signals; energy
 * has its own signals.
 */
#include "ui/screens/stages/stage_select.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "ui/kit/amounts/battle_entry.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/cards/chapter_skin.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/stages/stage_card.h"

POPUP(UIPopup_StageSelect)
COMPONENT(UIPopup_StageList_DropItemInfo)

using Player = UserDataManager;

namespace {
// The order matters: the index selects the reward item, index + 1 selects the part of a marker,
// and a later chest counts as better.
constexpr std::array chestKinds{UserEventType::RemainHP50, UserEventType::RemainHP100};

bool CanClaimChest(int chapter, int stage, UserEventType chestKind) {
  // A chest is an achievement of the type Stage. Its level is computed from the chapter and the
  // stage together.
  return Claims::CanClaimAchievement(QuestType::Stage, Function::GetStageLevel(chapter, stage), chestKind);
}
}  // namespace

void UIPopup_StageList_DropItemInfo::SetCurrency(CurrencyType type, const BigInteger& value,
                                                 const std::string& countText) {
  // The base class goes first, so that a given text replaces what it wrote into the label. An
  // empty text leaves the label to the base class.
  UICurrency::SetCurrency(type, value, countText);
  if (!countText.empty()) txt_Currency->SetText(countText);
}

void UIPopup_StageSelect::Initialize() {
  // The other methods take the chapter from this field, so it must be set before they run.
  CurrentSelectChapter = Player::SelectedChapterNo();
  ApplyChapterSkins(Owner(), CurrentSelectChapter);
  constexpr float fullWallHealthPercent = 100;
  rewardGauge->Initialize(emptyGauge, fullWallHealthPercent);
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::Energy), [this] { RefreshEnergy(); });
  Listen(UserScheduleManager::Get(SchedulerType::EnergyRefill).TimerActivator, [this](bool) { RefreshEnergy(); });
  Listen(QuestManager::OnQuestRefresh(QuestType::Stage), [this] { RefreshStageInfo(); });
  Listen(infiniteScroll->dragBegan, [this] { OnStartSnap(); });
  // The index isn't needed, because OnEndSnap() asks the list for the centered entry.
  Listen(infiniteScroll->stoppedAtEntry, [this](int) {
    OnEndSnap();
    for (const Object* button : {&*go_Start, &*go_Sweep}) button->Get<Button>()->EndTapDelay();
  });
}

void UIPopup_StageSelect::OnEnter() {
  item_Heroes->Show(Player::UserHeroData.GetDeck());
  infiniteScroll->Show(Function::GetStageCount(), [this](Object& card, int index) {
    UIPopup_StageList_ListItem& item = *card.Get<UIPopup_StageList_ListItem>();
    // List indexes start at 0 and stages at 1.
    item.Show(CurrentSelectChapter, index + 1);
    item.onTap = [this](int stage) {
      // A tap on the centered card does nothing. While the list moves, the current stage is 0, so
      // a tap on any card moves to it.
      if (stage != CurrentSelectStage()) MoveToStage(stage);
    };
  });
  // Comes after the list has received its entries, because it scrolls to one of them.
  MoveToStage(Player::SelectedStageNo());
  RefreshEnergy();
  GameCallbacks::Get().CheckTutorial_StageSweep();
}

void UIPopup_StageSelect::MoveToStage(int stageNo) {
  constexpr float centerAlignment = 0.5f;
  infiniteScroll->ScrollTo(stageNo - 1, centerAlignment);
  // Called directly, so the details appear without waiting for the list to report a stop. This
  // also ends the moving state if a card was tapped during a scroll.
  OnEndSnap();
}

int UIPopup_StageSelect::CurrentSelectStage() const {
  return isListMoving_ ? 0 : infiniteScroll->GetCenteredIndex() + 1;
}

// ---- the list of stages ----

void UIPopup_StageSelect::OnLateUpdate(float) {
  constexpr float maxScale = 1.3f;  // with a larger scale, the cards beside the center would leave the screen
  const float availableHeight = Box::Find(*infiniteScroll->Owner().Parent())->Area().Size().y;
  // Enlarges the list to the height of its parent, but never shrinks it. If the list is 1000 high,
  // a parent of 1200 gives 1.2, one of 1500 is limited to 1.3, and one of 800 gives 1.
  infiniteScroll->Owner().SetScale(
      std::clamp(availableHeight / infiniteScroll->GetBox().Area().Size().y, 1.f, maxScale));
  const float listCenter = infiniteScroll->GetBox().CanvasArea().Center().x;
  infiniteScroll->ForEachRow([&](Object& card, int) {
    const Rect cardArea = Box::Find(card)->CanvasArea();
    const float distanceFromCenter = std::abs(cardArea.Center().x - listCenter);
    // Converts the distance to card widths: a card 300 wide whose center is 150 away passes 0.5.
    // Both values come from canvas areas, so the scale of the list cancels out.
    card.Get<UIPopup_StageList_ListItem>()->ScaleByDistanceFromCenter(distanceFromCenter / cardArea.Size().x);
  });
}

void UIPopup_StageSelect::OnStartSnap() {
  isListMoving_ = true;
  for (Object* widget : {&*go_StageInfo, &*go_Start, &*go_Sweep, &*go_Locked, &txt_Locked->Owner()})
    widget->SetActive(false);
  // Element 0 is the whole marker, so the pictures of the single chests can keep their state.
  go_StageReward_Prev[0].SetActive(false);
  go_StageReward_Next[0].SetActive(false);
}

void UIPopup_StageSelect::OnEndSnap() {
  // Must be reset before RefreshStageInfo(), which would otherwise get stage 0 and return without
  // drawing.
  isListMoving_ = false;
  go_StageInfo->SetActive(true);
  RefreshStageInfo();
}

// ---- the stage in the center ----

void UIPopup_StageSelect::RefreshStageInfo() {
  const int stage = CurrentSelectStage();
  // A quest signal can arrive while the list moves. Nothing is drawn then, because OnEndSnap()
  // refreshes the details later.
  if (stage < 1) return;
  const bool isOpen = Player::IsOpenStage(CurrentSelectChapter, stage);
  go_Start->SetActive(isOpen);
  go_Locked->SetActive(!isOpen);
  txt_Locked->Owner().SetActive(!isOpen);
  // Names the stage before this one: for stage 5 of chapter 2, the text receives 2 and 4.
  if (!isOpen) txt_Locked->SetText(FormatText(Translate("Desc_Dungeon_Lock"), CurrentSelectChapter, stage - 1));
  go_Clear->SetActive(Player::IsClearStage(CurrentSelectChapter, stage));
  txt_StageNo->SetText(FormatText("{0} - {1}", CurrentSelectChapter, stage));
  const InGameStageInfoData* stageRow =
      Table_InGameStage::Instance()->GetInGameStageInfoData(CurrentSelectChapter, stage);
  txt_StageTitle->SetText(stageRow ? stageRow->Name() : "");
  SetStageReward();
  ShowMarkersForClaimableChests();
}

void UIPopup_StageSelect::SetStageReward() {
  const int stage = CurrentSelectStage();
  const bool isOpen = Player::IsOpenStage(CurrentSelectChapter, stage);
  go_RewardInfo->SetActive(isOpen);
  go_ItemInfo->SetActive(isOpen);
  // A locked stage counts as 0 percent, so the sweep button is already hidden when the function
  // returns early below.
  const int wallHealthPercent = isOpen ? StageRewards::GetBestWallHealthPercent(CurrentSelectChapter, stage) : 0;
  go_Sweep->SetActive(wallHealthPercent >= 100);
  if (!isOpen) return;
  rewardGauge->SetTarget(float(wallHealthPercent), withoutAnimation);

  const int stageLevel = Function::GetStageLevel(CurrentSelectChapter, stage);
  // There must be at least as many reward items as chest kinds.
  for (size_t i = 0; i < chestKinds.size(); ++i) {
    const UserEventType chestKind = chestKinds[i];
    // Takes the rewards of step 1. Without a row, the item gets empty rewards. The last flag below
    // becomes true when the player's step has passed 1.
    const auto* achievementRow =
        Table_Achievement::Instance()->GetTableAchievementData(QuestType::Stage, stageLevel, chestKind, 1);
    rewardItems[i].Show({achievementRow ? achievementRow->RewardDictionary : Rewards(),
                         Translate("Title_Achievement_" + Name(chestKind)),
                         Claims::CanClaimAchievement(QuestType::Stage, stageLevel, chestKind),
                         Player::UserAchievementData.GetAchievementStep(QuestType::Stage, stageLevel, chestKind) > 1},
                        [this] { ClaimAllChests(); });
  }

  // Kept in a member, because the callback that fills the cells reads it and can run after this
  // function has returned.
  shownRewards_ = StageRewards::GetPreview(CurrentSelectChapter, stage);
  // If there are more than seven rewards, the cells become narrower.
  const size_t cellCount = std::max<size_t>(shownRewards_.size(), 7);
  const float gap = dropItemIngdInfiniteScroll->spacing.x;
  // There is one gap fewer than cells, so one gap is added before dividing. With a width of 690
  // and a gap of 10, seven cells are 700 / 7 - 10 = 90 wide, and ten cells 60.
  const float cellWidth = (dropItemIngdInfiniteScroll->GetBox().Area().Size().x + gap) / float(cellCount) - gap;
  dropItemIngdInfiniteScroll->Show(
      int(shownRewards_.size()),
      [this](Object& cell, int index) {
        const StageRewards::PreviewItem& reward = shownRewards_[size_t(index)];
        cell.Get<UICurrency>()->SetCurrency({reward.type, reward.amount, reward.text});
      },
      [=](int) { return cellWidth; });
  // The stage identifies the content, so a redraw of the same stage can keep the scroll position.
  dropItemIngdInfiniteScroll->ScrollToStartIfContentChanged(stage);
}

// Claims all claimable chests of the chapter.
void UIPopup_StageSelect::ClaimAllChests() const {
  // Must exist until the loop has ended, so that it covers the rewards of all claims. That is why
  // it is a named variable, although nothing below uses it.
  const RewardPopupCombiner rewardPopupCombiner([] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  for (int stage = 1; stage <= Function::GetStageCount(); ++stage)
    for (const UserEventType chestKind : chestKinds)
      Claims::ClaimAchievement(QuestType::Stage, Function::GetStageLevel(CurrentSelectChapter, stage), chestKind);
}

// On the left, shows the best chest that the player can claim in the stages before the selected stage. On the right,
// shows the best chest from the stages after the selected stage.
void UIPopup_StageSelect::ShowMarkersForClaimableChests() {
  const int currentStage = CurrentSelectStage();
  constexpr size_t noChest = 0;  // 1 is the first of the chestKinds, and so on
  size_t bestChestOnLeft = noChest, bestChestOnRight = noChest;
  for (int stage = 1; stage <= Function::GetStageCount(); ++stage)
    for (size_t i = 0; i < chestKinds.size(); ++i)
      if (stage != currentStage && CanClaimChest(CurrentSelectChapter, stage, chestKinds[i])) {
        // If the player is at stage 6 and can claim the first kind in stage 2 and the second kind
        // in stage 4, the left side ends with 2. Chests of the current stage are skipped, as they
        // have their own reward items.
        size_t& bestChest = stage < currentStage ? bestChestOnLeft : bestChestOnRight;
        bestChest = std::max(bestChest, i + 1);
      }
  const auto showMarker = [](const auto& markerParts, size_t shownChest) {
    constexpr size_t wholeMarkerIndex = 0;
    markerParts[wholeMarkerIndex].SetActive(shownChest != noChest);
    // The parts after element 0 follow the order of chestKinds, so a marker needs one part more
    // than there are kinds. At most one chest is visible.
    for (size_t chest = 1; chest <= chestKinds.size(); ++chest) markerParts[chest].SetActive(chest == shownChest);
  };
  showMarker(go_StageReward_Prev, bestChestOnLeft);
  showMarker(go_StageReward_Next, bestChestOnRight);
}

static constexpr int toTheLeft = -1, toTheRight = 1;
void UIPopup_StageSelect::OnClick_Prev() { MoveToNearestStageWithChest(toTheLeft); }
void UIPopup_StageSelect::OnClick_Next() { MoveToNearestStageWithChest(toTheRight); }

void UIPopup_StageSelect::MoveToNearestStageWithChest(int direction) {
  // Starts beside the current stage and stops at the first claimable chest, which needn't be the
  // one on the marker. From stage 5, with chests in stages 2 and 4, a move to the left ends at 4.
  // Without a chest in this direction, the list stays where it is.
  for (int stage = CurrentSelectStage() + direction; stage >= 1 && stage <= Function::GetStageCount();
       stage += direction)
    for (const UserEventType chestKind : chestKinds)
      if (CanClaimChest(CurrentSelectChapter, stage, chestKind)) return MoveToStage(stage);
}

void UIPopup_StageSelect::OnClick_Rule() {
  UIPopup_CurrencyBubbleDesc::Open(&*go_Rule, go_Rule->WorldPosition(), std::string(), Translate("Desc_RemainHP"));
}

// ---- energy ----

void UIPopup_StageSelect::RefreshEnergy() {
  const UserResourceData& resources = Player::UserResourceData;
  const BigInteger energy = resources.GetCurrency(CurrencyType::Energy),
                   maxEnergy = resources.GetCurrency(CurrencyType::EnergyMax);
  txt_Energy->SetText(Function::MoneyFormatter::GetMoneyString(energy, CurrencyType::Energy) + "/" +
                      maxEnergy.ToString());
  // With full energy there is nothing to wait for, so the timer is hidden.
  go_EnergyRefillTimer->SetActive(energy < maxEnergy);
  // The countdown ends one configured refill time after the time stored for the player.
  txt_EnergyRefillTimer->CountDownTo(Player::EnergyRefillTime() + GameConfigManager::Instance()->EnergyRefillTime);
  for (const bool isSweep : {false, true}) {
    // The entry has no stage and only supplies the currency and the price. The prices therefore
    // don't need a redraw when another stage is selected.
    const BattleEntry entry{.setup = {}, .isSweep = isSweep};
    const Object& button = isSweep ? SweepButton() : StartButton();
    button.Find<UICost>("Price")->Show(entry.currency, entry.GetPrice());
  }
}

// ---- starting and sweeping ----

void UIPopup_StageSelect::OnClick_Start() {
  // While the list moves, the stage is 0 and no battle starts.
  if (const int stage = CurrentSelectStage(); stage > 0)
    EnterBattle({{.chapterNo = CurrentSelectChapter, .stageNo = stage}});
}

void UIPopup_StageSelect::OnClick_Sweep() {
  const int stage = CurrentSelectStage();
  // The stage is checked first, so that Sweep() isn't called with 0 during a scroll. If the sweep
  // fails, the reward popup isn't touched.
  const bool wasSwept = stage >= 1 && StageRewards::Sweep(CurrentSelectChapter, stage);
  if (!wasSwept) return;
  UIPopup_RewardReceived* rewardPopup = UIPopup_RewardReceived::Instance();
  // Without an instance of the popup, only its decoration is skipped; the sweep has already
  // happened.
  if (!rewardPopup) return;
  rewardPopup->SetActiveDoubleReward(true);
  rewardPopup->ReplaceGiftPictureWithLayout("layouts/cells/sweep-scene");
}
