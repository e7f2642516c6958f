/*
 * Loads the layouts, templates and particle recipes of the game so that their loaders report
 * errors, and then searches the same files for names of things that don't exist. CheckTemplates
 * first compares the templates whose names are built from ids with the files in templates/. It
 * then hands the root of each loaded file to CheckNames, which walks down the nodes and picks a
 * check by the key of each text. Checks that call LogError pass no file or line, so an
 * ErrorLocation has to be declared before they run.
 */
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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

namespace {
// Folders whose files aren't templates.
constexpr std::string_view otherFolders[] = {"art/", "clips/", "sounds/", "tables/", "words/"};

void CheckPicture(const std::string& name) {
  if (!FindArt(name)) LogError("there is no picture \"{}\"", name);
}
// The name must include its folder, which is why the entry for "recipe" below puts "particles/" in
// front. The kind is only used in the message.
void CheckFileExists(const char* kind, const std::string& name) {
  if (!std::filesystem::exists(GetAssetPath(name))) LogError("there is no {} \"{}\"", kind, name);
}

// Checks names under all keys that `nameChecks` doesn't contain, such as "pictureNameFormat": "ui/card-{0}". The game
// adds ids to some of these names, so the text only has to be the beginning of an existing name.
void CheckBeginningOfName(const std::string& text) {
  // Built at the first call and then kept, because this function runs for each text under a key
  // that has no check of its own.
  static const std::vector<std::string> names = [] {
    std::vector<std::string> allNames = GetArtNames();
    // FindAssetNames leaves out the folder it searches, so clips and particles are listed without
    // "clips/" or "particles/" in front, just as the files refer to them.
    for (const char* folder : {"clips", "particles"})
      for (const std::string& name : FindAssetNames(folder)) allNames.push_back(name);
    return allNames;
  }();
  // Without a slash, find returns npos, and npos + 1 is 0, so the folder is empty. "ui/card-{0}"
  // gives "ui/".
  const std::string folder = text.substr(0, text.find('/') + 1);  // "" if there is none
  // Only a text that starts with the folder of a known asset is taken for a name. Captions and
  // other plain texts end here without an error.
  const bool isInFolder =
      !folder.empty() && std::ranges::any_of(names, [&](auto& name) { return name.starts_with(folder); });
  // Templates aren't in `names`. Without this test, a template would be reported if pictures have
  // a folder of the same name.
  const bool isTemplate = std::filesystem::exists(GetAssetPath(text));  // such as "ui/tile"
  if (!isInFolder || isTemplate) return;
  // "ui/card-{0}" becomes "ui/card-", and a text without either character stays whole.
  const std::string beginning = text.substr(0, text.find_first_of("{#"));
  // A name that is shorter than the beginning can't match, because substr then returns the whole
  // shorter name. Case is ignored here, but not in the comparison of folders above.
  const auto hasBeginning = [&](std::string_view name) {
    return IsEqualIgnoringCase(name.substr(0, beginning.size()), beginning);
  };
  if (std::ranges::none_of(names, hasBeginning))
    LogError("no picture, clip or particle effect has a name that begins with \"{}\"{}", beginning,
             GetSuggestionText(beginning, {names.begin(), names.end()}));
}

// The values of these keys are names of other assets. Components only use them when something is shown, so the loaders
// don't report wrong names.
const struct NameCheck {
  std::string_view key;
  // A plain function pointer, so the lambdas in the table can't capture anything.
  void (*check)(const std::string& name);
} nameChecks[] = {
    {"picture", CheckPicture},
    {"pressedPicture", CheckPicture},
    {"disabledPicture", CheckPicture},
    {"art",
     [](const std::string& name) {
       if (!ComposeFigure(name)) LogError("there is no figure \"{}\"", name);
     }},
    {"clip", [](const std::string& name) { Clip::Load(name); }},
    {"criticalClip", [](const std::string& name) { Clip::Load(name); }},
    {"clipSet", [](const std::string& name) { ClipSet::Load(name); }},
    {"recipe", [](const std::string& name) { CheckFileExists("recipe of particles", "particles/" + name); }},
    {"sound",
     [](const std::string& name) {
       if (!Parse<SoundType>(name)) LogError("there is no sound \"{}\"", name);
     }},
};

// Under "use" any text counts as a template. Under other keys the folder decides.
bool IsTemplate(const DataNode& node) {  // whether the value is the name of a template
  return node.key == "use" || node.text.starts_with("layouts/") || node.text.starts_with("templates/");
}

// Reports layers that don't exist. Layers of colliders are in collision-layers.json, those of everything that is drawn
// in layers.json.
void CheckLayerName(const DataNode& layer, bool isCollisionLayer) {
  // With the name of a list, the layers are the texts in that list. With "", they are the keys in
  // the maps of the file.
  static const auto names = [](const std::string& name, const char* list) {
    std::vector<std::string> layers;
    ForEachNode(name, [&](const DataNode& node) {
      if (node.key == list || (!*list && node.IsMap()))
        for (const DataNode& child : node) layers.emplace_back(*list ? child.text : child.key);
    });
    // Reported once for each file, because the results are kept in statics. The empty list then
    // turns off the check below, or else each layer in the game would be reported too.
    if (layers.empty())
      LogError("{}:1: has no layers{}", GetAssetPath(name),
               *list ? fmt::format(": the list \"{}\" is missing", list) : "");
    return layers;
  };
  static const std::vector<std::string> drawing = names("layers", "drawing"),
                                        collisionLayers = names("collision-layers", "");
  const std::vector<std::string>& validNames = isCollisionLayer ? collisionLayers : drawing;
  // Many templates use the same layer, so a wrong name is only reported where it is found first.
  // The insertion has to stay the last condition below, because otherwise valid names would be
  // recorded too.
  static std::set<std::string, std::less<>> reportedNames;
  if (!validNames.empty() && !layer.text.empty() && std::ranges::find(validNames, layer.text) == validNames.end() &&
      reportedNames.emplace(layer.text).second)
    layer.ReportError(fmt::format("there is no layer \"{}\"{}", layer.text,
                                  GetSuggestionText(layer.text, {validNames.begin(), validNames.end()})));
}

void CheckNames(const DataNode& node, const std::string& path) {
  if (node.IsText() && IsTemplate(node)) {
    const ErrorLocation location(path, node.line);
    CheckFileExists("template", std::string(node.text));
  }
  if (node.key == "videoLayouts" && node.CountChildren() == 0)
    node.ReportError("at least one video is needed for adverts");
  for (const DataNode& child : node) {
    const ErrorLocation location(path, child.line);
    // Here the key of the parent decides, because the entries of these two lists are plain values
    // whose meaning comes from the list.
    if (node.key == "videoLayouts") CheckFileExists("video", std::string(child.text));
    if (node.key == "customerKinds" && !ComposeFigure(fmt::format("figure/Visitor_{}", child.text)))
      LogError("there is no guest {}: they are the pictures \"figure/Visitor_...\"", child.text);
  }
  // The key of the node that contains the layer selects the list: a "BoxCollider" is checked
  // against the collision layers, and a node without that ending against the drawing layers.
  if (const DataNode* layer = node.Find("layer")) CheckLayerName(*layer, node.key.ends_with("Collider"));
  // Texts under "use" were already checked as templates above.
  if (node.IsText() && !node.text.empty() && node.key != "use") {
    const ErrorLocation location(path, node.line);
    const auto nameCheck = std::ranges::find(nameChecks, node.key, &NameCheck::key);
    (nameCheck == std::end(nameChecks) ? CheckBeginningOfName : nameCheck->check)(std::string(node.text));
  }
  for (const DataNode& child : node) CheckNames(child, path);
}

// Returns the templates whose names the game builds from ids.
std::vector<std::string> GetRequiredTemplates() {
  std::vector<std::string> names{"scenes/DontDestroyScene", "scenes/Common", "scenes/InGame", "scenes/OutGame"};
  for (const auto& effect : NamesOf(EffectType{}).Entries())  // these two effects need no template
    if (effect.name != "None" && effect.name != "Resource_Spread" && effect.name != "Resource_ItemFly")
      names.push_back(fmt::format("effects/{}", effect.name));
  for (const CharacterData& hero : Table_Character::Instance()->CharacterData)
    names.push_back("heroes/" + Name(hero.CharacterType));
  for (const SkillData& skill : Table_Skill::Instance()->SkillData)
    names.push_back("skills/" + GetSkillTemplateName(skill.CharacterType, skill.Step));
  for (const std::string& dungeon : MakeDungeonNames("stages/")) names.push_back(dungeon);
  // Chapter 3 needs "restaurants/diner3" and "stages/chapter003": only the second number is
  // padded. The last chapter is included.
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    names.insert(names.end(),
                 {fmt::format("restaurants/diner{}", chapter), fmt::format("stages/chapter{:03}", chapter)});
  return names;
}
}  // namespace

