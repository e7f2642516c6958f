// The language of the game's texts: that of the device, or English. Also hides rude words in the names of other
// players.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"

class LocalizeManager : public SceneSingleton<LocalizeManager> {
 public:
  static LanguageType CurrentLanguage();  // English before the manager is there
  static LanguageType GetSystemLanguage();
  static const char* CodeOf(LanguageType languageType);  // by which devices call it
  void ChangeLanguage(LanguageType languageType);

  // Hears the present language at once, and every other one later. One that listened before is replaced.
  void RegistLocalize(Subscription& subscription, std::function<void(LanguageType)> function);

  std::string GetFilterString(std::string_view text) const;  // with a star for each letter of a rude word

  void Load() override;

 private:
  void SetLanguage(LanguageType languageType);

  LanguageType currentLanguage_ = LanguageType::ENG;
  Signal<LanguageType> refreshLanguage_;
  std::vector<std::string> rudeWords_;  // in small letters; a blank at an end: no other letter may stand there
};
