/*
 * Checks the bonuses of equipped relics, upgrades, evolutions, adding and removing, and the
 * conversion of old saves. The fixture fills a small relic table and starts a game. The tests then
 * change the player's relics through `relics` and read the outcome there or from RelicManager.
 * RelicUpgradeSelection and RelicEvolution hold a choice that isn't applied yet, so their
 * predicted result is compared with the relic after the choice is carried out. The expected
 * numbers follow from the fixture's table.
 */
#include "tables/relic.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/rules/relic_upgrade.h"
#include "tables/character.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Manager = UserDataManager;
using enum UpgradeAbilityType;

namespace {
// RealIDs, which all tiers of a relic share. The ID of a table row adds 1000000 for Normal,
// 2000000 for Rare and 3000000 for Epic, so the Rare ring is 2002001.
constexpr int Ring = 2001, Hat = 2002;

// The ring has rows for three tiers but the hat only for Normal, so the hat can't evolve. A
// default bonus grows with the relic's level, while the bonus under Ability stays fixed.
class RelicTest : public testing::Test {
 protected:
  RelicTest() {
    game.FillTable<Table_Relic>(R"({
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
    game.world->Root().Add<RelicManager>().Load();
  }
  // Returns the key of the new relic. It takes the last key of the dictionary, so it relies on new
  // relics being appended at the end.
  int Add(int realID, Tier tier = Tier::Normal, int lv = 1, float exp = 0) {
    relics.AddNewRelic(realID, tier, false, lv, exp);
    return relics.UserRelicInfoDictionary.Keys().back();
  }
  static float GetWallBonus() { return RelicManager::GetRelicAbility(IG_Wall_HP); }

  GameFixture game;
  UserRelicData& relics = Manager::UserRelicData;
};
}  // namespace

TEST_F(RelicTest, BonusesOfEquippedRelicsAreAddedUp) {
  std::vector<float> sums;
  // The listener gets the sum after each deck change, even if it is the same as before. Adding
  // relics sends nothing: the first expected value is the 7 of the first SwapDeck.
  Subscription subscription =
      RelicManager::OnRefreshRelicAbility(IG_Wall_HP).Listen([&](float sum) { sums.push_back(sum); });
  const int normal = Add(Ring, Tier::Normal, 5), epic = Add(Ring, Tier::Epic, 3), hat = Add(Hat, Tier::Normal, 9);
  relics.SwapDeck(1, 1, normal);
  // Level 5 times the DefaultRate of 2 gives 10, for both elements of the row. Without an element,
  // such a bonus counts as 0.
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Fire"), 10);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Water"), 10);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg), 0);
  EXPECT_EQ(GetWallBonus(), 7);

  // Each tier up to the relic's own adds its bonus. A bonus for an element also applies to the second element.
  relics.SwapDeck(1, 2, epic);
  // The Epic ring is at level 3 and its own row has a DefaultRate of 5, which adds 15. From the
  // rows of its lower tiers, only the Ability is added.
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_Dmg, "Fire"), 10 + 15);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_AS, "Fire"), 4);
  EXPECT_EQ(RelicManager::GetRelicAbility(IG_Type_AS, "Water"), 4);
  EXPECT_EQ(GetWallBonus(), 14);
  const auto skills = RelicManager::GetRelicAbility(CharacterType::Knight);
  ASSERT_EQ(skills.size(), 1);
  EXPECT_EQ(skills[0].Value01, 2);
  EXPECT_EQ(skills[0].Value02, 20);
  EXPECT_THAT(RelicManager::GetRelicAbility(CharacterType::Chef), IsEmpty());

  // A relic in a locked slot has no effect.
  relics.SwapDeck(1, 3, hat);
  EXPECT_EQ(GetWallBonus(), 14);
  EXPECT_FALSE(relics.IsEquip(hat));
  relics.SwapDeck(1, 1, hat);  // swaps the slots of the two relics
  EXPECT_EQ(relics.GetDeck(1, 3), normal);
  // The hat at level 9 adds 9 to the 7 of the Epic ring. The Normal ring has moved to the locked
  // slot and no longer counts.
  EXPECT_EQ(GetWallBonus(), 16);

  Manager::UserHeroData.SetCurrenctDeckNo(2);
  EXPECT_EQ(GetWallBonus(), 0);
  EXPECT_THAT(sums, ElementsAre(7, 14, 14, 16, 0));
}

