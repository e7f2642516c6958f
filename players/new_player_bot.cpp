#include "players/new_player_bot.h"

#include <algorithm>

#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "tutorial/ui_popup_tutorial.h"
#include "tutorial/ui_tutorial.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/home/menu.h"

namespace {
std::string TapAt(Vec2 position) {  // in units of the canvas
  const Vec2 pixel = Canvas::ToScreen(position);
  const std::vector<TouchTarget*> touchTargets = TouchTarget::FindAllAt(pixel);
  const std::string name = touchTargets.empty() ? "the world" : touchTargets.front()->Owner().Name();
  Input::Get().Tap(pixel);
  return name;
}

// How likely a new player taps this button. Buttons with a caption tell what they do, and so do the cards of a
// level-up. Speech bubbles have no caption; a tap beside them closes them.
int GetPriority(const Button* button) {
  const Object& object = button->Owner();
  const bool isClear = object.Get<Label>() || object.Name() == "items";
  return object.Name() == "go_Start" ? 3 : button->clickName == "Close" ? 2 : isClear ? 1 : 0;
}
}  // namespace

std::string NewPlayerBot::TapNext() {
  const Session& session = Session::Current();
  if (session.IsLoading) return "";
  if (const std::string tapped = TapTutorial(); !tapped.empty()) return tapped;
  if (UIPopupManager::Instance()->OpenPopupCount() > 0) return TapPopup();
  if (session.GameStep == GameStep::InGame) return TapAt({random_.Float(-400, 400), random_.Float(-100, 600)});
  const bool isHome = UIOutGame_NavigatorController::Instance()->CurrentMenuType() == MenuType::Main;
  for (const char* next : {isHome ? "GameStart" : "Menu/Main", "go_RestaurantViewBack"})
    if (Input::Get().Tap(world_, next)) return next;
  return "";
}

std::string NewPlayerBot::TapTutorial() {
  const UITutorial* overlay = UITutorial::Instance();
  const Object* hand = overlay ? overlay->Owner().Find("go_TutorialHand") : nullptr;
  if (hand && hand->IsShown()) return TapAt(Box::Find(*hand)->CanvasArea().Center());
  const UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance();
  const Object* nextButton = guide ? guide->Owner().Find("btn_Close") : nullptr;
  return nextButton && nextButton->IsShown() ? TapAt({}) : "";
}

// Taps the button with the highest priority in the popup in front, and sometimes a random one. Leaves out large
// buttons, which are only the background of a popup.
std::string NewPlayerBot::TapPopup() {
  const float screenArea = Canvas::Size().x * Canvas::Size().y;
  std::vector<Button*> buttons;
  for (const Canvas* canvas : Canvas::All())
    for (const Object* popup : canvas->Owner().Children()) {
      if (!popup->IsShown() || !popup->Get<IUIPopup>()) continue;
      std::vector<Button*> popupButtons = popup->GetAllInTree<Button>();
      std::erase_if(popupButtons, [&](const Button* button) {
        const Vec2 size = button->GetBox().CanvasArea().Size();
        return !button->IsEnabled() || size.x * size.y > screenArea * 0.4f;
      });
      if (buttons.empty() || std::ranges::any_of(popupButtons, GetPriority)) buttons = std::move(popupButtons);
    }
  if (buttons.empty()) return TapAt({});
  const int minPriority = random_.Chance(0.15f) ? 0 : GetPriority(*std::ranges::max_element(buttons, {}, GetPriority));
  std::erase_if(buttons, [&](const Button* button) { return GetPriority(button) < minPriority; });
  const Button* chosen = random_.Pick(buttons);
  TapAt(chosen->GetBox().CanvasArea().Center());
  return chosen->Owner().Name();
}
