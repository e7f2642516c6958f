/*
 * Fills slots with heroes, merges three equal ones, follows the finger during a drag and adds up
 * damage. The slots hold the shared state: placing, merging and dragging work on the same type,
 * step, order and merge flag. A new hero goes through PlaceHero and CheckCharacterMerge to
 * BeginMerge. An effect's callback, or a coroutine if there is no effect, later reaches
 * FinishMerge, which looks for further merges. A drag runs from OnTouchDown through OnTouchPress
 * to OnTouchUp and pauses the battle; ReturnCharacter ends it.
 */
#include "battle/board/board.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/managers.h"
#include "engine/world/overlap.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "media/effect_merge.h"
#include "media/input_manager.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(InGameSlot)
COMPONENT(InGameCharacterController)

using enum InputManager::Touch;

bool InGameSlot::IsBlank() const { return !CharacterController; }

void InGameCharacterController::Initialize() {
  slots_ = Owner().GetAllInTree<InGameSlot>(includeHidden);
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (Table_Skill::Instance()->GetActiveSkill(hero)) heroesWithUnusedActiveSkill_.push_back(hero);
}

void InGameCharacterController::Clear() {
  // Comes first, so that a drag and its pause end while the dragged hero still stands in his slot.
  ReturnCharacter();
  for (InGameSlot* slot : slots_) RemoveHero(*slot);
  damageMeters_.clear();
}

// Ignores all touches as soon as the player leaves the battle.
void InGameCharacterController::OnHidden() { downSubscription_.End(), pressSubscription_.End(), upSubscription_.End(); }

void InGameCharacterController::SetGameState(InGameState newState) {
  for (::CharacterController* hero : GetCharacters()) hero->SetGameState(newState);
  // The battle is paused while the player drags a hero. This pause must not end the drag.
  if (isDragging_ && newState != InGameState::GameEnd) return;
  // This runs at each change of state. The old listeners end first, so a touch is never handled
  // twice, and a paused or finished battle gets no new ones.
  downSubscription_.End(), pressSubscription_.End(), upSubscription_.End();
  if (newState == InGameState::GamePause || newState == InGameState::GameEnd) return ReturnCharacter();
  if (!InputManager::IsInstance()) return;
  InputManager& input = *InputManager::Instance();
  downSubscription_ = input.AddListener(M1_Down, [this](Vec2 pixel) { OnTouchDown(pixel); });
  pressSubscription_ = input.AddListener(M1_Press, [this](Vec2 pixel) { OnTouchPress(pixel); });
  upSubscription_ = input.AddListener(M1_Up, [this](Vec2 pixel) { OnTouchUp(pixel); });
}

// ---- the heroes on the board ----

std::vector<CharacterController*> InGameCharacterController::GetCharacters() const {
  std::vector<::CharacterController*> heroes;
  for (const InGameSlot* slot : slots_)
    if (slot->CharacterController) heroes.push_back(slot->CharacterController.Get());
  return heroes;
}

// The order matters to CheckCharacterMerge, which takes heroes from the front in threes: the
// newest of each three becomes the target.
std::vector<InGameSlot*> InGameCharacterController::FindSlotsWithHero(CharacterType characterType, int step) const {
  std::vector<InGameSlot*> matchingSlots;
  for (InGameSlot* slot : slots_)
    if (slot->HasHero(characterType, step)) matchingSlots.push_back(slot);
  std::sort(matchingSlots.begin(), matchingSlots.end(),
            [](const InGameSlot* a, const InGameSlot* b) { return a->placementOrder < b->placementOrder; });
  return matchingSlots;
}

