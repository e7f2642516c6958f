// The tutorials of the first battles.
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
#include "tutorial/tutorial_checks.h"
#include "ui/screens/battle/battle.h"
#include "ui/screens/battle/battle_tabs.h"
#include "ui/screens/battle/skill_select.h"

using enum TutorialType;

namespace {
InGameStage& Stage() { return *InGameStage::Instance(); }

// Collects all drops, as if the player had tapped the field.
void TapField() { InputManager::Instance()->Callback(InputManager::Touch::M1_Down, {}); }

template <class Pickup, class Manager>
Pickup* FindDrop() {
  for (Pickup* pickup : Manager::Instance()->Owner().template GetAllInTree<Pickup>())
    if (pickup->State == DropState::Drop) return pickup;
  return nullptr;
}
RecipeObject* FindRecipeDrop() { return FindDrop<RecipeObject, InGameDropItemManager>(); }

// Whether all cards of the choice were dealt. Before that, they would fly through the guide.
bool AreCardsDealt() {
  const UIPopup_SkillSelect* choice = UIPopup_SkillSelect::Instance();
  return !choice || !choice->Owner().Get<ClipPlayer>()->IsPlaying();
}

// ---- orbs, and the first choice ----

Routine PauseBattleLater(TutorialRunner& tutorial) {  // gives the player time to collect the orb himself
  co_await RealSeconds(10);
  tutorial.PauseBattle();
}

Routine RunExperienceTutorial(TutorialRunner& tutorial) {
  tutorial.LogStep();
  RoutineHandle delayedPause = tutorial.Start(PauseBattleLater(tutorial));
  if (ExprienceObject* orb = FindDrop<ExprienceObject, InGameExpManager>())
    co_await tutorial.HighlightPickupUntilTapped(orb->Owner(), 1);
  delayedPause.Stop();
  tutorial.SetOverlay(TutorialOverlay::None);
  tutorial.ResumeBattle();
  TapField();
  co_await Until(IsOpen<UIPopup_SkillSelect>);
  co_await Until(AreCardsDealt);
  tutorial.LogStep();
  tutorial.ShowText(2);
  const Handle<UIPopup_SkillSelect> choice = UIPopup_SkillSelect::Instance();  // the next choice may open at once
  co_await Until([&choice] { return !choice; });
  tutorial.LogStep();
  tutorial.SetDone();
}

// ---- the recipe ----

Routine RunRecipeTutorial(TutorialRunner& tutorial) {
  tutorial.SetOverlay(TutorialOverlay::Clear);  // the player should see the recipe before he collects it
  co_await RealSeconds(1);
  co_await Until([] { return OpenPopupCount() == 0; });
  RecipeObject* recipe = FindRecipeDrop();
  if (!recipe) co_return;
  tutorial.LogStep();
  tutorial.PauseBattle();
  // Monsters may stand in front of the recipe.
  if (Sprite* sprite = recipe->Owner().Find<Sprite>("Look")) sprite->layer = "Tutorial";
  co_await tutorial.HighlightPickupUntilTapped(recipe->Owner(), 1);
  tutorial.ResumeBattle();
  TapField();
  tutorial.LogStep();
}

// ---- the button that collects ----

void RefreshTabs() {
  if (InGameStage::IsInstance() && UIInGame_RightTabController::Instance())
    UIInGame_RightTabController::Instance()->Refresh();
}

Routine RunAutoCollectTutorial(TutorialRunner& tutorial) {
  RefreshTabs();
  tutorial.AddCleanup(RefreshTabs);
  tutorial.PauseBattle();
  tutorial.LogStep();
  co_await tutorial.HighlightUntil(UIInGame_RightTabController::Instance()->Owner().Find("go_AutoCollectButton"), 1,
                                   UserDataManager::AutoCollect);
  tutorial.LogStep();
  tutorial.SetDone();
}

// ---- merges ----

// The card of a level-up choice that brings the third equal hero, or null.
UIPopup_SkillSelect_Item* FindCardForMerge() {
  const UIPopup_SkillSelect* choice = UIPopup_SkillSelect::Instance();
  if (!choice) return nullptr;
  // Also cards that aren't visible yet.
  for (UIPopup_SkillSelect_Item* card : choice->Owner().GetAllInTree<UIPopup_SkillSelect_Item>(true))
    if (const LevelUpDataInfo& offer = card->LevelUpDataInfo;
        offer.Type == LevelUpDataInfoType::Character &&
        Stage().Board->GetCharacterCount(offer.Character, offer.Level) % 3 == 2)
      return card;
  return nullptr;
}

Routine RunLevelUpTutorial(TutorialRunner& tutorial) {
  co_await Until(AreCardsDealt);
  tutorial.LogStep();
  const Handle<UIPopup_SkillSelect_Item> card = FindCardForMerge();
  if (!card) co_return;
  tutorial.Highlight(&card->Owner(), 1);
  co_await Until([&card] { return !card; });
  tutorial.LogStep();
}

std::vector<InGameSlot*> FindMergeableSlots() {
  for (const InGameSlot* firstSlot : Stage().Board->GetSlots()) {
    std::vector<InGameSlot*> equalSlots;
    for (InGameSlot* slot : Stage().Board->GetSlots())
      if (!firstSlot->IsBlank() && slot->EnableMerge && slot->HasHero(firstSlot->type, firstSlot->step))
        equalSlots.push_back(slot);
    if (firstSlot->step < maxStep && equalSlots.size() >= InGameCharacterController::heroesToMerge) return equalSlots;
  }
  return {};
}

void SetLayer(const std::vector<Handle<Object>>& heroes, std::string_view layer) {
  for (const Handle<Object>& hero : heroes)
    if (Visual* visual = hero ? hero->Get<Visual>() : nullptr) visual->layer = layer;
}

// The clock, the buttons and the gauges are in front of the dark cover, so they are hidden separately.
void SetScreenOpacity(float opacity) {
  if (const UIInGame* screen = UIInGame::Instance()) Box::GetOrAdd(screen->Owner()).opacity = opacity;
}

// Returns the heroes to their normal layer when the dark cover has faded. Earlier, the cover would darken them.
Routine ResetLayerLater(std::vector<Handle<Object>> heroes) {
  co_await RealSeconds(0.2f);
  SetLayer(heroes, "Hero");
}

Routine RunMergeTutorial(TutorialRunner& tutorial) {
  tutorial.PauseBattle();
  std::vector<Handle<Object>> heroes;
  for (const InGameSlot* slot : FindMergeableSlots()) heroes.push_back(slot->CharacterController->Owner());
  SetLayer(heroes, "Tutorial");
  Stage().Camera->SetActiveTutorialCover(true);
  SetScreenOpacity(0);
  const std::function<void()> restoreBattle = [heroes] {
    SetScreenOpacity(1);
    if (!InGameStage::IsInstance()) return;
    Stage().Start(ResetLayerLater(heroes));
    Stage().Camera->SetActiveTutorialCover(false);
    if (UserDataManager::IsClearTutorial(Tutorial_Evolution)) Stage().Board->CheckCharacterMerge();
  };
  tutorial.AddCleanup(restoreBattle);
  tutorial.LogStep();
  co_await tutorial.ShowTextUntilTapped(1, nullptr, TutorialOverlay::Clear);
  tutorial.LogStep();
  tutorial.SetDone();
}
}  // namespace

