#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <sstream>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/files/assets.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "tables/palette.h"
#include "tables/profile.h"
#include "tools/balance/curves.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
void EachNumber(const DataNode& node, const std::function<void(const DataNode&, double)>& visit) {
  if (node.kind == DataNode::Kind::Number) visit(node, std::atof(std::string(node.text).c_str()));
  if (node.IsList())
    for (const DataNode& inner : node) EachNumber(inner, visit);
}

void CheckValues(const DataNode& node, double most) {
  std::set<std::string_view> names;
  for (const DataNode& inner : node) {
    if (node.IsMap() && !names.insert(inner.key).second)
      inner.ReportError(fmt::format("\"{}\" stands there already: only one of them counts", inner.key));
    if (inner.kind == DataNode::Kind::Number && std::abs(std::atof(std::string(inner.text).c_str())) > most)
      inner.ReportError(fmt::format("{} is out of all proportion", inner.text));
    CheckValues(inner, most);
  }
}

// In these folders whatever stands there says something.
void CheckEmpty(const DataNode& node) {
  if ((node.IsMap() || node.IsList()) && node.Count() == 0 && node.key != "tracks")
    node.ReportError(fmt::format("\"{}\" is empty", node.key));
  for (const DataNode& inner : node) CheckEmpty(inner);
}

// What makes sense stands beside the reader (RANGES). Where members have many readers, their names tell.
struct NamedRange {
  std::string_view ending;
  double least, most;
};
constexpr NamedRange kOfPictures[] = {
    {"scale", 0.01, 100}, {"outline", 0, 100}, {"size", 1, 10000}, {"repeat", 1, 500}, {"jitter", 0, 1000}};
constexpr NamedRange kOfObjects[] = {
    {"time", 0, 60}, {"Time", 0, 60}, {"delay", 0, 60}, {"Delay", 0, 60}, {"size", 0, 1e5}};

void CheckNumbers(const DataNode& node, std::span<const NamedRange> ranges) {
  for (const auto& [ending, least, most] : ranges)
    if (node.key.ends_with(ending))
      EachNumber(node, [&](const DataNode& number, double amount) {
        if (amount < least || amount > most)
          number.ReportError(fmt::format("\"{}\" is {}: it goes from {} to {}", node.key, number.text, least, most));
      });
  for (const DataNode& inner : node) CheckNumbers(inner, ranges);
}

void CheckRecipe(const DataNode& node) {
  // In "circle 0 0 5x8" the last word is no number. Between numbers of a path its letters may stand.
  std::istringstream words(node.key.empty() ? std::string(node.text) : "");
  for (std::string word; words >> word;)
    if (std::string_view("-.0123456789").find(word[0]) != std::string_view::npos &&
        word.find_first_not_of("-+.,0123456789MmLlHhVvCcSsQqTtAaZzEe") != std::string::npos)
      node.ReportError(fmt::format("\"{}\" is no number", word));
  for (const DataNode& inner : node) CheckRecipe(inner);
}

// Which templates and layouts take in others. One that is missing would be missed wherever these are used.
class Uses {
 public:
  void Read(const std::string& name, const DataNode& node) {
    if (node.key == "use" && node.IsText()) files_[name].push_back({std::string(node.text), node.line});
    for (const DataNode& inner : node) Read(name, inner);
  }
  void Check(const std::vector<std::string>& names) {
    for (const auto& [name, uses] : files_)
      for (const auto& [used, line] : uses)
        if (!std::ranges::binary_search(names, used))
          LogError("{}:{}: there is no file \"{}\" to use{}", PathOf(name), line, used,
                   DidYouMean(used, {names.begin(), names.end()}));
    for (const auto& [name, uses] : files_) Follow(name);
  }