TEST_F(RelicTest, UpgradesUseUpTheirIngredients) {
  const int relic = Add(Ring);
  const auto getLevelAndExp = [&] {
    return fmt::format("{} {}", relics.GetUserRelicInfo(relic)->Lv, relics.GetUserRelicInfo(relic)->Exp);
  };
  // Ingredients give their own experience and that of the first level of their tier. They are removed from all decks.
  for (const auto& [ingredients, result] :
       {std::pair(std::vector{Add(Hat), Add(Hat)}, "2 20"), {{Add(Ring, Tier::Rare, 1, 5)}, "3 75"}}) {
    // Each new hat gives 0 + 10, so two give 20, which is past the 10 of level 1 but not the 30 of
    // level 2. The Rare ring then gives 5 + 50. The sum of 75 is past all rows, so the relic stays
    // at level 3, the highest one, and keeps the surplus experience.
    relics.SwapDeck(3, 2, ingredients[0]);
    EXPECT_TRUE(relics.UpgradeRelic(relic, ingredients));
    EXPECT_EQ(getLevelAndExp(), result);
    EXPECT_EQ(relics.GetDeck(3, 2), -1);
    EXPECT_FALSE(relics.UpgradeRelic(relic, ingredients));  // the ingredients don't exist any more
    EXPECT_EQ(getLevelAndExp(), result);
  }
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 1);
  // Counts the relics used up, 2 + 1, and not the two successful calls.
  EXPECT_EQ(Manager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::RelicUpgrade), 3);

  // No relic is used up without effect, twice, or while the team needs it.
  const int spare = Add(Hat), newRelic = Add(Hat), equipped = Add(Hat);
  relics.SwapDeck(1, 1, equipped);
  EXPECT_FALSE(relics.UpgradeRelic(relic, {spare}));  // already has the highest level
  // In turn: no ingredient, the relic itself, one relic twice, an equipped one, a mix, and a key
  // that doesn't exist. One bad key rejects the whole list, so `spare` is still there at the end.
  for (const std::vector<int>& unusableKeys :
       {std::vector<int>{}, {newRelic}, {spare, spare}, {equipped}, {spare, equipped}, {12345}})
    EXPECT_FALSE(relics.UpgradeRelic(newRelic, unusableKeys));
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 4);
}

TEST_F(RelicTest, OnlyUsableRelicsCanBeSelected) {
  const int relic = Add(Ring, Tier::Normal, 1, 4), rare = Add(Ring, Tier::Rare), epic = Add(Ring, Tier::Epic),
            equipped = Add(Hat), hat = Add(Hat), small = Add(Hat), last = Add(Hat, Tier::Normal, 1, 9);
  relics.SwapDeck(1, 2, equipped);
  relics.SwapDeck(1, 3, small);  // this slot is locked
  RelicUpgradeSelection selection(relic);
  // Left out are the relic itself, the Epic ring because of its tier, and the equipped hat.
  // `small` is offered although it is in a deck, because a relic in a locked slot doesn't count as
  // equipped.
  EXPECT_THAT(selection.GetSelectableRelicKeys(), ElementsAre(rare, hat, small, last));
  selection.SelectUpgradeItem(epic);  // its tier is disabled at first
  selection.SelectUpgradeItem(equipped);
  EXPECT_FALSE(selection.CanUpgrade());
  selection.SelectUpgradeItem(hat);
  EXPECT_EQ(selection.GetResult().Lv, 2);
  selection.SelectUpgradeItem(hat);
  EXPECT_EQ(selection.GetResult().Lv, 1);

  selection.SelectUntilMaxLevel();  // the first relic is enough for the highest level
  EXPECT_TRUE(selection.IsSelectItem(rare));
  // At the highest level, no further relic can be added: the Rare ring alone brings 4 + 50, past
  // the 30 of level 2.
  selection.SelectUpgradeItem(hat);
  EXPECT_FALSE(selection.IsSelectItem(hat));
  selection.ToggleTier(Tier::Rare);
  EXPECT_FALSE(selection.CanUpgrade());
  EXPECT_THAT(selection.GetSelectableRelicKeys(), ElementsAre(hat, small, last));
  selection.SelectUntilMaxLevel();
  // The three hats raise the experience from 4 to 14, 24 and 43, so the last one is needed to pass
  // 30.
  EXPECT_TRUE(selection.IsSelectItem(last));
  relics.RemoveRelicCount(1002002, 1);  // removes the equipped relic, which the player got first
  relics.SwapDeck(1, 1, hat);
  selection.DeselectUnusableRelics();
  const UserRelicInfo next = selection.GetResult();
  EXPECT_EQ(next.Exp, 4 + 10 + 10 + 9);
  EXPECT_TRUE(selection.UpgradeRelic());
  EXPECT_EQ(ToJson(*relics.GetUserRelicInfo(relic)), ToJson(next));
  EXPECT_FALSE(selection.CanUpgrade());
  EXPECT_THAT(relics.UserRelicInfoDictionary.Keys(), ElementsAre(relic, rare, epic, hat));
}

