/*
 * Execute does a part's work at once or starts a routine that waits first, with some of the
 * durations read from columns of the skill's row. Initialize gathers what later calls rely on,
 * such as the particle list, the clip listener and the object's starting position, so it has to
 * run before Execute. Timers, particles and clips answer the skill through ReportEvent; the sound,
 * picture and placement parts report nothing. The number of a parent projectile staggers the
 * delayed display and can select the picture.
 */
#include "battle/skills/visual_parts.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/skills/projectile.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "foundation/values/game_random.h"
#include "media/sound_manager.h"

COMPONENT(SkillFunction_ActiveSound)
COMPONENT(SkillFunction_Animator)
COMPONENT(SkillFunction_CopyReturn)
COMPONENT(SkillFunction_PlaceOnGround)
COMPONENT(SkillFunction_Particle)
COMPONENT(SkillFunction_RandomImage)
COMPONENT(SkillFunction_ShowLater)

void SkillFunction_ActiveSound::Execute() {
  if (delay > 0)
    Start(PlayAfterDelay());
  else
    ActiveSound();
}

Routine SkillFunction_ActiveSound::PlayAfterDelay() {
  co_await Seconds(delay);
  // Playing may have ended during the wait, so it is checked again here. A sound without a delay
  // skips this check.
  if (IsPlaying()) ActiveSound();
}

void SkillFunction_ActiveSound::ActiveSound() const {
  if (checkCameraView) {
    Rect audibleArea = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
    audibleArea.max += audibleArea.Size() * 0.1f;  // a bit larger than the screen, at the top and on the right
    if (!audibleArea.Contains(Owner().WorldPosition())) return;
  }
  SoundManager::ActiveSound(soundType);
}

void SkillFunction_Animator::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  // Adds a ClipPlayer if the object has none, which lets OnEnded use it without a null check.
  Listen(GetOrAdd<ClipPlayer>(Owner())->event,
         [this](const ClipEvent& event) { ReportEvent(SkillEvent::ClipEvent, nullptr, event.name); });
}

void SkillFunction_Animator::OnEnded() { Owner().Get<ClipPlayer>()->Stop(); }

Routine SkillFunction_CopyReturn::ReportAfterTime() {
  co_await Seconds(timeColumn != noColumn ? Skill->GetValue(timeColumn) : returnTime);
  ReportEvent(SkillEvent::Time);
}

void SkillFunction_ShowLater::Execute() {
  if (!objectToShow) return;
  // Hidden first, so that the object stays out of sight during the wait.
  objectToShow->SetActive(false);
  Start(ShowAfterDelay());
}

Routine SkillFunction_ShowLater::ShowAfterDelay() {
  // With 0.1 in the column, projectile 0 appears without a wait and projectile 3 after 0.3
  // seconds. Without a parent projectile there is no wait.
  const float delay = Skill->GetValue(delayPerProjectileColumn) * float(parentProjectile ? parentProjectile->No : 0);
  if (delay > 0) co_await Seconds(delay);
  objectToShow->SetActive(true);
}

void SkillFunction_Particle::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  particles_ = Owner().GetAllInTree<Particles>(includeHidden);
}

Routine SkillFunction_Particle::PlayParticles() {
  constexpr float fadeTime = 0.5f;  // seconds in which the last particles vanish
  float playSeconds = Skill->GetValue(durationColumn);
  if (durationColumn == noColumn)
    for (const Particles* particles : particles_) playSeconds = std::max(playSeconds, particles->Duration());
  // The two waits add up to playSeconds: 2 seconds are split into 1.5 and 0.5, and 0.3 seconds
  // into 0 and 0.3.
  co_await Seconds(std::max(0.f, playSeconds - fadeTime));
  for (Particles* particles : particles_) particles->Stop();
  co_await Seconds(std::min(playSeconds, fadeTime));
  ReportEvent(SkillEvent::Time);
}

void SkillFunction_PlaceOnGround::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  initialPosition_ = Owner().Position();
}

void SkillFunction_PlaceOnGround::Execute() {
  constexpr float normalMonsterCenterHeight = 0.55f, hugeMonsterCenterHeight = 1.5f;  // above the feet, in units
  // Goes back to the stored position, or repeated casts would lower the object further and
  // further.
  Owner().SetPosition(initialPosition_);
  const MonsterController* target = Skill->TargetUnit.Get();
  const float centerHeight = target ? (target->GetCenter() - target->GetFeetPosition()).y : 0;
  if (centerHeight <= normalMonsterCenterHeight) return;
  // A center 1.0 above the feet lowers the object by 0.45. The return above also covers a missing
  // target, whose height counts as 0.
  Vec2 position = Owner().WorldPosition() - Vec2{0, centerHeight - normalMonsterCenterHeight};
  // This position can still be above the feet of a huge monster. Then the object is placed at the height of the feet.
  if (centerHeight > hugeMonsterCenterHeight) position.y = std::min(position.y, target->GetFeetPosition().y);
  Owner().SetWorldPosition(position);
}

void SkillFunction_RandomImage::Execute() {
  if (pictureNames.empty()) return;
  // Without a parent projectile there is no number to count by, so the choice is random. In order,
  // projectile 4 of three pictures shows index 1.
  const bool isRandom = !usesPicturesInOrder || !parentProjectile;
  const size_t index = isRandom ? size_t(GetRandom().Int(0, int(pictureNames.size())))
                                : size_t(parentProjectile->No) % pictureNames.size();
  GetOrAdd<Sprite>(Owner())->SetPicture(pictureNames[index]);
}
