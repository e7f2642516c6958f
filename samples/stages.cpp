#include "foundation/function.h"
#include "foundation/popups.h"
#include "playerdata/quest_data.h"
#include "playerdata/user_data_manager.h"
#include "samples/player.h"
#include "samples/sample.h"

namespace {
// Has held the first stages well, and is about to play the fifth.
void PlayStages() {
  for (const auto& [stage, wall] : {std::pair(1, 100), {2, 60}, {3, 100}, {4, 100}}) {
    UserDataManager::AddClearStage(1, stage);
    for (const UserEventType kind : {UserEventType::RemainHP50, UserEventType::RemainHP100})
      UserDataManager::UserAchievementData.AddAchievementCount(QuestType::Stage, Function::GetStageLevel(1, stage),
                                                               kind, wall);
  }
  UserDataManager::SetSelectedChapterNo(1);
  UserDataManager::SetSelectedStageNo(4);
}
}  // namespace

SAMPLE(StageSelect) {
  BuildSamplePlayer(world);
  PlayStages();
  OpenPopup("UIPopup_StageSelect");
}
