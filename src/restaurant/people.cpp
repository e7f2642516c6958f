/*
 * Carries guests and cooks through the parts of their life that they share: walking, sitting,
 * timed work and speech. SetTarget reserves a spot and sends the path agent there. Frame then
 * advances the timers, the hop and the walk, and on arrival hands over to the spot's ArriveNPC,
 * which may place him or seat him. Initialize has to come first, because the other methods use the
 * components it looks up, and Appear prepares him for each new visit.
 */
#include "restaurant/people.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/path.h"
#include "foundation/values/chance.h"
#include "media/scene_parts.h"
#include "playerdata/owned/relic_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"

namespace {
UpgradeAbilityType SpeedAbility(const NPCController& npc) {
  return npc.AsCustomer() ? UpgradeAbilityType::OG_Customer_MoveSpeed : UpgradeAbilityType::OG_Staff_MoveSpeed;
}

// Asks guests first, then cooks, and stops at the first match. The NPC who asks is among them, so
// `such` must exclude him where that matters.
bool IsAnybody(const std::function<bool(const NPCController&)>& such) {
  const OutGameStage& stage = *OutGameStage::Instance();
  return std::ranges::any_of(stage.Customer.Customers(), [&](const auto* guest) { return such(*guest); }) ||
         std::ranges::any_of(stage.Staff.Staff(), [&](const auto& cook) { return such(*cook.second); });
}
}  // namespace

void NPCController::Initialize() {
  agent_ = Owner().Get<PathAgent>();
  animator_ = Owner().Get<Animator>();
  figure_ = Owner().Get<Figure>();
  align_ = Owner().Get<AlignDepthPosition>();
  Listen(RelicManager::OnRefreshRelicAbility(SpeedAbility(*this)), [this](float bonus) { SetSpeed(bonus); });
}

// Leave comes first: a seated guest stands up in it, which sets hop_ to 1, and the reset below
// must have the last word.
void NPCController::Clear() {
  Leave();
  done_ = nullptr;
  food_ = CurrencyType::None;
  hop_ = 0;
  speech_.clear();
  speechOnTimer_ = speechResetTimer_ = 0;
  speechCount_ = 0;
}

void NPCController::SetSpeed(float bonus) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  // The bonus is a percentage: with 20, he walks at 120 / 100 = 1.2 times the default speed.
  speed_ = (AsCustomer() ? config.DefaultCustomerSpeed : config.DefaultStaffSpeed) * (100 + bonus) / 100;
}

void NPCController::Appear(Vec2 position, std::string_view figure) {
  SetFigure(figure);
  SetSpeed(RelicManager::GetRelicAbility(SpeedAbility(*this)));
  // Sit switches this off, and a guest cleared before his hop has ended never reaches the line in
  // Hop that switches it on again.
  align_->SetEnabled(true);
  TeleportTo(position);
  // Set directly, because SetState returns early if he is already Idle, and the animator would
  // then not be told.
  state_ = NPCState::Idle;
  animator_->SetNumber("State", int(state_));
}

void NPCController::SetFigure(std::string_view figure) { figure_->SetFigure(figure); }

void NPCController::SetState(NPCState state) {
  if (state == state_) return;
  state_ = state;
  animator_->SetNumber("State", int(state));
}

// ---- places ----

void NPCController::SetDirection(Direction direction) {
  // Up, Down and None keep the side to which he looked before.
  if (direction == Direction::Left || direction == Direction::Right) figure_->mirrored = direction == Direction::Left;
}

bool NPCController::IsMirrored() const { return figure_->mirrored; }

void NPCController::TeleportTo(Vec2 position) {
  agent_->Teleport(position);
  agent_->canMove = false;
  // Without this, the next step of a walk would be measured from the old place and could turn him
  // the wrong way.
  previousX_ = position.x;
}

