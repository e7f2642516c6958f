#include "engine/files/assets.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/art.h"
#include "engine/draw/picture.h"
#include "engine/sound/sound.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/world/template.h"
#include "foundation/sound_type.h"
#include "tables/character.h"
#include "tables/monster.h"
#include "tools/check/check.h"

namespace {
// Folders whose files are no templates.
constexpr std::string_view kOthers[] = {"art/", "clips/", "sounds/", "tables/", "words/"};

// Names that components keep until something is shown: a file can be read, and still ask for a picture that isn't
// there.
void CheckNames(const DataNode& node) {
  if (node.IsText() && !node.text.empty()) {
    const bool isDrawn = !node.text.starts_with("emoji/");  // those come from a font
    if (node.key == "picture" && isDrawn && !FindArt(node.text))
      node.Complain(fmt::format("there is no picture \"{}\"", node.text));
    if (node.key == "use" && !std::filesystem::exists(AssetPath(std::string(node.text) + ".json")))
      node.Complain(fmt::format("there is no template \"{}\"", node.text));
  }
  for (const DataNode& part : node) CheckNames(part);
}
}  // namespace

void CheckPictures() {
  for (const std::string& name : ArtNames())
    if (!FindArt(name)) LogError("art/{}: can't be drawn", name);
  const auto figure = [](std::string_view kind, const auto& entry) {
    if (entry.value > 0 && !FindFigure("figure/" + std::string(entry.name)))
      LogError("art/figure: the {} {} is missing", kind, entry.name);
  };
  for (const auto& hero : NamesOf(CharacterType{}).Entries()) figure("hero", hero);
  for (const auto& monster : NamesOf(MonsterType{}).Entries()) figure("monster", monster);
}

void CheckSounds() {
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0) Sound(sound.name);  // complains by itself
}

void CheckClips() {
  for (const std::string& name : AssetNames("clips")) Clip::Load(name);
}

void CheckTemplates() {
  for (const std::string& name : AssetNames("")) {
    const bool isOther =
        name.find('/') == std::string::npos ||
        std::any_of(std::begin(kOthers), std::end(kOthers), [&](auto folder) { return name.starts_with(folder); });
    if (isOther) continue;
    if (name.starts_with("particles/"))
      ParticleRecipe::Load(name.substr(name.find('/') + 1));
    else
      Template::Load(name);
    if (const auto file = DataFile::Load(AssetPath(name + ".json")); file && file->Root()) CheckNames(*file->Root());
  }
}

std::vector<std::string> CheckAssets() {
  std::vector<std::string> faults;
  LogListener listener([&](LogLevel level, std::string_view text) {
    if (level != LogLevel::Log && std::find(faults.begin(), faults.end(), text) == faults.end())
      faults.emplace_back(text);
    return true;
  });
  CheckTables(AssetPath("tables"));
  CheckPictures();
  CheckSounds();
  CheckClips();
  CheckTemplates();
  return faults;
}
