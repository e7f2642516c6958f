// Whatever has an id can be seen, and heroes strike as often as they should.
#include "engine/draw/art.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/world.h"
#include "foundation/character_type.h"
#include "foundation/currency_type.h"
#include "foundation/effect_type.h"
#include "foundation/monster_type.h"
#include "foundation/types.h"

using testing::IsEmpty;

namespace {
template <class Enum>
std::vector<std::string> Ids(const std::string& prefix) {
  std::vector<std::string> ids;
  for (const EnumNames::Entry& entry : NamesOf(Enum{}).Entries())
    if (entry.name != "None" && !entry.name.ends_with("_Start") && !entry.name.ends_with("_End"))
      ids.push_back(prefix + std::string(entry.name));
  return ids;
}

// The texts that members of this name have anywhere in a table.
std::set<std::string> TextsOf(const std::string& table, std::string_view member) {
  std::set<std::string> texts;
  const auto file = DataFile::Load(AssetPath("tables/" + table + ".json"));
  const std::function<void(const DataNode&)> walk = [&](const DataNode& node) {
    if (node.key == member) texts.emplace(node.text);
    for (const DataNode& inner : node) walk(inner);
  };
  if (file && file->Root()) walk(*file->Root());
  return texts;
}

std::set<std::string> RewardBoxes() {
  std::set<std::string> boxes = TextsOf("Table_Achievement", "RewardImage");
  boxes.merge(TextsOf("Table_Dungeon", "RewardImage"));
  return boxes;
}

std::vector<std::string> WantedPictures() {
  std::vector<std::string> names;
  const auto add = [&](const std::vector<std::string>& more) { names.insert(names.end(), more.begin(), more.end()); };
  add(Ids<CurrencyType>("icon/"));
  add(Ids<AttributeType>("icon/Type_"));
  add(Ids<DebuffType>("icon/Debuff_"));
  add(Ids<PassiveSkillType>("icon/"));
  add(Ids<TalentUpgradeType>("icon/Talent_"));
  add(Ids<Tier>("icon/Tier_"));
  add(Ids<MonsterType>("figure/"));
  for (const std::string& hero : Ids<CharacterType>("figure/")) add({hero, hero + "_2", hero + "_3"});
  for (const CharacterType legend : {CharacterType::Yukionna, CharacterType::Hades, CharacterType::Rose})
    names.push_back(fmt::format("icon/{}_Active", int(legend)));
  for (int guest = 1; guest <= 20; ++guest) names.push_back(fmt::format("figure/Visitor_{}", guest));
  for (int rank = 1; rank <= 4; ++rank) names.push_back(fmt::format("icon/Trophy_{}", rank));

  for (const std::string& relic : TextsOf("Table_Relic", "RealID")) names.push_back("relic/Relic_" + relic);
  for (const std::string& id : TextsOf("Table_Profile", "ProfileID"))
    if (id.starts_with("Frame") || id.starts_with("Name")) names.push_back("icon/" + id);
  for (const std::string& box : RewardBoxes()) add({"icon/" + box, "icon/" + box + "_Open"});

  std::vector<std::string> grounds{"meadow", "cave", "desert", "lava", "snow"};
  for (const std::string& ground : grounds) {
    for (const char* part : {"wall", "floor", "entrance", "seat", "storage", "planter", "signboard", "rug", "lamp"})
      names.push_back(fmt::format("room/{}-{}", part, ground));
    for (const char* part : {"table", "pit"})
      for (const char* level : {"", "-2", "-3"}) names.push_back(fmt::format("room/{}-{}{}", part, ground, level));
    for (const char* part : {"gate", "mouth", "lamp", "stores"})
      names.push_back(fmt::format("battle/{}-{}", part, ground));
    for (int state : {2, 3}) names.push_back(fmt::format("battle/wall-{}-{}", ground, state));
  }
  for (const std::string& dungeon : Ids<StageType>("")) {
    if (!dungeon.starts_with("Dungeon_")) continue;
    names.push_back("icon/" + dungeon);
    grounds.push_back(dungeon);
  }
  for (const std::string& ground : grounds)
    for (const char* part : {"field", "wall", "board"}) names.push_back(fmt::format("battle/{}-{}", part, ground));
  return names;
}
}  // namespace

TEST(Pictures, NoIdLacksOne) {
  std::vector<std::string> reports, missing;
  LogListener listener([&](LogLevel, std::string_view text) { return reports.emplace_back(text), true; });
  for (const std::string& name : WantedPictures())
    if (!FindArt(name)) missing.push_back(name);
  for (const std::string& box : RewardBoxes())
    if (Clip::Load("ui/box#" + box).events.empty()) missing.push_back("the clip of " + box);
  EXPECT_THAT(missing, IsEmpty());
  EXPECT_THAT(reports, IsEmpty());
}

// Players know a thing by its icon, and layouts give all icons the same room.
TEST(Pictures, IconsDifferAndHaveOneSize) {
  std::map<std::string, std::string> known;
  std::vector<std::string> faults;
  for (const std::string& name : ArtNames()) {
    if (!name.starts_with("icon/") && !name.starts_with("relic/")) continue;
    const ArtSource art = *FindArt(name);
    const bool isFrame = name.starts_with("icon/frame") || name.starts_with("icon/Frame");
    const Vec2 size = isFrame ? Vec2{168, 168} : Vec2{120, 120};
    if (art.size != size) faults.push_back(fmt::format("{} is {} x {}", name, art.size.x, art.size.y));
    const auto [same, isNew] = known.emplace(art.svg, name);
    if (!isNew) faults.push_back(fmt::format("{} looks like {}", name, same->second));
  }
  EXPECT_THAT(faults, IsEmpty());
}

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
    for (const std::string& map : {GestureOf(hero), std::string("figure/hero-swing"), std::string("figure/hero-shot"),
                                   std::string("figure/hero-cast")}) {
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
