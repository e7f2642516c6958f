// The numbers of the game. Turns the curves of tools/balance/curves.json into tables, or lets bots live with them.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string_view>

#include "engine/files/assets.h"
#include "tables/stage_number.h"
#include "tools/balance/bot_game.h"
#include "tools/balance/figures.h"
#include "tools/balance/heroes.h"
#include "tools/balance/life.h"
#include "tools/balance/tables.h"

static constexpr const char* help =
    "balance                        writes the lists of the tables that follow from tools/balance/curves.json\n"
    "balance --play [LIVES] [SEED]  lets bots live through the game, and prints each figure beside its aim\n"
    "balance --reach 3-1 FOLDER [SEED]  lets one live until that stage, and leaves his diner there, as for build/hand\n"
    "balance --heroes [LIVES]       compares heroes: damage by star, and with LIVES also battles won in a team\n"
    "The environment variable BALANCE_JOBS says how many play at once; else all cores are used.\n";

int main(int count, char** arguments) {
  const std::string folder = AssetPath("tables");
  const Curves curves = Curves::Load(AssetPath("../tools/balance/curves.json"));
  if (count == 1) {
    for (const auto& [name, text] : MakeTables(curves, folder)) {
      std::ofstream(folder + "/" + name + ".json", std::ios::binary) << text;
      std::printf("%s\n", name.c_str());
    }
    return 0;
  }
  const auto number = [&](int place, int otherwise) { return count > place ? std::atoi(arguments[place]) : otherwise; };
  if (std::string_view(arguments[1]) == "--heroes" && count <= 3) {
    const BotHouse house;
    std::fputs(CompareHeroes(number(2, 0), curves.habits).c_str(), stdout);
    return 0;
  }
  if (std::string_view(arguments[1]) == "--reach" && count >= 4 && count <= 5) {
    const BotHouse house;
    int chapter = 0, stage = 0;
    std::sscanf(arguments[2], "%d-%d", &chapter, &stage);
    const auto seed = uint64_t(number(4, 1));
    const Life life = Live(seed, BotSkill::Sensible, curves.habits);
    const Arrival* there = life.At(Function::GetStageLevel(chapter, stage));
    if (there && BotGame(seed, there->player).Leave(arguments[3])) return 0;
    std::fputs(there ? "The folder can't be used.\n" : "He never came there.\n", stderr);
    return 1;
  }
  const int lives = number(2, 14), seed = number(3, 1);
  if (std::string_view(arguments[1]) != "--play" || count > 4 || lives < 1 || seed < 1) {
    std::fputs(help, std::string_view(arguments[1]) == "--help" ? stdout : stderr);
    return std::string_view(arguments[1]) == "--help" ? 0 : 1;
  }
  const BotHouse house;
  std::fputs(PlayLives(lives, uint64_t(seed), curves.habits).c_str(), stdout);
  return 0;
}
