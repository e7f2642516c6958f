// The screens that cover the game while it loads: the title with a gauge at the start, and a picture with a tip when
// the game switches between restaurant and battle.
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
  virtual void LoadingStart(float /*progress*/) {}
  virtual void SetLoadingGauge(float /*progress*/, float /*seconds*/) {}
};

// The title. Its gauge moves smoothly to the progress that was reported last.
class UILoading_Title : public UILoading {
 public:
  void LoadingStart(float progress) override;
  void SetLoadingGauge(float progress, float seconds) override;

  Ref<Image> loadingGauge, logo;
  std::map<LanguageType, std::string> logos;  // pictures by language; NONE is used for languages without one
  FIELDS(loadingGauge, logo, logos)

 protected:
  void Frame(float seconds) override;

 private:
  float startProgress_ = 0, shownProgress_ = 0, targetProgress_ = 0;
  float elapsedTime_ = 0, duration_ = 0;  // seconds of the present movement
};

// The picture with a tip.
class UILoading_InGame : public UILoading {
 public:
  void LoadingStart(float progress) override;

  Ref<Object> tip;  // hidden if there is no tip
  Ref<Label> text;
  Ref<Image> image;
  // For tips that aren't about a hero, by TableTipData::ImgIndex; the first one is used for a wrong index.
  std::vector<std::string> pictures;
  FIELDS(tip, text, image, pictures)
};

class LoadingManager : public SceneSingleton<LoadingManager> {
 public:
  void SetLoading(bool isTitle);  // selects the screen for the following calls
  void SetActiveUILoading(bool active);
  void SetUILoadingGauge(float progress, float seconds);

  Ref<Object> canvas;
  Ref<UILoading> title, inGame;
  FIELDS(canvas, title, inGame)

 protected:
  void Frame(float seconds) override;  // moves the title behind popups, which may open at the game's start

 private:
  UILoading& Current() { return isTitle_ ? *title : *inGame; }
  bool isTitle_ = true;
};
