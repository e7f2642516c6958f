// Lines of achievements as goals, for the screens that list them.
#pragma once

#include "foundation/ids/event_type.h"
#include "ui/kit/rewards/goal_row.h"

Goal AchievementGoal(QuestType group, int no, UserEventType type);
void ShowAchievements(UIGoalList& list, QuestType group, int no);
