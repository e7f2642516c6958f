/*
 * Makes at most one tap per call, as a new player might. Tap tries the tutorial, an open popup,
 * the battle and the way to the next stage in this order, and the first that applies decides. In
 * popups, RankOf sorts the buttons and chance picks among the best. The random choices all come
 * from the seeded generator chance_.
 */
#include "players/newcomer.h"

#include <algorithm>

#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "tutorial/ui_popup_tutorial.h"
#include "tutorial/ui_tutorial.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/home/menu.h"

namespace {
std::string TapAt(Vec2 place) {  // in units of the canvas
  const Vec2 pixel = Canvas::ToScreen(place);
  const std::vector<TouchTarget*> under = TouchTarget::AllAt(pixel);
  // Copied before the tap, because the tap may close or destroy the widget.
  const std::string name = under.empty() ? "the world" : under.front()->Owner().Name();
  Input::Get().Tap(pixel);
  return name;
}

// Captions say what a button does; the cards of a new level are as plain. Bubbles have none: they close by a tap beside
// them.
int RankOf(const Button* button) {
  const Object& object = button->Owner();
  const bool isPlain = object.Get<Label>() || object.Name() == "items";
  // The order of the tests matters: a start button with a caption gets 3, and a close button with
  // a caption gets 2, not 1.
  return object.Name() == "go_Start" ? 3 : button->click == "Close" ? 2 : isPlain ? 1 : 0;
}
}  // namespace

std::string Newcomer::Tap() {
  const Session& session = Session::Current();
  if (session.IsLoading) return "";
  if (const std::string tapped = TapHand(); !tapped.empty()) return tapped;
  if (UIPopupManager::Instance()->OpenPopupCount() > 0) return TapPopup();
  if (session.GameStep == GameStep::InGame) return TapAt({chance_.Float(-400, 400), chance_.Float(-100, 600)});
  const bool isHome = UIOutGame_NavigatorController::Instance()->CurrentMenuType() == MenuType::Main;
  // The second name is tried if the first cannot be tapped.
  for (const char* next : {isHome ? "GameStart" : "Menu/Main", "go_RestaurantViewBack"})
    if (Input::Get().Tap(world_, next)) return next;
  return "";
}

std::string Newcomer::TapHand() {
  const UITutorial* overlay = UITutorial::Instance();
  const Object* hand = overlay ? overlay->Owner().Find("go_TutorialHand") : nullptr;
  if (hand && hand->IsShown()) return TapAt(Box::Find(*hand)->CanvasArea().Center());
  const UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance();
  // The button only shows whether the guide can be closed. The tap itself goes to the origin of
  // the canvas.
  const Object* more = guide ? guide->Owner().Find("btn_Close") : nullptr;
  return more && more->IsShown() ? TapAt({}) : "";
}

// What starts a battle, closes the popup in front, or has a caption; now and then anything. Grounds are no buttons,
// though they can be tapped.
std::string Newcomer::TapPopup() {
  const float screen = Canvas::Size().x * Canvas::Size().y;
  std::vector<Button*> buttons;
  for (const Canvas* canvas : Canvas::All())
    for (const Object* popup : canvas->Owner().Children()) {
      if (!popup->IsShown() || !popup->Get<IUIPopup>()) continue;
      std::vector<Button*> found = popup->All<Button>();
      // On a canvas of 1000 x 2000 the limit is 800000, so a button of 1000 x 900 is left out as a
      // ground.
      std::erase_if(found, [&](const Button* button) {
        const Vec2 size = button->GetBox().CanvasArea().Size();
        return !button->IsEnabled() || size.x * size.y > screen * 0.4f;
      });
      // A later popup replaces an earlier one if it has a button with a rank above 0. Without such
      // a button it counts only while nothing has been found.
      if (buttons.empty() || std::ranges::any_of(found, RankOf)) buttons = std::move(found);
    }
  if (buttons.empty()) return TapAt({});
  // A limit of 0 keeps all buttons. Otherwise those with the highest rank stay: of 3, 1 and 1 only
  // the first.
  const int best = chance_.Chance(0.15f) ? 0 : RankOf(*std::ranges::max_element(buttons, {}, RankOf));
  std::erase_if(buttons, [&](const Button* button) { return RankOf(button) < best; });
  // The list cannot be empty here, since the button with the highest rank always reaches the
  // limit.
  const Button* chosen = chance_.Pick(buttons);
  TapAt(chosen->GetBox().CanvasArea().Center());
  return chosen->Owner().Name();
}
