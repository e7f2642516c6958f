#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "tables/language.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
std::set<std::string> Placeholders(const std::string& text) {
  static const std::regex placeholder(R"(\{(\d+)(:D2)?\})");
  std::set<std::string> numbers;
  for (std::sregex_iterator found(text.begin(), text.end(), placeholder), end; found != end; ++found)
    numbers.insert(found->str(1));
  return numbers;
}

// Of the longest line, in Latin letters. Hangul is twice as wide.
int Width(const std::string& text) {
  int width = 0, widest = 0;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    width = c == '\n' ? 0 : width + (byte < 0x80 ? 1 : byte >= 0xe0 ? 2 : 0);
    widest = std::max(widest, width);
  }
  return widest;
}

// The game's font has plain Latin letters and Hangul, no accents and no symbols.
bool CanBeDrawn(const std::string& text) {
  return std::none_of(text.begin(), text.end(),
                      [](unsigned char byte) { return byte >= 0xc0 && (byte < 0xea || byte > 0xed); });
}

bool HasHangul(const std::string& text) {
  return std::ranges::any_of(text, [](unsigned char byte) { return byte >= 0xea && byte <= 0xed; });
}

// What there is room for, by the beginning of the key; the first that fits counts.
int Room(std::string_view key) {
  static const std::pair<std::string_view, int> rooms[] = {
      {"Button_", 12},       {"Menu_", 10},       {"Tab_", 12},         {"Label_", 22},
      {"Tier_", 8},          {"Type_", 10},       {"Debuff_Name_", 14}, {"Character_Name_", 13},
      {"Skill_Name_", 18},   {"Skill_Desc_", 52}, {"Speech_", 36},      {"Character_", 56},
      {"CurrencyName_", 28}, {"Name_", 20},       {"StageName_", 24},   {"ChapterName_", 18},
      {"RelicAbility_", 24}, {"Relic_", 56},      {"Awake_", 46},       {"Tuto_", 90},
      {"Title_", 30},        {"Passive_", 46}};
  for (const auto& [prefix, room] : rooms)
    if (key.starts_with(prefix)) return room;
  return 120;
}

class TextCheck {
 public:
  TextCheck();
  void OfNumbers() const;
  void OfFiles() const;

 private:
  void Row(const DataNode& row);
  void Text(const DataNode& row, const LanguageCommon& texts, const std::string& text) const;
  void Ask(const std::string& key) const {
    if (!texts_.Has(key)) texts_.Miss(key, fmt::format("the text {} is missing", key));
  }
  template <NamedEnum E>
  void AskForEach(const std::string& prefix) const {
    for (const std::string& key : Ids<E>(prefix)) Ask(key);
  }

  const std::string path_ = PathOf("tables/Table_Language");
  Entries texts_;
};

TextCheck::TextCheck() {
  const auto file = DataFile::Load(path_);
  if (!file || !file->Root()) return;
  for (const DataNode& list : *file->Root()) {
    if (list.Count() == 0) list.ReportError(fmt::format("{} has no texts", list.key));
    for (const DataNode& row : list) Row(row);
  }
}

void TextCheck::Row(const DataNode& row) {
  LanguageCommon texts;
  if (!Read(texts, row)) return;  // reported with the tables
  if (!texts_.Add(texts.Key, path_, row.line))
    row.ReportError(fmt::format("the text {} stands there already", texts.Key));
  for (const LanguageType language : members<LanguageType>) {
    if (language == LanguageType::NONE) continue;
    const std::string& text = texts.GetLanguage(language);
    if (text.empty()) {
      row.ReportError(fmt::format("{} is not translated: {}", texts.Key, Name(language)));
      continue;
    }
    if (Placeholders(text) != Placeholders(texts.ENG))
      row.ReportError(fmt::format("{} is filled differently in {} and ENG", texts.Key, Name(language)));
    if (language != LanguageType::KOR && HasHangul(text))
      row.ReportError(fmt::format("{}: \"{}\" is Korean, and stands there as {}", texts.Key, text, Name(language)));
    Text(row, texts, text);
  }
}