// Reads the step from the slot, so a hero who is merging already counts for his next step.
int InGameCharacterController::GetCharacterCount(CharacterType characterType, int step) const {
  return int(std::count_if(slots_.begin(), slots_.end(),
                           [&](const InGameSlot* slot) { return slot->HasHero(characterType, step); }));
}
int InGameCharacterController::GetCharacterCount() const { return int(slots_.size()) - GetBlankSlotCount(); }
int InGameCharacterController::GetCharacterTypeCount() const { return int(seenHeroTypes_.size()); }
// Two heroes of step 1 and one of step 2 give 1 + 1 + 3 = 5. The sum doesn't change when a merge
// begins: three heroes of step 1 become one slot with step 2, which also counts as 3.
int InGameCharacterController::GetCharacterCountAll(CharacterType characterType) const {
  int step1HeroCount = 0;
  for (const InGameSlot* slot : slots_)
    if (!slot->IsBlank() && slot->type == characterType) step1HeroCount += GetStep1HeroesPerHero(slot->step);
  return step1HeroCount;
}
// With the 5 heroes of the example above, 9 - 5 = 4 are missing. The result is negative if the
// board holds more than 9.
int InGameCharacterController::CountStep1HeroesMissingForMaxStep(CharacterType characterType) const {
  return GetStep1HeroesPerHero(maxStep) - GetCharacterCountAll(characterType);
}
bool InGameCharacterController::AreMergesPaused() const {
  // If no callback is set, merges aren't paused.
  return Stage().Events.areMergesPaused && Stage().Events.areMergesPaused();
}
int InGameCharacterController::GetBlankSlotCount() const {
  return int(std::count_if(slots_.begin(), slots_.end(), [](const InGameSlot* slot) { return slot->IsBlank(); }));
}
std::vector<CharacterController*> InGameCharacterController::GetCharacterController(int count) const {
  std::vector<::CharacterController*> candidates = GetCharacters(), randomHeroes;
  while (int(randomHeroes.size()) < count && !candidates.empty()) {
    ::CharacterController* hero = GetRandom().Pick(candidates);
    randomHeroes.push_back(hero);
    // Removing the picked hero prevents duplicates and also ends the loop when there are fewer
    // heroes than `count`.
    std::erase(candidates, hero);
  }
  return randomHeroes;
}
// If several heroes have this type, the first in slot order is returned, not the oldest. Returns
// null if there is none.
CharacterController* InGameCharacterController::GetCharacterController(CharacterType characterType) const {
  for (::CharacterController* hero : GetCharacters())
    if (hero->CharacterType == characterType) return hero;
  return nullptr;
}

bool InGameCharacterController::UseActiveSkill(CharacterType characterType) {
  // The first call for a hero removes his entry and returns true. Later calls find nothing. The
  // same holds for a hero who was never in the list because he has no active skill.
  return std::erase(heroesWithUnusedActiveSkill_, characterType) > 0;
}
void InGameCharacterController::ActiveCharacterPassiveEffect() {
  for (const ::CharacterController* hero : GetCharacters())
    EffectManager::Generate(EffectType::CharacterPassiveGet, hero->Owner().WorldPosition());
  SoundManager::ActiveSound(SoundType::InGame_LevelUp);
}
// The speeds run 1, 1.07, 1.14, then fall back to 0.85 and climb again: 0.92, 0.99, 1.06, 1.13,
// 0.85.
void InGameCharacterController::Cheer() {
  float animationSpeed = 1;
  for (::CharacterController* hero : GetCharacters()) {
    hero->State->Cheer(animationSpeed);
    // different speeds, so that the heroes don't jump at the same time
    animationSpeed = animationSpeed > 1.1f ? 0.85f : animationSpeed + 0.07f;
  }
}
void InGameCharacterController::RefreshItemBuff(bool active) {
  for (::CharacterController* hero : GetCharacters()) hero->Buff->SetActiveBerserk(active);
}

// ---- adding and merging ----

