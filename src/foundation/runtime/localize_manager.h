// The language of the game's texts: that of the device, or English. Also masks rude words in the names of other
// players.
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

  // Calls `function` with the present language at once, and again whenever it changes, until `subscription` is
  // destroyed. An older subscription in this variable ends.
  void RegistLocalize(Subscription& subscription, std::function<void(LanguageType)> function);

  std::string GetFilterString(std::string_view text) const;  // replaces each letter of a rude word by a star

  void Load() override;

 private:
  void SetLanguage(LanguageType languageType);

  LanguageType currentLanguage_ = LanguageType::ENG;
  Signal<LanguageType> refreshLanguage_;
  // In lower case. A space at the start or end of an entry means that the word is only masked if no letter precedes or
  // follows it.
  std::vector<std::string> rudeWords_;
};
