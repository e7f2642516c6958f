// Everything below assets/ can be read and played, and the tables stand as the curves make them.
#include "engine/files/assets.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/log.h"
#include "tools/balance/tables.h"
#include "tools/check/check.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
std::string ReadText(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::stringstream text;
  text << file.rdbuf();
  return text.str();
}
}  // namespace

TEST(Assets, HaveNoFaults) { EXPECT_THAT(CheckAssets(), IsEmpty()); }

TEST(Assets, FollowTheCurves) {
  const std::string folder = AssetPath("tables");
  for (const auto& [table, text] : MakeTables(Curves::Load(AssetPath("../tools/balance/curves.json")), folder))
    EXPECT_TRUE(text == ReadText(folder + "/" + table + ".json")) << table << ".json: run `balance` again";
}

// One slip of a designer each: the first place where a text stands is changed.
TEST(Assets, FaultsOfTablesAreFound) {
  const struct {
    const char *file, *text, *instead, *report;
  } slips[] = {
      {"Table_Level", "{\"Level\": 7, \"RewardType01\"", "{\"Level\": 77, \"RewardType01\"", "Level has gaps"},
      {"Table_Food", "\"FoodID\": \"Food_1002\"", "\"FoodID\": \"Food_1001\"", "stands there already"},
      {"Table_Achievement", "\"GoalCount\": \"500\"", "\"GoalCount\": \"0.5k\"", "no whole amount"},
      {"Table_Quest", "\"RewardType02\": \"Crystal\"", "\"RewardType02\": \"Hero\"", "Hero is given twice"},
      {"Table_InGameStage_Wave", "\"No\": 103", "\"No\": 153", "no monster 153"},
      {"Table_InGameStage_Wave", "\"Box_102\"", "\"Box_999\"", "no box Box_999"},
      {"Table_Character", "\"CharacterType\": \"Rose\", \"Tier\": \"Legend\"",
       "\"CharacterType\": \"Rose\", \"Tier\": \"Epic\"", "needs three heroes of tier Legend"},
      {"Table_Talent", "\"FoodValue\": 100", "\"FoodValue\": 0", "FoodPrice should begin with 100 percent"},
      {"Table_Dungeon", "\"NormalType1\": \"Gold\"", "\"NormalType1\": \"None\"", "floor 1 has no reward"},
      {"Table_Relic", "\"ID\": 1210002", "\"ID\": 1219002", "doesn't fit to the RealID"},
      {"Table_Shop", "\"RewardValue_Max\": 7", "\"RewardValue_Max\": 9", "cheaper than fewer"},
      {"Table_Shop", "\"RewardType02\": \"Hero_Card_Epic\"", "\"RewardType02\": \"Gem\"", "heroes in the other place"},
      {"Table_Tips", "\"Tips_01\"", "\"Tips_99\"", "the text Tips_99 is missing"},
      {"GameConfigManager", "\"DefaultStaffSpeed\": ", "\"DefaultStaffSpeed\": -", "the staff stands still"},
  };
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("slips" + std::to_string(getpid()));
  std::filesystem::copy(AssetPath("tables"), folder);
  for (const auto& [file, text, instead, report] : slips) {
    const std::string path = folder / (std::string(file) + ".json"), whole = ReadText(path);
    std::string slipped = whole;
    const size_t at = slipped.find(text);
    ASSERT_NE(at, std::string::npos) << file << ": " << text;
    std::ofstream(path, std::ios::binary) << slipped.replace(at, std::strlen(text), instead);
    std::vector<std::string> faults;
    {
      LogListener listener([&](LogLevel, std::string_view fault) { return faults.emplace_back(fault), true; });
      CheckTables(folder);
    }
    EXPECT_THAT(faults, Contains(HasSubstr(report))) << file << ": " << instead;
    std::ofstream(path, std::ios::binary) << whole;
  }
  std::filesystem::remove_all(folder);
}
