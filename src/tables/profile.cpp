#include "tables/profile.h"

#include <fmt/format.h>

#include "foundation/function.h"

TABLE(Table_Profile)
TABLE(Table_Tips)

void Table_Profile::Initialize() {
  Table::Initialize();
  pictures_.clear();
  for (const TableProfileData& row : ProfileData)
    if (!pictures_.TryAdd(row.ProfileID, row.Value)) DebugErrorLog("Table Profile Error : " + row.ProfileID);
  Load(frames_, Frame, "Frame");
  Load(names_, Name, "Name");
}

void Table_Profile::Load(Decorations& decorations, const std::vector<TableProfileDecorateData>& rows, std::string_view name) {
  decorations = {};
  for (const TableProfileDecorateData& row : rows) {
    const bool isNew = decorations.byID.TryAdd(row.ProfileID, &row);
    if (isNew) decorations.byCondition[row.Condition01].push_back(row.ProfileID);
    if (!isNew || !decorations.byIndex.TryAdd(row.Index, &row))
      DebugErrorLog(fmt::format("Table Profile {} Error : {}", name, row.ProfileID));
  }
}

std::string Table_Profile::GetProfileVaule(const std::string& profileID) const {
  const std::string* value = pictures_.Find(profileID);
  return value ? *value : "";
}

const std::vector<std::string>& Table_Profile::Decorations::With(ProfileConditionType type) const {
  static const std::vector<std::string> none;
  const auto* found = byCondition.Find(type);
  return found ? *found : none;
}

const TableTipData* Table_Tips::GetRandomTip() const { return Tips.empty() ? nullptr : &Chance().Pick(Tips); }
