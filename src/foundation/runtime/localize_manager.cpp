/*
 * Picks the language of the texts, tells listeners about changes and masks rude words. Load
 * prepares the word list in the form that GetFilterString relies on, then stores the system's
 * language without calling listeners. ChangeLanguage stores a different language and does call
 * them.
 */
#include "foundation/runtime/localize_manager.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/files/key_value_store.h"

COMPONENT(LocalizeManager)

LanguageType LocalizeManager::CurrentLanguage() {
  return IsInstance() ? Instance()->currentLanguage_ : LanguageType::ENG;
}

const char* LocalizeManager::GetLanguageCode(LanguageType languageType) {
  switch (languageType) {
    case LanguageType::KOR: return "ko";
    case LanguageType::ENG:
    case LanguageType::NONE: break;
  }
  return "en";
}

LanguageType LocalizeManager::GetSystemLanguage() {
  // The first variable that isn't empty decides, even if the game lacks its language: LC_ALL=fr_FR
  // gives English although LANG is ko_KR.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (const char* value = std::getenv(variable); value && *value) {
      const std::string_view locale = value;  // "ko_KR.UTF-8"
      // For a plain "ko", find_first_of returns npos, and substr then keeps the whole text.
      const std::string_view languageCode = locale.substr(0, locale.find_first_of("_.@"));
      for (const LanguageType language : enumValues<LanguageType>)
        if (languageCode == GetLanguageCode(language)) return language;
      break;
    }
  return LanguageType::ENG;
}

void LocalizeManager::SetAndSaveLanguage(LanguageType languageType) {
  currentLanguage_ = languageType;
  KeyValueStore::Get().SetText("LanguageType", Name(languageType));
  KeyValueStore::Get().FlushInBackground();
}

void LocalizeManager::ChangeLanguage(LanguageType languageType) {
  if (languageType == currentLanguage_) return;
  SetAndSaveLanguage(languageType);
  languageChanged_.Emit(languageType);
}

void LocalizeManager::RegistLocalize(Subscription& subscription, std::function<void(LanguageType)> onLanguage) {
  subscription = languageChanged_.Listen(onLanguage);
  onLanguage(currentLanguage_);
}

namespace {
// Converts Latin letters to lower case. All other bytes stay as they are.
std::string ToLowerCase(std::string_view text) {
  std::string lowerCase(text);
  for (char& c : lowerCase)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lowerCase;
}

// Whether this byte is a lower-case Latin letter, or part of a non-Latin letter (above 127 in UTF-8).
bool IsLetterByte(char c) { return (c >= 'a' && c <= 'z') || (c & 0x80); }
}  // namespace

std::string LocalizeManager::GetFilterString(std::string_view text) const {
  // Lower-casing keeps the number of bytes, so positions found in this copy also fit the original
  // text and isHidden.
  const std::string lowerCase = ToLowerCase(text);
  std::vector<bool> isHidden(text.size());  // for each byte of the text
  for (const std::string& rudeWord : rudeWords_) {
    const bool needsWordStart = rudeWord.front() == ' ', needsWordEnd = rudeWord.back() == ' ';
    // Cuts off the marker spaces: " bad" has 4 bytes and one marker, so substr(1, 3) gives "bad".
    const std::string_view word =
        std::string_view(rudeWord).substr(needsWordStart, rudeWord.size() - needsWordStart - needsWordEnd);
    // The search goes on from begin + 1, not from the end of the match, so overlapping matches are
    // masked as well.
    for (size_t begin = lowerCase.find(word); begin != std::string::npos; begin = lowerCase.find(word, begin + 1)) {
      const size_t end = begin + word.size();
      if (needsWordStart && begin > 0 && IsLetterByte(lowerCase[begin - 1])) continue;
      if (needsWordEnd && end < lowerCase.size() && IsLetterByte(lowerCase[end])) continue;
      std::fill_n(isHidden.begin() + begin, word.size(), true);
    }
  }
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // In UTF-8, the later bytes of a character have the form 10xxxxxx. Skipping them gives one
    // asterisk for a hidden three-byte Korean syllable instead of three.
    const bool isFirstByteOfCharacter = (text[i] & 0xc0) != 0x80;
    if (!isHidden[i])
      result += text[i];
    else if (isFirstByteOfCharacter)
      result += '*';
  }
  return result;
}

void LocalizeManager::Load() {
  rudeWords_.clear();
  if (const auto file = DataFile::Load(AssetPath("words/rude.json")); file && file->Root())
    Read(rudeWords_, *file->Root());
  // GetFilterString calls front and back, which need a non-empty string. Words of spaces alone
  // contain no letters to mask.
  std::erase_if(rudeWords_, [](const std::string& word) { return word.find_first_not_of(' ') == std::string::npos; });
  for (std::string& word : rudeWords_) word = ToLowerCase(word);
  SetAndSaveLanguage(GetSystemLanguage());
  SceneSingleton::Load();
}
