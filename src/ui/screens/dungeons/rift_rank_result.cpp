/*
 * Fills the result popup from one RiftResult, holds the button back until the reward grid has had
 * time to appear, and keeps the flying rewards until the popup exits. Destroy then leads on to the
 * rift popup, but only in the restaurant and while the rift is open.
 */
#include "ui/screens/dungeons/rift_rank_result.h"

#include "foundation/runtime/session.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "net/rank_data_manager.h"
#include "tables/language.h"
#include "ui/kit/rewards/skip_animations.h"
#include "ui/screens/dungeons/spicy_rift.h"

POPUP(UIPopup_RiftWorldRankResult)

void UIPopup_RiftWorldRankResult::OnEnter(RiftResult result) {
  m_txt_Desc->SetText(FormatText(Translate("Desc_Rift_RankReward"), result.weekNo));
  m_txt_RiftLevel->SetText(result.level < 1 ? "-" : std::to_string(result.level));
  m_txt_Rank->SetText(std::to_string(result.rank));
  m_txt_Score->SetText(Function::MoneyFormatter::GetMoneyString(result.score, CurrencyType::RiftPoint));
  for (Image* trophy : m_trophyIcon) trophy->SetPicture(SpriteManager::GetRankTrophyIcon(result.rank));
  constexpr bool mergeEqualHeroes = false, mergeEqualRelics = false;
  constexpr const char* noLogEventName = "";
  m_rewardGrid->Initialize(noLogEventName, mergeEqualHeroes, mergeEqualRelics);
  m_rewardGrid->AddDictionary(result.rewards);
  constexpr float secondsAfterRewards = 0.2f;
  // The delay is the value returned by Show() plus 0.2 seconds, so 1.5 from the grid starts the
  // button at 1.7. Without rewards the grid isn't shown and the button starts at once.
  m_tween_Button->startDelay = result.rewards.empty() ? 0 : m_rewardGrid->Show() + secondsAfterRewards;
  m_tween_Button->Play();
  rewardsToShowOnExit_ = std::move(result.flyingRewards);
}

void UIPopup_RiftWorldRankResult::OnExit() {
  const Vec2 screenCenter;
  // std::exchange empties the member as it hands over the rewards, so another call of OnExit can't
  // show them twice.
  UserResourceManager::OnRewardEffect(std::exchange(rewardsToShowOnExit_, {}), screenCenter);
}

void UIPopup_RiftWorldRankResult::Destroy() {
  if (Session::Current().IsInRestaurant() && RankDataManager::Instance()->currentState.IsOpen())
    UIPopup_SpicyRift::Open();
}

void UIPopup_RiftWorldRankResult::OnClick_SkipDelays() {
  if (!TrySkipTweenDelays(Owner())) Close();
}
