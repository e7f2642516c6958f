/*
 * Looks up the game's texts by key and checks the markup inside them. Initialize builds one map
 * over the rows of all lists, and the lookups by key go through FindText on that map, so they find
 * nothing before it has run. The checks don't use the table: they get a text from the caller, cut
 * it at each marker such as "<" or "{", and examine the start of each part. They report mistakes
 * only through the log and leave the text as it is.
 */
#include "tables/language.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/values/lists.h"
#include "tables/palette.h"

TABLE(Table_Language)

const std::string& LanguageCommon::GetLanguage() const { return GetLanguage(LocalizeManager::CurrentLanguage()); }

void Table_Language::Initialize() {
  Table::Initialize();
  // The map holds views of the Key strings and pointers to the rows, so the lists must not change
  // afterwards unless the map is built again. Without clearing, a second call would keep the old
  // entries and report their keys as duplicates.
  textsByKey_.clear();
  // If several lists contain the same key, the game uses the text from the first of these lists.
  for (std::vector<LanguageCommon>* textRows : {&Tutorial,         &UI,           &Mail,         &Noti,
                                                &Profile,          &Currency,     &CurrencyDesc, &Chapter,
                                                &CharacterComment, &Stage,        &Character,    &AwakeAbility,
                                                &CharacterSkill,   &PassiveSkill, &Debuff,       &Relic,
                                                &RelicDesc,        &RelicType,    &Food,         &FoodDesc,
                                                &FacilityName,     &FacilityDesc, &Speech,       &Quest,
                                                &Achievement,      &Tips,         &Update})
    for (const LanguageCommon& row : *textRows)
      if (!textsByKey_.emplace(row.Key, &row).second) LogError("The key '{}' is duplicated.", row.Key);
}

const LanguageCommon* Table_Language::FindText(std::string_view key) const {
  const auto found = textsByKey_.find(key);
  return found == textsByKey_.end() ? nullptr : found->second;
}

namespace {
// The lookups return references, so the replacement text must outlive the call; a local string
// would not.
const std::string missingText = "-";
}

const std::string& Table_Language::GetLanguage(std::string_view key) const {
  const LanguageCommon* row = FindText(key);
  return row ? row->GetLanguage() : missingText;
}

const std::string& Table_Language::GetLanguage(std::string_view key, LanguageType languageType) const {
  if (const LanguageCommon* row = FindText(key)) return row->GetLanguage(languageType);
  LogManager::DebugLogError("The specified localization key does not exist.");
  return missingText;
}

std::string Table_Language::GetTierLanguage(Tier tier, bool isOnLightBackground) const {
  constexpr Color white, shade{0xb2, 0xb2, 0xb2, 0xff};
  // The shade keeps 0xb2 of 0xff, about 70 percent, in red, green and blue.
  const Color color = TierColor(tier).Times(isOnLightBackground ? shade : white);
  const std::string& tierName = GetLanguage("Tier_" + Name(tier));
  // Each channel gets two hexadecimal digits, with a leading zero if needed: 255, 128, 0 gives
  // #FF8000. Alpha is left out. If the tier has no text, the tag encloses "-".
  return fmt::format("<color=#{:02X}{:02X}{:02X}>{}</color>", color.r, color.g, color.b, tierName);
}

// ---- checks of single texts ----

namespace {
void ReportTextError(std::string_view check, std::string_view id, std::string_view text) {
  LogError("Localize Table Error - {} check - ID : {} {}", check, id, text);
}

int Count(std::string_view text, auto matches) { return int(std::count_if(text.begin(), text.end(), matches)); }
// For a char argument, the compiler prefers this overload to the template above, which takes a
// predicate.
int Count(std::string_view text, char character) { return int(std::count(text.begin(), text.end(), character)); }
// Only ASCII letters count here, so the bytes of Korean characters in UTF-8 are neither upper nor
// lower case.
bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }

std::string ToLowerCase(std::string_view text) {
  std::string lowerCase(text);
  // The cast is needed because std::tolower is undefined for negative values, which a plain char
  // can have in UTF-8 text.
  for (char& c : lowerCase) c = char(std::tolower(static_cast<unsigned char>(c)));
  return lowerCase;
}

