#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <tuple>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/sound/sound.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/sound_type.h"
#include "foundation/values/lists.h"
#include "media/sound_manager.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"
#include "ui/frame/components.h"

namespace {
// What can be heard in each half of the game.
struct SceneSounds {
  Entries home, battle;
};

// A hero's own sounds are held while he is in the deck, and only then.
bool IsHeardWith(CharacterType hero, const SoundData& data) {
  const auto& heroes = data.CharacterType;
  return heroes.empty() || Contains(heroes, hero) || Contains(heroes, CharacterType::None);
}

Entries ReadSettings(const DataNode& half, const std::string& path) {
  Entries sounds;
  for (const DataNode& row : half) {
    SoundData data;
    if (!Read(data, row)) continue;
    const std::string name = Name(data.SoundType);
    if (!sounds.Add(name, path, row.line))
      row.ReportError(fmt::format("{} stands there already: the first one counts", name));
    if (name.ends_with("_BGM") && !data.IsBGM)
      row.ReportError(fmt::format("{} is music, which never plays without \"IsBGM\": true", name));
    const size_t from = name.find('_') + 1;  // "InGame_Knight_03"
    const auto hero = Parse<CharacterType>(name.substr(from, name.find('_', from) - from));
    if (hero && !IsHeardWith(*hero, data))
      row.ReportError(fmt::format("{} would only be heard with {}", name, Name(data.CharacterType[0])));
  }
  return sounds;
}

// A sound's name says where it belongs.
void CheckSettings(const Entries& sounds, std::string_view half, std::string_view otherHalf) {
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0 && !sound.name.starts_with(otherHalf) && !sounds.Has(sound.name))
      sounds.Miss(sound.name, fmt::format("{} lacks the settings of {}", half, sound.name));
}

// ---- who plays them ----

void CheckSkills(const DataNode& settings) {
  std::map<std::string, SoundData, std::less<>> sounds;
  for (const DataNode& row : settings)
    if (SoundData data; Read(data, row)) sounds.emplace(Name(data.SoundType), data);
  for (const std::string& skill : AssetNames("templates/skills"))
    if (const auto hero = Parse<CharacterType>(skill.substr(0, skill.find('_'))))  // "Knight_2"
      EachNodeUsed("templates/skills/" + skill, [&](const DataNode& node) {
        const auto sound = node.key.ends_with("oundType") ? sounds.find(node.text) : sounds.end();
        if (sound != sounds.end() && !IsHeardWith(*hero, sound->second))
          node.ReportError(
              fmt::format("{} is only heard with {}: give {} a sound of his own, or one that several share", node.text,
                          Name(sound->second.CharacterType[0]), Name(*hero)));
      });
}

// Where a source file is at work; some are in neither, and leave it to who calls them.
bool IsOfBattle(std::string_view path) { return path.find("/battle/") != std::string_view::npos; }
bool IsOfHome(std::string_view path) {
  const bool isRoom =
      path.find("/restaurant/") != std::string_view::npos || path.find("/ui/") != std::string_view::npos;
  return isRoom && !IsOfBattle(path);
}

void Expect(const SceneSounds& halves, bool inBattle, std::string_view sound) {
  if (sound != Name(SoundType::None) && !(inBattle ? halves.battle : halves.home).Has(sound))
    LogError("plays {}, which {} doesn't know", sound, inBattle ? "InGame" : "OutGame");
}

// What each file of clips plays. Its fanfares should not meet, since they are tunes, and a drumroll ends before them.
std::map<std::string, std::vector<std::string>, std::less<>> CheckClipSounds() {
  std::map<std::string, std::vector<std::string>, std::less<>> sounds;
  const std::vector<std::string> fanfares = AssetNames("sounds/jingles");
  for (const std::string& name : AssetNames("clips"))
    EachNode("clips/" + name, [&](const DataNode& node) {
      if (node.key != "events" || name.starts_with("test/")) return;
      float busyUntil = 0;
      for (const DataNode& row : node) {
        ClipEvent event;
        if (!Read(event, row) || event.name != "PlaySound") continue;
        const std::string& sound = sounds[name].emplace_back(Name(SoundType(event.number)));
        const bool isFanfare = std::ranges::binary_search(fanfares, sound), isRoll = sound.ends_with("Drumroll");
        if (isFanfare && event.time < busyUntil)
          row.ReportError(fmt::format("plays {} before another sound is over", sound));
        if (isFanfare || isRoll)
          busyUntil = event.time + Sound(sound).Length() * (isRoll ? 0.8f : 0.5f);  // then it only rings
      }
    });
  return sounds;
}

// Otherwise its events are told to nobody.
void CheckIsAudible(const ClipPlayer& player) {
  if (player.clip.empty() || dynamic_cast<const UnscaledTimeAnimation*>(&player) || player.Owner().Get<ActiveSound>())
    return;
  if (std::ranges::count(Clip::Load(player.clip).events, "PlaySound", &ClipEvent::name))
    LogError("nobody hears the sounds of {}: it needs an UnscaledTimeAnimation", player.clip);
}

void CheckPlays(const SceneSounds& halves) {
  for (const auto& [name, path, line] : NamesInSource("SoundType::", "ActiveSound(")) {
    const Place place(path, line);
    if (IsOfBattle(path)) Expect(halves, true, name);
    if (IsOfHome(path)) Expect(halves, false, name);
  }
  const auto ofClips = CheckClipSounds();
  std::set<std::string> ofBattle, ofHome;  // popups, by who names them
  for (const auto& [name, path, line] : NamesInSource("UIPopup_")) {
    if (IsOfBattle(path)) ofBattle.insert("popups/UIPopup_" + name);
    if (IsOfHome(path)) ofHome.insert("popups/UIPopup_" + name);
  }
  World world;
  Object& hidden = world.Root().AddChild("Layouts");
  hidden.Add<Canvas>();
  hidden.SetActive(false);
  for (const std::string& name : AssetNames("layouts")) {
    const Place place(PathOf("layouts/" + name), 1);
    const Object& made = Make("layouts/" + name, hidden);
    const bool isFilm = name.starts_with("adverts/");  // shown wherever a button offers one
    std::vector<std::string> sounds;
    for (const ClipPlayer* player : made.All<ClipPlayer>(true)) {
      CheckIsAudible(*player);
      const auto played = ofClips.find(std::string_view(player->clip).substr(0, player->clip.find('#')));
      if (played != ofClips.end()) std::ranges::copy(played->second, std::back_inserter(sounds));
    }
    for (const ActiveSound_Auto* shown : made.All<ActiveSound_Auto>(true)) sounds.push_back(Name(shown->soundType));
    for (const Tween* tween : made.All<Tween>(true))
      if (tween->startSoundType >= 0) sounds.push_back(Name(SoundType(tween->startSoundType)));
    for (const std::string& sound : sounds) {
      if (isFilm || ofBattle.contains(name)) Expect(halves, true, sound);
      if (isFilm || ofHome.contains(name)) Expect(halves, false, sound);
    }
  }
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
  SceneSounds halves;
  for (const auto& [half, other, sounds] :
       {std::tuple{"OutGame", "InGame_", &halves.home}, std::tuple{"InGame", "OutGame_", &halves.battle}}) {
    const DataNode* list = file->Root()->Find(half);
    if (!list) return file->Root()->ReportError(fmt::format("lacks the list \"{}\"", half));
    CheckSettings(*sounds = ReadSettings(*list, path), half, other);
    if (sounds == &halves.battle) CheckSkills(*list);
  }
  CheckPlays(halves);
}
