// The font of all texts: widths and pixels of glyphs. All functions can be called from any thread.
#pragma once

#include "engine/draw/picture_pixels.h"

// Returns the distance from this glyph to the next, relative to the text's size.
float GetGlyphAdvanceRatio(char32_t codePoint);
// Returns the additional distance between two letters, relative to the text's size. It is negative for pairs such as
// "AV".
float GetGlyphKerningRatio(char32_t previousCodePoint, char32_t codePoint);
// The height of capitals and digits above the baseline, relative to the text's size.
inline constexpr float capHeight = 0.72f;

struct GlyphPixels {
  Pixels pixels;     // white
  Vec2 penPosition;  // the point on the baseline at which the glyph begins, relative to the upper left of the pixels
};
GlyphPixels RenderGlyph(char32_t codePoint, int fontPixels, int outlinePixels);
