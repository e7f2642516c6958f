#include "engine/draw/text_layout.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "engine/base/encoding.h"
#include "engine/draw/text_font.h"

namespace {
class LayoutBuilder {
 public:
  LayoutBuilder(const TextStyle& style, float maxWidth) : style_(style), maxWidth_(maxWidth) {
    colors_.push_back(style.color);
    sizes_.push_back(style.size);
  }

  TextLayout Build(std::string_view text) {
    layout_.glyphs.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
      if (text[at] == '<' && !style_.ignoresTags && ReadTag(text, at)) continue;
      const char32_t codePoint = NextCodePoint(text, at);
      if (codePoint == '\n')
        EndParagraph();
      else if (codePoint >= ' ' || codePoint == '\t')
        AddGlyph({codePoint == '\t' ? U' ' : codePoint, nullptr, {}, sizes_.back(), colors_.back(), 0});
    }
    EndParagraph();
    return std::move(layout_);
  }

 private:
  // A word. If a word is wider than a line, each of its letters is a piece instead.
  struct Piece {
    size_t begin;       // index of the piece's first glyph
    float left, right;  // without the spaces behind the piece
    size_t word;        // index of the first piece of the same word
    // Whether this is a good place for a line break: at a new sentence, or after a dash or slash.
    bool isGoodLineStart;
    // The best layout from this piece to the end of the text: as few lines as possible, with similar widths.
    int lineCount = 0;
    float sumOfSquares = 0;
    size_t nextLineStart = 0;  // index of the piece with which the next line begins
  };

  // Reads a tag such as <size=40> or </size> at the index `at`, and moves `at` behind the tag. Returns false if the tag
  // isn't valid.
  bool ReadTag(std::string_view text, size_t& at) {
    const size_t end = text.find('>', at);
    if (end == std::string_view::npos) return false;
    const std::string_view tag = text.substr(at + 1, end - at - 1);
    const size_t equals = tag.find('=');
    const std::string_view name = tag.substr(0, equals);
    const std::string_view value = equals == std::string_view::npos ? "" : tag.substr(equals + 1);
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
      AddGlyph({0, &Picture::Load(value), {}, sizes_.back(), colors_.back(), 0});
    } else {
      return false;
    }
    at = end + 1;
    return true;
  }

  float Advance(const TextLayout::Glyph& glyph) const {
    if (glyph.picture) {
      const Vec2 size = glyph.picture->Size();
      return glyph.size * (size.y > 0 ? size.x / size.y : 1);
    }
    // The outlines of two words cover a part of the space between them. So this space is wider than in other texts.
    constexpr char32_t nonBreakingSpace = 0xa0;
    const bool isSpace = glyph.codePoint == ' ' || glyph.codePoint == nonBreakingSpace;
    return GetGlyphAdvanceRatio(glyph.codePoint) * glyph.size + (isSpace ? style_.outline / 2 : 0);
  }

  void AddGlyph(TextLayout::Glyph glyph) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    if (glyphs.size() > lineStart_ && glyph.codePoint && glyphs.back().codePoint)
      x_ += GetGlyphKerningRatio(glyphs.back().codePoint, glyph.codePoint) * glyph.size;
    glyph.position.x = x_;
    glyphs.push_back(glyph);
    x_ += Advance(glyph);
  }

  void EndParagraph() {
    if (maxWidth_ > 0 && x_ > maxWidth_) {
      SplitIntoPieces();
      ChooseLineBreaks();
      for (size_t at = 0; (at = pieces_[at].nextLineStart) + 1 < pieces_.size();) EndLine(pieces_[at].begin);
    }
    EndLine(layout_.glyphs.size());
  }

  void SplitIntoPieces() {
    const std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    const auto left = [&](size_t i) { return i < glyphs.size() ? glyphs[i].position.x : x_; };
    pieces_.clear();
    char32_t previousEnd = 0;  // the last letter of the previous word
    for (size_t begin = lineStart_, end = begin; begin < glyphs.size(); begin = end) {
      while (end < glyphs.size() && glyphs[end].codePoint == ' ') ++end;  // A text may begin with spaces.
      while (end < glyphs.size() && glyphs[end].codePoint != ' ') ++end;
      const bool isTooLong = left(end) - left(begin) > maxWidth_;
      const size_t word = pieces_.size();
      pieces_.push_back({begin, left(begin), left(isTooLong ? begin + 1 : end), word,
                         previousEnd == '.' || previousEnd == '!' || previousEnd == '?'});
      for (size_t i = begin + 1; isTooLong && i < end; ++i)
        pieces_.push_back(
            {i, left(i), left(i + 1), word, glyphs[i - 1].codePoint == '-' || glyphs[i - 1].codePoint == '/'});
      layout_.hasBrokenWord |= isTooLong;
      previousEnd = glyphs[end - 1].codePoint;
      while (end < glyphs.size() && glyphs[end].codePoint == ' ') ++end;
    }
    pieces_.push_back({glyphs.size(), x_, x_, pieces_.size(), false});  // marks the end of the text
  }

  void ChooseLineBreaks() {
    for (size_t begin = pieces_.size() - 1; begin-- > 0;) {
      Piece& piece = pieces_[begin];
      piece.lineCount = std::numeric_limits<int>::max();
      for (size_t end = begin + 1; end < pieces_.size(); ++end) {
        const float width = pieces_[end - 1].right - piece.left;
        if (width > maxWidth_ && end > begin + 1) break;
        const Piece& next = pieces_[end];
        const bool isWordBroken = next.word < end, beginsLineInThatWord = next.word <= begin;
        if (isWordBroken && !beginsLineInThatWord) continue;
        const float sumOfSquares =
            next.sumOfSquares + width * width - (next.isGoodLineStart ? 0.08f * maxWidth_ * maxWidth_ : 0);
        if (std::pair(next.lineCount + 1, sumOfSquares) < std::pair(piece.lineCount, piece.sumOfSquares))
          piece.lineCount = next.lineCount + 1, piece.sumOfSquares = sumOfSquares, piece.nextLineStart = end;
      }
    }
  }

  // Ends the current line before the glyph with the index `end`, and moves the glyphs of the line to their final
  // positions.
  void EndLine(size_t end) {
    std::vector<TextLayout::Glyph>& glyphs = layout_.glyphs;
    float size = end > lineStart_ ? 0 : sizes_.back();
    for (size_t i = lineStart_; i < end; ++i) size = std::max(size, glyphs[i].size);
    size_t last = end;
    while (last > lineStart_ && glyphs[last - 1].codePoint == ' ') --last;
    const float start = lineStart_ < end ? glyphs[lineStart_].position.x : 0;
    const float width = last > lineStart_ ? glyphs[last - 1].position.x + Advance(glyphs[last - 1]) - start : 0;
    const float height = size * style_.lineSpacing;
    const float bottom = -layout_.size.y - (height + size) / 2;
    const int line = int(layout_.lineWidths.size());
    for (size_t i = lineStart_; i < end; ++i) {
      // All letters stand on the same baseline, although they may have different sizes.
      glyphs[i].position = {glyphs[i].position.x - start, bottom + (size - glyphs[i].size) * (1 - capHeight) / 2};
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
  return LayoutBuilder(style, maxWidth).Build(text);
}
