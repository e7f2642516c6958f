#include "playerdata/saving/save_load.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "playerdata/saving/aes256_cipher.h"

namespace {
constexpr size_t keySize = 32;
std::string CreateKey() { return ToBase64(RandomBytes(keySize * 3 / 4)); }

// A file with the key and its checksum, in one line.
struct KeyFile {
  std::string path, key = {}, error = {};
  bool exists = false;

  explicit KeyFile(std::string name) : path(std::move(name)) {
    const std::optional<std::string> line = ReadFile(path, &error);
    exists = line || !error.empty();
    if (line && *line == MakeLine(line->substr(0, keySize))) key = line->substr(0, keySize);
  }
  void Write(const std::string& newKey) {
    if (key == newKey || !error.empty()) return;
    if (exists) error = MoveFile(path, UnreadableFileName(path));
    if (error.empty()) error = ReplaceFile(path, MakeLine(newKey));
    if (!error.empty()) error = path + ": " + error;
  }
  static std::string MakeLine(const std::string& key) { return fmt::format("{} {:08x}\n", key, Crc32(key)); }
};

std::string UnreadableEntryName(const std::string& name, int number) {
  return name + ".kept" + (number > 1 ? fmt::format("-{}", number) : "");
}
int CountUnreadableEntries(const std::string& name) {
  int count = 0;
  while (Store::Get().Has(UnreadableEntryName(name, count + 1))) ++count;
  return count;
}
}  // namespace

// ---- data that only a newer build knows ----

namespace {
using Kind = DataType::Kind;

const DataType::Field* FindField(const DataType& record, std::string_view name) {
  const auto found = std::ranges::find_if(
      record.fields, [name](const DataType::Field& field) { return IsEqualIgnoringCase(field.name, name); });
  return found == record.fields.end() ? nullptr : &*found;
}

bool HasMember(const DataType& type, std::string_view name) {
  if (type.kind == Kind::Record) return FindField(type, name);
  if (type.key().kind != Kind::Enum) return true;
  return type.key().names->FindValue(name) || name.find_first_not_of("-0123456789") == std::string_view::npos;
}

// Returns the type of `member` if it is a map, else null. Only maps are merged with the data of a newer build, but not
// records: a record may belong to another item since then.
const DataType* FindMapType(const DataType& type, const DataNode& member) {
  const DataType::Field* field = type.kind == Kind::Record ? FindField(type, member.key) : nullptr;
  const DataType* inner = type.kind == Kind::Map ? &type.element() : field ? &field->type() : nullptr;
  return inner && inner->kind == Kind::Map && member.IsMap() ? inner : nullptr;
}

bool HasAllMembers(const DataType& type, const DataNode& node) {
  for (const DataNode& member : node) {
    const DataType* inner = FindMapType(type, member);
    if (!HasMember(type, member.key) || (inner && !HasAllMembers(*inner, member))) return false;
  }
  return true;
}

void Copy(const DataNode& node, DataWriter& writer) {
  switch (node.kind) {
    case DataNode::Kind::Null: return writer.RawJson("null");
    case DataNode::Kind::False: return writer.Bool(false);
    case DataNode::Kind::True: return writer.Bool(true);
    case DataNode::Kind::Number: return writer.RawJson(node.text);
    case DataNode::Kind::Text: return writer.Text(node.text);
    case DataNode::Kind::List:
      writer.BeginList();
      for (const DataNode& element : node) Copy(element, writer);
      return writer.EndList();
    case DataNode::Kind::Map:
      writer.BeginMap();
      for (const DataNode& member : node) writer.Key(member.key), Copy(member, writer);
      return writer.EndMap();
  }
}

void WriteMerged(const DataType& type, const DataNode& present, const DataNode& newer, DataWriter& writer) {
  writer.BeginMap();
  for (const DataNode& member : present) {
    writer.Key(member.key);
    const DataType* inner = FindMapType(type, member);
    const DataNode* newerMap = inner ? newer.Find(member.key) : nullptr;
    newerMap && newerMap->IsMap() ? WriteMerged(*inner, member, *newerMap, writer) : Copy(member, writer);
  }
  for (const DataNode& member : newer)  // PROPERTIES of `newer` are in `present` already
    if (!HasMember(type, member.key) && !present.Find(member.key)) writer.Key(member.key), Copy(member, writer);
  writer.EndMap();
}
}  // namespace

bool ReadPart(const SaveInfo& info, SaveData* part, std::string json) {
  const auto file = DataFile::Parse(json, std::string(info.name), DataStyle::Save);
  const DataNode* root = file->Root();
  if (!root || !root->IsMap() || !info.read(part, *root)) return false;
  if (part && !HasAllMembers(info.type, *root)) part->unknownJson_ = std::move(json);
  return true;
}

