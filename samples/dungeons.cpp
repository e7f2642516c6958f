// The dungeons' page and popups, for a player who has reached the third chapter.
#include <fmt/format.h>

#include "engine/base/encoding.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/time_manager.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/rift_result.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/dungeon.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/rift_rank_result.h"
#include "ui/screens/home/menu.h"

namespace {
using enum StageType;

// Turns the sample game's player into one with progress in each dungeon, then waits until the
// rift's week is known. The samples change this player further or open a popup right away.
void BuildDungeonPlayer(World& world) {
  BuildSampleGame(world);
  // A dungeon's level is the one the player faces next. The tower is at 15, which fits the rewards
  // below for the floors 1 to 14.
  for (const auto& [dungeon, level] :
       {std::pair{Dungeon_Stone, 4}, {Dungeon_Gold, 8}, {Dungeon_Ingredient, 6}, {Dungeon_InfinityTower, 15}})
    UserDataManager::SetDungeonLv(dungeon, level);
  UserResourceData& owned = UserDataManager::UserResourceData;
  owned.AddCurrency(CurrencyType::DungeonTicket_InfinityTower, 1);
  owned.CurrentStoneType = CurrencyType::HeroStone_Grass;
  UserRiftData& rift = UserDataManager::UserRiftData;
  // Each pair is a stone's level and how many there are of it. AddRiftStone adds one at a time, so
  // the inner loop repeats it, and the player ends up with 20 more stones.
  for (const auto& [level, count] :
       {std::pair{14, 1}, {13, 2}, {12, 1}, {11, 1}, {10, 3}, {9, 1}, {8, 2}, {7, 1}, {6, 2}, {5, 1}, {4, 4}, {3, 1}})
    for (int i = 0; i < count; ++i) rift.AddRiftStone(level);
  // The time is set relative to now, so the countdown starts at the same value whenever the sample
  // is opened.
  UserDataManager::SetHeroStoneChangeTime(TimeManager::GetCurrentTime(true) + 2530);
  rift.SetRiftLevel(14);
  rift.AddUnsentPoint(8140);
  UserDataManager::UserInfinityData.SetInfinityTowerRank(134);
  for (int floor = 1; floor < 15; ++floor) UserDataManager::UserInfinityData.ReceiveNormalReward(floor);
  // The answer may arrive later than the request, so the world plays on for half a second before a
  // sample opens anything.
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world.PlayFor(0.5);
}
// Replaces the leaderboard server by one with other players.
void AddOtherPlayers() {
  // The texts go into the other player's profile. The entries include awkward ones: a name with a
  // size tag in it, and a player whose picture, frame and effect are all nonsense.
  struct Other {
    const char *name, *picture, *frame, *effect;
    int level, floors;
  };
  // The list is static because the function below is kept by RankDataManager and reads it after
  // AddOtherPlayers has returned.
  static const Other others[] = {{"Juno", "Hero_14004", "Frame_15", "Name_5", 46, 96},
                                 {"Teo", "Hero_12003", "Frame_14", "Name_3", 43, 91},
                                 {"Hana", "Hero_13002", "Frame_13", "Name_Default", 41, 88},
                                 {"Oskar", "Hero_11004", "Frame_10", "Name_2", 40, 85},
                                 {"Mirae", "Hero_12006", "Frame_4", "Name_4", 41, 84},
                                 {"<size=90>Lena", "Default_0001", "Frame_2", "Name_6", 38, 81},
                                 {"Bo", "Hero_10003", "Frame_5", "Name_1", 39, 79},
                                 {"Hugo", "nonsense", "nonsense", "nonsense", 36, 77}};
  RankDataManager::Instance()->sendToServer = [](const std::string& endpoint, const Http::Form& form,
                                                 const RankDataManager::ResponseCallback& onResponse) {
    // Only requests for lists are answered here. The others go to the local leaderboards, so
    // scores and the state of the week keep working.
    if (endpoint.find("List") == std::string::npos)
      return onResponse(ServerResponse(LocalLeaderboards::HandleRequest(endpoint, form)));
    // A page has one more field in front of the count. Its answer starts with 1&0&8, that of other
    // lists with 1&8.
    std::string list = endpoint.ends_with("Page") ? "1&0" : "1";
    list += fmt::format("&{}", std::size(others));
    for (size_t i = 0; i < std::size(others); ++i) {
      const Other& other = others[i];
      const UserProfile profile{.name = other.name,
                                .picture = other.picture,
                                .frame = other.frame,
                                .nameEffect = other.effect,
                                .level = other.level,
                                .riftLv = 24 - int(i)};
      // Scores must fall with the rank. In the rift they go down by 2100 each, from 48200 to 33500
      // for the eighth player, while the tower uses the floors from the table, which are already
      // sorted.
      const int score = endpoint.starts_with("rift") ? 48200 - 2100 * int(i) : other.floors;
      // An entry has four fields: id, rank, score and profile. The profile is packed and written
      // as Base64, which has no & in its alphabet, so no name can break the fields apart.
      list += fmt::format("&player{}&{}&{}&{}", i, i + 1, score, ToBase64(Gzip(ToJson(profile))));
    }
    onResponse(ServerResponse(list));
  };
}
}  // namespace

