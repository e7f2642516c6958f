// Reports assets that nothing uses. An asset is used if the program, a table or another used asset contains its name.
//
// The game builds many names at run time. So a text also refers to all names that begin with it, up to a "/", "_", "-"
// or "#", if the rest of the name is an id or a number: "icon/" refers to icon/Gold, and "ui/card-" to ui/card-Epic.
// Placeholders stand for an id or a number, too, as in "Speech_Angry_{:03}" and "Desc_Time_*_Left".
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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/check/source_code.h"

namespace {
// Assets that are kept although nothing uses them, by the prefixes of their names.
constexpr std::string_view keptPrefixes[] = {
    "templates/skills/blocks/",        // for future heroes
    "layouts/popups/UIPopup_SpeedUp",  // an offer that isn't sold at the moment
};

// Collects all texts that refer to assets, and checks whether they refer to a name.
class References {
 public:
  void AddText(std::string_view text) {
    static constexpr std::string_view sprite = "<sprite=";  // a picture inside a text
    if (const size_t at = text.find(sprite); at != std::string_view::npos)
      AddText(text.substr(at + sprite.size(), text.find('>', at) - at - sprite.size()));
    (text.find_first_of("{*") == std::string_view::npos ? names_ : patterns_).insert(ToLower(text));
  }
  void AddReferencedId(std::string_view id) { ids_.insert(ToLower(id)); }
  bool IsReferenced(std::string_view name) const {
    return names_.contains(ToLower(name)) || IsBuiltFromReference(ToLower(name));
  }

 private:
  using Names = std::set<std::string, std::less<>>;

  // Whether a collected text is a prefix of the name or matches it as a pattern, and the rest is an id or a number.
  bool IsBuiltFromReference(std::string_view name) const {
    for (size_t i = 1; i + 1 < name.size(); ++i) {
      if (std::string_view("/_-#").find(name[i]) == std::string_view::npos) continue;
      const bool hasPrefix =  // the code also adds "-Fire" to the name of the picture "battle/ore-1"
          names_.contains(name.substr(0, i + 1)) || (name[i] == '-' && names_.contains(name.substr(0, i)));
      if (hasPrefix && IsIdOrNumber(name.substr(i + 1))) return true;
    }
    return std::ranges::any_of(patterns_, [&](std::string_view pattern) {
      return std::isalpha(static_cast<unsigned char>(pattern[0])) && MatchesPattern(name, pattern);
    });
  }
  bool IsIdOrNumber(std::string_view remainingName) const {
    if (remainingName.find_first_not_of("0123456789") == std::string_view::npos || ids_.contains(remainingName) ||
        IsBuiltFromReference(remainingName))
      return true;
    const size_t suffixStart = remainingName.rfind('_');  // an id with a suffix, such as "Knight_2" or "Box_Gold_Open"
    return suffixStart != std::string_view::npos && suffixStart > 0 &&
           ids_.contains(remainingName.substr(0, suffixStart)) &&
           (names_.contains(remainingName.substr(suffixStart)) ||
            remainingName.find_first_not_of("0123456789", suffixStart + 1) == std::string_view::npos);
  }
  bool MatchesPattern(std::string_view name, std::string_view pattern) const {
    const size_t placeholder = pattern.find_first_of("{*");
    if (placeholder == std::string_view::npos)
      return name == pattern || (pattern.ends_with('_') && name.starts_with(pattern) &&
                                 name.find_first_not_of("0123456789", pattern.size()) == std::string_view::npos);
    if (!name.starts_with(pattern.substr(0, placeholder))) return false;
    const size_t end = pattern[placeholder] == '*' ? placeholder : pattern.find('}', placeholder);
    if (end == std::string_view::npos) return false;
    for (size_t to = placeholder + 1; to <= name.size(); ++to)
      if (MatchesPattern(name.substr(to), pattern.substr(end + 1)) &&
          IsIdOrNumber(name.substr(placeholder, to - placeholder)))
        return true;
    return false;
  }

