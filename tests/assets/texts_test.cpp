// Every text that the program asks for is there in both languages, is filled the same way in both, and fits. The texts
// of table rows are checked with the tables.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ability_type.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"

using testing::IsEmpty;

namespace {
// Collects the keys that have no text in a set and fails in TearDown if the set isn't empty, so
// one run names all of them. Two of the tests only ask for keys: one builds them from enum names
// and numbers, the other finds them in files. The third goes the other way and checks each row of
// the listed tables with Placeholders, Width, CanBeDrawn and Room. Errors that are logged while
// the tables load or the checks run gather in reports_, which only that third test reads.
class Texts : public testing::Test {
 protected:
  void SetUp() override {
    // The assignment yields the member itself, so the loop runs over tables that live as long as
    // the fixture. ReadFolder has finished before the first Initialize runs.
    for (const auto& table : tables_ = TableDataManager::ReadFolder(AssetPath("tables"))) table->Initialize();
  }
  void Ask(std::string key) {
    if (!Table_Language::Instance()->HasLanguage(key)) missing_.insert(std::move(key));
  }
  template <NamedEnum E>
  void AskForEach(std::string_view prefix) {
    // The entry Normal of Tier asks for "Tier_Normal". "None" and the names that only mark the
    // limits of a range need no text.
    for (const auto& [name, value] : NamesOf(E{}).Entries())
      if (name != "None" && !name.ends_with("_Start") && !name.ends_with("_End"))
        Ask(std::string(prefix) + std::string(name));
  }
  void TearDown() override { EXPECT_THAT(missing_, IsEmpty()); }

  std::vector<std::string> reports_;
  // Must be declared after reports_: members are destroyed in reverse order, so the vector
  // outlives the lambda that writes to it. As a member it exists before SetUp runs, and so it also
  // hears the errors of loading.
  LogListener listener_{[this](LogLevel level, std::string_view text) {
    if (level == LogLevel::Error) reports_.emplace_back(text);
    return true;
  }};

 private:
  std::vector<std::unique_ptr<ITable>> tables_;
  std::set<std::string> missing_;
};

// Gives the numbers without order, repetition or format, since a translation may rearrange them:
// "{1} of {0:D2}, {0}" gives 0 and 1.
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
    // Counts the first byte of each UTF-8 character and gives the following bytes, 0x80 to 0xbf,
    // no width. A Hangul syllable has three bytes and counts 2 + 0 + 0. "AB", a line break and
    // three syllables give 6, the wider of 2 and 6.
    width = c == '\n' ? 0 : width + (byte < 0x80 ? 1 : byte >= 0xe0 ? 2 : 0);
    widest = std::max(widest, width);
  }
  return widest;
}

// The game's font has plain Latin letters and Hangul, no accents and no symbols.
bool CanBeDrawn(const std::string& text) {
  // Looks only at first bytes, from 0xc0 up. Hangul syllables begin with 0xea to 0xed; an accented
  // Latin letter begins with 0xc3 to 0xc5 and is refused. An empty text passes here and fails the
  // check of its width.
  return std::none_of(text.begin(), text.end(),
                      [](unsigned char byte) { return byte >= 0xc0 && (byte < 0xea || byte > 0xed); });
}

// What there is room for, by the beginning of the key; the first that fits counts.
int Room(std::string_view key) {
  // "Character_Name_" must stand before "Character_", or names would get 56 instead of 13. The
  // unit is that of Width, so 13 holds six Hangul syllables.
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
}  // namespace

