#include "playerdata/saving/save_load.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "playerdata/saving/aes256_cipher.h"

namespace {
constexpr size_t keySize = 32;
std::string CreateKey() { return ToBase64(GenerateRandomBytes(keySize * 3 / 4)); }

// A file with the encryption key of the saves, and with a checksum.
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
    if (exists) error = MoveFile(path, GetUnusedPathForDamagedFile(path));
    if (error.empty()) error = ReplaceFile(path, MakeLine(newKey));
    if (!error.empty()) error = path + ": " + error;
  }
  static std::string MakeLine(const std::string& key) { return fmt::format("{} {:08x}\n", key, Crc32(key)); }
};

// Returns the new name of an unreadable entry: "name.kept", "name.kept-2", "name.kept-3" and so on.
std::string GetUnreadableCopyName(const std::string& entryName, int number) {
  return entryName + ".kept" + (number > 1 ? fmt::format("-{}", number) : "");
}
int CountUnreadableCopies(const std::string& entryName) {
  int count = 0;
  while (KeyValueStore::Get().Has(GetUnreadableCopyName(entryName, count + 1))) ++count;
  return count;
}
}  // namespace

// ---- data that only a newer build knows ----

// If a newer build has written a save, this build may not know all of its data. SaveData::jsonSavedByNewerBuild_ keeps
// the unknown data, and GetPartAsJson writes it again.
namespace {
using Kind = DataType::Kind;

const DataType::Field* FindField(const DataType& recordType, std::string_view fieldName) {
  const auto found = std::ranges::find_if(recordType.fields, [fieldName](const DataType::Field& field) {
    return IsEqualIgnoringCase(field.name, fieldName);
  });
  return found == recordType.fields.end() ? nullptr : &*found;
}

// Whether this build knows the field `memberName` of a record, or the key `memberName` of a map.
bool IsMemberKnownToThisBuild(const DataType& type, std::string_view memberName) {
  if (type.kind == Kind::Record) return FindField(type, memberName);
  const bool hasEnumKeys = type.key().kind == Kind::Enum;
  if (!hasEnumKeys) return true;
  const bool isNumber = memberName.find_first_not_of("-0123456789") == std::string_view::npos;
  return isNumber || type.key().names->FindValue(memberName);
}

// Returns the type of `member` if the member is a map, otherwise null.
const DataType* FindMemberTypeIfMap(const DataType& parentType, const DataNode& member) {
  const DataType* memberType = nullptr;
  if (parentType.kind == Kind::Map) memberType = &parentType.element();
  if (parentType.kind == Kind::Record)
    if (const DataType::Field* field = FindField(parentType, member.key)) memberType = &field->type();
  const bool isMap = memberType && memberType->kind == Kind::Map && member.IsMap();
  return isMap ? memberType : nullptr;
}

// Whether this build knows all members of `node`, and all members of the maps in `node`.
bool AreAllMembersKnownToThisBuild(const DataType& type, const DataNode& node) {
  for (const DataNode& member : node) {
    if (!IsMemberKnownToThisBuild(type, member.key)) return false;
    const DataType* mapType = FindMemberTypeIfMap(type, member);
    if (mapType && !AreAllMembersKnownToThisBuild(*mapType, member)) return false;
  }
  return true;
}

void WriteNode(const DataNode& node, DataWriter& writer) {
  switch (node.kind) {
    case DataNode::Kind::Null: return writer.RawJson("null");
    case DataNode::Kind::False: return writer.Bool(false);
    case DataNode::Kind::True: return writer.Bool(true);
    case DataNode::Kind::Number: return writer.RawJson(node.text);
    case DataNode::Kind::Text: return writer.Text(node.text);
    case DataNode::Kind::List:
      writer.BeginList();
      for (const DataNode& element : node) WriteNode(element, writer);
      return writer.EndList();
    case DataNode::Kind::Map:
      writer.BeginMap();
      for (const DataNode& member : node) writer.Key(member.key), WriteNode(member, writer);
      return writer.EndMap();
  }
}

// Writes all members of `currentNode`, and the members of `nodeSavedByNewerBuild` that this build doesn't know.
void WriteKeepingUnknownMembers(const DataType& type, const DataNode& currentNode,
                                const DataNode& nodeSavedByNewerBuild, DataWriter& writer) {
  writer.BeginMap();
  for (const DataNode& member : currentNode) {
    writer.Key(member.key);
    const DataType* mapType = FindMemberTypeIfMap(type, member);
    const DataNode* mapSavedByNewerBuild = mapType ? nodeSavedByNewerBuild.Find(member.key) : nullptr;
    if (mapSavedByNewerBuild && mapSavedByNewerBuild->IsMap())
      WriteKeepingUnknownMembers(*mapType, member, *mapSavedByNewerBuild, writer);
    else
      WriteNode(member, writer);
  }
  for (const DataNode& member : nodeSavedByNewerBuild) {
    const bool isWritten = currentNode.Find(member.key);
    if (!isWritten && !IsMemberKnownToThisBuild(type, member.key)) writer.Key(member.key), WriteNode(member, writer);
  }
  writer.EndMap();
}
}  // namespace

bool ReadPartFromJson(const SaveInfo& partInfo, SaveData* part, std::string json) {
  const auto file = DataFile::Parse(json, std::string(partInfo.name), DataSource::Save);
  const DataNode* root = file->Root();
  if (!root || !root->IsMap() || !partInfo.read(part, *root)) return false;
  if (part && !AreAllMembersKnownToThisBuild(partInfo.type, *root)) part->jsonSavedByNewerBuild_ = std::move(json);
  return true;
}

