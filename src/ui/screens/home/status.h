// The bar at the top of the main menu. It shows the player's profile and his currencies.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/frame/ui_manager.h"
#include "ui/kit/amounts/gauges.h"

class UIOutGame_Status : public UIController<UIOutGame_Status> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void OnExit() override { activeSubscriptions_.clear(); }
  // Updates the bar for the current page. The shop page shows the player's crystals instead of his profile.
  void SetStatus();

  Object* GetCurrencyTarget(CurrencyType type) const;  // the widget to which rewards of this type fly
  void ActiveParticle(CurrencyType type);              // plays the effect for a reward that has arrived at its widget

 private:
  void RefreshProfile();
  void RefreshExp();
  void RefreshEnergyMax();
  void SetEnergyRefillTimer(bool active) { go_EnergyRefillTimer->SetActive(active); }
  void SetEnergyRefillTimerText(int seconds);
  void OnClick_Profile();
  void OnClick_Currency(int currency = 0);

  WIDGET(Object, go_ProfileInfo)
  WIDGET(Object, go_ProfileImage)
  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Exp)
  WIDGET(Image, img_LevelGauge)
  WIDGET(Object, go_Noti)
  WIDGET(Object, go_EnergyRefillTimer)
  WIDGET(Label, txt_EnergyRefillTimer)
  WIDGET(UITextLerp, energyCount)
  WIDGET(UITextLerp, goldCount)
  WIDGET(UITextLerp, gemCount)
  WIDGET(UITextLerp, crystalCount)
  WIDGET(Object, go_CrystalObject)
  CLICKS(OnClick_Profile, OnClick_Currency)
  std::vector<Subscription> activeSubscriptions_;
};
