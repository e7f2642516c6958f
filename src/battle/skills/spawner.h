// Creates the projectiles of a cast, sets their positions, launches them, and ends the cast when all projectiles have
// ended. The spawner belongs to the skill's root, or to a phase of a projectile that launches others on its way. The
// projectiles below its object are its templates.
//
//   AngleShoot      in a fan or a ring, each flying outwards
//   AllAreaShoot    at random positions in a rectangle of the field
//   SideShoot       at the left and the right edge of the screen
//   AreaShoot       around the spawner
//   ContinuosShoot  all at the spawner's position
//   SequentialCopy  one of two projectiles, at random
//
// All projectiles are launched at once; with an interval, one after another; with bursts, one group after another.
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
  int countIndex = 2, intervalIndex = 0, burstCountIndex = 0;
  int count = 0;  // the number of projectiles, if there is no column for it

  // ---- AngleShoot ----
  // The direction of the first and the last projectile in degrees; 90 points to the target.
  Vec2 angle{0, 360};
  // True: a full circle, in which the last projectile has another direction than the first.
  bool connected = true;
  bool generateToTarget = false;  // the fan points to the target; otherwise up the field
  float spreadRange = 1;          // the distance at which the projectiles start
  // The projectiles get the directions in a random order, and start around the hero.
  bool randomGenerate = false;
  bool randomGenerateBetweenAngle = false;  // the first and the last direction are random, too

  float range = 1.5f;               // AreaShoot: the radius, in the skill's proportions
  Rect areaRect{{-4, -2}, {4, 5}};  // AllAreaShoot
  // SideShoot: the lowest and the highest position, as a ratio of the screen's height.
  Vec2 cameraHeightRatio{0.4f, 0.8f};
  // Not 0: each projectile after the first has a new random target, from this part of the monsters in range.
  Vec2 randomTarget;

  // The animation of the spawner itself: it starts before the first projectile, and its trigger "End" is set after the
  // last.
  Ref<Animator> animator;
  float startTime = 0.8333f, endTime = 0.6667f;
  FIELDS(kind, countIndex, intervalIndex, burstCountIndex, count, angle, connected, generateToTarget, spreadRange,
         randomGenerate, randomGenerateBetweenAngle, range, areaRect, cameraHeightRatio, randomTarget, animator,
         startTime, endTime)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void OnEnded() override;  // lets the projectiles that still fly fade out
  void Clear() override;
  void OnProjectileEnded();
  bool IsVisible() const;  // whether a projectile that has ended is still visible

 protected:
  void Frame(float seconds) override;

 private:
  void SetProjectileCount(int newCount);
  void SetStartPositions();
  void GetAnglePositions();
  void Launch();  // launches the next group
  void CopyReturn();
  Routine LaunchAfterStart();
  Routine ReturnAfterEnd();

  std::vector<Object*> templates_;
  std::vector<SkillFunction_Copy*> projectiles_;
  std::vector<Vec2> startPositions_;  // of one group, relative to the spawner, which may move
  int groupSize_ = 0, launchedCount_ = 0, endedCount_ = 0;
  float timeToNext_ = 0, interval_ = 0;
  bool isLaunching_ = false;
};
