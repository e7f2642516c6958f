// Writes the parts of the player's data to the store, and reads them. For each part, the store has an entry with the
// encrypted JSON of the part, and a backup of this entry. The name of the entry is the name of the part. The name of
// the backup also ends with ".bac".
//
// If an entry can't be read, the game uses its backup. If the backup can't be read either, the part starts with the
// values of a new player. Unreadable entries aren't deleted, but get a new name that ends with ".kept". When the game
// can decrypt such an entry again, it uses the entry.
//
// The game creates a random encryption key at its first start, and writes the key to two files next to the store. If
// these files exist but can't be read, the game saves nothing. Otherwise it would replace the old saves.
#pragma once

#include <string>
#include <string_view>

#include "playerdata/saving/save_data.h"

// Describes how a part of the player's data is saved.
struct SaveInfo {
  std::string_view name;
  bool Important;          // true: changes are saved after 0.1 s; false: every 10 s
  SaveData& UserSaveData;  // the part itself
  std::string (*write)(const SaveData& part);
  bool (*read)(SaveData* part, const DataNode& node);  // if `part` is null, only checks whether `node` is valid
  void (*initialize)(SaveData& part);
  void (*afterLoad)(SaveData& part);
  const DataType& type;
};

// Reads one part of the save from JSON. Returns false if the JSON isn't valid. If `part` is null, only checks the JSON.
bool ReadPartFromJson(const SaveInfo& partInfo, SaveData* part, std::string json);
// Returns one part of the save as JSON, including fields that a newer build has written and this build doesn't know.
std::string GetPartAsJson(const SaveInfo& partInfo);

class NorvaneSaveLoad {
 public:
  void Load(bool hasSaves);  // loads the encryption key; `hasSaves`: whether the store has entries that need it
  bool HasEncryptionKey() const { return !encryptionKey_.empty(); }
  const std::string& KeyError() const { return keyError_; }  // why the encryption key can't be read or written
  // Whether the player has lost data, because an entry was unreadable.
  bool HasUnreadableSaves() const { return hasUnreadableEntries_ && !hasRestoredEntries_; }
  // Reads a part from its entry in the store, or from the backup if the entry can't be read. Returns false if no saved
  // data of the part can be read.
  bool LoadData(const SaveInfo& partInfo);
  // Encrypts one part of the save, and writes it to the store. Returns false if there is no encryption key.
  bool SaveData(std::string_view partName, const std::string& json, bool isBackup);
  // Returns the name of a part's entry or backup in the store.
  static std::string GetKey(std::string_view partName, bool isBackup);

 private:
  void LoadOrCreateKey();
  bool DecryptAndRead(const SaveInfo& partInfo, const std::string& entry) const;
  bool RestoreFormerlyUnreadableCopy(const SaveInfo& partInfo);
  std::string encryptionKey_, keyError_;
  bool hasSaves_ = false;  // whether the store has entries that need the existing key
  bool hasUnreadableEntries_ = false, hasRestoredEntries_ = false;
};
