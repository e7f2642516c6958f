// Opens everything below assets/ without playing, and reports what is wrong with it: file, line and fault.
//
// Whatever can be told from the assets alone belongs here and not in a test, so that whoever changes them has one place
// to ask. The tests ask it, too.
#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/base/fields.h"
#include "tables/table.h"

// What the loaders say, and what would lock or crash the game or mislead a player although it can be read. Files that
// can't be read come alone, and so do rows that make no sense by themselves: all else might only follow from them. A
// pack is made of other tables.
std::vector<std::string> CheckAssets(const std::string& tables = "");

// Games that are out there play new tables with the pictures of their own version. This complains about what the tables
// that were checked last need beyond those.
std::set<std::string> PictureNames();  // of this version
void CheckPicturesOf(const std::set<std::string>& game);
// They also play them with the code of their own version, which reads all that stands in the tables that they have.
// This complains about what today's code no longer reads there, so that new tables lack it, and about texts that were
// checked last and have more to fill in.
void CheckCodeOf(const std::string& played);

// Everything of a kind that assets are made for, behind a common beginning: "icon/Gold", "icon/Gem".
template <NamedEnum Kind>
std::vector<std::string> Ids(const std::string& prefix) {
  std::vector<std::string> ids;
  for (const EnumNames::Entry& entry : NamesOf(Kind{}).Entries())
    if (entry.name != "None" && !entry.name.ends_with("_Start") && !entry.name.ends_with("_End"))
      ids.push_back(prefix + std::string(entry.name));
  return ids;
}

// The same of all dungeons, or only of those against the clock.
std::vector<std::string> DungeonIds(const std::string& prefix, bool areTimed = false);

using Tables = std::vector<std::unique_ptr<ITable>>;

// The parts of it, which report through the log (places.h).
void CheckFiles();                              // each can be read, and says everything once
void CheckClipNames();                          // that clips play
void CheckKnobs();                              // the same of tools/balance/curves.json alone
[[nodiscard]] Tables ReadTables();              // and the tuning record; later parts ask the tables that this answers
void CheckRows();                               // each by itself
void CheckTables(const Tables& tables);         // and what it has to do with others
void CheckCurves(const struct Curves& curves);  // the tables stand as `balance` writes them
void CheckSingleFiles();                        // colours, names, words
void CheckTexts();                              // in both languages
void CheckPlaceholders(const std::string& played);  // no text has more of them than in those tables
void CheckPictures();                               // of everything that has an id
void CheckClips();                                  // and that figures strike with them
void CheckTemplates();                              // layouts and particles, too
void CheckLayouts();                                // and the classes that they carry
void CheckSounds();                                 // how they play, and that whoever asks for one hears it
void CheckEvents();  // of clips, quests and lessons: somebody hears, sends or awaits them
void CheckUnusedAssets(const std::string& folder = "");  // nothing is kept there that nobody uses
