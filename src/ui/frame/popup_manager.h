// Has the layers of popups and the list of open ones, and handles the back key. That closes what opened last, a popup
// or a panel (open_panel.h). If nothing is open, it asks whether to leave the game.
#pragma once

#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

class UIPopupManager : public UIRoot<UIPopupManager> {
 public:
  using Order = PopupOrder;

  void Initialize() override;
  void Clear() override;  // closes all popups, also new ones that open meanwhile, when a half of the game is left

  int OpenPopupCount() const { return int(open_.size()); }
  void AddOpenPopup(IUIPopup& popup);  // or moves it to the end of the list
  void RemoveOpenPopup(IUIPopup& popup);
  bool HasOpenedSince(double time) const;  // whether an open popup was opened after this time, in real seconds
  void AllPopupClose();                    // closes all that are open now, without calling their Close()
  void BringToFront(IUIPopup& popup);

  // The canvas of a layer, for code that has to place its own canvas between them.
  Object& GetPopupTransform(Order order) const;
  Canvas& GetCanvas(Order order) const { return *GetPopupTransform(order).Get<Canvas>(); }

  void Pulse();     // a short vibration, unless the player has switched that off
  Signal<> haptic;  // sent for a vibration, on devices that can

 private:
  void Back();
  std::vector<Handle<IUIPopup>> open_;  // the latest is the last
};