void TextCheck::Text(const DataNode& row, const LanguageCommon& texts, const std::string& text) const {
  const std::string& key = texts.Key;
  const int width = Width(text), room = Room(key);
  if (width > room)
    row.ReportError(fmt::format("{}: \"{}\" is {} letters wide, there is room for {}", key, text, width, room));
  if (!CanBeDrawn(text)) row.ReportError(fmt::format("{}: the font lacks a letter of \"{}\"", key, text));
  if (key.starts_with("Tuto_") && text.find_first_of("<{") != std::string::npos)
    row.ReportError(fmt::format("{} is typed letter by letter: no marks, nothing to fill in", key));
  const Place place(path_, row.line);
  const std::set<std::string> placeholders = Placeholders(texts.ENG);
  LanguageTableCheck::CheckString(key, text, {"<", "{", "～"});
  LanguageTableCheck::FormatCheck(key, text, {placeholders.begin(), placeholders.end()});
  LanguageTableCheck::ShopCheck(key, text);
}

// The program makes these keys out of ids.
void TextCheck::OfNumbers() const {
  AskForEach<CurrencyType>("CurrencyName_");
  AskForEach<CurrencyType>("CurrencyDesc_");
  AskForEach<Tier>("Tier_");
  AskForEach<AttributeType>("Type_");
  AskForEach<DebuffType>("Debuff_Name_");
  AskForEach<PassiveSkillType>("");
  AskForEach<TalentUpgradeType>("Talent_");
  AskForEach<UpgradeAbilityType>("Awake_");
  AskForEach<UpgradeAbilityType>("RelicAbility_");
  for (const std::string& key : DungeonIds("Desc_")) Ask(key);
  for (const std::string& key : DungeonIds("Desc_StageFail_", true)) Ask(key);
  // Whoever talks says any of his lines, which are counted from 1 without gaps.
  std::vector<std::string> talks{"Eat_Customer_",    "Angry_",           "Normal_Staff_",     "Wait01_Customer_",
                                 "Wait02_Customer_", "Wait03_Customer_", "SoldOut_Customer_", "SoldOut_Staff_"};
  for (int chapter = 1; texts_.Has(fmt::format("ChapterName_Normal_{:02}", chapter)); ++chapter)
    talks.push_back(fmt::format("Chpater_{:03}_Customer_", chapter));
  for (const std::string& talk : talks) {
    int last = 1;
    for (int line = 1; line < 1000; ++line)
      if (texts_.Has(fmt::format("Speech_{}{:03}", talk, line))) last = line;
    for (int line = 1; line <= last; ++line) Ask(fmt::format("Speech_{}{:03}", talk, line));
  }
}

// Keys that stand in the program and in layouts. Beginnings that are completed by the program end with "_" or a brace.
void TextCheck::OfFiles() const {
  static const std::regex key(
      R"rx("((Desc|Title|Button|Label|Menu|Tab|Tuto|Mail_Title|Mail_Desc|Noti_Title|Noti_Desc)_\w*[A-Za-z0-9])"|"key": "([^"]+)")rx");
  for (const std::string& folder : {AssetPath("../src"), AssetPath("")}) {
    std::error_code missing;  // a copy of the assets may stand alone
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, missing)) {
      if (!entry.is_regular_file() || entry.path().filename() == "Table_Language.json") continue;
      std::ifstream file(entry.path());
      int number = 0;
      for (std::string line; ++number, std::getline(file, line);)
        for (std::sregex_iterator found(line.begin(), line.end(), key), end; found != end; ++found)
          if (const std::string text = (*found)[found->str(1).empty() ? 3 : 1]; !texts_.Has(text)) {
            const Place place(entry.path().lexically_normal().string(), number);
            LogError("the text {} is missing", text);
          }
    }
  }
}
}  // namespace

void CheckPlaceholders(const std::string& played) {
  std::map<std::string, std::set<std::string>, std::less<>> known;
  const auto file = DataFile::Load(played + "/Table_Language.json");
  if (!file || !file->Root()) return;
  for (const DataNode& list : *file->Root())
    for (const DataNode& row : list) known.emplace(TextOf(row, "Key"), Placeholders(std::string(TextOf(row, "ENG"))));
  EachNode("tables/Table_Language", [&](const DataNode& row) {
    const auto before = known.find(TextOf(row, "Key"));
    if (before != known.end() && !std::ranges::includes(before->second, Placeholders(std::string(TextOf(row, "ENG")))))
      row.ReportError(fmt::format("{} has more to fill in than before", before->first));
  });
}

void CheckTexts() {
  const TextCheck check;
  check.OfNumbers();
  check.OfFiles();
}
