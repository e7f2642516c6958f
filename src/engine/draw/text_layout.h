// Lays out texts. A text may contain the tags <color=#ff0000>..</color>, <size=40>..</size> and <sprite=icon/gold>. If
// `ignoresTags` is set in the TextStyle, tags are shown as ordinary letters. Names of players need this.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"

#define TEXT_ALIGNS(X) X(Left, 0) X(Center, 1) X(Right, 2)
ENUM(TextAlign, uint8_t, TEXT_ALIGNS)

struct TextStyle {
  float size = 40;  // height of the letters in units; the height of a line is size * lineSpacing
  Color color{0x3b, 0x2a, 0x20, 255};
  float outline = 0;  // width of the outline in units; the outline is drawn behind the letters in outlineColor
  Color outlineColor{0x3b, 0x2a, 0x20, 255};
  TextAlign align = TextAlign::Center;
  float lineSpacing = 1.15f;
  bool ignoresTags = false;
  FIELDS(size, color, outline, outlineColor, align, lineSpacing, ignoresTags)
};

// The line breaks of a text, and the positions and sizes of its glyphs. The layout doesn't depend on the screen, so
// tests without a window get the same layout as the game.
struct TextLayout {
  struct Glyph {
    char32_t codePoint = 0;  // 0: a picture
    const Picture* picture = nullptr;
    Vec2 position;  // the lower left of the glyph, relative to the upper left of the text
    float size = 0;
    Color color;
    int line = 0;
  };
  std::vector<Glyph> glyphs;
  std::vector<float> lineWidths;
  Vec2 size;                   // the width of the widest line, and the height of all lines
  bool hasBrokenWord = false;  // whether a word was wider than a line and had to be broken
};

// Divides a text into as few lines as possible, with similar widths. If `maxWidth` is 0, the width is unlimited.
TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth = 0);
