#include "engine/files/settings.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace {
bool IsMap(const DataFile& file) { return file.Root() && file.Root()->IsMap(); }

// Returns the text of a settings file with one more value, directly after the opening bracket. A bracket in a comment
// is skipped: the result is parsed to check that the value can be found.
std::string InsertValue(const std::string& text, std::string_view name, std::string_view value) {
  DataWriter member;
  member.Key(name);
  member.Text(value);
  const std::string line = "\n  " + member.TakeJson() + ",";
  for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at + 1)) {
    std::string longer = text;
    longer.insert(at + 1, line);
    const auto file = DataFile::Parse(longer, "", DataStyle::Save);
    if (IsMap(*file) && file->Root()->Find(name)) return longer;
  }
  return text;
}
}  // namespace

Settings& Settings::Get() {
  static Settings settings;
  return settings;
}

void Settings::Open(const std::string& path) {
  path_ = path;
  reportedNames_.clear();
  std::string error;
  const std::optional<std::string> text = ReadFile(path, &error);
  text_ = text.value_or("{\n}\n");
  file_ = DataFile::Parse(text_, path);
  isValid_ = error.empty() && IsMap(*DataFile::Parse(text_, path, DataStyle::Save));
  if (!error.empty()) LogError("{}: {}", path, error);
  if (file_->Root() && !IsMap(*file_)) file_->Root()->ReportError("expected {...}");
}

const DataNode* Settings::Find(std::string_view name) const {
  return file_ && IsMap(*file_) ? file_->Root()->Find(name) : nullptr;
}

void Settings::ReportUnknownNames(std::span<const std::string_view> knownNames) const {
  if (!file_ || !IsMap(*file_)) return;
  std::set<std::string_view> foundNames;
  for (const DataNode& member : *file_->Root()) {
    if (std::ranges::find(knownNames, member.key) == knownNames.end())
      LogWarning("{}:{}: nobody reads \"{}\"", path_, member.line, member.key);
    else if (!foundNames.insert(member.key).second)
      LogWarning("{}:{}: \"{}\" stands twice, and only the first one counts", path_, member.line, member.key);
  }
}

bool Settings::Add(std::string_view name, std::string_view value) {
  if (path_.empty()) return false;  // Open hasn't been called
  // The file may have been edited since it was opened. These changes are kept, but used only after the next start. Only
  // if the missing setting was added meanwhile, its value is used at once.
  std::string error;
  const std::string currentText = ReadFile(path_, &error).value_or(text_);
  const auto file = DataFile::Parse(currentText, path_, DataStyle::Save);
  const bool isDamaged = !isValid_ || !error.empty() || !IsMap(*file);
  if (isDamaged || Has(name)) {
    LogError("{}: \"{}\" can't be added to {}", path_, name,
             isDamaged ? "a damaged file" : "a file that already has it");
    return false;
  }
  std::string added(value);
  const DataNode* existing = file->Root()->Find(name);
  if (existing && !Read(added, *existing, DataStyle::Save)) return false;
  if (!existing) error = ReplaceFile(path_, InsertValue(currentText, name, added));
  if (!error.empty()) LogError("{}: can't be written: {}", path_, error);
  text_ = InsertValue(text_, name, added);
  file_ = DataFile::Parse(text_, path_, DataStyle::Save);
  return error.empty();
}
