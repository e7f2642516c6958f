// How parts are kept in the store. Each part is an entry under its name, with a copy under "<name>.bac". An entry is
// the part's JSON, encrypted. If an entry can't be read, the copy is used, and if that can't be read either, the part
// begins anew. Unreadable entries are kept as "<name>.kept". They are used again when their key is back.
//
// The key is random. It is made at the first start, before anything is saved, and written to two files beside the
// store. If there is a key that can't be read, nothing is saved, so that the old saves aren't lost.
#pragma once

#include <string>
#include <string_view>

#include "playerdata/saving/save_data.h"

// Describes a part for saving.
struct SaveInfo {
  std::string_view name;
  bool Important;  // written within 0.1 s, not with the next full save
  SaveData& UserSaveData;
  std::string (*write)(const SaveData& part);
  bool (*read)(SaveData* part, const DataNode& node);  // null: only checks whether it can be read
  void (*initialize)(SaveData& part);
  void (*afterLoad)(SaveData& part);
  const DataType& type;
};

// Reads a part from its JSON. If that is no such part, returns false and changes nothing.
bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
// The JSON of a part, with everything in it that only a newer build knows.
std::string WritePart(const SaveInfo& info);

class NorvaneSaveLoad {
 public:
  void Load(bool hasSaves);  // loads the key
  bool HasKey() const { return !key_.empty(); }
  const std::string& KeyError() const { return reported_; }              // why there is no key
  bool HasUnreadableSaves() const { return hasLost_ && !hasReturned_; }  // there are saves that can't be read
  bool LoadData(const SaveInfo& info);  // false: nothing could be read, and the part is unchanged
  bool SaveData(std::string_view name, const std::string& json, bool isBackup);  // false: nothing can be saved
  static std::string GetKey(std::string_view name, bool isBackup);

 private:
  void FindKey();
  bool Decipher(const SaveInfo& info, const std::string& entry) const;
  bool RestoreUnreadableEntry(const SaveInfo& info);
  std::string key_, reported_;
  bool hasSaves_ = false;  // the store has entries that need the key
  bool hasLost_ = false, hasReturned_ = false;
};
