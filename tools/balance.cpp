// The numbers of the game. Turns the curves of tools/balance/curves.json into tables, or shows what they mean.
//
//   balance                        writes the lists that follow the curves; everything else in the tables stays as it
//   is balance --report               reckons every stage in a hurry, as a typical player would come through the game
//   balance --play [2-3] [SEEDS]   lets bots play every stage, or one, or a chapter (2-), as strong as he is by then
#include <cstdlib>
#include <cstring>
#include <fstream>

#include "engine/files/assets.h"
#include "tools/balance/play.h"
#include "tools/balance/report.h"
#include "tools/balance/tables.h"

int main(int count, char** arguments) {
  const std::string folder = AssetPath("tables"), mode = count > 1 ? arguments[1] : "";
  const Curves curves = Curves::Load(AssetPath("../tools/balance/curves.json"));
  if (mode == "--report") {
    std::fputs(Report(curves, folder).c_str(), stdout);
  } else if (mode == "--play") {
    std::vector<Arrival> arrivals;
    Report(curves, folder, &arrivals);
    std::string only;
    int seeds = 4;
    for (int i = 2; i < count; ++i)
      if (std::strchr(arguments[i], '-'))
        only = arguments[i];
      else
        seeds = std::max(1, std::atoi(arguments[i]));
    PlayStages(arrivals, seeds, only);
  } else {
    for (const auto& [name, text] : MakeTables(curves, folder)) {
      std::ofstream(folder + "/" + name + ".json", std::ios::binary) << text;
      std::printf("%s\n", name.c_str());
    }
  }
  return 0;
}
