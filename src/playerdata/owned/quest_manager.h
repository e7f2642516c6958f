// Receives events for everything that the player does, and counts them for achievements, daily quests and profile
// rewards.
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

  static void SendUserEventAction(UserEventType type, const BigInteger& count);  // for the selected chapter
  static void SendUserEventAction(UserEventType type, const BigInteger& count, int chapter);

  // Emitted when quests or achievements of this type have changed.
  static Signal<>& OnQuestRefresh(QuestType achievementType);
  static void SendQuestRefresh(QuestType achievementType);

  void SetDailyQuestIDList();
  void ResetChapterAchievement();  // must be called when another chapter was selected
  // Starts the quests of a new day. While the quest list is open, only ends the old quests: the list calls this again
  // when it closes.
  void ResetDailyQuest();
  static bool IsExistDailyQuestPendingReward();
  static bool IsExistAchievementPendingReward(QuestType achievementType, int no);

 private:
  OrderedMap<UserEventType, std::vector<int>> dailyQuests_;  // ids by the event that they count
  std::vector<UserEventType> chapterEvents_;  // events that count for achievements of the selected chapter
};
