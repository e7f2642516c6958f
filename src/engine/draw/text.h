// Text in Latin and Hangul. Marks in a text: <color=#ff0000>..</color>, <size=40>..</size>, <sprite=icon/gold>. Text
// that comes from outside is set plain: its marks are only characters.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"

#define TEXT_ALIGNS(X) X(Left, 0) X(Center, 1) X(Right, 2)
ENUM(TextAlign, uint8_t, TEXT_ALIGNS)

struct TextStyle {
  float size = 40;  // of the letters, in units; a line takes this times the spacing
  Color color{0x3b, 0x2a, 0x20, 255};
  float outline = 0;  // its width in units; drawn in the outline's colour behind the letters
  Color outlineColor{0x3b, 0x2a, 0x20, 255};
  TextAlign align = TextAlign::Center;
  float lineSpacing = 1.15f;
  bool plain = false;
  FIELDS(size, color, outline, outlineColor, align, lineSpacing, plain)
};

// A text broken into lines and measured; the same with and without a window.
struct TextLayout {
  struct Glyph {
    char32_t letter = 0;  // 0: a picture
    const Picture* picture = nullptr;
    Vec2 position;  // of its lower left, from the text's upper left
    float size = 0;
    Color color;
    int line = 0;
  };
  std::vector<Glyph> glyphs;
  std::vector<float> lineWidths;
  Vec2 size;                // the widest line and the height of all
  bool breaksWord = false;  // one is wider than the room
};

// Breaks at blanks and at line ends in the text, inside a word only where it alone is too long. The lines are as few as
// possible, and about equal. maxWidth 0 does not break.
TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth = 0);
