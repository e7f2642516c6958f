// The fonts behind texts and emoji: how wide letters are, and how they look. From any thread.
#pragma once

#include <string>

#include "engine/draw/picture_pixels.h"

// In shares of the text's size.
float LetterAdvance(char32_t letter);
float LetterKerning(char32_t before, char32_t letter);
inline constexpr float letterHeight = 0.72f;  // of capitals and digits, over the line they stand on

struct LetterPixels {
  Pixels pixels;  // white
  Vec2 pen;       // where the letter's pen stands in them, from the upper left
};
LetterPixels RenderLetter(char32_t letter, int size, int outline);

Pixels RenderEmoji(const std::string& glyph);
std::string EmojiFont();  // which one it is that draws them; "" without any, and all of them are empty
