// Gauges and bubbles over guests and cooks, which show their work, their wishes and their words. Each stands at a point
// of the person's template, on the other side if he looks to the left. They only read, and without a window none of
// them runs.
#pragma once

#include "engine/view/visual.h"
#include "foundation/ids/currency_type.h"

class NPCController;

class NPCOverlay : public Visual {
 protected:
  void OnCreated() override;
  const NPCController& GetNPC() const { return *npc_; }
  // Where it stands, in units of art; new things grow there for a moment.
  Matrix GetTransform(float age = 1, float size = 1) const;

 private:
  const NPCController* npc_ = nullptr;
};

// How far an order, a dish or a meal is.
class UIItem_Main_ProgressGauge : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  Vec2 size{1.3f, 0.4f};
  FIELDS_AFTER(Visual, size)
};

// The dish that a guest waits for, in a bubble, or the one that a cook carries.
class UIItem_Main_SpeechFood : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  std::string bubble;  // its picture; none: the dish alone
  float size = 0.84f;  // of it all
  Vec2 food;           // the dish's middle, from the bubble's, in units of art
  FIELDS_AFTER(Visual, bubble, size, food)
};

// What he says. It keeps inside the screen, and its tail stays over him. It lies between the rows, over the clothes of
// whoever sits behind him, as faces are to be seen, and beside the tip on his table if there is room; who has buttons
// above him speaks from below his chin, in one line. The latest words lie above the others.
class UIItem_Main_SpeechBubble : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  TextStyle style{.size = 34};
  float maxWidth = 500;  // of a line, in units of art
  FIELDS_AFTER(Visual, style, maxWidth)

 protected:
  void Frame(float seconds) override;

 private:
  mutable std::string text_;
  mutable TextLayout layout_;
  mutable bool isBelowSpeaker_ = false;  // below his chin, for want of room above him
};
