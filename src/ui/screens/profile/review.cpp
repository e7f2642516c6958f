#include "ui/screens/profile/review.h"

#include <algorithm>

#include "engine/base/log.h"
#include "platform/analytics.h"
#include "platform/store_review.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"

POPUP(UIPopup_RateReview)

void UIPopup_RateReview::OnEnter() {
  go_Rate->SetActive(true);
  go_After->SetActive(false);
  OnClick_Star(0);
  UserDataManager::SetReview(true);
}

void UIPopup_RateReview::OnClick_Star(int star) {
  for (size_t i = 0; i < go_Stars.size(); ++i) go_Stars[i].SetActive(int(i) < star);
  go_Button_Enable->SetActive(star > 0);
  go_Button_Disable->SetActive(star <= 0);
}

void UIPopup_RateReview::OnClick_Rate() {
  const auto stars = std::ranges::count_if(go_Stars, [](const Object* star) { return star->IsActive(); });
  go_Rate->SetActive(false);
  go_After->SetActive(true);
  Analytics::LogDesignEvent("Review:" + std::to_string(stars));
  if (stars > 3) RequestReview();
}

void UIPopup_RateReview::RequestReview() {
  const StoreReview& store = StoreReview::Get();
  if (!store.request) return;
  store.request([](const std::string& error) {
    if (!error.empty()) return Log("requestFlowOperation{}", error);
    StoreReview::Get().launch([](const std::string& failure) {
      if (!failure.empty()) Log("launchFlowOperation: {}", failure);
    });
  });
}
