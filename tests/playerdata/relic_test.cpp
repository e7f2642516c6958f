#include "tables/relic.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/hero_data.h"
#include "playerdata/quest_data.h"
#include "playerdata/relic_data.h"
#include "playerdata/relic_manager.h"
#include "tables/character.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Manager = UserDataManager;
using enum UpgradeAbilityType;

namespace {
constexpr int Ring = 2001, Hat = 2002;

class RelicTest : public testing::Test {
 protected:
  RelicTest() {
    game.Fill<Table_Relic>(R"({
      "RelicInfo": [
        {"ID": 1002001, "RealID": 2001, "DefaultAbility": "IG_Type_Dmg", "DefaultTarget01": "Fire",
         "DefaultTarget02": "Water", "DefaultRate": 2, "Ability": "IG_Wall_HP", "Rate": 7},
        {"ID": 2002001, "RealID": 2001, "DefaultAbility": "IG_Type_Dmg", "DefaultTarget01": "Fire",
         "DefaultTarget02": "Water", "DefaultRate": 3, "Target01": "Fire", "Ability": "IG_Type_AS", "Rate": 4},
        {"ID": 3002001, "RealID": 2001, "DefaultAbility": "IG_Type_Dmg", "DefaultTarget01": "Fire", "DefaultRate": 5,
         "Target01": "Knight", "Target02": "2", "Ability": "Skill_Damage", "Rate": 20},
        {"ID": 1002002, "RealID": 2002, "DefaultAbility": "IG_Wall_HP", "DefaultRate": 1}],
      "RelicUpgrade": [{"Tier": "Normal", "Lv": 1, "Exp": 10}, {"Tier": "Normal", "Lv": 2, "Exp": 30},
                       {"Tier": "Normal", "Lv": 3, "Exp": 60}, {"Tier": "Rare", "Lv": 1, "Exp": 50},
                       {"Tier": "Rare", "Lv": 2, "Exp": 90}],
      "RelicSlot": [{"SlotNo": 1, "UnlockLv": 1}, {"SlotNo": 2, "UnlockLv": 1}, {"SlotNo": 3, "UnlockLv": 5}],
      "RelicConvert": [{"ID": 7, "NextID": 2001, "NextTier": "Rare"}, {"ID": 8, "NextID": 2002, "NextTier": "Normal"}]
      })");
    Start();
  }
  void Start() {
    game.Start();
    game.world->Root().Add<RelicManager>().Load({});
  }
  int Add(int realID, Tier tier = Tier::Normal, int lv = 1, float exp = 0) {
    relics.AddNewRelic(realID, tier, false, lv, exp);
    return relics.UserRelicInfoDictionary.Keys().back();
  }
  static float Wall() { return RelicManager::GetRelicAbility(IG_Wall_HP); }

  Game game;
  UserRelicData& relics = Manager::UserRelicData;
};
}  // namespace

TEST_F(RelicTest, SumUpWhatIsEquipped) {
  std::vector<float> heard;
  Subscription listening =
      RelicManager::OnRefreshRelicAbility(IG_Wall_HP).Listen([&](float sum) { heard.push_back(sum); });
  const int normal = Add(Ring, Tier::Normal, 5), epic = Add(Ring, Tier::Epic, 3), hat = Add(Hat, Tier::Normal, 9);
  relics.SwapDeck(1, 1, normal);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Fire"), 10);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Water"), 10);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg), 0);
  EXPECT_EQ(Wall(), 7);

  // Each tier up to its own adds its bonus; one for an element also for the second element.
  relics.SwapDeck(1, 2, epic);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Fire"), 10 + 15);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_AS, "Fire"), 4);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_AS, "Water"), 4);
  EXPECT_EQ(Wall(), 14);
  const auto skills = RelicManager::GetRelicAbility(CharacterType::Knight);
  ASSERT_EQ(skills.size(), 1);
  EXPECT_EQ(skills[0].Value01, 2);
  EXPECT_EQ(skills[0].Value02, 20);
  EXPECT_THAT(RelicManager::GetRelicAbility(CharacterType::Chef), IsEmpty());

  // In a locked slot it waits.
  relics.SwapDeck(1, 3, hat);
  EXPECT_EQ(Wall(), 14);
  EXPECT_FALSE(relics.IsEquip(hat));
  relics.SwapDeck(1, 1, hat);  // changes places with the first
  EXPECT_EQ(relics.GetDeck(1, 3), normal);
  EXPECT_EQ(Wall(), 16);

  Manager::UserHeroData.SetCurrenctDeckNo(2);
  EXPECT_EQ(Wall(), 0);
  EXPECT_THAT(heard, ElementsAre(7, 14, 14, 16, 0));
}

