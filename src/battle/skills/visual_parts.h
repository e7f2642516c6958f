// The parts that show something, play a sound or wait. Sprites, clips, particles and tweens play by themselves when
// their phase is shown; these parts do what depends on the skill.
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
  bool checkCameraView = false;  // no sound outside of the screen
  FIELDS(soundType, delay, checkCameraView)
  void Execute() override;

 private:
  Routine PlayAfterDelay();
  void ActiveSound() const;
};

// Reports the events of its object's clip player as Event.
class SkillFunction_Animator : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void OnEnded() override;  // stops the clip, because a projectile that has ended does no more damage
};

// A timer. Reports Time when it has expired.
class SkillFunction_CopyReturn : public SkillFunction {
 public:
  float returnTime = 1;
  int timeIndex = 0;  // not 0: the column with the time, instead of `returnTime`
  FIELDS(returnTime, timeIndex)
  void Execute() override { Start(ReportAfterTime()); }

 private:
  Routine ReportAfterTime();
};

// Shows an object after a delay, which is longer for each next projectile. So the projectiles appear one after another,
// although all of them do their damage at once.
class SkillFunction_ShowLater : public SkillFunction {
 public:
  Ref<Object> shown;
  int delayTimeIndex = 4;
  FIELDS(shown, delayTimeIndex)
  void Execute() override;

 private:
  Routine ShowAfterDelay();
};

// Plays the particles of its object and of the objects below it: for the time in the column of `durationIndex`, or for
// as long as their recipes say. Reports Time when the last particles are gone.
class SkillFunction_Particle : public SkillFunction {
 public:
  int durationIndex = 0;
  FIELDS(durationIndex)
  void Initialize(SkillController& skillController) override;
  void Execute() override { Start(PlayParticles()); }

 private:
  Routine PlayParticles();
  std::vector<Particles*> particles_;
};

// Moves its object to the target's feet. The position in the template fits targets of normal height; for taller targets
// it is lowered.
class SkillFunction_OnGround : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void Execute() override;

 private:
  Vec2 initialPosition_;
};

// Shows one of several pictures: a random one or, with `inTurn`, the next one for each projectile.
class SkillFunction_RandomImage : public SkillFunction {
 public:
  std::vector<std::string> sprites;
  bool inTurn = false;
  FIELDS(sprites, inTurn)
  void Execute() override;
};
