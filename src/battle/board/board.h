// The board: the slots on which the heroes stand, how heroes merge, and how the player drags them. The heroes are
// CharacterControllers (actors/hero.h).
//
// Three heroes of the same type and step merge into one of the next step. The first two are removed at once; the last
// one is replaced when their sparks have reached it. Until then, his slot already counts as a hero of the next step,
// but he can't be dragged, and no hero can be dropped on him.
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
  // The hero's type and step. During a merge, the step is that of the result.
  CharacterType type = CharacterType::None;
  int step = 0;
  int arrivalNumber = 0;  // a number that grows with each new hero; the oldest heroes merge first
};

class InGameCharacterController : public InGameStageObject {
 public:
  static constexpr int heroesToMerge = 3;
  // How many heroes of step 1 are needed for a hero of this step.
  static constexpr int GetBaseHeroCount(int step) { return step > 1 ? heroesToMerge * GetBaseHeroCount(step - 1) : 1; }

  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  // Adds a hero to a random free slot; does nothing if the board is full.
  void GenerateCharacter(CharacterType characterType, int step);
  // Starts the merges of this hero that are possible; without a parameter, of all heroes.
  void CheckCharacterMerge(CharacterType characterType);
  void CheckCharacterMerge();

  int GetCharacterCount(CharacterType characterType, int step) const;
  int GetCharacterCount() const;
  // How many different heroes have been on the board in this battle.
  int GetCharacterTypeCount() const;
  // Counts a merged hero as the heroes of step 1 from which it was made.
  int GetCharacterCountAll(CharacterType characterType) const;
  // How many heroes of step 1 are missing to a hero of the top step.
  int GetMissingBaseHeroes(CharacterType characterType) const;
  int GetBlankSlotCount() const;
  bool AreMergesPaused() const;  // while a tutorial explains merging
  std::vector<::CharacterController*> GetCharacters() const;
  std::vector<::CharacterController*> GetCharacterController(int count) const;  // `count` random heroes, or fewer
  ::CharacterController* GetCharacterController(CharacterType characterType) const;
  const std::vector<InGameSlot*>& GetSlots() const { return slots_; }

  // Marks the hero's finisher as used; false if it was used in this battle before.
  bool UseActiveSkill(CharacterType characterType);
  void ActiveCharacterPassiveEffect();  // shows on all heroes that a passive skill was gained
  void Cheer();                         // plays the victory animation of all heroes
  void RefreshItemBuff(bool active);    // starts or ends the sauce that makes all heroes stronger

  // ---- dragging ----
  // The hero at this point, or null; null, too, if heroes can't be moved yet.
  ::CharacterController* GetCharacterControllerTouchPosition(Vec2 pixel) const;
  InGameSlot* GetInGameSlot(Vec2 pixel) const;
  void OnTouchDown(Vec2 pixel);
  void OnTouchPress(Vec2 pixel);
  void OnTouchUp(Vec2 pixel);
  // Moves the hero, or swaps two heroes; false if one of them can't be moved.
  bool MoveOrSwapHeroes(InGameSlot& from, InGameSlot& to);
  void ReturnCharacter();  // ends the drag and puts the hero back into his slot
  bool IsMoveCharacter() const { return isMoving_; }
  // The slot of the dragged hero, or null.
  const InGameSlot* GetDraggedSlot() const { return isMoving_ ? draggedSlot_ : nullptr; }
  // The slot under the finger, or null.
  const InGameSlot* GetTargetSlot() const { return isMoving_ ? targetSlot_ : nullptr; }

  // ---- damage meter; it keeps the damage of heroes that have merged ----
  void AddCharacterDamageMeter(CharacterType characterType, int step, float realDamage);
  float GetCharacterDamage() const;
  float GetCharacterDamage(CharacterType characterType) const;
  float GetCharacterDPS(CharacterType characterType, int step) const;

  float moveRayRadius = 0.2f;  // units around the finger in which a slot is found
  float moveDistance = 8;      // pixels that a touch has to move to become a drag
  FIELDS(moveRayRadius, moveDistance)

 protected:
  void Frame(float seconds) override;
  void OnHidden() override;

 private:
  std::vector<InGameSlot*> FindSlots(CharacterType characterType, int step) const;  // sorted by age, the oldest first
  void PlaceHero(InGameSlot& slot, CharacterType characterType, int step);
  void SetRaised(bool isRaised);  // shows the dragged hero larger and in front of all others
  void RemoveHero(InGameSlot& slot);
  void BeginMerge(InGameSlot& first, InGameSlot& second, InGameSlot& target);
  Effect_MergeTarget* ShowMergeMarker(InGameSlot& slot, int step, std::function<void()> merge = {});
  Routine MergeWithoutEffect(InGameSlot& target);
  void Merge(InGameSlot& target);
  bool CanMoveHeroes() const;
  struct Meter {
    float damage = 0, time = 0;
  };
  std::vector<InGameSlot*> slots_;
  std::map<std::pair<CharacterType, int>, Meter> meters_;
  std::vector<CharacterType> seenTypes_;        // the heroes that have been on the board in this battle
  std::vector<CharacterType> unusedFinishers_;  // the heroes whose finisher can still be used
  int arrivalCount_ = 0;
  Subscription downSubscription_, pressSubscription_, upSubscription_;
  InGameSlot *draggedSlot_ = nullptr, *targetSlot_ = nullptr;
  Vec2 touchStart_;
  bool isMoving_ = false;
};
