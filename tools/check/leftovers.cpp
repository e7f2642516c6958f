// Nothing is kept that nobody uses. A thing is in use if its name is said by something that is in use itself, beginning
// with the program and the tables.
//
// Many names are put together while the game runs. So a text also says the names that it begins, up to a "/", "_", "-"
// or "#", and those that fit around its holes, if an id or a number completes them: "icon/" says icon/Gold, "ui/card-"
// says ui/card-Epic, "Speech_Angry_{:03}" and "Desc_Time_*_Left" say what they look like.
#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/sound_type.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"

namespace {
// In use all the same, by the beginnings of their names.
constexpr std::string_view kKept[] = {
    "templates/skills/blocks/",        // for heroes to come
    "layouts/popups/UIPopup_SpeedUp",  // an offer that rests at present
};

// What was said, and whether that says a name.
class Speech {
 public:
  void Say(std::string_view text) {
    static constexpr std::string_view sprite = "<sprite=";  // a picture in the midst of a text
    if (const size_t at = text.find(sprite); at != std::string_view::npos)
      Say(text.substr(at + sprite.size(), text.find('>', at) - at - sprite.size()));
    (text.find_first_of("{*") == std::string_view::npos ? names_ : patterns_).insert(Lower(text));
  }
  void AddReferencedId(std::string_view id) { ids_.insert(Lower(id)); }
  bool IsReferenced(std::string_view name) const { return names_.contains(Lower(name)) || SaysPartOf(Lower(name)); }

 private:
  using Names = std::set<std::string, std::less<>>;

  // Something that was said begins the name or fits around its holes, and the rest can stand there.
  bool SaysPartOf(std::string_view name) const {
    for (size_t i = 1; i + 1 < name.size(); ++i) {
      if (std::string_view("/_-#").find(name[i]) == std::string_view::npos) continue;
      const bool isBegun =  // a picture's id also follows the name of another one: "battle/ore-1" and "-Fire"
          names_.contains(name.substr(0, i + 1)) || (name[i] == '-' && names_.contains(name.substr(0, i)));
      if (isBegun && Completes(name.substr(i + 1))) return true;
    }
    return std::ranges::any_of(patterns_, [&](std::string_view pattern) {
      return std::isalpha(static_cast<unsigned char>(pattern[0])) && Fits(name, pattern);
    });
  }
  bool Completes(std::string_view rest) const {
    if (rest.find_first_not_of("0123456789") == std::string_view::npos || ids_.contains(rest) || SaysPartOf(rest))
      return true;
    const size_t ending = rest.rfind('_');  // "Knight_2", "Box_Gold_Open"
    return ending != std::string_view::npos && ending > 0 && ids_.contains(rest.substr(0, ending)) &&
           (names_.contains(rest.substr(ending)) ||
            rest.find_first_not_of("0123456789", ending + 1) == std::string_view::npos);
  }
  bool Fits(std::string_view name, std::string_view pattern) const {
    const size_t hole = pattern.find_first_of("{*");
    if (hole == std::string_view::npos)
      return name == pattern || (pattern.ends_with('_') && name.starts_with(pattern) &&
                                 name.find_first_not_of("0123456789", pattern.size()) == std::string_view::npos);
    if (!name.starts_with(pattern.substr(0, hole))) return false;
    const size_t end = pattern[hole] == '*' ? hole : pattern.find('}', hole);
    if (end == std::string_view::npos) return false;
    for (size_t to = hole + 1; to <= name.size(); ++to)
      if (Fits(name.substr(to), pattern.substr(end + 1)) && Completes(name.substr(hole, to - hole))) return true;
    return false;
  }

  Names names_, patterns_, ids_;
};

// An awakening gives a skill a look of its own: "templates/skills/Knight_2_Upgrade".
std::string_view WithoutLook(std::string_view name) {
  constexpr std::string_view look = "_Upgrade";
  const bool isLook = name.starts_with("templates/skills/") && name.ends_with(look);
  return name.substr(0, name.size() - (isLook ? look.size() : 0));
}

struct Thing {
  std::string kind, name, path;
  int line;
  std::vector<std::string> says = {};
  bool isUsed = false;
};

class UnusedAssets {
 public:
  UnusedAssets();
  void Find();
  void Report(const std::string& folder) const;

 private:
  using Say = std::function<void(std::string_view)>;
  static void Texts(const DataNode& node, const Say& say);
  Thing& Add(const char* kind, std::string name, const DataNode& node) {
    return things_.emplace_back(Thing{kind, std::move(name), path_, node.line});
  }
  void File(const std::string& name, const DataNode& root);
  void Pictures(const std::string& folder, const DataNode& root);
  void Clips(const std::string& name, const DataNode& root);

