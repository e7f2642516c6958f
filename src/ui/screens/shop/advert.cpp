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

void UIPopup_Advert::OnEnter(float seconds, std::function<void(bool)> callback) {
  callback_ = std::move(callback);
  length_ = seconds;
  scale_ = std::exchange(GetWorld().time.scale, 0.f);
  const size_t seen = size_t(std::max(0, UserDataManager::UserStatData.showRVCount));
  if (!videos.empty()) {  // else the time passes without one
    Object& film = Make(videos[seen % videos.size()], *Film);
    ServeDish(film);
    player_ = film.Get<ClipPlayer>();
  }
  SetPromptVisible(false);
}

// Some films are about a dish of the menu.
void UIPopup_Advert::ServeDish(Object& film) {
  const auto& menu = Table_Food::Instance()->GetFoodIDList(UserDataManager::SelectedChapterNo());
  if (menu.empty()) return;
  const TableFoodData* dish = Table_Food::Instance()->GetFoodData(
      menu[size_t(std::max(0, UserDataManager::UserStatData.showRVCount)) / 2 % menu.size()]);
  if (!dish) return;
  for (Image* image : film.All<Image>(true))
    if (image->Owner().Name() == "Dish") image->SetPicture("icon/" + Name(dish->FoodID));
  if (Label* name = film.Find<Label>("DishName")) name->SetText(dish->Name());
  if (Label* joke = film.Find<Label>("DishJoke")) joke->SetText(dish->Desc());
}

void UIPopup_Advert::Frame(float) {
  if (isPromptOpen_) return;
  time_ += GetWorld().time.realFrame;
  Fill->amount = length_ > 0 ? time_ / length_ : 1;
  txt_Time->SetText(FormatText(Translate("Desc_Advert_Time"), int(std::ceil(std::max(0.f, length_ - time_)))));
  if (time_ >= length_) Dismiss();
}

void UIPopup_Advert::SetPromptVisible(bool isAsking) {
  isPromptOpen_ = isAsking;
  wasPrompted_ |= isAsking;
  Question->SetActive(isAsking);
  Leave->SetActive(!isAsking);
  if (player_ && length_ > 0) player_->speed = isAsking ? 0 : player_->Current()->length / length_;
}

void UIPopup_Advert::Close() {
  if (isPromptOpen_) return SetPromptVisible(false);  // the back key takes the question back
  wasPrompted_ ? OnClick_Leave() : SetPromptVisible(true);
}

void UIPopup_Advert::OnClick_Leave() {
  hasLeft_ = true;
  Dismiss();
}

void UIPopup_Advert::OnExit() {
  if (GetWorld().time.scale == 0) GetWorld().time.scale = scale_;
}

void UIPopup_Advert::Destroy() {
  const auto callback = std::exchange(callback_, nullptr);  // it may ask for the next film
  if (callback) callback(!hasLeft_);
}
