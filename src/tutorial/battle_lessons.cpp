// What the first battle teaches, as it comes up.
#include <algorithm>

#include "battle/board/board.h"
#include "battle/stage/camera.h"
#include "battle/stage/managers.h"
#include "engine/view/clip.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tutorial/conditions.h"
#include "tutorial/lessons.h"
#include "ui/screens/battle/battle.h"
#include "ui/screens/battle/battle_tabs.h"
#include "ui/screens/battle/skill_select.h"

using enum TutorialType;

namespace {
InGameStage& Stage() { return *InGameStage::Instance(); }

// As if the field was tapped: all that lies there comes.
void TapField() { InputManager::Instance()->Callback(InputManager::Touch::M1_Down, {}); }

template <class Pickup, class Manager>
Pickup* Lying() {
  for (Pickup* pickup : Manager::Instance()->Owner().template All<Pickup>())
    if (pickup->State == DropState::Drop) return pickup;
  return nullptr;
}
RecipeObject* FindRecipeDrop() { return Lying<RecipeObject, InGameDropItemManager>(); }

// Cards that are still dealt would fly through the guide.
bool IsDealt() {
  const UIPopup_SkillSelect* choice = UIPopup_SkillSelect::Instance();
  return !choice || !choice->Owner().Get<ClipPlayer>()->IsPlaying();
}

// ---- orbs, and the first choice ----

Routine HoldLater(TutorialRunner& lesson) {  // for who takes his time
  co_await RealSeconds(10);
  lesson.PauseBattle();
}

Routine CollectExperience(TutorialRunner& lesson) {
  lesson.Log();
  RoutineHandle patience = lesson.Start(HoldLater(lesson));
  if (ExprienceObject* orb = Lying<ExprienceObject, InGameExpManager>()) co_await lesson.ShowPickup(orb->Owner(), 1);
  patience.Stop();
  lesson.SetOverlay(TutorialVeil::None);
  lesson.ResumeBattle();
  TapField();
  co_await Until(IsOpen<UIPopup_SkillSelect>);
  co_await Until(IsDealt);
  lesson.Log();
  lesson.ShowText(2);
  const Handle<UIPopup_SkillSelect> choice = UIPopup_SkillSelect::Instance();  // another may follow at once
  co_await Until([&choice] { return !choice; });
  lesson.Log();
  lesson.SetDone();
}

// ---- the recipe ----

Routine GetRecipe(TutorialRunner& lesson) {
  lesson.SetOverlay(TutorialVeil::Clear);  // he shall see it before he picks it up
  co_await RealSeconds(1);
  co_await Until([] { return OpenPopupCount() == 0; });
  RecipeObject* recipe = FindRecipeDrop();
  if (!recipe) co_return;
  lesson.Log();
  lesson.PauseBattle();
  if (Sprite* look = recipe->Owner().Find<Sprite>("Look")) look->layer = "Tutorial";  // monsters may stand on it
  co_await lesson.ShowPickup(recipe->Owner(), 1);
  lesson.ResumeBattle();
  TapField();
  lesson.Log();
}

// ---- the button that collects ----

void RefreshTabs() {
  if (InGameStage::IsInstance() && UIInGame_RightTabController::Instance())
    UIInGame_RightTabController::Instance()->Refresh();
}

Routine AutoCollect(TutorialRunner& lesson) {
  RefreshTabs();
  lesson.GiveBack(RefreshTabs);
  lesson.PauseBattle();
  lesson.Log();
  co_await lesson.HighlightUntil(UIInGame_RightTabController::Instance()->Owner().Find("go_AutoCollectButton"), 1,
                                 UserDataManager::AutoCollect);
  lesson.Log();
  lesson.SetDone();
}

// ---- merges ----

// The card of a level-up that brings the third equal hero.
UIPopup_SkillSelect_Item* ThirdEqual() {
  const UIPopup_SkillSelect* choice = UIPopup_SkillSelect::Instance();
  if (!choice) return nullptr;
  for (UIPopup_SkillSelect_Item* card : choice->Owner().All<UIPopup_SkillSelect_Item>(true))  // they still come
    if (const LevelUpDataInfo& offer = card->LevelUpDataInfo;
        offer.Type == LevelUpDataInfoType::Character &&
        Stage().Board->GetCharacterCount(offer.Character, offer.Level) % 3 == 2)
      return card;
  return nullptr;
}

Routine FocusLevelUp(TutorialRunner& lesson) {
  co_await Until(IsDealt);
  lesson.Log();
  const Handle<UIPopup_SkillSelect_Item> card = ThirdEqual();
  if (!card) co_return;
  lesson.Highlight(&card->Owner(), 1);
  co_await Until([&card] { return !card; });
  lesson.Log();
}

std::vector<InGameSlot*> EqualHeroes() {
  for (const InGameSlot* first : Stage().Board->Slots()) {
    std::vector<InGameSlot*> equal;
    for (InGameSlot* slot : Stage().Board->Slots())
      if (!first->IsBlank() && slot->EnableMerge && slot->Holds(first->type, first->step)) equal.push_back(slot);
    if (first->step < topStep && equal.size() >= InGameCharacterController::heroesToMerge) return equal;
  }
  return {};
}

void SetLayer(const std::vector<Handle<Object>>& heroes, std::string_view layer) {
  for (const Handle<Object>& hero : heroes)
    if (Visual* look = hero ? hero->Get<Visual>() : nullptr) look->layer = layer;
}

// Clock, buttons and gauges lie above the cover.
void FadeScreen(float fade) {
  if (const UIInGame* screen = UIInGame::Instance()) Box::GetOrAdd(screen->Owner()).fade = fade;
}

// They stay lit until the rest is.
Routine BringBack(std::vector<Handle<Object>> heroes) {
  co_await RealSeconds(0.2f);
  SetLayer(heroes, "Hero");
}

Routine MergeHeroes(TutorialRunner& lesson) {
  lesson.PauseBattle();
  std::vector<Handle<Object>> heroes;
  for (const InGameSlot* slot : EqualHeroes()) heroes.push_back(slot->CharacterController->Owner());
  SetLayer(heroes, "Tutorial");
  Stage().Camera->SetActiveTutorialCover(true);
  FadeScreen(0);
  const std::function<void()> restore = [heroes] {
    FadeScreen(1);
    if (!InGameStage::IsInstance()) return;
    Stage().Start(BringBack(heroes));
    Stage().Camera->SetActiveTutorialCover(false);
    if (UserDataManager::IsClearTutorial(Tutorial_Evolution)) Stage().Board->CheckCharacterMerge();
  };
  lesson.GiveBack(restore);
  lesson.Log();
  co_await lesson.ShowTextUntilTapped(1, nullptr, TutorialVeil::Clear);
  lesson.Log();
  lesson.SetDone();
}
}  // namespace

