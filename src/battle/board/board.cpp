#include "battle/board/board.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "battle/stage/managers.h"
#include "engine/world/overlap.h"
#include "foundation/values/chance.h"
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
  slots_ = Owner().All<InGameSlot>(true);
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (Table_Skill::Instance()->GetFinisher(hero)) activeSkills_.push_back(hero);
}

void InGameCharacterController::Clear() {
  ReturnCharacter();
  for (InGameSlot* slot : slots_) Take(*slot);
  meters_.clear();
}

// The battle is left; another finger may still come down in the same frame.
void InGameCharacterController::OnHidden() { downSubscription_.End(), pressSubscription_.End(), upSubscription_.End(); }

void InGameCharacterController::SetGameState(InGameState command) {
  for (::CharacterController* hero : GetCharacters()) hero->SetGameState(command);
  if (isMoving_ && command != InGameState::GameEnd) return;  // the drag itself pauses the battle
  downSubscription_.End(), pressSubscription_.End(), upSubscription_.End();
  if (command == InGameState::GamePause || command == InGameState::GameEnd) return ReturnCharacter();
  if (!InputManager::IsInstance()) return;
  InputManager& input = *InputManager::Instance();
  downSubscription_ = input.AddListener(M1_Down, [this](Vec2 pixel) { OnTouchDown(pixel); });
  pressSubscription_ = input.AddListener(M1_Press, [this](Vec2 pixel) { OnTouchPress(pixel); });
  upSubscription_ = input.AddListener(M1_Up, [this](Vec2 pixel) { OnTouchUp(pixel); });
}

// ---- who stands here ----

std::vector<CharacterController*> InGameCharacterController::GetCharacters() const {
  std::vector<::CharacterController*> heroes;
  for (const InGameSlot* slot : slots_)
    if (slot->CharacterController) heroes.push_back(slot->CharacterController.Get());
  return heroes;
}

std::vector<InGameSlot*> InGameCharacterController::Find(CharacterType characterType, int step) const {
  std::vector<InGameSlot*> found;
  for (InGameSlot* slot : slots_)
    if (slot->Holds(characterType, step)) found.push_back(slot);
  std::sort(found.begin(), found.end(), [](const InGameSlot* a, const InGameSlot* b) { return a->since < b->since; });
  return found;
}

