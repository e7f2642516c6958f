// The tuning record.
#include <fmt/format.h>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "foundation/values/lists.h"
#include "playerdata/rules/claims.h"
#include "tables/game_config_manager.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

void CheckTuning() {
  const std::string path = PathOf("tables/GameConfigManager");
  GameConfigManager config;
  const auto file = DataFile::Load(path);
  if (!file || !file->Root()) return;
  Read(config, *file->Root());
  const std::pair<bool, const char*> needs[] = {
      {config.InstallMailReward.RewardList.empty(), "InstallMailReward: a new mailbox needs one"},
      {config.DailyEnergyMailRewards.empty(), "DailyEnergyMailRewards: there are none"},
      {config.DefaultStaffSpeed <= 0, "DefaultStaffSpeed: is missing"},
      {config.DefaultCustomerSpeed <= 0, "DefaultCustomerSpeed: is missing"},
      {config.DefaultCustomerEntranceWaitTime.y <= 0, "DefaultCustomerEntranceWaitTime: is missing"},
      {config.HeroStoneInfo.currenyValue <= 0, "HeroStoneInfo: changing the stone has no price"},
      {config.SpeedUpOpenStageTypeList.empty(), "SpeedUpOpenStageTypeList: the button for speed never shows"},
      {config.AutoCollectStageTypeList.empty(), "AutoCollectStageTypeList: the button for collecting never shows"},
      {config.MoveCharacterOpenStageTypeList.empty(), "MoveCharacterOpenStageTypeList: heroes can be moved nowhere"}};
  for (const auto& [isMissing, what] : needs)
    if (isMissing) LogError("{}:1: {}", path, what);
  for (const StageType type : members<StageType>)
    if (type >= StageType::Normal && !Contains(config.SpeedUpOpenStageTypeList, type))
      LogError("{}:1: SpeedUpOpenStageTypeList: {} has no button for speed", path, Name(type));

  EachNode("tables/GameConfigManager", [](const DataNode& node) {  // what the game's own mails bring
    MailRewardItemInfo item;
    if (!node.Find("RewardNo") || !Read(item, node) || Claims::CanGive(item)) return;
    node.Complain(fmt::format("a mail can't bring {} {}: name one by its number that players can own",
                              Name(item.RewardType), item.RewardNo));
  });
}
