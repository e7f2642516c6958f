/*
 * Works out which pictures the game asks for by names built from ids, tables and layouts, and
 * reports those that can't be found. CheckPictures compares this list with the art at hand, and
 * also checks the icons themselves and the clips of the reward boxes. CheckPicturesOfReleasedGame
 * compares the same list with a set of names that its caller passes in. Both index the recipes
 * first, so that a report about a picture can point to a place in the art files. The list needs
 * initialized tables, which only CheckPicturesOfReleasedGame prepares for itself.
 */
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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

namespace {
// Returns the values of all members with this name, anywhere in a table.
std::set<std::string> CollectValues(const std::string& table, std::string_view member) {
  // A set, because many rows can have the same value and one report for it is enough.
  std::set<std::string> texts;
  ForEachNode("tables/" + table, [&](const DataNode& node) {
    if (node.key == member) texts.emplace(node.text);
  });
  return texts;
}

std::set<std::string> CollectRewardBoxes() {
  std::set<std::string> boxes = CollectValues("Table_Achievement", "RewardImage");
  boxes.merge(CollectValues("Table_Dungeon", "RewardImage"));
  return boxes;
}

// Returns the pictures whose names the game builds from ids.
std::vector<std::string> GetRequiredPictures() {
  std::vector<std::string> names;
  const auto add = [&](const std::vector<std::string>& newNames) {
    names.insert(names.end(), newNames.begin(), newNames.end());
  };
  add(MakeNames<CurrencyType>("icon/"));
  add(MakeNames<AttributeType>("icon/Type_"));
  add(MakeNames<DebuffType>("icon/Debuff_"));
  add(MakeNames<PassiveSkillType>("icon/"));
  add(MakeNames<TalentUpgradeType>("icon/Talent_"));
  add(MakeNames<Tier>("icon/Tier_"));
  add(MakeNames<MonsterType>("figure/"));
  // Each hero needs three figures: the plain name, and the same name with "_2" and "_3".
  for (const std::string& hero : MakeNames<CharacterType>("figure/")) add({hero, hero + "_2", hero + "_3"});
  // Only heroes with an active skill need this icon. Its name has the value of the id, not its
  // name: the value 7 gives "icon/7_Active".
  for (const auto& hero : NamesOf(CharacterType{}).Entries())
    if (Table_Skill::Instance()->GetActiveSkill(CharacterType(hero.value)))
      names.push_back(fmt::format("icon/{}_Active", hero.value));
  for (int guest = 1; guest <= 20; ++guest) names.push_back(fmt::format("figure/Visitor_{}", guest));
  for (int rank = 1; rank <= 4; ++rank) names.push_back(fmt::format("icon/Trophy_{}", rank));

  std::set<std::string> goals = CollectValues("Table_Achievement", "AchieveCategory");
  goals.merge(CollectValues("Table_Quest", "QuestType"));
  for (const std::string& goal : goals) names.push_back("goal/" + goal);
  for (const std::string& relic : CollectValues("Table_Relic", "RealID")) names.push_back("relic/Relic_" + relic);
  for (const std::string& picture : CollectValues("Table_Profile", "Value")) names.push_back("icon/" + picture);
  // The profile table has other kinds of ProfileID, too. Only those of frames and names are
  // pictures by themselves.
  for (const std::string& id : CollectValues("Table_Profile", "ProfileID"))
    if (id.starts_with("Frame") || id.starts_with("Name")) names.push_back("icon/" + id);
  for (const std::string& box : CollectRewardBoxes()) add({"icon/" + box, "icon/" + box + "_Open"});

  for (const std::string& layout : FindAssetNames("layouts"))
    ForEachNode("layouts/" + layout, [&](const DataNode& node) {
      // Without a format the pointer stays null, which ends the loop below before its first step.
      // With one, each chapter from 1 to MaxChapter gives a name.
      const DataNode* nameFormat = node.key == "ChapterSkin" ? node.Find("pictureNameFormat") : nullptr;
      for (int chapter = 1; nameFormat && chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
        names.push_back(FormatText(nameFormat->text, chapter));
    });

  std::vector<std::string> backgrounds{"meadow", "cave", "desert", "lava", "snow"};
  // This loop must run before the dungeons join the list: gates, mouths, lamps, stores and the
  // wall states 2 and 3 are only needed for these five.
  for (const std::string& background : backgrounds) {
    for (const char* part : {"gate", "mouth", "lamp", "stores"})
      names.push_back(fmt::format("battle/{}-{}", part, background));
    for (int state : {2, 3}) names.push_back(fmt::format("battle/wall-{}-{}", background, state));
  }
  add(MakeDungeonNames("icon/"));
  add(MakeDungeonNames("battle/laughs-", true));
  for (const std::string& dungeon : MakeDungeonNames("")) backgrounds.push_back(dungeon);
  // Now the list has the dungeons, too. The wall without a number comes from here, so "meadow"
  // needs "battle/wall-meadow" as well as "battle/wall-meadow-2" and "battle/wall-meadow-3".
  for (const std::string& background : backgrounds)
    for (const char* part : {"field", "wall", "board"}) names.push_back(fmt::format("battle/{}-{}", part, background));
  return names;
}

NameIndex IndexRecipes() {
  NameIndex recipes;
  for (const std::string& name : FindAssetNames("art")) {
    // A picture is named after the folder of its file and the key of its recipe: the key "Bear" in
    // "figure/forest" gives "figure/Bear". Without a slash, find returns npos, npos + 1 wraps to
    // 0, and the key stands alone.
    const std::string path = GetAssetPath("art/" + name);
    if (const auto file = DataFile::Load(path); file && file->Root())
      for (const DataNode& recipe : *file->Root())
        recipes.Add(name.substr(0, name.find('/') + 1) + std::string(recipe.key), path, recipe.line);
  }
  return recipes;
}

// Checks that an icon has the standard size and that no other icon looks the same. Layouts have the same space for all
// icons.
void CheckIcon(const std::string& name, const NameIndex& recipes, std::map<std::string, std::string>& iconsByContent) {
  if (!name.starts_with("icon/") && !name.starts_with("relic/")) return;
  // FindArt must have found this name already, as its result is used without a check.
  // CheckPictures makes sure of that.
  const ArtSource art = *FindArt(name);
  const bool isFrame = name.starts_with("icon/frame") || name.starts_with("icon/Frame");
  const Vec2 size = isFrame ? Vec2{168, 168} : Vec2{120, 120};
  if (art.size != size)
    recipes.ReportMissing(name,
                          fmt::format("{} is {} x {}, not {} x {}", name, art.size.x, art.size.y, size.x, size.y));
  // The first icon with some content stays in the map, and later ones with exactly the same SVG
  // are reported against it. This only works if the caller passes the same map for all icons.
  const auto [otherIcon, isNew] = iconsByContent.emplace(art.svg, name);
  if (!isNew) recipes.ReportMissing(name, fmt::format("{} looks like {}", name, otherIcon->second));
}
}  // namespace

std::set<std::string> GetPictureNames() {
  std::set<std::string> names;
  for (const std::string& name : GetArtNames()) names.insert(ToLower(name));
  return names;
}

// The names must be in lower case, as GetPictureNames returns them, because the required names are
// converted before the search.
void CheckPicturesOfReleasedGame(const std::set<std::string>& releasedPictures) {
  const NameIndex recipes = IndexRecipes();
  const Tables tables = ReadTables();
  // Must come before GetRequiredPictures, which asks the skill and stage tables for active skills
  // and the number of chapters.
  for (const auto& table : tables) table->Initialize();
  for (const std::string& name : GetRequiredPictures())
    if (!releasedPictures.contains(ToLower(name)))
      recipes.ReportMissing(
          name, fmt::format("the released game has no picture \"{}\" and would show a \"?\": what needs it must "
                            "wait for the next version of the game",
                            name));
}

void CheckPictures() {
  const NameIndex recipes = IndexRecipes();
  std::map<std::string, std::string> icons;
  // The map of icons lives through the whole loop, so each icon is compared with all those before
  // it.
  for (const std::string& name : GetArtNames())
    FindArt(name) ? CheckIcon(name, recipes, icons) : recipes.ReportMissing(name, name + " can't be drawn");
  for (const std::string& name : GetRequiredPictures())
    if (!FindArt(name)) recipes.ReportMissing(name, fmt::format("there is no picture \"{}\"", name));
  const ErrorLocation boxes(GetAssetPath("clips/ui/box"), 1);
  for (const std::string& box : CollectRewardBoxes())
    if (Clip::Load("ui/box#" + box).events.empty()) LogError("the clip of {} has no events", box);
}
