/*
 * Checks the texts of the language table and whether the texts that the game asks for exist.
 * Creating a TextCheck reads the table, reports errors within the rows and fills the index of
 * keys. The two checks that follow only look up keys in that index, one for keys built from ids
 * and the other for keys written in source files and assets. CheckPlaceholders works without this
 * class and compares the English texts with those of a released table.
 */
#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "engine/base/data.h"
#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "tables/language.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

namespace {
// Returns the numbers without their format: "{1:D2} of {0}" gives "0" and "1". As this is a set,
// translations may change the order of placeholders or repeat them.
std::set<std::string> FindPlaceholders(const std::string& text) {
  // Kept in a static, because building a regex is slow and this runs several times for each text.
  // Braces with any other content, such as "{0:N0}", don't count as placeholders.
  static const std::regex placeholder(R"(\{(\d+)(:D2)?\})");
  std::set<std::string> numbers;
  for (std::sregex_iterator found(text.begin(), text.end(), placeholder), end; found != end; ++found)
    numbers.insert(found->str(1));
  return numbers;
}

std::u32string GetCodePoints(std::string_view text) {
  std::u32string codePoints;
  // The loop has no step of its own, because NextCodePoint moves the position.
  for (size_t position = 0; position < text.size();) codePoints += NextCodePoint(text, position);
  return codePoints;
}

// Returns the width of the longest line. The unit is the width of a Latin letter. Korean letters, and symbols such as →
// and ★, are twice as wide.
int MeasureWidth(std::string_view text) {
  // Everything before the arrows in Unicode counts as one letter, including curly quotes and
  // dashes. "A→가" is 1 + 2 + 2 = 5 wide.
  constexpr char32_t firstWideCodePoint = U'←';
  int width = 0, widest = 0;
  for (const char32_t codePoint : GetCodePoints(text)) {
    // A line break starts again at 0, so "ab\n가나다" is 6 wide and not 8. Tags and placeholders
    // count as they are written: "{0}" takes 3.
    width = codePoint == '\n' ? 0 : width + (codePoint < firstWideCodePoint ? 1 : 2);
    widest = std::max(widest, width);
  }
  return widest;
}

bool IsHangul(char32_t codePoint) {
  // Unicode has the single consonants and vowels in one block, apart from the complete syllables,
  // so they need their own range.
  const bool isSingleLetter = codePoint >= U'ㄱ' && codePoint <= U'ㅣ';  // as in ㅋㅋ and ㅠㅠ
  return isSingleLetter || IsHangulSyllable(codePoint);
}
bool HasHangul(std::string_view text) { return std::ranges::any_of(GetCodePoints(text), IsHangul); }

bool Contains(std::u32string_view characters, char32_t codePoint) {
  return characters.find(codePoint) != characters.npos;
}

// Whether the game's font has this character. It has plain Latin letters and Hangul, but no accents and few symbols.
bool CanBeDrawn(char32_t codePoint) {
  // The first condition accepts all of ASCII, including the line breaks that texts may contain.
  return codePoint < 0x80 || IsHangul(codePoint) || Contains(U"‘’“”「」–—…·×°¼½¾©™←→↔⇒★☆♥♡♪※", codePoint);
}

// Phones, office programs and web pages insert some characters that the game's texts can't contain. Returns what to
// write instead, or "" if there is no replacement.
std::string_view FindReplacement(char32_t codePoint) {
  // The second part is put into the message "write ... instead of ...", so it may be a description
  // such as "nothing". It must not be empty, because "" means that there is no replacement.
  static constexpr std::pair<std::u32string_view, std::string_view> replacements[] = {
      {U"\u00a0\u2002\u2003\u2009\u202f\u3000", "a normal space"},
      {U"\u00ad\u200b\u200c\u200d\u200e\u200f\u2060\ufe0e\ufe0f\ufeff", "nothing"},  // these are invisible
      {U"\u2028\u2029", "\\n"},                                                      // line breaks
      {U"\u2010\u2011\u2212", "-"},
      {U"„", "“"},
      {U"‚", "‘"},
      {U"•ㆍ", "·"},
      {U"～", "~"},
      {U"❤", "♥"},
      {U"⭐", "★"},
      {U"®", "(R)"}};
  for (const auto& [characters, replacement] : replacements)
    if (Contains(characters, codePoint)) return replacement;
  return "";
}

// Reports all characters that can't be drawn.
void CheckCharacters(const DataNode& row, const std::string& textKey, const std::string& text) {
  // `begin` and `end` enclose the bytes of one character. The step is in the head of the loop, so
  // that `continue` also moves on to the next character.
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    const char32_t codePoint = NextCodePoint(text, end);  // moves `end` behind this character
    if (CanBeDrawn(codePoint)) continue;
    // The number is needed because some of these characters are invisible or look like others. A
    // no-break space is shown as U+00A0.
    const std::string character =
        fmt::format("\"{}\" (U+{:04X})", text.substr(begin, end - begin), uint32_t(codePoint));
    const std::string_view replacement = FindReplacement(codePoint);
    if (!replacement.empty())
      row.ReportError(fmt::format("{}: write {} instead of {}", textKey, replacement, character));
    else
      row.ReportError(
          fmt::format("{}: the font in src/engine/draw/text_font.cpp lacks {}, or CanBeDrawn in tools/check/texts.cpp "
                      "doesn't allow it yet",
                      textKey, character));
  }
}