void CheckTemplates() {
  NameIndex templates;
  for (const std::string& name : FindAssetNames("templates")) templates.Add(name, GetAssetPath("templates/" + name), 1);
  for (const std::string& name : GetRequiredTemplates())
    if (!templates.Has(name)) templates.ReportMissing(name, fmt::format("there is no template \"{}\"", name));

  // These names include their folder. Files directly in the asset folder have no slash and are
  // skipped like those in otherFolders.
  for (const std::string& name : FindAssetNames("")) {
    const bool isNoTemplate =
        name.find('/') == std::string::npos || std::any_of(std::begin(otherFolders), std::end(otherFolders),
                                                           [&](auto folder) { return name.starts_with(folder); });
    if (isNoTemplate) continue;
    const std::string path = GetAssetPath(name);
    const ErrorLocation location(path, 1);
    // The results are dropped, because loading is only done for the errors it reports. Recipes are
    // loaded by their name without the folder: "particles/smoke" is loaded as "smoke".
    if (name.starts_with("particles/"))
      ParticleRecipe::Load(name.substr(name.find('/') + 1));
    else
      Template::Load(name);
    // Parsed again as plain nodes, because CheckNames needs the keys and the line of each value. A
    // file without a root is skipped.
    if (const auto file = DataFile::Load(path); file && file->Root()) CheckNames(*file->Root(), path);
  }
}
