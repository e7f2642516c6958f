// A bubble over a table or a fire pit of the restaurant: what it is for, and the button that builds or improves it. It
// leaves the fires free, and makes room for a moment to what was just built.
#pragma once

#include "restaurant/facility.h"
#include "ui/frame/popup.h"

class UIPopup_Kitchen : public UIPopup<UIPopup_Kitchen> {
 public:
  void OnEnter(Handle<FacilityObject> facility = {}) {  // without one, Refresh has to follow
    if (facility) Refresh(facility);
  }
  void Refresh(Handle<FacilityObject> facility);
  Object& UpgradeButton() const { return *go_ButtonAvailable; }  // for lessons

 protected:
  void Frame(float seconds) override;

 private:
  void OnClick_Upgrade();
  void Place();
  WIDGET(Object, place)
  WIDGET(Object, go_Bubble)
  WIDGET(Object, go_Light)
  WIDGET(Box, content)
  WIDGET(Image, contentTail)
  WIDGET(Image, img_Icon)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Desc)
  WIDGET(Label, txt_Lock)
  WIDGET(Object, go_ButtonAvailable)
  WIDGET(Object, go_ButtonUnavailable)
  WIDGET(Object, go_ButtonMax)
  CLICKS(OnClick_Upgrade)
  Handle<FacilityObject> facility_;
  float away_ = 0;  // seconds until the bubble comes back
};
