// The screens. Each half of the game has a root widget that fills the screen. Popups and lessons have their own roots,
// which are always shown. All are made once at the start, from assets/layouts/<class name>.json, and exist in both
// halves.
//
//   class UIOutGame : public UIRoot<UIOutGame> {
//     void OnLoad() override;  // fills its controllers, and hides until it is entered
//   };
//   COMPONENT(UIOutGame)
//
// UIInGame is shown during a battle, UIOutGame in the restaurant.
//
// Orders of canvases: screens up to 99, popups from 100 (see UIPopupManager), lessons 300, the loading screen 500,
// things above that 600, effects 1000.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "ui/frame/ui_part.h"

class IUIRoot : public UIPart {
 public:
  virtual void OnLoad() {}  // called once, when all roots exist
  // An override must call these first.
  virtual void OnEnter() { Owner().SetActive(true); }
  virtual void OnExit() { Owner().SetActive(false); }
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIRoot : public SingletonObject<T, IUIRoot> {};

// A part of a root that exists as long as the root does. The root calls its OnEnter and OnExit.
class IUIController : public UIPart {
 public:
  virtual void OnEnter() {}
  virtual void OnExit() {}
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIController : public SingletonObject<T, IUIController> {};

// From now on, labels with a "key" show texts of the game and follow the language. UIManager calls it. Code that shows
// screens before that calls it itself, and again after the tables are loaded. Until then such labels are empty.
void ConnectTexts();

class UIManager : public SceneSingleton<UIManager> {
 public:
  void Initialize() override;
  void Load() override;

  // Hides the root of the present half and shows that of another one, or none. For the present half, it is hidden and
  // shown again.
  void SetUI(GameStep gameStep);
  GameStep CurrentGameStep() const { return step_; }  // nothing uses it yet

 private:
  IUIRoot* Root(GameStep gameStep) const;
  std::vector<Handle<IUIRoot>> roots_;
  GameStep step_ = GameStep::None;
};
