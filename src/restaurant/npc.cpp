/*
 * Moves, animates and times the guests and cooks, who share this base. SetTarget reserves a spot
 * and starts the walk, OnUpdate notices the arrival, and Arrive hands control to the spot, which
 * decides what comes next. StartWork stores a callback that OnUpdate runs when the time is over.
 * Sitting down and standing up are short jumps that block walking until they end. Speech is held
 * as text with a timer, and NPCs check each other through the stage so that bubbles don't overlap
 * or repeat.
 */
#include "restaurant/npc.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/path.h"
#include "foundation/values/game_random.h"
#include "media/template_components.h"
#include "playerdata/owned/relic_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"

namespace {
// Passed to UpdateJumpToOrFromSeat to set the position at once without moving the jump forward.
constexpr float noSecondsPassed = 0;

UpgradeAbilityType GetSpeedAbilityType(const NPCController& npc) {
  return npc.AsCustomer() ? UpgradeAbilityType::OG_Customer_MoveSpeed : UpgradeAbilityType::OG_Staff_MoveSpeed;
}

bool DoesAnyNPCMatch(const std::function<bool(const NPCController&)>& condition) {
  const OutGameStage& stage = *OutGameStage::Instance();
  return std::ranges::any_of(stage.Customer.Customers(), [&](const auto* customer) { return condition(*customer); }) ||
         std::ranges::any_of(stage.Staff.Staff(), [&](const auto& staff) { return condition(*staff.second); });
}
}  // namespace

void NPCController::Initialize() {
  agent_ = Owner().Get<PathAgent>();
  animator_ = Owner().Get<Animator>();
  figure_ = Owner().Get<Figure>();
  depthSorter_ = Owner().Get<AlignDepthPosition>();
  // Applies later changes of the bonus. Appear reads the present value itself.
  Listen(RelicManager::OnRefreshRelicAbility(GetSpeedAbilityType(*this)),
         [this](float bonusPercent) { SetSpeed(bonusPercent); });
}

void NPCController::Clear() {
  // Frees the reserved spot, so that others can use it.
  LeaveTarget();
  onWorkDone_ = nullptr;
  food_ = CurrencyType::None;
  remainingSeatJumpRatio_ = 0;
  speech_.clear();
  remainingSpeechSeconds_ = secondsUntilTapReset_ = 0;
  tapCount_ = 0;
}

void NPCController::SetSpeed(float bonusPercent) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  // The bonus is in percent: a speed of 2 with a bonus of 25 gives 2 * 125 / 100 = 2.5.
  speed_ = (AsCustomer() ? config.DefaultCustomerSpeed : config.DefaultStaffSpeed) * (100 + bonusPercent) / 100;
}

void NPCController::Appear(Vec2 position, std::string_view figureName) {
  SetFigure(figureName);
  SetSpeed(RelicManager::GetRelicAbility(GetSpeedAbilityType(*this)));
  depthSorter_->SetEnabled(true);
  TeleportTo(position);
  state_ = NPCState::Idle;
  // Set directly because SetState skips a state that is already stored, and the animator must get
  // its value in any case.
  animator_->SetIntParameter("State", int(state_));
}

void NPCController::SetFigure(std::string_view figureName) { figure_->SetArt(figureName); }

void NPCController::SetState(NPCState state) {
  if (state == state_) return;
  state_ = state;
  animator_->SetIntParameter("State", int(state));
}

// ---- positions ----

void NPCController::SetDirection(Direction direction) {
  // Other directions keep the present side, because the figure can only be mirrored left and
  // right.
  if (direction == Direction::Left || direction == Direction::Right) figure_->mirrored = direction == Direction::Left;
}

bool NPCController::IsMirrored() const { return figure_->mirrored; }

void NPCController::TeleportTo(Vec2 position) {
  agent_->Teleport(position);
  agent_->canMove = false;
  // Without this, the next update would take the teleport for a step and could turn the figure.
  previousX_ = position.x;
}

// Lets the guest jump onto a seat. While he sits, he is drawn at `depth`.
void NPCController::Sit(Vec2 seatPosition, float depth) {
  // The sorter must be off, or it could replace the fixed depth that is set below.
  depthSorter_->SetEnabled(false);
  seatPosition_ = seatPosition;
  // Measured before the teleport, since afterwards the distance to the seat would be 0.
  standingOffsetFromSeat_ = Owner().WorldPosition() - seatPosition;
  TeleportTo(seatPosition);
  isStandingUp_ = false;
  // This is false if the restaurant opens with this guest on his seat.
  const bool isNextToSeat = standingOffsetFromSeat_.Length() < 1;
  // A guest less than 1 unit away jumps for the full time. Any other guest appears on the seat at
  // once.
  remainingSeatJumpRatio_ = isNextToSeat ? 1 : 0;
  UpdateJumpToOrFromSeat(noSecondsPassed);
  Owner().SetDepth(depth);
  SetState(NPCState::Sit);
}

