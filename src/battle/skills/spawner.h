// Makes the copies of a cast, places and launches them, and ends the cast when all have come back. It stands on a
// skill's root, or in a stage of a copy that launches others on its way. The copies below it are its templates.
//
//   AngleShoot      in a fan or a ring, each sent outwards
//   AllAreaShoot    anywhere in a rectangle of the field
//   SideShoot       at the left and the right edge of what is seen
//   AreaShoot       around its place
//   ContinuosShoot  all from its place
//   SequentialCopy  one of two, by chance
//
// All at once; with an interval one by one; with bursts one volley after the other.
#pragma once

#include <vector>

#include "battle/skills/function.h"
#include "engine/world/template.h"

class Animator;

#define SPAWN_KINDS(X) \
  X(AngleShoot, 0) X(AllAreaShoot, 1) X(SideShoot, 2) X(AreaShoot, 3) X(ContinuosShoot, 4) X(SequentialCopy, 5)
ENUM(SpawnKind, int, SPAWN_KINDS)

class SkillFunction_CopyExecute : public SkillFunction {
 public:
  SpawnKind kind = SpawnKind::AngleShoot;
  int countIndex = 2, intervalIndex = 0, burstCountIndex = 0;
  int count = 0;  // where no column says it

  // of a fan
  Vec2 angle{0, 360};                       // its first and last copy, in degrees; the aim is at 90
  bool connected = true;                    // a ring: the last doesn't stand on the first
  bool generateToTarget = false;            // turned to the aim; otherwise 90 is up the field
  float spreadRange = 1;                    // how far from the middle they begin
  bool randomGenerate = false;              // who gets which place is chance, and its middle is the hero
  bool randomGenerateBetweenAngle = false;  // so are both ends

  float range = 1.5f;                  // of an area, in the skill's proportions
  Rect areaRect{{-4, -2}, {4, 5}};     // of the field
  Vec2 cameraHeightRatio{0.4f, 0.8f};  // of the edges, from the lower end of what is seen
  Vec2 randomTarget;                   // each after the first aims anew, at somebody of this part of those in reach

  // What opens before the first copy and closes behind the last.
  Ref<Animator> animator;
  float startTime = 0.8333f, endTime = 0.6667f;
  FIELDS(kind, countIndex, intervalIndex, burstCountIndex, count, angle, connected, generateToTarget, spreadRange,
         randomGenerate, randomGenerateBetweenAngle, range, areaRect, cameraHeightRatio, randomTarget, animator,
         startTime, endTime)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void OnEnded() override;  // what still flies fades
  void Clear() override;
  void Back();             // one of them
  bool IsVisible() const;  // some that are back are still seen

 protected:
  void Frame(float seconds) override;

 private:
  void SetProjectileCount(int wanted);
  void SetStartPositions();
  void GetAnglePositions();
  void Launch();  // those that are due together
  void CopyReturn();
  Routine Open();
  Routine Close();

  std::vector<Object*> templates_;
  std::vector<SkillFunction_Copy*> projectiles_;
  std::vector<Vec2> places_;  // of one volley, from where it stands then: it may be on its way
  int volley_ = 0, launched_ = 0, back_ = 0;
  float wait_ = 0, interval_ = 0;
  bool active_ = false;
};