TEST_F(RelicTest, GrowByFeeding) {
  const int relic = Add(Ring);
  for (const auto& [ingredients, level, exp] : {std::tuple(std::vector{Add(Hat), Add(Hat)}, 2, 20.f),
                                                {{Add(Ring, Tier::Normal, 2, 15)}, 3, 45.f},
                                                {{Add(Ring, Tier::Rare, 1, 5)}, 3, 100.f}}) {
    relics.SwapDeck(3, 2, ingredients[0]);
    relics.UpgradeRelic(relic, ingredients);
    EXPECT_EQ(relics.GetUserRelicInfo(relic)->Lv, level);
    EXPECT_EQ(relics.GetUserRelicInfo(relic)->Exp, exp);
    EXPECT_EQ(relics.GetDeck(3, 2), -1);
    relics.UpgradeRelic(relic, ingredients);  // they are gone
    EXPECT_EQ(relics.GetUserRelicInfo(relic)->Exp, exp);
  }
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 1);
  EXPECT_EQ(Manager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::RelicUpgrade), 4);

  // The next tier begins anew with what was gathered, and needs no more than the ingredients' own.
  const int weak = Add(Ring), fodder = Add(Ring, Tier::Normal, 2, 15);
  relics.EvolveRelic(weak, {fodder});
  relics.EvolveRelic(weak, {fodder});
  EXPECT_EQ(WriteText(*relics.GetUserRelicInfo(weak)),
            "{\"Key\":" + std::to_string(weak) + R"(,"RealID":2001,"Tier":1,"Lv":1,"Exp":15.0,"ID":2002001})");
  relics.EvolveRelic(relic, {});
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Lv, 2);
  const int hat = Add(Hat), spare = Add(Hat);
  relics.EvolveRelic(hat, {spare});  // has no higher tier
  EXPECT_TRUE(relics.GetUserRelicInfo(spare));
}

TEST_F(RelicTest, ComeAndGoByTableID) {
  relics.AddRelicCount(1002001, 3);
  relics.AddRelicCount(2002001, 1);
  relics.AddRelicCount(9999999, 1);
  ASSERT_EQ(relics.UserRelicInfoDictionary.size(), 4);
  EXPECT_EQ(relics.NewRelicList.size(), 4);
  relics.SwapDeck(1, 1, relics.NewRelicList[0]);
  relics.AddStageClearRelicInfo();
  EXPECT_EQ(relics.StageClearRelicList.size(), 5);
  EXPECT_EQ(relics.StageClearRelicList[0].id, 1002001);
  EXPECT_EQ(relics.StageClearRelicList[4].id, -1);
  relics.RemoveRelicCount(1002001, 0);
  EXPECT_EQ(Wall(), 7);
  relics.RemoveRelicCount(1002001, 2);
  EXPECT_EQ(Wall(), 0);
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 2);
  EXPECT_EQ(relics.NewRelicList.size(), 2);
}

TEST_F(RelicTest, TakeUpOldSaves) {
  game.Stop();
  Game::Plant("UserRelicData", R"({
    "RelicLevelDictionary": {"7": {"Value": 2}, "8": {"Value": 1}, "9": {"Value": 3}},
    "RelicCountDictionary": {"7": {"Value": 2}, "8": {"Value": 2}, "9": {"Value": 1}}})");
  Start();
  std::vector<std::string> found;
  for (const auto& [key, relic] : relics.UserRelicInfoDictionary)
    found.push_back(fmt::format("{} {} {}", relic.ID(), relic.Lv, relic.Exp));
  EXPECT_THAT(found, ElementsAre("2002001 2 50", "2002001 2 50", "2002001 2 50", "1002002 1 0", "1002002 1 0"));
  EXPECT_EQ(relics.GetDeck(5, 5), -1);
}
