// The two screens that cover the game while it loads: the title with its gauge at the start, and a scene with a tip
// between the halves.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"

class UILoading : public Component {
 public:
  virtual void LoadingStart(float /*gauge*/) {}
  virtual void SetLoadingGauge(float /*fillAmount*/, float /*seconds*/) {}
};

// A gauge that moves smoothly to whatever was reported last.
class UILoading_Title : public UILoading {
 public:
  void LoadingStart(float gauge) override;
  void SetLoadingGauge(float fillAmount, float seconds) override;

  Ref<Image> loadingGauge, logo;
  std::map<LanguageType, std::string> logos;  // by language; NONE serves all others
  FIELDS(loadingGauge, logo, logos)

 protected:
  void Frame(float seconds) override;

 private:
  float from_ = 0, shown_ = 0, target_ = 0, passed_ = 0, length_ = 0;
};

class UILoading_InGame : public UILoading {
 public:
  void LoadingStart(float gauge) override;

  Ref<Object> tip;  // hidden where there is none
  Ref<Label> text;
  Ref<Image> image;
  std::vector<std::string> pictures;  // for tips that are not about a hero; the first serves where there is no other
  FIELDS(tip, text, image, pictures)
};

class LoadingManager : public SceneSingleton<LoadingManager> {
 public:
  void SetLoading(bool isTitle);  // which of them is meant from here on
  void SetActiveUILoading(bool active);
  void SetUILoadingGauge(float fillAmount, float seconds);

  Ref<Object> canvas;
  Ref<UILoading> title, inGame;
  FIELDS(canvas, title, inGame)

 protected:
  void Frame(float seconds) override;  // the title steps behind whatever the player is asked at the start

 private:
  UILoading& Current() { return isTitle_ ? *title : *inGame; }
  bool isTitle_ = true;
};
