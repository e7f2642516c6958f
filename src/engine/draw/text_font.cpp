#include "engine/draw/text_font.h"

#include <SDL2/SDL_ttf.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <unordered_map>

#include "engine/base/log.h"

namespace files = std::filesystem;

namespace {
// Open fonts need much memory. So only this many fonts stay open.
constexpr size_t maxOpenFonts = 24;
constexpr int measuringFontSize = 200;  // letters are measured at a large size, because their widths are rounded

std::recursive_mutex& GetMutex() {  // The font library isn't thread-safe.
  static std::recursive_mutex mutex;
  return mutex;
}

// Returns the path of the first font in `fileNamesByPreference` that is installed in any folder, or "" if none of them
// is installed.
std::string FindFontPath(std::initializer_list<std::string_view> fileNamesByPreference) {
  const std::string_view *const preferred = fileNamesByPreference.begin(), *best = fileNamesByPreference.end();
  std::string bestPath;
  // The game's own packages install their fonts in the first folder, so the others are rarely searched.
  for (const char* folder : {"/usr/share/fonts/truetype", "/usr/share/fonts", "/usr/local/share/fonts"}) {
    std::error_code error;
    files::recursive_directory_iterator it(folder, files::directory_options::skip_permission_denied, error);
    for (const files::recursive_directory_iterator end; best != preferred && !error && it != end; it.increment(error))
      if (const auto* found = std::find(preferred, best, it->path().filename().string()); found != best)
        best = found, bestPath = it->path();
  }
  if (bestPath.empty())
    LogError("the font {} is missing", *preferred);
  else if (best != preferred)
    LogError("the font {} is missing; texts use {}", *preferred, *best);
  return bestPath;
}

class Fonts {
 public:
  static Fonts& Get() {
    static Fonts& fonts = *new Fonts;  // never destroyed: without it, leak checkers would report the open fonts
    return fonts;
  }

  // Returns null if no font is installed.
  TTF_Font* GetTextFont(int size, int outline) {
    if (textFonts_.size() > maxOpenFonts && !textFonts_.contains({size, outline})) {
      for (const auto& [sizeAndOutline, font] : textFonts_) TTF_CloseFont(font);
      textFonts_.clear();
    }
    TTF_Font*& font = textFonts_[{size, outline}];
    if (!font && !textFontFile_.empty()) {
      font = TTF_OpenFont(textFontFile_.c_str(), size);
      if (!font) return LogError("{} can't be read: {}", textFontFile_, SDL_GetError()), textFontFile_.clear(), nullptr;
      TTF_SetFontHinting(font, size == measuringFontSize ? TTF_HINTING_NONE : TTF_HINTING_LIGHT);
      if (outline > 0) TTF_SetFontOutline(font, outline);
    }
    return font;
  }

 private:
  Fonts() {
    if (TTF_Init() != 0) {
      LogError("no texts: {}", SDL_GetError());
      return;
    }
    textFontFile_ =
        FindFontPath({"NanumSquareRoundEB.ttf", "NanumSquareRoundB.ttf", "NanumSquareB.ttf", "NanumBarunGothicBold.ttf",
                      "NanumGothicBold.ttf", "NotoSansCJK-Bold.ttc", "DejaVuSans-Bold.ttf", "DejaVuSans.ttf"});
  }

  std::string textFontFile_;
  std::map<std::pair<int, int>, TTF_Font*> textFonts_;
};
}  // namespace

float GetGlyphAdvanceRatio(char32_t codePoint) {
  const std::lock_guard lock(GetMutex());
  static std::unordered_map<char32_t, float> knownAdvances;
  constexpr float advanceWithoutFont = 0.5f;
  const auto [entry, isNew] = knownAdvances.try_emplace(codePoint, advanceWithoutFont);
  if (isNew)
    if (TTF_Font* font = Fonts::Get().GetTextFont(measuringFontSize, 0)) {
      int advance = 0;
      if (TTF_GlyphMetrics32(font, codePoint, nullptr, nullptr, nullptr, nullptr, &advance) == 0)
        entry->second = float(advance) / measuringFontSize;
    }
  return entry->second;
}

