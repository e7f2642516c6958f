#include "battle/stage/camera.h"

#include <algorithm>

#include "battle/stage/clock.h"
#include "engine/base/ranges.h"
#include "engine/view/clip.h"
#include "engine/world/overlap.h"
#include "engine/world/template.h"
#include "media/shake_manager.h"

COMPONENT(InGameCameraController)
COMPONENT(InGameColliderController)
COMPONENT(AtScreenEdge)
COMPONENT(OnTheField)
COMPONENT(SmallOverBoard)
COMPONENT(StageShake)
RANGES(StageShake, {"after", 0, 10}, {"amount", 0, 1}, {"time", 0, 2})

Vec2 InGameCameraController::GetCollectTargetPosition() const { return collectTarget ? collectTarget() : Vec2{3, -7}; }

void InGameCameraController::SetActiveTutorialCover(bool active) {
  if (active && !cover_) cover_ = Make("templates/stages/places/cover", stageCamera->Owner());
  if (cover_) cover_->Get<ClipPlayer>()->Play(active ? "ui/lesson#dark" : "ui/lesson#light");
}

void InGameCameraController::Shake(float amount, float seconds) {
  if (!ShakeManager::IsInstance() || Stage().Time->IsPaused) return;
  Camera& camera = *stageCamera;
  if (!camera.eye) camera.eye = camera.Owner().AddChild("Eye");
  ShakeManager::Instance()->RegistShake(*camera.eye, amount, seconds, true);
}

// Shakes go on in a pause, so the picture would tremble behind each choice.
void InGameCameraController::SetGameState(InGameState command) {
  if (command != InGameState::GamePause || !ShakeManager::IsInstance()) return;
  if (stageCamera->eye) ShakeManager::Instance()->DeregistShake(*stageCamera->eye);
}

void StageShake::OnShown() {
  left_ = after;
  SetEnabled(true);
}

void StageShake::Frame(float seconds) {
  if ((left_ -= seconds) > 0) return;
  SetEnabled(false);
  if (InGameStage* stage = InGameStage::Instance()) stage->Camera->Shake(amount, time);
}

void InGameColliderController::Initialize() { Frame(0); }

void InGameColliderController::Frame(float) {
  const Rect seen = Stage().Camera->stageCamera->VisibleArea();
  if (seen == seen_) return;
  seen_ = seen;
  const Vec2 middle = (seen.min + seen.max) * 0.5f;
  const std::pair<const char*, Vec2> borders[] = {{"Top", {middle.x, seen.max.y}},
                                                  {"Bottom", {middle.x, seen.min.y}},
                                                  {"Left", {seen.min.x, middle.y}},
                                                  {"Right", {seen.max.x, middle.y}}};
  for (const auto& [name, place] : borders)
    if (Object* border = Owner().Find(name)) border->SetWorldPosition(place);
}

void AtScreenEdge::OnCreated() { x_ = Owner().Position().x; }

void AtScreenEdge::Frame(float) {
  const InGameStage* stage = InGameStage::Instance();
  if (!stage || !stage->Camera) return;
  const ::Camera& camera = *stage->Camera->stageCamera;
  const float wider = camera.VisibleArea().Size().x / 2 - camera.halfHeight * 9 / 16;
  Owner().SetPosition({x_ + (x_ < 0 ? -wider : wider), Owner().Position().y});
}

void SmallOverBoard::OnShown() {
  SetEnabled(true);
  Fit();
}

// Not yet when it is shown: what rises from the edge is put there only after that.
void SmallOverBoard::Frame(float) {
  Fit();
  SetEnabled(Owner().Scale().x < 1);
}

void SmallOverBoard::Fit() {
  // It stands where its parent does, whose place is known already.
  const float way = (Owner().Parent()->WorldPosition().y - heights.x) / (heights.y - heights.x);
  const float now = size + (1 - size) * std::clamp(way, 0.f, 1.f);
  if (Owner().Scale().x != now) Owner().SetScale(now);
}
