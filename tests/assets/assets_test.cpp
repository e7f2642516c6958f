// Checks that all assets are valid, and that the `check` tool finds typical errors of designers.
#include "engine/files/assets.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>

#include "engine/base/data.h"
#include "engine/files/folders.h"
#include "foundation/runtime/app_version.h"
#include "tables/language.h"
#include "tools/check/check.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace files = std::filesystem;

// Validates the real assets in this process, then makes errors on purpose in temporary copies of
// the project and runs the built tools there as separate programs. ProjectCopy owns such a copy:
// AddError changes a file and gives the line, Run starts a tool and returns its output and exit
// code, and RestoreFiles undoes the changes before the next case. The tests compare the output
// with the expected reports, and look at the exit code. No two copies may exist at once in a
// process, because the name of the folder depends only on the process number.
TEST(Assets, HaveNoErrors) { EXPECT_THAT(CheckAssets(), IsEmpty()); }

namespace {
// A copy of the assets, the source code and the tools, in which tests can make errors without damage.
class ProjectCopy {
 public:
  // The layout of the copy follows that of the project, since the tools are started in its root
  // and report paths such as assets/... or tools/.... The members are initialized before this body
  // runs, so folder_ is already set.
  ProjectCopy() {
    // Creates folder_ as well, as the parent. The folder for the curves must exist before the
    // single file is copied below, because files::copy puts a file into a target only if that is a
    // directory, and would otherwise create a file of that name.
    files::create_directories(folder_ / "tools/balance");
    files::copy(AssetPath(""), folder_ / "assets", files::copy_options::recursive);
    // The source code is needed too: some rows below change a .cpp or .h file through "../src/..."
    // and expect `check` to report a name that doesn't fit the assets.
    files::copy(AssetPath("../src"), folder_ / "src", files::copy_options::recursive);
    files::copy(AssetPath("../tools/balance/curves.json"), folder_ / "tools/balance");
    // On Linux, /proc/self/exe is a link to the running test program. The three tools are taken
    // from the folder of that program, so they must be built into the same folder, or the copy
    // throws. They land directly in folder_, where Run starts them with "./" and ReadAllFiles
    // skips them.
    for (const char* program : {"check", "balance", "pack"})
      files::copy(files::read_symlink("/proc/self/exe").parent_path() / program, folder_);
  }
  // Also runs when an ASSERT leaves the test early, because a failed ASSERT just returns from the
  // function. Everything goes, including packs that a tool has made inside the copy.
  ~ProjectCopy() { files::remove_all(folder_); }

  // Replaces the first occurrence of a text in a file. "..." in the text matches anything. Returns the line, or 0 if
  // the text doesn't exist.
  int AddError(const std::string& file, const std::string& text, const std::string& replacement) {
    // Files are named relative to the assets, so "../tools/balance/curves.json" or "../src/..."
    // reaches the other parts of the copy. The real project is never written, since the path
    // begins with folder_.
    const std::string path = folder_ / "assets" / file;
    // A file that can't be read counts as empty, so the text isn't found and the result is 0.
    std::string content = ReadFile(path).value_or("");
    // Without "...", `ellipsis` is npos and substr returns the whole text. With it, only the part
    // before it is searched, and the first place where that part occurs is taken, even if the part
    // after it follows only much later. Only the first "..." is a wildcard.
    const size_t ellipsis = text.find("..."), at = content.find(text.substr(0, ellipsis));
    if (at == std::string::npos) return 0;
    // The end of the part before "...", or of the whole text, because npos is greater than any
    // size. For `"DefaultRate": ...,` the ellipsis is at 15, so `end` is at + 15, where the value
    // begins.
    size_t end = at + std::min(ellipsis, text.size());
    if (ellipsis != std::string::npos) {
      const std::string textAfter = text.substr(ellipsis + 3);
      // The search starts behind the first part and takes the nearest match, so the wildcard is as
      // short as possible, but may cross line ends. If the file has `"DefaultRate": 12,` then the
      // comma is found at at + 17, `end` becomes at + 18, and 18 characters are replaced, the
      // comma included.
      end = content.find(textAfter, end);
      if (end == std::string::npos) return 0;
      end += textAfter.size();
    }
    // emplace keeps an existing entry. When several errors are made in one file, the first call
    // saves the untouched content and later calls don't replace it with a version that already has
    // errors. It must come before the replacement, which changes `content` itself.
    originalFiles_.emplace(path, content);
    WriteFile(path, content.replace(at, end - at, replacement));
    return 1 + int(std::count(content.begin(), content.begin() + long(at), '\n'));
  }

  // Writes back only files that AddError has changed. Files that a tool has created or overwritten
  // elsewhere stay as they are, so a pack made in one case still exists in the next one. Clearing
  // the map lets the next AddError save the content afresh.
  void RestoreFiles() {
    for (const auto& [path, content] : originalFiles_) WriteFile(path, content);
    originalFiles_.clear();
  }

  // Runs a tool in the copy. Returns the lines of its output, and its exit code in `code`.
  std::vector<std::string> Run(const std::string& command, int& code) const {
    // The command goes to the shell as it is, so it may contain arguments or even a second command
    // after ";", which then runs in the same folder. Error output is merged into the lines, but
    // the redirection belongs to the last command only. Quotation marks keep the folder in one
    // piece if its path has spaces.
    FILE* output = popen(("cd '" + folder_.string() + "' && ./" + command + " 2>&1").c_str(), "r");
    std::vector<std::string> lines;
    // strcspn gives the length up to the line end, so the line end is dropped, and a last line
    // without one is kept. fgets reads at most 4095 characters at a time, so a line of more than
    // 4094 characters would arrive as several entries.
    for (char line[4096]; std::fgets(line, sizeof line, output);) lines.emplace_back(line, std::strcspn(line, "\n"));
    // pclose waits for the shell and returns a wait status, not the exit code itself. WEXITSTATUS
    // extracts it: a tool that ends with 1 gives the status 256 on Linux, and `code` becomes 1.
    // With several commands it is the code of the last one.
    code = WEXITSTATUS(pclose(output));
    return lines;
  }

  // Returns the content of all files except the programs, to check whether a tool has written anything.
  std::string ReadAllFiles() const {
    std::string all;
    // The path is added along with the content, so a new, deleted or renamed file changes the
    // result even if it is empty. Skipping files directly in folder_ leaves out the copied
    // programs, but a tool that wrote a file right there would go unnoticed too.
    for (const auto& entry : files::recursive_directory_iterator(folder_))
      if (entry.is_regular_file() && entry.path().parent_path() != folder_)
        all += entry.path().string() + ReadFile(entry.path()).value_or("");
    return all;
  }

 private:
  // Maps the path of each changed file to its content before the first error. It is empty again
  // after RestoreFiles.
  std::map<std::string, std::string> originalFiles_;
  // The process number keeps test programs that run at the same time apart. Within one process the
  // name is always the same, so a ProjectCopy must be destroyed before the next one is made:
  // files::copy throws if a target file exists.
  const files::path folder_ = files::temp_directory_path() / ("workshop" + std::to_string(getpid()));
};
}  // namespace