int InGameCharacterController::GetCharacterCount(CharacterType characterType, int step) const {
  return int(std::count_if(slots_.begin(), slots_.end(),
                           [&](const InGameSlot* slot) { return slot->Holds(characterType, step); }));
}
int InGameCharacterController::GetCharacterCount() const { return int(slots_.size()) - GetBlankSlotCount(); }
int InGameCharacterController::GetCharacterTypeCount() const { return int(kinds_.size()); }
int InGameCharacterController::GetCharacterCountAll(CharacterType characterType) const {
  int copies = 0;
  for (const InGameSlot* slot : slots_)
    if (!slot->IsBlank() && slot->type == characterType) copies += GetBaseHeroCount(slot->step);
  return copies;
}
int InGameCharacterController::GetMissingBaseHeroes(CharacterType characterType) const {
  return GetBaseHeroCount(topStep) - GetCharacterCountAll(characterType);
}
bool InGameCharacterController::AreMergesPaused() const {
  return Stage().Events.areMergesPaused && Stage().Events.areMergesPaused();
}
int InGameCharacterController::GetBlankSlotCount() const {
  return int(std::count_if(slots_.begin(), slots_.end(), [](const InGameSlot* slot) { return slot->IsBlank(); }));
}
std::vector<CharacterController*> InGameCharacterController::GetCharacterController(int count) const {
  std::vector<::CharacterController*> left = GetCharacters(), drawn;
  while (int(drawn.size()) < count && !left.empty()) {
    ::CharacterController* hero = GetRandom().Pick(left);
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

bool InGameCharacterController::UseActiveSkill(CharacterType characterType) {
  return std::erase(activeSkills_, characterType) > 0;
}
void InGameCharacterController::ActiveCharacterPassiveEffect() {
  for (const ::CharacterController* hero : GetCharacters())
    EffectManager::Generate(EffectType::CharacterPassiveGet, hero->Owner().WorldPosition());
  SoundManager::ActiveSound(SoundType::InGame_LevelUp);
}
void InGameCharacterController::Cheer() {
  float speed = 1;
  for (::CharacterController* hero : GetCharacters()) {
    hero->State->Cheer(speed);
    speed = speed > 1.1f ? 0.85f : speed + 0.07f;  // a crowd doesn't hop in step
  }
}
void InGameCharacterController::RefreshItemBuff(bool active) {
  for (::CharacterController* hero : GetCharacters()) hero->Buff->SetActiveBerserk(active);
}

// ---- coming and merging ----

void InGameCharacterController::GenerateCharacter(CharacterType characterType, int step) {
  std::vector<InGameSlot*> blank;
  for (InGameSlot* slot : slots_)
    if (slot->IsBlank()) blank.push_back(slot);
  if (blank.empty()) return;
  QuestManager::SendUserEventAction(UserEventType::HeroSpawn, 1);
  InGameSlot& slot = *GetRandom().Pick(blank);
  // First, as all heroes count the kinds anew when he appears.
  if (std::find(kinds_.begin(), kinds_.end(), characterType) == kinds_.end()) kinds_.push_back(characterType);
  Put(slot, characterType, step);
  Stage().Events.heroSpawned.Emit(characterType);
  Stage().Delegate->SlotInfoChange.Emit();
  if (GetCharacterCount(characterType, step) < heroesToMerge)
    ShowMergeMarker(slot, step);
  else
    CheckCharacterMerge(characterType);
  SoundManager::ActiveSound(SoundType::InGame_LevelUp);
}

void InGameCharacterController::Put(InGameSlot& slot, CharacterType characterType, int step) {
  slot.CharacterController = InGameCharacterManager::Instance()->Generate(characterType, step, slot.GetPosition());
  slot.type = characterType;
  slot.step = step;
  slot.since = ++arrivals_;
  slot.EnableMerge = true;
}

void InGameCharacterController::Take(InGameSlot& slot) {
  if (&slot == selected_) ReturnCharacter();  // a merge that began before takes him from the finger
  if (slot.CharacterController) InGameCharacterManager::Instance()->Return(*slot.CharacterController);
  slot.CharacterController = nullptr;
}

void InGameCharacterController::CheckCharacterMerge() {
  for (const CharacterType characterType : std::vector(kinds_)) CheckCharacterMerge(characterType);
}

void InGameCharacterController::CheckCharacterMerge(CharacterType characterType) {
  if (AreMergesPaused()) return;
  for (int step = 1; step < topStep; ++step) {
    std::vector<InGameSlot*> equal = Find(characterType, step);
    std::erase_if(equal, [](const InGameSlot* slot) { return !slot->EnableMerge; });
    for (size_t i = 0; i + 2 < equal.size(); i += 3) BeginMerge(*equal[i], *equal[i + 1], *equal[i + 2]);
  }
}

void InGameCharacterController::BeginMerge(InGameSlot& first, InGameSlot& second, InGameSlot& target) {
  target.EnableMerge = false;
  const int step = target.step++;
  target.since = ++arrivals_;
  Take(first), Take(second);
  Stage().Delegate->SlotInfoChange.Emit();
  Effect_MergeTarget* marker = ShowMergeMarker(target, step, [this, slot = Handle(target)] {
    if (slot) Merge(*slot);
  });
  if (!marker) return void(Start(MergeUnseen(target)));
  for (const InGameSlot* from : {&first, &second})
    if (!EffectManager::Generate<Effect_Merge>(EffectType::CharacterMerge, from->GetPosition(), from->GetPosition(),
                                               target.CharacterController->Center(), marker))
      marker->ArriveMergeEffect();
}

// Over who has come or grows; the rest of the board must not wait for looks that are missing.
Effect_MergeTarget* InGameCharacterController::ShowMergeMarker(InGameSlot& slot, int step,
                                                               std::function<void()> merge) {
  MergeSlot place;
  place.hero = [slot = Handle(slot)]() -> Object* {
    return slot && slot->CharacterController ? &slot->CharacterController->Owner() : nullptr;
  };
  place.merge = std::move(merge);
  place.isQuick = [this, slot = Handle(slot), step] {
    return slot && step == 1 && GetCharacterCount(slot->type, 2) == 2;
  };
  return EffectManager::Generate<Effect_MergeTarget>(EffectType::CharacterMergeTarget, slot.GetPosition(),
                                                     std::move(place), step);
}

Routine InGameCharacterController::MergeUnseen(InGameSlot& target) {
  co_await NextFrame();
  Merge(target);
}

void InGameCharacterController::Merge(InGameSlot& target) {
  const CharacterType characterType = target.type;
  const int step = target.step, since = target.since;
  QuestManager::SendUserEventAction(UserEventType::HeroEvolution, 1);
  Take(target);
  Put(target, characterType, step);
  target.since = since;
  Stage().Delegate->SlotInfoChange.Emit();
  CheckCharacterMerge(characterType);
  SoundManager::ActiveSound(SoundType::InGame_Evolution);
  if (step < topStep || Stage().IsOver) return;
  Stage().Exp->DelayChoices(1.8f);  // his banner
  Stage().Events.heroUpgraded.Emit(characterType);
}

// ---- dragging ----

InGameSlot* InGameCharacterController::GetInGameSlot(Vec2 pixel) const {
  const Vec2 at = Stage().Camera->ToWorld(pixel);
  std::vector<Collider*> found;
  GetWorld().GetOverlaps().InCircle(at, moveRayRadius, GetWorld().GetOverlaps().Mask("Slot"), found);
  InGameSlot* nearest = nullptr;
  for (const Collider* collider : found)
    if (InGameSlot* slot = collider->Owner().Get<InGameSlot>())
      if (!nearest || (slot->GetPosition() - at).Length() < (nearest->GetPosition() - at).Length()) nearest = slot;
  return nearest;
}

// Heroes can be moved from a certain level on, and not in every kind of battle. Until then a tap on them is one on the
// field.
bool InGameCharacterController::IsMovingOpen() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const auto& types = config.MoveCharacterOpenStageTypeList;
  return std::find(types.begin(), types.end(), Stage().Setup.stageType) != types.end() &&
         Stage().StageLevel() >= config.MoveCharacter_OpenStageLevel &&
         UserDataManager::Level() >= config.MoveCharacter_OpenUserLevel;
}

CharacterController* InGameCharacterController::GetCharacterControllerTouchPosition(Vec2 pixel) const {
  const InGameSlot* slot = IsMovingOpen() ? GetInGameSlot(pixel) : nullptr;
  return slot ? slot->CharacterController.Get() : nullptr;
}

void InGameCharacterController::OnTouchDown(Vec2 pixel) {
  if (isMoving_) ReturnCharacter();  // the end of that touch was lost
  if (!GetCharacterControllerTouchPosition(pixel)) return;
  InGameSlot* slot = GetInGameSlot(pixel);
  selected_ = over_ = slot->EnableMerge ? slot : nullptr;
  touchedAt_ = pixel;
}

void InGameCharacterController::OnTouchPress(Vec2 pixel) {
  if (!selected_ || !selected_->CharacterController) return;
  if (!isMoving_) {
    if ((pixel - touchedAt_).Length() <= moveDistance || !Stage().EnableUserAct()) return;
    isMoving_ = true;
    Stage().SetGamePause();
    Lift(true);
  }
  selected_->CharacterController->Owner().SetWorldPosition(Stage().Camera->ToWorld(pixel));
  over_ = GetInGameSlot(pixel);
}

void InGameCharacterController::OnTouchUp(Vec2) {
  if (isMoving_ && selected_ && over_) {
    Lift(false);
    if (Drop(*selected_, *over_)) selected_ = over_;
  }
  ReturnCharacter();
}

bool InGameCharacterController::Drop(InGameSlot& from, InGameSlot& to) {
  if (&from == &to || !from.CharacterController || !from.EnableMerge || !to.EnableMerge) return false;
  std::swap(from.CharacterController, to.CharacterController);
  std::swap(from.type, to.type), std::swap(from.step, to.step), std::swap(from.since, to.since);
  for (const InGameSlot* slot : {&from, &to})
    if (slot->CharacterController) slot->CharacterController->Owner().SetWorldPosition(slot->GetPosition());
  Stage().Delegate->SlotInfoChange.Emit();
  return true;
}

void InGameCharacterController::Lift(bool isLifted) {
  if (!selected_ || !selected_->CharacterController) return;
  Object& hero = selected_->CharacterController->Owner();
  hero.SetScale(isLifted ? 1.2f : 1);
  if (Visual* look = hero.Get<Visual>()) look->layer = isLifted ? "Touch" : "Hero";
}

void InGameCharacterController::ReturnCharacter() {
  if (isMoving_) Lift(false);
  if (selected_ && selected_->CharacterController)
    selected_->CharacterController->Owner().SetWorldPosition(selected_->GetPosition());
  selected_ = over_ = nullptr;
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
float InGameCharacterController::GetCharacterDPS(CharacterType characterType, int step) const {
  const auto found = meters_.find({characterType, step});
  return found == meters_.end() || found->second.time <= 0 ? 0 : found->second.damage / found->second.time;
}
void InGameCharacterController::Frame(float seconds) {
  for (const InGameSlot* slot : slots_)
    if (const ::CharacterController* hero = slot->CharacterController.Get())
      meters_[{hero->CharacterType, hero->Step}].time += seconds;
}
