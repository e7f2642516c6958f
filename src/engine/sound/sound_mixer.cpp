/*
 * Adds the playing voices into one stereo float buffer and turns the total down when it gets too
 * loud. Callers hold only an id: Play puts a clip into a slot, the setters look the id up and
 * change the slot's settings, and the next Mix reads them. A slot with id 0 is free. One mutex
 * guards the slots, because Mix may run on another thread than the callers.
 */
#include "engine/sound/sound_mixer.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float volumeChangeSeconds = 0.01f;  // the time in which the volume changes from 0 to 1
constexpr float maxPeak = 0.95f;
constexpr float volumeRecoverySeconds = 0.3f;  // the time in which limiterVolume_ grows from 0 to 1

// Returns a value between the samples `from` and `to` (cubic interpolation). `ratio` is 0 at `from` and 1 at `to`.
float InterpolateSamples(float previous, float from, float to, float next, float ratio) {
  // The slope at each end is half the difference between the two neighbours of that sample, so
  // successive curves join without a kink.
  const float linearCoefficient = (to - previous) * 0.5f,
              quadraticCoefficient = previous - 2.5f * from + 2 * to - 0.5f * next,
              cubicCoefficient = (next - previous) * 0.5f + 1.5f * (from - to);
  return ((cubicCoefficient * ratio + quadraticCoefficient) * ratio + linearCoefficient) * ratio + from;
}
}  // namespace

// The caller must hold mutex_ for as long as it uses the pointer. Id 0 has to be refused here,
// since it would match a free slot.
SoundMixer::Voice* SoundMixer::FindVoice(Id id) {
  for (Voice& voice : voices_)
    if (id && voice.id == id) return &voice;
  return nullptr;
}

SoundMixer::Id SoundMixer::Play(std::shared_ptr<const SoundClip> clip, const SoundSettings& settings) {
  if (!clip) return 0;
  std::scoped_lock lock(mutex_);
  Voice *free = nullptr, *leastImportant = nullptr;
  int playingCount = 0;
  for (Voice& voice : voices_) {
    if (voice.id && !voice.isFadingOut) {
      ++playingCount;
      // The smallest pair is the first to go: a higher priority number matters less, and among
      // equals the older voice loses. Of priorities 0, 2, 2 with ids 5, 7, 9, the voice with id 7
      // is chosen. A new sound of priority 2 then replaces it, while one of priority 3 is refused.
      const auto getImportance = [](const Voice& v) { return std::pair(-v.settings.priority, v.id); };
      if (!leastImportant || getImportance(voice) < getImportance(*leastImportant)) leastImportant = &voice;
    } else if (!free || voice.id < free->id) {
      free = &voice;
    }
  }
  if (playingCount == maxVoices) {
    if (leastImportant->settings.priority < settings.priority) return 0;
    leastImportant->isFadingOut = true;
    leastImportant->fadePerSecond = -1 / volumeChangeSeconds;
  }
  Voice& voice = *free;
  voice = Voice{.id = ++lastId_, .clip = std::move(clip), .settings = settings};
  voice.smoothVolume = settings.muted ? 0 : settings.volume;
  if (settings.fadeIn > 0) voice.fade = 0, voice.fadePerSecond = 1 / settings.fadeIn;
  return voice.id;
}

bool SoundMixer::IsPlaying(Id id) const {
  std::scoped_lock lock(mutex_);
  const Voice* voice = const_cast<SoundMixer*>(this)->FindVoice(id);
  return voice && !voice->isFadingOut;
}

void SoundMixer::Stop(Id id, float fadeOutSeconds) {
  std::scoped_lock lock(mutex_);
  Voice* voice = FindVoice(id);
  if (!voice) return;
  voice->isFadingOut = true;
  constexpr float minFadeOutSeconds = 0.005f;
  // The fade starts from its present value, so a voice halfway through its fade-in is gone after
  // half of `fadeOutSeconds`. The minimum prevents a division by zero.
  voice->fadePerSecond = -1 / std::max(fadeOutSeconds, minFadeOutSeconds);
}

void SoundMixer::StopAll() {
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_) voice = {};
}

void SoundMixer::StopUnloopedSounds() {
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_)
    if (!voice.settings.loop) voice = {};
}

void SoundMixer::SetVolume(Id id, float volume) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = FindVoice(id)) voice->settings.volume = volume;
}

void SoundMixer::SetPitch(Id id, float pitch) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = FindVoice(id)) voice->settings.pitch = pitch;
}

void SoundMixer::SetMuted(Id id, bool muted) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = FindVoice(id)) voice->settings.muted = muted;
}

