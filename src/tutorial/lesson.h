// A lesson that runs. Its steps are one routine, and there are three kinds: Tell says something, Lead lights a widget,
// Show lights a thing of the world. What is lit can be tapped at once, and nothing else can.
//
//   static Routine Recruit(Lesson& lesson) {
//     co_await lesson.Lead(MenuButton(MenuType::Shop), 1, IsOn<MenuType::Shop>);
//     ...
//     lesson.Mark();
//   }
//
// The lesson is an object. With it end its waits, and whoever ends it gets back what it held: what is lit, the battle's
// pause, whatever it changed. So no step has to ask whether it is still its turn.
//
// Nobody gets stuck in one: it steps aside while a popup is open that it didn't expect, and ends when what is lit has
// been gone for a second. Then it comes again later, unless it was marked.
#pragma once

#include <functional>
#include <vector>

#include "engine/view/visual.h"
#include "foundation/ids/tutorial_type.h"
#include "tutorial/ui_tutorial.h"

class InGameStage;

class TutorialRunner : public Component {
 public:
  TutorialType type = TutorialType::None;
  void Begin(Routine (*steps)(TutorialRunner& lesson));
  void End();  // at any step

  // ---- steps; `line` is what the guide says, see UIPopup_Tutorial. 0: nothing ----
  Routine ShowTextUntilTapped(int line, Object* about = nullptr,
                              TutorialVeil veil = TutorialVeil::Dark);  // until it is tapped away
  Routine HighlightUntil(Object* widget, int line, bool (*until)());    // under a dark veil
  Routine HighlightUntilTapped(Object& button, int line);               // the same, until the button is tapped
  Routine Show(Object& thing, Vec2 offset, Vec2 size, int line);        // until it is tapped
  Routine ShowPickup(Object& thing, int line);                          // in a battle any tap will do

  // ---- parts of steps ----
  void Log();      // reports that the next step was reached
  void SetDone();  // it counts as taught from now on, and what it opens is open
  void ShowText(int line);
  void Highlight(Object* widget, int line);
  void Point(Object* widget, int line);  // without a veil
  void SetOverlay(TutorialVeil veil);    // nothing is lit or said any more
  void PauseBattle();                    // it stands still
  void ResumeBattle();
  void GiveBack(std::function<void()> undo) { undo_.push_back(std::move(undo)); }  // at the end

 protected:
  void LateFrame(float seconds) override;

 private:
  Routine Run(Routine (*steps)(TutorialRunner& lesson));
  void Expect(Object* lit);
  void HighlightArea(Object& thing, Vec2 offset, Vec2 size, int line, TutorialVeil veil);
  void SetHidden(bool aside);
  Handle<Object> highlighted_;
  bool isLit_ = false;
  float goneFor_ = 0;  // real seconds
  int popups_ = 0;     // that the present step expects
  bool isHidden_ = false;
  int step_ = 0;
  float timeWithoutText_ = -1;  // real seconds since the guide had nothing more to say; negative: she speaks
  Handle<InGameStage> held_;
  std::vector<std::function<void()>> undo_;
};

// Pages and buttons that are open by now show themselves, with their dots.
void RefreshWhatIsOpen();
