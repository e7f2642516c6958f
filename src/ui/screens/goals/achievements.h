// Functions that show achievements in a UIGoalList. `chapter` is 0 for achievements that don't belong to a chapter.
#pragma once

#include "foundation/ids/event_type.h"
#include "ui/kit/rewards/goal_row.h"

Goal MakeAchievementRowData(QuestType questType, int chapter, UserEventType eventType);
void ShowAchievements(UIGoalList& goalList, QuestType questType, int chapter);