// ---- starting the tutorials ----

// The first stage starts without a price. When the player has its recipe, these tutorials are done and the energy is
// taken. From then on, the game starts in the restaurant.
void CheckTutorial_FirstStage_Direct() {
  UserResourceData& resources = UserDataManager::UserResourceData;
  if (IsTutorialDone(Tutorial_FirstStage_Direct) || !Stage().IsNormal() ||
      resources.GetInGameRewardCurrency(CurrencyType::Food_1001) + resources.GetCurrency(CurrencyType::Food_1001) <= 0)
    return;
  for (const TutorialType type : {Tutorial_RecipeGet, Tutorial_FirstStage_Direct, Tutorial_StageStart})
    UserDataManager::AddClearTutorial(type);
  resources.UseCurrency(CurrencyType::Energy, GameConfigManager::Instance()->GameStartNeedEnergy, "G_Start", {});
}

void CheckTutorial_TouchToGetExp() {
  if (!IsTutorialDone(Tutorial_TouchToGetExp)) StartTutorial(Tutorial_TouchToGetExp, RunExperienceTutorial);
}

void CheckTutorial_RecipeGet() {
  if (!IsTutorialDone(Tutorial_RecipeGet) && FindRecipeDrop()) StartTutorial(Tutorial_RecipeGet, RunRecipeTutorial);
}

void CheckTutorial_AutoCollect() {
  if (!IsTutorialDone(Tutorial_AutoCollect) && IsTutorialDone(Tutorial_FirstStage_Direct) && Stage().IsNormal())
    StartTutorial(Tutorial_AutoCollect, RunAutoCollectTutorial);
}

// Until the tutorial about merges is done, this highlights each card that allows a merge.
void CheckTutorial_FocusLevelUp() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && FindCardForMerge())
    StartTutorial(Tutorial_FocusLevelUpSelect, RunLevelUpTutorial);
}

void CheckTutorial_Evolution() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && !FindMergeableSlots().empty())
    StartTutorial(Tutorial_Evolution, RunMergeTutorial);
}
