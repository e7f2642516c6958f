/*
 * Checks the asset files as plain data trees, before anything is known about their meaning.
 * CheckFiles loads each file once and chooses the checks by its folder: keys and numbers for all,
 * recipes for pictures, ranges for pictures and objects, and empty values where they mean nothing.
 * Meanwhile it collects the `use` keys in a UseGraph, which can only be checked after the last
 * file has been read. CheckSingleFiles is separate and reads a few files through the code that the
 * game itself uses for them.
 */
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
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

namespace {
// Visits the node itself or, for a list such as [10, 20], each number in it. Numbers inside a map
// aren't visited, because they have keys of their own.
void ForEachNumber(const DataNode& node, const std::function<void(const DataNode&, double)>& visit) {
  if (node.kind == DataNode::Kind::Number) visit(node, std::atof(std::string(node.text).c_str()));
  if (node.IsList())
    for (const DataNode& child : node) ForEachNumber(child, visit);
}

// The names are collected per map, so the same key may occur in different maps. The limit applies
// to the absolute value, so -2e5 is too large where `max` is 1e5.
void CheckKeysAndNumbers(const DataNode& node, double max) {
  std::set<std::string_view> names;
  for (const DataNode& child : node) {
    if (node.IsMap() && !names.insert(child.key).second)
      child.ReportError(fmt::format("\"{}\" exists already: only one of them is used", child.key));
    if (child.kind == DataNode::Kind::Number && std::abs(std::atof(std::string(child.text).c_str())) > max)
      child.ReportError(fmt::format("{} is far too large", child.text));
    CheckKeysAndNumbers(child, max);
  }
}

// Only called for folders in which an empty value has no meaning.
void ReportEmptyValues(const DataNode& node) {
  // An empty "tracks" is the one exception.
  if ((node.IsMap() || node.IsList()) && node.CountChildren() == 0 && node.key != "tracks")
    node.ReportError(fmt::format("\"{}\" is empty", node.key));
  for (const DataNode& child : node) ReportEmptyValues(child);
}

// The allowed numbers for keys with these suffixes, in all files of a kind. Ranges of other settings are defined next
// to the code that reads them (RANGES).
struct NamedRange {
  // Compared with the end of the key, and case matters: "startDelay" falls under "Delay" but not
  // under "delay", hence both spellings in the lists.
  std::string_view keySuffix;
  double min, max;
};
constexpr NamedRange pictureRanges[] = {
    {"scale", 0.01, 100}, {"outline", 0, 100}, {"size", 1, 10000}, {"repeat", 1, 500}, {"jitter", 0, 1000}};
constexpr NamedRange objectRanges[] = {{"time", 0, 60},    {"Time", 0, 60},          {"TimeInClip", 0, 60},
                                       {"Seconds", 0, 60}, {"secondsPerRun", 0, 60}, {"delay", 0, 60},
                                       {"Delay", 0, 60},   {"size", 0, 1e5}};

// A key whose value is a list has each of its numbers checked, and the error names the key. Both
// limits are allowed values themselves.
void CheckNumbers(const DataNode& node, std::span<const NamedRange> ranges) {
  for (const auto& [keySuffix, min, max] : ranges)
    if (node.key.ends_with(keySuffix))
      ForEachNumber(node, [&](const DataNode& number, double amount) {
        if (amount < min || amount > max)
          number.ReportError(fmt::format("\"{}\" is {}: it must be from {} to {}", node.key, number.text, min, max));
      });
  for (const DataNode& child : node) CheckNumbers(child, ranges);
}

void CheckRecipe(const DataNode& node) {
  // Finds words such as "5x8" in "circle 0 0 5x8". Words of a path may contain its letters.
  std::istringstream words(node.key.empty() ? std::string(node.text) : "");
  // Only words that begin like a number are examined. "5x8" begins with a digit and has an "x", so
  // it is reported, while "10,20L30" passes as part of a path. Nodes with a key have no words
  // here.
  for (std::string word; words >> word;)
    if (std::string_view("-.0123456789").find(word[0]) != std::string_view::npos &&
        word.find_first_not_of("-+.,0123456789MmLlHhVvCcSsQqTtAaZzEe") != std::string::npos)
      node.ReportError(fmt::format("\"{}\" is no number", word));
  for (const DataNode& child : node) CheckRecipe(child);
}

// The `use` keys of all templates and layouts. Reports missing files and templates that use themselves here, because
// each file that uses them would report them again.
class UseGraph {
 public:
  // Must be called for all files before Check, because a cycle may lead through any of them. The
  // line is kept for the error messages.
  void Read(const std::string& name, const DataNode& node) {
    if (node.key == "use" && node.IsText()) files_[name].push_back({std::string(node.text), node.line});
    for (const DataNode& child : node) Read(name, child);
  }
  // `names` must be sorted, because it is searched with binary_search.
  void Check(const std::vector<std::string>& names) {
    for (const auto& [name, useGraph] : files_)
      for (const auto& [usedFile, line] : useGraph)
        if (!std::ranges::binary_search(names, usedFile))
          LogError("{}:{}: there is no file \"{}\" to use{}", GetAssetPath(name), line, usedFile,
                   GetSuggestionText(usedFile, {names.begin(), names.end()}));
    for (const auto& [name, useGraph] : files_) FindCycles(name);
  }

