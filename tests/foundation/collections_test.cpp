// Tests of object pools, DelegateSet, OrderedMap, and the stored form of records.
#include <gmock/gmock.h>

#include "engine/base/data.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/delegate_set.h"
#include "foundation/runtime/pool.h"
#include "foundation/values/mail_records.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "logged_errors.h"

class Plate : public PoolItem {
 public:
  void Initialize() override { log += 'I'; }
  void Generate(int dish) { log += std::to_string(dish); }
  void Clear() override {
    log += Owner().IsActive() ? '?' : 'C';
    if (onCleared) onCleared();
  }
  std::function<void()> onCleared;
  std::string log, material;
  FIELDS(material)
};
COMPONENT(Plate)

// A key whose values all have the same hash.
struct SameHashKey {
  int number;
  bool operator==(const SameHashKey&) const = default;
};
template <>
struct std::hash<SameHashKey> {
  size_t operator()(SameHashKey) const { return 1; }
};

namespace {

class PoolTest : public testing::Test {
 protected:
  PoolTest() {
    plates.SetParent(poolParent);
    plates.Add(Tier::Normal, Template::Parse(R"({"Plate": {"material": "tin"}})", "tin"));
    plates.Add(Tier::Epic, Template::Parse(R"({"Plate": {"material": "gold"}})", "gold"));
    plates.Add(Tier::Epic, Template::Parse(R"({"Plate": {"material": "silver"}})", "silver"));
  }
  World world;
  Object& poolParent = world.Root().AddChild("PoolParent");
  PoolDictionary<Tier, Plate> plates;
};

TEST_F(PoolTest, ReusesTheObjectThatWasReturnedLast) {
  Plate* a = plates.Generate(Tier::Normal, 1);
  Plate* b = plates.Generate(Tier::Normal, 2);
  ASSERT_NE(a, b);
  Object& table = world.Root().AddChild("Table");
  table.SetPosition({3, 4});
  b->Owner().SetParent(table);
  plates.Return(*a);
  plates.Return(*b);
  plates.Return(*b);  // was already returned
  EXPECT_EQ(b->Owner().Parent(), &poolParent);
  EXPECT_EQ(b->Owner().WorldPosition(), Vec2(3, 4));
  EXPECT_EQ(plates.Generate(Tier::Normal, 3), b);
  EXPECT_EQ(plates.Generate(Tier::Normal, 4), a);
  EXPECT_NE(plates.Generate(Tier::Normal, 5), b);
  EXPECT_EQ(b->log, "I2C3");
  EXPECT_TRUE(b->Owner().IsShown());
}

TEST_F(PoolTest, ClearReturnsAllUsedObjects) {
  std::vector<Plate*> normal;
  for (int i = 0; i < 4; ++i) normal.push_back(plates.Generate(Tier::Normal, i));
  Plate* epic = plates.Generate(Tier::Epic, 9);
  plates.Return(*normal[1]);
  EXPECT_EQ(plates.GetUseObjects(Tier::Normal).size(), 3u);
  EXPECT_EQ(plates.GetUseObjects(Tier::Epic), std::vector{epic});
  normal[2]->Owner().Destroy();  // destroyed by other code
  plates.Clear();
  EXPECT_TRUE(plates.GetUseObjects(Tier::Normal).empty());
  world.PlayFor(0.1);
  std::set<Plate*> reused;
  for (int i = 0; i < 3; ++i) reused.insert(plates.Generate(Tier::Normal, i));
  EXPECT_EQ(reused, (std::set{normal[0], normal[1], normal[3]}));
}

TEST_F(PoolTest, ItemsCanReturnEachOtherWhileBeingCleared) {
  std::vector<Plate*> usedPlates;
  for (int i = 0; i < 5; ++i) usedPlates.push_back(plates.Generate(Tier::Normal, i));
  for (int i = 0; i < 5; ++i) usedPlates[i]->onCleared = [&, i] { plates.Return(*usedPlates[(i + 2) % 5]); };
  plates.Clear();
  EXPECT_TRUE(plates.GetUseObjects(Tier::Normal).empty());
  for (int i = 0; i < 5; ++i) EXPECT_EQ(usedPlates[i]->log, "I" + std::to_string(i) + "C");
}

TEST_F(PoolTest, ChoosesARandomTemplate) {
  std::set<std::string> materials;
  for (int i = 0; i < 30; ++i) materials.insert(plates.Generate(Tier::Epic, i)->material);
  EXPECT_EQ(materials, (std::set<std::string>{"gold", "silver"}));
}

TEST_F(PoolTest, ReportsAMissingTemplate) {
  LoggedErrors reports;
  EXPECT_EQ(plates.Generate(Tier::Legend, 1), nullptr);
  EXPECT_THAT(reports, testing::ElementsAre("the pool of Plate has no template for Legend"));
}

TEST(DelegateSet, SendsTheCurrentValues) {
  std::string log;
  int gold = 5;
  const auto sendGold = [&](auto& signal) { signal.Emit(gold); };
  const auto listener = [&](char name) { return [&log, name](int value) { log += name + std::to_string(value); }; };
  DelegateSet<int> set;
  Subscription a, b;
  set.Execute();
  set.AddDelegate(a, listener('a'), true);
  EXPECT_EQ(log, "");
  set.Initialize(sendGold);
  set.AddDelegate(b, listener('b'), true);
  set.AddDelegate(a, listener('a'), false);  // replaces the first subscription, and is called last
  gold = 6;
  set.Execute();
  EXPECT_EQ(log, "a5a5b5b6a6");
  log.clear();
  b.End();
  set.Execute();
  set.ResetDelegate();
  set.Execute();
  set.Initialize(sendGold);
  EXPECT_EQ(log, "a6");
}

TEST(DelegateSet, CanBeResetByAListener) {
  DelegateSet<int> set;
  Subscription a, b;
  int callCount = 0;
  set.AddDelegate(
      a, [&](int) { set.ResetDelegate(), ++callCount; }, false);
  set.AddDelegate(
      b, [&](int) { ++callCount; }, false);
  set.Initialize([](auto& signal) { signal.Emit(1); });
  set.Execute();
  EXPECT_EQ(callCount, 2);
}

TEST(OrderedMap, KeepsTheOrderOfAdding) {
  OrderedMap<StageType, int> levels{{StageType::Dungeon_Rift, 3}, {StageType::Normal, 1}};
  int& rift = levels[StageType::Dungeon_Rift];
  for (int i = 1; i < 100; ++i) levels[StageType(i)] = i;
  rift = 7;
  for (int i = 1; i < 100; ++i) EXPECT_TRUE(levels.erase(StageType(i)));
  EXPECT_FALSE(levels.TryAdd(StageType::Normal, 9));
  EXPECT_TRUE(levels.TryAdd(StageType::Dungeon_Gold, 2));

  OrderedMap<StageType, int> copy = levels;
  levels.clear();
  EXPECT_EQ(*copy.Find(StageType::Normal), 1);
  const std::string text = ToJson(copy);
  EXPECT_EQ(text, R"({"Dungeon_Rift":7,"Normal":1,"Dungeon_Gold":2})");
  const auto file = DataFile::Parse(text, "test", DataSource::Save);
  ASSERT_TRUE(Read(levels, *file->Root(), DataSource::Save));
  EXPECT_EQ(levels, copy);
}

TEST(OrderedMap, SupportsKeysWithTheSameHash) {
  OrderedMap<SameHashKey, std::string> map;
  for (int i = 0; i < 30; ++i) map[{i}] = std::to_string(i);
  OrderedMap<SameHashKey, std::string> moved = std::move(map);
  EXPECT_TRUE(map.empty());
  for (auto entry = moved.begin(); entry != moved.end();)
    entry = entry->first.number % 7 ? moved.erase(entry) : ++entry;
  map[{7}] = "later";
  map.swap(moved);
  EXPECT_EQ(map.Keys(), (std::vector<SameHashKey>{{0}, {7}, {14}, {21}, {28}}));
  for (const SameHashKey& key : map.Keys()) EXPECT_EQ(*map.Find(key), std::to_string(key.number));
  EXPECT_EQ(map.Find({8}), nullptr);
  EXPECT_EQ(*moved.Find({7}), "later");
}

TEST(Records, HaveTheFormOfExistingSaves) {
  MailRewardInfoData mail;
  mail.RewardList = {{MailItemType::Rift, 2, 3}};
  EXPECT_EQ(ToJson(mail), R"({"RewardType":0,"RewardIndex":0,"Title":"","Desc":"","EndTime":"0001-01-01T00:00:00",)"
                          R"("RewardList":[{"RewardType":5,"RewardNo":2,"RewardAmount":3}]})");
  EXPECT_EQ(ToJson(UserProfile()),
            R"({"name":"","picture":"","frame":"","nameEffect":"","level":1,"exp":0.0,"chapter":1,"stageNo":0,)"
            R"("partyScore":0.0,"supportScore":0.0,"characters":[],"relics":[],"riftLv":0,"riftLvMax":0,)"
            R"("riftScoreMax":0,"riftRankMax":0})");
}

}  // namespace
