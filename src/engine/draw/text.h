// Text in Latin and Hangul letters. It may have tags: <color=#ff0000>..</color>, <size=40>..</size>,
// <sprite=icon/gold>. Texts from outside, such as names of players, are drawn with `plain`, which shows tags as
// ordinary letters.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"

#define TEXT_ALIGNS(X) X(Left, 0) X(Center, 1) X(Right, 2)
ENUM(TextAlign, uint8_t, TEXT_ALIGNS)

struct TextStyle {
  float size = 40;  // size of the letters in units; the height of a line is size * lineSpacing
  Color color{0x3b, 0x2a, 0x20, 255};
  float outline = 0;  // its width in units; it is drawn behind the letters in outlineColor
  Color outlineColor{0x3b, 0x2a, 0x20, 255};
  TextAlign align = TextAlign::Center;
  float lineSpacing = 1.15f;
  bool plain = false;
  FIELDS(size, color, outline, outlineColor, align, lineSpacing, plain)
};

// A text with its line breaks and sizes. They are the same with and without a window.
struct TextLayout {
  struct Glyph {
    char32_t letter = 0;  // 0: a picture
    const Picture* picture = nullptr;
    Vec2 position;  // its lower left, relative to the text's upper left
    float size = 0;
    Color color;
    int line = 0;
  };
  std::vector<Glyph> glyphs;
  std::vector<float> lineWidths;
  Vec2 size;                // the widest line and the height of all
  bool breaksWord = false;  // a word was too wide and had to be broken
};

// Breaks lines at spaces and at line ends in the text, and within a word only if it is wider than a line. There are as
// few lines as possible, of about equal length. With maxWidth 0, only line ends break.
TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth = 0);