 private:
  struct Use {
    std::string name;
    int line;
  };
  // Follows the `use` keys depth first. If a uses b and b uses a, the walk from a reaches b with
  // the chain a, b, finds a in it, and reports the line in b. The later walk from b stops at a,
  // which is already checked. The name must be a key of files_, or the lookup would add it.
  void FindCycles(const std::string& name) {
    currentChain_.push_back(name);
    for (const auto& [usedFile, line] : files_[name])
      if (std::ranges::find(currentChain_, usedFile) != currentChain_.end())
        LogError("{}:{}: \"{}\" would use itself", GetAssetPath(name), line, usedFile);
      else if (files_.contains(usedFile) && !checkedFiles_.contains(usedFile))
        FindCycles(usedFile);
    // Marked only after everything below it has been followed, so files that many others use
    // aren't walked again from each of them.
    checkedFiles_.insert(name);
    currentChain_.pop_back();
  }
  // Has only files with at least one `use` key. A file that isn't here uses nothing, so the search
  // ends there.
  std::map<std::string, std::vector<Use>> files_;
  // The files from the start of the walk down to the current one. Each call removes its own name
  // at the end, so using a file twice side by side isn't taken for a cycle.
  std::vector<std::string> currentChain_;
  std::set<std::string> checkedFiles_;
};

// Reports files that the game doesn't load.
void CheckUnknownFiles(const std::vector<std::string>& names) {
  // Walks through the folder itself, because FindAssetNames wouldn't list files of other types.
  // Hidden files and backups of editors, which end with "~", are ignored.
  for (const auto& entry : std::filesystem::recursive_directory_iterator(AssetPath(""))) {
    const std::string file = entry.path().filename().string();
    const bool isKnownType = entry.path().extension() == ".json" || file == "README.md";
    if (entry.is_regular_file() && !isKnownType && file[0] != '.' && file.back() != '~')
      LogError("{}:1: the game doesn't load this file: it only loads .json files", entry.path().string());
  }
  // "tables/GameConfigManager" is accepted although it is no TableKind.
  for (const std::string& name : names)
    if (const std::string_view folder = "tables/";
        name.starts_with(folder) && name != "tables/GameConfigManager" &&
        std::ranges::find(TableKind::All(), name.substr(folder.size()), &TableKind::name) == TableKind::All().end())
      LogError("{}:1: the game has no table of this name", GetAssetPath(name));
}

void CheckRudeWords() {
  std::vector<std::string> words;
  const auto file = DataFile::Load(GetAssetPath("words/rude"));
  // The words are read only to see whether the file has the right form; the loop then uses the
  // nodes, because they know their lines.
  if (!file || !file->Root() || !Read(words, *file->Root())) return;
  for (const DataNode& node : *file->Root()) {
    // Spaces don't count as letters: "a " has one and is reported, "a b" has two and passes.
    const size_t letterCount = node.text.size() - size_t(std::count(node.text.begin(), node.text.end(), ' '));
    if (letterCount < 2)
      node.ReportError(fmt::format("\"{}\" is too short: it would hide letters in nearly every name", node.text));
  }
}
}  // namespace

void CheckFiles() {
  const std::vector<std::string> names = FindAssetNames("");
  UseGraph useGraph;
  for (const std::string& name : names) {
    const auto file = DataFile::Load(GetAssetPath(name));
    // Numbers in tables may be large; ranges.h and the TableCheck limit them.
    const bool isTable = name.starts_with("tables/");
    // A file that can't be loaded is skipped here, so the other files are still checked in the
    // same run.
    if (!file || !file->Root()) continue;
    CheckKeysAndNumbers(*file->Root(), isTable ? 1e15 : 1e5);
    if (name.starts_with("art/")) CheckRecipe(*file->Root()), CheckNumbers(*file->Root(), pictureRanges);
    for (const char* folder : {"layouts/", "samples/", "templates/", "ui/"})
      if (name.starts_with(folder)) useGraph.Read(name, *file->Root()), CheckNumbers(*file->Root(), objectRanges);
    for (const char* folder : {"art/", "clips/", "particles/", "sounds/"})
      if (name.starts_with(folder)) ReportEmptyValues(*file->Root());
  }
  useGraph.Check(names);
  CheckUnknownFiles(names);
  CheckCurvesFile();
}

// The curves aren't among the assets that CheckFiles walks through, so they need this call and
// have a limit of their own.
void CheckCurvesFile() {
  if (const auto curves = DataFile::Load(Curves::Path()); curves && curves->Root())
    CheckKeysAndNumbers(*curves->Root(), 1e9);
}

// Checks files that only one part of the game loads.
void CheckSingleFiles() {
  CheckRudeWords();
  TierColor({}), ElementColor({});  // these calls report missing colours
  // Only a target to read into: what counts are the errors that Read reports.
  SoundManager sounds;
  if (const auto file = DataFile::Load(GetAssetPath("sound-settings")); file && file->Root())
    Read(sounds, *file->Root());
  World world;
  // GetNameEffect needs a real label to work on, so a small world with a canvas is built for it.
  Object& canvas = world.Root().AddChild("Canvas");
  canvas.Add<Canvas>();
  Label& name = canvas.AddChild("Name").Add<Label>();
  // Collects the keys of the maps in the file with their lines, so that a missing effect can be
  // reported in the file where it belongs.
  NameIndex effects;
  ForEachNode("name-effects", [&](const DataNode& node) {
    if (node.IsMap() && !node.key.empty()) effects.Add(std::string(node.key), GetAssetPath("name-effects"), node.line);
  });
  for (const TableProfileDecorateData& effect : Table_Profile::Instance()->Name) {
    if (effect.Index == 0) continue;  // the name without an effect
    SpriteManager::GetNameEffect(effect.ProfileID, name);
    if (!effects.Has(effect.ProfileID))
      effects.ReportMissing(effect.ProfileID, fmt::format("{} is missing", effect.ProfileID));
  }
}
