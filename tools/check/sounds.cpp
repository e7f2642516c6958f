/*
 * Checks that sounds have files and settings, and that they are loaded in the scene that plays
 * them. CheckSounds first compares the sound types with the files, then reads the settings of the
 * restaurant and the battle into a SceneSounds. CheckPlayedSounds uses these to judge sounds named
 * in the source code and those played by layouts through clips, components and tweens. Clips are
 * also checked for overlapping jingles and for events that nothing handles.
 */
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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/check/source_code.h"
#include "ui/frame/components.h"

namespace {
// The sounds that are loaded in the restaurant and in the battle.
struct SceneSounds {
  NameIndex restaurant, battle;
};

// The sounds of a hero are only loaded while this hero is in the deck.
bool IsLoadedFor(CharacterType hero, const SoundData& data) {
  // An empty list and the entry None both mean that the sound is loaded for all heroes. When this
  // returns false, the list has at least one entry, so callers may read the first one for their
  // message.
  const auto& heroes = data.CharacterType;
  return heroes.empty() || Contains(heroes, hero) || Contains(heroes, CharacterType::None);
}

// Returns the names in the settings of one scene, and checks the rows on the way. Rows that can't
// be read are skipped, so they count as missing later.
NameIndex ReadSettings(const DataNode& scene, const std::string& path) {
  NameIndex sounds;
  for (const DataNode& row : scene) {
    SoundData data;
    if (!Read(data, row)) continue;
    const std::string name = Name(data.SoundType);
    if (!sounds.Add(name, path, row.line))
      row.ReportError(fmt::format("{} exists already: only the first one is used", name));
    if (name.ends_with("_BGM") && !data.IsBGM)
      row.ReportError(fmt::format("{} is music, which never plays without \"IsBGM\": true", name));
    // Cuts out the part between the first two underscores: here the search starts at 7 and the
    // next underscore is at 13, which gives "Knight". Without a second underscore, the rest of the
    // name is taken. Names whose part is no hero aren't checked further.
    const size_t from = name.find('_') + 1;  // "InGame_Knight_03"
    const auto hero = Parse<CharacterType>(name.substr(from, name.find('_', from) - from));
    if (hero && !IsLoadedFor(*hero, data))
      row.ReportError(fmt::format("{} would only be heard with {}", name, Name(data.CharacterType[0])));
  }
  return sounds;
}

// Reports sounds without settings. The prefix of a sound's name says to which scene it belongs.
void CheckSettings(const NameIndex& sounds, std::string_view scene, std::string_view otherScene) {
  // Negative values are no real sounds. A name with neither prefix isn't excluded for either
  // scene, so it needs settings in both.
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0 && !sound.name.starts_with(otherScene) && !sounds.Has(sound.name))
      sounds.ReportMissing(sound.name, fmt::format("{} has no settings for {}", scene, sound.name));
}

// ---- played sounds ----

void CheckSkills(const DataNode& settings) {
  std::map<std::string, SoundData, std::less<>> sounds;
  for (const DataNode& row : settings)
    if (SoundData data; Read(data, row)) sounds.emplace(Name(data.SoundType), data);
  // Keeps the first of several rows with the same name, as emplace doesn't overwrite, which is the
  // one that is used. Templates whose name doesn't start with a hero are skipped.
  for (const std::string& skill : FindAssetNames("templates/skills"))
    if (const auto hero = Parse<CharacterType>(skill.substr(0, skill.find('_'))))  // "Knight_2"
      ForEachNodeWithUsed("templates/skills/" + skill, [&](const DataNode& node) {
        // The first letter is left out so that "soundType" and "startSoundType" both match. Sounds
        // that have no row in the settings are passed over here.
        const auto sound = node.key.ends_with("oundType") ? sounds.find(node.text) : sounds.end();
        if (sound != sounds.end() && !IsLoadedFor(*hero, sound->second))
          node.ReportError(
              fmt::format("{} is only heard with {}: give {} his own sound, or one that several heroes use", node.text,
                          Name(sound->second.CharacterType[0]), Name(*hero)));
      });
}

