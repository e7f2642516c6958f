// The fonts for texts and emoji: widths and pixels of glyphs. All functions can be called from any thread.
#pragma once

#include <string>

#include "engine/draw/picture_pixels.h"

// The distance to the next glyph, and the change of this distance between two letters that fit into each other. Both
// are relative to the text's size.
float GlyphAdvance(char32_t codePoint);
float GlyphKerning(char32_t previous, char32_t codePoint);
// height of capitals and digits above the baseline, relative to the text's size
inline constexpr float capHeight = 0.72f;

struct GlyphPixels {
  Pixels pixels;  // white
  Vec2 pen;  // the position of the pen, at which the glyph begins on the baseline, from the upper left of the pixels
};
GlyphPixels RenderGlyph(char32_t codePoint, int size, int outline);

Pixels RenderEmoji(const std::string& glyph);
// Returns the file and size of the emoji font, which change with another version of it. "" if there is none: then all
// emoji are empty.
std::string EmojiFontId();
