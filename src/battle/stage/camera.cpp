/*
 * Shakes the battle camera's view and fits objects to the area it shows. StageShake counts down
 * after its object appears and then asks InGameCameraController for the shake, which a pause
 * stops. The edge colliders and AtScreenEdge derive their positions from VisibleArea on updates,
 * so they follow a change of the screen's shape. ShrinkWhileOverBoard works from its parent's
 * height instead and switches itself off at full size.
 */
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
COMPONENT(FixedFieldPosition)
COMPONENT(ShrinkWhileOverBoard)
COMPONENT(StageShake)
RANGES(StageShake, {"delay", 0, 10}, {"amount", 0, 1}, {"time", 0, 2})

Vec2 InGameCameraController::GetCollectTargetPosition() const {
  // The fixed point serves until a function has been set.
  return getCollectedItemTarget ? getCollectedItemTarget() : Vec2{3, -7};
}

void InGameCameraController::SetActiveTutorialCover(bool active) {
  // The cover is created at the first darkening and then reused. Lightening without a cover does
  // nothing.
  if (active && !cover_) cover_ = CreateObject("templates/stages/places/cover", stageCamera->Owner());
  if (cover_) cover_->Get<ClipPlayer>()->Play(active ? "ui/tutorial#dark" : "ui/tutorial#light");
}

void InGameCameraController::Shake(float maxDistance, float seconds) {
  // A shake requested during a pause is dropped, because SetGameState stops shakes only at the
  // moment the pause begins.
  if (!ShakeManager::IsInstance() || Stage().Time->IsPaused) return;
  Camera& camera = *stageCamera;
  // The shaken child object is created when first needed.
  if (!camera.viewpoint) camera.viewpoint = camera.Owner().AddChild("Eye");
  constexpr bool isRelativeToParent = true;
  ShakeManager::Instance()->RegistShake(*camera.viewpoint, maxDistance, seconds, isRelativeToParent);
}

// Stops the shaking when the battle is paused. Otherwise the view behind a popup would go on shaking.
void InGameCameraController::SetGameState(InGameState newState) {
  if (newState != InGameState::GamePause || !ShakeManager::IsInstance()) return;
  if (stageCamera->viewpoint) ShakeManager::Instance()->DeregistShake(*stageCamera->viewpoint);
}

void StageShake::OnShown() {
  remainingDelay_ = delay;
  // OnUpdate disables the component after one shake, so each new appearance has to enable it
  // again.
  SetEnabled(true);
}

void StageShake::OnUpdate(float seconds) {
  if ((remainingDelay_ -= seconds) > 0) return;
  SetEnabled(false);
  if (InGameStage* stage = InGameStage::Instance()) stage->Camera->Shake(amount, time);
}

// Places the edges at once instead of waiting for the first update.
void InGameColliderController::Initialize() { OnUpdate(0); }

void InGameColliderController::OnUpdate(float) {
  const Rect visibleArea = Stage().Camera->stageCamera->VisibleArea();
  // The edges move only when the visible area has changed.
  if (visibleArea == previousVisibleArea_) return;
  previousVisibleArea_ = visibleArea;
  const Vec2 center = (visibleArea.min + visibleArea.max) * 0.5f;
  const std::pair<const char*, Vec2> edges[] = {{"Top", {center.x, visibleArea.max.y}},
                                                {"Bottom", {center.x, visibleArea.min.y}},
                                                {"Left", {visibleArea.min.x, center.y}},
                                                {"Right", {visibleArea.max.x, center.y}}};
  for (const auto& [name, position] : edges)
    if (Object* edge = Owner().Find(name)) edge->SetWorldPosition(position);
}

// Kept because OnUpdate overwrites the position. Its sign also decides which edge the object
// belongs to.
void AtScreenEdge::OnCreated() { narrowScreenX_ = Owner().Position().x; }

void AtScreenEdge::OnUpdate(float) {
  const InGameStage* stage = InGameStage::Instance();
  if (!stage || !stage->Camera) return;
  const ::Camera& camera = *stage->Camera->stageCamera;
  // Half the width of a 9:16 screen. With a halfHeight of 8 this is 4.5; if half the visible width
  // is 6, the object moves outwards by 1.5, from -4 to -5.5 or from 4 to 5.5.
  const float narrowestHalfWidth = camera.halfHeight * 9 / 16;
  const float extraWidth = camera.VisibleArea().Size().x / 2 - narrowestHalfWidth;
  const bool isAtLeftEdge = narrowScreenX_ < 0;
  Owner().SetPosition({narrowScreenX_ + (isAtLeftEdge ? -extraWidth : extraWidth), Owner().Position().y});
}

void ShrinkWhileOverBoard::OnShown() {
  SetEnabled(true);
  // Sets the scale right away, so that a reused projectile doesn't first appear with its old size.
  UpdateScale();
}

// Updates the scale until the projectile has its full size, and then disables this component.
void ShrinkWhileOverBoard::OnUpdate(float) {
  UpdateScale();
  const bool isStillSmall = Owner().Scale().x < 1;
  SetEnabled(isStillSmall);
}

void ShrinkWhileOverBoard::UpdateScale() {
  // Uses the parent's position, because it is equal to this object's position and is already calculated.
  const float parentY = Owner().Parent()->WorldPosition().y;
  // With the default values, y = -4.4 gives a progress of 0.5 and a scale of 0.42 + 0.58 * 0.5 =
  // 0.71. The two ends of the range must differ, as their distance is the divisor.
  const float progress = (parentY - scalingRangeY.x) / (scalingRangeY.y - scalingRangeY.x);
  const float scale = scaleOverBoard + (1 - scaleOverBoard) * std::clamp(progress, 0.f, 1.f);
  if (Owner().Scale().x != scale) Owner().SetScale(scale);
}
