// The numbers of the game. Turns the curves of tools/balance/curves.json into tables, or shows what they mean.
//
//   balance             writes the lists that follow the curves; everything else in the tables stays as it is
//   balance --report    plays every stage in a hurry, as a typical player would come through the game
#include <cstring>
#include <fstream>

#include "engine/files/assets.h"
#include "tools/balance/report.h"
#include "tools/balance/tables.h"

int main(int count, char** arguments) {
  const std::string folder = AssetPath("tables");
  const Curves curves = Curves::Load(AssetPath("../tools/balance/curves.json"));
  if (count > 1 && std::strcmp(arguments[1], "--report") == 0) {
    std::fputs(Report(curves, folder).c_str(), stdout);
    return 0;
  }
  for (const auto& [name, text] : MakeTables(curves, folder)) {
    std::ofstream(folder + "/" + name + ".json", std::ios::binary) << text;
    std::printf("%s\n", name.c_str());
  }
  return 0;
}
