#include "engine/files/settings.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace {
bool IsMap(const DataFile& file) { return file.Root() && file.Root()->IsMap(); }
}  // namespace

Settings& Settings::Get() {
  static Settings settings;
  return settings;
}

void Settings::Open(const std::string& path) {
  path_ = path;
  complained_.clear();
  std::string error;
  const std::optional<std::string> text = ReadFile(path, &error);
  text_ = text.value_or("{\n}\n");
  file_ = DataFile::Parse(text_, path);
  isWhole_ = error.empty() && IsMap(*DataFile::Parse(text_, path, DataStyle::Save));
  if (!error.empty()) LogError("{}: {}", path, error);
  if (file_->Root() && !IsMap(*file_)) file_->Root()->Complain("expected {...}");
}

const DataNode* Settings::Find(std::string_view name) const {
  return file_ && IsMap(*file_) ? file_->Root()->Find(name) : nullptr;
}

void Settings::ReportStray(std::span<const std::string_view> known) const {
  if (!file_ || !IsMap(*file_)) return;
  std::set<std::string_view> seen;
  for (const DataNode& member : *file_->Root()) {
    if (std::ranges::find(known, member.key) == known.end())
      LogWarning("{}:{}: nobody reads \"{}\"", path_, member.line, member.key);
    else if (!seen.insert(member.key).second)
      LogWarning("{}:{}: \"{}\" stands twice, and only the first one counts", path_, member.line, member.key);
  }
}

bool Settings::Add(std::string_view name, std::string_view value) {
  if (!isWhole_ || Has(name)) {
    LogError("{}: \"{}\" can't be added to {}", path_, name, isWhole_ ? "what has it already" : "a broken file");
    return false;
  }
  DataWriter line;
  line.Key(name);
  line.Text(value);
  const std::string member = "\n  " + line.Take() + ",";
  // It goes behind the first bracket that isn't part of a comment.
  for (size_t at = text_.find('{'); at != std::string::npos; at = text_.find('{', at + 1)) {
    std::string text = text_;
    text.insert(at + 1, member);
    auto file = DataFile::Parse(text, path_, DataStyle::Save);
    if (!IsMap(*file) || !file->Root()->Find(name)) continue;
    const std::string error = ReplaceFile(path_, text);
    if (!error.empty()) LogError("{}: can't be written: {}", path_, error);
    text_ = std::move(text);
    file_ = std::move(file);
    return error.empty();
  }
  return false;
}