// A newer build of the game has added the relic, and the player may continue with that build later.
TEST_F(RelicTest, RelicsOfNewerBuildsAreKept) {
  const int relic = Add(Ring), unknown = Add(9999, Tier::Normal, 7, 55);
  relics.SwapDeck(1, 1, unknown);
  // No table row describes this relic, so a caller gets nothing, but its entry stays in the
  // dictionary.
  EXPECT_FALSE(relics.GetUserRelicInfo(unknown));
  relics.SwapDeck(1, 1, relic);
  RelicUpgradeSelection selection(relic);
  selection.SelectUntilMaxLevel();
  EXPECT_FALSE(selection.CanUpgrade());
  EXPECT_FALSE(relics.UpgradeRelic(relic, {unknown}));
  EXPECT_FALSE(relics.UpgradeRelic(unknown, {relic}));
  relics.RemoveRelicCount(1002001, 1);
  EXPECT_THAT(relics.UserRelicInfoDictionary.Keys(), ElementsAre(unknown));
}

TEST_F(RelicTest, HundredsOfRelicsCanBeUsedAtOnce) {
  game.FillTable<Table_Relic>(
      R"({"RelicUpgrade": [{"Tier": "Epic", "Lv": 1, "Exp": 10}, {"Tier": "Epic", "Lv": 2, "Exp": 9000}]})");
  const int relic = Add(Ring, Tier::Epic);
  for (int i = 1; i < 500; ++i) Add(Hat);
  RelicUpgradeSelection selection(relic);
  selection.SelectUntilMaxLevel();
  EXPECT_TRUE(selection.UpgradeRelic());
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 1);
}

TEST_F(RelicTest, EvolutionsNeedTwoEqualRelics) {
  const int relic = Add(Ring, Tier::Normal, 3, 35), first = Add(Ring, Tier::Normal, 2, 15), second = Add(Ring),
            third = Add(Ring), hat = Add(Hat), rare = Add(Ring, Tier::Rare);
  for (const std::vector<int>& unusableKeys :
       {std::vector<int>{}, {first}, {first, first}, {first, hat}, {first, relic}, {rare}, {first, second, third}})
    EXPECT_FALSE(relics.EvolveRelic(relic, unusableKeys));
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 6);

  relics.SwapDeck(1, 1, second);
  // The experience is 35 + 15 + 0. Unlike in upgrades, the ingredients don't add that of their
  // first level. In the Rare rows, 50 ends level 1, so the relic goes from level 3 to level 2.
  EXPECT_TRUE(relics.EvolveRelic(relic, {first, second}));  // equipped relics can be used, too
  EXPECT_EQ(relics.GetDeck(1, 1), -1);
  // The relic gets a new level from the experience of all three.
  EXPECT_EQ(ToJson(*relics.GetUserRelicInfo(relic)),
            fmt::format(R"({{"Key":{},"RealID":2001,"Tier":1,"Lv":2,"Exp":50.0,"ID":2002001}})", relic));
  EXPECT_FALSE(relics.EvolveRelic(hat, {Add(Hat), Add(Hat)}));  // there is no higher tier
}

