/*
 * Turns taps in the restaurant room into opening or closing the kitchen popup, and fits the room's
 * camera between two anchors on the screen. OnEnter subscribes and fits once; Frame fits again
 * when the canvas size changes.
 */
#include "ui/screens/home/interact.h"

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "restaurant/out_game_stage.h"
#include "ui/screens/home/menu.h"
#include "ui/screens/restaurant/kitchen.h"

COMPONENT(UIOutGame_Interact)

namespace {
// The lessons that build something point at the bubble and keep it open.
void CloseKitchen() {
  const TutorialType lesson = Session::Current().CurrentTutorial;
  if (lesson != TutorialType::Tutorial_FacilityOpen_FirePit && lesson != TutorialType::Tutorial_FacilityOpen_Table)
    ClosePopup("UIPopup_Kitchen");
}
}  // namespace

void UIOutGame_Interact::OnEnter() {
  // Without this, a second OnEnter with no OnExit between them would handle a tap twice.
  heard_.clear();
  if (!OutGameStage::IsInstance()) return;
  RestaurantEvents& news = OutGameStage::Instance()->Events;
  news.isForRoom = [] {
    return UIOutGame_NavigatorController::Instance()->CurrentMenuType() == MenuType::Main &&
           Session::Current().CurrentTutorial == TutorialType::None;
  };
  heard_.push_back(news.elsewhereTapped.Listen(CloseKitchen));
  heard_.push_back(news.facilityTapped.Listen([](FacilityObject& facility) {
    // An open kitchen is closed first, so the new one belongs to the tapped facility.
    ClosePopup("UIPopup_Kitchen");
    UIPopup_Kitchen::Open(facility);
  }));
  FitCamera();
}

void UIOutGame_Interact::Frame(float) {
  if (fitted_ != Canvas::Size()) FitCamera();  // the window has another shape
}

void UIOutGame_Interact::FitCamera() {
  // Stored even without a stage, so Frame doesn't try again in each frame.
  fitted_ = Canvas::Size();
  if (OutGameStage::IsInstance())
    OutGameStage::Instance()->FitCamera(topAnchor_Restaurant->CanvasArea().Center().y,
                                        botAnchor_Restaurant->CanvasArea().Center().y);
}