  Names names_, patterns_, ids_;
};

// An awakening gives a skill other graphics, whose template has this suffix: "templates/skills/Knight_2_Upgrade".
std::string_view RemoveUpgradeSuffix(std::string_view name) {
  constexpr std::string_view suffix = "_Upgrade";
  const bool hasSuffix = name.starts_with("templates/skills/") && name.ends_with(suffix);
  return name.substr(0, name.size() - (hasSuffix ? suffix.size() : 0));
}

struct Asset {
  std::string kind, name, path;
  int line;
  std::vector<std::string> references = {};
  bool isUsed = false;
};

class UnusedAssets {
 public:
  UnusedAssets();
  std::vector<Asset> FindUnused();

 private:
  using TextVisitor = std::function<void(std::string_view)>;
  static void ForEachText(const DataNode& node, const TextVisitor& visit);
  Asset& Add(const char* kind, std::string name, const DataNode& node) {
    return assets_.emplace_back(Asset{kind, std::move(name), path_, node.line});
  }
  void AddFile(const std::string& name, const DataNode& root);
  void AddPictures(const std::string& folder, const DataNode& root);
  void AddClips(const std::string& name, const DataNode& root);

  std::string path_;  // the path of the file that is being read
  std::vector<Asset> assets_;
  std::set<std::string> pictures_;  // the names of all pictures, in lower case
  References references_;
};

// Calls the function for all texts in a node, and for the sounds that clips refer to by number.
void UnusedAssets::ForEachText(const DataNode& node, const TextVisitor& visit) {
  if (node.IsText()) visit(node.text);
  const DataNode *event = node.Find("name"), *number = node.Find("number");
  if (event && number && event->text == "PlaySound")
    visit(Name(SoundType(std::atoi(std::string(number->text).c_str()))));
  for (const DataNode& child : node) ForEachText(child, visit);
}

UnusedAssets::UnusedAssets() {
  for (const std::string& text : FindTextsInSource()) references_.AddText(text), references_.AddReferencedId(text);
  for (const std::string& id : FindIdsInSource()) references_.AddText(id), references_.AddReferencedId(id);
  // Newer tables may use any of these ids, so the texts and pictures of all of them are kept.
  for (const auto& ids : {MakeNames<CurrencyType>(""), MakeNames<MonsterType>(""), MakeNames<UpgradeAbilityType>(""),
                          MakeNames<EffectType>("")})
    for (const std::string& id : ids) references_.AddReferencedId(id);

  for (const std::string& name : FindAssetNames("")) {
    if (name.starts_with("samples/") || name.starts_with("clips/test/")) continue;  // not a part of the game
    path_ = GetAssetPath(name);
    if (const auto file = DataFile::Load(path_); file && file->Root()) AddFile(name, *file->Root());
  }
}

void UnusedAssets::AddFile(const std::string& name, const DataNode& root) {
  const size_t slash = name.find('/');
  const std::string folder = name.substr(0, slash == std::string::npos ? 0 : slash),
                    fileName = name.substr(folder.size() + !folder.empty());
  if (name == "tables/Table_Language") {
    for (const DataNode& list : root)
      for (const DataNode& row : list)
        if (const DataNode* key = row.Find("Key")) Add("text", std::string(key->text), row);
  } else if (folder == "art") {
    if (fileName.find('/') != std::string::npos) AddPictures(fileName.substr(0, fileName.find('/') + 1), root);
  } else if (folder == "clips") {
    AddClips(fileName, root);
  } else if (folder == "sounds") {
    const auto add = [&](const char* kind, std::string_view soundName, const DataNode& sound) {
      Asset& asset = Add(kind, std::string(soundName), sound);
      ForEachText(sound, [&](std::string_view text) { asset.references.emplace_back(text); });
    };
    const bool isSingleSound = fileName.find('/') != std::string::npos && !fileName.starts_with("effects/");
    if (isSingleSound) return add("sound", fileName.substr(fileName.find('/') + 1), root);
    for (const DataNode& sound : root) add(fileName == "instruments" ? "instrument" : "sound", sound.key, sound);
  } else if (folder.empty() || folder == "tables" || folder == "words") {
    if (name != "sound-settings")
      ForEachText(root,
                  [this](std::string_view text) { references_.AddText(text), references_.AddReferencedId(text); });
  } else {
    Asset& asset =
        Add(folder == "particles" ? "recipe of particles" : "template", folder == "particles" ? fileName : name, root);
    ForEachText(root, [&](std::string_view text) { asset.references.emplace_back(text); });
    ForEachNode(name,
                [&](const DataNode& node) {  // lists may contain ids, such as "lightingTemplates": ["morning", "night"]
                  if (node.IsText() && node.key.empty()) references_.AddReferencedId(node.text);
                });
  }
}

// A recipe refers to parts and to other pictures of its folder without the folder's name. So this adds all names that a
// text may mean.
void UnusedAssets::AddPictures(const std::string& folder, const DataNode& root) {
  for (const DataNode& recipe : root) {
    Asset& asset = Add("picture", folder + std::string(recipe.key), recipe);
    pictures_.insert(ToLower(asset.name));
    asset.references.push_back(asset.name);  // the clips of a figure have the same name
    ForEachText(recipe, [&](std::string_view text) {
      for (const std::string& prefix : {std::string(), folder, std::string("part/")})
        asset.references.push_back(prefix + std::string(text));
    });
  }
}

void UnusedAssets::AddClips(const std::string& name, const DataNode& root) {
  const auto add = [&](const std::string& clip, const DataNode& node, const DataNode& content) {
    Asset& asset = Add("clip", clip, node);
    ForEachText(content, [&](std::string_view text) {
      asset.references.push_back((text.starts_with('#') ? name : "") + std::string(text));
    });
  };
  const DataNode *clips = root.Find("clips"), *states = root.Find("states");
  if (clips)
    for (const DataNode& clip : *clips) add(name + "#" + std::string(clip.key), clip, clip);
  if (states || !clips) add(name, root, states ? *states : root);
}

std::vector<Asset> UnusedAssets::FindUnused() {
  for (bool hasChanged = true; hasChanged;) {
    hasChanged = false;
    for (Asset& asset : assets_) {
      const bool isKept = std::ranges::any_of(keptPrefixes, [&](auto kept) { return asset.name.starts_with(kept); });
      if (asset.isUsed || !(isKept || references_.IsReferenced(RemoveUpgradeSuffix(asset.name)))) continue;
      asset.isUsed = hasChanged = true;
      for (const std::string& text : asset.references) {
        if (asset.kind == "picture" && !pictures_.contains(ToLower(text))) continue;
        references_.AddText(text);
      }
    }
  }
  std::vector<Asset> unusedAssets;
  std::ranges::copy_if(assets_, std::back_inserter(unusedAssets), [](const Asset& asset) { return !asset.isUsed; });
  return unusedAssets;
}
}  // namespace

void CheckUnusedAssets() {
  if (!HasSource()) return;
  for (const Asset& asset : UnusedAssets().FindUnused())
    LogError("{}:{}: nothing uses the {} \"{}\"", asset.path, asset.line, asset.kind, asset.name);
}

void CheckRemovedTexts(const std::string& releasedTables) {
  if (!HasSource()) return;
  std::set<std::string_view> newTexts;
  const auto newFile = DataFile::Load(GetAssetPath("tables/Table_Language"));
  if (!newFile || !newFile->Root()) return;
  for (const DataNode& list : *newFile->Root())
    for (const DataNode& row : list) newTexts.insert(GetText(row, "Key"));
  // Searches the released tables, too: texts that only their rows use can be removed together with these rows.
  const std::string previousFolder = std::exchange(TableFolder(), releasedTables);
  for (const Asset& asset : UnusedAssets().FindUnused())
    if (asset.kind == "text" && !newTexts.contains(asset.name))
      LogError("{}:{}: the new tables lack the text \"{}\": keep it, if the pack is urgent", asset.path, asset.line,
               asset.name);
  TableFolder() = previousFolder;
}
