/*
 * Keeps the heroes on the board's slots: new ones go to a random blank slot, three equal ones
 * merge into the next step, and the player can swap two by dragging. The slots record who stands
 * where, and counts, searches and buffs go through them, so Initialize has to collect them first.
 * Touches pass through OnTouchDown, OnTouchPress and OnTouchUp, which share selected_, over_ and
 * isMoving_; a drag pauses the battle until ReturnCharacter ends it. Damage and time on the board
 * are summed by hero type and step, and GetCharacterDPS divides one by the other.
 */
#include "battle/stage/board.h"

#include <algorithm>

#include "battle/managers.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "engine/world/overlap.h"
#include "foundation/function.h"
#include "playerdata/hero_data.h"
#include "playerdata/quest_manager.h"
#include "playerdata/user_data_manager.h"
#include "services/effect_manager.h"
#include "services/input_manager.h"
#include "services/sound_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(InGameSlot)
COMPONENT(InGameCharacterController)

using enum InputManager::Touch;

void InGameCharacterController::Initialize() {
  slots_ = Owner().All<InGameSlot>(true);
  Stage().Delegate->SlotInfoChange.Initialize([](auto& tell) { tell(); });
  // Legend heroes of the deck get an entry that UseActiveSkill later spends. Heroes without a
  // table row are skipped.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero); row && row->Tier == Tier::Legend)
      activeSkills_.push_back(hero);
}

void InGameCharacterController::Clear() {
  // Ends a drag while the slots still hold their heroes, so that the dragged one is put back and
  // the battle continues.
  ReturnCharacter();
  for (InGameSlot* slot : slots_) {
    if (slot->CharacterController) InGameCharacterManager::Instance()->Return(*slot->CharacterController);
    slot->CharacterController = nullptr;
  }
  meters_.clear();
}

void InGameCharacterController::SetGameState(InGameState command) {
  for (::CharacterController* hero : GetCharacters()) hero->SetGameState(command);
  // Keeps the listeners alive during a drag, because the drag still needs its press and up events.
  // The end of the game passes through and cancels the drag.
  if (isMoving_ && command != InGameState::GameEnd) return;  // the drag itself pauses the battle
  // Old listeners end before new ones are added, so a repeated running state doesn't handle a
  // touch twice.
  down_.End(), press_.End(), up_.End();
  if (command == InGameState::GamePause || command == InGameState::GameEnd) return ReturnCharacter();
  if (!InputManager::IsInstance()) return;
  InputManager& input = *InputManager::Instance();
  down_ = input.AddListener(M1_Down, [this](Vec2 pixel) { OnTouchDown(pixel); });
  press_ = input.AddListener(M1_Press, [this](Vec2 pixel) { OnTouchPress(pixel); });
  up_ = input.AddListener(M1_Up, [this](Vec2 pixel) { OnTouchUp(pixel); });
}

// ---- who stands here ----

std::vector<CharacterController*> InGameCharacterController::GetCharacters() const {
  std::vector<::CharacterController*> heroes;
  for (const InGameSlot* slot : slots_)
    if (slot->CharacterController) heroes.push_back(slot->CharacterController.Get());
  return heroes;
}

int InGameCharacterController::GetCharacterCount(CharacterType characterType, int step) const {
  int count = 0;
  for (const ::CharacterController* hero : GetCharacters())
    count += hero->CharacterType == characterType && hero->Step == step;
  return count;
}
int InGameCharacterController::GetCharacterCount() const { return int(slots_.size()) - GetBlankSlotCount(); }
int InGameCharacterController::GetCharacterTypeCount() const { return 1; }
int InGameCharacterController::GetCharacterCountAll(CharacterType characterType) const {
  // Counts in heroes of step 1, as each merge uses up three. Two of step 1, one of step 2 and one
  // of step 3 give 2 + 3 + 9 = 14.
  return GetCharacterCount(characterType, 1) + 3 * GetCharacterCount(characterType, 2) +
         9 * GetCharacterCount(characterType, 3);
}
int InGameCharacterController::GetBlankSlotCount() const {
  return int(std::count_if(slots_.begin(), slots_.end(), [](const InGameSlot* slot) { return !slot->CharacterController; }));
}
// Draws random heroes without repeats. If fewer than `count` stand on the board, it returns all of
// them.
std::vector<CharacterController*> InGameCharacterController::GetCharacterController(int count) const {
  std::vector<::CharacterController*> left = GetCharacters(), drawn;
  while (int(drawn.size()) < count && !left.empty()) {
    ::CharacterController* hero = Chance().Pick(left);
    drawn.push_back(hero);
    std::erase(left, hero);
  }
  return drawn;
}
CharacterController* InGameCharacterController::GetCharacterController(CharacterType characterType) const {
  for (::CharacterController* hero : GetCharacters())
    if (hero->CharacterType == characterType) return hero;
  return nullptr;
}

