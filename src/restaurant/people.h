// Everybody who walks about in the restaurant. What a guest or a cook wants stands in customer.h and staff.h; here is
// what they share: places, ways, work that takes its time, and speech. Bubbles and gauges only show what stands here.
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
ENUM(SpeechType, int, SPEECH_TYPES)  // None: whatever fits

// The key of any of the lines that the texts hold for a talk: "Speech_Angry_" and 001, 002, 003 ...
std::string PickLine(const std::string& talk);

class NPCController : public PoolItem {
 public:
  void Initialize() override;
  void Clear() override;
  virtual CustomerController* AsCustomer() { return nullptr; }
  virtual StaffController* AsStaff() { return nullptr; }
  const CustomerController* AsCustomer() const { return const_cast<NPCController*>(this)->AsCustomer(); }

  // ---- places ----
  void SetTarget(InteractObject* spot, bool move);  // leaves his place and takes that one; walks there, or is there
  void TeleportTo(Vec2 position);                   // at once
  void Sit(Vec2 position, float depth);
  void StandUp(Vec2 position);
  void TeleportToRandomPosition();  // somewhere on his way
  bool IsSitting() const { return state_ == NPCState::Sit || state_ == NPCState::Eat; }
  void SetDirection(Direction direction);
  bool IsMirrored() const;  // looks to the left
  InteractObject* CurrentTarget = nullptr;

  // ---- work ----
  void Work(float seconds, std::function<void()> done);
  bool IsWorking() const { return bool(done_); }
  float WorkRatio() const { return workTime_ > 0 ? worked_ / workTime_ : 1; }  // below 0 if he has yet to begin
  void SetWorked(float seconds) { worked_ = seconds; }
  float WorkTime() const { return workTime_; }

  // ---- what others see of him ----
  bool SetSpeech(bool isTouch, SpeechType type);  // false: he says nothing
  void Say(std::string text);
  const std::string& Speech() const { return speech_; }
  double SpeechSince() const { return speechSince_; }  // in game seconds of the world
  float SpeechAge() const;                             // seconds
  CurrencyType Food() const { return food_; }          // that he waits for, or carries
  float FoodAge() const;

 protected:
  void Appear(Vec2 position, std::string_view figure);
  void SetState(NPCState state);
  void SetFood(CurrencyType food);
  void SetFigure(std::string_view figure);
  void SetVisibility(float share);
  float GetRemainingDistance() const;                        // as the crow flies
  virtual std::string SpeechKey(SpeechType type) const = 0;  // "" if he has nothing to say
  void Frame(float seconds) override;

 private:
  bool IsNeighbourSpeaking() const;
  bool IsVisible() const;
  void SetSpeed(float bonus);  // in percent
  void Arrive();
  void Leave();
  void Hop(float seconds);
  PathAgent* agent_ = nullptr;
  Animator* animator_ = nullptr;
  Figure* figure_ = nullptr;
  AlignDepthPosition* align_ = nullptr;
  NPCState state_ = NPCState::Idle;
  float speed_ = 1, previousX_ = 0;
  Vec2 seat_, beside_;  // where he sits, and from where he hops there and back
  float hop_ = 0;       // what is left of it, as a share
  bool isRising_ = false;
  float worked_ = 0, workTime_ = 0;
  std::function<void()> done_;
  std::string speech_;
  double speechSince_ = 0;
  float speechOnTimer_ = 0, speechResetTimer_ = 0;
  int speechCount_ = 0;  // taps
  CurrencyType food_ = CurrencyType::None;
  double foodSince_ = 0;
};
