#include "engine/files/assets.h"

#include "foundation/ids/types.h"
#include "tools/balance/curves.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/shared/faults.h"

std::vector<std::string> DungeonIds(const std::string& prefix, bool areTimed) {
  std::vector<std::string> ids;
  for (const StageType type : members<StageType>)
    if (type > StageType::Normal && (!areTimed || type < StageType::Dungeon_Rift)) ids.push_back(prefix + Name(type));
  return ids;
}

std::vector<std::string> CheckAssets(const std::string& folder) {
  TableFolder() = folder.empty() ? AssetPath("tables") : folder;
  const ErrorCollector faults;
  CheckFiles();
  CheckClipNames();
  if (!faults.All().empty()) return faults.All();
  const Curves curves = Curves::Load();
  const Tables tables = ReadTables();
  if (!faults.All().empty()) return faults.All();
  CheckRows();
  if (!faults.All().empty()) return faults.All();

  CheckTables(tables);
  CheckCurves(curves);
  CheckSingleFiles();
  CheckTexts();
  CheckPictures();
  CheckClips();
  CheckTemplates();
  CheckLayouts();
  CheckSounds();
  CheckEvents();
  if (faults.All().empty()) CheckUnusedAssets();  // a misspelt name leaves its thing over, too
  return faults.All();
}
