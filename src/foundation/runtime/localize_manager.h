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
  static const char* CodeOf(LanguageType languageType);  // "ko" or "en", as in the device's locale
  void ChangeLanguage(LanguageType languageType);        // only build/shot and tests use it yet

  // Calls back with the present language at once, and again whenever it changes. A listener that `subscription` already
  // holds is replaced.
  void RegistLocalize(Subscription& subscription, std::function<void(LanguageType)> function);

  std::string GetFilterString(std::string_view text) const;  // with a star for each letter of a rude word

  void Load() override;

 private:
  void SetLanguage(LanguageType languageType);

  LanguageType currentLanguage_ = LanguageType::ENG;
  Signal<LanguageType> refreshLanguage_;
  std::vector<std::string> rudeWords_;  // in lower case; a space at one end means that no letter may stand there
};
