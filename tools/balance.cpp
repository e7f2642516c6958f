// The numbers of the game. Turns the curves of tools/balance/curves.json into tables, or lets bots live with them.
#include <fmt/format.h>

#include <string_view>

#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "tables/stage_number.h"
#include "tools/balance/bot_game.h"
#include "tools/balance/figures.h"
#include "tools/balance/heroes.h"
#include "tools/balance/knobs.h"
#include "tools/balance/life.h"
#include "tools/balance/tables.h"
#include "tools/check/check.h"
#include "tools/shared/arguments.h"
#include "tools/shared/faults.h"
#include "tools/shared/writing.h"

static constexpr const char* help =
    "balance                        writes the lists of the tables that follow from tools/balance/curves.json\n"
    "balance --play [LIVES] [SEED]  lets bots live through the game, and prints each figure beside its aim\n"
    "balance --reach 3-1 FOLDER [SEED]  lets one live until that stage, and leaves his diner there, as for build/hand\n"
    "balance --reach 8 FOLDER [SEED]    the same until the evening of the eighth day, or the 300th, behind all stages\n"
    "balance --heroes [LIVES]       compares heroes: damage by star, and with LIVES also battles won in a team\n"
    "The environment variable BALANCE_JOBS says how many play at once; else all cores are used.\n";

namespace {
// Says what it changes, so that nobody's own numbers vanish unseen.
void WriteTables(const Curves& curves, const ErrorCollector& faults) {
  const std::string folder = AssetPath("tables");
  const std::map<std::string, std::string> tables = MakeTables(curves, folder);
  faults.ExitIfAny();
  std::map<std::string, std::string> files;
  std::string changes;
  for (const auto& [name, text] : tables) {
    const std::string path = folder + "/" + name + ".json", present = ReadFile(path).value_or("");
    if (present == text) continue;
    files[path] = text;
    constexpr size_t most = 20;
    const std::vector<RowChange> rows = CompareTables(name, present, text);
    for (size_t i = 0; i < std::min(rows.size(), most); ++i)
      changes +=
          fmt::format("{}:{}: {} was {} and is {} now\n", path, rows[i].line, rows[i].column, rows[i].was, rows[i].is);
    if (rows.size() > most) changes += fmt::format("{}: and so on in {} rows\n", path, rows.size());
  }
  WriteAll(files);
  if (files.empty()) return fmt::print("Nothing to write: all tables are as the knobs make them.\n");
  fmt::print("{}{} of {} tables written\n", changes, files.size(), tables.size());
}

bool IsDay(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

int TakeStage(std::string_view text) {
  const size_t dash = std::min(text.find('-'), text.size());
  if (dash == text.size()) Fail(fmt::format("--reach needs a stage such as 3-1, or a day, not \"{}\"", text));
  const double chapter = TakeNumber("the chapter of --reach", text.substr(0, dash), 1, Curves::chapters);
  const double stage = TakeNumber("the stage of --reach", text.substr(dash + 1), 1, Function::StageCount());
  return Function::GetStageLevel(int(chapter), int(stage));
}
}  // namespace

int main(int count, char** arguments) {
  const std::string_view order = count > 1 ? arguments[1] : "";
  const auto number = [&](const char* what, int place, int otherwise, int least, int most) {
    return count > place ? int(TakeNumber(what, arguments[place], least, most)) : otherwise;
  };
  if (order == "--help") return fmt::print("{}", help), 0;
  const int most = order == "--reach" ? 5 : order == "--play" ? 4 : order == "--heroes" ? 3 : 1;
  if (count > most || (order == "--reach" && count < 4)) return fmt::print(stderr, "{}", help), 1;

  Curves curves;
  {
    const ErrorCollector faults;
    CheckKnobs();
    faults.ExitIfAny();  // the rest may only follow from it
    curves = Curves::Load();
    faults.ExitIfAny();
    if (count == 1) return WriteTables(curves, faults), 0;
  }
  if (order == "--heroes") {
    const int lives = number("LIVES", 2, 0, 0, 1000);
    const BotEnvironment house;
    fmt::print("{}", CompareHeroes(lives, curves.habits));
  } else if (order == "--play") {
    const int lives = number("LIVES", 2, 14, 1, 1000), seed = number("SEED", 3, 1, 1, 1 << 30);
    const BotEnvironment house;
    fmt::print("{}", SimulatePlayers(lives, uint64_t(seed), curves.habits));
  } else {
    const bool isDay = IsDay(arguments[2]);
    if (isDay) curves.habits.days = int(TakeNumber("the day of --reach", arguments[2], 1, 1000));
    const int level = isDay ? 0 : TakeStage(arguments[2]), seed = number("SEED", 4, 1, 1, 1 << 30);
    const std::string folder = arguments[3];
    if (const std::string error = MakeFolder(folder); !error.empty())
      Fail(fmt::format("{} can't be made: {}", folder, error));
    const BotEnvironment house;
    const SimulationResult life = SimulatePlayer(uint64_t(seed), BotSkill::Sensible, curves.habits, level);
    const Arrival* there = isDay && !life.arrivals.empty() ? &life.arrivals.back() : life.At(level);
    if (!there) Fail(fmt::format("he never came to {}: try another SEED", arguments[2]));
    if (!BotGame(uint64_t(seed), isDay ? life.end : there->player).Leave(folder))
      Fail(fmt::format("{} can't be used", folder));
    const std::string where = isDay && life.through > 0
                                  ? fmt::format("He has won the last stage on day {:.0f}", life.through)
                                  : fmt::format("He stands before stage {}-{}", Function::GetChapterNo(there->level),
                                                Function::GetStageNo(there->level));
    fmt::print("{}. Play on: build/hand {}\n", where, folder);
  }
}
