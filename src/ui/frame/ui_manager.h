// The roots of all screens. UIOutGame is the screen of the restaurant, UIInGame that of a battle; only one of them is
// visible. Popups and tutorials have their own roots, which are always visible. UIManager makes all roots when the game
// starts, from assets/layouts/<class name>.json.
//
//   class UIOutGame : public UIRoot<UIOutGame> {
//     void OnLoad() override;  // initializes its controllers, and hides itself until OnEnter
//   };
//   COMPONENT(UIOutGame)
//
// The order of a canvas decides which one is in front:
//
// screens up to 99, popups from 100 (see UIPopupManager), tutorials 300, the loading screen 500, popups above the
// loading screen 600, effects 1000.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "ui/frame/ui_part.h"

class IUIRoot : public UIPart {
 public:
  virtual void OnLoad() {}  // called once, after all roots were made
  // An override must call the function of the base class first.
  virtual void OnEnter() { Owner().SetActive(true); }
  virtual void OnExit() { Owner().SetActive(false); }
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIRoot : public SingletonObject<T, IUIRoot> {};

// A part of a screen, such as the clock of a battle. It exists as long as its root. The root calls OnEnter and OnExit.
class IUIController : public UIPart {
 public:
  virtual void OnEnter() {}
  virtual void OnExit() {}
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIController : public SingletonObject<T, IUIController> {};

// Makes labels with a "key" show the game's texts in the chosen language, and follow a change of the language. Before
// the tables are loaded, such labels are empty. UIManager calls this function; code that shows widgets earlier must
// call it itself, and again after the tables were loaded.
void ConnectTexts();

class UIManager : public SceneSingleton<UIManager> {
 public:
  void Initialize() override;
  void Load() override;

  // Hides the present screen and shows that of `gameStep`, if there is one. If both are the same screen, it is also
  // hidden and shown again.
  void SetUI(GameStep gameStep);
  GameStep CurrentGameStep() const { return gameStep_; }

 private:
  IUIRoot* FindRoot(GameStep gameStep) const;
  std::vector<Handle<IUIRoot>> roots_;
  GameStep gameStep_ = GameStep::None;
};
