#include <fmt/format.h>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/sound/sound.h"
#include "foundation/ids/sound_type.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
// A sound plays only in the halves of the game where it has settings. Its name says which they are.
void CheckSettings(const DataNode& half, const std::string& path, std::string_view otherHalf) {
  Entries sounds;
  for (const DataNode& row : half)
    if (const DataNode* name = row.Find("SoundType")) sounds.Add(std::string(name->text), path, row.line);
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0 && !sound.name.starts_with(otherHalf) && !sounds.Has(sound.name))
      sounds.Miss(sound.name, fmt::format("{} lacks the settings of {}", half.key, sound.name));
}

// A file of effects holds many, any other is one sound.
Entries RecordedSounds() {
  Entries sounds;
  for (const std::string& name : AssetNames("sounds")) {
    const std::string path = PathOf("sounds/" + name);
    const auto file = name.starts_with("effects/") ? DataFile::Load(path) : nullptr;
    if (!file) sounds.Add(name.substr(name.find('/') + 1), path, 1);
    if (file && file->Root())
      for (const DataNode& sound : *file->Root()) sounds.Add(std::string(sound.key), path, sound.line);
  }
  return sounds;
}
}  // namespace

void CheckSounds() {
  const Entries sounds = RecordedSounds();
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0)
      sounds.Has(sound.name) ? void(Sound(sound.name))  // which opens all files, and complains by itself
                             : sounds.Miss(sound.name, fmt::format("there is no sound \"{}\"", sound.name));

  const std::string path = PathOf("sound-settings");
  const auto file = DataFile::Load(path);
  if (!file || !file->Root()) return;
  for (const auto& [half, other] : {std::pair{"OutGame", "InGame_"}, std::pair{"InGame", "OutGame_"}})
    if (const DataNode* list = file->Root()->Find(half))
      CheckSettings(*list, path, other);
    else
      file->Root()->Complain(fmt::format("lacks the list \"{}\"", half));
}
