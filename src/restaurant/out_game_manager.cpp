#include "restaurant/out_game_manager.h"

#include <fmt/format.h>

#include "engine/view/figure.h"
#include "engine/world/template.h"
#include "foundation/load_list.h"
#include "foundation/popups.h"
#include "foundation/session.h"
#include "playerdata/hero_data.h"
#include "playerdata/hooks.h"
#include "playerdata/resource_data.h"
#include "playerdata/restaurant_data.h"
#include "playerdata/user_data_manager.h"

COMPONENT(OutGameManager)

void OutGameManager::OnLoad(std::function<void(float)> progress, std::function<void()> complete) {
  Function::ExecuteLoadList({[this](auto done) { Load(std::move(done)); }}, std::move(complete), std::move(progress));
}

void OutGameManager::LoadProcessComplete() {
  if (room_) room_->Destroy();
  room_ = Make(fmt::format("templates/restaurants/chapter{:03}", UserDataManager::SelectedChapterNo()), Owner());
  PlaceCooks();
  stageLoaded();
  opening_.Stop();
  opening_ = Start(Open());
}

void OutGameManager::PlaceCooks() {
  auto cook = UserDataManager::UserHeroData.GetDeck().begin();
  const auto end = UserDataManager::UserHeroData.GetDeck().end();
  for (Figure* figure : room_->All<Figure>()) {
    if (figure->Owner().Name() != "Cook") continue;
    while (cook != end && cook->second == CharacterType::None) ++cook;
    figure->Owner().SetActive(cook != end);
    if (cook != end) figure->SetFigure("figure/" + Name((cook++)->second));
  }
}

Routine OutGameManager::Open() {
  const auto closed = [](const char* popup) { return [popup] { return !IsPopupOpen(popup); }; };
  openSequence_ = true;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  if (heroes.ConvertHero == 2) {
    OpenPopup("UIPopup_Announce");
    co_await Until(closed("UIPopup_Announce"));
    heroes.ConvertHero = 1;
    heroes.Save(false);
  }
  if (Session::Current().PrevGameStep == GameStep::InGame) UserDataManager::UserResourceData.OnRewardInGameCurrency();
  co_await Until(closed("UIPopup_RewardReceived"));
  co_await Until([] { return Session::Current().CurrentTutorial == TutorialType::None; });
  UserDataManager::CheckLevelUp();
  co_await Until(closed("UIPopup_LevelUp"));
  if (UserDataManager::UserRestaurantData.IsNewFoodPopup()) {
    OpenPopup("UIPopup_NewFood");
    co_await Until(closed("UIPopup_NewFood"));
  }
  openSequence_ = false;
  Hooks::Get().CheckOnEnterOutGamePage(true);
}

void OutGameManager::Clear() {
  openSequence_ = false;
  if (room_) room_->Destroy();
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  opening_.Stop();
}
