/*
 * Checks that the rewards match the levels, and that talents begin at 100 percent and grow in tens
 * up to the highest account level.
 */
#include "tables/progress.h"

#include "tables/talent.h"
#include "tools/check/tables.h"

void TableCheck::CheckProgress() {
  const Table_Level& levels = *Table_Level::Instance();
  if (levels.Level.size() != levels.LevelReward.size())
    ReportError("Table_Level", "LevelReward", "has {} rows, but there are {} levels", levels.LevelReward.size(),
                levels.Level.size());

  const Table_Talent& talents = *Table_Talent::Instance();
  for (const TalentUpgradeType talent : enumValues<TalentUpgradeType>)
    if (talents.GetTalentValue(talent, 0) != 100)
      ReportError("Table_Talent", "TalentData", 0, "{} should begin with 100 percent", Name(talent));
  for (int step = 1; step <= talents.TalentMaxLv; ++step) {
    // Zero needs its own test, since 0 % 10 is 0, too.
    if (talents.GetTalentMaxLevel(step) % 10 != 0 || talents.GetTalentMaxLevel(step) == 0)
      ReportError("Table_Talent", "TalentData", "account level {} should unlock talents up to a multiple of ten", step);
    // Rewards are counted in tens: talent level 30 looks up reward 3.
    if (!talents.GetTalentRewardData(talents.GetTalentMaxLevel(step) / 10))
      ReportError("Table_Talent", "TalentRewardData", "there is no reward for level {}",
                  talents.GetTalentMaxLevel(step));
  }
  // If the talents end at 40 and accounts at 50, the last ten levels would unlock nothing.
  if (talents.TalentMaxLv < levels.MaximumLevel)
    ReportError("Table_Talent", "TalentData", "account levels above {} unlock nothing", talents.TalentMaxLv);
}
