// Makes the tables from the curves in tools/balance/curves.json, or simulates players to check the game's balance.
#include <fmt/format.h>

#include <string_view>

#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "tables/stage_number.h"
#include "tools/balance/balance_report.h"
#include "tools/balance/bot_game.h"
#include "tools/balance/hero_comparison.h"
#include "tools/balance/parameters.h"
#include "tools/balance/player_simulation.h"
#include "tools/balance/table_maker.h"
#include "tools/check/check.h"
#include "tools/shared/arguments.h"
#include "tools/shared/error_collector.h"
#include "tools/shared/write_files.h"

// Goes to stdout with exit code 0 if asked for, and to stderr with 1 if the arguments don't fit. A
// new argument here also needs a higher maxCount in main.
static constexpr const char* help =
    "balance                            writes the tables that are made from tools/balance/curves.json\n"
    "balance --play [PLAYERS] [SEED]    simulates players, and prints what they achieve beside the targets\n"
    "balance --reach 3-1 FOLDER [SEED]  simulates a player until this stage, and writes a save for build/hand\n"
    "balance --reach 8 FOLDER [SEED]    the same until the end of this day, also after the last stage\n"
    "balance --heroes [PLAYERS]         compares the damage of the heroes; with PLAYERS, also in simulated teams\n"
    "The environment variable BALANCE_JOBS sets the number of processes. Without it, there is one for each core.\n";