float GetGlyphKerningRatio(char32_t previousCodePoint, char32_t codePoint) {
  constexpr char32_t lastLatinLetter = 0x17f;
  if (previousCodePoint > lastLatinLetter || codePoint > lastLatinLetter) return 0;
  const std::lock_guard lock(GetMutex());
  static std::unordered_map<uint32_t, float> knownKernings;
  const auto [entry, isNew] = knownKernings.try_emplace(previousCodePoint << 16 | codePoint, 0.f);
  if (isNew)
    if (TTF_Font* font = Fonts::Get().GetTextFont(measuringFontSize, 0))
      entry->second = float(TTF_GetFontKerningSizeGlyphs32(font, previousCodePoint, codePoint)) / measuringFontSize;
  return entry->second;
}

namespace {
// Returns the pixels of the glyph, or only those of its outline if `outlinePixels` isn't 0.
GlyphPixels RenderGlyphOrOutline(char32_t codePoint, int fontPixels, int outlinePixels) {
  TTF_Font* font = Fonts::Get().GetTextFont(fontPixels, outlinePixels);
  if (!font) return {};
  int left = 0, top = 0;
  TTF_GlyphMetrics32(font, codePoint, &left, nullptr, nullptr, &top, nullptr);
  SDL_Surface* surface = TTF_RenderGlyph32_Blended(font, codePoint, {255, 255, 255, 255});
  if (!surface) return {};
  // SDL moves a glyph that would be cut off on the left or at the top. `penPosition` must move with the glyph.
  const int ascent = TTF_FontAscent(font);
  const int movedRight = std::max(0, -left), movedDown = std::max(0, top - ascent);
  const Vec2 penPosition{float(outlinePixels + movedRight), float(ascent - outlinePixels + movedDown)};
  return {ConvertToPixelsAndFree(surface), penPosition};
}

// The font library leaves holes where a shape is smaller than the width of its outline: around dots, and inside digits
// such as 8. This function fills them, by making all pixels opaque that are less than `outlinePixels` from the glyph.
// So the outline is also opaque behind the glyph.
void FillOutlineHoles(GlyphPixels& outline, const GlyphPixels& glyph, int outlinePixels) {
  constexpr int minAlpha = 32;           // paler pixels belong to the smooth edge of the glyph
  const int radius = outlinePixels - 1;  // keeps the smooth edge of the outline
  const int shiftX = int(outline.penPosition.x - glyph.penPosition.x);
  const int shiftY = int(outline.penPosition.y - glyph.penPosition.y);
  Pixels& target = outline.pixels;
  for (int y = 0; y < glyph.pixels.height; ++y)
    for (int x = 0; x < glyph.pixels.width; ++x) {
      const int start = x;
      while (glyph.pixels.AlphaAt(x, y) >= minAlpha) ++x;
      if (x == start) continue;
      for (int distance = -radius; distance <= radius; ++distance) {
        const int row = y + shiftY + distance, reach = int(std::sqrt(radius * radius - distance * distance));
        const int left = std::max(start + shiftX - reach, 0), right = std::min(x + shiftX + reach, target.width);
        if (row >= 0 && row < target.height && left < right)
          std::fill_n(target.data.begin() + row * target.width + left, right - left, 0xffffffff);
      }
    }
}
}  // namespace

GlyphPixels RenderGlyph(char32_t codePoint, int fontPixels, int outlinePixels) {
  const std::lock_guard lock(GetMutex());
  GlyphPixels result = RenderGlyphOrOutline(codePoint, fontPixels, outlinePixels);
  if (outlinePixels > 0) FillOutlineHoles(result, RenderGlyphOrOutline(codePoint, fontPixels, 0), outlinePixels);
  return result;
}