TEST_F(RelicTest, LowerRelicsFillASlotTogether) {
  game.FillTable<Table_Relic>(R"({"RelicInfo": [{"ID": 1002001, "RealID": 2001}, {"ID": 2002001, "RealID": 2001},
                                           {"ID": 3002001, "RealID": 2001}, {"ID": 4002001, "RealID": 2001}]})");
  using enum Tier;
  const int relic = Add(Ring, Epic, 1, 7), epic = Add(Ring, Epic, 1, 1);
  // Each of these relics has 1 experience, so a sum of experience also tells how many were merged.
  const auto add = [&](int count, Tier tier) {
    std::vector<int> keys;
    while (count-- > 0) keys.push_back(Add(Ring, tier, 1, 1));
    return keys;
  };
  const std::vector<int> rares = add(3, Rare), normals = add(9, Normal);
  RelicEvolution evolution(relic);
  EXPECT_EQ(evolution.GetSelectableRelicKeys()[0], epic);
  EXPECT_EQ(evolution.GetSelectableRelicKeys()[1], rares[0]);

  // Two rare and three normal relics are worth one epic relic. The third rare relic replaces the normal ones.
  evolution.SelectEvolveItem(epic);
  // Counted in Normal relics, a slot needs 9: the two Rare ones are worth 3 each, and three Normal
  // ones make up the rest.
  for (const int key : {rares[0], rares[1], normals[0], normals[1], normals[2]}) evolution.SelectEvolveItem(key);
  EXPECT_TRUE(evolution.GetEnableEvolve());
  evolution.SelectEvolveItem(rares[2]);
  EXPECT_TRUE(evolution.GetEnableEvolve());
  EXPECT_FALSE(evolution.IsSelectItem(normals[0]));
  evolution.SelectEvolveItem(normals[0]);
  EXPECT_FALSE(evolution.IsSelectItem(normals[0]));
  EXPECT_EQ(evolution.GetMergedRelicInSlot(0)->Key, epic);
  EXPECT_TRUE(evolution.HasSeveralRelicsInSlot(1));

  evolution.SelectEvolveItem(epic);  // the remaining relics move to the first slot
  EXPECT_TRUE(evolution.HasSeveralRelicsInSlot(0));
  EXPECT_FALSE(evolution.GetMergedRelicInSlot(1));
  EXPECT_FALSE(evolution.IsDim(Epic));
  evolution.ClearSlot(0);
  for (const int key : normals) evolution.SelectEvolveItem(key);
  EXPECT_FALSE(evolution.GetEnableEvolve());
  EXPECT_TRUE(evolution.Evolve().empty());
  evolution.SelectEvolveItem(epic);
  EXPECT_TRUE(evolution.IsDim(Normal));

  const UserRelicInfo next = evolution.GetResult();
  const std::vector<UserRelicInfo> mergedRelics = evolution.Evolve();
  ASSERT_EQ(mergedRelics.size(), 3);
  // The list starts with the relic itself, followed by the slots in order. The nine Normal relics
  // were merged into one Epic relic with 9 experience.
  EXPECT_EQ(fmt::format("{} {} {}", mergedRelics[0].Exp, mergedRelics[1].Exp, mergedRelics[2].Exp), "7 9 1");
  EXPECT_EQ(mergedRelics[1].ID(), 3002001);
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Exp, 7 + 9 + 1);
  EXPECT_EQ(ToJson(*relics.GetUserRelicInfo(relic)), ToJson(next));
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 4);
  // Counts five merges: three of normal relics, one of rare relics, and one of the three epic relics.
  EXPECT_EQ(Manager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::RelicUpgrade), 5);
  EXPECT_TRUE(evolution.Evolve().empty());  // a legendary relic has no higher tier
}

TEST_F(RelicTest, RelicsAreAddedAndRemovedByTableID) {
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
  EXPECT_EQ(GetWallBonus(), 7);
  // The equipped relic is among the two removed ones, so the bonus ends. Their keys also leave
  // NewRelicList.
  relics.RemoveRelicCount(1002001, 2);
  EXPECT_EQ(GetWallBonus(), 0);
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 2);
  EXPECT_EQ(relics.NewRelicList.size(), 2);
}

TEST_F(RelicTest, OldSavesAreConverted) {
  game.Stop();
  // The old format has a level and a count for each ID, and RelicConvert names the relic that
  // replaces it. ID 7 at level 2 with a count of 2 becomes three Rare rings, and ID 8 at level 1
  // with the same count becomes two hats. ID 9 has no row and is dropped.
  GameFixture::WriteSavedPart("UserRelicData", R"({
    "RelicLevelDictionary": {"7": {"Value": 2}, "8": {"Value": 1}, "9": {"Value": 3}},
    "RelicCountDictionary": {"7": {"Value": 2}, "8": {"Value": 2}, "9": {"Value": 1}}})");
  Start();
  std::vector<std::string> found;
  for (const auto& [key, relic] : relics.UserRelicInfoDictionary)
    found.push_back(fmt::format("{} {} {}", relic.ID(), relic.Lv, relic.Exp));
  // The rings get the 50 experience at which level 2 begins for Rare relics, so that level and
  // experience agree.
  EXPECT_THAT(found, ElementsAre("2002001 2 50", "2002001 2 50", "2002001 2 50", "1002002 1 0", "1002002 1 0"));
  EXPECT_EQ(relics.GetDeck(5, 5), -1);
}
