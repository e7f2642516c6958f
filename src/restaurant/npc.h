// NPCController is the common base class of guests (customer.h) and cooks (staff.h). Overlays (overlays.h) draw their
// speech bubbles and dishes.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/runtime/pool.h"
#include "restaurant/spots.h"

class AlignDepthPosition;
class Animator;
class Figure;
class PathAgent;

#define NPC_STATES(X) X(Idle, 0) X(Move, 1) X(Order, 2) X(Cook, 100) X(Deliver, 101) X(Sit, 200) X(Eat, 201)
ENUM(NPCState, int, NPC_STATES)

#define SPEECH_TYPES(X) \
  X(None, -1) X(Normal, 0) X(Eat, 1) X(Angry, 2) X(Wait01, 3) X(Wait02, 4) X(Wait03, 5) X(SoldOutFood, 6)
ENUM(SpeechType, int, SPEECH_TYPES)  // None: a type that fits what the guest or cook is doing

// Returns a random text key that begins with `keyPrefix`, such as "Speech_Angry_002".
std::string PickSpeechKey(const std::string& keyPrefix);

class NPCController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  virtual CustomerController* AsCustomer() { return nullptr; }
  virtual StaffController* AsStaff() { return nullptr; }
  const CustomerController* AsCustomer() const { return const_cast<NPCController*>(this)->AsCustomer(); }

  // ---- positions ----
  // Values of `mustWalk` in SetTarget.
  static constexpr bool byWalking = true, onlyReserve = false;
  // Frees the previous spot, and reserves `spot`. If `mustWalk` is true, the guest or cook walks to `spot`.
  void SetTarget(InteractObject* spot, bool mustWalk);
  void TeleportTo(Vec2 position);  // without a walk
  void Sit(Vec2 seatPosition, float depth);
  void StandUp(Vec2 position);
  void TeleportToRandomPosition();  // to a random point of the path to `CurrentTarget`
  bool IsSitting() const { return state_ == NPCState::Sit || state_ == NPCState::Eat; }
  void SetDirection(Direction direction);
  bool IsMirrored() const;  // whether the figure looks to the left
  InteractObject* CurrentTarget = nullptr;

  // ---- work ----
  void StartWork(float seconds, std::function<void()> onDone);
  bool IsWorking() const { return bool(onWorkDone_); }
  // Returns the progress of the work from 0 to 1, or a negative value before the work begins.
  float WorkRatio() const { return totalWorkSeconds_ > 0 ? workedSeconds_ / totalWorkSeconds_ : 1; }
  void SetWorkedSeconds(float seconds) { workedSeconds_ = seconds; }
  float GetTotalWorkSeconds() const { return totalWorkSeconds_; }

  // ---- speech and food ----
  // Values of `isCausedByTap` in SetSpeech.
  static constexpr bool causedByTap = true, notCausedByTap = false;
  // Says a random line of this type. Returns false if the guest or cook can't speak now.
  bool SetSpeech(bool isCausedByTap, SpeechType type);
  void Say(std::string text);
  const std::string& Speech() const { return speech_; }
  double SpeechStartTime() const { return speechStartTime_; }  // in game seconds
  float SecondsSinceSpeech() const;
  CurrencyType Food() const { return food_; }  // the dish for which the guest waits, or which the cook carries
  float SecondsSinceFoodShown() const;         // since the last change of Food()

 protected:
  void Appear(Vec2 position, std::string_view figureName);
  void SetState(NPCState state);
  void SetFood(CurrencyType food);
  void SetFigure(std::string_view figureName);
  void SetVisibility(float opacity);
  float GetRemainingDistance() const;  // in a straight line to the end of the path
  // Returns the text key of a random line, or "" if the guest or cook has nothing to say.
  virtual std::string SpeechKey(SpeechType type) const = 0;
  void OnUpdate(float seconds) override;

 private:
  bool IsSpeakerNearby() const;
  bool IsVisible() const;
  void SetSpeed(float bonusPercent);
  void Arrive();
  void LeaveTarget();
  void UpdateJumpToOrFromSeat(float seconds);
  PathAgent* agent_ = nullptr;
  Animator* animator_ = nullptr;
  Figure* figure_ = nullptr;
  AlignDepthPosition* depthSorter_ = nullptr;
  NPCState state_ = NPCState::Idle;
  float speed_ = 1, previousX_ = 0;
  // A guest jumps from `seatPosition_ + standingOffsetFromSeat_` onto his seat, and later back.
  Vec2 seatPosition_, standingOffsetFromSeat_;
  float remainingSeatJumpRatio_ = 0;  // 1 when the jump begins, 0 when it has ended
  bool isStandingUp_ = false;
  float workedSeconds_ = 0, totalWorkSeconds_ = 0;
  std::function<void()> onWorkDone_;
  std::string speech_;
  double speechStartTime_ = 0;
  float remainingSpeechSeconds_ = 0, secondsUntilTapReset_ = 0;
  int tapCount_ = 0;  // successive taps by the player; too many make the guest or cook angry
  CurrencyType food_ = CurrencyType::None;
  double foodStart_ = 0;
};
