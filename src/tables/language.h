// All texts that the game shows, by key, in Korean and English.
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

  // Returns "-" for an unknown key.
  const std::string& GetLanguage(std::string_view key) const;
  const std::string& GetLanguage(std::string_view key, LanguageType languageType) const;  // also reports an unknown key
  bool HasLanguage(std::string_view key) const { return FindText(key) != nullptr; }
  std::string GetTierLanguage(Tier tier) const;  // with a tag for the tier's color

 private:
  const LanguageCommon* FindText(std::string_view key) const;
  std::unordered_map<std::string_view, const LanguageCommon*> texts_;
};

// The text of this key in the player's language, or "-" if the key is unknown.
inline const std::string& Translate(std::string_view key) { return Table_Language::Instance()->GetLanguage(key); }

// These functions check the tags and placeholders of a text, and report errors.
namespace LanguageTableCheck {
void CheckString(std::string_view id, std::string_view text, const std::vector<std::string>& findList);
void FormatCheck(std::string_view ID, std::string_view text, const std::vector<std::string>& numberList);
void ShopCheck(std::string_view ID, std::string_view text);
void SpriteIndexCheck(std::string_view ID, std::string_view text, const std::vector<std::string>& colorList);
}  // namespace LanguageTableCheck
