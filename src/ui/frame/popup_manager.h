// Manages the layers of popups and the list of open popups. The back key closes the popup or panel (open_panel.h) that
// was opened last. If nothing is open, the game asks the player whether he wants to leave the battle or the game.
#pragma once

#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

class UIPopupManager : public UIRoot<UIPopupManager> {
 public:
  using Order = PopupOrder;

  void Initialize() override;
  void Clear() override;  // closes all popups, also popups that open while others close

  int OpenPopupCount() const { return int(openPopups_.size()); }
  void AddOpenPopup(IUIPopup& popup);  // adds the popup at the end of the list, or moves it there
  // Removes the popup from the list of open popups, but doesn't close it.
  void RemoveOpenPopup(IUIPopup& popup);
  bool HasPopupOpenedSince(double realSeconds) const;  // ignores popups that have closed again
  void AllPopupClose();                                // closes all open popups without calling their Close()
  void BringToFront(IUIPopup& popup);

  // Return the object and the canvas of a popup layer.
  Object& GetPopupTransform(Order order) const;
  Canvas& GetCanvas(Order order) const { return *GetPopupTransform(order).Get<Canvas>(); }

  void RequestVibration();  // lets the device vibrate for a moment, unless the player has disabled vibrations
  Signal<> haptic;          // emitted when the device should vibrate

 private:
  void OnBackKey();
  std::vector<Handle<IUIPopup>> openPopups_;  // in the order in which they were opened
  double animationsSkippedAt_ = -1;           // when the back key last skipped a popup's animations, in real seconds
};
