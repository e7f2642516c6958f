/*
 * Runs the checks in stages and returns the errors collected so far. A stage starts only if the
 * ones before it found nothing, so later checks can build on tables that were read without errors.
 * Checks for unused assets come last, and not for a pack.
 */
#include "engine/files/assets.h"

#include "foundation/ids/types.h"
#include "tools/balance/curves.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/shared/error_collector.h"

// Relies on the order of StageType: Normal and everything before it are left out, and with
// `areTimed` also Dungeon_Rift and everything after it.
std::vector<std::string> MakeDungeonNames(const std::string& prefix, bool areTimed) {
  std::vector<std::string> ids;
  for (const StageType type : enumValues<StageType>)
    if (type > StageType::Normal && (!areTimed || type < StageType::Dungeon_Rift)) ids.push_back(prefix + Name(type));
  return ids;
}

std::vector<std::string> CheckAssets(const std::string& folder) {
  // Must come before the checks, and is also set without a pack, so that no folder of an earlier
  // call remains.
  TableFolder() = folder.empty() ? AssetPath("tables") : folder;
  const ErrorCollector errors;
  CheckFiles();
  CheckClipNames();
  if (!errors.All().empty()) return errors.All();
  const Curves curves = Curves::Load();
  const Tables tables = ReadTables();
  if (!errors.All().empty()) return errors.All();
  CheckRows();
  if (!errors.All().empty()) return errors.All();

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
  // Unused assets are only reported if there are no other errors, because a misspelt name also makes an asset unused.
  const bool isPack = !folder.empty();
  if (!isPack && errors.All().empty()) CheckUnusedAssets();
  return errors.All();
}
