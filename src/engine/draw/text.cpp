#include "engine/draw/text.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "engine/base/encoding.h"
#include "engine/draw/text_font.h"

namespace {
class TextSetter {
 public:
  TextSetter(const TextStyle& style, float maxWidth) : style_(style), maxWidth_(maxWidth) {
    colors_.push_back(style.color);
    sizes_.push_back(style.size);
  }

  TextLayout Set(std::string_view text) {
    layout_.glyphs.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
      if (text[at] == '<' && !style_.plain && ReadTag(text, at)) continue;
      const char32_t letter = NextCodePoint(text, at);
      if (letter == '\n')
        EndParagraph();
      else if (letter >= ' ' || letter == '\t')
        Add({letter == '\t' ? U' ' : letter, nullptr, {}, sizes_.back(), colors_.back(), 0});
    }
    EndParagraph();
    return std::move(layout_);
  }

 private:
  // A word, or a letter of one that is too long for any line.
  struct Piece {
    size_t begin;       // its first glyph
    float left, right;  // without the blanks behind it
    size_t word;        // the piece that its word begins with
    bool beginsPart;    // a sentence, or what follows a dash or slash inside of a long word, as in addresses
    // It and all behind it, set as well as they can be: in as few lines as possible, and these about equal, which have
    // the smallest sum of squares. Where one is nearly as good, a line ends with its sentence or part.
    int lines = 0;
    float squares = 0;
    size_t nextLine = 0;  // the piece that it begins with
  };

  // <name=value> and </name>; false if it is something else, which then stands in the text as it is.
  bool ReadTag(std::string_view text, size_t& at) {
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
    if (!glyph.picture) return GlyphAdvance(glyph.letter) * glyph.size;
    const Vec2 size = glyph.picture->Size();
    return glyph.size * (size.y > 0 ? size.x / size.y : 1);
  }

  void Add(TextLayout::Glyph glyph) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    if (glyphs.size() > lineStart_ && glyph.letter && glyphs.back().letter)
      x_ += LetterKerning(glyphs.back().letter, glyph.letter) * glyph.size;
    glyph.position.x = x_;
    glyphs.push_back(glyph);
    x_ += Advance(glyph);
  }

  void EndParagraph() {
    if (maxWidth_ > 0 && x_ > maxWidth_) {
      FindPieces();
      SetPieces();
      for (size_t at = 0; (at = pieces_[at].nextLine) + 1 < pieces_.size();) EndLine(pieces_[at].begin);
    }
    EndLine(layout_.glyphs.size());
  }

  void FindPieces() {
    const std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    const auto left = [&](size_t i) { return i < glyphs.size() ? glyphs[i].position.x : x_; };
    pieces_.clear();
    char32_t before = 0;  // the last letter of the word before
    for (size_t begin = lineStart_, end = begin; begin < glyphs.size(); begin = end) {
      while (end < glyphs.size() && glyphs[end].letter == ' ') ++end;  // only those that the text begins with
      while (end < glyphs.size() && glyphs[end].letter != ' ') ++end;
      const bool isTooLong = left(end) - left(begin) > maxWidth_;
      const size_t word = pieces_.size();
      pieces_.push_back({begin, left(begin), left(isTooLong ? begin + 1 : end), word,
                         before == '.' || before == '!' || before == '?'});
      for (size_t i = begin + 1; isTooLong && i < end; ++i)
        pieces_.push_back({i, left(i), left(i + 1), word, glyphs[i - 1].letter == '-' || glyphs[i - 1].letter == '/'});
      layout_.breaksWord |= isTooLong;
      before = glyphs[end - 1].letter;
      while (end < glyphs.size() && glyphs[end].letter == ' ') ++end;
    }
    pieces_.push_back({glyphs.size(), x_, x_, pieces_.size(), false});  // the text's end
  }

  void SetPieces() {
    for (size_t begin = pieces_.size() - 1; begin-- > 0;) {
      Piece& piece = pieces_[begin];
      piece.lines = std::numeric_limits<int>::max();
      for (size_t end = begin + 1; end < pieces_.size(); ++end) {
        const float width = pieces_[end - 1].right - piece.left;
        if (width > maxWidth_ && end > begin + 1) break;
        const Piece& next = pieces_[end];
        if (next.word < end && next.word > begin) continue;  // a line that ends inside a word began there, too
        const float squares = next.squares + width * width - (next.beginsPart ? 0.08f * maxWidth_ * maxWidth_ : 0);
        if (std::pair(next.lines + 1, squares) < std::pair(piece.lines, piece.squares))
          piece.lines = next.lines + 1, piece.squares = squares, piece.nextLine = end;
      }
    }
  }

  // What stands behind `end` goes on to the next line.
  void EndLine(size_t end) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    float size = end > lineStart_ ? 0 : sizes_.back();
    for (size_t i = lineStart_; i < end; ++i) size = std::max(size, glyphs[i].size);
    size_t last = end;
    while (last > lineStart_ && glyphs[last - 1].letter == ' ') --last;
    const float start = lineStart_ < end ? glyphs[lineStart_].position.x : 0;
    const float width = last > lineStart_ ? glyphs[last - 1].position.x + Advance(glyphs[last - 1]) - start : 0;
    const float height = size * style_.lineSpacing;
    const float low = -layout_.size.y - (height + size) / 2;
    const int line = int(layout_.lineWidths.size());
    for (size_t i = lineStart_; i < end; ++i) {
      // Smaller letters stand on the same line as the largest.
      glyphs[i].position = {glyphs[i].position.x - start, low + (size - glyphs[i].size) * (1 - letterHeight) / 2};
      glyphs[i].line = line;
    }
    layout_.lineWidths.push_back(width);
    layout_.size = {std::max(layout_.size.x, width), layout_.size.y + height};
    lineStart_ = end;
    if (end == glyphs.size()) x_ = 0;
  }

  const TextStyle& style_;
  float maxWidth_;
  TextLayout layout_;
  std::vector<Color> colors_;
  std::vector<float> sizes_;
  std::vector<Piece> pieces_;
  size_t lineStart_ = 0;
  float x_ = 0;
};
}  // namespace

TextLayout LayOutText(std::string_view text, const TextStyle& style, float maxWidth) {
  return TextSetter(style, maxWidth).Set(text);
}
