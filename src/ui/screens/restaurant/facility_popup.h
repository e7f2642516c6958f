// The popup of a table or fire pit. It is a bubble with a description, and a button that builds or upgrades the
// facility. After an upgrade, the bubble is hidden for a moment.
#pragma once

#include "restaurant/facility.h"
#include "ui/frame/popup.h"

class UIPopup_Kitchen : public UIPopup<UIPopup_Kitchen> {
 public:
  void OnEnter(Handle<FacilityObject> facility = {}) {  // without a facility, the caller must call Refresh itself
    if (facility) Refresh(facility);
  }
  void Refresh(Handle<FacilityObject> facility);
  Object& UpgradeButton() const { return *go_ButtonAvailable; }  // tutorials highlight this button

 protected:
  void OnUpdate(float seconds) override;

 private:
  void OnClick_Upgrade();
  void PlaceBubbleAtFacility();
  WIDGET(Object, bubbleAnchor)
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
  float secondsUntilBubbleShown_ = 0;
};
