#include "battle/stage/in_game_stage.h"

#include "battle/stage/in_game_manager.h"
#include "engine/view/widget.h"
#include "foundation/function.h"
#include "playerdata/hooks.h"
#include "playerdata/resource_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/restaurant.h"

COMPONENT(InGameStage)

void InGameStage::Created() {
  SceneSingleton::Created();
  if (Button* leave = Owner().Find<Button>("Leave"))
    Listen(leave->clicked, [] { Hooks::Get().OpenPopup("UIPopup_WarningExit"); });
}

void InGameStage::SetGamePause() {
  if (isPaused_) return;
  isPaused_ = true;
  scale_ = GetWorld().time.scale;
  GetWorld().time.scale = 0;
}

void InGameStage::SetGameContinue() {
  if (!isPaused_) return;
  isPaused_ = false;
  GetWorld().time.scale = scale_;
}

void InGameStage::EarnGold(int gold) {
  UserDataManager::UserResourceData.AddInGameRewardCurrency(CurrencyType::Gold, gold);
}

void InGameStage::Frame(float seconds) {
  const float before = time_;
  time_ += seconds;
  Collect(before);
}

void InGameStage::Collect(float before) {
  const auto& ingredients = Table_Food::Instance()->GetIngredientIDList(InGameManager::Instance()->Stage().chapterNo);
  if (ingredients.empty()) return;
  for (int times = int(time_ / ingredientEvery) - int(before / ingredientEvery); times > 0; --times)
    UserDataManager::UserResourceData.AddInGameRewardCurrency(Chance().Pick(ingredients), 1);
}
