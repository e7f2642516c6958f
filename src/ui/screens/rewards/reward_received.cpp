/*
 * Shows received rewards one batch at a time. Other code comes in through the TryShowRewardPopup
 * callback, which first tries to place a lone cosmetic in an open level-up popup and otherwise
 * opens this one. OnEnter appends to a queue, and only the first entry is ever shown by this
 * instance. OnExit finishes that entry, and Destroy hands the others to a new popup. The setters
 * for the advert and the layout act on the newest entry, so they must be called right after the
 * rewards were added.
 */
#include "ui/screens/rewards/reward_received.h"

#include <algorithm>
#include <optional>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/values/item_counts.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/rewards/level_up.h"

POPUP(UIPopup_RewardReceived)

namespace {
struct CosmeticTexts {
  std::string name;
  std::string unlockText;  // says how the player has unlocked the cosmetic
};

// Returns the first profile frame or name effect among the rewards, if there is any.
std::optional<CosmeticTexts> FindCosmeticTexts(const RewardLists& rewards) {
  const Table_Profile& table = *Table_Profile::Instance();
  for (const auto& [type, cosmeticIndexes] : rewards) {
    const bool isFrame = type == CurrencyType::ProfileFrame;
    // An empty list is skipped, since front() below needs at least one element.
    if (cosmeticIndexes.empty() || (!isFrame && type != CurrencyType::ProfileNameEffect)) continue;
    const int cosmeticIndex = cosmeticIndexes.front().ToInt();
    return CosmeticTexts{Translate("CurrencyName_" + Name(type)),
                         GetUnlockText(isFrame ? table.GetTableProfileFrameData(cosmeticIndex)
                                               : table.GetTableProfileNameData(cosmeticIndex))};
  }
  return {};
}

// If the only reward is a profile frame or name effect, shows it in the open level-up popup and returns true.
bool TryShowCosmeticInLevelUpPopup(const RewardLists& rewards) {
  UIPopup_LevelUp* levelUpPopup = UIPopup_LevelUp::Instance();
  // Needs one type with one entry. A frame together with some currency makes two types, so it gets
  // a popup of its own. The size is checked first because begin() can't be dereferenced on an
  // empty list.
  const bool isSingleReward = rewards.size() == 1 && rewards.begin()->second.size() == 1;
  const std::optional<CosmeticTexts> cosmetic =
      levelUpPopup && isSingleReward ? FindCosmeticTexts(rewards) : std::nullopt;
  return cosmetic && levelUpPopup->TryShowCosmeticText(cosmetic->name + ": " + cosmetic->unlockText);
}

const bool isCallbackSet = [] {
  // Returns whether the rewards found a place on screen. Without a popup manager, `endCallback` is
  // not called here.
  GameCallbacks::Get().TryShowRewardPopup = [](RewardLists rewards, std::string eventName,
                                               std::function<void()> endCallback) {
    if (!UIPopupManager::Instance()) return false;
    if (!TryShowCosmeticInLevelUpPopup(rewards))
      return UIPopup_RewardReceived::Open(std::move(rewards), std::move(eventName), std::move(endCallback)) != nullptr;
    // The text sits in a popup that knows nothing of this callback, so it has to run now instead
    // of on closing.
    if (endCallback) endCallback();
    return true;
  };
  return true;
}();
}  // namespace

void UIPopup_RewardReceived::Initialize() { DoubleRewardsButton().SetActive(false); }

void UIPopup_RewardReceived::OnEnter(RewardLists rewards, std::string eventName, std::function<void()> endCallback) {
  rewardQueue_.push_back({std::move(rewards), std::move(eventName), std::move(endCallback)});
  // A size of 1 means that nothing else is on display. With 2 or more, the first entry stays
  // visible and the new one waits for Destroy.
  if (rewardQueue_.size() == 1) Show();
}

void UIPopup_RewardReceived::Show() {
  const QueuedRewards& shownRewards = rewardQueue_.front();
  // If there are more than four heroes or relics, equal heroes and equal relics share a cell.
  constexpr size_t maxSeparateCells = 4;
  // Six cards of three different heroes are merged, as 6 > 4 and 3 < 6. Four equal cards or five
  // different ones stay separate. One type that qualifies turns merging on for both heroes and
  // relics.
  const bool mergeEqualItems = std::ranges::any_of(shownRewards.rewards, [](const auto& reward) {
    const auto& [type, rewardIds] = reward;
    return !Function::IsCountedCurrency(type) && rewardIds.size() > maxSeparateCells &&
           CountEqualValues(rewardIds).size() < rewardIds.size();
  });
  const bool mergeEqualHeroes = mergeEqualItems, mergeEqualRelics = mergeEqualItems;
  rewardGrid->Initialize(shownRewards.eventName, mergeEqualHeroes, mergeEqualRelics);
  rewardGrid->AddDictionary(shownRewards.rewards);
  const std::optional<CosmeticTexts> cosmetic = FindCosmeticTexts(shownRewards.rewards);
  txt_Cosmetic->Owner().SetActive(cosmetic.has_value());
  if (cosmetic) txt_Cosmetic->SetText(cosmetic->name + "\n<size=38>" + cosmetic->unlockText + "</size>");
  TryShowIconsOfDoublableRewards(DoubleRewardsButton(), shownRewards.rewards.Keys());
  // Set after the icons, so the flag of the entry has the last word on whether the button is
  // visible.
  DoubleRewardsButton().SetActive(shownRewards.canDoubleWithAdvert);
  const float secondsUntilRewardsShown = rewardGrid->Show();
  constexpr float extraButtonDelay = 0.2f;
  for (TweenScale* buttonTween : btnScales) {
    buttonTween->startDelay += secondsUntilRewardsShown + extraButtonDelay;
    buttonTween->Play();
  }
}

