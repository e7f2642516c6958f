// The pictures, picture frames and name effects for player profiles, and the tips of the loading screen.
#pragma once

#include "foundation/ids/types.h"
#include "tables/table.h"

struct TableProfileData {
  std::string ProfileID, Value;  // Value is the name of the sprite
  FIELDS(ProfileID, Value)
};

struct TableProfileDecorateData {
  std::string ProfileID;  // "Frame_{Index}" or "Name_{Index}"
  int Index = 0;
  ProfileConditionType Condition01{};  // what the player needs to unlock the decoration
  std::string Condition02;
  FIELDS(ProfileID, Index, Condition01, Condition02)
};

class Table_Profile : public Table<Table_Profile> {
 public:
  std::vector<TableProfileData> ProfileData;
  std::vector<TableProfileDecorateData> Frame, Name;
  FIELDS(ProfileData, Frame, Name)
  void Initialize() override;

  std::vector<std::string> GetProfileIdList() const { return GetIds(pictures_); }
  const std::string& GetProfileVaule(std::string_view profileID) const;  // "" for an unknown id

  const TableProfileDecorateData* GetTableProfileFrameData(std::string_view profileID) const {
    return FindRow(frames_.byID, profileID);
  }
  const TableProfileDecorateData* GetTableProfileFrameData(int index) const { return FindRow(frames_.byIndex, index); }
  const std::vector<std::string>& GetProfileFrameKeyList(ProfileConditionType type) const {
    return frames_.GetIdsWithCondition(type);
  }
  std::vector<std::string> GetProfileFrameKeyList() const { return GetIds(frames_.byID); }
  const TableProfileDecorateData* GetTableProfileNameData(std::string_view profileID) const {
    return FindRow(nameEffects_.byID, profileID);
  }
  const TableProfileDecorateData* GetTableProfileNameData(int index) const {
    return FindRow(nameEffects_.byIndex, index);
  }
  const std::vector<std::string>& GetProfileNameKeyList(ProfileConditionType type) const {
    return nameEffects_.GetIdsWithCondition(type);
  }
  std::vector<std::string> GetProfileNameKeyList() const { return GetIds(nameEffects_.byID); }

 private:
  struct Decorations {
    RowMap<std::string_view, TableProfileDecorateData> byID;
    RowMap<int, TableProfileDecorateData> byIndex;
    OrderedMap<ProfileConditionType, std::vector<std::string>> byCondition;
    const std::vector<std::string>& GetIdsWithCondition(ProfileConditionType type) const;
  };
  void IndexDecorations(Decorations& decorations, const std::vector<TableProfileDecorateData>& rows,
                        std::string_view listName);
  static std::vector<std::string> GetIds(const auto& map) {
    std::vector<std::string> ids;
    for (const auto& [id, row] : map) ids.emplace_back(id);
    return ids;
  }
  RowMap<std::string_view, TableProfileData> pictures_;
  Decorations frames_, nameEffects_;
};

struct TableTipData {
  int ID = 0;
  std::string Text;     // a key of the language table
  CurrencyType Type{};  // the picture beside the text: Hero for a hero, ETC for a picture of the loading screen
  int ImgIndex = 0;
  FIELDS(ID, Text, Type, ImgIndex)
};

class Table_Tips : public Table<Table_Tips> {
 public:
  std::vector<TableTipData> Tips;
  FIELDS(Tips)
  const TableTipData* GetRandomTip() const;
};
