#include "engine/sound/sound_mixer.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float volumeChangeSeconds = 0.01f;  // the time in which the volume changes from 0 to 1
constexpr float maxPeak = 0.95f;
constexpr float limitRecoverySeconds = 0.3f;

// Interpolates smoothly between the samples b (at 0) and c (at 1); a and d are the samples before and after them.
float Interpolate(float a, float b, float c, float d, float at) {
  const float linear = (c - a) * 0.5f, quadratic = a - 2.5f * b + 2 * c - 0.5f * d,
              cubic = (d - a) * 0.5f + 1.5f * (b - c);
  return ((cubic * at + quadratic) * at + linear) * at + b;
}
}  // namespace

SoundMixer::Voice* SoundMixer::Find(Id id) {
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
      const auto getImportance = [](const Voice& v) { return std::pair(-v.settings.priority, v.id); };
      if (!leastImportant || getImportance(voice) < getImportance(*leastImportant)) leastImportant = &voice;
    } else if (!free || voice.id < free->id) {
      free = &voice;
    }
  }
  if (playingCount == maxVoices) {
    if (leastImportant->settings.priority < settings.priority) return 0;
    leastImportant->isFadingOut = true;
    leastImportant->fadeStep = -1 / volumeChangeSeconds;
  }
  Voice& voice = *free;
  voice = Voice{.id = ++lastId_, .clip = std::move(clip), .settings = settings};
  voice.gain = settings.muted ? 0 : settings.volume;
  if (settings.fadeIn > 0) voice.fade = 0, voice.fadeStep = 1 / settings.fadeIn;
  return voice.id;
}

bool SoundMixer::IsPlaying(Id id) const {
  std::scoped_lock lock(mutex_);
  const Voice* voice = const_cast<SoundMixer*>(this)->Find(id);
  return voice && !voice->isFadingOut;
}

void SoundMixer::Stop(Id id, float fadeOut) {
  std::scoped_lock lock(mutex_);
  Voice* voice = Find(id);
  if (!voice) return;
  voice->isFadingOut = true;
  voice->fadeStep = -1 / std::max(fadeOut, 0.005f);
}

void SoundMixer::StopAll() {
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_) voice = {};
}

void SoundMixer::StopSingle() {
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_)
    if (!voice.settings.loop) voice = {};
}

void SoundMixer::SetVolume(Id id, float volume) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = Find(id)) voice->settings.volume = volume;
}

void SoundMixer::SetPitch(Id id, float pitch) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = Find(id)) voice->settings.pitch = pitch;
}

void SoundMixer::SetMuted(Id id, bool muted) {
  std::scoped_lock lock(mutex_);
  if (Voice* voice = Find(id)) voice->settings.muted = muted;
}

void SoundMixer::Add(Voice& voice, float* out, float* music, int frames, int rate) {
  const Samples& samples = voice.clip->samples;
  const int64_t count = int64_t(samples.Frames());
  const double step = std::max(0.01, double(voice.settings.pitch) * soundRate / rate);
  const float target = voice.settings.muted ? 0 : voice.settings.volume;
  const float gainStep = 1 / (volumeChangeSeconds * float(rate)), fadeStep = voice.fadeStep / float(rate);
  const bool loop = voice.settings.loop;
  const auto sample = [&](int64_t frame, int channel) -> float {
    if (frame < 0 || frame >= count) {
      if (!loop) return 0;
      frame = (frame + count) % count;
    }
    return samples.data[size_t(frame * samples.channels + channel)];
  };
  for (int i = 0; i < frames; ++i) {
    if (voice.position >= double(count)) {
      if (!loop || !count) return void(voice = {});
      voice.position = std::fmod(voice.position, double(count));
    }
    voice.gain += std::clamp(target - voice.gain, -gainStep, gainStep);
    voice.fade = std::min(1.0f, voice.fade + fadeStep);
    if (voice.fade <= 0 && fadeStep < 0) return void(voice = {});
    const int64_t at = int64_t(voice.position);
    const float fraction = float(voice.position - double(at)), gain = voice.gain * voice.fade / 32768;
    const auto value = [&](int channel) {
      return gain * Interpolate(sample(at - 1, channel), sample(at, channel), sample(at + 1, channel),
                                sample(at + 2, channel), fraction);
    };
    const float left = value(0), right = samples.channels == 2 ? value(1) : left;
    out[2 * i] += left;
    out[2 * i + 1] += right;
    if (music) music[2 * i] += left, music[2 * i + 1] += right;
    voice.position += step;
  }
}

void SoundMixer::Mix(float* out, int frames, int rate, float* music) {
  std::fill(out, out + 2 * frames, 0.0f);
  if (music) std::fill(music, music + 2 * frames, 0.0f);
  std::scoped_lock lock(mutex_);
  for (Voice& voice : voices_) {
    if (!voice.id) continue;
    if (voice.clip->ready.load(std::memory_order_acquire))
      Add(voice, out, voice.clip->isMusic ? music : nullptr, frames, rate);
    else if (voice.isFadingOut)
      voice = {};
  }
  // When many sounds together are too loud, reduces the volume of all of them. Clipping would distort them.
  const float recoveryStep = 1 / (limitRecoverySeconds * float(rate));
  for (int i = 0; i < frames; ++i) {
    const float peak = std::max(std::abs(out[2 * i]), std::abs(out[2 * i + 1]));
    volumeLimit_ = std::min(1.0f, volumeLimit_ + recoveryStep);
    if (peak * volumeLimit_ > maxPeak) volumeLimit_ = maxPeak / peak;
    out[2 * i] *= volumeLimit_;
    out[2 * i + 1] *= volumeLimit_;
    if (music) music[2 * i] *= volumeLimit_, music[2 * i + 1] *= volumeLimit_;
  }
}