SAMPLE(Dungeons) {
  BuildDungeonPlayer(world);
  UIOutGame::Instance()->SetMenu(MenuType::Dungeon);
}

SAMPLE(DungeonsBestRanks) {
  BuildDungeonPlayer(world);
  // Replaces the rank of 134 that BuildDungeonPlayer has set. This happens before the menu opens,
  // so the page is built with the new ranks.
  UserDataManager::UserInfinityData.SetInfinityTowerRank(2);
  UserDataManager::UserRiftData.SetRiftRankRecordFromServer(1, 2'100'000);
  UIOutGame::Instance()->SetMenu(MenuType::Dungeon);
}

// The player hasn't seen last week's result yet.
SAMPLE(DungeonsRiftOver) {
  BuildDungeonPlayer(world);
  UIOutGame::Instance()->SetMenu(MenuType::Dungeon);
  UserRiftData& rift = UserDataManager::UserRiftData;
  // The player's week is moved back by one, so the current one counts as the week after it. The
  // request then names the old week, and half a second of play lets its result arrive.
  rift.RenumberCurrentWeek(rift.WeekNo - 1);
  RankDataManager::Instance()->RequestRiftGetWeekState(rift.WeekNo);
  world.PlayFor(0.5);
}
SAMPLE(DungeonMine) {
  BuildDungeonPlayer(world);
  // The popup opens on level 3, one below the player's 4. DungeonVault opens on the player's own
  // level, and DungeonKitchen on the one above it.
  UIPopup_Dungeon::Open(Dungeon_Stone, 3);
}
SAMPLE(DungeonVault) {
  BuildDungeonPlayer(world);
  UIPopup_Dungeon::Open(Dungeon_Gold, 8);
}
SAMPLE(DungeonKitchen) {
  BuildDungeonPlayer(world);
  UIPopup_Dungeon::Open(Dungeon_Ingredient, 7);
}
SAMPLE(MineTimes) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_Dungeon_HeroStone_Info");
}
SAMPLE(Tower) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_InfinityTower");
}
SAMPLE(TowerCleared) {
  BuildDungeonPlayer(world);
  UserInfinityData& tower = UserDataManager::UserInfinityData;
  tower.SetClearCharacterList({CharacterType::Rose, CharacterType::Chef, CharacterType::Monk});
  const int last = Table_Dungeon::Instance()->GetDungeonMaxLevel(Dungeon_InfinityTower);
  // With every floor cleared, the level is one past the last floor. The number comes from the
  // table, so the sample still fits when floors are added.
  UserDataManager::SetDungeonLv(Dungeon_InfinityTower, last + 1);
  for (int floor = 1; floor <= last; ++floor) tower.ReceiveNormalReward(floor);
  OpenPopup("UIPopup_InfinityTower");
}
SAMPLE(TowerGuide) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_InfinityTowerGuide");
}
SAMPLE(TowerRanking) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_InfinityTowerWorldRank");
}

SAMPLE(Rift) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_SpicyRift");
}
SAMPLE(RiftWithoutStones) {
  BuildDungeonPlayer(world);
  // Removes the stones that BuildDungeonPlayer has added, while the rift's level and points
  // remain.
  UserDataManager::UserRiftData.RiftStoneDataDictionary.clear();
  OpenPopup("UIPopup_SpicyRift");
}
SAMPLE(RiftGuide) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_SpicyRiftGuide");
}
SAMPLE(RiftRanking) {
  BuildDungeonPlayer(world);
  OpenPopup("UIPopup_RiftWorldRank");
}
SAMPLE(RiftResult) {
  BuildDungeonPlayer(world);
  UIPopup_RiftWorldRankResult::Open(RiftResult::Claim(51, 37, 8140, 52));
}

// The other players are added after BuildDungeonPlayer, which needs the instance of
// RankDataManager too, and before the popup, whose requests should already reach the replaced
// server.
SAMPLE(RiftShared) {
  BuildDungeonPlayer(world);
  AddOtherPlayers();
  OpenPopup("UIPopup_SpicyRift");
}
SAMPLE(RiftRankingShared) {
  BuildDungeonPlayer(world);
  AddOtherPlayers();
  OpenPopup("UIPopup_RiftWorldRank");
}
SAMPLE(TowerRankingShared) {
  BuildDungeonPlayer(world);
  AddOtherPlayers();
  OpenPopup("UIPopup_InfinityTowerWorldRank");
}
