// The fonts for texts and emoji: widths and pixels of letters. Can be called from any thread.
#pragma once

#include <string>

#include "engine/draw/picture_pixels.h"

// As a share of the text's size.
float GlyphAdvance(char32_t letter);
float LetterKerning(char32_t before, char32_t letter);
inline constexpr float letterHeight = 0.72f;  // of capitals and digits, above the baseline

struct GlyphPixels {
  Pixels pixels;  // white
  Vec2 pen;       // the pen position (origin of the glyph), from the upper left
};
GlyphPixels RenderGlyph(char32_t letter, int size, int outline);

Pixels RenderEmoji(const std::string& glyph);
std::string EmojiFont();  // the name of the emoji font; "" if there is none: then all emoji are empty