namespace {
// Writes all tables that have changed, and prints the changes, so that manual changes aren't lost without notice.
void WriteTables(const Curves& curves, const ErrorCollector& errors) {
  const std::string folder = AssetPath("tables");
  const std::map<std::string, std::string> tables = MakeTables(curves, folder);
  // Before anything is compared or written, so that tables made from faulty curves don't replace
  // good ones.
  errors.ExitIfAny();
  std::map<std::string, std::string> files;
  std::string changes;
  for (const auto& [name, newText] : tables) {
    // A file that can't be read counts as empty, so a missing table is written like a changed one.
    const std::string path = folder + "/" + name + ".json", oldText = ReadFile(path).value_or("");
    if (oldText == newText) continue;
    files[path] = newText;
    // Limits the output per table, not the changes written: with 25 changed rows, 20 are printed,
    // and then a line with the total of 25.
    constexpr size_t maxPrinted = 20;
    const std::vector<RowChange> rowChanges = CompareTables(name, oldText, newText);
    for (size_t i = 0; i < std::min(rowChanges.size(), maxPrinted); ++i)
      changes += fmt::format("{}:{}: {} was {} and is now {}\n", path, rowChanges[i].line, rowChanges[i].column,
                             rowChanges[i].oldValue, rowChanges[i].newValue);
    if (rowChanges.size() > maxPrinted)
      changes += fmt::format("{}: {} rows have changed in all\n", path, rowChanges.size());
  }
  WriteAllFiles(files);
  if (files.empty()) return fmt::print("Nothing to write: all tables are up to date.\n");
  fmt::print("{}{} of {} tables written\n", changes, files.size(), tables.size());
}

// Tells a day such as 8 from a stage such as 3-1, where the dash makes it false. An empty text
// passes too, and is left to ReadNumber.
bool IsNumber(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

int ReadStage(std::string_view text) {
  // Without a dash, find returns npos, which becomes the size of the text. Fail must not return in
  // that case, since substr(dash + 1) would start behind the end and throw. With 3-1, dash is 1,
  // the chapter is 3 and the stage is 1.
  const size_t dash = std::min(text.find('-'), text.size());
  if (dash == text.size()) Fail(fmt::format("--reach needs a stage such as 3-1, or a day, not \"{}\"", text));
  const double chapter = ReadNumber("the chapter of --reach", text.substr(0, dash), 1, Curves::chapters);
  const double stage = ReadNumber("the stage of --reach", text.substr(dash + 1), 1, Function::GetStageCount());
  return Function::GetStageLevel(int(chapter), int(stage));
}
}  // namespace

int main(int count, char** arguments) {
  const std::string_view command = count > 1 ? arguments[1] : "";
  // Reads an optional argument. The range is checked only if it is given, so a default has to fit
  // by itself.
  const auto readNumber = [&](const char* name, int index, int defaultValue, int min, int max) {
    return count > index ? int(ReadNumber(name, arguments[index], min, max)) : defaultValue;
  };
  if (command == "--help") return fmt::print("{}", help), 0;
  // These counts include the program's name: --reach 3-1 FOLDER SEED makes 5. An unknown command
  // gets 1, which it exceeds by being there, so it ends with the help.
  const int maxCount = command == "--reach" ? 5 : command == "--play" ? 4 : command == "--heroes" ? 3 : 1;
  if (count > maxCount || (command == "--reach" && count < 4)) return fmt::print(stderr, "{}", help), 1;

  Curves curves;
  {
    const ErrorCollector errors;
    CheckCurvesFile();
    errors.ExitIfAny();  // the next checks would report errors that only follow from these
    curves = Curves::Load();
    errors.ExitIfAny();
    // Without arguments, the work ends here. Hence only the three known commands get past this
    // block, and the last branch below can only be --reach.
    if (count == 1) return WriteTables(curves, errors), 0;
  }
  if (command == "--heroes") {
    // Without PLAYERS it is 0, which leaves out the simulated teams.
    const int playerCount = readNumber("PLAYERS", 2, 0, 0, 1000);
    const BotEnvironment environment;
    fmt::print("{}", CompareHeroes(playerCount, curves.habits));
  } else if (command == "--play") {
    const int playerCount = readNumber("PLAYERS", 2, 14, 1, 1000), seed = readNumber("SEED", 3, 1, 1, 1 << 30);
    // Needs its name: an unnamed object would be gone before the simulation starts. The same goes
    // for the other two branches.
    const BotEnvironment environment;
    fmt::print("{}", SimulatePlayers(playerCount, uint64_t(seed), curves.habits));
  } else {
    const bool isDay = IsNumber(arguments[2]);
    // Changes only the loaded habits, not the file. For a stage, the days from the curves remain
    // the limit.
    if (isDay) curves.habits.days = int(ReadNumber("the day of --reach", arguments[2], 1, 1000));
    const int stageLevel = isDay ? 0 : ReadStage(arguments[2]), seed = readNumber("SEED", 4, 1, 1, 1 << 30);
    const std::string folder = arguments[3];
    // Before the simulation, so that a folder that can't be made is noticed without waiting for
    // the result.
    if (const std::string error = MakeFolder(folder); !error.empty())
      Fail(fmt::format("can't create {}: {}", folder, error));
    const BotEnvironment environment;
    const SimulationResult simulation = SimulatePlayer(uint64_t(seed), BotSkill::Sensible, curves.habits, stageLevel);
    // For a day, this is the last stage reached by then, and only names the place in the message.
    // For a stage, it also holds the snapshot to save. It is null if the player never got there.
    const ReachedStage* arrival = isDay && !simulation.reachedStages.empty() ? &simulation.reachedStages.back()
                                                                             : simulation.FindArrival(stageLevel);
    if (!arrival) Fail(fmt::format("the player hasn't reached {}: try another SEED", arguments[2]));
    // A day is saved as it ended, which can be well after the arrival at the last stage; a stage
    // is saved at the moment of arrival.
    if (!BotGame(uint64_t(seed), isDay ? simulation.finalSnapshot : arrival->snapshot).WriteSave(folder))
      Fail(fmt::format("can't write to {}", folder));
    // After the last stage is won there is no further one to name, so the day of the victory is
    // printed instead. A lastStageDay of 0 means that it wasn't won.
    const std::string status =
        isDay && simulation.lastStageDay > 0
            ? fmt::format("The player has won the last stage on day {:.0f}", simulation.lastStageDay)
            : fmt::format("The player has reached stage {}-{}", Function::GetChapterNo(arrival->level),
                          Function::GetStageNo(arrival->level));
    fmt::print("{}. Play on: build/hand {}\n", status, folder);
  }
}