// Returns the maximum width of a text, which depends on the prefix of its key. The first prefix that matches is used.
int GetMaxWidth(std::string_view textKey) {
  // A longer prefix must come before a shorter one that it starts with: "Character_Name_" allows
  // 13, but after "Character_" it would never be reached and names could be 56 wide. The unit is
  // that of MeasureWidth, so 12 is enough for 6 Korean letters.
  static const std::pair<std::string_view, int> maxWidths[] = {
      {"Button_", 12},       {"Menu_", 10},       {"Tab_", 12},         {"Label_", 22},
      {"Tier_", 8},          {"Type_", 10},       {"Debuff_Name_", 14}, {"Character_Name_", 13},
      {"Skill_Name_", 18},   {"Skill_Desc_", 52}, {"Speech_", 36},      {"Character_", 56},
      {"CurrencyName_", 28}, {"Name_", 20},       {"StageName_", 24},   {"ChapterName_", 18},
      {"RelicAbility_", 24}, {"Relic_", 56},      {"Awake_", 46},       {"Tuto_", 90},
      {"Title_", 30},        {"Passive_", 46}};
  for (const auto& [prefix, maxWidth] : maxWidths)
    if (textKey.starts_with(prefix)) return maxWidth;
  // For keys without a listed prefix, such as those with "CurrencyDesc_".
  return 120;
}

// Holds the keys of all rows that could be read. The constructor already reports the errors of the
// rows, so each new object reports them again.
class TextCheck {
 public:
  TextCheck();
  void CheckTextsOfIds() const;
  void CheckTextsInFiles() const;

 private:
  void ReadRow(const DataNode& row);
  void CheckText(const DataNode& row, const LanguageCommon& texts, const std::string& text) const;
  void RequireText(const std::string& textKey) const {
    if (!texts_.Has(textKey)) texts_.ReportMissing(textKey, fmt::format("the text {} is missing", textKey));
  }
  template <NamedEnum E>
  void RequireTextForEach(const std::string& prefix) const {
    for (const std::string& textKey : MakeNames<E>(prefix)) RequireText(textKey);
  }

  const std::string path_ = GetAssetPath("tables/Table_Language");
  NameIndex texts_;
};

TextCheck::TextCheck() {
  const auto file = DataFile::Load(path_);
  // Leaves the index empty, so the later checks find none of the texts they require.
  if (!file || !file->Root()) return;
  for (const DataNode& list : *file->Root()) {
    if (list.CountChildren() == 0) list.ReportError(fmt::format("{} has no texts", list.key));
    for (const DataNode& row : list) ReadRow(row);
  }
}

