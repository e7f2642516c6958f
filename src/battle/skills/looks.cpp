/*
 * Parts that time and place what a skill shows and plays. Most of the work starts in Execute:
 * waits run as routines, and the timers tell Time when they are over, so that others can react.
 * What has to be found or remembered once, such as particles, a clip player's events or a starting
 * position, is fetched in Initialize, which must therefore come first.
 */
#include "battle/skills/looks.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/skills/copy.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "foundation/values/chance.h"
#include "media/sound_manager.h"

COMPONENT(SkillFunction_ActiveSound)
COMPONENT(SkillFunction_Animator)
COMPONENT(SkillFunction_CopyReturn)
COMPONENT(SkillFunction_OnGround)
COMPONENT(SkillFunction_Particle)
COMPONENT(SkillFunction_RandomImage)
COMPONENT(SkillFunction_ShowLater)

void SkillFunction_ActiveSound::Execute() {
  if (delay > 0)
    Start(Wait());
  else
    ActiveSound();
}

Routine SkillFunction_ActiveSound::Wait() {
  co_await Seconds(delay);
  // The skill may have stopped during the wait.
  if (IsPlaying()) ActiveSound();
}

void SkillFunction_ActiveSound::ActiveSound() const {
  if (checkCameraView) {
    Rect seen = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
    // Only the upper limits move: an area from (-5, -10) to (5, 10) then reaches to (6, 12).
    seen.max += seen.Size() * 0.1f;  // what begins just outside is heard
    if (!seen.Contains(Owner().WorldPosition())) return;
  }
  SoundManager::ActiveSound(soundType);
}

void SkillFunction_Animator::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  Listen(GetOrAdd<ClipPlayer>(Owner())->event,
         [this](const ClipEvent& event) { Notify(SkillNews::Event, nullptr, event.name); });
}

// Relies on Initialize, which adds the clip player if there is none.
void SkillFunction_Animator::OnEnded() { Owner().Get<ClipPlayer>()->Stop(); }

Routine SkillFunction_CopyReturn::Count() {
  co_await Seconds(timeIndex ? Skill->Value(timeIndex) : returnTime);
  Notify(SkillNews::Time);
}

void SkillFunction_ShowLater::Execute() {
  if (!shown) return;
  shown->SetActive(false);
  Start(Wait());
}

Routine SkillFunction_ShowLater::Wait() {
  // With 0.1 seconds in the table, copy 3 waits 0.3 seconds. Copy 0, or a part without a
  // projectile, doesn't wait.
  const float wait = Skill->Value(delayTimeIndex) * float(projectile ? projectile->No : 0);
  if (wait > 0) co_await Seconds(wait);
  shown->SetActive(true);
}

void SkillFunction_Particle::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  particles_ = Owner().All<Particles>(true);
}

Routine SkillFunction_Particle::Count() {
  constexpr float last = 0.5f;  // seconds in which the last ones vanish
  float seconds = Skill->Value(durationIndex);
  if (!durationIndex)
    for (const Particles* particles : particles_) seconds = std::max(seconds, particles->Duration());
  // Both waits add up to `seconds`: 2 seconds are split into 1.5 and 0.5. If there are only 0.3,
  // the particles stop at once and Time follows after 0.3.
  co_await Seconds(std::max(0.f, seconds - last));
  for (Particles* particles : particles_) particles->Stop();
  co_await Seconds(std::min(seconds, last));
  Notify(SkillNews::Time);
}

void SkillFunction_OnGround::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  home_ = Owner().Position();
}

void SkillFunction_OnGround::Execute() {
  constexpr float usual = 0.55f, huge = 1.5f;  // from the feet to the middle
  // Undoes the shift of an earlier run, which would otherwise add up.
  Owner().SetPosition(home_);
  const MonsterController* target = Skill->TargetUnit.Get();
  const float height = target ? (target->GetCenter() - target->Feet()).y : 0;
  // Also leaves without a target, as the height is 0 then; so the target can be used below.
  if (height <= usual) return;
  Vec2 place = Owner().WorldPosition() - Vec2{0, height - usual};
  if (height > huge) place.y = std::min(place.y, target->Feet().y);  // behind him it would stick out at his sides
  Owner().SetWorldPosition(place);
}

void SkillFunction_RandomImage::Execute() {
  if (sprites.empty()) return;
  // In turn, copy 4 of 3 pictures shows picture 1. Without a projectile there is no number, so
  // chance decides.
  const size_t no =
      inTurn && projectile ? size_t(projectile->No) % sprites.size() : size_t(GetRandom().Int(0, int(sprites.size())));
  GetOrAdd<Sprite>(Owner())->SetPicture(sprites[no]);
}
