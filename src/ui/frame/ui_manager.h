// The screens. Each half of the game has a root that fills the screen; popups and lessons have roots of their own,
// which are always there. All are made once at the start, from assets/layouts/<class name>.json, and outlive the switch
// between the halves.
//
//   class UIOutGame : public UIRoot<UIOutGame> {
//     void OnLoad() override;  // fills its controllers, and hides until it is entered
//   };
//   COMPONENT(UIOutGame)
//
// UIInGame is entered with the battle, and UIOutGame with the restaurant.
//
// Orders of canvases: screens up to 99, popups from 100 (see UIPopupManager), lessons 300, the loading screen 500, what
// has to lie over that 600, effects 1000.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "ui/frame/ui_part.h"

class IUIRoot : public UIPart {
 public:
  virtual void OnLoad() {}  // once, when all roots are there
  // An override calls these first.
  virtual void OnEnter() { Owner().SetActive(true); }
  virtual void OnExit() { Owner().SetActive(false); }
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIRoot : public SingletonObject<T, IUIRoot> {};

// A long-lived part of a root, which hands on its own OnEnter and OnExit to it.
class IUIController : public UIPart {
 public:
  virtual void OnEnter() {}
  virtual void OnExit() {}
  virtual void Initialize() = 0;
  virtual void Clear() = 0;
};
template <class T>
class UIController : public SingletonObject<T, IUIController> {};

// From now on labels with a "key" show the game's texts and follow the language. Whoever shows screens before the
// manager is there calls it itself, and again once the tables are loaded: until then such labels are empty.
void ConnectTexts();

class UIManager : public SceneSingleton<UIManager> {
 public:
  void Initialize() override;
  void Load() override;

  // Leaves the present half's root and enters that of another half, or none. The same once more leaves and enters it.
  void SetUI(GameStep gameStep);
  GameStep CurrentGameStep() const { return step_; }

 private:
  IUIRoot* Root(GameStep gameStep) const;
  std::vector<Handle<IUIRoot>> roots_;
  GameStep step_ = GameStep::None;
};
