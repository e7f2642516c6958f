// Chooses the language of the game's texts: the device's language if the game has it, otherwise English. Also masks
// rude words in the names of other players.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"

class LocalizeManager : public SceneSingleton<LocalizeManager> {
 public:
  static LanguageType CurrentLanguage();  // English before this manager exists
  static LanguageType GetSystemLanguage();
  static const char* GetLanguageCode(LanguageType languageType);  // "ko" or "en", as in the device's locale
  void ChangeLanguage(LanguageType languageType);                 // also calls the listeners of RegistLocalize

  // Calls `onLanguage` now, and whenever the language changes. The calls end when `subscription` is destroyed.
  void RegistLocalize(Subscription& subscription, std::function<void(LanguageType)> onLanguage);

  std::string GetFilterString(std::string_view text) const;  // replaces each letter of a rude word with an asterisk

  void Load() override;

 private:
  void SetAndSaveLanguage(LanguageType languageType);

  LanguageType currentLanguage_ = LanguageType::ENG;
  Signal<LanguageType> languageChanged_;
  // The rude words, in lower case. A space at the start or end of a rude word stands for the start or end of a whole
  // word. For example, " bad" matches "badge", but not "sinbad".
  std::vector<std::string> rudeWords_;
};
