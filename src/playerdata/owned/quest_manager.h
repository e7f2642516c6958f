// Where everybody reports what the player does. Achievements, daily quests and profile rewards count from here.
#pragma once

#include <vector>

#include "engine/base/signal.h"
#include "foundation/ids/event_type.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

class QuestManager : public SceneSingleton<QuestManager> {
 public:
  void Load() override;

  static void SendUserEventAction(UserEventType type, const BigInteger& count);  // in the selected chapter
  static void SendUserEventAction(UserEventType type, const BigInteger& count, int chapter);

  // Told when something of the group has changed.
  static Signal<>& OnQuestRefresh(QuestType achievementType);
  static void SendQuestRefresh(QuestType achievementType);

  void SetDailyQuestIDList();
  void ResetChapterAchievement();  // another chapter may have been selected
  void ResetDailyQuest();          // a new day, unless the list is open: then when it closes
  static bool IsExistDailyQuestPendingReward();
  static bool IsExistAchievementPendingReward(QuestType achievementType, int no);

 private:
  OrderedMap<UserEventType, std::vector<int>> dailyQuests_;  // by what they count
  std::vector<UserEventType> chapterEvents_;                 // that count in the selected chapter
};