// Splits the text at each `marker`. Returns all parts except the one before the first marker.
std::vector<std::string_view> GetTextsAfterEachMarker(std::string_view text, std::string_view marker) {
  // For example, "a{0}b{1}" with the marker "{" gives "0}b" and "1}". The parts are views, so they
  // are valid only as long as the text is. The marker must not be empty, or the search would never
  // advance.
  std::vector<std::string_view> textsAfterMarkers;
  for (size_t markerPosition = text.find(marker); markerPosition != std::string_view::npos;) {
    const size_t markerEnd = markerPosition + marker.size();
    markerPosition = text.find(marker, markerEnd);
    // After the last marker, the length is npos, which makes substr run to the end of the text.
    textsAfterMarkers.push_back(
        text.substr(markerEnd, markerPosition == std::string_view::npos ? markerPosition : markerPosition - markerEnd));
  }
  return textsAfterMarkers;
}

// Returns the number of a placeholder without its format. For example, "0:D2" gives "0".
std::string RemovePlaceholderFormat(std::string_view placeholder) {
  std::string number(placeholder);
  // The search ignores case, so ":D2" and ":d2" both match. Lower-casing keeps the length, so the
  // position also fits the original string. Other formats stay: "0:N0" is left whole, and
  // CheckString then reports its ":" and its "N".
  const size_t formatPosition = ToLowerCase(number).find(":d2");
  if (formatPosition != std::string::npos) number.erase(formatPosition, 3);
  return number;
}

// Checks a tag that shows a sprite, or that changes the size or color of the text. `tag` doesn't include < and >.
void CheckTag(std::string_view tag, std::string_view id, std::string_view text) {
  static constexpr std::string_view colors[] = {
      "aqua",   "black", "blue",  "brown",  "cyan",   "darkblue", "fuchsia", "green", "grey",  "lime",   "magenta",
      "maroon", "navy",  "olive", "orange", "purple", "red",      "silver",  "teal",  "white", "yellow", "lightblue"};
  // The kind of tag is found without regard to case, so that "Color=red" still reaches the color
  // checks and its capital is reported. A tag with none of the three words passes unchecked.
  const std::string lowerCase = ToLowerCase(tag);
  const int spaceCount = Count(tag, ' '), equalsCount = Count(tag, '=');
  if (lowerCase.find("sprite") != std::string::npos) {
    for (int i = Count(tag, IsUpper); i > 0; --i) ReportTextError("[sprite] ordinal", id, text);
    if (spaceCount != 1) return ReportTextError("[sprite] space", id, text);
    if (equalsCount != 1) return ReportTextError("[sprite] equal", id, text);
    // "sprite index" has 11 lower-case letters, so "sprite index=3" passes, while a further letter
    // anywhere in the tag is reported.
    if (Count(tag, IsLower) != 11 || !tag.starts_with("sprite index")) ReportTextError("[sprite] char", id, text);
  } else if (lowerCase.find("size") != std::string::npos) {
    for (int i = Count(tag, IsUpper); i > 0; --i) ReportTextError("[size] ordinal", id, text);
    if (spaceCount) ReportTextError("[size] space", id, text);
    // An opening tag such as "size=40" has one equals sign and just the four letters of "size".
    // Without an equals sign, only the exact closing tag is accepted.
    if (equalsCount == 1) {
      if (Count(tag, IsLower) != 4 || !tag.starts_with("size")) ReportTextError("[size] char", id, text);
    } else if (tag != "/size") {
      ReportTextError("[size] equal", id, text);
    }
  } else if (lowerCase.find("color") != std::string::npos) {
    std::string tagWithoutCode(tag);  // without the six digits of a color code
    // The digits go because A to F would count as capitals and a to f as extra letters:
    // "color=#FF00AA" becomes "color=#".
    if (const size_t position = tagWithoutCode.find('#'); position != std::string::npos)
      tagWithoutCode.erase(position + 1, 6);
    for (int i = Count(tagWithoutCode, IsUpper); i > 0; --i) ReportTextError("[color] ordinal", id, text);
    if (spaceCount) ReportTextError("[color] space", id, text);
    if (equalsCount == 1) {
      const std::string value = lowerCase.substr(lowerCase.find('=') + 1);
      // Five letters are just the word "color", as in "color=#" after the code is removed. More
      // letters mean a color name: "color=red" has eight, so "red" is looked up in the list.
      const bool isValid = Count(tagWithoutCode, IsLower) == 5
                               ? tag.starts_with("color")
                               : std::find(std::begin(colors), std::end(colors), value) != std::end(colors);
      if (!isValid) ReportTextError("[color] char", id, text);
    } else if (tag != "/color") {
      ReportTextError("[color] equal", id, text);
    }
  }
}
}  // namespace

