#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "foundation/ids/event_type.h"
#include "foundation/ids/types.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/check/source_code.h"

namespace {
std::set<std::string> NamesInCode(std::string_view prefix, std::string_view earlierText = "") {
  std::set<std::string> names;
  for (SourceName& found : FindNamesInSource(prefix, earlierText)) names.insert(std::move(found.name));
  return names;
}

// Checks that the code or a template handles each event of a clip, and that each handled event is sent by a clip.
void CheckClipEvents() {
  std::set<std::string> sent, handled = NamesInCode(".name == \"");
  handled.merge(NamesInCode(".name != \""));
  handled.merge(NamesInCode("RegistReceiveEvent(\""));
  handled.merge(NamesInCode("\"", "->events, "));  // events that the code looks up in a clip
  for (const std::string& name : FindAssetNames("templates"))
    ForEachNode("templates/" + name, [&](const DataNode& node) {
      if (node.key == "clipEventName") handled.emplace(node.text);
    });
  for (const std::string& name : FindAssetNames("clips"))
    ForEachNode("clips/" + name, [&](const DataNode& node) {
      if (node.key != "events" || name.starts_with("test/")) return;
      for (const DataNode& event : node) {
        const DataNode* eventName = event.Find("name");
        if (eventName && !handled.contains(*sent.emplace(eventName->text).first))
          event.ReportError(fmt::format("nothing handles the event \"{}\"", eventName->text));
      }
    });
  for (const char* comparison : {"event.name == \"", "event.name != \""})
    for (const auto& [name, path, line] : FindNamesInSource(comparison))
      if (!sent.contains(name)) LogError("{}:{}: no clip has the event \"{}\"", path, line, name);
}

// Checks that the program sends the events that quests and achievements count.
void CheckQuestEvents() {
  const std::set<std::string> sent = NamesInCode("UserEventType::", "SendUserEventAction(");
  std::set<std::string> inChapters = NamesInCode("UserEventType::", "CheckClaimableAchievement(QuestType::Chapter");
  inChapters.insert(sent.begin(), sent.end());
  const std::set<std::string> inStages{Name(UserEventType::RemainHP50), Name(UserEventType::RemainHP100)};
  constexpr std::string_view noCall =
      "src/ has no call SendUserEventAction(UserEventType::{0}, ...). The call must contain the name itself, not a "
      "variable";
  constexpr std::string_view noChapterCall =
      "src/ has neither a call SendUserEventAction(UserEventType::{0}, ...) nor CheckClaimableAchievement("
      "QuestType::Chapter, ..., UserEventType::{0}, ...). The call must contain the name itself, not a variable";
  const struct {
    std::string_view table, list, column;
    const std::set<std::string>& counted;
    std::string_view reason;  // why another event is never counted; {0} is its name
  } lists[] = {
      {"Table_Quest", "DailyQuest", "QuestType", sent, noCall},
      {"Table_Achievement", "Common", "AchieveCategory", sent, noCall},
      {"Table_Achievement", "Chapter", "AchieveCategory", inChapters, noChapterCall},
      {"Table_Achievement", "Stage", "AchieveCategory", inStages, "stages only count RemainHP50 and RemainHP100"}};
  for (const auto& [table, list, column, counted, reason] : lists) {
    const auto file = DataFile::Load(GetAssetPath(fmt::format("tables/{}", table)));
    const DataNode* rows = file && file->Root() ? file->Root()->Find(list) : nullptr;
    if (!rows) continue;
    for (const DataNode& row : *rows)
      if (const DataNode* event = row.Find(column); event && !counted.contains(std::string(event->text)))
        row.ReportError(
            fmt::format("{} is never counted: {}", event->text, fmt::format(fmt::runtime(reason), event->text)));
  }
}

// Checks that each trigger of a tutorial or an offer is used. A trigger is a function whose name must occur three times
// in src/: in its declaration, its definition and a call.
void CheckTriggers() {
  for (const std::string kind : {"CheckTutorial_", "CheckPackage_"}) {
    std::map<std::string, std::vector<SourceName>> usesByName;
    for (const SourceName& found : FindNamesInSource(kind)) usesByName[found.name].push_back(found);
    for (const auto& [name, uses] : usesByName)
      if (uses.size() < 3) LogError("{}:{}: nothing calls the trigger {}", uses[0].path, uses[0].line, kind + name);
  }
}

// Checks that the battle applies each passive skill. Otherwise players could choose a skill that does nothing.
void CheckPassiveSkills() {
  std::set<std::string> usedSkills;
  for (SourceName& found : FindNamesInSource("PassiveSkillType::"))
    if (found.path.find("src/battle/") != std::string::npos) usedSkills.insert(std::move(found.name));
  for (const std::string& skill : MakeNames<PassiveSkillType>(""))
    if (!usedSkills.contains(skill))
      ReportErrorAtName(
          skill, "Table_Skill",
          fmt::format("this skill does nothing, because src/battle/ never uses PassiveSkillType::{}", skill));
}
}  // namespace

void CheckEvents() {
  if (!HasSource()) return;
  CheckClipEvents();
  CheckQuestEvents();
  CheckTriggers();
  CheckPassiveSkills();
}
