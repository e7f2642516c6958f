// Until the real ones are there, layouts work with letters of one width. Whoever defines these wins over them.
#include "engine/visual.h"

__attribute__((weak)) Screen& Screen::Get() {
  static Screen screen;
  return screen;
}

__attribute__((weak)) const Picture& Picture::Load(std::string_view) {
  static const Picture none;
  return none;
}

__attribute__((weak)) TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth) {
  TextLayout layout;
  const float step = style.size / 2;
  float x = 0, y = 0;
  const auto endLine = [&] {
    layout.lineWidths.push_back(x);
    layout.size = {std::max(layout.size.x, x), layout.size.y + style.size * style.lineSpacing};
    x = 0, y -= style.size * style.lineSpacing;
  };
  for (size_t i = 0; i < text.size(); ++i) {
    // Skips the continuation bytes of UTF-8, so a letter of several bytes gets one glyph.
    if ((text[i] & 0xc0) == 0x80) continue;
    if (text[i] == ' ' && maxWidth > 0) {
      const size_t word = std::min(text.find_first_of(" \n", i + 1), text.size()) - i;
      // `word` counts the space too. At size 20 a letter is 10 wide, so "ab cde" with a maxWidth
      // of 50 gives 20 + 4 * 10 = 60, and the line ends here. The space is dropped.
      if (x + word * step > maxWidth) {
        endLine();
        continue;
      }
    }
    if (text[i] == '\n') {
      endLine();
      continue;
    }
    layout.glyphs.push_back({U'x', nullptr, {x, y - style.size}, style.size, style.color});
    x += step;
  }
  // Ends the last line, so even an empty text has one.
  endLine();
  return layout;
}
