// The board: the slots on which the heroes stand. InGameCharacterController merges heroes and lets the player drag them
// to other slots. The heroes are CharacterControllers (actors/hero.h).
//
// Three heroes of the same type and step merge into one hero of the next step. The two oldest heroes disappear at once
// and send sparks to the third hero. When the sparks arrive, the hero of the next step replaces the third hero. During
// the merge, the slot of the third hero already has the next step in InGameSlot::step. The player can't drag this hero,
// and can't drop another hero on him.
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
  bool HasHero(CharacterType hero, int atStep) const { return !IsBlank() && type == hero && step == atStep; }

  Handle<::CharacterController> CharacterController;
  bool EnableMerge = true;  // false while the hero in this slot is merging
  // The hero's type and step. When a merge begins, `step` changes at once, before the new hero appears.
  CharacterType type = CharacterType::None;
  int step = 0;
  int placementOrder = 0;  // lower for older heroes, which merge first
};

class InGameCharacterController : public InGameStageObject {
 public:
  static constexpr int heroesPerMerge = 3;
  // Returns how many heroes of step 1 are needed for a hero of this step: 1, 3 or 9.
  static constexpr int GetStep1HeroesPerHero(int step) {
    return step > 1 ? heroesPerMerge * GetStep1HeroesPerHero(step - 1) : 1;
  }

  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;

  // Adds a hero to a random free slot. Does nothing if the board is full.
  void GenerateCharacter(CharacterType characterType, int step);
  // Starts all possible merges of heroes of this type.
  void CheckCharacterMerge(CharacterType characterType);
  void CheckCharacterMerge();  // starts all possible merges

  int GetCharacterCount(CharacterType characterType, int step) const;
  int GetCharacterCount() const;
  // Returns how many types of heroes have been on the board in this battle.
  int GetCharacterTypeCount() const;
  // Returns the number of heroes of this type. A hero of step 2 counts as 3 heroes, and a hero of step 3 as 9.
  int GetCharacterCountAll(CharacterType characterType) const;
  // Returns how many more heroes of step 1 the player needs for a hero of step 3, the highest step.
  int CountStep1HeroesMissingForMaxStep(CharacterType characterType) const;
  int GetBlankSlotCount() const;
  bool AreMergesPaused() const;  // returns true while a tutorial explains merging
  std::vector<::CharacterController*> GetCharacters() const;
  // Returns `count` random heroes, or all heroes if there are fewer.
  std::vector<::CharacterController*> GetCharacterController(int count) const;
  ::CharacterController* GetCharacterController(CharacterType characterType) const;
  const std::vector<InGameSlot*>& GetSlots() const { return slots_; }

  // Marks the hero's active skill as used. Returns false if the active skill was already used in this battle.
  bool UseActiveSkill(CharacterType characterType);
  void ActiveCharacterPassiveEffect();  // plays an effect on all heroes when the player gains a passive skill
  void Cheer();                         // plays the victory animation of all heroes
  void RefreshItemBuff(bool active);    // starts or ends the bonus of InGameItem_Berserk for all heroes

  // ---- dragging ----
  // Returns the hero at this point of the screen. Returns null if there is no hero, or if the player can't move heroes
  // in this battle.
  ::CharacterController* GetCharacterControllerTouchPosition(Vec2 pixel) const;
  InGameSlot* GetInGameSlot(Vec2 pixel) const;
  void OnTouchDown(Vec2 pixel);
  void OnTouchPress(Vec2 pixel);
  void OnTouchUp(Vec2 pixel);
  // Moves the hero to another slot. If both slots have a hero, the heroes swap places. Returns false if a hero can't be
  // moved.
  bool MoveOrSwapHeroes(InGameSlot& from, InGameSlot& to);
  void ReturnCharacter();  // ends the drag and puts the hero back into his slot
  bool IsMoveCharacter() const { return isDragging_; }
  // Returns the slot from which the dragged hero comes. Returns null if no hero is dragged.
  const InGameSlot* GetDraggedSlot() const { return isDragging_ ? draggedSlot_ : nullptr; }
  // Returns the slot on which the dragged hero would land now, or null.
  const InGameSlot* GetTargetSlot() const {
    return isDragging_ && targetSlot_ && targetSlot_->EnableMerge ? targetSlot_ : nullptr;
  }

  // ---- damage meter: the damage of all heroes in this battle, also of those who have merged ----
  void AddCharacterDamageMeter(CharacterType characterType, int step, float realDamage);
  float GetCharacterDamage() const;
  float GetCharacterDamage(CharacterType characterType) const;
  float GetCharacterDPS(CharacterType characterType, int step) const;

  float touchRadius = 0.2f;    // how far from a slot a touch still counts for this slot, in units
  float moveDistance = 0.45f;  // how far a finger must move to start a drag, in units
  FIELDS(touchRadius, moveDistance)

 protected:
  void OnUpdate(float seconds) override;
  void OnHidden() override;

 private:
  // Returns the slots of all heroes with this type and step, sorted from the oldest hero to the newest.
  std::vector<InGameSlot*> FindSlotsWithHero(CharacterType characterType, int step) const;
  void PlaceHero(InGameSlot& slot, CharacterType characterType, int step);
  void SetDraggedHeroRaised(bool isRaised);  // true: the dragged hero is larger, and in front of all others
  void RemoveHero(InGameSlot& slot);
  void BeginMerge(InGameSlot& firstSource, InGameSlot& secondSource, InGameSlot& target);
  Effect_MergeTarget* ShowNewOrMergingHeroEffect(InGameSlot& slot, int step, std::function<void()> finishMerge = {});
  Routine MergeWithoutEffect(InGameSlot& target);
  void FinishMerge(InGameSlot& target);
  bool CanMoveHeroes() const;
  InGameSlot* FindSlotAt(Vec2 position) const;  // a position in the world
  InGameSlot* FindSlotOfTouchedHero(Vec2 pixel) const;
  struct Meter {
    float damage = 0, secondsOnBoard = 0;
  };
  std::vector<InGameSlot*> slots_;
  std::map<std::pair<CharacterType, int>, Meter> damageMeters_;  // for each type and step
  std::vector<CharacterType> seenHeroTypes_;                // the heroes that have been on the board in this battle
  std::vector<CharacterType> heroesWithUnusedActiveSkill_;  // the heroes whose active skill can still be used
  int placementCount_ = 0;
  Subscription downSubscription_, pressSubscription_, upSubscription_;
  InGameSlot *draggedSlot_ = nullptr, *targetSlot_ = nullptr;
  Vec2 touchStart_;  // the point in the world where the finger went down
  bool isDragging_ = false;
};
