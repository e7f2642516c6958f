// The loading screens. When the game starts or reloads, the player sees the title screen with a loading bar. Between
// restaurant and battle, he sees a picture with a tip.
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

// The title screen with a loading bar. The bar moves smoothly to each new value.
class UILoading_Title : public UILoading {
 public:
  void LoadingStart(float progress) override;
  void SetLoadingGauge(float progress, float seconds) override;

  Ref<Image> loadingGauge, logo;
  std::map<LanguageType, std::string> logos;  // names of pictures; languages without a logo use the logo of NONE
  FIELDS(loadingGauge, logo, logos)

 protected:
  void OnUpdate(float seconds) override;

 private:
  float startProgress_ = 0, shownProgress_ = 0, targetProgress_ = 0;
  float secondsSinceMoveStart_ = 0, totalMoveSeconds_ = 0;  // of the loading bar
};

// The loading screen with a picture and a tip.
class UILoading_InGame : public UILoading {
 public:
  void LoadingStart(float progress) override;

  Ref<Object> tip;  // hidden if there is no tip
  Ref<Label> text;
  Ref<Image> image;
  // Pictures for tips that aren't about a hero. TableTipData::ImgIndex is an index in this list.
  std::vector<std::string> pictures;
  FIELDS(tip, text, image, pictures)
};

class LoadingManager : public SceneSingleton<LoadingManager> {
 public:
  void SetLoading(bool isTitle);  // selects the title screen or the picture with a tip
  void SetActiveUILoading(bool active);
  void SetUILoadingGauge(float progress, float seconds);

  Ref<Object> loadingCanvas;
  Ref<UILoading> title, inGame;
  FIELDS(loadingCanvas, title, inGame)

 protected:
  void OnUpdate(float seconds) override;  // lets popups open in front of the title screen

 private:
  UILoading& GetCurrentScreen() { return usesTitleScreen_ ? *title : *inGame; }
  bool usesTitleScreen_ = true;
};
