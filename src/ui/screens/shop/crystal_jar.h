// The popup of the crystal jar: how full it is, how long a full jar can still be bought, and its two offers.
#pragma once

#include "ui/frame/popup.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/time_left.h"

// One of the two offers. It isn't available yet, can be bought, or was bought.
class UICrystalJarStep : public UIPart {
 public:
  void Refresh();
  int step = 1;
  FIELDS(step)

 private:
  WIDGETS(Object, Enable)
  WIDGETS(Object, Disable)
  WIDGETS(Object, Fx)
  WIDGETS(Object, Check)
  WIDGETS(Label, txt_Amounts)
  OPTIONAL_WIDGETS(Label, txt_Prices)
};

class UIPopup_CrystalStarJar : public UIPopup<UIPopup_CrystalStarJar> {
 public:
  void Initialize() override;
  void OnEnter() { Refresh(); }
  void Refresh();

 private:
  void OnClick_Buy(int step);
  WIDGET(Object, go_Time)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Label, txt_Description)
  WIDGETS(Object, go_StepObjects)
  WIDGET(GaugeFillAnimation, gaugeFillAnimation)
  WIDGET(GaugeFillAnimation, gaugeFillAnimation_Back)
  WIDGET(Label, txt_CurrentAmount)
  CLICKS(OnClick_Buy)
};