TEST_F(Texts, OfEverythingThatHasANumber) {
  AskForEach<CurrencyType>("CurrencyName_");
  AskForEach<CurrencyType>("CurrencyDesc_");
  AskForEach<Tier>("Tier_");
  AskForEach<AttributeType>("Type_");
  AskForEach<DebuffType>("Debuff_Name_");
  AskForEach<PassiveSkillType>("");
  AskForEach<TalentUpgradeType>("Talent_");
  AskForEach<UpgradeAbilityType>("Awake_");
  AskForEach<UpgradeAbilityType>("RelicAbility_");
  // Numbers start at 1 and have three digits: Speech_Angry_001 to Speech_Angry_050.
  const auto askForSpeech = [this](const std::string& who, int count) {
    for (int i = 1; i <= count; ++i) Ask(fmt::format("Speech_{}_{:03}", who, i));
  };
  for (const char* who : {"Eat_Customer", "Angry", "Normal_Staff"}) askForSpeech(who, 50);
  for (const char* who : {"Wait01_Customer", "Wait02_Customer", "Wait03_Customer", "SoldOut_Customer", "SoldOut_Staff"})
    askForSpeech(who, 20);
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    askForSpeech(fmt::format("Chpater_{:03}_Customer", chapter), 20);
}

// Keys that stand in the program and in layouts. Beginnings that are completed by the program end with "_" or a brace.
TEST_F(Texts, OfEveryKeyThatIsWrittenSomewhere) {
  static const std::regex key(
      R"rx("((Desc|Title|Button|Label|Menu|Tab|Tuto|Mail_Title|Mail_Desc|Noti_Title|Noti_Desc)_\w*[A-Za-z0-9])")rx");
  // The paths are relative, so the test must run in the folder that contains both; otherwise the
  // iterator throws.
  for (const char* folder : {"src", "assets"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      if (!entry.is_regular_file() || entry.path().filename() == "Table_Language.json") continue;
      std::ifstream file(entry.path());
      const std::string text(std::istreambuf_iterator<char>(file), {});
      for (std::sregex_iterator found(text.begin(), text.end(), key), end; found != end; ++found) Ask(found->str(1));
    }
}

TEST_F(Texts, AreSoundInBothLanguages) {
  EXPECT_THAT(reports_, IsEmpty());  // of loading: repeated keys, broken lines
  const Table_Language& table = *Table_Language::Instance();
  for (const auto* list : {&table.Tutorial,       &table.UI,           &table.Mail,         &table.Noti,
                           &table.Profile,        &table.Currency,     &table.CurrencyDesc, &table.Chapter,
                           &table.Stage,          &table.AwakeAbility, &table.Character,    &table.CharacterComment,
                           &table.CharacterSkill, &table.PassiveSkill, &table.Debuff,       &table.Relic,
                           &table.RelicDesc,      &table.RelicType,    &table.Food,         &table.FoodDesc,
                           &table.FacilityName,   &table.FacilityDesc, &table.Speech,       &table.Quest,
                           &table.Achievement,    &table.Tips,         &table.Update}) {
    // Without this, a list that wasn't filled would pass, because the loop below would check
    // nothing.
    EXPECT_FALSE(list->empty());
    for (const LanguageCommon& row : *list) {
      const std::set<std::string> placeholders = Placeholders(row.ENG);
      EXPECT_EQ(placeholders, Placeholders(row.KOR)) << row.Key;
      for (const std::string& text : {row.ENG, row.KOR}) {
        EXPECT_GT(Width(text), 0) << row.Key;
        EXPECT_TRUE(CanBeDrawn(text)) << row.Key << ": " << text;
        EXPECT_LE(Width(text), Room(row.Key)) << row.Key << ": " << text;
        LanguageTableCheck::CheckString(row.Key, text, {"<", "{", "～"});
        LanguageTableCheck::FormatCheck(row.Key, text, {placeholders.begin(), placeholders.end()});
        LanguageTableCheck::ShopCheck(row.Key, text);
        if (row.Key.starts_with("Tuto_")) {
          EXPECT_EQ(text.find_first_of("<{"), std::string::npos) << row.Key;  // typed letter by letter
        }
      }
    }
  }
  // The results of the LanguageTableCheck calls aren't used above; what they log as an error fails
  // here.
  EXPECT_THAT(reports_, IsEmpty());
}
