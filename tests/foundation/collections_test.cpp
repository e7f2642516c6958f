// Pools, event channels, maps in order.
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
#include "reports.h"

class Plate : public PoolItem {
 public:
  void Initialize() override { log += 'I'; }
  void Generate(int dish) { log += std::to_string(dish); }
  void Clear() override {
    log += Owner().IsActive() ? '?' : 'C';
    if (cleared) cleared();
  }
  std::function<void()> cleared;
  std::string log, look;
  FIELDS(look)
};
COMPONENT(Plate)

struct Twin {
  int number;
  bool operator==(const Twin&) const = default;
};
template <>
struct std::hash<Twin> {
  size_t operator()(Twin) const { return 1; }
};

namespace {

class Pools : public testing::Test {
 protected:
  Pools() {
    plates.SetParent(shelf);
    plates.Add(Tier::Normal, Template::Parse(R"({"Plate": {"look": "tin"}})", "tin"));
    plates.Add(Tier::Epic, Template::Parse(R"({"Plate": {"look": "gold"}})", "gold"));
    plates.Add(Tier::Epic, Template::Parse(R"({"Plate": {"look": "silver"}})", "silver"));
  }
  World world;
  Object& shelf = world.Root().AddChild("Shelf");
  PoolDictionary<Tier, Plate> plates;
};

TEST_F(Pools, HandOutWhatCameBackLast) {
  Plate* a = plates.Generate(Tier::Normal, 1);
  Plate* b = plates.Generate(Tier::Normal, 2);
  ASSERT_NE(a, b);
  Object& table = world.Root().AddChild("Table");
  table.SetPosition({3, 4});
  b->Owner().SetParent(table);
  plates.Return(*a);
  plates.Return(*b);
  plates.Return(*b);  // is idle already
  EXPECT_EQ(b->Owner().Parent(), &shelf);
  EXPECT_EQ(b->Owner().WorldPosition(), Vec2(3, 4));
  EXPECT_EQ(plates.Generate(Tier::Normal, 3), b);
  EXPECT_EQ(plates.Generate(Tier::Normal, 4), a);
  EXPECT_NE(plates.Generate(Tier::Normal, 5), b);
  EXPECT_EQ(b->log, "I2C3");
  EXPECT_TRUE(b->Owner().IsShown());
}

TEST_F(Pools, TakeEverythingBack) {
  std::vector<Plate*> normal;
  for (int i = 0; i < 4; ++i) normal.push_back(plates.Generate(Tier::Normal, i));
  Plate* epic = plates.Generate(Tier::Epic, 9);
  plates.Return(*normal[1]);
  EXPECT_EQ(plates.GetUseObjects(Tier::Normal).size(), 3u);
  EXPECT_EQ(plates.GetUseObjects(Tier::Epic), std::vector{epic});
  normal[2]->Owner().Destroy();  // with whatever it stood on
  plates.Clear();
  EXPECT_TRUE(plates.GetUseObjects(Tier::Normal).empty());
  world.Step(0.1);
  std::set<Plate*> again;
  for (int i = 0; i < 3; ++i) again.insert(plates.Generate(Tier::Normal, i));
  EXPECT_EQ(again, (std::set{normal[0], normal[1], normal[3]}));
}

TEST_F(Pools, LetItemsReturnEachOther) {
  std::vector<Plate*> pile;
  for (int i = 0; i < 5; ++i) pile.push_back(plates.Generate(Tier::Normal, i));
  for (int i = 0; i < 5; ++i) pile[i]->cleared = [&, i] { plates.Return(*pile[(i + 2) % 5]); };
  plates.Clear();
  EXPECT_TRUE(plates.GetUseObjects(Tier::Normal).empty());
  for (int i = 0; i < 5; ++i) EXPECT_EQ(pile[i]->log, "I" + std::to_string(i) + "C");
}

TEST_F(Pools, ChooseAmongTemplatesByChance) {
  std::set<std::string> looks;
  for (int i = 0; i < 30; ++i) looks.insert(plates.Generate(Tier::Epic, i)->look);
  EXPECT_EQ(looks, (std::set<std::string>{"gold", "silver"}));
}

TEST_F(Pools, ReportWhatTheyLack) {
  Reports reports;
  EXPECT_EQ(plates.Generate(Tier::Legend, 1), nullptr);
  EXPECT_THAT(reports, testing::ElementsAre("the pool of Plate has no template for Legend"));
}

TEST(DelegateSet, TellsTheCurrentValues) {
  std::string log;
  int gold = 5;
  const auto produce = [&](auto& tell) { tell.Emit(gold); };
  const auto listener = [&](char name) { return [&log, name](int value) { log += name + std::to_string(value); }; };
  DelegateSet<int> set;
  Subscription a, b;
  set.Execute();
  set.AddDelegate(a, listener('a'), true);
  EXPECT_EQ(log, "");
  set.Initialize(produce);
  set.AddDelegate(b, listener('b'), true);
  set.AddDelegate(a, listener('a'), false);  // again: once, at the end
  gold = 6;
  set.Execute();
  EXPECT_EQ(log, "a5a5b5b6a6");
  log.clear();
  b.End();
  set.Execute();
  set.ResetDelegate();
  set.Execute();
  set.Initialize(produce);
  EXPECT_EQ(log, "a6");
}

TEST(DelegateSet, MayBeResetByAListener) {
  DelegateSet<int> set;
  Subscription a, b;
  int heard = 0;
  set.AddDelegate(
      a, [&](int) { set.ResetDelegate(), ++heard; }, false);
  set.AddDelegate(
      b, [&](int) { ++heard; }, false);
  set.Initialize([](auto& tell) { tell.Emit(1); });
  set.Execute();
  EXPECT_EQ(heard, 2);
}

TEST(OrderedMap, KeepsTheOrderAndFindsQuickly) {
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
  const std::string text = WriteText(copy);
  EXPECT_EQ(text, R"({"Dungeon_Rift":7,"Normal":1,"Dungeon_Gold":2})");
  const auto file = DataFile::Parse(text, "test", DataStyle::Save);
  ASSERT_TRUE(Read(levels, *file->Root(), DataStyle::Save));
  EXPECT_EQ(levels, copy);
}

TEST(OrderedMap, TellsKeysApartThatHashAlike) {
  OrderedMap<Twin, std::string> twins;
  for (int i = 0; i < 30; ++i) twins[{i}] = std::to_string(i);
  OrderedMap<Twin, std::string> moved = std::move(twins);
  EXPECT_TRUE(twins.empty());
  for (auto entry = moved.begin(); entry != moved.end();)
    entry = entry->first.number % 7 ? moved.erase(entry) : ++entry;
  twins[{7}] = "later";
  twins.swap(moved);
  EXPECT_EQ(twins.Keys(), (std::vector<Twin>{{0}, {7}, {14}, {21}, {28}}));
  for (const Twin& twin : twins.Keys()) EXPECT_EQ(*twins.Find(twin), std::to_string(twin.number));
  EXPECT_EQ(twins.Find({8}), nullptr);
  EXPECT_EQ(*moved.Find({7}), "later");
}

TEST(Records, StoredForm) {
  MailRewardInfoData mail;
  mail.RewardList = {{MailItemType::Rift, 2, 3}};
  EXPECT_EQ(WriteText(mail), R"({"RewardType":0,"RewardIndex":0,"Title":"","Desc":"","EndTime":"0001-01-01T00:00:00",)"
                             R"("RewardList":[{"RewardType":5,"RewardNo":2,"RewardAmount":3}]})");
  EXPECT_EQ(WriteText(UserProfile()),
            R"({"name":"","picture":"","frame":"","nameEffect":"","level":1,"exp":0.0,"chapter":1,"stageNo":0,)"
            R"("partyScore":0.0,"supportScore":0.0,"characters":[],"relics":[],"riftLv":0,"riftLvMax":0,)"
            R"("riftScoreMax":0,"riftRankMax":0})");
}

}  // namespace