// Sitting, he is drawn with the table, whatever his height.
void NPCController::Sit(Vec2 position, float depth) {
  align_->SetEnabled(false);
  seat_ = position;
  // Must be taken before TeleportTo, while he still stands beside the seat.
  beside_ = Owner().WorldPosition() - position;
  TeleportTo(position);
  isRising_ = false;
  hop_ = beside_.Length() < 1;  // whoever comes from further away has been here all the time
  // Shows the first position without waiting for a Frame: beside the seat if hop_ is 1, on it if
  // hop_ is 0.
  Hop(0);
  Owner().SetDepth(depth);
  SetState(NPCState::Sit);
}

// A hop takes 0.25 seconds. After 0.1 seconds hop_ is 0.6, so a guest sitting down is still 0.6 of
// the way from the seat, and one rising is 0.4 away. Both are lifted by 1.6 * 0.6 * 0.4 = 0.384;
// the peak is 0.4, halfway.
void NPCController::Hop(float seconds) {
  hop_ = std::max(hop_ - seconds / 0.25f, 0.f);
  const float way = isRising_ ? 1 - hop_ : hop_;
  Owner().SetWorldPosition(seat_ + beside_ * way + Vec2{0, 1.6f * way * (1 - way)});
  if (hop_ > 0 || !isRising_) return;
  align_->SetEnabled(true);
  agent_->canMove = true;
}

// His way begins beside the seat.
void NPCController::StandUp(Vec2 position) {
  beside_ = position - seat_;
  isRising_ = true;
  hop_ = 1;
  TeleportTo(position);
  SetState(NPCState::Idle);
}

void NPCController::Leave() {
  // CurrentTarget is already null when the spot is told, so a nested call finds nothing to leave.
  if (InteractObject* left = std::exchange(CurrentTarget, nullptr)) left->DeregistNPC(*this);
}

// Without a spot he only gives up his old one. With `move` false he is registered, but gets no
// path and no walking state.
void NPCController::SetTarget(InteractObject* spot, bool move) {
  Leave();
  if (!spot) return;
  spot->RegistNPC(*this);
  CurrentTarget = spot;
  if (!move) return;
  agent_->Go(spot->GetNPCPosition(*this));
  // A guest who has just risen in Leave waits here; Hop lets him walk once it ends. The path
  // starts beside the seat, so Hop(0) draws him on the seat again for the start of the hop.
  agent_->canMove = hop_ == 0;
  if (hop_ > 0) Hop(0);
  SetState(AsStaff() && food_ != CurrencyType::None ? NPCState::Deliver : NPCState::Move);
}

void NPCController::TeleportToRandomPosition() {
  agent_->Skip(GetRandom().Float());
  previousX_ = Owner().WorldPosition().x;
}

float NPCController::GetRemainingDistance() const {
  return agent_->HasArrived() ? 0 : (agent_->Path().back() - Owner().WorldPosition()).Length();
}

void NPCController::SetVisibility(float share) { figure_->tint = figure_->tint.WithAlpha(share); }

void NPCController::Arrive() {
  // Both lines must precede ArriveNPC, which may seat him or send him on, and would otherwise be
  // undone.
  agent_->canMove = false;
  SetState(NPCState::Idle);
  if (CurrentTarget) CurrentTarget->ArriveNPC(*this);
}

// ---- time ----

void NPCController::Work(float seconds, std::function<void()> done) {
  // New work replaces unfinished work, whose callback is then not called.
  worked_ = 0;
  workTime_ = seconds;
  done_ = std::move(done);
}