void LanguageTableCheck::CheckString(std::string_view id, std::string_view text,
                                     const std::vector<std::string>& markersToCheck) {
  for (const std::string& marker : markersToCheck) {
    const bool isWideTilde = marker == "～", isTagStart = marker == "<", isPlaceholderStart = marker == "{";
    if (isWideTilde && text.find(marker) != std::string_view::npos) ReportTextError("[{~}] space", id, text);
    // Entries other than "<" and "{" need no parsing, and unknown ones have no effect.
    if (!isTagStart && !isPlaceholderStart) continue;
    for (const std::string_view textAfterMarker : GetTextsAfterEachMarker(text, marker)) {
      const size_t closingPosition = textAfterMarker.find(isTagStart ? '>' : '}');
      // Each part ends at the next marker, so in "<size=3<b>" the first tag counts as unclosed
      // although a ">" follows later. The return also skips the remaining markers.
      if (closingPosition == std::string_view::npos) return ReportTextError("[{~}] space", id, text);
      const std::string_view tagOrPlaceholder = textAfterMarker.substr(0, closingPosition);
      if (isTagStart) {
        CheckTag(tagOrPlaceholder, id, text);
        continue;
      }
      const std::string number = RemovePlaceholderFormat(tagOrPlaceholder);
      // Spaces are left out here because they get a report of their own below, one for the
      // placeholder however many it has. Other invalid characters get one report each.
      const int invalidCharacterCount = Count(number, [](char c) { return c != ' ' && (c < '0' || c > '9'); });
      for (int i = 0; i < invalidCharacterCount; ++i) ReportTextError("[{?}] space ", id, text);
      if (Count(number, ' ')) ReportTextError("[{?}] space", id, text);
    }
  }
}

void LanguageTableCheck::FormatCheck(std::string_view ID, std::string_view text,
                                     const std::vector<std::string>& expectedNumbers) {
  std::vector<std::string> foundNumbers;
  for (const std::string_view textAfterBrace : GetTextsAfterEachMarker(text, "{")) {
    const size_t closingPosition = textAfterBrace.find('}');
    if (closingPosition == std::string_view::npos) return ReportTextError("[{?}] duplicate", ID, text);
    std::string number = RemovePlaceholderFormat(textAfterBrace.substr(0, closingPosition));
    // The format is already removed, so "{0}" and "{0:D2}" in one text count as the same
    // placeholder.
    if (Contains(foundNumbers, number))
      ReportTextError("[{?}] duplicate", ID, text);
    else
      foundNumbers.push_back(std::move(number));
  }
  // The found numbers are distinct, so with equal counts, a missing expected number also means
  // that an unexpected one is there. Found 0 and 2 with 0 and 1 expected gives one report, for the
  // 1. The order in the text doesn't matter.
  if (foundNumbers.size() != expectedNumbers.size()) return ReportTextError("[{?}]", ID, text);
  for (const std::string& expectedNumber : expectedNumbers)
    if (!Contains(foundNumbers, expectedNumber)) ReportTextError("[{?}]", ID, text);
}

void LanguageTableCheck::ShopCheck(std::string_view ID, std::string_view text) {
  for (const std::string_view colorCode : GetTextsAfterEachMarker(text, "#")) {
    // The distance to ">" is the number of digits: "ff0000>" gives 6. The characters themselves
    // aren't checked. Without a ">" before the next "#", the result is npos, which is reported
    // too, so a "#" in ordinary text also counts as a color code.
    const size_t digitCount = colorCode.find('>');
    const bool isValidColorCode = digitCount == 6 || digitCount == 8;
    if (!isValidColorCode) ReportTextError("[#]", ID, text);
  }
}

void LanguageTableCheck::SpriteIndexCheck(std::string_view ID, std::string_view text,
                                          const std::vector<std::string>& expectedIndices) {
  std::vector<std::string_view> foundIndices;
  for (const std::string_view textAfterMarker : GetTextsAfterEachMarker(text, "index=")) {
    const size_t indexLength = textAfterMarker.find('>');
    if (indexLength == std::string_view::npos)
      ReportTextError("[sprite]", ID, text);
    else
      foundIndices.push_back(textAfterMarker.substr(0, indexLength));
  }
  // Repeated sprites are kept in the list, so a sprite that is shown twice must also be expected
  // twice. Unlike FormatCheck, this goes on after a wrong count and also names each missing index
  // by a report.
  if (foundIndices.size() != expectedIndices.size()) ReportTextError("[sprite]", ID, text);
  for (const std::string& expectedIndex : expectedIndices)
    if (!Contains(foundIndices, expectedIndex)) ReportTextError("[sprite]", ID, text);
}
