// The tuning record.
#include <fmt/format.h>

#include <set>

#include "engine/base/data.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

namespace {
bool IsMoney(CurrencyType type) { return UserResourceManager::CanGrant(type) && Function::IsAmount(type); }
}  // namespace

void CheckTuning() {
  const std::string path = PathOf("tables/GameConfigManager");
  GameConfigManager config;
  const auto file = DataFile::Load(path);
  if (!file || !file->Root()) return;
  Read(config, *file->Root());
  const auto complain = [&](std::string_view name, const std::string& fault) {
    const DataNode* node = file->Root()->Find(name);
    (node ? node : file->Root())->ReportError(fmt::format("{}: {}", name, fault));
  };
  const struct {
    bool isWrong;
    std::string_view name, fault;
  } faults[] = {
      {config.InstallMailReward.RewardList.empty(), "InstallMailReward", "a new mailbox needs one"},
      {config.DailyEnergyMailRewards.empty(), "DailyEnergyMailRewards", "there are none"},
      {config.DefaultStaffSpeed <= 0, "DefaultStaffSpeed", "is missing"},
      {config.DefaultCustomerSpeed <= 0, "DefaultCustomerSpeed", "is missing"},
      {config.DefaultCustomerEntranceWaitTime.y <= 0, "DefaultCustomerEntranceWaitTime", "is missing"},
      {config.HeroStoneInfo.currenyValue <= 0, "HeroStoneInfo", "changing the stone has no price"},
      {!IsMoney(config.HeroStoneInfo.currencyType), "HeroStoneInfo", "nobody can pay with that: take Gem, Crystal ..."},
      {!IsMoney(config.DailyShopResetCount_CurrenyType), "DailyShopResetCount_CurrenyType",
       "nobody can pay with that: take Gem, Crystal ..."},
      {config.GameStartNeedEnergy > config.Initial_Energy_Max, "GameStartNeedEnergy",
       "a battle would need more energy than comes back by waiting (Initial_Energy_Max)"},
      {config.DungeonInfinityTowerEnergy > config.Initial_Energy_Max, "DungeonInfinityTowerEnergy",
       "a floor would need more energy than comes back by waiting (Initial_Energy_Max)"},
      {config.StageCount != Table_InGameStage::Instance()->GetChapterMaxLevel(1), "StageCount",
       "the chapters of Table_InGameStage have another number of stages"},
      {config.SpeedUpOpenStageTypeList.empty(), "SpeedUpOpenStageTypeList", "the button for speed never shows"},
      {config.AutoCollectStageTypeList.empty(), "AutoCollectStageTypeList", "the button for collecting never shows"},
      {config.MoveCharacterOpenStageTypeList.empty(), "MoveCharacterOpenStageTypeList", "heroes can be moved nowhere"}};
  for (const auto& [isWrong, name, fault] : faults)
    if (isWrong) complain(name, std::string(fault));
  for (const StageType type : members<StageType>)
    if (type >= StageType::Normal && !Contains(config.SpeedUpOpenStageTypeList, type))
      complain("SpeedUpOpenStageTypeList", Name(type) + " has no button for speed");
  std::set<int> updates;
  for (const UpdateMailRewardInfo& mail : config.UpdateMailRewards)
    if (!updates.insert(mail.UpdateNo).second)
      complain("UpdateMailRewards",
               fmt::format("two mails have the UpdateNo {}, so the second never comes: give it a new number",
                           mail.UpdateNo));

  EachNode("tables/GameConfigManager", [](const DataNode& node) {  // what the game's own mails bring
    MailRewardItemInfo item;
    if (!node.Find("RewardNo") || !Read(item, node) || Claims::CanGive(item)) return;
    node.ReportError(fmt::format("a mail can't bring {} {}: name one by its number that players can own",
                                 Name(item.RewardType), item.RewardNo));
  });
}
