// What a skill shows and sounds like. Pictures, clips, particles and tweens play by themselves whenever their stage is
// shown; these parts add what the engine can't know.
#pragma once

#include <string>
#include <vector>

#include "battle/skills/function.h"
#include "engine/world/template.h"
#include "foundation/ids/sound_type.h"

class Particles;

class SkillFunction_ActiveSound : public SkillFunction {
 public:
  SoundType soundType = SoundType::None;
  float delay = 0;
  bool checkCameraView = false;  // silent where nobody sees it
  FIELDS(soundType, delay, checkCameraView)
  void Execute() override;

 private:
  Routine Wait();
  void ActiveSound() const;
};

// Tells the events of the clip player beside it.
class SkillFunction_Animator : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void OnEnded() override;  // it holds its pose: one more blow would hurt nobody
};

// A timer: tells Time.
class SkillFunction_CopyReturn : public SkillFunction {
 public:
  float returnTime = 1;
  int timeIndex = 0;  // the row says it instead
  FIELDS(returnTime, timeIndex)
  void Execute() override { Start(Count()); }

 private:
  Routine Count();
};

// Shows an object later, and later still for each copy before its own: what is seen comes one by one, though all of it
// hurts at once.
class SkillFunction_ShowLater : public SkillFunction {
 public:
  Ref<Object> shown;
  int delayTimeIndex = 4;
  FIELDS(shown, delayTimeIndex)
  void Execute() override;

 private:
  Routine Wait();
};

// Particles on and below its object that come for as long as the row says, or as their recipes do. Tells Time when the
// last are gone.
class SkillFunction_Particle : public SkillFunction {
 public:
  int durationIndex = 0;
  FIELDS(durationIndex)
  void Initialize(SkillController& skillController) override;
  void Execute() override { Start(Count()); }

 private:
  Routine Count();
  std::vector<Particles*> particles_;
};

// Lies at the feet of whom the skill is aimed at. A template's place is right for somebody of usual height.
class SkillFunction_OnGround : public SkillFunction {
 public:
  void Initialize(SkillController& skillController) override;
  void Execute() override;

 private:
  Vec2 home_;
};

// Shows one of several pictures: by chance, or in turn from copy to copy.
class SkillFunction_RandomImage : public SkillFunction {
 public:
  std::vector<std::string> sprites;
  bool inTurn = false;
  FIELDS(sprites, inTurn)
  void Execute() override;
};
