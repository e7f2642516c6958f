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

// Simulates a tap on the battlefield, which collects all drops.
void CollectAllDrops() { InputManager::Instance()->Callback(InputManager::Touch::M1_Down, {}); }

// Returns a `Pickup` that lies on the battlefield, or null.
template <class Pickup, class Manager>
Pickup* FindDroppedPickup() {
  for (Pickup* pickup : Manager::Instance()->Owner().template GetAllInTree<Pickup>())
    if (pickup->State == DropState::Drop) return pickup;
  return nullptr;
}
RecipeObject* FindDroppedRecipe() { return FindDroppedPickup<RecipeObject, InGameDropItemManager>(); }

// Returns whether the cards in the level-up popup have stopped moving.
bool HaveSkillCardsStoppedMoving() {
  const UIPopup_SkillSelect* cardPopup = UIPopup_SkillSelect::Instance();
  const bool areCardsMoving = cardPopup && cardPopup->Owner().Get<ClipPlayer>()->IsPlaying();
  return !areCardsMoving;
}

// ---- orbs, and the first choice ----

// Pauses the battle if the player doesn't collect the experience orb within ten seconds.
Routine PauseBattleAfterDelay(TutorialRunner& tutorial) {
  constexpr float delaySeconds = 10;
  co_await RealSeconds(delaySeconds);
  tutorial.PauseBattle();
}

Routine RunExperienceTutorial(TutorialRunner& tutorial) {
  tutorial.LogProgress();
  RoutineHandle delayedPause = tutorial.Start(PauseBattleAfterDelay(tutorial));
  if (ExprienceObject* orb = FindDroppedPickup<ExprienceObject, InGameExpManager>())
    co_await tutorial.HighlightPickupUntilTapped(orb->Owner(), GuideText(1));
  delayedPause.Stop();
  tutorial.ClearHighlightAndSetOverlay(TutorialOverlay::None);
  tutorial.ResumeBattle();
  CollectAllDrops();
  co_await Until(IsOpen<UIPopup_SkillSelect>);
  co_await Until(HaveSkillCardsStoppedMoving);
  tutorial.LogProgress();
  tutorial.ShowText(GuideText(2));
  const Handle<UIPopup_SkillSelect> skillPopup = UIPopup_SkillSelect::Instance();  // a second choice may open at once
  const auto isSkillPopupClosed = [&skillPopup] { return !skillPopup; };
  co_await Until(isSkillPopupClosed);
  tutorial.LogProgress();
  tutorial.SaveAsDone();
}

// ---- the recipe ----

Routine RunRecipeTutorial(TutorialRunner& tutorial) {
  // The overlay is transparent, because the player should see the recipe before he collects it.
  tutorial.ClearHighlightAndSetOverlay(TutorialOverlay::Clear);
  co_await RealSeconds(1);
  co_await Until([] { return OpenPopupCount() == 0; });
  RecipeObject* recipe = FindDroppedRecipe();
  if (!recipe) co_return;
  tutorial.LogProgress();
  tutorial.PauseBattle();
  // Draws the recipe in front of all monsters.
  if (Sprite* sprite = recipe->Owner().Find<Sprite>("Look")) sprite->layer = "Tutorial";
  co_await tutorial.HighlightPickupUntilTapped(recipe->Owner(), GuideText(1));
  tutorial.ResumeBattle();
  CollectAllDrops();
  tutorial.LogProgress();
}

// ---- the button that collects drops automatically ----

void RefreshBattleTabs() {
  if (InGameStage::IsInstance() && UIInGame_RightTabController::Instance())
    UIInGame_RightTabController::Instance()->Refresh();
}

Routine RunAutoCollectTutorial(TutorialRunner& tutorial) {
  RefreshBattleTabs();
  tutorial.AddCleanup(RefreshBattleTabs);
  tutorial.PauseBattle();
  tutorial.LogProgress();
  Object* button = UIInGame_RightTabController::Instance()->Owner().Find("go_AutoCollectButton");
  const auto isAutoCollectOn = [] { return UserDataManager::AutoCollect(); };
  co_await tutorial.HighlightUntil(button, GuideText(1), isAutoCollectOn);
  tutorial.LogProgress();
  tutorial.SaveAsDone();
}

// ---- merges ----

// Returns a card whose hero can merge with two equal heroes on the board, or null.
UIPopup_SkillSelect_Item* FindCardThatCompletesMerge() {
  const UIPopup_SkillSelect* cardPopup = UIPopup_SkillSelect::Instance();
  if (!cardPopup) return nullptr;
  for (UIPopup_SkillSelect_Item* card : cardPopup->Owner().GetAllInTree<UIPopup_SkillSelect_Item>(includeHidden)) {
    const LevelUpDataInfo& offer = card->LevelUpDataInfo;
    if (offer.Type != LevelUpDataInfoType::Character) continue;
    const int equalHeroCount = Stage().Board->GetCharacterCount(offer.Character, offer.Level);
    constexpr int heroesPerMerge = InGameCharacterController::heroesPerMerge;
    const bool completesMerge = equalHeroCount % heroesPerMerge == heroesPerMerge - 1;
    if (completesMerge) return card;
  }
  return nullptr;
}

Routine RunMergeCardTutorial(TutorialRunner& tutorial) {
  co_await Until(HaveSkillCardsStoppedMoving);
  tutorial.LogProgress();
  const Handle<UIPopup_SkillSelect_Item> card = FindCardThatCompletesMerge();
  if (!card) co_return;
  tutorial.Highlight(&card->Owner(), GuideText(1));
  const auto isCardGone = [&card] { return !card; };
  co_await Until(isCardGone);
  tutorial.LogProgress();
}

