/*
 * Fills the level-up popup and connects it to the ShowLevelUp callback, through which other code
 * opens it. OnEnter sets up the profile, the deck heroes and the reward grid, then holds the
 * button back until the rewards have appeared. While the popup is open, TryShowCosmeticText can
 * add one text. Closing runs the caller's callback, and Destroy may start the checks for entering
 * the out-game page.
 */
#include "ui/screens/rewards/level_up.h"

#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "restaurant/out_game_manager.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "ui/frame/popup_manager.h"

POPUP(UIPopup_LevelUp)

namespace {
// Runs while the globals are initialized, so the callback is set without a call from elsewhere.
// Without a popup manager the lambda returns false and `onConfirmed` is neither moved nor called.
const bool isCallbackSet = [] {
  GameCallbacks::Get().ShowLevelUp = [](int level, std::function<void()> onConfirmed) {
    return UIPopupManager::Instance() && UIPopup_LevelUp::Open(level, std::move(onConfirmed));
  };
  return true;
}();
}  // namespace

void UIPopup_LevelUp::OnEnter(int level, std::function<void()> onConfirmed) {
  onConfirmed_ = std::move(onConfirmed);
  SpriteManager::GetProfileSprite(UserDataManager::ProfileImageID(), *img_Profile);
  img_ProfileBG->tint = SpriteManager::GetProfileSpriteBGColor(UserDataManager::ProfileImageID());
  SpriteManager::GetProfileFrame(UserDataManager::ProfileFrameID(), *img_ProfileFrame);
  txt_Level->SetText(std::to_string(level));
  go_RelicSlotOpen->SetActive(Table_Relic::Instance()->IsUnlockRelicSlotLevel(level));
  ShowDeckHeroes();

  constexpr bool mergeEqualHeroes = true, mergeEqualRelics = true, isPassReward = false;
  rewardGrid->Initialize("R_Level_" + std::to_string(level), mergeEqualHeroes, mergeEqualRelics);
  if (const TableLevelRewardData* rewardRow = Table_Level::Instance()->GetTableLevelRewardData(level))
    for (const int rewardNo : {1, 2})
      if (rewardRow->GetRewardAmount(rewardNo, isPassReward) > 0)
        rewardGrid->AddCurrency(rewardRow->GetRewardType(rewardNo, isPassReward),
                                rewardRow->GetRewardAmount(rewardNo, isPassReward));
  const float secondsUntilRewardsShown = rewardGrid->Show();
  constexpr float extraButtonDelay = 0.5f;
  // Adds to the delay that the tween already has: if the rewards take 1.5 seconds, the button
  // comes 2 seconds later.
  btnScale->startDelay += secondsUntilRewardsShown + extraButtonDelay;
  btnScale->Play();
}

void UIPopup_LevelUp::ShowDeckHeroes() {
  size_t shownHeroCount = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) {
    // Empty slots use up no figure, and heroes beyond the number of figures are skipped, which
    // keeps the index below in range.
    if (hero == CharacterType::None || shownHeroCount == img_Heroes.size()) continue;
    FigureImage& figure = img_Heroes[shownHeroCount++];
    figure.SetArt(SpriteManager::GetCharacterSprite(hero));
    figure.Owner().SetActive(true);
  }
}

bool UIPopup_LevelUp::TryShowCosmeticText(const std::string& cosmeticText) {
  // The active state of the label is the only record that a text was added.
  const bool isOtherCosmeticShown = txt_Cosmetic->Owner().IsActive();
  if (isOtherCosmeticShown) return false;
  txt_Cosmetic->SetText(cosmeticText);
  txt_Cosmetic->Owner().SetActive(true);
  return true;
}

void UIPopup_LevelUp::OnExit() {
  if (onConfirmed_) onConfirmed_();
}

void UIPopup_LevelUp::Destroy() {
  // OpenSequence is only called if the manager exists. Without a manager, or if it returns false,
  // the checks below run.
  const bool isShowingRestaurantEntryPopups =
      OutGameManager::IsInstance() && OutGameManager::Instance()->OpenSequence();
  constexpr bool onStart = true;
  if (!isShowingRestaurantEntryPopups) GameCallbacks::Get().CheckOnEnterOutGamePage(onStart);
}
