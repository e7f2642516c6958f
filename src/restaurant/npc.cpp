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
UpgradeAbilityType GetSpeedAbility(const NPCController& npc) {
  return npc.AsCustomer() ? UpgradeAbilityType::OG_Customer_MoveSpeed : UpgradeAbilityType::OG_Staff_MoveSpeed;
}

bool HasPerson(const std::function<bool(const NPCController&)>& matches) {
  const OutGameStage& stage = *OutGameStage::Instance();
  return std::ranges::any_of(stage.Customer.Customers(), [&](const auto* guest) { return matches(*guest); }) ||
         std::ranges::any_of(stage.Staff.Staff(), [&](const auto& cook) { return matches(*cook.second); });
}
}  // namespace

void NPCController::Initialize() {
  agent_ = Owner().Get<PathAgent>();
  animator_ = Owner().Get<Animator>();
  figure_ = Owner().Get<Figure>();
  align_ = Owner().Get<AlignDepthPosition>();
  Listen(RelicManager::OnRefreshRelicAbility(GetSpeedAbility(*this)),
         [this](float bonusPercent) { SetSpeed(bonusPercent); });
}

void NPCController::Clear() {
  LeaveTarget();
  onWorkDone_ = nullptr;
  food_ = CurrencyType::None;
  remainingHop_ = 0;
  speech_.clear();
  speechTimer_ = tapResetTimer_ = 0;
  tapCount_ = 0;
}

void NPCController::SetSpeed(float bonusPercent) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  speed_ = (AsCustomer() ? config.DefaultCustomerSpeed : config.DefaultStaffSpeed) * (100 + bonusPercent) / 100;
}

void NPCController::Appear(Vec2 position, std::string_view figureName) {
  SetFigure(figureName);
  SetSpeed(RelicManager::GetRelicAbility(GetSpeedAbility(*this)));
  align_->SetEnabled(true);
  TeleportTo(position);
  state_ = NPCState::Idle;
  animator_->SetNumber("State", int(state_));
}

void NPCController::SetFigure(std::string_view figureName) { figure_->SetFigure(figureName); }

void NPCController::SetState(NPCState state) {
  if (state == state_) return;
  state_ = state;
  animator_->SetNumber("State", int(state));
}

// ---- positions ----

void NPCController::SetDirection(Direction direction) {
  if (direction == Direction::Left || direction == Direction::Right) figure_->mirrored = direction == Direction::Left;
}

bool NPCController::IsMirrored() const { return figure_->mirrored; }

void NPCController::TeleportTo(Vec2 position) {
  agent_->Teleport(position);
  agent_->canMove = false;
  previousX_ = position.x;
}

// A seated guest is drawn with the table, so his depth doesn't follow from his position.
void NPCController::Sit(Vec2 position, float depth) {
  align_->SetEnabled(false);
  seat_ = position;
  hopOffset_ = Owner().WorldPosition() - position;
  TeleportTo(position);
  isStandingUp_ = false;
  remainingHop_ = hopOffset_.Length() < 1;  // if the restaurant opens with him seated, he doesn't hop
  Hop(0);
  Owner().SetDepth(depth);
  SetState(NPCState::Sit);
}

void NPCController::Hop(float seconds) {
  remainingHop_ = std::max(remainingHop_ - seconds / 0.25f, 0.f);
  const float progress = isStandingUp_ ? 1 - remainingHop_ : remainingHop_;
  Owner().SetWorldPosition(seat_ + hopOffset_ * progress + Vec2{0, 1.6f * progress * (1 - progress)});
  if (remainingHop_ > 0 || !isStandingUp_) return;
  align_->SetEnabled(true);
  agent_->canMove = true;
}

// The guest hops to the point next to his seat, and starts to walk there.
void NPCController::StandUp(Vec2 position) {
  hopOffset_ = position - seat_;
  isStandingUp_ = true;
  remainingHop_ = 1;
  TeleportTo(position);
  SetState(NPCState::Idle);
}

void NPCController::LeaveTarget() {
  if (InteractObject* oldTarget = std::exchange(CurrentTarget, nullptr)) oldTarget->DeregistNPC(*this);
}

void NPCController::SetTarget(InteractObject* spot, bool move) {
  LeaveTarget();
  if (!spot) return;
  spot->RegistNPC(*this);
  CurrentTarget = spot;
  if (!move) return;
  agent_->GoTo(spot->GetNPCPosition(*this));
  agent_->canMove = remainingHop_ == 0;
  if (remainingHop_ > 0) Hop(0);
  SetState(AsStaff() && food_ != CurrencyType::None ? NPCState::Deliver : NPCState::Move);
}

