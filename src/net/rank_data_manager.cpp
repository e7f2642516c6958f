#include "net/rank_data_manager.h"

#include "foundation/runtime/time_manager.h"

COMPONENT(RankDataManager)

int RiftRankState::GetRemainTime() const { return endTime - TimeManager::GetCurrentTime(true); }