void SoundMixer::MixVoice(Voice& voice, float* allSounds, float* musicOnly, int frameCount, int sampleRate) {
  // This may release the clip that `samples` refers to, so MixVoice must return right after it.
  const auto endVoice = [&] { voice = {}; };
  const Samples& samples = voice.clip->samples;
  const int64_t clipFrames = int64_t(samples.Frames());
  // Clip frames to advance per output frame: at equal rates, pitch 2 gives 2. The lower limit
  // keeps a voice moving even at pitch 0, so that an unlooped one still reaches its end.
  const double positionStep = std::max(0.01, double(voice.settings.pitch) * soundSampleRate / sampleRate);
  const float targetVolume = voice.settings.muted ? 0 : voice.settings.volume;
  const float maxVolumeStep = 1 / (volumeChangeSeconds * float(sampleRate)),
              fadeStep = voice.fadePerSecond / float(sampleRate);
  const bool loop = voice.settings.loop;
  const auto sampleAt = [&](int64_t frame, int channel) -> float {
    const bool isOutsideOfClip = frame < 0 || frame >= clipFrames;
    if (isOutsideOfClip && !loop) return 0;
    // Interpolation reads from one frame before the position to two after it. In a loop of 100
    // frames, -1 becomes 99 and 101 becomes 1, which leaves no gap at the seam.
    if (isOutsideOfClip) frame = (frame + clipFrames) % clipFrames;
    return samples.data[size_t(frame * samples.channels + channel)];
  };
  for (int i = 0; i < frameCount; ++i) {
    if (voice.position >= double(clipFrames)) {
      // An empty clip must end even when looped, because the fmod below can't divide by 0.
      if (!loop || clipFrames == 0) return endVoice();
      // Keeps the fraction by which the position overshot the end, so the loop stays in time.
      voice.position = std::fmod(voice.position, double(clipFrames));
    }
    voice.smoothVolume += std::clamp(targetVolume - voice.smoothVolume, -maxVolumeStep, maxVolumeStep);
    voice.fade = std::min(1.0f, voice.fade + fadeStep);
    const bool hasFadedOut = voice.fade <= 0 && fadeStep < 0;
    if (hasFadedOut) return endVoice();
    const int64_t frame = int64_t(voice.position);
    const float ratioToNextFrame = float(voice.position - double(frame));
    // Dividing by 32768 brings 16-bit samples into the range from -1 to 1.
    const float volume = voice.smoothVolume * voice.fade / 32768;
    const auto getOutput = [&](int channel) {
      return volume * InterpolateSamples(sampleAt(frame - 1, channel), sampleAt(frame, channel),
                                         sampleAt(frame + 1, channel), sampleAt(frame + 2, channel), ratioToNextFrame);
    };
    const float left = getOutput(0), right = samples.channels == 2 ? getOutput(1) : left;
    allSounds[2 * i] += left;
    allSounds[2 * i + 1] += right;
    if (musicOnly) musicOnly[2 * i] += left, musicOnly[2 * i + 1] += right;
    voice.position += positionStep;
  }
}

void SoundMixer::Mix(float* allSounds, int frameCount, int sampleRate, float* musicOnly) {
  std::fill(allSounds, allSounds + 2 * frameCount, 0.0f);
  if (musicOnly) std::fill(musicOnly, musicOnly + 2 * frameCount, 0.0f);
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_) {
    if (!voice.id) continue;
    // The acquire pairs with the release store made after the samples are filled in, so they are
    // complete once `ready` is seen. Until then a voice keeps its slot and position, and music
    // begins at its start. A stopped voice is freed at once, as MixVoice can't fade it out.
    if (voice.clip->ready.load(std::memory_order_acquire))
      MixVoice(voice, allSounds, voice.clip->isMusic ? musicOnly : nullptr, frameCount, sampleRate);
    else if (voice.isFadingOut)
      voice = {};
  }
  // Lowers limiterVolume_ while all sounds together are too loud, to avoid distortion.
  const float volumeIncreasePerFrame = 1 / (volumeRecoverySeconds * float(sampleRate));
  for (int i = 0; i < frameCount; ++i) {
    float &left = allSounds[2 * i], &right = allSounds[2 * i + 1];
    const float peak = std::max(std::abs(left), std::abs(right));
    limiterVolume_ = std::min(1.0f, limiterVolume_ + volumeIncreasePerFrame);
    // The drop is immediate but the recovery gradual: a peak of 1.9 sets the factor to 0.5, which
    // takes 0.15 seconds to return to 1. The factor carries over to the next call, so there is no
    // jump between buffers.
    if (peak * limiterVolume_ > maxPeak) limiterVolume_ = maxPeak / peak;
    left *= limiterVolume_;
    right *= limiterVolume_;
    // Music gets the factor found for the whole mix, so `musicOnly` matches its share of
    // `allSounds`.
    if (musicOnly) musicOnly[2 * i] *= limiterVolume_, musicOnly[2 * i + 1] *= limiterVolume_;
  }
}
