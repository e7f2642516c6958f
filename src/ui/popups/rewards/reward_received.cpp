/*
 * Shows received rewards one notice after another. OnEnter queues each notice in notices_, and the
 * popup shows just the first; when it is destroyed, Destroy opens the popup again for those that
 * waited, along with their offer to double and their scene. The front of the queue is thus the
 * notice on screen, while the back is the latest one, to which SetActiveDoubleReward and SetScene
 * apply.
 */
#include "ui/popups/rewards/reward_received.h"

#include <algorithm>

#include "foundation/runtime/session.h"
#include "platform/ads_manager.h"
#include "ui/frame/popup_manager.h"
#include "ui/popups/rewards/level_up.h"

POPUP(UIPopup_RewardReceived)

namespace {
// Runs when the program starts and sets the hook, so that code which knows only Hooks can show
// rewards. Without a popup manager the hook returns false and drops the callback uncalled.
const bool hooked = [] {
  Hooks::Get().ShowRewards = [](RewardLists rewards, std::string eventName, std::function<void()> endCallback) {
    return UIPopupManager::Instance() &&
           UIPopup_RewardReceived::Open(std::move(rewards), std::move(eventName), std::move(endCallback));
  };
  return true;
}();
}  // namespace

void UIPopup_RewardReceived::Initialize() {
  if (UIPopup_LevelUp::GetActive()) order = PopupOrder::PriorityHigh;
  go_IngredientDouble->SetActive(false);
}

void UIPopup_RewardReceived::OnEnter(RewardLists rewards, std::string eventName, std::function<void()> endCallback) {
  notices_.push_back({std::move(rewards), std::move(eventName), std::move(endCallback)});
  // Later notices only wait, as the first is on screen already.
  if (notices_.size() == 1) Show();
}

void UIPopup_RewardReceived::Show() {
  const Notice& notice = notices_.front();
  // Each card and relic has a cell of its own, but not if there are many of the very same.
  const bool isCounted = std::ranges::any_of(notice.rewards, [](const auto& reward) {
    // Five equal entries of one currency are counted in one cell; four equal ones, or five of
    // which one differs, are not. The test of the size also keeps front() from an empty list.
    const std::vector<BigInteger>& entries = reward.second;
    return entries.size() > 4 && std::ranges::count(entries, entries.front()) == int(entries.size());
  });
  rewardGrid->Initialize(notice.eventName, isCounted, isCounted);
  rewardGrid->AddDictionary(notice.rewards);
  go_IngredientDouble->SetActive(notice.offersDouble);
  const float seconds = rewardGrid->Show();
  for (TweenScale* button : btnScales) {
    // Adds to the delay that the button already has, so this relies on Show running once per
    // popup. If the grid takes 1.5 seconds, the buttons come 1.7 seconds later than they otherwise
    // would.
    button->onPlayStartDelay += seconds + 0.2f;
    button->Play();
  }
}

void UIPopup_RewardReceived::OnExit() {
  if (const std::function<void()> endCallback = std::move(notices_.front().endCallback)) endCallback();
  rewardGrid->OnRewardEffect();  // of what was doubled
}

void UIPopup_RewardReceived::Destroy() {
  // Starts at 1, because the first notice was shown and OnExit has called its callback.
  for (size_t i = 1; i < notices_.size(); ++i) {
    Notice& next = notices_[i];
    if (Session::Current().GameStep != GameStep::OutGame) {  // the restaurant was left: nobody is there to see it
      if (next.endCallback) next.endCallback();
      continue;
    }
    UIPopup_RewardReceived* popup =
        Open(std::move(next.rewards), std::move(next.eventName), std::move(next.endCallback));
    // Must follow Open directly: the notice just handed over is then the last in the popup's
    // queue, which is the one these setters change.
    if (popup && next.offersDouble) popup->SetActiveDoubleReward(true);
    if (popup && !next.scene.empty()) popup->SetScene(next.scene);
  }
}

void UIPopup_RewardReceived::SetActiveDoubleReward(bool active) {
  notices_.back().offersDouble = active;
  if (notices_.size() == 1) go_IngredientDouble->SetActive(active);
}

void UIPopup_RewardReceived::SetScene(const std::string& layout) {
  notices_.back().scene = layout;
  // A waiting notice only remembers its scene; Destroy applies it when its turn comes.
  if (notices_.size() > 1) return;
  // The scene takes the parent and the index of Gift, and so its place among the siblings.
  Make(layout, *Gift->Parent()).SetIndex(Gift->Index());
  Gift->SetActive(false);
}

void UIPopup_RewardReceived::ActiveAnimation() {
  for (Tween* tween : Owner().All<Tween>(true)) {
    tween->Stop();
    tween->Play();
  }
}

void UIPopup_RewardReceived::OnClick_DoubleReward() {
  const Handle<UIPopup_RewardReceived> self = this;
  // The notice is copied, since the popup may be gone when the advert ends. The doubled rewards
  // are then given directly instead of through the grid.
  AdsManager::Instance()->ShowRewardVideo([self, notice = notices_.front()](bool isWatched) {
    if (!isWatched) return;
    Hooks::Get().LogDesignEvent("Ads:RV:SweepDouble", 0);
    if (!self)  // it was closed meanwhile
      return UserResourceManager::OnRewardEffect(
          UserResourceManager::OnIngredientDoubleReward(notice.rewards, notice.eventName), {});
    self->rewardGrid->SetIngredientDoubleReward();
    self->go_IngredientDouble->SetActive(false);
  });
}

void UIPopup_RewardReceived::OnClick_Hurry() {
  // The first click may only hurry what still runs; the popup closes when Hurry returns false.
  if (!Hurry(Owner())) Close();
}