void UIPopup_RewardReceived::OnExit() {
  // The shown entry stays at the front of the queue, which is why Destroy starts at index 1.
  if (const std::function<void()> endCallback = std::move(rewardQueue_.front().endCallback)) endCallback();
  rewardGrid->OnRewardEffect();  // lets the doubled rewards fly to the displays of the player's currencies
}

// Opens new popups for the rewards that this popup hasn't shown yet.
void UIPopup_RewardReceived::Destroy() {
  for (size_t i = 1; i < rewardQueue_.size(); ++i) {
    QueuedRewards& waitingRewards = rewardQueue_[i];
    const bool hasLeftRestaurant = Session::Current().GameStep != GameStep::OutGame;
    if (hasLeftRestaurant) {
      // The rewards are not shown outside the out-game step, but the callback still runs so that
      // its caller can go on.
      if (waitingRewards.endCallback) waitingRewards.endCallback();
      continue;
    }
    UIPopup_RewardReceived* popup = Open(std::move(waitingRewards.rewards), std::move(waitingRewards.eventName),
                                         std::move(waitingRewards.endCallback));
    // The flag and the layout aren't parameters of Open, so they are carried over separately. This
    // must happen before the next entry is opened, because both setters change the last entry in
    // the queue.
    if (popup && waitingRewards.canDoubleWithAdvert) popup->SetActiveDoubleReward(true);
    if (popup && !waitingRewards.layoutInsteadOfGift.empty())
      popup->ReplaceGiftPictureWithLayout(waitingRewards.layoutInsteadOfGift);
  }
}

void UIPopup_RewardReceived::SetActiveDoubleReward(bool active) {
  rewardQueue_.back().canDoubleWithAdvert = active;
  // With more than one entry the newest is still waiting. Then only its flag is stored, and the
  // button of the rewards on display is left alone.
  const bool areNewestRewardsShown = rewardQueue_.size() == 1;
  if (areNewestRewardsShown) DoubleRewardsButton().SetActive(active);
}

void UIPopup_RewardReceived::ReplaceGiftPictureWithLayout(const std::string& layout) {
  rewardQueue_.back().layoutInsteadOfGift = layout;
  const bool areNewestRewardsShown = rewardQueue_.size() == 1;
  if (!areNewestRewardsShown) return;
  // The layout takes the place of the gift among its siblings, which keeps the drawing order. The
  // gift is only hidden.
  CreateObject(layout, *Gift->Parent()).SetSiblingIndex(Gift->Index());
  Gift->SetActive(false);
}

void UIPopup_RewardReceived::ActiveAnimation() {
  // Hidden objects are included, so tweens on parts that are not visible at the moment restart as
  // well.
  for (Tween* tween : Owner().GetAllInTree<Tween>(includeHidden)) {
    tween->Stop();
    tween->Play();
  }
}

void UIPopup_RewardReceived::OnClick_DoubleReward() {
  // The popup may be gone when the advert ends, so the lambda holds a handle that can be tested,
  // and its own copy of the rewards.
  const Handle<UIPopup_RewardReceived> self = this;
  AdsManager::Instance()->ShowRewardVideo([self, shownRewards = rewardQueue_.front()](bool isAdvertWatched) {
    if (!isAdvertWatched) return;
    Analytics::LogDesignEvent("Ads:RV:SweepDouble");
    if (!self)  // the popup was closed while the advert was playing
      return UserResourceManager::OnRewardEffect(
          UserResourceManager::DoubleGrantedIngredientsAndStones(shownRewards.rewards, shownRewards.eventName), {});
    // With the popup still open, the grid takes care of the doubling, and hiding the button
    // prevents a second advert for the same rewards.
    self->rewardGrid->SetIngredientDoubleReward();
    self->DoubleRewardsButton().SetActive(false);
  });
}

void UIPopup_RewardReceived::OnClick_SkipDelays() {
  // The order matters: while delays can be skipped, the tap is used up by that and the popup stays
  // open.
  if (!TrySkipTweenDelays(Owner()) && !DoubleRewardsButton().IsActive()) Close();
}