void TextCheck::ReadRow(const DataNode& row) {
  LanguageCommon texts;
  if (!Read(texts, row)) return;  // CheckTables reports this
  // A repeated key is reported at the later row, whose texts are still checked.
  if (!texts_.Add(texts.Key, path_, row.line)) row.ReportError(fmt::format("the text {} exists already", texts.Key));
  for (const LanguageType language : enumValues<LanguageType>) {
    if (language == LanguageType::NONE) continue;
    const std::string& text = texts.GetLanguage(language);
    if (text.empty()) {
      row.ReportError(fmt::format("{} is not translated: {}", texts.Key, Name(language)));
      // An empty text would otherwise also be reported for the placeholders it lacks.
      continue;
    }
    // English is the reference for all languages. If only the English text is wrong, the errors
    // therefore name the other languages.
    if (FindPlaceholders(text) != FindPlaceholders(texts.ENG))
      row.ReportError(fmt::format("{} has different placeholders in {} and ENG", texts.Key, Name(language)));
    if (language != LanguageType::KOR && HasHangul(text))
      row.ReportError(fmt::format("{}: \"{}\" is Korean, but is the text for {}", texts.Key, text, Name(language)));
    CheckText(row, texts, text);
  }
}

void TextCheck::CheckText(const DataNode& row, const LanguageCommon& texts, const std::string& text) const {
  const std::string& textKey = texts.Key;
  const int width = MeasureWidth(text), maxWidth = GetMaxWidth(textKey);
  if (width > maxWidth)
    row.ReportError(
        fmt::format("{}: \"{}\" is {} letters wide, but there is only space for {}", textKey, text, width, maxWidth));
  CheckCharacters(row, textKey, text);
  if (textKey.starts_with("Tuto_") && text.find_first_of("<{") != std::string::npos)
    row.ReportError(fmt::format("{} appears letter by letter, so it can't have tags or placeholders", textKey));
  // The functions of LanguageTableCheck get the key but not the row, so the location is set here
  // for their messages.
  const ErrorLocation location(path_, row.line);
  // Taken from the English text for each language, like the comparison in ReadRow.
  const std::set<std::string> placeholders = FindPlaceholders(texts.ENG);
  LanguageTableCheck::CheckString(textKey, text, {"<", "{", "～"});
  LanguageTableCheck::FormatCheck(textKey, text, {placeholders.begin(), placeholders.end()});
  LanguageTableCheck::ShopCheck(textKey, text);
}

// Checks the texts whose keys the game builds from ids.
void TextCheck::CheckTextsOfIds() const {
  RequireTextForEach<CurrencyType>("CurrencyName_");
  RequireTextForEach<CurrencyType>("CurrencyDesc_");
  RequireTextForEach<Tier>("Tier_");
  RequireTextForEach<AttributeType>("Type_");
  RequireTextForEach<DebuffType>("Debuff_Name_");
  // Without a prefix, the name of the id is the whole key.
  RequireTextForEach<PassiveSkillType>("");
  RequireTextForEach<TalentUpgradeType>("Talent_");
  // Each of these abilities needs two texts, one under each prefix.
  RequireTextForEach<UpgradeAbilityType>("Awake_");
  RequireTextForEach<UpgradeAbilityType>("RelicAbility_");
  for (const std::string& textKey : MakeDungeonNames("Desc_")) RequireText(textKey);
  for (const std::string& textKey : MakeDungeonNames("Desc_StageFail_", true)) RequireText(textKey);
  // Guests and staff say a random line. Their lines must be numbered from 1 without gaps.
  std::vector<std::string> speechPrefixes{"Eat_Customer_",     "Angry_",           "Normal_Staff_",
                                          "Wait01_Customer_",  "Wait02_Customer_", "Wait03_Customer_",
                                          "SoldOut_Customer_", "SoldOut_Staff_"};
  // The chapters end at the first one without a name in the table. Chapter 2 adds
  // "Chpater_002_Customer_", so its first line has the key "Speech_Chpater_002_Customer_001".
  for (int chapter = 1; texts_.Has(fmt::format("ChapterName_Normal_{:02}", chapter)); ++chapter)
    speechPrefixes.push_back(fmt::format("Chpater_{:03}_Customer_", chapter));
  for (const std::string& speechPrefix : speechPrefixes) {
    // Starts at 1, so that a prefix without any lines is reported as well.
    int last = 1;
    for (int line = 1; line < 1000; ++line)
      if (texts_.Has(fmt::format("Speech_{}{:03}", speechPrefix, line))) last = line;
    for (int line = 1; line <= last; ++line) RequireText(fmt::format("Speech_{}{:03}", speechPrefix, line));
  }
}

