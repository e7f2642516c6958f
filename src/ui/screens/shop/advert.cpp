/*
 * Plays one of the game's own adverts while the world stands still. OnEnter stops the time scale,
 * picks a video and fills in a dish; OnUpdate then counts real seconds and closes the popup at the
 * end. Close works as a question first, and only OnClick_Leave marks the advert as left early.
 * OnExit gives the time scale back, and Destroy reports whether the reward was earned.
 */
#include "ui/screens/shop/advert.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/world/template.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"
#include "tables/restaurant.h"

POPUP(UIPopup_Advert)

void UIPopup_Advert::OnEnter(float seconds, std::function<void(bool isRewardEarned)> onClosed) {
  onClosed_ = std::move(onClosed);
  advertSeconds_ = seconds;
  // Stores the old scale and stops the game in one step. OnUpdate therefore has to count
  // realFrameSeconds.
  previousTimeScale_ = std::exchange(GetWorld().time.scale, 0.f);
  // A negative count would become a huge index as size_t, so it is raised to 0. With three
  // layouts, a count of 7 picks index 1.
  const size_t watchedAdvertCount = size_t(std::max(0, UserDataManager::UserStatData.showRVCount));
  if (!videoLayouts.empty()) {
    Object& video = CreateObject(videoLayouts[watchedAdvertCount % videoLayouts.size()], *Video);
    ShowDishInVideo(video);
    videoPlayer_ = video.Get<ClipPlayer>();
  }
  // Comes after the video is created, because it also sets the speed of the player.
  SetLeavePromptVisible(false);
}

// If the video has widgets for a dish, shows a dish of the current chapter in them.
void UIPopup_Advert::ShowDishInVideo(Object& video) {
  const auto& dishes = Table_Food::Instance()->GetFoodIDList(UserDataManager::SelectedChapterNo());
  if (dishes.empty()) return;
  constexpr size_t advertsPerDish = 2;
  const size_t watchedAdvertCount = size_t(std::max(0, UserDataManager::UserStatData.showRVCount));
  // Each dish stays for two adverts: with three dishes, counts 6 and 7 both give 3 % 3 = 0, the
  // first dish.
  const CurrencyType dish = dishes[watchedAdvertCount / advertsPerDish % dishes.size()];
  const TableFoodData* dishRow = Table_Food::Instance()->GetFoodData(dish);
  if (!dishRow) return;
  for (Image* image : video.GetAllInTree<Image>(includeHidden))
    if (image->Owner().Name() == "Dish") image->SetPicture("icon/" + Name(dishRow->FoodID));
  if (Label* name = video.Find<Label>("DishName")) name->SetText(dishRow->Name());
  if (Label* description = video.Find<Label>("DishJoke")) description->SetText(dishRow->Desc());
}

void UIPopup_Advert::OnUpdate(float) {
  if (isLeavePromptOpen_) return;
  elapsedSeconds_ += GetWorld().time.realFrameSeconds;
  // A length of 0 counts as full at once and avoids a division by zero; the check below then
  // closes the popup.
  Fill->fillRatio = advertSeconds_ > 0 ? elapsedSeconds_ / advertSeconds_ : 1;
  txt_Time->SetText(
      FormatText(Translate("Desc_Advert_Time"), int(std::ceil(std::max(0.f, advertSeconds_ - elapsedSeconds_)))));
  if (elapsedSeconds_ >= advertSeconds_) ForceClose();
}

void UIPopup_Advert::SetLeavePromptVisible(bool isVisible) {
  isLeavePromptOpen_ = isVisible;
  hasShownLeavePrompt_ |= isVisible;
  Question->SetActive(isVisible);
  Leave->SetActive(!isVisible);
  if (videoPlayer_ && advertSeconds_ > 0)
    videoPlayer_->speed = isVisible ? 0 : videoPlayer_->GetCurrentClip()->length / advertSeconds_;
}

void UIPopup_Advert::Close() {
  const bool hasSeenLeavePrompt = hasShownLeavePrompt_;
  // The first request opens the question, a request during the question returns to the video, and
  // any later one leaves without asking again.
  if (isLeavePromptOpen_)
    SetLeavePromptVisible(false);
  else if (hasSeenLeavePrompt)
    OnClick_Leave();
  else
    SetLeavePromptVisible(true);
}

void UIPopup_Advert::OnClick_Leave() {
  hasLeftEarly_ = true;
  ForceClose();
}

void UIPopup_Advert::OnExit() {
  // A scale that something else has set in the meantime is kept.
  if (GetWorld().time.scale == 0) GetWorld().time.scale = previousTimeScale_;
}

void UIPopup_Advert::Destroy() {
  // Clears `onClosed_` first, because the callback may open the next advert.
  const auto onClosed = std::exchange(onClosed_, nullptr);
  const bool isRewardEarned = !hasLeftEarly_;
  if (onClosed) onClosed(isRewardEarned);
}