// Whether a source file belongs to the battle or to the restaurant. Some belong to neither, because both call them.
bool IsBattleSource(std::string_view path) { return path.find("/battle/") != std::string_view::npos; }
bool IsRestaurantSource(std::string_view path) {
  const bool isInFolder =
      path.find("/restaurant/") != std::string_view::npos || path.find("/ui/") != std::string_view::npos;
  // The battle takes precedence, so a file in a battle folder below "/ui/" isn't counted for the
  // restaurant as well.
  return isInFolder && !IsBattleSource(path);
}

// The message names no file, so callers create an ErrorLocation before the call. None is accepted
// because it stands for silence.
void CheckIsLoaded(const SceneSounds& scenes, bool isInBattle, std::string_view sound) {
  if (sound != Name(SoundType::None) && !(isInBattle ? scenes.battle : scenes.restaurant).Has(sound))
    LogError("plays {}, which {} doesn't load", sound, isInBattle ? "InGame" : "OutGame");
}

// Returns the sounds that each file of clips plays. Reports jingles that overlap with another sound, because two
// melodies at the same time sound wrong.
std::map<std::string, std::vector<std::string>, std::less<>> CheckClipSounds() {
  std::map<std::string, std::vector<std::string>, std::less<>> sounds;
  const std::vector<std::string> jingles = FindAssetNames("sounds/jingles");
  for (const std::string& name : FindAssetNames("clips"))
    ForEachNode("clips/" + name, [&](const DataNode& node) {
      if (node.key != "events" || name.starts_with("test/")) return;
      // Starts anew for each list of events, so sounds are only compared within one clip, in the
      // order of its rows.
      float jingleEnd = 0;
      for (const DataNode& row : node) {
        ClipEvent event;
        if (!Read(event, row) || event.name != "PlaySound") continue;
        // The entry is created by the first sound, so files of clips without sounds don't appear
        // in the result.
        const std::string& sound = sounds[name].emplace_back(Name(SoundType(event.number)));
        const bool isJingle = std::ranges::binary_search(jingles, sound), isDrumroll = sound.ends_with("Drumroll");
        // Only a jingle that starts too early is reported. Other sounds may play during a jingle.
        if (isJingle && event.time < jingleEnd)
          row.ReportError(fmt::format("plays {} before another sound has ended", sound));
        // A jingle of 3 seconds that starts at 1 blocks others until 2.5, a drumroll of the same
        // length until 3.4. Other sounds leave the limit as it is.
        if (isJingle || isDrumroll)
          // After this time, only the quiet end of the sound remains.
          jingleEnd = event.time + Sound(sound).Length() * (isDrumroll ? 0.8f : 0.5f);
      }
    });
  return sounds;
}

// Reports clips whose sounds aren't played, because no component handles their events.
void CheckIsAudible(const ClipPlayer& player) {
  // Nothing to report without a clip, or if the player itself or an ActiveSound on the same object
  // handles the events.
  if (player.clip.empty() || dynamic_cast<const UnscaledTimeAnimation*>(&player) || player.Owner().Get<ActiveSound>())
    return;
  if (std::ranges::count(Clip::Load(player.clip).events, "PlaySound", &ClipEvent::name))
    LogError("nothing plays the sounds of {}: it needs an UnscaledTimeAnimation", player.clip);
}

