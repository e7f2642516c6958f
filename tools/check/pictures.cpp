#include <fmt/format.h>

#include <functional>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/art.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/text_format.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
// The texts that members of this name have anywhere in a table.
std::set<std::string> TextsOf(const std::string& table, std::string_view member) {
  std::set<std::string> texts;
  EachNode("tables/" + table, [&](const DataNode& node) {
    if (node.key == member) texts.emplace(node.text);
  });
  return texts;
}

std::set<std::string> RewardBoxes() {
  std::set<std::string> boxes = TextsOf("Table_Achievement", "RewardImage");
  boxes.merge(TextsOf("Table_Dungeon", "RewardImage"));
  return boxes;
}

// The program makes these names out of ids.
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
  for (const auto& hero : NamesOf(CharacterType{}).Entries())
    if (Table_Skill::Instance()->GetFinisher(CharacterType(hero.value)))
      names.push_back(fmt::format("icon/{}_Active", hero.value));
  for (int guest = 1; guest <= 20; ++guest) names.push_back(fmt::format("figure/Visitor_{}", guest));
  for (int rank = 1; rank <= 4; ++rank) names.push_back(fmt::format("icon/Trophy_{}", rank));

  std::set<std::string> goals = TextsOf("Table_Achievement", "AchieveCategory");
  goals.merge(TextsOf("Table_Quest", "QuestType"));
  for (const std::string& goal : goals) names.push_back("goal/" + goal);
  for (const std::string& relic : TextsOf("Table_Relic", "RealID")) names.push_back("relic/Relic_" + relic);
  for (const std::string& picture : TextsOf("Table_Profile", "Value")) names.push_back("icon/" + picture);
  for (const std::string& id : TextsOf("Table_Profile", "ProfileID"))
    if (id.starts_with("Frame") || id.starts_with("Name")) names.push_back("icon/" + id);
  for (const std::string& box : RewardBoxes()) add({"icon/" + box, "icon/" + box + "_Open"});

  for (const std::string& layout : AssetNames("layouts"))
    EachNode("layouts/" + layout, [&](const DataNode& node) {
      const DataNode* family = node.key == "ChapterSkin" ? node.Find("family") : nullptr;
      for (int chapter = 1; family && chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
        names.push_back(FormatText(family->text, chapter));
    });

  std::vector<std::string> grounds{"meadow", "cave", "desert", "lava", "snow"};
  for (const std::string& ground : grounds) {
    for (const char* part : {"gate", "mouth", "lamp", "stores"})
      names.push_back(fmt::format("battle/{}-{}", part, ground));
    for (int state : {2, 3}) names.push_back(fmt::format("battle/wall-{}-{}", ground, state));
  }
  add(DungeonIds("icon/"));
  add(DungeonIds("battle/laughs-", true));
  for (const std::string& dungeon : DungeonIds("")) grounds.push_back(dungeon);
  for (const std::string& ground : grounds)
    for (const char* part : {"field", "wall", "board"}) names.push_back(fmt::format("battle/{}-{}", part, ground));
  return names;
}

Entries Recipes() {
  Entries recipes;
  for (const std::string& name : AssetNames("art")) {
    const std::string path = PathOf("art/" + name);
    if (const auto file = DataFile::Load(path); file && file->Root())
      for (const DataNode& recipe : *file->Root())
        recipes.Add(name.substr(0, name.find('/') + 1) + std::string(recipe.key), path, recipe.line);
  }
  return recipes;
}

// Players know a thing by its icon, and layouts give all icons the same room.
void CheckIcon(const std::string& name, const Entries& recipes, std::map<std::string, std::string>& known) {
  if (!name.starts_with("icon/") && !name.starts_with("relic/")) return;
  const ArtSource art = *FindArt(name);
  const bool isFrame = name.starts_with("icon/frame") || name.starts_with("icon/Frame");
  const Vec2 size = isFrame ? Vec2{168, 168} : Vec2{120, 120};
  if (art.size != size)
    recipes.Miss(name, fmt::format("{} is {} x {}, not {} x {}", name, art.size.x, art.size.y, size.x, size.y));
  const auto [same, isNew] = known.emplace(art.svg, name);
  if (!isNew) recipes.Miss(name, fmt::format("{} looks like {}", name, same->second));
}
}  // namespace

std::set<std::string> PictureNames() {
  std::set<std::string> names;
  for (const std::string& name : ArtNames()) names.insert(Lower(name));
  return names;
}

void CheckPicturesOf(const std::set<std::string>& game) {
  const Entries recipes = Recipes();
  const Tables tables = ReadTables();
  for (const auto& table : tables) table->Initialize();
  for (const std::string& name : WantedPictures())
    if (!game.contains(Lower(name)))
      recipes.Miss(name,
                   fmt::format("games that are out there have no picture \"{}\", and would show a \"?\": what needs it "
                               "has to wait for the next version of the game",
                               name));
}

void CheckPictures() {
  const Entries recipes = Recipes();
  std::map<std::string, std::string> icons;
  for (const std::string& name : ArtNames())
    FindArt(name) ? CheckIcon(name, recipes, icons) : recipes.Miss(name, name + " can't be drawn");
  for (const std::string& name : WantedPictures())
    if (!FindArt(name)) recipes.Miss(name, fmt::format("there is no picture \"{}\"", name));
  const Place boxes(PathOf("clips/ui/box"), 1);
  for (const std::string& box : RewardBoxes())
    if (Clip::Load("ui/box#" + box).events.empty()) LogError("the clip of {} has no events", box);
}
