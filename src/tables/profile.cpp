/*
 * Indexes profile pictures by id, and frames and name effects by id, index and unlock condition;
 * it also picks a random tip. Initialize must run before the lookups. The maps point to the rows,
 * so the row vectors must stay unchanged afterwards.
 */
#include "tables/profile.h"

#include <fmt/format.h>

#include "foundation/values/game_random.h"

TABLE(Table_Profile)
TABLE(Table_Tips)

void Table_Profile::Initialize() {
  Table::Initialize();
  IndexRows(pictures_, ProfileData, &TableProfileData::ProfileID,
            [&](auto& row) { DebugErrorLog("Table Profile Error : " + row.ProfileID); });
  IndexDecorations(frames_, Frame, "Frame");
  IndexDecorations(nameEffects_, Name, "Name");
}

void Table_Profile::IndexDecorations(Decorations& decorations, const std::vector<TableProfileDecorateData>& rows,
                                     std::string_view listName) {
  decorations = {};
  for (const TableProfileDecorateData& row : rows) {
    const bool isNew = decorations.byID.TryAdd(row.ProfileID, &row);
    // Only the first row of an id is listed under its condition, so an id can't appear twice.
    if (isNew) decorations.byCondition[row.Condition01].push_back(row.ProfileID);
    // A repeated id is rejected before its index is tried. A new id with a repeated index can
    // still be found by id.
    if (!isNew || !decorations.byIndex.TryAdd(row.Index, &row))
      DebugErrorLog(fmt::format("Table Profile {} Error : {}", listName, row.ProfileID));
  }
}

const std::string& Table_Profile::GetProfileVaule(std::string_view profileID) const {
  // Static, because the returned reference must outlive the call.
  static const std::string noPictureName;
  const TableProfileData* row = FindRow(pictures_, profileID);
  return row ? row->Value : noPictureName;
}

const std::vector<std::string>& Table_Profile::Decorations::GetIdsWithCondition(ProfileConditionType type) const {
  static const std::vector<std::string> noIds;
  const auto* idsWithCondition = byCondition.Find(type);
  return idsWithCondition ? *idsWithCondition : noIds;
}

const TableTipData* Table_Tips::GetRandomTip() const { return Tips.empty() ? nullptr : &GetRandom().Pick(Tips); }