std::string WritePart(const SaveInfo& info) {
  std::string json = info.write(info.UserSaveData);
  const std::string& unknownJson = info.UserSaveData.unknownJson_;
  if (unknownJson.empty()) return json;
  const auto present = DataFile::Parse(std::move(json), "", DataStyle::Save),
             newer = DataFile::Parse(unknownJson, "", DataStyle::Save);
  DataWriter writer;
  WriteMerged(info.type, *present->Root(), *newer->Root(), writer);
  return writer.TakeJson();
}

// ---- the entries ----

std::string NorvaneSaveLoad::GetKey(std::string_view name, bool isBackup) {
  return std::string(name) + (isBackup ? ".bac" : "");
}

void NorvaneSaveLoad::Load(bool hasSaves) {
  hasSaves_ = hasSaves;
  LoadOrCreateKey();
}

void NorvaneSaveLoad::LoadOrCreateKey() {
  const std::string& path = Store::Get().Path();
  if (path.empty()) {  // a store without a file, as in tests: the key exists only in memory
    static const std::string key = CreateKey();
    key_ = key;
    return;
  }
  KeyFile file(path + ".key"), copy(path + ".key.copy");
  key_ = file.key.empty() ? copy.key : file.key;
  const bool isNew = key_.empty();
  const auto getErrors = [&] {
    return file.error + (file.error.empty() || copy.error.empty() ? "" : "; ") + copy.error;
  };
  std::string error = isNew && hasSaves_ ? getErrors() : "";
  if (error.empty()) {
    if (isNew && hasSaves_) LogError("{}: the key of the saves is lost. The unreadable saves will be kept", path);
    if (isNew) key_ = CreateKey();
    file.Write(key_);
    copy.Write(key_);
    error = getErrors();
  }
  if (isNew && !error.empty()) key_.clear();
  // Doesn't log the error if the whole folder can't be written, because the store has already logged that.
  if (!error.empty() && error != keyError_ && !Store::Get().HasFlushFailed())
    LogError("The key of the saves: {}{}", error, key_.empty() ? ". Nothing can be saved" : "");
  keyError_ = error;
}

bool NorvaneSaveLoad::DecryptAndRead(const SaveInfo& info, const std::string& entry) const {
  std::optional<std::string> json = AES256Cipher::AES_decrypt(entry, key_);
  return json && ReadPart(info, &info.UserSaveData, std::move(*json));
}

bool NorvaneSaveLoad::LoadData(const SaveInfo& info) {
  if (key_.empty()) return false;
  Store& store = Store::Get();
  bool isUnreadable = false;
  for (const bool isBackup : {false, true}) {
    const std::string name = GetKey(info.name, isBackup);
    const std::string entry = store.GetText(name);
    if (entry.empty()) continue;
    if (DecryptAndRead(info, entry)) {
      Log("Deserialize Complete : {}", info.name);
      return true;
    }
    const std::string unreadableName = UnreadableEntryName(name, CountUnreadableEntries(name) + 1);
    LogError("The save \"{}\" can't be read. It is kept as \"{}\"", name, unreadableName);
    store.SetText(unreadableName, entry);
    store.Remove(name);
    isUnreadable = true;
  }
  if (RestoreUnreadableEntry(info)) return hasRestoredEntries_ = true;
  hasUnreadableEntries_ |= isUnreadable;
  return false;
}

// Restores an entry that couldn't be read earlier because its key was missing. Uses the newest readable entry, and
// moves the last one to its number, so that the numbers have no gap.
bool NorvaneSaveLoad::RestoreUnreadableEntry(const SaveInfo& info) {
  Store& store = Store::Get();
  for (const bool isBackup : {false, true}) {
    const std::string name = GetKey(info.name, isBackup);
    const int last = CountUnreadableEntries(name);
    for (int i = last; i > 0; --i) {
      const std::string entry = store.GetText(UnreadableEntryName(name, i));
      if (!DecryptAndRead(info, entry)) continue;
      Log("The save \"{}\" can be read again", name);
      store.SetText(info.name, entry);
      store.SetText(UnreadableEntryName(name, i), store.GetText(UnreadableEntryName(name, last)));
      store.Remove(UnreadableEntryName(name, last));
      return true;
    }
  }
  return false;
}

bool NorvaneSaveLoad::SaveData(std::string_view name, const std::string& json, bool isBackup) {
  if (key_.empty() && !hasSaves_) LoadOrCreateKey();
  const std::optional<std::string> entry = AES256Cipher::AES_encrypt(json, key_);
  if (entry) Store::Get().SetText(GetKey(name, isBackup), *entry);
  return entry.has_value();
}
