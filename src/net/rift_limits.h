// How many rift points a server accepts from a player. The game never sends more, and tools/server refuses more.
//
// The limits must be above what battles can give: a battle of level 50 gives 760,000 points, and the table
// "DungeonData_Variable" increases them by 20 % with each level.
#pragma once

namespace RiftLimits {
inline constexpr int maxPointsPerSecond = 100'000;
inline constexpr int maxCountedSeconds = 300;  // of the time since the player has last sent points
inline constexpr int maxPointsPerRequest = maxPointsPerSecond * maxCountedSeconds;
}  // namespace RiftLimits
