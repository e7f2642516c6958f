#include "engine/draw/text_font.h"

#include <SDL2/SDL_ttf.h>
#include <fmt/format.h>

#include <filesystem>
#include <map>
#include <unordered_map>

#include "engine/base/log.h"

namespace files = std::filesystem;

namespace {
constexpr size_t most = 24;    // fonts that are open: each keeps pictures of its letters, though the painter has them
constexpr int measured = 200;  // letters are measured at this size, so that rounding does not matter

std::recursive_mutex& Mutex() {  // the library is for one thread at a time
  static std::recursive_mutex mutex;
  return mutex;
}

// The first of these files that is installed.
std::string FindFont(std::initializer_list<std::string_view> wanted) {
  std::map<std::string, std::string> found;
  for (const char* folder : {"/usr/share/fonts/truetype", "/usr/share/fonts", "/usr/local/share/fonts"}) {
    std::error_code error;
    for (files::recursive_directory_iterator it(folder, error), end; !error && it != end; it.increment(error))
      found.emplace(it->path().filename(), it->path());
    for (const std::string_view name : wanted)
      if (const auto file = found.find(std::string(name)); file != found.end()) {
        if (name != *wanted.begin()) LogError("the font {} is missing; texts use {}", *wanted.begin(), name);
        return file->second;
      }
  }
  LogError("the font {} is missing", *wanted.begin());
  return "";
}

class Fonts {
 public:
  static Fonts& Get() {
    static Fonts fonts;
    return fonts;
  }

  // Null without any font.
  TTF_Font* Text(int size, int outline) {
    if (text_.size() > most && !text_.contains({size, outline})) {
      for (const auto& [look, font] : text_) TTF_CloseFont(font);
      text_.clear();
    }
    TTF_Font*& font = text_[{size, outline}];
    if (!font && !file_.empty()) {
      font = TTF_OpenFont(file_.c_str(), size);
      if (!font) return LogError("{} can't be read: {}", file_, SDL_GetError()), file_.clear(), nullptr;
      TTF_SetFontHinting(font, size == measured ? TTF_HINTING_NONE : TTF_HINTING_LIGHT);
      if (outline > 0) TTF_SetFontOutline(font, outline);
    }
    return font;
  }

  TTF_Font* Emoji() {
    if (!emojiTried_) {
      emojiTried_ = true;
      if (const std::string file = FindFont({"NotoColorEmoji.ttf"}); !file.empty()) {
        emoji_ = TTF_OpenFont(file.c_str(), 109);
        if (!emoji_) LogError("{} can't be read: {}", file, SDL_GetError());
        std::error_code error;
        if (emoji_) emojiName_ = fmt::format("{} {}", file, files::file_size(file, error));
      }
    }
    return emoji_;
  }
  const std::string& EmojiName() { return Emoji(), emojiName_; }

 private:
  Fonts() {
    if (TTF_Init() != 0) {
      LogError("no texts: {}", SDL_GetError());
      return;
    }
    file_ = FindFont({"NanumSquareRoundEB.ttf", "NanumSquareRoundB.ttf", "NanumSquareB.ttf", "NanumBarunGothicBold.ttf",
                      "NanumGothicBold.ttf", "NotoSansCJK-Bold.ttc", "DejaVuSans-Bold.ttf", "DejaVuSans.ttf"});
  }

  std::string file_;
  std::map<std::pair<int, int>, TTF_Font*> text_;
  TTF_Font* emoji_ = nullptr;
  std::string emojiName_;
  bool emojiTried_ = false;
};
}  // namespace

float GlyphAdvance(char32_t letter) {
  const std::lock_guard lock(Mutex());
  static std::unordered_map<char32_t, float> known;
  const auto [entry, isNew] = known.try_emplace(letter, 0.5f);
  if (isNew)
    if (TTF_Font* font = Fonts::Get().Text(measured, 0)) {
      int advance = 0;
      if (TTF_GlyphMetrics32(font, letter, nullptr, nullptr, nullptr, nullptr, &advance) == 0)
        entry->second = float(advance) / measured;
    }
  return entry->second;
}

float LetterKerning(char32_t before, char32_t letter) {
  if (before > 0x17f || letter > 0x17f) return 0;
  const std::lock_guard lock(Mutex());
  static std::unordered_map<uint32_t, float> known;
  const auto [entry, isNew] = known.try_emplace(before << 16 | letter, 0.f);
  if (isNew)
    if (TTF_Font* font = Fonts::Get().Text(measured, 0))
      entry->second = float(TTF_GetFontKerningSizeGlyphs32(font, before, letter)) / measured;
  return entry->second;
}

GlyphPixels RenderGlyph(char32_t letter, int size, int outline) {
  const std::lock_guard lock(Mutex());
  TTF_Font* font = Fonts::Get().Text(size, outline);
  if (!font) return {};
  int left = 0, top = 0;
  TTF_GlyphMetrics32(font, letter, &left, nullptr, nullptr, &top, nullptr);
  SDL_Surface* surface = TTF_RenderGlyph32_Blended(font, letter, {255, 255, 255, 255});
  if (!surface) return {};
  // The library moves a letter that begins before its pen, or reaches above the font's height, into the picture.
  const int ascent = TTF_FontAscent(font);
  return {TakePixels(surface),
          {float(outline + std::max(0, -left)), float(ascent - outline + std::max(0, top - ascent))}};
}

Pixels RenderEmoji(const std::string& glyph) {
  const std::lock_guard lock(Mutex());
  TTF_Font* font = Fonts::Get().Emoji();
  SDL_Surface* surface = font ? TTF_RenderUTF8_Blended(font, glyph.c_str(), {255, 255, 255, 255}) : nullptr;
  return TakePixels(surface);
}

std::string EmojiFont() {
  const std::lock_guard lock(Mutex());
  return Fonts::Get().EmojiName();
}