void InGameCharacterController::GenerateCharacter(CharacterType characterType, int step) {
  std::vector<InGameSlot*> blankSlots;
  for (InGameSlot* slot : slots_)
    if (slot->IsBlank()) blankSlots.push_back(slot);
  // Returns before the quest event, so that a spawn on a full board doesn't count for quests.
  if (blankSlots.empty()) return;
  QuestManager::SendUserEventAction(UserEventType::HeroSpawn, 1);
  InGameSlot& slot = *GetRandom().Pick(blankSlots);
  // PlaceHero updates the bonuses that depend on seenHeroTypes_. So seenHeroTypes_ must change first.
  if (std::find(seenHeroTypes_.begin(), seenHeroTypes_.end(), characterType) == seenHeroTypes_.end())
    seenHeroTypes_.push_back(characterType);
  PlaceHero(slot, characterType, step);
  Stage().Events.heroSpawned.Emit(characterType);
  Stage().Delegate->SlotInfoChange.Emit();
  // The count includes the new hero. If he is the third, the merge shows its own effect, so he
  // gets no separate one.
  if (GetCharacterCount(characterType, step) < heroesPerMerge)
    ShowNewOrMergingHeroEffect(slot, step);
  else
    CheckCharacterMerge(characterType);
  SoundManager::ActiveSound(SoundType::InGame_LevelUp);
}

// The slot must be blank: the old handle is overwritten here without returning its hero to the
// manager. Callers that replace a hero call RemoveHero first. Setting EnableMerge ends the merge
// state that BeginMerge has set.
void InGameCharacterController::PlaceHero(InGameSlot& slot, CharacterType characterType, int step) {
  slot.CharacterController = InGameCharacterManager::Instance()->Generate(characterType, step, slot.GetPosition());
  slot.type = characterType;
  slot.step = step;
  slot.placementOrder = ++placementCount_;
  slot.EnableMerge = true;
}

// Does nothing to a slot that is already blank. The type, step and order keep their old values, so
// they mean something only while IsBlank is false.
void InGameCharacterController::RemoveHero(InGameSlot& slot) {
  // Must happen before the hero is given back, because ReturnCharacter still resets his size,
  // layer and position.
  if (&slot == draggedSlot_) ReturnCharacter();  // ends the drag of this hero
  if (slot.CharacterController) InGameCharacterManager::Instance()->Return(*slot.CharacterController);
  slot.CharacterController = nullptr;
}

void InGameCharacterController::CheckCharacterMerge() {
  // Loops over a copy, so the loop stays valid if a listener adds a new type while a merge begins.
  for (const CharacterType characterType : std::vector(seenHeroTypes_)) CheckCharacterMerge(characterType);
}

void InGameCharacterController::CheckCharacterMerge(CharacterType characterType) {
  if (AreMergesPaused()) return;
  // Heroes of the highest step are left out, since there is no step above them.
  for (int step = 1; step < maxStep; ++step) {
    std::vector<InGameSlot*> matchingSlots = FindSlotsWithHero(characterType, step);
    // A merging slot already carries its next step, but its new hero hasn't appeared yet. If two
    // heroes of step 2 wait beside it, their merge begins only when FinishMerge calls this method
    // again.
    std::erase_if(matchingSlots, [](const InGameSlot* slot) { return !slot->EnableMerge; });
    // Seven heroes give two merges, at i = 0 and i = 3, and one hero stays. The sum on the left
    // avoids a subtraction, which would wrap around for fewer than three heroes.
    for (size_t i = 0; i + heroesPerMerge <= matchingSlots.size(); i += heroesPerMerge)
      BeginMerge(*matchingSlots[i], *matchingSlots[i + 1], *matchingSlots[i + 2]);
  }
}

void InGameCharacterController::BeginMerge(InGameSlot& firstSource, InGameSlot& secondSource, InGameSlot& target) {
  // From here on, the slot can't be dragged, be dropped on or join another merge until PlaceHero
  // sets the flag again.
  target.EnableMerge = false;
  const int previousStep = target.step++;
  // The merged hero counts as new from the moment the merge begins. FinishMerge keeps this number.
  target.placementOrder = ++placementCount_;
  RemoveHero(firstSource), RemoveHero(secondSource);
  Stage().Delegate->SlotInfoChange.Emit();
  // The effect gets the step before the merge, because target.step is already raised. The callback
  // holds a Handle to the slot and does nothing if the slot no longer exists.
  Effect_MergeTarget* targetEffect = ShowNewOrMergingHeroEffect(target, previousStep, [this, slot = Handle(target)] {
    if (slot) FinishMerge(*slot);
  });
  if (!targetEffect) return void(Start(MergeWithoutEffect(target)));
  // The source slots are blank by now, but their positions are still valid as the starting points
  // of the sparks.
  for (const InGameSlot* source : {&firstSource, &secondSource}) {
    const bool isEffectShown = EffectManager::Generate<Effect_Merge>(
                                   EffectType::CharacterMerge, source->GetPosition(), source->GetPosition(),
                                   target.CharacterController->GetSkillStartPosition(), targetEffect) != nullptr;
    // A spark that couldn't be created is reported as arrived, because the target effect would
    // otherwise wait for it.
    if (!isEffectShown) targetEffect->ArriveMergeEffect();
  }
}