void NPCController::Frame(float seconds) {
  // Speeds up walking, animation and work. The hop and the speech timers use plain `seconds`.
  const float haste = OutGameStage::Instance()->SpeedUp();
  agent_->speed = speed_ * haste;
  animator_->speed = haste;
  if (speechOnTimer_ > 0 && (speechOnTimer_ -= seconds) <= 0) speech_.clear();
  if (!IsVisible()) speech_.clear();
  if (speechResetTimer_ > 0 && (speechResetTimer_ -= seconds) <= 0) speechCount_ = 0;
  if (hop_ > 0) Hop(seconds);
  if (agent_->canMove) {
    const float x = Owner().WorldPosition().x;
    // The small threshold keeps him from flickering between left and right while he walks straight
    // up or down.
    if (std::abs(x - previousX_) > 1e-4f) figure_->mirrored = x < previousX_;
    previousX_ = x;
    // Work that starts on arrival counts from the next Frame.
    if (agent_->HasArrived()) return Arrive();
  }
  if (!done_ || (worked_ += seconds * haste) < workTime_) return;
  // done_ is emptied before the call, because the callback may start new work, which clearing it
  // afterwards would erase.
  const std::function<void()> done = std::exchange(done_, nullptr);
  done();
}

// ---- what others see of him ----

void NPCController::SetFood(CurrencyType food) {
  food_ = food;
  foodSince_ = GetWorld().time.game;
}
float NPCController::FoodAge() const { return float(GetWorld().time.game - foodSince_); }
float NPCController::SpeechAge() const { return float(GetWorld().time.game - speechSince_); }

// Skips the checks of SetSpeech and replaces whatever he is saying, but Frame still silences him
// if he is not visible.
void NPCController::Say(std::string text) {
  speechOnTimer_ = 2 * GameConfigManager::Instance()->SpeechOnTime;  // news take longer than a joke
  speechSince_ = GetWorld().time.game;
  speech_ = std::move(text);
}

std::string PickLine(const std::string& talk) {
  const auto key = [&](int line) { return fmt::format("{}{:03}", talk, line); };
  // Counts up to the first missing key, without looking up 001. With 001, 002 and 004 in the
  // table, `lines` is 2.
  int lines = 1;
  while (Table_Language::Instance()->HasLanguage(key(lines + 1))) ++lines;
  return key(GetRandom().Int(1, lines + 1));
}

// Bubbles are low and half as wide as the room: the words of two who are so close would cover each other.
bool NPCController::IsNeighbourSpeaking() const {
  return IsAnybody([this](const NPCController& npc) {
    const Vec2 way = npc.Owner().WorldPosition() - Owner().WorldPosition();
    return &npc != this && !npc.Speech().empty() && std::abs(way.x) < 5.5f && std::abs(way.y) < 1.1f;
  });
}

// From beyond the edge, or still in the door, he would speak out of nowhere.
bool NPCController::IsVisible() const {
  const std::vector<Camera*>& cameras = Camera::All(GetWorld());
  // A guest who is partly faded counts as invisible. Without a camera, the tint alone decides.
  return figure_->tint.a == 255 &&
         (cameras.empty() || cameras.front()->VisibleArea().Contains(Owner().WorldPosition()));
}

bool NPCController::SetSpeech(bool isTouch, SpeechType type) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  // Only speech of his own accord has to wait for silence; a tap may interrupt him.
  if (!isTouch && (speechOnTimer_ > 0 || !IsVisible() || IsNeighbourSpeaking())) return false;
  speechOnTimer_ = config.SpeechOnTime;  // a sulk lasts as long as a line
  if (isTouch) {
    speechResetTimer_ = config.SpeechResetTime;
    // If AngrySpeechCount is 3, the third tap makes him angry. Each tap restarts the reset timer,
    // and until it runs out he starts no talk himself.
    if (++speechCount_ >= config.AngrySpeechCount) type = SpeechType::Angry;
  } else if (speechCount_ > 0) {
    return false;
  }
  std::string line;
  for (int tries = 0; tries < 5; ++tries) {  // a joke that still hangs in the air isn't told again
    const std::string key = SpeechKey(type);
    if (key.empty()) return false;
    line = Translate(key);
    // This includes his own current line. If all five picks are in use, the fifth is said anyway.
    if (!IsAnybody([&](const NPCController& npc) { return npc.Speech() == line; })) break;
  }
  speechSince_ = GetWorld().time.game;
  speech_ = std::move(line);
  return true;
}