void NPCController::UpdateJumpToOrFromSeat(float seconds) {
  constexpr float jumpSeconds = 0.25f, maxJumpHeight = 0.4f;
  remainingSeatJumpRatio_ = std::max(remainingSeatJumpRatio_ - seconds / jumpSeconds, 0.f);
  // This is 0 on the seat, and 1 next to it.
  const float distanceFromSeatRatio = isStandingUp_ ? 1 - remainingSeatJumpRatio_ : remainingSeatJumpRatio_;
  // A parabola that is 0 at both ends and highest in the middle: a ratio of 0.5 gives 4 * 0.4 *
  // 0.5 * 0.5 = 0.4.
  const float jumpHeight = 4 * maxJumpHeight * distanceFromSeatRatio * (1 - distanceFromSeatRatio);
  Owner().SetWorldPosition(seatPosition_ + standingOffsetFromSeat_ * distanceFromSeatRatio + Vec2{0, jumpHeight});
  const bool hasStoodUp = isStandingUp_ && remainingSeatJumpRatio_ == 0;
  if (!hasStoodUp) return;
  // Only the end of standing up gives back depth sorting and walking. After sitting down, both
  // stay off.
  depthSorter_->SetEnabled(true);
  agent_->canMove = true;
}

// Lets the guest jump from his seat to `position`.
void NPCController::StandUp(Vec2 position) {
  standingOffsetFromSeat_ = position - seatPosition_;
  isStandingUp_ = true;
  remainingSeatJumpRatio_ = 1;
  // Moves the path agent to the floor first, so that a path requested during the jump starts there
  // and not on the seat.
  TeleportTo(position);
  SetState(NPCState::Idle);
}

void NPCController::LeaveTarget() {
  // CurrentTarget is already empty when the spot is told, so code that runs there sees an NPC
  // without a target.
  if (InteractObject* oldTarget = std::exchange(CurrentTarget, nullptr)) oldTarget->DeregistNPC(*this);
}

void NPCController::SetTarget(InteractObject* spot, bool mustWalk) {
  // The old spot is freed even if the new one is null, so a null target just means leaving.
  LeaveTarget();
  if (!spot) return;
  spot->RegistNPC(*this);
  CurrentTarget = spot;
  if (!mustWalk) return;
  agent_->GoTo(spot->GetNPCPosition(*this));
  const bool isJumpingToOrFromSeat = remainingSeatJumpRatio_ > 0;
  // The path is planned now, but a jumping guest starts to walk only when UpdateJumpToOrFromSeat
  // sets canMove at the end of the jump.
  agent_->canMove = !isJumpingToOrFromSeat;
  if (isJumpingToOrFromSeat) UpdateJumpToOrFromSeat(noSecondsPassed);
  const bool carriesDish = AsStaff() && food_ != CurrencyType::None;
  SetState(carriesDish ? NPCState::Deliver : NPCState::Move);
}

void NPCController::TeleportToRandomPosition() {
  agent_->SkipPartOfPath(GetRandom().Float());
  previousX_ = Owner().WorldPosition().x;
}

float NPCController::GetRemainingDistance() const {
  // The straight line to the end of the path, which can be shorter than the way still to walk.
  return agent_->HasArrived() ? 0 : (agent_->Path().back() - Owner().WorldPosition()).Length();
}

void NPCController::SetVisibility(float opacity) { figure_->tint = figure_->tint.WithAlpha(opacity); }

void NPCController::Arrive() {
  agent_->canMove = false;
  // Must come before ArriveNPC, so that a state set by the spot, such as sitting, isn't
  // overwritten.
  SetState(NPCState::Idle);
  if (CurrentTarget) CurrentTarget->ArriveNPC(*this);
}

// ---- work and time ----

void NPCController::StartWork(float seconds, std::function<void()> onDone) {
  workedSeconds_ = 0;
  totalWorkSeconds_ = seconds;
  onWorkDone_ = std::move(onDone);
}

