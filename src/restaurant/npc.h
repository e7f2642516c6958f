// The common base of guests (customer.h) and cooks (staff.h): movement, work that takes time, and speech. Overlays
// (overlays.h) show the state that is stored here.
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
ENUM(SpeechType, int, SPEECH_TYPES)  // None: the person chooses a line that fits his state

// Returns the key of a random line. `talk` is the beginning of the keys, such as "Speech_Angry_" for
// "Speech_Angry_001", "Speech_Angry_002" and so on.
std::string PickLine(const std::string& talk);

class NPCController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  virtual CustomerController* AsCustomer() { return nullptr; }
  virtual StaffController* AsStaff() { return nullptr; }
  const CustomerController* AsCustomer() const { return const_cast<NPCController*>(this)->AsCustomer(); }

  // ---- positions ----
  // Leaves the current spot and takes this one; walks there if `move` is true.
  void SetTarget(InteractObject* spot, bool move);
  void TeleportTo(Vec2 position);  // without a walk
  void Sit(Vec2 position, float depth);
  void StandUp(Vec2 position);
  void TeleportToRandomPosition();  // to a random point of the path to the target
  bool IsSitting() const { return state_ == NPCState::Sit || state_ == NPCState::Eat; }
  void SetDirection(Direction direction);
  bool IsMirrored() const;  // whether the figure looks to the left
  InteractObject* CurrentTarget = nullptr;

  // ---- work ----
  void Work(float seconds, std::function<void()> onDone);
  bool IsWorking() const { return bool(onWorkDone_); }
  float WorkRatio() const { return workTime_ > 0 ? workedTime_ / workTime_ : 1; }  // negative if the work begins later
  void SetWorked(float seconds) { workedTime_ = seconds; }
  float WorkTime() const { return workTime_; }

  // ---- speech and food ----
  bool SetSpeech(bool isTouch, SpeechType type);  // says a random line; returns false if he can't speak now
  void Say(std::string text);
  const std::string& Speech() const { return speech_; }
  double SpeechSince() const { return speechStart_; }  // in game seconds
  float SpeechAge() const;                             // in seconds
  CurrencyType Food() const { return food_; }          // the dish that the guest waits for, or the cook carries
  float FoodAge() const;

 protected:
  void Appear(Vec2 position, std::string_view figureName);
  void SetState(NPCState state);
  void SetFood(CurrencyType food);
  void SetFigure(std::string_view figureName);
  void SetVisibility(float opacity);
  float GetRemainingDistance() const;  // in a straight line
  // Returns the key of a text, or "" if the person has nothing to say.
  virtual std::string SpeechKey(SpeechType type) const = 0;
  void Frame(float seconds) override;

 private:
  bool IsSpeakerNearby() const;
  bool IsVisible() const;
  void SetSpeed(float bonusPercent);
  void Arrive();
  void LeaveTarget();
  void Hop(float seconds);
  PathAgent* agent_ = nullptr;
  Animator* animator_ = nullptr;
  Figure* figure_ = nullptr;
  AlignDepthPosition* align_ = nullptr;
  NPCState state_ = NPCState::Idle;
  float speed_ = 1, previousX_ = 0;
  Vec2 seat_, hopOffset_;   // his seat, and the offset of the point next to it, from and to which he hops
  float remainingHop_ = 0;  // from 1 (begins) to 0 (has ended)
  bool isStandingUp_ = false;
  float workedTime_ = 0, workTime_ = 0;
  std::function<void()> onWorkDone_;
  std::string speech_;
  double speechStart_ = 0;
  float speechTimer_ = 0, tapResetTimer_ = 0;
  int tapCount_ = 0;  // in a row; after some taps he gets angry
  CurrencyType food_ = CurrencyType::None;
  double foodStart_ = 0;
};
