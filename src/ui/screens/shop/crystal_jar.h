// The popup of the crystal jar. It shows how full the jar is, and two offers. A full jar is only for sale for a limited
// time.
#pragma once

#include "tables/shop.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/time_left.h"

// Shows one of the two offers, and whether the player can buy it or has already bought it.
class UICrystalJarStep : public UIPart {
 public:
  void Refresh();
  int purchaseStep = halfJarStep;
  FIELDS(purchaseStep)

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
  void OnClick_Buy(int purchaseStep);
  WIDGET(Object, go_Time)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Label, txt_Description)
  WIDGETS(Object, go_StepObjects)  // one object for each fill stage of the jar
  WIDGET(GaugeFillAnimation, gaugeFillAnimation)
  WIDGET(GaugeFillAnimation, gaugeFillAnimation_Back)
  WIDGET(Label, txt_CurrentAmount)
  CLICKS(OnClick_Buy)
};
