// Gauges and bubbles above guests and cooks: the progress of their work, dishes, and speech. The position of each
// overlay is set in the person's template, and is mirrored if the person looks to the left. Overlays only read the
// state of the person, and are not updated without a window.
#pragma once

#include "engine/view/visual.h"
#include "foundation/ids/currency_type.h"

class NPCController;

class NPCOverlay : public Visual {
 protected:
  void OnCreated() override;
  const NPCController& GetNPC() const { return *npc_; }
  // Returns the position and scale in units of pictures. `age` is in seconds: new overlays grow during the first 0.2
  // seconds.
  Matrix GetTransform(float age = 1, float size = 1) const;

 private:
  const NPCController* npc_ = nullptr;
};

// Shows the progress of taking an order, cooking or eating.
class UIItem_Main_ProgressGauge : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  Vec2 size{1.3f, 0.4f};
  FIELDS_AFTER(Visual, size)
};

// Shows the dish for which a guest waits, in a bubble, or the dish that a cook carries.
class UIItem_Main_SpeechFood : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  std::string bubble;  // the picture of the bubble; empty: only the dish
  float size = 0.84f;  // scale of bubble and dish
  Vec2 food;           // offset of the dish from the center of the bubble, in units of pictures
  FIELDS_AFTER(Visual, bubble, size, food)
};

// The speech bubble of a guest or cook. It stays on the screen and covers neither the faces in the row behind nor, if
// there is room, the tip on the speaker's table. Close below the buttons at the top, it is drawn under the speaker's
// chin. Newer bubbles are in front of older ones.
class UIItem_Main_SpeechBubble : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  TextStyle style{.size = 34};
  float maxWidth = 500;  // of a line, in units of pictures
  FIELDS_AFTER(Visual, style, maxWidth)

 protected:
  void Frame(float seconds) override;

 private:
  mutable std::string text_;
  mutable TextLayout layout_;
  mutable bool isBelowSpeaker_ = false;  // because it would cover the buttons at the top
};