// Each row is an error that a designer might make, and the expected report. All errors of a list are made at the same
// time, because none of them may hide another one. But syntax errors hide all other kinds, and wrong values hide the
// kinds after them. The texts contain no numbers or prices that designers may change.
TEST(Assets, TypicalErrorsAreReported) {
  // A row holds the arguments for ProjectCopy::AddError and a part of the expected report. `file`
  // is relative to the assets, and `text` must occur there. The pointers aren't owned, so what
  // they point to must live as long as the list.
  struct AddError {
    const char *file, *text, *replacement, *report;
    // False if the error shows up elsewhere, such as in a file that refers to a name which the row
    // has just removed. The report may then name any place, and only its text is compared.
    bool isAtChangedLine = true;  // whether the report names the changed line
  };
  // Each row must cause exactly one report, because the test also compares the number of reports
  // for this list. Rows for ranges write digits in front of the present value instead of replacing
  // it, so they don't depend on it: "99" before a delay of 0.5 gives 990.5, which is above the
  // limit of 60.
  const std::vector<AddError> syntaxErrors{
      {"tables/Table_Shop.json", "\"Gem_01\", ", "\"Gem_01\" ", "a comma is missing"},
      {"tables/Table_Food.json", "\"Food_1002\"", "\"Food_1002", "no quotation mark"},
      {"art/icon/signs.json", "{\"use\"", "{\"use", "no quotation mark"},
      {"art/figure/steps.json", "\"Knight_3\":", "\"Knight_3\"", "a colon is missing"},
      {"art/goal/goals.json", "\"scale\": 0.", "\"scale\": -0.", "\"scale\" is -0."},
      {"clips/ui/box.json", "\"Box_Gold\":", "\"Box_Silver\": {\"length\": 1}, \"Box_Gold\":", "exists already", false},
      {"layouts/popups/UIPopup_Quit.json", "\"position\": [", "\"position\": [1e9, ", "is far too large"},
      {"particles/hit.json", ", \"life\": ", " \"life\": ", "a comma is missing"},
      {"sounds/effects/battle.json", "\"decay\": ", "\"decay\": x", "neither a number nor a text"},
      {"sound-settings.json", "\"Volume\": 0.", "\"Volume\": 0,", "a number is written with a point"},
      {"templates/effects/CharacterMerge.json", "\"layer\":", "\"layer:", "no quotation mark"},
      {"ui/button-neutral.json", "\"ui/button\"", "\"ui/buton\"", "did you mean \"ui/button\"?"},
      {"layouts/kit/gauge.json", "\"ui/gauge\"", "\"layouts/kit/gauge\"", "would use itself"},
      {"words/rude.json", "\"asshole\", ", "\"asshole\" ", "a comma is missing"},
      {"art/colors.json", "\"tier-Rare\": ", "\"tier-Rare\" ", "a colon is missing"},
      {"clips/figure/miner.json", "\"figure/monster#Idle\"", "\"figure/monster#Idel\"",
       "did you mean \"figure/monster#Idle\"?"},
      {"templates/skills/Knight_1.json", "\"delayTime\": ", "\"delayTime\": 99", "it must be from 0 to 60"},
      {"layouts/cells/legend-light.json", "\"secondsPerRun\": ", "\"secondsPerRun\": 9", "it must be from 0 to 60"},
      {"samples/motion.json", "\"name\"", "\u201cname\u201d", "only straight double quotation marks"},
      {"tables/Table_Language.json", "\"ENG\": \"", "\"ENG\": \"\"Stone\" ", "a text ends too early"},
      {"layers.json", "\"Background\",", "\"Background\"", "a comma is missing"},
      {"collision-layers.json", "\"Enemy\": [],", "\"Enemy\": []", "a comma is missing"},
      {"name-effects.json", "\"},", "\"}", "a comma is missing"},
      {"../tools/balance/curves.json", "\"midBoss\": ", "\"midBoss\" ", "a colon is missing"},
  };
  // These files can be read, but a key, name or number in them is wrong. Again a prefix spoils
  // whatever value is there: 0.0 before 30 gives 0.030, which is below the minimum of 1, and a
  // minus sign before 2 gives -2, which is below 0.1.
  const std::vector<AddError> wrongValues{
      {"tables/Table_Monster.json", "\"Normal_Slime_Blue\"", "\"Normal_Slime_Blu\"",
       "did you mean \"Normal_Slime_Blue\"?"},
      {"tables/Table_Shop.json", "\"BuyCount\"", "\"BuyCuont\"", "did you mean \"BuyCount\"?"},
      {"tables/Table_Relic.json", "\"DefaultRate\": ...,", "\"DefaultRate\": \"much\",",
       "should be a number, not \"much\""},
      {"tables/Table_Tips.json", "\"ID\": 8", "\"ID\": 8.5", "should be a whole number"},
      {"tables/GameConfigManager.json", "\"DefaultStaffSpeed\": ", "\"DefaultStaffSpeed\": -",
       "it must be from 0.1 to 50"},
      {"tables/GameConfigManager.json", "\"OfflineSecondsPerDish\": ", "\"OfflineSecondsPerDish\": 0.0",
       "it must be from 1 to"},
      {"tables/GameConfigManager.json", "\"Time\": ", "\"Time\": 9", "it must be from 0 to 86399"},
      {"../tools/balance/curves.json", "\"box\": \"Box_", "\"box\": \"Box_9", "there is no box \"Box_9"},
      {"../tools/balance/curves.json", "\"monsterNumbers\": [...]", "\"monsterNumbers\": [1, 4, 3, 3]",
       "has a monster twice"},
      {"../tools/balance/curves.json", "\"type\": \"...\"", "\"type\": \"Hero\"", "he can't grow with the floors"},
      {"../tools/balance/curves.json", "\"firstStageHealth\"", "\"firstStageHealt\"",
       "did you mean \"firstStageHealth\"?"},
      {"../tools/balance/curves.json", "\"heroLevels\": ", "\"heroLevels\": 9", "it must be from 1 to 500"},
      {"../tools/balance/curves.json", "\"waveSchedule\": \"siege\"", "\"waveSchedule\": \"seige\"",
       "did you mean \"siege\"?"},
      {"../tools/balance/curves.json", "\"stageHealthFactors\": {", "\"stageHealthFactors\": {\"2-13\": 0.8, ",
       "there is no stage \"2-13\""},
  };
  // Many rows change the same table one after another, and each sees the changes of the rows
  // before it. The text of a row must therefore still exist after the earlier ones, and its first
  // occurrence must still be the intended one. A replacement with more or fewer line ends than it
  // removes would shift the line numbers already noted for places below it.
  const std::vector<AddError> wrongRows{
      {"tables/Table_Level.json", "{\"Level\": 7, \"RewardType01\"", "{\"Level\": 77, \"RewardType01\"",
       "Level has gaps", false},
      {"tables/Table_Food.json", "\"FoodID\": \"Food_1002\"", "\"FoodID\": \"Food_1001\"", "exists already"},
      {"tables/Table_Food.json", "\"ReqType\": \"Ingd_2002\"", "\"ReqType\": \"Ingd_2001\"", "exists already"},
      {"tables/Table_Quest.json", "\"RewardCount01\": \"...\"", "\"RewardCount01\": \"0\"", "it gives nothing"},
      {"tables/Table_Achievement.json", "\"GoalCount\": \"...\"", "\"GoalCount\": \"0.5k\"", "is no whole number"},
      {"tables/Table_Quest.json", "\"Hero\", \"RewardType02\": \"...\"", "\"Hero\", \"RewardType02\": \"Hero\"",
       "Hero is given twice"},
      {"tables/Table_Quest.json", "\"RewardType01\": \"...\"", "\"RewardType01\": \"Free\"",
       "Free is nothing that a player can own"},
      {"tables/Table_Shop.json", "\"RewardType\": \"Gem\"", "\"RewardType\": \"CrystalJar\"",
       "so players wouldn't see this reward"},
      {"tables/Table_Shop.json", "\"Cooltime\": ...,", "\"Cooltime\": 99000000,", "it is given in seconds"},
      {"tables/Table_Character.json", "\"DamageUp\": ...}", "\"DamageUp\": 0.13}", "it is given in percent"},
      {"tables/Table_Skill.json", "\"Step\": 2, \"CoolTime\": ", "\"Step\": 2, \"CoolTime\": 99",
       "it is given in seconds"},
      {"tables/Table_Shop.json", "\"PriceType\": \"Crystal\", \"PriceValue\": \"...\"",
       "\"PriceType\": \"Crystal\", \"PriceValue\": \"cheap\"", "\"cheap\" is no whole number"},
      {"tables/Table_Shop.json", "\"RewardValue01\": \"10006\"", "\"RewardValue01\": \"99999\"",
       "there is no hero 99999"},
      {"tables/Table_Skill.json", "\"Value01\": ", "\"Value01\": 80000000", "but the others are"},
      {"tables/Table_Food.json", "\"PriceValue\": \"", "\"PriceValue\": \"90000000", "but the others are"},
      {"tables/Table_Shop.json", "\"PriceType\": \"HeroTicket_Crystal\"", "\"PriceType\": \"Hero\"",
       "nobody can pay with Hero"},
      {"tables/Table_Profile.json", "\"Condition02\": \"1000\"", "\"Condition02\": \"1o00\"",
       "begins like a number, but is none"},
      {"tables/Table_InGameStage.json", "\"Goblin_Type\": \"Gem\"", "\"Goblin_Type\": \"Food_1001\"",
       "Food_1001 has no cell"},
      {"tables/Table_Shop.json", "\"RewardType\": \"InGameItem_Heal\"", "\"RewardType\": \"Hero_Card_Rare\"",
       "there is no hero "},
      {"tables/Table_Shop.json", "\"RewardType\": \"InGameItem_Revive\"", "\"RewardType\": \"Relic\"",
       "there is no relic "},
      {"tables/Table_Shop.json", "\"Discount\": ", "\"Discount\": 1", "it is given in percent of what it gives"},
  };
  // Each value here is possible alone, but doesn't fit something else. The replacement "// {"
  // turns the rest of a line into a comment, which removes a row: without day 28 there are 27
  // days, which is no multiple of 7. Where two checks are close, a row must fail only the intended
  // one: 61.5 + 28.5 + 9 + 1 is 100, so these chances are reported for the 28.5 and not for their
  // sum.
  const std::vector<AddError> wrongRelations{
      {"tables/Table_InGameStage.json", "{\"Exp\": ...}", "{\"Exp\": 0.5}", "the first tutorial"},
      {"tables/Table_InGameStage.json", "\"LastBoss_Type\": \"Gold\", ", "", "a sweep"},
      {"tables/Table_InGameStage_Wave.json", "\"No\": 1", "\"No\": 91", "no monster 91"},
      {"tables/Table_InGameStage_Wave.json", "\"BoxReward\": \"Box_", "\"BoxReward\": \"Box_9", "no box Box_9"},
      {"tables/Table_Monster.json", "\"Scale\": ", "\"Scale\": 9", "build/balance makes it "},
      {"tables/Table_Character.json", "\"CharacterType\": \"Rose\", \"Tier\": \"Legend\"",
       "\"CharacterType\": \"Rose\", \"Tier\": \"Epic\"", "there must be three of tier Legend", false},
      {"tables/Table_Character.json", "{\"CharacterType\": \"Chef\", \"Lv\": 4",
       "{\"CharacterType\": \"Thief\", \"Lv\": 5", "Chef has 3 awakenings", false},
      {"tables/Table_Character.json", "{\"CharacterType\": \"Knight\", \"Lv\": 1, \"Type\": \"...\"",
       "{\"CharacterType\": \"Knight\", \"Lv\": 1, \"Type\": \"Skill_Duration\"",
       "nothing that Skill_Duration would change"},
      {"tables/Table_Profile.json", "\"Hero_10003\"", "\"Hero_19003\"", "no row Hero_10003", false},
      {"tables/Table_Talent.json", "\"FoodValue\": 100", "\"FoodValue\": 0", "FoodPrice should begin with 100 percent"},
      {"tables/Table_Dungeon.json", "{\"RankMin\": 2,", "{\"RankMin\": 3,", "should begin with rank 2"},
      {"templates/stages/Dungeon_Gold.json", "\"no\": 501", "\"no\": 502", "no monster 502 for Dungeon_Gold"},
      {"templates/restaurants/diner5.json", "\"facilityNo\": 6", "\"facilityNo\": 7", "diner5 has no position for it",
       false},
      {"tables/Table_Dungeon.json", "\"NormalType1\": \"...\"", "\"NormalType1\": \"None\"", "floor 1 has no reward",
       false},
      {"tables/Table_Relic.json", "\"ID\": 1210002", "\"ID\": 1219002", "doesn't match the RealID"},
      {"tables/Table_Relic.json", "\"DefaultRate\": ...,", "\"DefaultRate\": 19,", "than after evolving"},
      {"tables/Table_Food.json", "{\"Chapter\": 1, \"FoodID\": \"Food_1004\"", "// {", "no food needs Ingd_1004",
       false},
      {"tables/Table_Food.json", "\"Ingd_2001\", \"PriceType\": \"Gold\", \"PriceValue\": \"...\"",
       "\"Ingd_2001\", \"PriceType\": \"Gold\", \"PriceValue\": \"0\"", "Food_2001 should be sold for some Gold"},
      {"tables/Table_Achievement.json", "\"Step\": 2, \"GoalCount\": \"...\"", "\"Step\": 2, \"GoalCount\": \"1\"",
       "reached before the previous step"},
      {"tables/Table_Profile.json", "\"Profile_Default\"", "\"Profile_Defalt\"", "no picture \"icon/Profile_Defalt\"",
       false},
      {"tables/Table_Shop.json", "\"Hero_Card_Normal\", \"RewardValue_Min\": ...}",
       "\"Hero_Card_Normal\", \"RewardValue_Min\": 1, \"RewardValue_Max\": 9}", "cheaper than a smaller one"},
      {"tables/Table_Shop.json", "\"RewardType02\": \"Hero_Card_Epic\"", "\"RewardType02\": \"Gem\"",
       "heroes in the wrong column"},
      {"tables/Table_Shop.json", "{\"ShopID\": \"zimo_aos_shop_package_item_01\"", "{\"ShopID\": \"new_package\"",
       "new_package has no row in ShopKeyData"},
      {"tables/Table_Shop.json", "\"RewardType\": \"HeroTicket_Crystal\"", "\"RewardType\": \"GoldPouch\"",
       "would cost something and give nothing: "},
      {"tables/Table_Shop.json", "\"Bell_Silver_02\", \"PriceType\": \"Gem\", \"PriceValue\": \"",
       "\"Bell_Silver_02\", \"PriceType\": \"Gem\", \"PriceValue\": \"9", "costs more per piece"},
      {"tables/Table_Shop.json", "\"Energy_03\", \"PriceType\": \"Crystal\", \"PriceValue\": \"",
       "\"Energy_03\", \"PriceType\": \"Crystal\", \"PriceValue\": \"9", "more crystals than the gems"},
      {"tables/Table_Shop.json", "\"Exp\": ...}",
       "\"Exp\": 8, \"Tier_Normal\": 61.5, \"Tier_Rare\": 28.5, \"Tier_Epic\": 9, \"Tier_Legend\": 1}",
       "28.5 percent isn't possible"},
      {"tables/Table_Shop.json", "\"Tier_Epic\": ", "\"Tier_Epic\": 9", "don't add up to 100 percent"},
      {"tables/Table_Shop.json", "{\"ShopID\": \"zimo_aos_shop_crystal_06\", \"PriceType\"",
       "{\"ShopID\": \"zimo_aos_shop_crystal_07\", \"PriceType\"", "crystal_07 isn't in any layout"},
      {"tables/Table_Shop.json", "{\"ShopID\": \"Energy_02\"", "{\"ShopID\": \"Energy_09\"",
       "Energy_09 isn't in any layout"},
      {"tables/Table_Skill.json", "\"Chef\", \"Step\": 1,", "\"Chef\", \"Step\": 1, \"Value07\": 20,",
       "Chef_1: Value07 is read by nothing"},
      {"tables/Table_Skill.json", "\"IceMage\", \"Step\": 1, \"Value01\": ...,",
       "\"IceMage\", \"Step\": 1, \"Value01\": 0.5,", "IceMage_1: Value01 is 0.5"},
      {"tables/Table_Skill.json", "\"Archer\", \"Step\": 2, ...}",
       "\"Archer\", \"Step\": 2, \"CoolTime\": 3, \"Value01\": 500, \"Value02\": 3, \"Value03\": 12}",
       "Archer_2: Value09 is missing"},
      {"tables/Table_Quest.json", "\"HeroSpawn\"", "\"Deco1\"", "no call SendUserEventAction(UserEventType::Deco1, "},
      {"tables/Table_Monster.json", "\"Boss_11_Icedragon\"", "\"Boss_10_Icedino\"", "Boss_11_Icedragon never comes",
       false},
      {"tables/Table_Tips.json", "\"Tips_01\"", "\"Tips_99\"", "the text Tips_99 is missing"},
      {"tables/Table_Language.json", "\"ENG\": \"...\"", "\"ENG\": \"\"", "not translated"},
      {"tables/Table_Language.json", "\"Speech_Angry_001\", \"KOR\": \"", "\"Speech_Angry_001\", \"KOR\": \"<b ",
       "tags such as <b>"},
      {"tables/Table_Language.json", "\"Menu_Main\", ...}", "\"Menu_Main\", \"KOR\": \"식당\", \"ENG\": \"식당\"}",
       "is Korean, but is the text for ENG"},
      {"tables/Table_Language.json", "\"Button_OK\", \"KOR\": \"...\"", "\"Button_OK\", \"KOR\": \"éééééééééééééééé\"",
       "is 16 letters wide"},
      {"tables/Table_Language.json", "\"Button_No\", \"KOR\": \"...\"", "\"Button_No\", \"KOR\": \"é\"",
       "src/engine/draw/text_font.cpp"},
      {"tables/Table_Language.json", "\"Button_Yes\", \"KOR\": \"...\"", "\"Button_Yes\", \"KOR\": \"아니\u00a0요\"",
       "write a normal space instead of"},
      {"tables/Table_Language.json", "\"Name_Food_1001\", \"KOR\": \"", "\"Name_Food_1001\", \"KOR\": \"새 ",
       "CurrencyDesc_Recipe_1001: ", false},
      {"tables/Table_Character.json", "\"Rating\": ...,", "", "\"Rating\" is missing"},
      {"tables/Table_Character.json", ", \"Support\": ...}", "}", "\"Support\" is missing"},
      {"tables/Table_Quest.json", "\"Login\", \"GoalCount\": \"1\"", "\"Login\", \"GoalCount\": \"5\"",
       "only counted once a day, not 5 times"},
      {"tables/Table_Tips.json", "\"Hero\", \"ImgIndex\": ...}", "\"Hero\", \"ImgIndex\": 99}", "there is no hero 99"},
      {"tables/Table_Relic.json", "\"Target02\": \"...\"", "\"Target02\": \"7\"", "Knight has no step 7"},
      {"tables/Table_Shop.json", "\"Hero_Gold_03\", \"PriceType\": \"HeroTicket_Gold\"",
       "\"Hero_Gold_03\", \"PriceType\": \"Gem\"",
       "Hero_Gold_03 costs Gem, but the first one here costs HeroTicket_Gold", false},
      {"layouts/pages/UIOutGame_MenuPage_Shop.json", "{\"shopID\": \"zimo_aos_shop_package_stone_01\"",
       "{\"needsLevel\": true, \"shopID\": \"zimo_aos_shop_package_stone_01\"", "is no level of the player"},
      // Errors that would cost players something or mislead them
      {"tables/Table_Quest.json", "{\"PointCount\": 100,",
       "{\"PointCount\": 95, \"RewardType01\": \"Gem\", \"RewardCount01\": \"1\"}, {\"PointCount\": 100,",
       "the page has only 5 chests"},
      {"tables/Table_Quest.json", "\"QuestType\": \"HeroUpgrade\"", "\"QuestType\": \"FacilityBuild\"",
       "FacilityBuild has a limit"},
      {"tables/Table_Achievement.json", "\"Firepit\", \"Step\": 5, \"GoalCount\": \"",
       "\"Firepit\", \"Step\": 5, \"GoalCount\": \"9", "can't be reached: Firepit only counts up to "},
      {"tables/Table_Achievement.json", "\"Progress\": 100", "\"Progress\": 110", "the progress ends at 100 percent"},
      {"tables/Table_Quest.json", "\"MonsterKill\", \"GoalCount\": \"...\"", "\"MonsterKill\", \"GoalCount\": \"0\"",
       "for nothing: GoalCount must be"},
      {"tables/Table_Achievement.json", "\"StageClear\", \"Step\": 1, \"GoalCount\": \"...\"",
       "\"StageClear\", \"Step\": 1, \"GoalCount\": \"0\"", "for nothing: GoalCount must be"},
      {"tables/Table_Shop.json", "\"PriceType\": \"InApp\", \"Cooltime\": ...,", "\"PriceType\": \"InApp\",",
       "players could claim it with every tap"},
      {"tables/Table_Shop.json", "\"PityCount\": ...,", "\"PityCount\": 2,", "but only one of them is guaranteed"},
      {"tables/Table_Shop.json", "{\"ShopID\": \"zimo_aos_shop_package_stone_01\", \"PriceType\": \"Gem\"",
       "{\"ShopID\": \"zimo_aos_shop_package_stone_01\", \"PriceType\": \"Ad\"", "nobody can pay for it with Ad"},
      {"tables/Table_Relic.json", "{\"ID\": 4210005", "// {", "the tier Legend is missing above it", false},
      {"tables/Table_Relic.json", "\"Target01\": \"Aquaman\", \"Target02\": \"2\", \"Ability\": \"...\"",
       "\"Target01\": \"Aquaman\", \"Target02\": \"2\", \"Ability\": \"Skill_Boom\"",
       "Aquaman_2 has nothing that Skill_Boom would change"},
      {"tables/Table_Relic.json", "\"DefaultAbility\": \"IG_Wall_HP\"", "\"DefaultAbility\": \"IG_Type_AS\"",
       "IG_Type_AS should have an element"},
      {"tables/Table_Character.json", "\"IceMage\", \"Lv\": 1, \"Type\": \"...\", \"Value01\": 2",
       "\"IceMage\", \"Lv\": 1, \"Type\": \"Skill_Damage\", \"Value01\": 4", "IceMage has no step 4"},
      {"tables/Table_Character.json", "\"Thief\", \"Lv\": 1, \"Type\": \"...\"",
       "\"Thief\", \"Lv\": 1, \"Type\": \"Dot_Duration_Stun\"", "Thief_2 has nothing that Dot_Duration_Stun would"},
      {"templates/skills/Thief_1.json", "\"InGame_Thief_01\"", "\"InGame_Rose_01\"",
       "InGame_Rose_01 is only heard with Rose"},
      {"tables/Table_Profile.json", "\"InfinityTower\", \"Condition02\": \"",
       "\"InfinityTower\", \"Condition02\": \"99", "nobody can get Frame_16: the tower has "},
      {"tables/Table_Profile.json", "\"Frame_4\", \"Index\": 4", "\"Frame_4\", \"Index\": 94",
       "mails would give Frame_94"},
      {"tables/Table_Profile.json", "\"Frame_15\", \"Index\": 15, \"Condition01\": \"Rift\"",
       "\"Frame_15\", \"Index\": 15, \"Condition01\": \"Pass\"", "players would read the {0} of Desc_Frame_15"},
      {"tables/Table_Dungeon.json", "\"Rift_ReferenceStageNo\", \"Amount\": \"",
       "\"Rift_ReferenceStageNo\", \"Amount\": \"99", "there is no stage 99"},
      {"tables/Table_Dungeon.json", "\"Rift_IncreaseRatio_HP\", \"Amount\": \"...\"",
       "\"Rift_IncreaseRatio_HP\", \"Amount\": \"0\"", "higher levels would have less"},
      {"tables/GameConfigManager.json", "\"RewardNo\": 50", "\"RewardNo\": 5000", "a mail can't contain Currency 5000"},
      {"tables/GameConfigManager.json", "\"DefaultCriticalChance\": ",
       "\"UpdateMailRewards\": [{\"UpdateNo\": 7}, {\"UpdateNo\": 7}], \"DefaultCriticalChance\": ",
       "two mails have the UpdateNo 7"},
      {"tables/GameConfigManager.json", "\"DefaultOrderTime\": ",
       "\"GameStartNeedEnergy\": 101, \"DefaultOrderTime\": ", "more energy than is refilled"},
      {"tables/GameConfigManager.json", "\"DailyShopResetCount_Currency_Value\": ",
       "\"DailyShopResetCount_CurrenyType\": \"Hero\", \"DailyShopResetCount_Currency_Value\": ",
       "nobody can pay with"},
      {"tables/GameConfigManager.json",
       "\"Effect_InGameItem_Heal\": ", "\"StageCount\": 12, \"Effect_InGameItem_Heal\": ", "another number of stages"},
      {"tables/Table_Quest.json", "{\"Day\": 28,", "// {", "27 days are no whole weeks", false},
      {"tables/Table_Shop.json", "\"Hero_Silver_01\", \"PriceType\": \"Ad\", \"PriceValue\": \"...\"",
       "\"Hero_Silver_01\", \"PriceType\": \"Ad\", \"PriceValue\": \"1\"",
       "is this cooldown, not the number of adverts"},
      {"tables/Table_Shop.json", "\"RewardType\": \"DungeonTicket_Stone\", \"RewardValue_Min\"",
       "\"RewardType\": \"Hero\", \"RewardValue_Min\"", "a Hero is chosen by its tier: use Hero_Card_Normal"},
      {"tables/Table_Relic.json", "\"DefaultTarget01\": \"Water\", ...}",
       "\"DefaultTarget01\": \"Water\", \"DefaultRate\": 1.5, \"Ability\": \"IG_Exp_2StarHero\"}",
       "\"Rate\" is missing"},
      {"tables/Table_Character.json", "{\"CharacterType\": \"Archer\", \"Lv\": 4, ...}",
       "{\"CharacterType\": \"Archer\", \"Lv\": 4, \"Type\": \"Skill_Damage\", \"Value01\": 2}",
       "\"Value02\" is missing"},
      // Names that the program builds.
      {"tables/Table_Language.json", "\"Desc_Dungeon_Gold\"", "\"Desc_Dungeon_Golt\"", "Desc_Dungeon_Gold is missing"},
      {"art/battle/dungeons.json", "\"laughs-Dungeon_Gold\"", "\"laughs-Dungeon_Golt\"",
       "no picture \"battle/laughs-Dungeon_Gold\""},
      {"tables/GameConfigManager.json", "\"SpeedUpOpenStageTypeList\": [\"Normal\", ",
       "\"SpeedUpOpenStageTypeList\": [", "Normal has no button for speed", false},
      // Errors in pictures, sounds and clips.
      {"sound-settings.json", "\"InGame_Boss_BGM\", \"IsBGM\": true", "\"InGame_Boss_BGM\"", "which never plays"},
      {"sound-settings.json", "[\"Chef\"]", "[\"Knight\"]", "InGame_Chef_03 would only be heard with Knight"},
      {"art/figure/steps.json", "\"Knight_3\"", "\"Knight_9\"", "no picture \"figure/Knight_3\"", false},
      {"sound-settings.json", "{\"SoundType\": \"InGame_Hit_05\"", "{\"SoundType\": \"InGame_Hit_04\"",
       "InGame has no settings for InGame_Hit_05", false},
      {"clips/shows/level-up.json", "\"number\": 7", "\"number\": 6", "plays OutGame_HeroRecruit_Ring, which InGame",
       false},
      {"layouts/adverts/siege.json", "\"UnscaledTimeAnimation\"", "\"ClipPlayer\"",
       "nothing plays the sounds of ui/advert", false},
      {"layouts/adverts/plaster.json", "\"UnscaledTimeAnimation\": {...},", "", "nothing plays the scenes", false},
      {"clips/popups/hero-upgrade.json", "\"number\": 10}",
       "\"number\": 10}, {\"time\": 0.5, \"name\": \"PlaySound\", \"number\": 11}", "before another sound has ended"},
      {"art/icon/signs.json", "\"13001_Active\"", "\"13001_Activ\"", "no picture \"icon/13001_Active\""},
      {"clips/shows/audition.json", "\"Reroll\"", "\"Rerol\"", "nothing handles the event \"Rerol\""},
      {"clips/effect/merge.json", ", \"name\": \"Callback\"", "", "no clip has the event \"Callback\"", false},
      {"clips/figure/monster-crawl.json", ", \"stateNumber\": 1", "", "needs a state \"Move\" with \"stateNumber\": 1",
       false},
      {"clips/figure/monster-roll.json", ", \"stateNumber\": 3", "", "needs a state \"Idle\" with \"stateNumber\": 3",
       false},
      {"clips/figure/hero-claw.json", ", \"stateNumber\": 3", "", "doesn't return to Idle after an attack", false},
      {"clips/figure/monster-waddle.json", "\"name\": \"Hit\"}", "\"name\": \"Hits\"}",
       "Normal_Plant doesn't hit exactly once", false},
      {"art/figure/monsters.json", "\"monster-march\": {",
       "\"monster-sway\": {\"use\": \"monster\"}, \"monster-march\": {", "its clips are missing"},
      {"clips/skill/visuals.json", "\"property\": \"rotation\", ", "", "\"property\" is missing"},
      {"clips/figure/hero-slash.json", "\"events\": [{\"time\": 0.", "\"events\": [{\"time\": 0.3",
       "doesn't hit within 0.1 seconds", false},
      {"clips/figure/hero-swing.json", "\"part\": \"armR\"", "\"part\": \"armr\"", "did you mean \"armR\"?"},
      {"art/ui/ui.json", "tier*0.8", "tier*O.8", "is no number"},
      {"art/icon/currency.json", "\"light\": \"yellow\"", "\"star\": \"yellow\"", "no part has \"star\""},
      // Errors in layouts and templates.
      {"templates/effects/CharacterMergeTarget.json", "\"name\": \"Rays\"", "\"name\": \"Ray\"",
       "effect/merge moves \"Rays\"", false},
      {"templates/skills/Pirate_3.json", "\"firstPhase\": \"Aim\"", "\"firstPhase\": \"Aym\"", "refers to \"Aym\"",
       false},
      {"templates/scenes/loading-screens.json", "\"title\": \"Title\"", "\"title\": \"Titel\"", "refers to \"Titel\"",
       false},
      {"layouts/popups/UIPopup_Quit.json", "\"Buttons\", \"Box\": {...}",
       "\"Buttons\", \"Box\": {\"position\": [0, 2150], \"size\": [900, 210]}", "\"Yes\" is outside of the screen",
       false},
      {"layouts/cells/new-hero.json", "\"Bubble\", \"Box\": {...}", "\"Bubble\", \"Box\": {}",
       "the panel \"Bubble\" has no size"},
      {"templates/restaurants/diner1.json", "\"customerKinds\": [", "\"customerKinds\": [921, ",
       "there is no guest 921"},
      {"layouts/cells/hero-figure.json", "\"FigureImage\"", "\"FigureImagee\"", "unknown component or key"},
      {"layouts/popups/UIPopup_GeneralConfirm.json", "\"Yes_OnClick\"", "\"Yes_Onclick\"", "handles the click"},
      {"layouts/pages/menu-button.json", "\"OnClick_Button\"", "\"OnClick_Butto\"", "handles the click"},
      {"layouts/pages/UIOutGame_MenuPage_Main.json", "\"kind\": \"Quest\"", "\"kind\": \"Quests\"", "\"Quests\""},
      {"layouts/pages/UIOutGame_MenuPage_Main.json", "\"icon/menu-bag\"", "\"icon/menu-bags\"", "no picture"},
      {"layouts/popups/UIPopup_HeroUpgrade_Infusion.json", "\"ui/soul-dust-\"", "\"ui/soul-dost-\"",
       "no picture, clip or particle effect has a name that begins with \"ui/soul-dost-\""},
      {"layouts/popups/UIPopup_GeneralNotify.json", "\"text_Notify\"", "\"txt_Notify\"",
       "has no widget \"text_Notify\"", false},
      {"layouts/pages/UIOutGame_MenuPage_Shop.json", "\"shopID\": \"zimo_", "\"shopID\": \"zymo_", "there is no offer"},
      {"layouts/popups/UIPopup_WarningExit.json", "\"Button\": {", "\"Button\": {\"sound\": \"UI_Tuch\", ",
       "no sound \"UI_Tuch\""},
      {"layouts/popups/UIPopup_PurchaseFail.json", "\"translationKey\": \"Button_OK\"",
       "\"translationKey\": \"Buton_OK\"", "the text Buton_OK is missing"},
      {"layouts/popups/UIPopup_PurchaseFail.json", "ui/hero#sorry", "ui/hero#sory", "no clip \"sory\""},
      // Wrong names in the program.
      {"../src/platform/ads_manager.cpp", "OpenPopup(\"UIPopup_Norm", "OpenPopup(\"UIPopup_Nrm",
       "no popup \"UIPopup_Nrm"},
      {"../src/foundation/runtime/popups.h", "class UIPopup_Advert", "class UIPopup_Avert",
       "no popup \"UIPopup_Avert\""},
      {"../src/restaurant/out_game_manager.cpp", "OpenPopup(\"UIPopup_NewFood", "OpenPopup(\"UIPopup_FoodInfo",
       "UIPopup_FoodInfo needs arguments"},
      {"../src/battle/actors/hero.cpp", "PassiveSkillType::Passive_DamageIncrease", "PassiveSkillType::None",
       "never uses PassiveSkillType::Passive_DamageIncrease", false},
      {"layouts/popups/UIPopup_Advert.json", "\"videoLayouts\": [", "\"videoLayouts\": []}, //",
       "at least one video is needed"},
      {"tables/Table_Shop.json", "{\"ShopID\": \"zimo_aos_shop_package_recruit_01\",",
       "{\"ShopID\": \"zimo_aos_shop_package_recruit_01\", \"Period\": 86400,",
       "with a \"Period\" it is never offered"},
      {"tables/Table_Restaurant.json", "\"FacilityNo\": 3, \"Lv\": 1, ...}",
       "\"FacilityNo\": 3, \"Lv\": 1, \"UnlockStage\": 4, \"ConditionNo\": 3, \"ConditionLv\": 1}",
       "can never be built"},
      {"tables/Table_Language.json", "\"Speech_Angry_010\"", "\"Speech_Angry_999\"", "Speech_Angry_010 is missing",
       false},
      {"sounds/music/OutGame_BGM.json", "C5 - C5 D5", "C5 - C5 H5", "\"H5\": there is no such note"},
      {"sounds/effects/battle.json",
       "\"decay\": ", "\"repetitions\": 400, \"repetitionInterval\": 9, \"decay\": ", "30 are the most", false},
      {"particles/hit.json", "\"count\": ", "\"count\": -", "it must be from 0 to 1000"},
      {"templates/effects/CharacterMerge.json", "\"maxSpeed\": ", "\"maxSpeed\": 900", "it must be from 0.1 to 1000"},
      {"templates/effects/DamageText.json", "\"layer\": \"Effect\"", "\"layer\": \"Efect\"",
       "did you mean \"Effect\"?"},
      {"art/colors.json", "\"type-Fire\"", "\"type-Fier\"", "\"type-Fire\" is missing", false},
      {"name-effects.json", "\"Name_3\"", "\"Name_33\"", "Name_3 is missing"},
      {"words/rude.json", "\"asshole\"", "\"a\"", "would hide letters"},
  };
  LanguageCommon unusedText;  // has a value in each language, so that only its use is missing
  // Sets all fields to the same text, the key as well as the languages, so the report can look for
  // "Title_Nobody" as the key. Going through the fields means that a language added to the struct
  // gets a value here too.
  unusedText.ForEachField([](std::string_view, std::string& value) { value = "Title_Nobody"; });
  // Inserts the new row in front of an existing one by repeating the beginning of that row, so the
  // list stays valid. The string needs its own variable, because the list below keeps only the
  // pointer from c_str(), which would dangle after a temporary string.
  const std::string rowsWithUnusedText = ToJson(unusedText) + ", {\"Key\": \"Title_GameData\"";
  // The new names share their beginnings with used ones, such as "grow-Nobody" with "grow-Rare".
  // This shows that a beginning in use doesn't excuse a name whose ending is no id.
  const std::vector<AddError> unusedAssets{
      // Assets that nothing uses, although the program adds ids to the beginnings of their names
      {"tables/Table_Language.json", "{\"Key\": \"Title_GameData\"", rowsWithUnusedText.c_str(),
       "nothing uses the text \"Title_Nobody\""},
      {"art/ui/growth.json", "\"grow-Rare\":", "\"grow-Nobody\": {\"use\": \"back\"}, \"grow-Rare\":",
       "nothing uses the picture \"ui/grow-Nobody\""},
      {"sounds/effects/battle.json",
       "\"InGame_Hit_02\":", "\"InGame_Hit_Nobody\": {\"use\": \"InGame_Hit_02\"}, \"InGame_Hit_02\":",
       "nothing uses the sound \"InGame_Hit_Nobody\""},
      {"clips/ui/box.json", "\"Box_Gold\":", "\"Box_Nobody\": {\"length\": 1}, \"Box_Gold\":",
       "nothing uses the clip \"ui/box#Box_Nobody\""},
  };
  // A list is checked in one run of `check`, with all its errors present. The lists can't be
  // joined, since syntax errors would hide the reports for the others.
  for (const std::vector<AddError>* errors :
       {&syntaxErrors, &wrongValues, &wrongRows, &wrongRelations, &unusedAssets}) {
    // Made inside the loop, so the copy of the previous list is deleted before this one creates
    // the same folder, and no errors are carried over.
    ProjectCopy project;
    std::vector<std::pair<std::string, std::string>> expectedReports;
    for (const auto& [file, text, replacement, report, isAtChangedLine] : *errors) {
      const int line = project.AddError(file, text, replacement);
      // If designers change an asset so that the text of a row no longer occurs, the row would
      // test nothing. The test stops here instead and names the row that needs a new text.
      ASSERT_GT(line, 0) << file << ": " << text;
      // Removes the "..", as the reports name paths from the root of the project:
      // "assets/../tools/balance/curves.json" becomes "tools/balance/curves.json".
      const std::string path = ("assets" / files::path(file)).lexically_normal();
      expectedReports.emplace_back(isAtChangedLine ? path + ":" + std::to_string(line) + ":" : "", report);
    }
    int code = 0;
    std::vector<std::string> reports = project.Run("check", code);
    EXPECT_EQ(code, 1);
    // Must stop the test, not just note a failure, because pop_back on an empty vector is
    // undefined.
    ASSERT_FALSE(reports.empty());
    reports.pop_back();  // the last line is the number of errors
    // MatchesRegex compares the whole line. So every report, including those that no row expects,
    // must name a file in one of the three folders, a line number and a text. This also fails if a
    // tool prints anything else, such as a message from a crash.
    for (const std::string& report : reports) EXPECT_THAT(report, MatchesRegex("(assets|src|tools)/[^ ]+:[0-9]+: .+"));
    // The location and the text must be in the same report. Further reports are allowed here,
    // because one wrong value can break more than one relation.
    for (const auto& [location, report] : expectedReports)
      EXPECT_THAT(reports, Contains(testing::AllOf(testing::StartsWith(location), HasSubstr(report))));
    if (errors == &syntaxErrors) {  // syntax errors must not cause other reports
      // With the loop above, which finds a report for each row, an equal number means that there
      // are no additional ones. The last line with the total was removed before.
      EXPECT_EQ(reports.size(), errors->size());
    }
  }
}

