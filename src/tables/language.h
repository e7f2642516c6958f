// All texts that the game shows, in Korean and English. The code finds a text by its key.
#pragma once

#include <unordered_map>

#include "foundation/ids/types.h"
#include "tables/table.h"

struct LanguageCommon {
  std::string Key, KOR, ENG;
  FIELDS(Key, KOR, ENG)

  const std::string& GetLanguage() const;  // in the player's language
  const std::string& GetLanguage(LanguageType languageType) const {
    switch (languageType) {
      case LanguageType::KOR: return KOR;
      case LanguageType::ENG:
      case LanguageType::NONE: break;
    }
    return ENG;
  }
};

class Table_Language : public Table<Table_Language> {
 public:
  std::vector<LanguageCommon> Tutorial, UI, Mail, Noti, Profile, Currency, CurrencyDesc, Chapter, Stage, AwakeAbility,
      Character, CharacterComment, CharacterSkill, PassiveSkill, Debuff, Relic, RelicDesc, RelicType, Food, FoodDesc,
      FacilityName, FacilityDesc, Speech, Quest, Achievement, Tips, Update;
  FIELDS(Tutorial, UI, Mail, Noti, Profile, Currency, CurrencyDesc, Chapter, Stage, AwakeAbility, Character,
         CharacterComment, CharacterSkill, PassiveSkill, Debuff, Relic, RelicDesc, RelicType, Food, FoodDesc,
         FacilityName, FacilityDesc, Speech, Quest, Achievement, Tips, Update)
  void Initialize() override;

  // Returns the text in the player's language, or "-" if the key is unknown.
  const std::string& GetLanguage(std::string_view key) const;
  // Returns the text in this language. If the key is unknown, logs an error and returns "-".
  const std::string& GetLanguage(std::string_view key, LanguageType languageType) const;
  bool HasLanguage(std::string_view key) const { return FindText(key) != nullptr; }
  // Returns the name of the tier, with a tag for its color. On a light background, the color is darker.
  std::string GetTierLanguage(Tier tier, bool isOnLightBackground = false) const;

 private:
  const LanguageCommon* FindText(std::string_view key) const;
  std::unordered_map<std::string_view, const LanguageCommon*> textsByKey_;
};

// Returns the text in the player's language, or "-" if the key is unknown.
inline const std::string& Translate(std::string_view key) { return Table_Language::Instance()->GetLanguage(key); }

// These functions log an error for each mistake that they find in a text.
namespace LanguageTableCheck {
// Each entry of `markersToCheck` turns on a check: "<" checks the tags, "{" checks the placeholders, and "～" checks
// that the text doesn't contain this character.
void CheckString(std::string_view id, std::string_view text, const std::vector<std::string>& markersToCheck);
// Checks that the text contains each placeholder of `expectedNumbers` exactly once, and no other placeholders.
void FormatCheck(std::string_view ID, std::string_view text, const std::vector<std::string>& expectedNumbers);
// Checks that all color codes, such as <color=#ff0000>, have six or eight digits.
void ShopCheck(std::string_view ID, std::string_view text);
// Checks that the text contains all sprites of `expectedIndices`, and no other sprites.
void SpriteIndexCheck(std::string_view ID, std::string_view text, const std::vector<std::string>& expectedIndices);
}  // namespace LanguageTableCheck
