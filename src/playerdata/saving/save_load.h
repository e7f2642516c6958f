// How the parts lie in the store: each is an entry under its name, with a copy under "<name>.bac". An entry is the
// part's JSON, encrypted. One that can't be read gives way to the copy, and both to a new part; what could not be read
// is kept as "<name>.kept", and taken up again when its key has returned.
//
// The key is made at random at the first start and lies beside the store's file, twice, before anything is saved. While
// it is there but can't be read, nothing is saved, so that the old saves stay.
#pragma once

#include <string>
#include <string_view>

#include "playerdata/saving/save_data.h"

// What saving needs to know of a part.
struct SaveInfo {
  std::string_view name;
  bool Important;  // written at once, not with the next full save
  SaveData& UserSaveData;
  std::string (*write)(const SaveData& part);
  bool (*read)(SaveData* part, const DataNode& node);  // null: only tries
  void (*initialize)(SaveData& part);
  void (*afterLoad)(SaveData& part);
  const DataType& type;
};

// Takes up a part from its JSON. False, and no change, if that holds no such part.
bool ReadPart(const SaveInfo& info, SaveData* part, std::string json);
// Its JSON, with what only a newer build can name.
std::string WritePart(const SaveInfo& info);

class NorvaneSaveLoad {
 public:
  void Load(bool hasSaves);  // the key
  bool HasKey() const { return !key_.empty(); }
  const std::string& KeyError() const { return reported_; }   // why there is none
  bool HasLost() const { return hasLost_ && !hasReturned_; }  // saves were there that can't be read
  bool LoadData(const SaveInfo& info);                        // false: there was none, and the part is as it was
  bool SaveData(std::string_view name, const std::string& json, bool isBackup);  // false: nothing can be saved
  static std::string GetKey(std::string_view name, bool isBackup);

 private:
  void FindKey();
  bool Decipher(const SaveInfo& info, const std::string& entry) const;
  bool TakeUpKept(const SaveInfo& info);
  std::string key_, reported_;
  bool hasSaves_ = false;  // that depend on the key
  bool hasLost_ = false, hasReturned_ = false;
};