// Returns true if the hero still had an entry and removes it, so a second call returns false.
bool InGameCharacterController::UseActiveSkill(CharacterType characterType) {
  return std::erase(activeSkills_, characterType) > 0;
}
void InGameCharacterController::ActiveCharacterPassiveEffect() {
  for (const ::CharacterController* hero : GetCharacters())
    EffectManager::Generate(EffectType::CharacterPassiveGet, hero->Owner().WorldPosition());
}
void InGameCharacterController::RefreshItemBuff(bool active) {
  for (::CharacterController* hero : GetCharacters()) hero->Buff->SetActiveBerserk(active);
}

// ---- coming and merging ----

void InGameCharacterController::GenerateCharacter(CharacterType characterType, int step) {
  std::vector<InGameSlot*> blank;
  for (InGameSlot* slot : slots_)
    if (!slot->CharacterController) blank.push_back(slot);
  // On a full board nothing happens: no quest progress, no signal and no sound.
  if (blank.empty()) return;
  QuestManager::SendUserEventAction(UserEventType::HeroSpawn, 1);
  InGameSlot& slot = *Chance().Pick(blank);
  Put(slot, characterType, step);
  // Announced before the merge check, which may immediately replace this hero with one of a higher
  // step.
  Stage().News.heroCame(characterType);
  Stage().Delegate->SlotInfoChange.Execute();
  CheckCharacterMerge(characterType);
  SoundManager::ActiveSound(SoundType::InGame_LevelUp);
}

// Overwrites the slot's reference without giving back a previous hero. The caller has to pass a
// blank slot or return the old hero first, as Merge does.
void InGameCharacterController::Put(InGameSlot& slot, CharacterType characterType, int step) {
  slot.CharacterController = InGameCharacterManager::Instance()->Generate(characterType, step, slot.Place());
}

void InGameCharacterController::CheckCharacterMerge() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) CheckCharacterMerge(hero);
}

// Looks for trios of steps 1 and 2; step 3 is the top and stays. With two heroes of step 2 on the
// board, a third hero of step 1 sets off a chain: the trio becomes a step 2, which completes the
// next trio and becomes a step 3.
void InGameCharacterController::CheckCharacterMerge(CharacterType characterType) {
  for (int step = 1; step <= 2; ++step) {
    std::vector<InGameSlot*> equal;
    for (InGameSlot* slot : slots_)
      if (slot->CharacterController && slot->EnableMerge && slot->CharacterController->CharacterType == characterType &&
          slot->CharacterController->Step == step)
        equal.push_back(slot);
    for (; equal.size() >= 3; equal.erase(equal.begin(), equal.begin() + 3)) {
      // While this is false, merge checks skip the slot, and its hero can't be picked up or
      // swapped. The last slot of the trio keeps the merged hero; the other two become blank.
      equal[2]->EnableMerge = false;
      for (int i = 0; i < 2; ++i) {
        InGameCharacterManager::Instance()->Return(*equal[size_t(i)]->CharacterController);
        equal[size_t(i)]->CharacterController = nullptr;
      }
      Merge(*equal[2], characterType, step + 1);
    }
  }
}

void InGameCharacterController::Merge(InGameSlot& target, CharacterType characterType, int step) {
  InGameCharacterManager::Instance()->Return(*target.CharacterController);
  Put(target, characterType, step);
  // Enabled again before the check below, or the new hero wouldn't count towards the next trio.
  target.EnableMerge = true;
  QuestManager::SendUserEventAction(UserEventType::HeroEvolution, 1);
  Stage().Delegate->SlotInfoChange.Execute();
  if (step == 3) Stage().News.heroUpgraded(characterType);
  CheckCharacterMerge(characterType);
}

// ---- dragging ----

