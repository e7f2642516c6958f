// Counts what the player does, for example how many monsters he kills. Achievements, daily quests and profile rewards
// use these counts. The game calls SendUserEventAction for each event.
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

  static void SendUserEventAction(UserEventType eventType, const BigInteger& count);  // uses the selected chapter
  static void SendUserEventAction(UserEventType eventType, const BigInteger& count, int chapter);

  // Emitted when quests or achievements of this type have changed.
  static Signal<>& OnQuestRefresh(QuestType achievementType);
  static void SendQuestRefresh(QuestType achievementType);

  void SetDailyQuestIDList();      // updates questIDsByEventType_
  void ResetChapterAchievement();  // must be called after the player has selected another chapter
  // Starts the quests of the new day. If the quest list is open, the quests only start when the list closes.
  void ResetDailyQuest();
  static bool IsExistDailyQuestPendingReward();  // whether a chest of the daily quests can be claimed
  static bool IsExistAchievementPendingReward(QuestType achievementType, int no);

 private:
  OrderedMap<UserEventType, std::vector<int>> questIDsByEventType_;  // the daily quests that count each event
  // The events that count for achievements of the selected chapter.
  std::vector<UserEventType> chapterAchievementEventTypes_;
};
