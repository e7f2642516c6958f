#include "engine/files/settings.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace {
bool IsMap(const DataFile& file) { return file.Root() && file.Root()->IsMap(); }

// A whole file's text with one more value, which goes behind the first bracket that isn't part of a comment.
std::string With(const std::string& text, std::string_view name, std::string_view value) {
  DataWriter line;
  line.Key(name);
  line.Text(value);
  const std::string member = "\n  " + line.Take() + ",";
  for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at + 1)) {
    std::string longer = text;
    longer.insert(at + 1, member);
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
  isWhole_ = error.empty() && IsMap(*DataFile::Parse(text_, path, DataStyle::Save));
  if (!error.empty()) LogError("{}: {}", path, error);
  if (file_->Root() && !IsMap(*file_)) file_->Root()->ReportError("expected {...}");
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
  if (path_.empty()) return false;  // no file was opened
  // People may have written into the file since it was opened. Their lines stay, and count from the next start on, but
  // for the one that is missing here.
  std::string error;
  const std::string there = ReadFile(path_, &error).value_or(text_);
  const auto file = DataFile::Parse(there, path_, DataStyle::Save);
  const bool isBroken = !isWhole_ || !error.empty() || !IsMap(*file);
  if (isBroken || Has(name)) {
    LogError("{}: \"{}\" can't be added to {}", path_, name, isBroken ? "a broken file" : "what has it already");
    return false;
  }
  std::string added(value);
  const DataNode* written = file->Root()->Find(name);
  if (written && !Read(added, *written, DataStyle::Save)) return false;
  if (!written) error = ReplaceFile(path_, With(there, name, added));
  if (!error.empty()) LogError("{}: can't be written: {}", path_, error);
  text_ = With(text_, name, added);
  file_ = DataFile::Parse(text_, path_, DataStyle::Save);
  return error.empty();
}
