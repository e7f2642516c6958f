/*
 * Takes a star rating, logs it and then shows the thanks view. Opening the popup already marks the
 * review as done, even if the player gives no stars.
 */
#include "ui/screens/profile/review.h"

#include <algorithm>

#include "engine/base/log.h"
#include "platform/analytics.h"
#include "platform/store_review.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"

POPUP(UIPopup_RateReview)

void UIPopup_RateReview::OnEnter() {
  go_Rate->SetActive(true);
  go_AfterRating->SetActive(false);
  constexpr int noStars = 0;
  // Uses the tap handler with zero stars to clear old stars and disable the confirm button.
  OnClick_Star(noStars);
  UserDataManager::SetReview(true);
}

void UIPopup_RateReview::OnClick_Star(int starCount) {
  // A rating of 3 lights the stars 0, 1 and 2.
  for (size_t i = 0; i < go_Stars.size(); ++i) go_Stars[i].SetActive(int(i) < starCount);
  const bool canConfirm = starCount > 0;
  go_Button_Enable->SetActive(canConfirm);
  go_Button_Disable->SetActive(!canConfirm);
}

void UIPopup_RateReview::OnClick_Rate() {
  // The rating isn't stored anywhere else, so it is counted from the lit stars.
  const auto starCount = std::ranges::count_if(go_Stars, [](const Object* star) { return star->IsActive(); });
  go_Rate->SetActive(false);
  go_AfterRating->SetActive(true);
  Analytics::LogDesignEvent("Review:" + std::to_string(starCount));
  const bool isGoodRating = starCount > 3;
  if (isGoodRating) RequestReview();
}

void UIPopup_RateReview::RequestReview() {
  const StoreReview& store = StoreReview::Get();
  if (!store.request) return;
  // Two steps: the dialog is launched only after the request has returned without an error.
  store.request([](const std::string& requestError) {
    if (!requestError.empty()) return Log("requestFlowOperation{}", requestError);
    StoreReview::Get().launch([](const std::string& launchError) {
      if (!launchError.empty()) Log("launchFlowOperation: {}", launchError);
    });
  });
}