std::string GetPartAsJson(const SaveInfo& partInfo) {
  std::string json = partInfo.write(partInfo.UserSaveData);
  const std::string& jsonSavedByNewerBuild = partInfo.UserSaveData.jsonSavedByNewerBuild_;
  if (jsonSavedByNewerBuild.empty()) return json;
  const auto currentData = DataFile::Parse(std::move(json), "", DataSource::Save);
  const auto dataSavedByNewerBuild = DataFile::Parse(jsonSavedByNewerBuild, "", DataSource::Save);
  DataWriter writer;
  WriteKeepingUnknownMembers(partInfo.type, *currentData->Root(), *dataSavedByNewerBuild->Root(), writer);
  return writer.TakeJson();
}

// ---- the entries ----

std::string NorvaneSaveLoad::GetKey(std::string_view partName, bool isBackup) {
  return std::string(partName) + (isBackup ? ".bac" : "");
}

void NorvaneSaveLoad::Load(bool hasSaves) {
  hasSaves_ = hasSaves;
  LoadOrCreateKey();
}

void NorvaneSaveLoad::LoadOrCreateKey() {
  const std::string& path = KeyValueStore::Get().Path();
  if (path.empty()) {  // in tests, the store may have no file. Then the key also exists only in memory
    static const std::string key = CreateKey();
    encryptionKey_ = key;
    return;
  }
  KeyFile firstFile(path + ".key"), secondFile(path + ".key.copy");
  encryptionKey_ = firstFile.key.empty() ? secondFile.key : firstFile.key;
  const bool isKeyMissing = encryptionKey_.empty();
  const auto getErrors = [&] {
    const bool hasTwoErrors = !firstFile.error.empty() && !secondFile.error.empty();
    return firstFile.error + (hasTwoErrors ? "; " : "") + secondFile.error;
  };
  // If the old key exists but can't be read, creates no new key.
  std::string error = isKeyMissing && hasSaves_ ? getErrors() : "";
  if (error.empty()) {
    if (isKeyMissing && hasSaves_)
      LogError("{}: the key of the saves is lost. The unreadable saves will be kept", path);
    if (isKeyMissing) encryptionKey_ = CreateKey();
    firstFile.Write(encryptionKey_);
    secondFile.Write(encryptionKey_);
    error = getErrors();
  }
  const bool isNewKeyUnsaved = isKeyMissing && !error.empty();
  if (isNewKeyUnsaved) encryptionKey_.clear();
  // Logs the error, except if the store can't write files. In that case, the store has already logged an error.
  if (!error.empty() && error != keyError_ && !KeyValueStore::Get().HasFlushFailed())
    LogError("The key of the saves: {}{}", error, encryptionKey_.empty() ? ". Nothing can be saved" : "");
  keyError_ = error;
}

bool NorvaneSaveLoad::DecryptAndRead(const SaveInfo& partInfo, const std::string& entry) const {
  std::optional<std::string> json = AES256Cipher::AES_decrypt(entry, encryptionKey_);
  return json && ReadPartFromJson(partInfo, &partInfo.UserSaveData, std::move(*json));
}

bool NorvaneSaveLoad::LoadData(const SaveInfo& partInfo) {
  if (encryptionKey_.empty()) return false;
  KeyValueStore& store = KeyValueStore::Get();
  bool foundUnreadableEntry = false;
  for (const bool isBackup : {false, true}) {
    const std::string entryName = GetKey(partInfo.name, isBackup);
    const std::string entry = store.GetText(entryName);
    if (entry.empty()) continue;
    if (DecryptAndRead(partInfo, entry)) {
      Log("Deserialize Complete : {}", partInfo.name);
      return true;
    }
    const std::string newName = GetUnreadableCopyName(entryName, CountUnreadableCopies(entryName) + 1);
    LogError("The save \"{}\" can't be read. It is kept as \"{}\"", entryName, newName);
    store.SetText(newName, entry);
    store.Remove(entryName);
    foundUnreadableEntry = true;
  }
  const bool isRestored = RestoreFormerlyUnreadableCopy(partInfo);
  if (isRestored)
    hasRestoredEntries_ = true;
  else if (foundUnreadableEntry)
    hasUnreadableEntries_ = true;
  return isRestored;
}

// Tries again to read entries that were unreadable at an earlier start. Restores the newest readable entry.
bool NorvaneSaveLoad::RestoreFormerlyUnreadableCopy(const SaveInfo& partInfo) {
  KeyValueStore& store = KeyValueStore::Get();
  for (const bool isBackup : {false, true}) {
    const std::string entryName = GetKey(partInfo.name, isBackup);
    const int copyCount = CountUnreadableCopies(entryName);
    for (int copyNumber = copyCount; copyNumber > 0; --copyNumber) {
      const std::string copyName = GetUnreadableCopyName(entryName, copyNumber);
      const std::string entry = store.GetText(copyName);
      if (!DecryptAndRead(partInfo, entry)) continue;
      Log("The save \"{}\" can be read again", entryName);
      store.SetText(partInfo.name, entry);
      // Gives the last unreadable entry the number that is now free, so that the numbers have no gap.
      const std::string lastCopyName = GetUnreadableCopyName(entryName, copyCount);
      store.SetText(copyName, store.GetText(lastCopyName));
      store.Remove(lastCopyName);
      return true;
    }
  }
  return false;
}

bool NorvaneSaveLoad::SaveData(std::string_view partName, const std::string& json, bool isBackup) {
  if (encryptionKey_.empty() && !hasSaves_) LoadOrCreateKey();
  const std::optional<std::string> encryptedJson = AES256Cipher::AES_encrypt(json, encryptionKey_);
  if (encryptedJson) KeyValueStore::Get().SetText(GetKey(partName, isBackup), *encryptedJson);
  return encryptedJson.has_value();
}
