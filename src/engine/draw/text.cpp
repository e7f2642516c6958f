#include "engine/draw/text.h"

#include <algorithm>
#include <charconv>

#include "engine/draw/text_font.h"

namespace {
// The next character; bytes that are none are read as U+FFFD.
char32_t NextLetter(std::string_view text, size_t& at) {
  const auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0; };
  const uint8_t first = byte(at++);
  if (first < 0x80) return first;
  const int more = first >= 0xf0 && first < 0xf5 ? 3 : first >= 0xe0 ? 2 : first >= 0xc2 ? 1 : 0;
  if (more == 0 || first >= 0xf5) return 0xfffd;
  char32_t letter = first & (0x3f >> more);
  for (int i = 0; i < more; ++i) {
    if ((byte(at + size_t(i)) & 0xc0) != 0x80) return 0xfffd;
    letter = letter << 6 | (byte(at + size_t(i)) & 0x3f);
  }
  at += size_t(more);
  const bool isValid = letter >= (more == 3   ? 0x10000u
                                  : more == 2 ? 0x800u
                                              : 0x80u) &&
                       letter < 0x110000 && (letter < 0xd800 || letter > 0xdfff);
  return isValid ? letter : 0xfffd;
}

class TextSetter {
 public:
  TextSetter(const TextStyle& style, float maxWidth) : style_(style), maxWidth_(maxWidth) {
    colors_.push_back(style.color);
    sizes_.push_back(style.size);
  }

  TextLayout Set(std::string_view text) {
    layout_.glyphs.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
      if (text[at] == '<' && !style_.plain && ReadMark(text, at)) continue;
      const char32_t letter = NextLetter(text, at);
      if (letter == '\n')
        EndLine(layout_.glyphs.size());
      else if (letter >= ' ' || letter == '\t')
        Add({letter == '\t' ? U' ' : letter, nullptr, {}, sizes_.back(), colors_.back(), 0});
    }
    EndLine(layout_.glyphs.size());
    return std::move(layout_);
  }

 private:
  // <name=value> and </name>; false if it is something else, which then stands in the text as it is.
  bool ReadMark(std::string_view text, size_t& at) {
    const size_t end = text.find('>', at);
    if (end == std::string_view::npos) return false;
    const std::string_view mark = text.substr(at + 1, end - at - 1);
    const size_t equals = mark.find('=');
    const std::string_view name = mark.substr(0, equals);
    const std::string_view value = equals == std::string_view::npos ? "" : mark.substr(equals + 1);
    if (name == "/color") {
      if (colors_.size() > 1) colors_.pop_back();
    } else if (name == "/size") {
      if (sizes_.size() > 1) sizes_.pop_back();
    } else if (Color color; name == "color" && Color::Parse(value, color)) {
      colors_.push_back(color);
    } else if (float size = 0; name == "size" &&
                               std::from_chars(value.data(), value.data() + value.size(), size).ec == std::errc() &&
                               size > 0) {
      sizes_.push_back(std::min(size, 1000.f));
    } else if (name == "sprite" && !value.empty()) {
      Add({0, &Picture::Load(value), {}, sizes_.back(), colors_.back(), 0});
    } else {
      return false;
    }
    at = end + 1;
    return true;
  }

  float Advance(const TextLayout::Glyph& glyph) const {
    if (!glyph.picture) return LetterAdvance(glyph.letter) * glyph.size;
    const Vec2 size = glyph.picture->Size();
    return glyph.size * (size.y > 0 ? size.x / size.y : 1);
  }

  void Add(TextLayout::Glyph glyph) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    const bool isBlank = glyph.letter == ' ';
    const float advance = Advance(glyph);
    if (glyphs.size() > lineStart_ && glyph.letter && glyphs.back().letter)
      x_ += LetterKerning(glyphs.back().letter, glyph.letter) * glyph.size;
    if (maxWidth_ > 0 && !isBlank && x_ + advance > maxWidth_ && glyphs.size() > lineStart_)
      EndLine(wordStart_ > lineStart_ ? wordStart_ : glyphs.size());
    glyph.position.x = x_;
    glyphs.push_back(glyph);
    x_ += advance;
    if (isBlank) wordStart_ = glyphs.size();
  }

  // What stands behind `end` goes on to the next line.
  void EndLine(size_t end) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    float size = end > lineStart_ ? 0 : sizes_.back(), width = 0;
    for (size_t i = lineStart_; i < end; ++i) {
      size = std::max(size, glyphs[i].size);
      if (glyphs[i].letter != ' ') width = glyphs[i].position.x + Advance(glyphs[i]);
    }
    const float height = size * style_.lineSpacing;
    const float low = -layout_.size.y - (height + size) / 2;
    const int line = int(layout_.lineWidths.size());
    for (size_t i = lineStart_; i < end; ++i) {
      // Smaller letters stand on the same line as the largest.
      glyphs[i].position.y = low + (size - glyphs[i].size) * (1 - letterHeight) / 2;
      glyphs[i].line = line;
    }
    layout_.lineWidths.push_back(width);
    layout_.size = {std::max(layout_.size.x, width), layout_.size.y + height};

    const float moved = end < glyphs.size() ? glyphs[end].position.x : x_;
    for (size_t i = end; i < glyphs.size(); ++i) glyphs[i].position.x -= moved;
    x_ -= moved;
    lineStart_ = wordStart_ = end;
  }

  const TextStyle& style_;
  float maxWidth_;
  TextLayout layout_;
  std::vector<Color> colors_;
  std::vector<float> sizes_;
  size_t lineStart_ = 0, wordStart_ = 0;
  float x_ = 0;
};
}  // namespace

TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth) {
  return TextSetter(style, maxWidth).Set(text);
}
