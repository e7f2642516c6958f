// Checks the tuning values in tables/GameConfigManager.json.
#include <fmt/format.h>

#include <set>

#include "engine/base/data.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/rules/claims.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/tables.h"

namespace {
// A price needs both: a currency that players can be given and one whose amount is counted.
bool IsMoney(CurrencyType type) { return Function::IsGrantableCurrency(type) && Function::IsCountedCurrency(type); }
}  // namespace

void CheckTuning() {
  const std::string path = GetAssetPath("tables/GameConfigManager");
  GameConfigManager config;
  const auto file = DataFile::Load(path);
  if (!file || !file->Root()) return;
  Read(config, *file->Root());
  // The name has two uses: it finds the node whose line is reported, and it begins the message. If
  // the file lacks the value, the error is reported at the root, and the name in the message still
  // tells which value is meant.
  const auto reportError = [&](std::string_view name, const std::string& error) {
    const DataNode* node = file->Root()->Find(name);
    (node ? node : file->Root())->ReportError(fmt::format("{}: {}", name, error));
  };
  // All conditions are evaluated while this array is built, before the first error is reported. A
  // condition therefore can't rely on an earlier one having passed. One value may have several
  // entries, as HeroStoneInfo does for its price and its currency.
  const struct {
    bool isWrong;
    // The name must be spelled like the key in the file, or the error loses its line.
    std::string_view name, error;
  } errors[] = {
      {config.InstallMailReward.RewardList.empty(), "InstallMailReward", "a new mailbox needs one"},
      {config.DailyEnergyMailRewards.empty(), "DailyEnergyMailRewards", "there are none"},
      {config.DefaultStaffSpeed <= 0, "DefaultStaffSpeed", "is missing"},
      {config.DefaultCustomerSpeed <= 0, "DefaultCustomerSpeed", "is missing"},
      {config.DefaultCustomerEntranceWaitTime.y <= 0, "DefaultCustomerEntranceWaitTime", "is missing"},
      {config.HeroStoneInfo.currenyValue <= 0, "HeroStoneInfo", "changing the stone has no price"},
      {!IsMoney(config.HeroStoneInfo.currencyType), "HeroStoneInfo", "nobody can pay with that: use Gem, Crystal ..."},
      {!IsMoney(config.DailyShopResetCount_CurrenyType), "DailyShopResetCount_CurrenyType",
       "nobody can pay with that: use Gem, Crystal ..."},
      {config.GameStartNeedEnergy > config.Initial_Energy_Max, "GameStartNeedEnergy",
       "a battle would need more energy than is refilled by waiting (Initial_Energy_Max)"},
      {config.DungeonInfinityTowerEnergy > config.Initial_Energy_Max, "DungeonInfinityTowerEnergy",
       "a floor would need more energy than is refilled by waiting (Initial_Energy_Max)"},
      {config.StageCount != Table_InGameStage::Instance()->GetChapterMaxLevel(1), "StageCount",
       "the chapters of Table_InGameStage have another number of stages"},
      {config.SpeedUpOpenStageTypeList.empty(), "SpeedUpOpenStageTypeList", "the speed button is never shown"},
      {config.AutoCollectStageTypeList.empty(), "AutoCollectStageTypeList", "the collect button is never shown"},
      {config.MoveCharacterOpenStageTypeList.empty(), "MoveCharacterOpenStageTypeList", "heroes can be moved nowhere"}};
  for (const auto& [isWrong, name, error] : errors)
    if (isWrong) reportError(name, std::string(error));
  // Values before Normal are skipped. If the list is empty, each remaining type is reported in
  // addition to the error above.
  for (const StageType type : enumValues<StageType>)
    if (type >= StageType::Normal && !Contains(config.SpeedUpOpenStageTypeList, type))
      reportError("SpeedUpOpenStageTypeList", Name(type) + " has no button for speed");
  // insert returns false in `second` if the number is already there. With the numbers 1, 2 and 2,
  // only the third mail is reported.
  std::set<int> updates;
  for (const UpdateMailRewardInfo& mail : config.UpdateMailRewards)
    if (!updates.insert(mail.UpdateNo).second)
      reportError("UpdateMailRewards",
                  fmt::format("two mails have the UpdateNo {}, so the second never comes: give it a new number",
                              mail.UpdateNo));

  // Rewards are recognized by their RewardNo and not by the list they are in, so a new list of
  // mails needs no change here. The return only leaves the lambda, and the search goes on with the
  // next node.
  ForEachNode("tables/GameConfigManager", [](const DataNode& node) {  // the rewards of the game's own mails
    MailRewardItemInfo item;
    if (!node.Find("RewardNo") || !Read(item, node) || Claims::CanGrantItem(item)) return;
    node.ReportError(fmt::format("a mail can't contain {} {}: use the number of something that players can own",
                                 Name(item.RewardType), item.RewardNo));
  });
}
