/*
 * Gives the restaurant its rule for accepting taps, turns taps on facilities into popups, and
 * keeps the camera fitted between two anchors of the menu. OnEnter sets this up, and OnUpdate only
 * repeats the fitting when the canvas size changes.
 */
#include "ui/screens/home/restaurant_view.h"

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "restaurant/out_game_stage.h"
#include "ui/screens/home/menu.h"
#include "ui/screens/restaurant/facility_popup.h"

COMPONENT(UIOutGame_Interact)

namespace {
// Closes the popup of a table or fire pit, except during the tutorials about this popup.
void CloseKitchenPopupExceptInItsTutorials() {
  const TutorialType tutorial = Session::Current().CurrentTutorial;
  if (tutorial != TutorialType::Tutorial_FacilityOpen_FirePit && tutorial != TutorialType::Tutorial_FacilityOpen_Table)
    ClosePopup("UIPopup_Kitchen");
}
}  // namespace

void UIOutGame_Interact::OnEnter() {
  activeSubscriptions_.clear();
  if (!OutGameStage::IsInstance()) return;
  RestaurantEvents& events = OutGameStage::Instance()->Events;
  // Reads the page and the tutorial at the time of the call, so nothing has to be updated when
  // either changes.
  events.canRestaurantHandleTaps = [] {
    return UIOutGame_NavigatorController::Instance()->CurrentMenuType() == MenuType::Main &&
           Session::Current().CurrentTutorial == TutorialType::None;
  };
  activeSubscriptions_.push_back(events.tappedOutsideFacilities.Listen(CloseKitchenPopupExceptInItsTutorials));
  activeSubscriptions_.push_back(events.facilityTapped.Listen([](FacilityObject& facility) {
    // Closes the popup of the previous facility first, so that only the tapped one has its popup
    // open.
    ClosePopup("UIPopup_Kitchen");
    UIPopup_Kitchen::Open(facility);
  }));
  FitRestaurantIntoView();
}

void UIOutGame_Interact::OnUpdate(float) {
  if (fittedCanvasSize_ != Canvas::Size()) FitRestaurantIntoView();  // the size of the window has changed
}

void UIOutGame_Interact::FitRestaurantIntoView() {
  // Stored even if there is no restaurant, or OnUpdate would try again in each frame.
  fittedCanvasSize_ = Canvas::Size();
  if (OutGameStage::IsInstance())
    OutGameStage::Instance()->FitCamera(topAnchor_Restaurant->CanvasArea().Center().y,
                                        botAnchor_Restaurant->CanvasArea().Center().y);
}
