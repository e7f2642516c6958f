// Manages the layers of popups and the list of open ones, and handles the back key. The back key closes the popup or
// panel (open_panel.h) that was opened last. If none is open, it asks whether to leave the battle or the game.
#pragma once

#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

class UIPopupManager : public UIRoot<UIPopupManager> {
 public:
  using Order = PopupOrder;

  void Initialize() override;
  void Clear() override;  // closes all popups when a screen is left, also popups that open while others close

  int OpenPopupCount() const { return int(openPopups_.size()); }
  void AddOpenPopup(IUIPopup& popup);  // moves it to the end of the list if it is open already
  void RemoveOpenPopup(IUIPopup& popup);
  bool HasOpenedSince(double time) const;  // whether a popup was opened after `time` (real seconds) and is open
  void AllPopupClose();                    // closes all open popups without calling their Close()
  void BringToFront(IUIPopup& popup);

  // The object and the canvas of a popup layer. Code that puts its own canvas between two layers needs them.
  Object& GetPopupTransform(Order order) const;
  Canvas& GetCanvas(Order order) const { return *GetPopupTransform(order).Get<Canvas>(); }

  void RequestVibration();  // a short one, unless the player has disabled vibrations
  Signal<> haptic;          // emitted for each vibration; devices that can vibrate listen to it

 private:
  void OnBackKey();
  std::vector<Handle<IUIPopup>> openPopups_;  // in the order in which they were opened
};
