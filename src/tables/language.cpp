#include "tables/language.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/log_manager.h"
#include "tables/palette.h"

TABLE(Table_Language)

const std::string& LanguageCommon::GetLanguage() const { return GetLanguage(LocalizeManager::CurrentLanguage()); }

void Table_Language::Initialize() {
  Table::Initialize();
  texts_.clear();
  // This order decides which row of a repeated key counts.
  for (std::vector<LanguageCommon>* list : {&Tutorial,         &UI,           &Mail,         &Noti,
                                            &Profile,          &Currency,     &CurrencyDesc, &Chapter,
                                            &CharacterComment, &Stage,        &Character,    &AwakeAbility,
                                            &CharacterSkill,   &PassiveSkill, &Debuff,       &Relic,
                                            &RelicDesc,        &RelicType,    &Food,         &FoodDesc,
                                            &FacilityName,     &FacilityDesc, &Speech,       &Quest,
                                            &Achievement,      &Tips,         &Update})
    for (const LanguageCommon& row : *list)
      if (!texts_.emplace(row.Key, &row).second)
        LogManager::DebugLogError(fmt::format("The key '{}' is duplicated.", row.Key));
}

const LanguageCommon* Table_Language::Find(std::string_view key) const {
  const auto found = texts_.find(key);
  return found == texts_.end() ? nullptr : found->second;
}

namespace {
const std::string missing = "-";
}

const std::string& Table_Language::GetLanguage(std::string_view key) const {
  const LanguageCommon* row = Find(key);
  return row ? row->GetLanguage() : missing;
}

const std::string& Table_Language::GetLanguage(std::string_view key, LanguageType languageType) const {
  if (const LanguageCommon* row = Find(key)) return row->GetLanguage(languageType);
  LogManager::DebugLogError("The specified localization key does not exist.");
  return missing;
}

std::string Table_Language::GetTierLanguage(Tier tier) const {
  const Color color = TierColor(tier);
  return fmt::format("<color=#{:02X}{:02X}{:02X}>{}</color>", color.r, color.g, color.b,
                     GetLanguage("Tier_" + Name(tier)));
}

// ---- checks of single texts ----

namespace {
void Report(std::string_view check, std::string_view id, std::string_view text) {
  LogError("Localize Table Error - {} check - ID : {} {}", check, id, text);
}

int Count(std::string_view text, auto matches) { return int(std::count_if(text.begin(), text.end(), matches)); }
int Count(std::string_view text, char wanted) { return int(std::count(text.begin(), text.end(), wanted)); }
bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }

std::string Lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = char(std::tolower(static_cast<unsigned char>(c)));
  return lower;
}

// The text behind each mark, up to the next one.
std::vector<std::string_view> PiecesAfter(std::string_view text, std::string_view mark) {
  std::vector<std::string_view> pieces;
  for (size_t at = text.find(mark); at != std::string_view::npos;) {
    const size_t from = at + mark.size();
    at = text.find(mark, from);
    pieces.push_back(text.substr(from, at == std::string_view::npos ? at : at - from));
  }
  return pieces;
}

// "0:D2" and the like without the form behind the number.
std::string WithoutForm(std::string_view placeholder) {
  std::string plain(placeholder);
  const size_t at = Lower(plain).find(":d2");
  if (at != std::string::npos) plain.erase(at, 3);
  return plain;
}