void NPCController::TeleportToRandomPosition() {
  agent_->SkipPath(GetRandom().Float());
  previousX_ = Owner().WorldPosition().x;
}

float NPCController::GetRemainingDistance() const {
  return agent_->HasArrived() ? 0 : (agent_->Path().back() - Owner().WorldPosition()).Length();
}

void NPCController::SetVisibility(float opacity) { figure_->tint = figure_->tint.WithAlpha(opacity); }

void NPCController::Arrive() {
  agent_->canMove = false;
  SetState(NPCState::Idle);
  if (CurrentTarget) CurrentTarget->ArriveNPC(*this);
}

// ---- work and time ----

void NPCController::Work(float seconds, std::function<void()> onDone) {
  workedTime_ = 0;
  workTime_ = seconds;
  onWorkDone_ = std::move(onDone);
}

void NPCController::Frame(float seconds) {
  const float speedUp = OutGameStage::Instance()->SpeedUp();
  agent_->speed = speed_ * speedUp;
  animator_->speed = speedUp;
  if (speechTimer_ > 0 && (speechTimer_ -= seconds) <= 0) speech_.clear();
  if (!IsVisible()) speech_.clear();
  if (tapResetTimer_ > 0 && (tapResetTimer_ -= seconds) <= 0) tapCount_ = 0;
  if (remainingHop_ > 0) Hop(seconds);
  if (agent_->canMove) {
    const float x = Owner().WorldPosition().x;
    if (std::abs(x - previousX_) > 1e-4f) figure_->mirrored = x < previousX_;
    previousX_ = x;
    if (agent_->HasArrived()) return Arrive();
  }
  if (!onWorkDone_ || (workedTime_ += seconds * speedUp) < workTime_) return;
  const std::function<void()> onDone = std::exchange(onWorkDone_, nullptr);
  onDone();
}

// ---- speech and food ----

void NPCController::SetFood(CurrencyType food) {
  food_ = food;
  foodStart_ = GetWorld().time.game;
}
float NPCController::FoodAge() const { return float(GetWorld().time.game - foodStart_); }
float NPCController::SpeechAge() const { return float(GetWorld().time.game - speechStart_); }

// Shows the text twice as long as other lines, because it informs the player.
void NPCController::Say(std::string text) {
  speechTimer_ = 2 * GameConfigManager::Instance()->SpeechOnTime;
  speechStart_ = GetWorld().time.game;
  speech_ = std::move(text);
}

std::string PickLine(const std::string& talk) {
  const auto makeKey = [&](int number) { return fmt::format("{}{:03}", talk, number); };
  int lineCount = 1;
  while (Table_Language::Instance()->HasLanguage(makeKey(lineCount + 1))) ++lineCount;
  return makeKey(GetRandom().Int(1, lineCount + 1));
}

// Whether somebody speaks so close to this person that their bubbles would overlap.
bool NPCController::IsSpeakerNearby() const {
  return HasPerson([this](const NPCController& npc) {
    const Vec2 offset = npc.Owner().WorldPosition() - Owner().WorldPosition();
    return &npc != this && !npc.Speech().empty() && std::abs(offset.x) < 5.5f && std::abs(offset.y) < 1.1f;
  });
}

// Whether the person is on the screen and not fading at the door. Otherwise a speech bubble would appear without a
// speaker.
bool NPCController::IsVisible() const {
  const std::vector<Camera*>& cameras = Camera::All(GetWorld());
  return figure_->tint.a == 255 &&
         (cameras.empty() || cameras.front()->VisibleArea().Contains(Owner().WorldPosition()));
}

bool NPCController::SetSpeech(bool isTouch, SpeechType type) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  if (!isTouch && (speechTimer_ > 0 || !IsVisible() || IsSpeakerNearby())) return false;
  speechTimer_ = config.SpeechOnTime;  // also if he stays silent below, so that he doesn't try again at once
  if (isTouch) {
    tapResetTimer_ = config.SpeechResetTime;
    if (++tapCount_ >= config.AngrySpeechCount) type = SpeechType::Angry;
  } else if (tapCount_ > 0) {
    return false;
  }
  std::string line;
  for (int tries = 0; tries < 5; ++tries) {  // avoids a line that another bubble shows at the moment
    const std::string key = SpeechKey(type);
    if (key.empty()) return false;
    line = Translate(key);
    if (!HasPerson([&](const NPCController& npc) { return npc.Speech() == line; })) break;
  }
  speechStart_ = GetWorld().time.game;
  speech_ = std::move(line);
  return true;
}