// Shows the effect above a hero who is new or about to merge. The effect calls `finishMerge` when the new hero of a
// merge must appear. Returns null if the effect can't be created.
Effect_MergeTarget* InGameCharacterController::ShowNewOrMergingHeroEffect(InGameSlot& slot, int step,
                                                                          std::function<void()> finishMerge) {
  MergeSlotCallbacks slotCallbacks;
  // Looks up the hero at each call instead of keeping a pointer, because the hero in the slot can
  // change while the effect plays.
  slotCallbacks.getHeroInSlot = [slot = Handle(slot)]() -> Object* {
    return slot && slot->CharacterController ? &slot->CharacterController->Owner() : nullptr;
  };
  slotCallbacks.finishMerge = std::move(finishMerge);
  slotCallbacks.skipsMergeAnimation = [this, slot = Handle(slot), step] {
    // When a merge from step 1 begins, its slot already has step 2. A count of 2 therefore means
    // this hero and one other.
    const bool makesSecondHeroOfStep2 = slot && step == 1 && GetCharacterCount(slot->type, 2) == 2;
    return makesSecondHeroOfStep2;
  };
  return EffectManager::Generate<Effect_MergeTarget>(EffectType::CharacterMergeTarget, slot.GetPosition(),
                                                     std::move(slotCallbacks), step);
}

Routine InGameCharacterController::MergeWithoutEffect(InGameSlot& target) {
  // The wait lets the loop in CheckCharacterMerge end first. With six equal heroes, finishing the
  // first merge at once would start the second from inside the loop, which would then use the same
  // slots again.
  co_await NextFrame();
  FinishMerge(target);
}

void InGameCharacterController::FinishMerge(InGameSlot& target) {
  const CharacterType characterType = target.type;
  const int stepAfterMerge = target.step, placementOrder = target.placementOrder;
  QuestManager::SendUserEventAction(UserEventType::HeroEvolution, 1);
  RemoveHero(target);
  PlaceHero(target, characterType, stepAfterMerge);
  // Example: a merge begins with number 11, and another hero is placed with 12. PlaceHero gives
  // the merged hero 13, but he goes back to 11 and stays older than the other.
  target.placementOrder = placementOrder;  // PlaceHero has changed it
  Stage().Delegate->SlotInfoChange.Emit();
  CheckCharacterMerge(characterType);
  SoundManager::ActiveSound(SoundType::InGame_Evolution);
  // Tests the saved step, because CheckCharacterMerge may already have used this slot for the next
  // merge.
  if (stepAfterMerge < maxStep || Stage().IsOver) return;
  constexpr float bannerSeconds = 1.8f;  // real seconds, at all speeds of the battle
  // Converts real seconds to battle seconds: at a time scale of 2, the delay is 3.6.
  Stage().Exp->DelayLevelUpChoicesAndBoxes(bannerSeconds * Stage().Time->TimeScale());
  Stage().Events.heroReachedMaxStep.Emit(characterType);
}

// ---- dragging ----

InGameSlot* InGameCharacterController::GetInGameSlot(Vec2 pixel) const {
  return FindSlotAt(Stage().Camera->ToWorld(pixel));
}