InGameSlot* InGameCharacterController::GetInGameSlot(Vec2 pixel) const {
  const Vec2 at = Stage().Camera->ToWorld(pixel);
  std::vector<Collider*> found;
  // The search circle can touch several slots, so the nearest one wins. Without a slot in reach
  // the result is null.
  GetWorld().GetOverlaps().InCircle(at, moveRayRadius, GetWorld().GetOverlaps().Mask("Slot"), found);
  InGameSlot* nearest = nullptr;
  for (const Collider* collider : found)
    if (InGameSlot* slot = collider->Owner().Get<InGameSlot>())
      if (!nearest || (slot->Place() - at).Length() < (nearest->Place() - at).Length()) nearest = slot;
  return nearest;
}

CharacterController* InGameCharacterController::GetCharacterControllerTouchPosition(Vec2 pixel) const {
  const InGameSlot* slot = GetInGameSlot(pixel);
  return slot ? slot->CharacterController.Get() : nullptr;
}

void InGameCharacterController::OnTouchDown(Vec2 pixel) {
  InGameSlot* slot = GetInGameSlot(pixel);
  // A blank slot or one in the middle of a merge can't start a drag.
  selected_ = over_ = slot && slot->CharacterController && slot->EnableMerge ? slot : nullptr;
  touchedAt_ = pixel;
}

void InGameCharacterController::OnTouchPress(Vec2 pixel) {
  // The hero may have left the slot since the touch began.
  if (!selected_ || !selected_->CharacterController) return;
  if (!isMoving_) {
    // Small movements count as a tap. The drag starts once the finger is more than moveDistance
    // pixels from the first touch.
    if ((pixel - touchedAt_).Length() <= moveDistance || !Stage().EnableUserAct()) return;
    // Set before the pause, because SetGameState checks it to tell this pause from others. In the
    // other order the pause would cancel the drag it belongs to.
    isMoving_ = true;
    Stage().SetGamePause();
  }
  // Moves only the hero's object; the slots change when the finger is lifted.
  selected_->CharacterController->Owner().SetWorldPosition(Stage().Camera->ToWorld(pixel));
  over_ = GetInGameSlot(pixel);
}

void InGameCharacterController::OnTouchUp(Vec2) {
  // Drop comes first because ReturnCharacter clears both slots. Away from a slot, over_ is null
  // and the hero goes back.
  if (isMoving_ && selected_ && over_) Drop(*selected_, *over_);
  ReturnCharacter();
}

bool InGameCharacterController::Drop(InGameSlot& from, InGameSlot& to) {
  if (&from == &to || !from.CharacterController || !from.EnableMerge || !to.EnableMerge) return false;
  // Also moves a hero to a blank slot, as one side may be null. The numbers of equal heroes stay
  // the same, so no merge check follows.
  std::swap(from.CharacterController, to.CharacterController);
  for (const InGameSlot* slot : {&from, &to})
    if (slot->CharacterController) slot->CharacterController->Owner().SetWorldPosition(slot->Place());
  Stage().Delegate->SlotInfoChange.Execute();
  return true;
}

void InGameCharacterController::ReturnCharacter() {
  if (selected_ && selected_->CharacterController)
    selected_->CharacterController->Owner().SetWorldPosition(selected_->Place());
  selected_ = over_ = nullptr;
  // Clears the flag before continuing, so that SetGameState no longer takes this for a running
  // drag. Without a drag the battle's state isn't touched.
  if (std::exchange(isMoving_, false)) Stage().SetGameContinue();
}

// ---- who did how much ----

void InGameCharacterController::AddCharacterDamageMeter(CharacterType characterType, int step, float realDamage) {
  meters_[{characterType, step}].damage += realDamage;
}
float InGameCharacterController::GetCharacterDamage() const {
  float sum = 0;
  for (const auto& [key, meter] : meters_) sum += meter.damage;
  return sum;
}
float InGameCharacterController::GetCharacterDamage(CharacterType characterType) const {
  float sum = 0;
  for (const auto& [key, meter] : meters_) sum += key.first == characterType ? meter.damage : 0;
  return sum;
}
// Returns 0 for a hero that has no entry or no time yet, which avoids a division by zero.
float InGameCharacterController::GetCharacterDPS(CharacterType characterType, int step) const {
  const auto found = meters_.find({characterType, step});
  return found == meters_.end() || found->second.time <= 0 ? 0 : found->second.damage / found->second.time;
}
void InGameCharacterController::Frame(float seconds) {
  // Each hero adds its own time, so the rate is per hero: two equal heroes with 600 damage in 10
  // seconds have 20 seconds together and 30 per second.
  for (const InGameSlot* slot : slots_)
    if (const ::CharacterController* hero = slot->CharacterController.Get())
      meters_[{hero->CharacterType, hero->Step}].time += seconds;
}
