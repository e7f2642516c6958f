// Stores the parts of the player's data. Each part has an entry under its name and a backup copy under "<name>.bac". An
// entry is the part's encrypted JSON. If an entry can't be read, its backup is used. If that can't be read either, the
// part starts with the values of a new player. Unreadable entries are renamed to "<name>.kept", and are used again as
// soon as they can be decrypted.
//
// The key is random. It is created at the first start, before anything is saved, and is written to two files next to
// the store. If the files of the key exist but can't be read, nothing is saved, so that the old saves aren't lost.
#pragma once

#include <string>
#include <string_view>

#include "playerdata/saving/save_data.h"

// Describes a part for saving.
struct SaveInfo {
  std::string_view name;
  bool Important;  // written within 0.1 s instead of with the next full save
  SaveData& UserSaveData;
  std::string (*write)(const SaveData& part);
  bool (*read)(SaveData* part, const DataNode& node);  // if `part` is null, only checks whether the data is valid
  void (*initialize)(SaveData& part);
  void (*afterLoad)(SaveData& part);
  const DataType& type;
};

// Reads a part from its JSON. Returns false and changes nothing if the JSON isn't valid for this part.
bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
// Returns the JSON of a part, including the data that only a newer build knows.
std::string WritePart(const SaveInfo& info);

class NorvaneSaveLoad {
 public:
  void Load(bool hasSaves);  // loads the key
  bool HasKey() const { return !key_.empty(); }
  const std::string& KeyError() const { return keyError_; }  // why there is no key
  // Whether there are saves that can't be read.
  bool HasUnreadableSaves() const { return hasUnreadableEntries_ && !hasRestoredEntries_; }
  bool LoadData(const SaveInfo& info);  // false: no entry could be read, and the part is unchanged
  // Returns false if there is no key, because nothing can be saved then.
  bool SaveData(std::string_view name, const std::string& json, bool isBackup);
  static std::string GetKey(std::string_view name, bool isBackup);

 private:
  void LoadOrCreateKey();
  bool DecryptAndRead(const SaveInfo& info, const std::string& entry) const;
  bool RestoreUnreadableEntry(const SaveInfo& info);
  std::string key_, keyError_;
  bool hasSaves_ = false;  // the store has entries that need the existing key
  bool hasUnreadableEntries_ = false, hasRestoredEntries_ = false;
};
