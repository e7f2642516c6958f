#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/draw/art.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/world/template.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"
#include "tables/character.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
// Folders whose files are no templates.
constexpr std::string_view kOthers[] = {"art/", "clips/", "sounds/", "tables/", "words/"};

void Picture(const std::string& name) {
  const bool isDrawn = !name.starts_with("emoji/");  // those come from a font
  if (!isDrawn && std::ranges::any_of(name.substr(6), [](unsigned char c) { return std::isalnum(c); }))
    LogError("there is no emoji \"{}\"", name.substr(6));
  if (isDrawn && !FindArt(name)) LogError("there is no picture \"{}\"", name);
}
void File(const char* kind, const std::string& name) {
  if (!std::filesystem::exists(PathOf(name))) LogError("there is no {} \"{}\"", kind, name);
}

// Names that components keep until something is shown: a file can be read, and still ask for what isn't there.
const struct {
  std::string_view key;
  void (*check)(const std::string& name);
} kNames[] = {
    {"picture", Picture},
    {"pressedPicture", Picture},
    {"disabledPicture", Picture},
    {"figure",
     [](const std::string& name) {
       if (!FindFigure(name)) LogError("there is no figure \"{}\"", name);
     }},
    {"clip", [](const std::string& name) { Clip::Load(name); }},
    {"criticalClip", [](const std::string& name) { Clip::Load(name); }},
    {"map", [](const std::string& name) { AnimatorMap::Load(name); }},
    {"recipe", [](const std::string& name) { File("recipe of particles", "particles/" + name); }},
    {"sound",
     [](const std::string& name) {
       if (!Parse<SoundType>(name)) LogError("there is no sound \"{}\"", name);
     }},
};

bool IsTemplate(const DataNode& node) {  // whoever makes something of it says where it stands
  return node.key == "use" || node.text.starts_with("layouts/") || node.text.starts_with("templates/");
}

// What is drawn stands in a layer of layers.json, and what meets others in one of meeting.json.
void CheckLayer(const DataNode& layer, bool meets) {
  static const auto names = [](const std::string& name, const char* list) {
    std::vector<std::string> layers;
    EachNode(name, [&](const DataNode& node) {
      if (node.key == list || (!*list && node.IsMap()))
        for (const DataNode& inner : node) layers.emplace_back(*list ? inner.text : inner.key);
    });
    if (layers.empty())
      LogError("{}:1: names no layers{}", PathOf(name), *list ? fmt::format(": the list \"{}\" is missing", list) : "");
    return layers;
  };
  static const std::vector<std::string> drawing = names("layers", "drawing"), meeting = names("meeting", "");
  const std::vector<std::string>& known = meets ? meeting : drawing;
  static std::set<std::string, std::less<>> told;
  if (!known.empty() && !layer.text.empty() && std::ranges::find(known, layer.text) == known.end() &&
      told.emplace(layer.text).second)
    layer.ReportError(
        fmt::format("there is no layer \"{}\"{}", layer.text, DidYouMean(layer.text, {known.begin(), known.end()})));
}

void CheckNames(const DataNode& node, const std::string& path) {
  if (node.IsText() && IsTemplate(node)) {
    const Place place(path, node.line);
    File("template", std::string(node.text));
  }
  if (node.key == "videos" && node.Count() == 0)
    node.ReportError("at least one film is needed: the next advert has nothing to show");
  for (const DataNode& inner : node) {
    const Place place(path, inner.line);
    if (node.key == "videos") File("video", std::string(inner.text));
    if (node.key == "customerNoList" && !FindFigure(fmt::format("figure/Visitor_{}", inner.text)))
      LogError("there is no guest {}: they are the pictures \"figure/Visitor_...\"", inner.text);
  }
  if (const DataNode* layer = node.Find("layer")) CheckLayer(*layer, node.key.ends_with("Collider"));
  for (const auto& [key, check] : kNames)
    if (node.key == key && node.IsText() && !node.text.empty()) {
      const Place place(path, node.line);
      check(std::string(node.text));
    }
  for (const DataNode& part : node) CheckNames(part, path);
}

// The program makes these names out of ids.
std::vector<std::string> WantedTemplates() {
  std::vector<std::string> names{"scenes/DontDestroyScene", "scenes/Common", "scenes/InGame", "scenes/OutGame"};
  for (const auto& effect : NamesOf(EffectType{}).Entries())  // nothing spreads currency or lets items fly
    if (effect.name != "None" && effect.name != "Resource_Spread" && effect.name != "Resource_ItemFly")
      names.push_back(fmt::format("effects/{}", effect.name));
  for (const CharacterData& hero : Table_Character::Instance()->CharacterData)
    names.push_back("heroes/" + Name(hero.CharacterType));
  for (const SkillData& skill : Table_Skill::Instance()->SkillData)
    names.push_back("skills/" + SkillName(skill.CharacterType, skill.Step));
  for (const std::string& dungeon : DungeonIds("stages/")) names.push_back(dungeon);
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    names.insert(names.end(),
                 {fmt::format("restaurants/diner{}", chapter), fmt::format("stages/chapter{:03}", chapter)});
  return names;
}
}  // namespace

void CheckTemplates() {
  Entries templates;
  for (const std::string& name : AssetNames("templates")) templates.Add(name, PathOf("templates/" + name), 1);
  for (const std::string& name : WantedTemplates())
    if (!templates.Has(name)) templates.Miss(name, fmt::format("there is no template \"{}\"", name));

  for (const std::string& name : AssetNames("")) {
    const bool isOther =
        name.find('/') == std::string::npos ||
        std::any_of(std::begin(kOthers), std::end(kOthers), [&](auto folder) { return name.starts_with(folder); });
    if (isOther) continue;
    const std::string path = PathOf(name);
    const Place place(path, 1);
    if (name.starts_with("particles/"))
      ParticleRecipe::Load(name.substr(name.find('/') + 1));
    else
      Template::Load(name);
    if (const auto file = DataFile::Load(path); file && file->Root()) CheckNames(*file->Root(), path);
  }
}