// Checks the texts whose keys are in src/ and in layouts. Prefixes, to which the game adds an id, end with "_" or a
// brace and are skipped.
void TextCheck::CheckTextsInFiles() const {
  // Group 1 is a quoted key with a known prefix, and group 3 is any value of "translationKey". A
  // key must end with a letter or digit right before the quote, so neither "Button_" nor
  // "Title_{0}" matches.
  static const std::regex textKey(
      R"rx("((Desc|Title|Button|Label|Menu|Tab|Tuto|Mail_Title|Mail_Desc|Noti_Title|Noti_Desc)_\w*[A-Za-z0-9])"|"translationKey": "([^"]+)")rx");
  for (const std::string& folder : {AssetPath("../src"), AssetPath("")}) {
    std::error_code missing;  // src/ may be missing, if only the assets were copied
    // With the error code, a folder that can't be opened gives an empty loop instead of an
    // exception.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, missing)) {
      if (!entry.is_regular_file() || entry.path().filename() == "Table_Language.json") continue;
      std::ifstream file(entry.path());
      int number = 0;
      // The number is raised before each line is read, so the first line is 1. Because lines are
      // searched one by one, a "translationKey" whose value is on the next line isn't found.
      for (std::string line; ++number, std::getline(file, line);)
        for (std::sregex_iterator found(line.begin(), line.end(), textKey), end; found != end; ++found)
          if (const std::string text = (*found)[found->str(1).empty() ? 3 : 1]; !texts_.Has(text)) {
            // The path is normalized because one of the folders contains "..":
            // "assets/../src/a.cpp" is shown as "src/a.cpp".
            const ErrorLocation location(entry.path().lexically_normal().string(), number);
            LogError("the text {} is missing", text);
          }
    }
  }
}
}  // namespace

// Texts may lose placeholders but not gain any. If the released text has {0} and {1}, a new text
// with only {0} passes, and one with {0} and {2} is reported. Only English is compared, because
// TextCheck requires the same placeholders in the other languages.
void CheckPlaceholders(const std::string& releasedTables) {
  std::map<std::string, std::set<std::string>, std::less<>> releasedPlaceholders;
  const auto file = DataFile::Load(releasedTables + "/Table_Language.json");
  // Without a released table there is nothing to compare, so no error is reported.
  if (!file || !file->Root()) return;
  for (const DataNode& list : *file->Root())
    for (const DataNode& row : list)
      releasedPlaceholders.emplace(GetText(row, "Key"), FindPlaceholders(std::string(GetText(row, "ENG"))));
  ForEachNode("tables/Table_Language", [&](const DataNode& row) {
    // Keys that the released table doesn't have are new and may use any placeholders. The
    // comparison below needs sorted ranges, which the sets provide.
    const auto releasedText = releasedPlaceholders.find(GetText(row, "Key"));
    if (releasedText != releasedPlaceholders.end() &&
        !std::ranges::includes(releasedText->second, FindPlaceholders(std::string(GetText(row, "ENG")))))
      row.ReportError(fmt::format("{} has more placeholders than in the released version", releasedText->first));
  });
}

void CheckTexts() {
  const TextCheck check;
  check.CheckTextsOfIds();
  check.CheckTextsInFiles();
}
