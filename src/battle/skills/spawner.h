// Creates and launches the projectiles of a cast. Ends the cast when all projectiles have ended. The spawner is a
// component of the skill's root object. Projectiles that launch other projectiles have a spawner of their own. The
// child objects of the spawner are templates: the spawner copies them for each projectile.
//
// SpawnKind says where the projectiles start:
//
//   AngleShoot      in a fan or a ring; all projectiles fly outwards
//   AllAreaShoot    at random positions in a rectangle of the field
//   SideShoot       at the left and the right edge of the screen
//   AreaShoot       at random positions around the spawner
//   ContinuosShoot  at the spawner's position
//   SequentialCopy  at the spawner's position; there are two projectiles, but only one of them is launched, at random
//
// Usually, the spawner launches all projectiles at once. With `intervalColumn`, it launches one projectile after
// another. With `burstCountColumn`, it launches several groups of projectiles, one after another.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Animator;

#define SPAWN_KINDS(X) \
  X(AngleShoot, 0) X(AllAreaShoot, 1) X(SideShoot, 2) X(AreaShoot, 3) X(ContinuosShoot, 4) X(SequentialCopy, 5)
ENUM(SpawnKind, int, SPAWN_KINDS)

class SkillFunction_CopyExecute : public SkillFunction {
 public:
  SpawnKind kind = SpawnKind::AngleShoot;
  int countColumn = 2, intervalColumn = 0, burstCountColumn = 0;
  int count = 0;  // the number of projectiles, if `countColumn` is 0

  // ---- AngleShoot ----
  Vec2 angle{0, 360};                       // the directions of the first and the last projectile, in degrees
  bool connected = true;                    // true: a ring; false: a fan
  bool generateToTarget = false;            // true: 90 degrees point to the target; false: they point up the field
  float spreadRange = 1;                    // the distance from the center at which the projectiles start
  bool randomGenerate = false;              // mixes the order of the directions, and uses the hero as the center
  bool randomGenerateBetweenAngle = false;  // rolls the first and the last direction between the two values of `angle`

  // ---- other kinds ----
  float range = 1.5f;                  // for AreaShoot: the radius of the area (see SkillController::Matrix)
  Rect areaRect{{-4, -2}, {4, 5}};     // for AllAreaShoot: the rectangle of the field
  Vec2 cameraHeightRatio{0.4f, 0.8f};  // for SideShoot: the lowest and the highest position on the screen, from 0 to 1

  // If this is {0, 0}, all projectiles have the same target. Otherwise, each projectile except the first one gets a
  // random target. For example, {0, 0.5} allows only the half of the monsters that came into range first.
  Vec2 randomTarget;

  // An animation that starts `startTime` seconds before the first projectile, and ends `endTime` seconds after the last
  // projectile.
  Ref<Animator> animator;
  float startTime = 0.8333f, endTime = 0.6667f;
  FIELDS(kind, countColumn, intervalColumn, burstCountColumn, count, angle, connected, generateToTarget, spreadRange,
         randomGenerate, randomGenerateBetweenAngle, range, areaRect, cameraHeightRatio, randomTarget, animator,
         startTime, endTime)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void OnEnded() override;  // ends all projectiles
  void Clear() override;
  void OnProjectileEnded();
  bool HasDisappearingProjectile() const;

 protected:
  void OnUpdate(float seconds) override;

 private:
  void SetProjectileCount(int newCount);
  void SetStartPositions();
  // Fills startPositions_ for AngleShoot, at first with world positions. Execute then makes them relative to the
  // spawner. Can also aim the skill at a random monster.
  void GetAnglePositions();
  void LaunchGroup();
  // Ends the cast. If the spawner belongs to a projectile, only reports the event End to it.
  void CopyReturn();
  Routine LaunchAfterStartAnimation();
  Routine ReturnAfterEndAnimation();

  std::vector<Object*> projectileTemplates_;
  std::vector<SkillFunction_Copy*> projectiles_;
  std::vector<Vec2> startPositions_;  // for the projectiles of one group, relative to the spawner
  int groupSize_ = 0;                 // how many projectiles are launched at once
  int launchedCount_ = 0, endedProjectileCount_ = 0;
  float timeToNextGroup_ = 0, interval_ = 0;  // seconds
  bool isLaunching_ = false;
};