// Tools write nothing if there is an error, and `balance` reports what it overwrites.
TEST(Assets, ToolsWriteAllOrNothing) {
  // Ends with a comma and a space, since it replaces the opening of the list and the existing
  // first row follows directly.
  constexpr const char* rowWithUnusedText =
      "\"UI\": [{\"Key\": \"Desc_Nobody\", \"KOR\": \"‘’“”–—…·×°½→★☆♥♡♪※「」ㅋㅎㅠㅜ\", \"ENG\": \"It’s “new”…\"}, ";
  // The rows run in this order in the same copy, and the packs they make remain. The failed
  // attempts at "pack host 2" must leave nothing behind, or the later one couldn't succeed. After
  // it has succeeded, the same command reports "exists already", and "pack host 3" is compared
  // with pack 2. So a new row that makes a pack affects the rows after it.
  const struct {
    const char *file, *text, *replacement, *command, *report;
    // Whether the command is expected to succeed. It decides both the exit code and whether any
    // file may differ afterwards, so a row can't ask for a warning with exit code 1 that still
    // writes.
    bool isWritten = false;
  } cases[] = {
      {"../tools/balance/curves.json", "\"midBoss\": ", "\"midBoss\" ", "balance", "a colon is missing"},
      {"../tools/balance/curves.json", "\"heroLevels\": ", "\"heroLevels\": 9", "balance", "it must be from 1 to 500"},
      {"../tools/balance/curves.json", "\"health\": {\"first\": ", "\"health\": {\"first\": 0.0000", "balance",
       "with these parameters a monster"},
      {"../tools/balance/curves.json", "\"stageHealthFactors\": {",
       "\"stageHealthFactors\": {\"2-3\": 0.8, \"2-3\": 0.9, ", "balance", "\"2-3\" exists already"},
      {"tables/Table_Level.json", "\"Level\": [", "\"Levels\": [", "balance", "has no list \"Level\""},
      {"tables/Table_Monster.json", "\"Hp\": ", "\"Hp\": 9", "balance", "Hp was 9", true},
      {"tables/Table_Shop.json", "\"PriceType\": \"Gem\", \"PriceValue\": \"",
       "\"PriceType\": \"Gem\", \"PriceValue\": \"cheap", "pack host 2", "is no whole number"},
      {"tables/Table_Monster.json", "\"Hp\": ", "\"Hp\": 9", "pack host 2", "change this value instead"},
      {"tables/Table_Tips.json", "\"ID\"", "\"ID\"", "balance --reach foo folder", "needs a stage such as 3-1"},
      // Rewards that the game's own mails may contain.
      {"tables/GameConfigManager.json", "\"RewardList\": [",
       "\"RewardList\": [{\"RewardType\": \"Hero\", \"RewardNo\": 10003, \"RewardAmount\": 1}, "
       "{\"RewardType\": \"Relic\", \"RewardNo\": 1210002, \"RewardAmount\": 1}, "
       "{\"RewardType\": \"ShopProduct\", \"RewardNo\": 100, \"RewardAmount\": 1}, ",
       "pack host 2", " tables, ", true},
      {"tables/Table_Tips.json", "\"ID\"", "\"ID\"", "pack host 2", "exists already"},
      {"tables/Table_Profile.json", "{\"ProfileID\": \"Frame_19\"", "// {", "pack host 3",
       "would refuse this: Table_Profile Frame lacks ProfileID \"Frame_19\""},
      // Unused texts and common symbols don't stop a pack, nor the next pack, which is compared with the first one.
      {"tables/Table_Language.json", "\"UI\": [", rowWithUnusedText, "pack host 3", " tables, ", true},
      {"tables/Table_Language.json", "\"UI\": [", rowWithUnusedText, "pack host 4", " tables, ", true},
      {"../tools/balance/curves.json", "\"stageHealthFactors\": {...}", "\"stageHealthFactors\": {\"2-3\": 0.123}",
       "balance", " tables written", true},
  };
  // Shared by all rows, unlike in the test above, because later packs need the earlier ones.
  ProjectCopy project;
  for (const auto& [file, text, replacement, command, report, isWritten] : cases) {
    SCOPED_TRACE(std::string(command) + ": " + replacement);
    // Rows that need no error replace a text with itself, such as "ID" with "ID". They still need
    // a text that exists, or this check stops the test.
    ASSERT_GT(project.AddError(file, text, replacement), 0);
    // Taken after AddError, so that the change made by the test itself isn't mistaken for
    // something the tool wrote.
    const std::string previousFiles = project.ReadAllFiles();
    int code = 0;
    // Run must be called before `code` is read in the next check, since it sets it. It is enough
    // if one line of the output contains the report.
    EXPECT_THAT(project.Run(command, code), Contains(HasSubstr(report)));
    EXPECT_EQ(code, isWritten ? 0 : 1);
    // Checks both directions: a failed tool must leave every file as it was, including no
    // half-written pack, and a successful one must really have changed something.
    EXPECT_EQ(project.ReadAllFiles() != previousFiles, isWritten);
    // Undoes the error of this row, also if `balance` has overwritten that same file. Other tables
    // that `balance` wrote keep their new values for the following rows.
    project.RestoreFiles();
  }
}

