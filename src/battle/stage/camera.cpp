#include "battle/stage/camera.h"

#include "engine/world/overlap.h"
#include "engine/world/template.h"

COMPONENT(InGameCameraController)
COMPONENT(InGameColliderController)

Vec2 InGameCameraController::GetCollectTargetPosition() const { return collectTarget ? collectTarget() : Vec2{3, -7}; }

void InGameCameraController::SetActiveTutorialCover(bool active) {
  if (active && !cover_) cover_ = Make("templates/stages/places/cover", stageCamera->Owner());
  if (cover_) cover_->SetActive(active);
}

void InGameColliderController::Initialize() {
  const Rect seen = Stage().Camera->stageCamera->Seen();
  const Vec2 middle = (seen.min + seen.max) * 0.5f;
  const std::pair<const char*, Vec2> borders[] = {{"Top", {middle.x, seen.max.y}},
                                                  {"Bottom", {middle.x, seen.min.y}},
                                                  {"Left", {seen.min.x, middle.y}},
                                                  {"Right", {seen.max.x, middle.y}}};
  for (const auto& [name, place] : borders)
    if (Object* border = Owner().Find(name)) border->SetWorldPosition(place);
}