void CheckTag(std::string_view tag, std::string_view id, std::string_view text) {
  static constexpr std::string_view colors[] = {
      "aqua",   "black", "blue",  "brown",  "cyan",   "darkblue", "fuchsia", "green", "grey",  "lime",   "magenta",
      "maroon", "navy",  "olive", "orange", "purple", "red",      "silver",  "teal",  "white", "yellow", "lightblue"};
  const std::string lower = Lower(tag);
  const int blanks = Count(tag, ' '), equals = Count(tag, '=');
  if (lower.find("sprite") != std::string::npos) {
    for (int i = Count(tag, IsUpper); i > 0; --i) Report("[sprite] ordinal", id, text);
    if (blanks != 1) return Report("[sprite] space", id, text);
    if (equals != 1) return Report("[sprite] equal", id, text);
    if (Count(tag, IsLower) != 11 || !tag.starts_with("sprite index")) Report("[sprite] char", id, text);
  } else if (lower.find("size") != std::string::npos) {
    for (int i = Count(tag, IsUpper); i > 0; --i) Report("[size] ordinal", id, text);
    if (blanks) Report("[size] space", id, text);
    if (equals == 1) {
      if (Count(tag, IsLower) != 4 || !tag.starts_with("size")) Report("[size] char", id, text);
    } else if (tag != "/size") {
      Report("[size] equal", id, text);
    }
  } else if (lower.find("color") != std::string::npos) {
    std::string plain(tag);  // without the digits of a colour
    if (const size_t hash = plain.find('#'); hash != std::string::npos) plain.erase(hash + 1, 6);
    for (int i = Count(plain, IsUpper); i > 0; --i) Report("[color] ordinal", id, text);
    if (blanks) Report("[color] space", id, text);
    if (equals == 1) {
      const std::string value = lower.substr(lower.find('=') + 1);
      const bool good = Count(plain, IsLower) == 5
                            ? tag.starts_with("color")
                            : std::find(std::begin(colors), std::end(colors), value) != std::end(colors);
      if (!good) Report("[color] char", id, text);
    } else if (tag != "/color") {
      Report("[color] equal", id, text);
    }
  }
}
}  // namespace

void LanguageTableCheck::CheckString(std::string_view id, std::string_view text,
                                     const std::vector<std::string>& findList) {
  for (const std::string& mark : findList) {
    if (mark == "～" && text.find(mark) != std::string_view::npos) Report("[{~}] space", id, text);
    if (mark != "<" && mark != "{") continue;
    for (const std::string_view piece : PiecesAfter(text, mark)) {
      const size_t end = piece.find(mark == "<" ? '>' : '}');
      if (end == std::string_view::npos) return Report("[{~}] space", id, text);
      if (mark == "<") {
        CheckTag(piece.substr(0, end), id, text);
        continue;
      }
      const std::string inner = WithoutForm(piece.substr(0, end));
      const int strangers = Count(inner, [](char c) { return c != ' ' && (c < '0' || c > '9'); });
      for (int i = 0; i < strangers; ++i) Report("[{?}] space ", id, text);
      if (Count(inner, ' ')) Report("[{?}] space", id, text);
    }
  }
}

void LanguageTableCheck::FormatCheck(std::string_view ID, std::string_view text,
                                     const std::vector<std::string>& numberList) {
  std::vector<std::string> found;
  for (const std::string_view piece : PiecesAfter(text, "{")) {
    const size_t end = piece.find('}');
    if (end == std::string_view::npos) return Report("[{?}] duplicate", ID, text);
    std::string number = WithoutForm(piece.substr(0, end));
    if (std::find(found.begin(), found.end(), number) != found.end())
      Report("[{?}] duplicate", ID, text);
    else
      found.push_back(std::move(number));
  }
  if (found.size() != numberList.size()) return Report("[{?}]", ID, text);
  for (const std::string& number : numberList)
    if (std::find(found.begin(), found.end(), number) == found.end()) Report("[{?}]", ID, text);
}

void LanguageTableCheck::ShopCheck(std::string_view ID, std::string_view text) {
  for (const std::string_view piece : PiecesAfter(text, "#"))
    if (const size_t end = piece.find('>'); end != 6 && end != 8) Report("[#]", ID, text);
}

void LanguageTableCheck::SpriteIndexCheck(std::string_view ID, std::string_view text,
                                          const std::vector<std::string>& colorList) {
  std::vector<std::string_view> found;
  for (const std::string_view piece : PiecesAfter(text, "index=")) {
    const size_t end = piece.find('>');
    if (end == std::string_view::npos)
      Report("[sprite]", ID, text);
    else
      found.push_back(piece.substr(0, end));
  }
  if (found.size() != colorList.size()) Report("[sprite]", ID, text);
  for (const std::string& color : colorList)
    if (std::find(found.begin(), found.end(), color) == found.end()) Report("[sprite]", ID, text);
}
