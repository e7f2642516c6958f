// The parts of a skill that show something, play a sound or wait.
#pragma once

#include <string>
#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"
#include "foundation/ids/sound_type.h"

class Particles;

class SkillFunction_ActiveSound : public SkillFunction {
 public:
  SoundType soundType = SoundType::None;
  float delay = 0;               // seconds
  bool checkCameraView = false;  // true: no sound if the object is outside of the screen
  FIELDS(soundType, delay, checkCameraView)
  void Execute() override;

 private:
  Routine PlayAfterDelay();
  void ActiveSound() const;
};

// Reports each event in the object's animation clip as SkillEvent::ClipEvent.
class SkillFunction_Animator : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void OnEnded() override;  // stops the clip, so that its events do no more damage
};

// A timer. When the timer has expired, reports the event SkillEvent::Time.
class SkillFunction_CopyReturn : public SkillFunction {
 public:
  float returnTime = 1;  // seconds; used if `timeColumn` is 0
  int timeColumn = 0;    // the column of Table_Skill that contains the timer's duration in seconds
  FIELDS(returnTime, timeColumn)
  void Execute() override { Start(ReportAfterTime()); }

 private:
  Routine ReportAfterTime();
};

// Shows the object `objectToShow` after a delay. The delay grows from one projectile of a cast to the next.
class SkillFunction_ShowLater : public SkillFunction {
 public:
  Ref<Object> objectToShow;
  int delayPerProjectileColumn = 4;  // the column of Table_Skill that contains the seconds between two projectiles
  FIELDS(objectToShow, delayPerProjectileColumn)
  void Execute() override;

 private:
  Routine ShowAfterDelay();
};

// Plays the particles of the object and of all its child objects. When all particles have vanished, reports the event
// SkillEvent::Time.
class SkillFunction_Particle : public SkillFunction {
 public:
  // The column of Table_Skill that says for how many seconds the particles play. 0: for their usual duration.
  int durationColumn = 0;
  FIELDS(durationColumn)
  void Initialize(SkillController& skillController) override;
  void Execute() override { Start(PlayParticles()); }

 private:
  Routine PlayParticles();
  std::vector<Particles*> particles_;
};

// Moves the object down to the target's feet if the target is a large monster.
class SkillFunction_PlaceOnGround : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void Execute() override;

 private:
  Vec2 initialPosition_;
};

// Shows a random picture. With `usesPicturesInOrder`, each projectile shows the next picture of the list instead.
class SkillFunction_RandomImage : public SkillFunction {
 public:
  std::vector<std::string> pictureNames;
  bool usesPicturesInOrder = false;
  FIELDS(pictureNames, usesPicturesInOrder)
  void Execute() override;
};