// ---- the moments ----

// The stage was entered without paying. Who holds its recipe has come so far that he begins in the restaurant.
void CheckTutorial_FirstStage_Direct() {
  UserResourceData& owned = UserDataManager::UserResourceData;
  if (IsTutorialDone(Tutorial_FirstStage_Direct) || !Stage().IsNormal() ||
      owned.GetInGameRewardCurrency(CurrencyType::Food_1001) + owned.GetCurrency(CurrencyType::Food_1001) <= 0)
    return;
  for (const TutorialType type : {Tutorial_RecipeGet, Tutorial_FirstStage_Direct, Tutorial_StageStart})
    UserDataManager::AddClearTutorial(type);
  owned.UseCurrency(CurrencyType::Energy, GameConfigManager::Instance()->GameStartNeedEnergy, "G_Start", {});
}

void CheckTutorial_TouchToGetExp() {
  if (!IsTutorialDone(Tutorial_TouchToGetExp)) StartTutorial(Tutorial_TouchToGetExp, CollectExperience);
}

void CheckTutorial_RecipeGet() {
  if (!IsTutorialDone(Tutorial_RecipeGet) && FindRecipeDrop()) StartTutorial(Tutorial_RecipeGet, GetRecipe);
}

void CheckTutorial_AutoCollect() {
  if (!IsTutorialDone(Tutorial_AutoCollect) && IsTutorialDone(Tutorial_FirstStage_Direct) && Stage().IsNormal())
    StartTutorial(Tutorial_AutoCollect, AutoCollect);
}

// As long as merges were not taught, each choice that brings one is pointed out.
void CheckTutorial_FocusLevelUp() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && ThirdEqual())
    StartTutorial(Tutorial_FocusLevelUpSelect, FocusLevelUp);
}

void CheckTutorial_Evolution() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && !EqualHeroes().empty())
    StartTutorial(Tutorial_Evolution, MergeHeroes);
}