void CheckPlayedSounds(const SceneSounds& scenes) {
  // A file that belongs to neither scene is checked against neither, since it isn't known where
  // its sounds are heard.
  for (const auto& [name, path, line] : FindNamesInSource("SoundType::", "ActiveSound(")) {
    const ErrorLocation location(path, line);
    if (IsBattleSource(path)) CheckIsLoaded(scenes, true, name);
    if (IsRestaurantSource(path)) CheckIsLoaded(scenes, false, name);
  }
  const auto soundsByClip = CheckClipSounds();
  // Filled from the source code, because the name of a layout doesn't say where it is opened. A
  // popup can be in both sets, and must then find its sounds in both scenes.
  std::set<std::string> battlePopups, restaurantPopups;  // the popups that each scene opens
  for (const auto& [name, path, line] : FindNamesInSource("UIPopup_")) {
    if (IsBattleSource(path)) battlePopups.insert("popups/UIPopup_" + name);
    if (IsRestaurantSource(path)) restaurantPopups.insert("popups/UIPopup_" + name);
  }
  World world;
  // The layouts are created under an inactive object, so the searches below must include hidden
  // objects to find anything.
  Object& hidden = world.Root().AddChild("Layouts");
  hidden.Add<Canvas>();
  hidden.SetActive(false);
  for (const std::string& name : FindAssetNames("layouts")) {
    const ErrorLocation location(GetAssetPath("layouts/" + name), 1);
    const Object& layoutRoot = CreateObject("layouts/" + name, hidden);
    const bool isAdvert = name.starts_with("adverts/");  // adverts can be shown in both scenes
    std::vector<std::string> sounds;
    for (const ClipPlayer* player : layoutRoot.GetAllInTree<ClipPlayer>(includeHidden)) {
      CheckIsAudible(*player);
      // The part before "#" is the file of the clip, and a name without "#" is used whole. So a
      // player is held to all sounds of its file, not just to those of its own clip.
      const auto clipSounds = soundsByClip.find(std::string_view(player->clip).substr(0, player->clip.find('#')));
      if (clipSounds != soundsByClip.end()) std::ranges::copy(clipSounds->second, std::back_inserter(sounds));
    }
    for (const ActiveSound_Auto* component : layoutRoot.GetAllInTree<ActiveSound_Auto>(includeHidden))
      sounds.push_back(Name(component->soundType));
    // A negative value means that the tween starts silently.
    for (const Tween* tween : layoutRoot.GetAllInTree<Tween>(includeHidden))
      if (tween->startSoundType >= 0) sounds.push_back(Name(SoundType(tween->startSoundType)));
    for (const std::string& sound : sounds) {
      // Layouts that are neither adverts nor popups opened by one of the scenes are checked for
      // neither.
      if (isAdvert || battlePopups.contains(name)) CheckIsLoaded(scenes, true, sound);
      if (isAdvert || restaurantPopups.contains(name)) CheckIsLoaded(scenes, false, sound);
    }
  }
}

// Returns all sounds with their files. A file of effects contains several sounds, any other file only one.
NameIndex IndexSoundFiles() {
  NameIndex sounds;
  for (const std::string& name : FindAssetNames("sounds")) {
    const std::string path = GetAssetPath("sounds/" + name);
    const auto file = name.starts_with("effects/") ? DataFile::Load(path) : nullptr;
    // The folder is cut off: a file "music/Theme" is the sound "Theme". Files of effects are
    // indexed by their keys instead, with the line of each key for later reports.
    if (!file) sounds.Add(name.substr(name.find('/') + 1), path, 1);
    if (file && file->Root())
      for (const DataNode& sound : *file->Root()) sounds.Add(std::string(sound.key), path, sound.line);
  }
  return sounds;
}
}  // namespace

void CheckSounds() {
  const NameIndex sounds = IndexSoundFiles();
  // Both branches of the conditional must have the same type, so the created sound is cast to
  // void.
  for (const auto& sound : NamesOf(SoundType{}).Entries())
    if (sound.value >= 0)
      sounds.Has(sound.name) ? void(Sound(sound.name))  // loads all sound files, which report their errors
                             : sounds.ReportMissing(sound.name, fmt::format("there is no sound \"{}\"", sound.name));

  const std::string path = GetAssetPath("sound-settings");
  const auto file = DataFile::Load(path);
  // Without the settings, every played sound would be reported as not loaded, so the remaining
  // checks are skipped.
  if (!file || !file->Root()) return;
  SceneSounds scenes;
  // Each entry holds the list of the scene, the prefix of the other scene and a pointer to the
  // index to fill. The "sounds" declared here hides the index of the files above.
  for (const auto& [scene, otherPrefix, sounds] :
       {std::tuple{"OutGame", "InGame_", &scenes.restaurant}, std::tuple{"InGame", "OutGame_", &scenes.battle}}) {
    const DataNode* list = file->Root()->Find(scene);
    // Leaves the whole check and not just this scene, because CheckPlayedSounds needs both lists.
    if (!list) return file->Root()->ReportError(fmt::format("has no list \"{}\"", scene));
    // The assignment stores the index in "scenes" for CheckPlayedSounds below, and passes it on at
    // the same time.
    CheckSettings(*sounds = ReadSettings(*list, path), scene, otherPrefix);
    // Skills are compared with the settings of the battle alone, where the decks of heroes matter.
    if (sounds == &scenes.battle) CheckSkills(*list);
  }
  CheckPlayedSounds(scenes);
}
