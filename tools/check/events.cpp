#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ids/event_type.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"

namespace {
std::set<std::string> Names(std::string_view behind, std::string_view before = "") {
  std::set<std::string> names;
  for (SourceName& found : NamesInSource(behind, before)) names.insert(std::move(found.name));
  return names;
}

// Parts of the program hear a clip's events, and rules of skills.
void CheckClipEvents() {
  std::set<std::string> sent, heard = Names(".name == \"");
  heard.merge(Names(".name != \""));
  heard.merge(Names("RegistReceiveEvent(\""));
  heard.merge(Names("\"", "->events, "));  // looked for ahead
  for (const std::string& name : AssetNames("templates"))
    EachNode("templates/" + name, [&](const DataNode& node) {
      if (node.key == "event") heard.emplace(node.text);
    });
  for (const std::string& name : AssetNames("clips"))
    EachNode("clips/" + name, [&](const DataNode& node) {
      if (node.key != "events" || name.starts_with("test/")) return;
      for (const DataNode& event : node) {
        const DataNode* called = event.Find("name");
        if (called && !heard.contains(*sent.emplace(called->text).first))
          event.ReportError(fmt::format("nobody hears the event \"{}\"", called->text));
      }
    });
  for (const char* awaited : {"event.name == \"", "event.name != \""})
    for (const auto& [name, path, line] : NamesInSource(awaited))
      if (!sent.contains(name)) LogError("{}:{}: no clip has the event \"{}\"", path, line, name);
}

// Quests and achievements count what the program sends.
void CheckQuestEvents() {
  const std::set<std::string> sent = Names("UserEventType::", "SendUserEventAction(");
  std::set<std::string> inChapters = Names("UserEventType::", "CheckClaimableAchievement(QuestType::Chapter");
  inChapters.insert(sent.begin(), sent.end());
  const std::set<std::string> inStages{Name(UserEventType::RemainHP50), Name(UserEventType::RemainHP100)};
  const struct {
    std::string_view table, list, column;
    const std::set<std::string>& counted;
  } lists[] = {{"Table_Quest", "DailyQuest", "QuestType", sent},
               {"Table_Achievement", "Common", "AchieveCategory", sent},
               {"Table_Achievement", "Chapter", "AchieveCategory", inChapters},
               {"Table_Achievement", "Stage", "AchieveCategory", inStages}};
  for (const auto& [table, list, column, counted] : lists) {
    const auto file = DataFile::Load(PathOf(fmt::format("tables/{}", table)));
    const DataNode* rows = file && file->Root() ? file->Root()->Find(list) : nullptr;
    if (!rows) continue;
    for (const DataNode& row : *rows)
      if (const DataNode* event = row.Find(column); event && !counted.contains(std::string(event->text)))
        row.ReportError(fmt::format("nobody sends {}, so it never counts", event->text));
  }
}

// A lesson or an offer never comes if its moment is declared and described, and nobody looks for it.
void CheckTriggers() {
  for (const std::string kind : {"CheckTutorial_", "CheckPackage_"}) {
    std::map<std::string, std::vector<SourceName>> said;
    for (const SourceName& found : NamesInSource(kind)) said[found.name].push_back(found);
    for (const auto& [name, places] : said)
      if (places.size() < 3)
        LogError("{}:{}: nobody looks for the moment {}", places[0].path, places[0].line, kind + name);
  }
}
}  // namespace

void CheckEvents() {
  if (!HasSource()) return;
  CheckClipEvents();
  CheckQuestEvents();
  CheckTriggers();
}
