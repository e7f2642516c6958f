/*
 * Keeps the settings file in memory as text and as a parsed tree, and can add a setting to both
 * the file and the memory. Open must come first, because it sets the path and the tree that
 * lookups and additions need. An addition reads the file again and inserts the setting into the
 * text on disk and the loaded text separately. So edits made since Open stay on disk, but don't
 * change the settings in use.
 */
#include "engine/files/settings.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace {
bool IsMap(const DataFile& file) { return file.Root() && file.Root()->IsMap(); }

// Inserts a setting at the start of a settings file. Returns the new text of the file.
std::string InsertSetting(const std::string& fileText, std::string_view name, std::string_view value) {
  DataWriter settingWriter;
  settingWriter.Key(name);
  settingWriter.Text(value);
  const std::string line = "\n  " + settingWriter.TakeJson() + ",";
  // A brace in a comment before the map is no place for a setting. So each brace is tried in turn
  // until the parsed result has the name at its top level. If none fits, the text is returned
  // unchanged.
  for (size_t bracePosition = fileText.find('{'); bracePosition != std::string::npos;
       bracePosition = fileText.find('{', bracePosition + 1)) {
    std::string newFileText = fileText;
    newFileText.insert(bracePosition + 1, line);
    const auto newFile = DataFile::Parse(newFileText, "", DataSource::Save);
    const bool isBraceInComment = !IsMap(*newFile) || !newFile->Root()->Find(name);
    if (!isBraceInComment) return newFileText;
  }
  return fileText;
}
}  // namespace

Settings& Settings::Get() {
  static Settings settings;
  return settings;
}

void Settings::Open(const std::string& path) {
  path_ = path;
  namesWithLoggedError_.clear();
  std::string error;
  const std::optional<std::string> text = ReadFile(path, &error);
  // A missing file acts like an empty map and counts as valid, so a setting can still be added.
  loadedText_ = text.value_or("{\n}\n");
  loadedFile_ = DataFile::Parse(loadedText_, path);
  // This second, strict parse only decides whether the file is valid. Values come from the first
  // one.
  isFileValid_ = error.empty() && IsMap(*DataFile::Parse(loadedText_, path, failOnAnyError));
  if (!error.empty()) LogError("{}: {}", path, error);
  if (loadedFile_->Root() && !IsMap(*loadedFile_)) loadedFile_->Root()->ReportError("expected {...}");
}

const DataNode* Settings::Find(std::string_view name) const {
  return loadedFile_ && IsMap(*loadedFile_) ? loadedFile_->Root()->Find(name) : nullptr;
}

void Settings::ReportUnknownAndRepeatedNames(std::span<const std::string_view> knownNames) const {
  if (!loadedFile_ || !IsMap(*loadedFile_)) return;
  std::set<std::string_view> foundNames;
  for (const DataNode& member : *loadedFile_->Root()) {
    if (std::ranges::find(knownNames, member.key) == knownNames.end())
      LogWarning("{}:{}: there is no setting \"{}\"", path_, member.line, member.key);
    else if (!foundNames.insert(member.key).second)
      LogWarning("{}:{}: \"{}\" occurs twice, and only the first value is used", path_, member.line, member.key);
  }
}

bool Settings::AddMissingSetting(std::string_view name, std::string_view valueIfNotOnDisk) {
  if (path_.empty()) return false;  // Open hasn't been called
  // Reads the file again, because the player may have edited the file while the game runs.
  std::string error;
  // If the file has been deleted since Open, the loaded text takes its place and is written back
  // with the new setting.
  const std::string textOnDisk = ReadFile(path_, &error).value_or(loadedText_);
  const auto fileOnDisk = DataFile::Parse(textOnDisk, path_, failOnAnyError);
  const bool isDamaged = !isFileValid_ || !error.empty() || !IsMap(*fileOnDisk);
  const bool isAlreadyLoaded = Has(name);
  if (isDamaged || isAlreadyLoaded) {
    LogError("{}: \"{}\" can't be added to {}", path_, name,
             isDamaged ? "a damaged file" : "a file that already has it");
    return false;
  }
  std::string valueInFile(valueIfNotOnDisk);
  const DataNode* settingOnDisk = fileOnDisk->Root()->Find(name);
  // A value that is already on disk wins over the caller's, and the file isn't written.
  if (settingOnDisk && !Read(valueInFile, *settingOnDisk, failOnAnyError)) return false;
  if (!settingOnDisk) error = ReplaceFile(path_, InsertSetting(textOnDisk, name, valueInFile));
  if (!error.empty()) LogError("{}: can't be written: {}", path_, error);
  // Even if writing failed, the value is usable until the next Open, though the result is false.
  loadedText_ = InsertSetting(loadedText_, name, valueInFile);
  loadedFile_ = DataFile::Parse(loadedText_, path_, failOnAnyError);
  return error.empty();
}
