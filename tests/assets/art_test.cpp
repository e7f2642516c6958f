// Whatever has an id can be seen moving, and heroes strike as often as they should.
#include "engine/draw/art.h"

#include <gmock/gmock.h>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/world.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/monster_type.h"
#include "tools/check/check.h"

using testing::IsEmpty;

// Nothing spreads currency or lets items fly: these two types have no look.
TEST(Effects, NoTypeLacksATemplate) {
  std::vector<std::string> wanted = Ids<EffectType>("");
  std::erase_if(wanted, [](auto& name) { return name == "Resource_Spread" || name == "Resource_ItemFly"; });
  EXPECT_THAT(AssetNames("templates/effects"), testing::IsSupersetOf(wanted));
}

// A figure that plays a map of clips, and counts its hits.
struct Actor {
  World world;
  Animator* animator;
  int hits = 0;
  Subscription heard;
  Actor(const std::string& figure, const std::string& map) {
    world.Root().Add<Figure>([&](Figure& f) { f.figure = figure; });
    animator = &world.Root().Add<Animator>([&](Animator& a) { a.map = map; });
    heard = animator->event.Listen([this](const ClipEvent& event) { hits += event.name == "Hit"; });
  }
};

// The clips that a hero's template names.
std::string GestureOf(const std::string& hero) {
  const auto file = DataFile::Load(AssetPath("templates/heroes/" + hero + ".json"));
  const DataNode* animator = file && file->Root() ? file->Root()->Find("Animator") : nullptr;
  const DataNode* map = animator ? animator->Find("map") : nullptr;
  return map ? std::string(map->text) : "";
}

// A hero of step 3 strikes every 0.2 seconds. A strike that is cut short before its hit would do no damage.
TEST(FigureClips, EachStrikeOfAHeroHits) {
  std::vector<std::string> reports;
  LogListener listener([&](LogLevel, std::string_view text) { return reports.emplace_back(text), true; });
  for (const std::string& hero : Ids<CharacterType>(""))
    for (const std::string& map : {GestureOf(hero), std::string("figure/hero-swing")}) {
      SCOPED_TRACE(hero + " " + map);
      Actor actor("figure/" + hero, map);
      for (int strikes = 1; strikes <= 4; ++strikes) {
        actor.animator->SetTrigger("Attack");
        actor.world.Step(0.1);
        EXPECT_EQ(actor.hits, strikes);
        if (strikes % 2) actor.animator->SetTrigger("Hit");
        actor.world.Step(0.1);
      }
      actor.world.Step(1);
      EXPECT_EQ(actor.animator->State(), "Idle");
    }
  EXPECT_THAT(reports, IsEmpty());
}

// A battle takes a monster back when its death has been played to the end.
TEST(FigureClips, MonstersStrikeAndDie) {
  std::vector<std::string> reports;
  LogListener listener([&](LogLevel, std::string_view text) { return reports.emplace_back(text), true; });
  for (const std::string& monster : Ids<MonsterType>("figure/")) {
    const bool isMiner = monster.find("MineWorker") != std::string::npos;
    SCOPED_TRACE(monster);
    Actor actor(monster, isMiner ? "figure/miner" : FindFigureClips(monster));
    actor.animator->SetTrigger("Attack");
    actor.world.Step(0.6);
    EXPECT_EQ(actor.hits, 1);
    EXPECT_EQ(actor.animator->State(), "Idle");
    actor.animator->PlayState("Dead");
    actor.world.Step(1);
    EXPECT_EQ(actor.animator->State(), "Dead");
    EXPECT_GE(actor.animator->StateProgress(), 1);
  }
  EXPECT_THAT(reports, IsEmpty());
}