InGameSlot* InGameCharacterController::FindSlotAt(Vec2 position) const {
  std::vector<Collider*> foundColliders;
  GetWorld().GetCollisionSystem().FindInCircle(position, touchRadius,
                                               GetWorld().GetCollisionSystem().GetLayerMask("Slot"), foundColliders);
  // Several slots can lie within touchRadius, so the closest one wins. The result is null if none
  // is in reach.
  InGameSlot* nearest = nullptr;
  for (const Collider* collider : foundColliders)
    if (InGameSlot* slot = collider->Owner().Get<InGameSlot>())
      if (!nearest || (slot->GetPosition() - position).Length() < (nearest->GetPosition() - position).Length())
        nearest = slot;
  return nearest;
}

// The stage type, the stage level and the user level must all fit. Both level limits are
// inclusive.
bool InGameCharacterController::CanMoveHeroes() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const auto& allowedStageTypes = config.MoveCharacterOpenStageTypeList;
  const bool isAllowedInThisBattle =
      std::find(allowedStageTypes.begin(), allowedStageTypes.end(), Stage().Setup.stageType) != allowedStageTypes.end();
  return isAllowedInThisBattle && Stage().GetStageLevel() >= config.MoveCharacter_OpenStageLevel &&
         UserDataManager::Level() >= config.MoveCharacter_OpenUserLevel;
}

// Returns the slot of the hero whom the player sees at this point. The head of a hero can cover the slot behind him. So
// this function first searches a little below the finger.
InGameSlot* InGameCharacterController::FindSlotOfTouchedHero(Vec2 pixel) const {
  if (!CanMoveHeroes()) return nullptr;
  constexpr Vec2 offsetToFeet{0, -0.35f};
  const Vec2 finger = Stage().Camera->ToWorld(pixel);
  // A blank slot doesn't end the search, so the second position still gets its chance.
  for (const Vec2 position : {finger + offsetToFeet, finger})
    if (InGameSlot* slot = FindSlotAt(position); slot && !slot->IsBlank()) return slot;
  return nullptr;
}

CharacterController* InGameCharacterController::GetCharacterControllerTouchPosition(Vec2 pixel) const {
  const InGameSlot* slot = FindSlotOfTouchedHero(pixel);
  return slot ? slot->CharacterController.Get() : nullptr;
}

void InGameCharacterController::OnTouchDown(Vec2 pixel) {
  if (isDragging_) ReturnCharacter();  // the end of the previous touch wasn't reported
  InGameSlot* slot = FindSlotOfTouchedHero(pixel);
  if (!slot) return;
  // A merging hero leaves both pointers null, so the following presses do nothing.
  draggedSlot_ = targetSlot_ = slot->EnableMerge ? slot : nullptr;
  touchStart_ = Stage().Camera->ToWorld(pixel);
}

void InGameCharacterController::OnTouchPress(Vec2 pixel) {
  if (!draggedSlot_ || !draggedSlot_->CharacterController) return;
  const Vec2 position = Stage().Camera->ToWorld(pixel);
  const bool isNearTouchStart = (position - touchStart_).Length() <= moveDistance;
  if (!isDragging_) {
    // With the default moveDistance of 0.45, a finger that has moved 0.3 units is still tapping,
    // and at 0.5 the drag begins. If the player may not act now, later presses try again.
    if (isNearTouchStart || !Stage().EnableUserAct()) return;
    // Must be set before the pause, because SetGameState ends the touch listeners and the drag on
    // a pause unless isDragging_ is true.
    isDragging_ = true;
    Stage().SetGamePause();
    SetDraggedHeroRaised(true);
  }
  draggedSlot_->CharacterController->Owner().SetWorldPosition(position);
  // If the finger returns to the point where it went down, the hero stays in his slot. At this point, the finger can be
  // over the slot behind him, because the player may have touched the hero's head.
  targetSlot_ = isNearTouchStart ? draggedSlot_ : GetInGameSlot(pixel);
}