void NPCController::OnUpdate(float seconds) {
  // Speeds up walking, animation and work, but not speech, taps or seat jumps. With a factor of 2,
  // work of 10 seconds takes 5.
  const float speedUp = OutGameStage::Instance()->SpeedUp();
  agent_->speed = speed_ * speedUp;
  animator_->speed = speedUp;
  // The time is lowered inside the condition, so the text is cleared once, in the frame in which
  // the time runs out.
  if (remainingSpeechSeconds_ > 0 && (remainingSpeechSeconds_ -= seconds) <= 0) speech_.clear();
  if (!IsVisible()) speech_.clear();
  if (secondsUntilTapReset_ > 0 && (secondsUntilTapReset_ -= seconds) <= 0) tapCount_ = 0;
  if (remainingSeatJumpRatio_ > 0) UpdateJumpToOrFromSeat(seconds);
  if (agent_->canMove) {
    const float x = Owner().WorldPosition().x;
    const bool hasMovedSideways = std::abs(x - previousX_) > 1e-4f;
    // The figure looks where it really moves. Tiny or purely vertical steps keep the present side,
    // so it doesn't flicker.
    if (hasMovedSideways) figure_->mirrored = x < previousX_;
    previousX_ = x;
    if (agent_->HasArrived()) return Arrive();
  }
  if (!IsWorking()) return;
  workedSeconds_ += seconds * speedUp;
  if (workedSeconds_ < totalWorkSeconds_) return;
  // The callback is taken out before it runs, so it can call StartWork for the next task without
  // that task being erased.
  const std::function<void()> onDone = std::exchange(onWorkDone_, nullptr);
  onDone();
}

// ---- speech and food ----

void NPCController::SetFood(CurrencyType food) {
  food_ = food;
  foodStart_ = GetWorld().time.game;
}
float NPCController::SecondsSinceFoodShown() const { return float(GetWorld().time.game - foodStart_); }
float NPCController::SecondsSinceSpeech() const { return float(GetWorld().time.game - speechStartTime_); }

// Says an important text. Its speech bubble stays twice as long as usual.
void NPCController::Say(std::string text) {
  remainingSpeechSeconds_ = 2 * GameConfigManager::Instance()->SpeechOnTime;
  speechStartTime_ = GetWorld().time.game;
  speech_ = std::move(text);
}

std::string PickSpeechKey(const std::string& keyPrefix) {
  // Numbers have three digits, such as 001 and 002. Counting stops at the first missing one, so
  // the texts must be numbered without a gap.
  const auto makeKey = [&](int number) { return fmt::format("{}{:03}", keyPrefix, number); };
  int speechCount = 1;
  while (Table_Language::Instance()->HasLanguage(makeKey(speechCount + 1))) ++speechCount;
  return makeKey(GetRandom().Int(1, speechCount + 1));
}

// Returns whether this NPC's speech bubble would overlap the speech bubble of another NPC.
bool NPCController::IsSpeakerNearby() const {
  constexpr Vec2 bubbleSize{5.5f, 1.1f};
  return DoesAnyNPCMatch([this, bubbleSize](const NPCController& npc) {
    const Vec2 offset = npc.Owner().WorldPosition() - Owner().WorldPosition();
    // Two boxes of equal size overlap if their centers are closer than one width and one height.
    const bool wouldBubblesOverlap = std::abs(offset.x) < bubbleSize.x && std::abs(offset.y) < bubbleSize.y;
    const bool isSpeaking = !npc.Speech().empty();
    return &npc != this && isSpeaking && wouldBubblesOverlap;
  });
}

// Returns whether this NPC is on the screen and opaque. Only visible NPCs can speak.
bool NPCController::IsVisible() const {
  const std::vector<Camera*>& cameras = Camera::All(GetWorld());
  const bool isOpaque = figure_->tint.a == 255;
  const bool isOnScreen = cameras.empty() || cameras.front()->VisibleArea().Contains(Owner().WorldPosition());
  return isOpaque && isOnScreen;
}

bool NPCController::SetSpeech(bool isCausedByTap, SpeechType type) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const bool canSpeak = remainingSpeechSeconds_ <= 0 && IsVisible() && !IsSpeakerNearby();
  // A tap always gets a try, even while this NPC or a neighbor is speaking.
  if (!isCausedByTap && !canSpeak) return false;
  remainingSpeechSeconds_ = config.SpeechOnTime;  // also delays the next attempt if the NPC says nothing now
  if (isCausedByTap) {
    // Each tap restarts this time, so only taps in quick succession add up. If AngrySpeechCount is
    // 3, the third one makes the NPC angry.
    secondsUntilTapReset_ = config.SpeechResetTime;
    ++tapCount_;
    if (tapCount_ >= config.AngrySpeechCount) type = SpeechType::Angry;
  } else if (tapCount_ > 0) {
    // After a tap, the NPC says nothing by himself until the taps are forgotten.
    return false;
  }
  std::string line;
  constexpr int maxTries = 5;
  // Looks for a line that nobody is saying now. After five tries the last one is used even if it
  // is a repetition, so the loop can't hang when there are few texts.
  for (int tries = 0; tries < maxTries; ++tries) {
    const std::string key = SpeechKey(type);
    if (key.empty()) return false;
    line = Translate(key);
    const bool isSaidByOther = DoesAnyNPCMatch([&](const NPCController& npc) { return npc.Speech() == line; });
    if (!isSaidByOther) break;
  }
  speechStartTime_ = GetWorld().time.game;
  speech_ = std::move(line);
  return true;
}