// Released versions of the game load new packs, but keep their own code and pictures.
TEST(Assets, APackMustWorkWithReleasedVersions) {
  // Pack 1 plays the part of the released data. The test first changes pack 1, then the assets,
  // and each time tries to make pack 2 from the assets, which is compared with pack 1.
  ProjectCopy project;
  int code = 0;
  // An incomplete pack, whose files didn't fit on the disk, must not be compared with the new one.
  project.Run(fmt::format("pack; mkdir -p host/aos/{}/table/1/tables", appVersion), code);
  // Sets `code` anew, so the result of the preparation above doesn't matter. The folder of pack 1
  // exists already but is empty, and the pack must be made nevertheless. A complete pack would be
  // refused as existing, as the previous test shows.
  project.Run("pack host 1", code);
  ASSERT_EQ(code, 0);
  // Begins with "../" because AddError starts from the assets, while the tool writes its packs
  // next to them. The version in the path is the one this test was built with.
  const std::string releasedTables = fmt::format("../host/aos/{}/table/1/tables/", appVersion);
  std::vector<testing::Matcher<std::string>> reports;
  // The released tables are changed, not the new ones, so each difference is made backwards.
  // Adding "Desc_Old" to pack 1 makes the new tables lack it, and removing "{0}" from a released
  // text makes the new text the one with more placeholders.
  for (const auto& [table, text, replacement, report] :
       {std::tuple("Table_Skill.json", "\"Step\": 1, ", "\"Step\": 1, \"Value08\": 20, ", "Value08 is read by nothing"),
        {"Table_Shop.json", "\"PriceType\": ", "\"Bargain\": 1, \"PriceType\": ", "there is no field \"Bargain\""},
        {"Table_Language.json", "\"UI\": [", "\"UI\": [{\"Key\": \"Desc_Old\", \"KOR\": \"-\", \"ENG\": \"-\"}, ",
         "the new tables lack the text \"Desc_Old\""},
        {"Table_Language.json", "\"ENG\": \"{0}", "\"ENG\": \"", "has more placeholders"}}) {
    ASSERT_GT(project.AddError(releasedTables + table, text, replacement), 0);
    // Both parts must be in the same line: each report has to say what is wrong and also advise
    // raising the version.
    reports.push_back(testing::AllOf(HasSubstr(report), HasSubstr("raise the version")));
  }
  // A plain text becomes a matcher for equality, so this line must be exactly the same.
  reports.push_back("pack: no pack was made");
  // Needs a partner for every line of output: the four differences and the closing line, five in
  // total, in any order. Unlike Contains, it fails if one difference causes a second report.
  EXPECT_THAT(project.Run("pack host 2", code), testing::UnorderedElementsAreArray(reports));
  EXPECT_EQ(code, 1);
  // Repairs pack 1, so that the next attempt finds only the difference in the pictures.
  project.RestoreFiles();

  // Adds a profile that uses a new picture. It goes in front of an existing row, which is repeated
  // in the replacement.
  ASSERT_GT(project.AddError(
                "tables/Table_Profile.json", "{\"ProfileID\": \"Hero_10001\"}",
                "{\"ProfileID\": \"Default_0002\", \"Value\": \"Profile_New\"}, {\"ProfileID\": \"Hero_10001\"}"),
            0);
  // Also adds the picture itself, so the assets are complete. Only released games, which keep
  // their own pictures, would lack it. The line is kept because the report is expected at the new
  // picture, not at the row of the table that uses it.
  const int line =
      project.AddError("art/icon/signs.json", "\"13001_Active\":",
                       "\"Profile_New\": {\"use\": \"icon/icon\", \"shapes\": [\"#8f9aa6 M-52 4 L20 -22 L52 -6 Z\"]}, "
                       "\"13001_Active\":");
  // Number 2 is still free, because the attempt above made no pack.
  EXPECT_THAT(project.Run("pack host 2", code),
              Contains(testing::AllOf(testing::StartsWith("assets/art/icon/signs.json:" + std::to_string(line) + ":"),
                                      HasSubstr("has no picture \"icon/Profile_New\""))));
  EXPECT_EQ(code, 1);
  // Runs on the same changed files and accepts them. This proves that `pack` refused them because
  // of the released version, and not because the new row or picture is wrong in itself.
  project.Run("check", code);
  EXPECT_EQ(code, 0);  // the picture is valid for the next version
}