void InGameCharacterController::OnTouchUp(Vec2 pixel) {
  OnTouchPress(pixel);  // the finger may have moved since the last frame
  if (isDragging_ && draggedSlot_ && targetSlot_) {
    // Must come before the move, because afterwards the old slot is blank or holds the other hero.
    SetDraggedHeroRaised(false);
    // After a move, draggedSlot_ follows the hero, so that ReturnCharacter puts him at his new
    // place and not his old one.
    if (MoveOrSwapHeroes(*draggedSlot_, *targetSlot_)) draggedSlot_ = targetSlot_;
  }
  ReturnCharacter();
}

bool InGameCharacterController::MoveOrSwapHeroes(InGameSlot& from, InGameSlot& to) {
  // Both flags are true after this check, so EnableMerge needs no swap below.
  if (&from == &to || !from.CharacterController || !from.EnableMerge || !to.EnableMerge) return false;
  std::swap(from.CharacterController, to.CharacterController);
  // These values describe the hero, so they travel with him. He keeps his age, and a move changes
  // neither his merge order nor the number of equal heroes, so no merge check follows.
  std::swap(from.type, to.type), std::swap(from.step, to.step), std::swap(from.placementOrder, to.placementOrder);
  for (const InGameSlot* slot : {&from, &to})
    if (slot->CharacterController) slot->CharacterController->Owner().SetWorldPosition(slot->GetPosition());
  Stage().Delegate->SlotInfoChange.Emit();
  return true;
}

void InGameCharacterController::SetDraggedHeroRaised(bool isRaised) {
  if (!draggedSlot_ || !draggedSlot_->CharacterController) return;
  Object& hero = draggedSlot_->CharacterController->Owner();
  hero.SetScale(isRaised ? 1.2f : 1);
  if (Visual* visual = hero.Get<Visual>()) visual->layer = isRaised ? "Touch" : "Hero";
}

// Can be called at any time: without a drag, it just forgets the touched slot and doesn't resume
// the battle.
void InGameCharacterController::ReturnCharacter() {
  if (isDragging_) SetDraggedHeroRaised(false);
  if (draggedSlot_ && draggedSlot_->CharacterController)
    draggedSlot_->CharacterController->Owner().SetWorldPosition(draggedSlot_->GetPosition());
  draggedSlot_ = targetSlot_ = nullptr;
  // The flag is cleared before the battle continues, because SetGameState returns early during a
  // drag and wouldn't add the touch listeners again.
  if (std::exchange(isDragging_, false)) Stage().SetGameContinue();
}

// ---- damage meter ----

void InGameCharacterController::AddCharacterDamageMeter(CharacterType characterType, int step, float realDamage) {
  // Creates the entry if needed, so damage also counts when it arrives after the hero has gone.
  damageMeters_[{characterType, step}].damage += realDamage;
}
float InGameCharacterController::GetCharacterDamage() const {
  float totalDamage = 0;
  for (const auto& [heroAndStep, meter] : damageMeters_) totalDamage += meter.damage;
  return totalDamage;
}
float InGameCharacterController::GetCharacterDamage(CharacterType characterType) const {
  float totalDamage = 0;
  for (const auto& [heroAndStep, meter] : damageMeters_)
    totalDamage += heroAndStep.first == characterType ? meter.damage : 0;
  return totalDamage;
}
// The time is summed over all heroes of this type and step, so the result is the average for one
// hero. Two heroes who deal 600 damage together in 10 seconds have 20 seconds, which gives 30.
// Without any time, the result is 0 instead of a division by zero.
float InGameCharacterController::GetCharacterDPS(CharacterType characterType, int step) const {
  const auto found = damageMeters_.find({characterType, step});
  return found == damageMeters_.end() || found->second.secondsOnBoard <= 0
             ? 0
             : found->second.damage / found->second.secondsOnBoard;
}
// Uses the hero's own step, because the step in the slot is already raised during a merge.
void InGameCharacterController::OnUpdate(float seconds) {
  for (const InGameSlot* slot : slots_)
    if (const ::CharacterController* hero = slot->CharacterController.Get())
      damageMeters_[{hero->CharacterType, hero->Step}].secondsOnBoard += seconds;
}