  std::string path_;  // of the file that is being read
  std::vector<Thing> things_;
  std::set<std::string> pictures_;  // their names
  Speech speech_;
};

// All that stand in it, and the sounds that clips name by their numbers.
void UnusedAssets::Texts(const DataNode& node, const Say& say) {
  if (node.IsText()) say(node.text);
  const DataNode *event = node.Find("name"), *number = node.Find("number");
  if (event && number && event->text == "PlaySound") say(Name(SoundType(std::atoi(std::string(number->text).c_str()))));
  for (const DataNode& inner : node) Texts(inner, say);
}

UnusedAssets::UnusedAssets() {
  for (const std::string& text : TextsInSource()) speech_.Say(text), speech_.AddReferencedId(text);
  for (const std::string& id : IdsInSource()) speech_.Say(id), speech_.AddReferencedId(id);
  // Newer tables may choose any of these, so that all have their texts and pictures.
  for (const auto& ids :
       {Ids<CurrencyType>(""), Ids<MonsterType>(""), Ids<UpgradeAbilityType>(""), Ids<EffectType>("")})
    for (const std::string& id : ids) speech_.AddReferencedId(id);

  for (const std::string& name : AssetNames("")) {
    if (name.starts_with("samples/") || name.starts_with("clips/test/")) continue;  // no part of the game
    path_ = PathOf(name);
    if (const auto file = DataFile::Load(path_); file && file->Root()) File(name, *file->Root());
  }
}

void UnusedAssets::File(const std::string& name, const DataNode& root) {
  const size_t slash = name.find('/');
  const std::string folder = name.substr(0, slash == std::string::npos ? 0 : slash),
                    inner = name.substr(folder.size() + !folder.empty());
  if (name == "tables/Table_Language") {
    for (const DataNode& list : root)
      for (const DataNode& row : list)
        if (const DataNode* key = row.Find("Key")) Add("text", std::string(key->text), row);
  } else if (folder == "art") {
    if (inner.find('/') != std::string::npos) Pictures(inner.substr(0, inner.find('/') + 1), root);
  } else if (folder == "clips") {
    Clips(inner, root);
  } else if (folder == "sounds") {
    const auto add = [&](const char* kind, std::string_view called, const DataNode& sound) {
      Thing& thing = Add(kind, std::string(called), sound);
      Texts(sound, [&](std::string_view text) { thing.says.emplace_back(text); });
    };
    const bool isOne = inner.find('/') != std::string::npos && !inner.starts_with("effects/");
    if (isOne) return add("sound", inner.substr(inner.find('/') + 1), root);
    for (const DataNode& sound : root) add(inner == "instruments" ? "instrument" : "sound", sound.key, sound);
  } else if (folder.empty() || folder == "tables" || folder == "words") {
    if (name != "sound-settings")
      Texts(root, [this](std::string_view text) { speech_.Say(text), speech_.AddReferencedId(text); });
  } else {
    Thing& thing =
        Add(folder == "particles" ? "recipe of particles" : "template", folder == "particles" ? inner : name, root);
    Texts(root, [&](std::string_view text) { thing.says.emplace_back(text); });
    EachNode(name, [&](const DataNode& node) {  // lists in it may hold ids: "lights": ["morning", "night"]
      if (node.IsText() && node.key.empty()) speech_.AddReferencedId(node.text);
    });
  }
}

// A recipe names parts, and others of its folder, without the folder. All that it can mean is tried (Find).
void UnusedAssets::Pictures(const std::string& folder, const DataNode& root) {
  for (const DataNode& recipe : root) {
    Thing& thing = Add("picture", folder + std::string(recipe.key), recipe);
    pictures_.insert(Lower(thing.name));
    thing.says.push_back(thing.name);  // figures move by the clips of that name
    Texts(recipe, [&](std::string_view text) {
      for (const std::string& place : {std::string(), folder, std::string("part/")})
        thing.says.push_back(place + std::string(text));
    });
  }
}

void UnusedAssets::Clips(const std::string& name, const DataNode& root) {
  const auto add = [&](const std::string& clip, const DataNode& node, const DataNode& what) {
    Thing& thing = Add("clip", clip, node);
    Texts(what, [&](std::string_view text) {
      thing.says.push_back((text.starts_with('#') ? name : "") + std::string(text));
    });
  };
  const DataNode *clips = root.Find("clips"), *states = root.Find("states");
  if (clips)
    for (const DataNode& clip : *clips) add(name + "#" + std::string(clip.key), clip, clip);
  if (states || !clips) add(name, root, states ? *states : root);
}

void UnusedAssets::Find() {
  for (bool isNew = true; isNew;) {
    isNew = false;
    for (Thing& thing : things_) {
      const bool isKept = std::ranges::any_of(kKept, [&](auto kept) { return thing.name.starts_with(kept); });
      if (thing.isUsed || !(isKept || speech_.IsReferenced(WithoutLook(thing.name)))) continue;
      thing.isUsed = isNew = true;
      for (const std::string& text : thing.says) {
        if (thing.kind == "picture" && !pictures_.contains(Lower(text))) continue;
        speech_.Say(text);
      }
    }
  }
}

void UnusedAssets::Report(const std::string& folder) const {
  for (const Thing& thing : things_)
    if (!thing.isUsed && thing.path.starts_with(folder))
      LogError("{}:{}: nothing uses the {} \"{}\"", thing.path, thing.line, thing.kind, thing.name);
}
}  // namespace

void CheckUnusedAssets(const std::string& folder) {
  if (!HasSource()) return;
  UnusedAssets leftovers;
  leftovers.Find();
  leftovers.Report(folder);
}
