// The heroes' places (slots), their merges, and how a finger drags them. A hero himself is a CharacterController
// (actors/hero.h).
//
// Three matching heroes of one step merge into the next: the first two leave at once, the last one stays until their
// sparks have arrived. Meanwhile its place counts for the next step already, and can neither be dragged nor dropped on.
#pragma once

#include <map>

#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class CharacterController;
class Effect_MergeTarget;

class InGameSlot : public Component {
 public:
  Vec2 GetPosition() const { return Owner().WorldPosition(); }
  bool IsBlank() const;
  bool Holds(CharacterType hero, int ofStep) const { return !IsBlank() && type == hero && step == ofStep; }

  Handle<::CharacterController> CharacterController;
  bool EnableMerge = true;  // false: a merge is under way here
  // What it counts as; of a merge, what will come.
  CharacterType type = CharacterType::None;
  int step = 0;
  int since = 0;  // who came first merges first
};

class InGameCharacterController : public InGameStageObject {
 public:
  static constexpr int heroesToMerge = 3;
  static constexpr int GetBaseHeroCount(int step) {
    return step > 1 ? heroesToMerge * GetBaseHeroCount(step - 1) : 1;
  }  // of step 1

  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  void GenerateCharacter(CharacterType characterType, int step);  // on a free place, if there is one
  void CheckCharacterMerge(CharacterType characterType);
  void CheckCharacterMerge();

  int GetCharacterCount(CharacterType characterType, int step) const;
  int GetCharacterCount() const;
  int GetCharacterTypeCount() const;                            // kinds that ever stood here
  int GetCharacterCountAll(CharacterType characterType) const;  // in heroes of step 1
  int GetMissingBaseHeroes(CharacterType characterType) const;  // of step 1, until one stands there at the top step
  int GetBlankSlotCount() const;
  bool AreMergesPaused() const;  // for a lesson
  std::vector<::CharacterController*> GetCharacters() const;
  std::vector<::CharacterController*> GetCharacterController(int count) const;  // so many, by chance
  ::CharacterController* GetCharacterController(CharacterType characterType) const;
  const std::vector<InGameSlot*>& Slots() const { return slots_; }

  bool UseActiveSkill(CharacterType characterType);  // false: it was used in this battle
  void ActiveCharacterPassiveEffect();
  void Cheer();  // all of them: the battle is won
  void RefreshItemBuff(bool active);

  // ---- dragging ----
  ::CharacterController* GetCharacterControllerTouchPosition(Vec2 pixel) const;  // whom a finger may take
  InGameSlot* GetInGameSlot(Vec2 pixel) const;
  void OnTouchDown(Vec2 pixel);
  void OnTouchPress(Vec2 pixel);
  void OnTouchUp(Vec2 pixel);
  bool Drop(InGameSlot& from, InGameSlot& to);  // a move or a swap
  void ReturnCharacter();
  bool IsMoveCharacter() const { return isMoving_; }
  const InGameSlot* Dragged() const { return isMoving_ ? selected_ : nullptr; }  // whose hero hangs on the finger
  const InGameSlot* Over() const { return isMoving_ ? over_ : nullptr; }         // where he would land

  // ---- who did how much: outlives merged heroes ----
  void AddCharacterDamageMeter(CharacterType characterType, int step, float realDamage);
  float GetCharacterDamage() const;
  float GetCharacterDamage(CharacterType characterType) const;
  float GetCharacterDPS(CharacterType characterType, int step) const;

  float moveRayRadius = 0.2f;  // around the finger
  float moveDistance = 8;      // pixels until a touch is a drag
  FIELDS(moveRayRadius, moveDistance)

 protected:
  void Frame(float seconds) override;
  void OnHidden() override;

 private:
  std::vector<InGameSlot*> Find(CharacterType characterType, int step) const;  // who came first is the first
  void Put(InGameSlot& slot, CharacterType characterType, int step);
  void Lift(bool isLifted);  // the dragged hero floats above all others
  void Take(InGameSlot& slot);
  void BeginMerge(InGameSlot& first, InGameSlot& second, InGameSlot& target);
  Effect_MergeTarget* ShowMergeMarker(InGameSlot& slot, int step, std::function<void()> merge = {});
  Routine MergeUnseen(InGameSlot& target);
  void Merge(InGameSlot& target);
  bool IsMovingOpen() const;
  struct Meter {
    float damage = 0, time = 0;
  };
  std::vector<InGameSlot*> slots_;
  std::map<std::pair<CharacterType, int>, Meter> meters_;
  std::vector<CharacterType> kinds_;         // that ever stood here
  std::vector<CharacterType> activeSkills_;  // that were not used yet
  int arrivals_ = 0;
  Subscription downSubscription_, pressSubscription_, upSubscription_;
  InGameSlot *selected_ = nullptr, *over_ = nullptr;
  Vec2 touchedAt_;
  bool isMoving_ = false;
};
