// Checks all files in assets/ without running the game, and reports each error with file and line.
//
// Everything that can be checked from the assets alone belongs here and not in a test, so that designers need only one
// tool. The tests call it, too.
#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/base/fields.h"
#include "tables/table.h"

// Returns all errors: those that the loaders report, and everything that would crash or lock the game or mislead
// players. If files can't be read, or if single rows are wrong, only these errors are returned, because the others may
// only be a result of them.
//
// If `tables` is given, checks a pack with the tables in this folder. Then unused assets aren't reported, because they
// harm no player, and an urgent pack shouldn't have to wait for them.
std::vector<std::string> CheckAssets(const std::string& tables = "");

// Released versions of the game load new tables, but have only their own pictures. CheckPicturesOfReleasedGame reports
// the pictures that the last checked tables need and that a released version doesn't have. `game` is the result that
// GetPictureNames had for that version.
std::set<std::string> GetPictureNames();  // returns the pictures of this version
void CheckPicturesOfReleasedGame(const std::set<std::string>& game);
// Released versions also use their own code, which reads everything that their tables contain.
// CheckTablesOfReleasedGame reports what today's code no longer reads in the tables of the released version, because
// new tables don't contain it any more. It also reports texts that have more placeholders than in the released tables.
// `releasedTables` is the folder of the released tables.
void CheckTablesOfReleasedGame(const std::string& releasedTables);

// Returns the names of all members of an enumeration, with a prefix in front of each: "icon/Gold", "icon/Gem".
template <NamedEnum Kind>
std::vector<std::string> MakeNames(const std::string& prefix) {
  std::vector<std::string> ids;
  for (const EnumNames::Entry& entry : NamesOf(Kind{}).Entries())
    if (entry.name != "None" && !entry.name.ends_with("_Start") && !entry.name.ends_with("_End"))
      ids.push_back(prefix + std::string(entry.name));
  return ids;
}

// The same for all dungeons, or only for those with a time limit.
std::vector<std::string> MakeDungeonNames(const std::string& prefix, bool areTimed = false);

using Tables = std::vector<std::unique_ptr<ITable>>;

// The parts of CheckAssets. The comments say what they check. They log their errors (asset_nodes.h).
void CheckFiles();                              // that each file can be read and has no duplicate keys
void CheckClipNames();                          // that clips refer to existing clips
void CheckCurvesFile();                         // the same as CheckFiles for tools/balance/curves.json
[[nodiscard]] Tables ReadTables();              // loads all tables; must be called before CheckTables
void CheckRows();                               // each table row without regard to others
void CheckTables(const Tables& tables);         // the relations between table rows
void CheckCurves(const struct Curves& curves);  // that the tables are as `balance` writes them
void CheckSingleFiles();                        // colours, name effects, rude words and sound settings
void CheckTexts();                              // that all texts exist in all languages and fit on the screen
// Reports texts that have more placeholders than in the released tables.
void CheckPlaceholders(const std::string& releasedTables);
// Reports texts that a released version of the game uses, and that the new tables lack.
void CheckRemovedTexts(const std::string& releasedTables);
void CheckPictures();   // that everything with an id has a picture
void CheckClips();      // the clips, and that figures attack with them
void CheckTemplates();  // templates, layouts and particles
void CheckLayouts();    // layouts, and the widgets that their classes need
void CheckSounds();     // that each sound exists, and that it is loaded where it is played
void CheckEvents();  // that events of clips, quests and tutorials are both sent and handled, and passive skills applied
void CheckUnusedAssets();  // that all assets are used
