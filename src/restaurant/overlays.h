// Overlays are pictures above guests and cooks (NPCs): the progress of their work, their dish, and their speech bubble.
// Each overlay is a child object in the template of its NPC.
#pragma once

#include "engine/view/visual.h"
#include "foundation/ids/currency_type.h"

class NPCController;

class NPCOverlay : public Visual {
 protected:
  void OnCreated() override;
  const NPCController& GetNPC() const { return *npc_; }
  // Returns the transform for drawing the overlay's pictures. The overlay grows during the first 0.2 seconds.
  Matrix GetTransform(float secondsSinceShown = 1, float finalScale = 1) const;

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

// Shows the dish for which a guest waits, or the dish that a cook carries. The guest's dish is in a bubble.
class UIItem_Main_SpeechFood : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  std::string bubblePictureName;  // the picture of the bubble; "" if the dish has no bubble
  float scale = 0.84f;            // of bubble and dish
  Vec2 dishOffset;                // offset of the dish from the center of the bubble, in units of art
  FIELDS_AFTER(Visual, bubblePictureName, scale, dishOffset)
};

// The speech bubble of a guest or cook. If there is no space above the speaker, the bubble is below his chin.
class UIItem_Main_SpeechBubble : public NPCOverlay {
 public:
  void Draw(Painter& painter) const override;
  TextStyle style{.size = 34};
  float maxWidth = 500;  // the maximum width of a line, in units of art (see worldUnitsPerArtUnit)
  FIELDS_AFTER(Visual, style, maxWidth)

 protected:
  void OnUpdate(float seconds) override;

 private:
  mutable std::string text_;
  mutable TextLayout layout_;
  mutable bool isBelowSpeaker_ = false;  // true if the bubble would cover the buttons at the top of the screen
};
