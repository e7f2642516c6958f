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
  virtual void OnLoad() {}  // called once, when all roots exist
  // Overrides of OnEnter and OnExit must first call the function of the base class.
  virtual void OnEnter() { Owner().SetActive(true); }
  virtual void OnExit() { Owner().SetActive(false); }
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIRoot : public SingletonObject<T, IUIRoot> {};

// A part of a screen, such as the clock of a battle. OnEnter is called when the screen is shown, and OnExit when the
// screen is hidden.
class IUIController : public UIPart {
 public:
  virtual void OnEnter() {}
  virtual void OnExit() {}
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIController : public SingletonObject<T, IUIController> {};

// Lets all labels show the texts of Table_Language in the player's language. UIManager calls this function.
void ConnectLabelsToLanguage();

class UIManager : public SceneSingleton<UIManager> {
 public:
  void Initialize() override;
  void Load() override;

  // Hides the previous screen and shows the screen of `gameStep`. Calls OnExit and OnEnter even if the screen stays the
  // same.
  void SetUI(GameStep gameStep);
  GameStep CurrentGameStep() const { return gameStep_; }

 private:
  IUIRoot* FindRoot(GameStep gameStep) const;
  std::vector<Handle<IUIRoot>> roots_;
  GameStep gameStep_ = GameStep::None;
};
