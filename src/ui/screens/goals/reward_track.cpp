/*
 * Fills the popups of a pass from a RewardTrack and hands in its claims. UIPassPopup::OnEnter
 * gives the list a callback, through which each row's UIPassStep shows one step and passes the
 * same track and step on to its reward cells. Changes of the player's data arrive as signals and
 * lead to RefreshAll, which calls the RefreshHeader of the concrete popup and then redraws the
 * rows. The cells keep a pointer to the track for later taps, so the track must outlive them.
 */
#include "ui/screens/goals/reward_track.h"

#include <algorithm>
#include <cmath>

#include "engine/view/widgets/list.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "ui/screens/shop/shop_items.h"

POPUP(UIPopup_LevelUpPass)
POPUP(UIPopup_InfinityTowerPass)
POPUP(UIPopup_LevelUpPass_Guide)
POPUP(UIPopup_InfinityTowerPass_Guide)
COMPONENT(UIPassReward)
COMPONENT(UIPassStep)

// ---- one reward ----

void UIPassReward::Show(const RewardTrack& track, int step) {
  track_ = &track;
  step_ = step;
  const RewardTrack::TrackReward reward = track.GetTrackReward(step, rewardNo, isBM);
  // The cell is switched on again here too, so one that was hidden for a step without this reward
  // reappears when it shows a step that has it.
  Owner().SetActive(reward.type != CurrencyType::None);
  if (!Owner().IsActive()) return;
  SetCurrency(reward.type, reward.amount);
  const bool isReached = track.IsReached(step), needsPass = isBM;
  go_Dim->SetActive(!isReached);
  // A reward for all players is checked as soon as its step is reached. A pass reward must also
  // have been claimed; until then go_Claim can mark it.
  go_Check->SetActive(isReached && (!needsPass || track.IsClaimed(step, rewardNo)));
  go_Lock->SetActive(needsPass && !track.HasPass());
  go_Claim->SetActive(needsPass && track.CanClaim(step, rewardNo));
}

void UIPassReward::OnClick_Currency() {
  // track_ is null until the first Show, so it has to be tested before CanClaim.
  const bool needsPass = isBM, canClaimPassReward = needsPass && track_ && track_->CanClaim(step_, rewardNo);
  if (!canClaimPassReward) return UICurrency::OnClick_Currency();
  // Claims all rewards of the track that are available now, not only this reward.
  const RewardTrack& track = *track_;
  const Vec2 startPosition = Owner().WorldPosition();
  // The loop doesn't ask CanClaim; Claim decides for each reward. All claims start from the
  // position of the tapped cell.
  for (int step = track.GetFirstStep(); step <= track.GetLastStep(); ++step)
    for (const int rewardNoInStep : {1, 2}) track.Claim(step, rewardNoInStep, startPosition);
  // Stands after the loop, so that one tap plays one sound however many rewards it claims.
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}

// ---- one step ----

void UIPassStep::Show(const RewardTrack& track, int step) {
  for (UIPassReward* cell : Items) cell->Show(track, step);
  const int currentStep = track.GetCurrentStep();
  go_StepBG_Clear->SetActive(step < currentStep);
  go_StepBG_Current->SetActive(step == currentStep);
  go_StepBG_Lock->SetActive(step > currentStep);
  for (Label* label : txt_Step) label->SetText(std::to_string(step));

  // Each step shows half of the line from the previous step (GaugeFromPreviousStep), and half of the line to the next
  // step (GaugeToNextStep).
  const float stepsSinceThisStep = float(currentStep - step) + track.GetStepProgress();  // negative before this step
  constexpr float gaugesPerStep = 2;
  // Example: at step 4 with progress 0.75, step 4 gets 1.5 for its second half, clamped to 1. Step
  // 5 gets -0.5 + 1 = 0.5 for its first half. Together the two halves show 75% of the line.
  const float fillToNextStep = stepsSinceThisStep * gaugesPerStep, fillFromPreviousStep = fillToNextStep + 1;
  GaugeFromPreviousStep->fillRatio = std::clamp(fillFromPreviousStep, 0.f, 1.f);
  GaugeToNextStep->fillRatio = std::clamp(fillToNextStep, 0.f, 1.f);
  const bool hasPreviousStep = step > track.GetFirstStep(), hasNextStep = step < track.GetLastStep();
  // Hides the parent, not only the fill, so that no empty line sticks out before the first or
  // after the last step.
  GaugeFromPreviousStep->Owner().Parent()->SetActive(hasPreviousStep);
  GaugeToNextStep->Owner().Parent()->SetActive(hasNextStep);
}