 private:
  struct Use {
    std::string name;
    int line;
  };
  void Follow(const std::string& name) {
    open_.push_back(name);
    for (const auto& [used, line] : files_[name])
      if (std::ranges::find(open_, used) != open_.end())
        LogError("{}:{}: \"{}\" would use itself", PathOf(name), line, used);
      else if (files_.contains(used) && !done_.contains(used))
        Follow(used);
    done_.insert(name);
    open_.pop_back();
  }
  std::map<std::string, std::vector<Use>> files_;
  std::vector<std::string> open_;
  std::set<std::string> done_;
};

// What somebody puts here in the hope that the game takes it.
void CheckStrays(const std::vector<std::string>& names) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(AssetPath(""))) {
    const std::string file = entry.path().filename().string();
    const bool isOurs = entry.path().extension() == ".json" || file == "README.md";
    if (entry.is_regular_file() && !isOurs && file[0] != '.' && file.back() != '~')
      LogError("{}:1: nothing reads this: whatever the game takes from here is a .json", entry.path().string());
  }
  for (const std::string& name : names)
    if (const std::string_view folder = "tables/";
        name.starts_with(folder) && name != "tables/GameConfigManager" &&
        std::ranges::find(TableKind::All(), name.substr(folder.size()), &TableKind::name) == TableKind::All().end())
      LogError("{}:1: the game has no table of this name", PathOf(name));
}

void CheckRudeWords() {
  std::vector<std::string> words;
  const auto file = DataFile::Load(PathOf("words/rude"));
  if (!file || !file->Root() || !Read(words, *file->Root())) return;
  for (const DataNode& node : *file->Root()) {
    const size_t letters = node.text.size() - size_t(std::count(node.text.begin(), node.text.end(), ' '));
    if (letters < 2) node.ReportError(fmt::format("\"{}\" would hide letters in nearly every name", node.text));
  }
}
}  // namespace

void CheckFiles() {
  const std::vector<std::string> names = AssetNames("");
  Uses uses;
  for (const std::string& name : names) {
    const auto file = DataFile::Load(PathOf(name));
    const bool isTable = name.starts_with("tables/");  // whose numbers may grow, and have limits of their own
    if (!file || !file->Root()) continue;
    CheckValues(*file->Root(), isTable ? 1e15 : 1e5);
    if (name.starts_with("art/")) CheckRecipe(*file->Root()), CheckNumbers(*file->Root(), kOfPictures);
    for (const char* folder : {"layouts/", "samples/", "templates/", "ui/"})
      if (name.starts_with(folder)) uses.Read(name, *file->Root()), CheckNumbers(*file->Root(), kOfObjects);
    for (const char* folder : {"art/", "clips/", "particles/", "sounds/"})
      if (name.starts_with(folder)) CheckEmpty(*file->Root());
  }
  uses.Check(names);
  CheckStrays(names);
  CheckKnobs();
}

void CheckKnobs() {
  if (const auto curves = DataFile::Load(Curves::Path()); curves && curves->Root()) CheckValues(*curves->Root(), 1e9);
}

// Those that only one part of the game reads.
void CheckSingleFiles() {
  CheckRudeWords();
  TierColor({}), ElementColor({});  // which read their colours
  SoundManager sounds;
  if (const auto file = DataFile::Load(PathOf("sound-settings")); file && file->Root()) Read(sounds, *file->Root());
  World world;
  Object& canvas = world.Root().AddChild("Canvas");
  canvas.Add<Canvas>();
  Label& name = canvas.AddChild("Name").Add<Label>();
  Entries effects;
  EachNode("name-effects", [&](const DataNode& node) {
    if (node.IsMap() && !node.key.empty()) effects.Add(std::string(node.key), PathOf("name-effects"), node.line);
  });
  for (const TableProfileDecorateData& effect : Table_Profile::Instance()->Name) {
    if (effect.Index == 0) continue;  // a plain name
    SpriteManager::GetNameEffect(effect.ProfileID, name);
    if (!effects.Has(effect.ProfileID)) effects.Miss(effect.ProfileID, fmt::format("{} is missing", effect.ProfileID));
  }
}
