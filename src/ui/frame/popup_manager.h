// The layers of popups and the list of open ones, and what the back key does: it closes what opened last, popup or
// panel (open_panel.h). Where nothing is open, it asks whether to leave.
#pragma once

#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

class UIPopupManager : public UIRoot<UIPopupManager> {
 public:
  using Order = PopupOrder;

  void Initialize() override;
  void Clear() override;  // closes all, also those that open meanwhile: a half of the game is left

  int OpenPopupCount() const { return int(open_.size()); }
  void AddOpenPopup(IUIPopup& popup);  // or moves it to the end
  void RemoveOpenPopup(IUIPopup& popup);
  bool HasOpenedSince(double time) const;  // one that is still open; in real seconds
  void AllPopupClose();                    // those that are open now, whatever their Close() thinks of it
  void BringToFront(IUIPopup& popup);

  // A canvas, for those who have to sort their own in between.
  Object& GetPopupTransform(Order order) const;
  Canvas& GetCanvas(Order order) const { return *GetPopupTransform(order).Get<Canvas>(); }

  void Pulse();     // a short vibration, if the player likes them
  Signal<> haptic;  // for devices that can

 private:
  void Back();
  std::vector<Handle<IUIPopup>> open_;  // the latest is the last
};