// ---- the popup ----

void UIPassPopup::Initialize() {
  for (Signal<>* signal : {&PlayerDataChanged(PlayerTopic::Level), &PlayerDataChanged(PlayerTopic::Exp),
                           &PlayerDataChanged(PlayerTopic::Tower),
                           &UserResourceManager::OnRefreshResource(GetRewardTrack().GetPassType())})
    Listen(*signal, [this] { RefreshAll(); });
}

void UIPassPopup::OnEnter() {
  const int firstStep = GetRewardTrack().GetFirstStep(), lastStep = GetRewardTrack().GetLastStep();
  // A track without steps, for example first 1 and last 0, gives 0 rows, never a negative count.
  const int stepCount = std::max(lastStep - firstStep + 1, 0);
  infiniteScroll->Show(stepCount, [this, firstStep](Object& row, int index) {
    row.Get<UIPassStep>()->Show(GetRewardTrack(), firstStep + index);
  });
  constexpr float centerAlignment = 0.5f;
  // std::clamp needs a lower bound that isn't above the upper one, so std::max guards a track
  // without steps. A current step of 0 in a track from 1 to 30 scrolls to step 1, which is index
  // 0.
  const int centeredStep = std::clamp(GetRewardTrack().GetCurrentStep(), firstStep, std::max(firstStep, lastStep));
  infiniteScroll->ScrollTo(centeredStep - firstStep, centerAlignment);
  CallOnEnterOfShopItems(Owner());
  RefreshAll();
}

void UIPassPopup::RefreshAll() {
  RefreshHeader();
  infiniteScroll->Refresh();
  go_PassOwnedMark->SetActive(GetRewardTrack().HasPass());
  go_Buy->SetActive(!GetRewardTrack().HasPass());
}

// The guide is found by name: UIPopup_LevelUpPass opens UIPopup_LevelUpPass_Guide. Rename the two
// classes together.
void UIPassPopup::OnClick_Guide() { OpenPopup(std::string(Type().name) + "_Guide"); }

// ---- the level pass ----

void UIPopup_LevelUpPass::RefreshHeader() {
  const int level = UserDataManager::Level();
  const TableLevelData* levelData = Table_Level::Instance()->GetTableLevelData(level);
  // Also false if the table has no row for the level, so levelData is only dereferenced below when
  // it isn't null.
  const bool hasNextLevel = levelData && level < Table_Level::Instance()->MaximumLevel;
  txt_Level->SetText(Translate("Label_Level") + " " + std::to_string(level));
  img_LevelGauge->fillRatio = hasNextLevel ? GetRewardTrack().GetStepProgress() : 1;
  // Rounds down, so 99.7 points appear as 99 and the goal never seems reached too early.
  txt_Exp->SetText(hasNextLevel ? FormatText("{0}/{1}", int(std::floor(UserDataManager::Exp())), levelData->Exp)
                                : Translate("Desc_MaxLevel"));
}

// ---- the tower pass ----

void UIPopup_InfinityTowerPass::RefreshHeader() {
  go_BMRewardClaimAllButton->SetActive(GetRewardTrack().CanClaimAny());
}

void UIPopup_InfinityTowerPass::OnClick_BMRewardClaimAll() {
  // The sound is passed as a callback, so ReceivePassRewardAll decides when it plays.
  UserDataManager::UserInfinityData.ReceivePassRewardAll([] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
}