// Returns the slots of equal heroes who can merge now, or an empty list.
std::vector<InGameSlot*> FindSlotsOfMergeableHeroes() {
  for (const InGameSlot* firstSlot : Stage().Board->GetSlots()) {
    const int mergeStep = firstSlot->step;
    if (firstSlot->IsBlank() || mergeStep >= maxStep) continue;
    std::vector<InGameSlot*> slotsOfEqualHeroes;
    for (InGameSlot* slot : Stage().Board->GetSlots())
      if (slot->EnableMerge && slot->HasHero(firstSlot->type, mergeStep)) slotsOfEqualHeroes.push_back(slot);
    if (slotsOfEqualHeroes.size() >= InGameCharacterController::heroesPerMerge) return slotsOfEqualHeroes;
  }
  return {};
}

void SetLayer(const std::vector<Handle<Object>>& heroes, std::string_view layer) {
  for (const Handle<Object>& hero : heroes)
    if (Visual* visual = hero ? hero->Get<Visual>() : nullptr) visual->layer = layer;
}

// Sets the opacity of the battle's buttons and displays. They must fade separately, because the dark overlay doesn't
// cover them.
void SetBattleMenuOpacity(float opacity) {
  if (const UIInGame* screen = UIInGame::Instance()) Box::GetOrAdd(screen->Owner()).opacity = opacity;
}

// Waits until the dark overlay has faded out, and then moves the heroes back to their normal layer.
Routine RestoreHeroLayerAfterFade(std::vector<Handle<Object>> heroes) {
  constexpr float fadeSeconds = 0.2f;
  co_await RealSeconds(fadeSeconds);
  SetLayer(heroes, "Hero");
}

Routine RunMergeTutorial(TutorialRunner& tutorial) {
  tutorial.PauseBattle();
  std::vector<Handle<Object>> heroes;
  for (const InGameSlot* slot : FindSlotsOfMergeableHeroes()) heroes.push_back(slot->CharacterController->Owner());
  SetLayer(heroes, "Tutorial");
  constexpr bool showCover = true, hideCover = false;
  Stage().Camera->SetActiveTutorialCover(showCover);
  SetBattleMenuOpacity(0);
  const std::function<void()> restoreBattle = [heroes] {
    SetBattleMenuOpacity(1);
    if (!InGameStage::IsInstance()) return;
    Stage().Start(RestoreHeroLayerAfterFade(heroes));
    Stage().Camera->SetActiveTutorialCover(hideCover);
    if (IsTutorialDone(Tutorial_Evolution)) Stage().Board->CheckCharacterMerge();
  };
  tutorial.AddCleanup(restoreBattle);
  tutorial.LogProgress();
  Object* noHighlightedWidget = nullptr;
  co_await tutorial.ShowTextUntilTapped(GuideText(1), noHighlightedWidget, TutorialOverlay::Clear);
  tutorial.LogProgress();
  tutorial.SaveAsDone();
}
}  // namespace

// ---- starting the tutorials ----

// Marks the tutorials of the first stage as done when a new player has found the first recipe.
void CheckTutorial_FirstStage_Direct() {
  UserResourceData& resources = UserDataManager::UserResourceData;
  if (IsTutorialDone(Tutorial_FirstStage_Direct) || !Stage().IsNormal()) return;
  constexpr CurrencyType firstRecipe = CurrencyType::Food_1001;
  const bool hasRecipe = resources.GetInGameRewardCurrency(firstRecipe) + resources.GetCurrency(firstRecipe) > 0;
  if (!hasRecipe) return;
  for (const TutorialType type : {Tutorial_RecipeGet, Tutorial_FirstStage_Direct, Tutorial_StageStart})
    UserDataManager::AddClearTutorial(type);
  // A new player pays the energy for his first battle only now, not at the start of the battle.
  resources.UseCurrency(CurrencyType::Energy, GameConfigManager::Instance()->GameStartNeedEnergy, "G_Start", {});
}

void CheckTutorial_TouchToGetExp() {
  if (!IsTutorialDone(Tutorial_TouchToGetExp)) StartTutorial(Tutorial_TouchToGetExp, RunExperienceTutorial);
}

void CheckTutorial_RecipeGet() {
  if (!IsTutorialDone(Tutorial_RecipeGet) && FindDroppedRecipe()) StartTutorial(Tutorial_RecipeGet, RunRecipeTutorial);
}

void CheckTutorial_AutoCollect() {
  if (!IsTutorialDone(Tutorial_AutoCollect) && IsTutorialDone(Tutorial_FirstStage_Direct) && Stage().IsNormal())
    StartTutorial(Tutorial_AutoCollect, RunAutoCollectTutorial);
}

// Highlights a card that lets heroes merge, unless the player has already seen the tutorial about merges.
void CheckTutorial_FocusLevelUp() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && FindCardThatCompletesMerge())
    StartTutorial(Tutorial_FocusLevelUpSelect, RunMergeCardTutorial);
}

void CheckTutorial_Evolution() {
  if (!IsTutorialDone(Tutorial_Evolution) && Stage().IsNormal() && !FindSlotsOfMergeableHeroes().empty())
    StartTutorial(Tutorial_Evolution, RunMergeTutorial);
}
