/*
 * Turns a SoundRecipe into 16-bit mono samples, and holds the tone, reverb and loudness code that
 * the tune renderer uses, too. Render sizes a buffer with GetSoundSeconds, lets AddRepeatedTone
 * add each tone through AddRepetition, and then applies distortion, reverb, a high-pass filter, a
 * final fade and a loudness gain, in this order. The length functions must agree with the
 * rendering functions: a tone that lasts longer than GetLastRepetitionEnd says is cut off. All
 * randomness comes from fixed seeds, so the same recipe gives the same samples.
 */
#include "engine/sound/synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace synth {
namespace {
constexpr float samplesPerSecond = soundSampleRate;
constexpr float pi = std::numbers::pi_v<float>;
constexpr float decayRate = 6.9078f;  // exp(-decayRate) is 1/1000
constexpr float minReleaseSeconds = 0.02f;
constexpr int blockSize = 16;  // pitch, volume and filter are updated after this number of samples

// Returns sin(2 * pi * phase). Uses a table, because std::sin is slower.
float GetSine(float phase) {
  constexpr int tableSize = 4096;
  static const std::array<float, tableSize + 1> sineTable = [] {
    std::array<float, tableSize + 1> sines;
    for (int i = 0; i <= tableSize; ++i) sines[size_t(i)] = float(std::sin(2 * std::numbers::pi * i / tableSize));
    return sines;
  }();
  const float tablePosition = (phase - std::floor(phase)) * tableSize;
  const size_t tableIndex = size_t(tablePosition);
  const float ratioToNext = tablePosition - float(tableIndex);
  return sineTable[tableIndex] + (sineTable[tableIndex + 1] - sineTable[tableIndex]) * ratioToNext;
}

struct Noise {
  uint32_t state;
  float Next() {  // from -1 to 1
    state = state * 1664525 + 1013904223;
    return float(int32_t(state)) * (1 / 2147483648.0f);
  }
};

// Returns a value that smooths the jump of a wave at phase 0 (PolyBLEP). The caller must add this value to the wave.
// `phasePerSample` is the change of the phase per sample.
float GetWaveJumpSmoothing(float phase, float phasePerSample) {
  // `phase` must be from 0 to 1. The correction reaches one sample to each side of the jump and
  // fits a jump up from -1 to 1: with phasePerSample 0.1, phase 0.05 gives 0.5 + 0.5 - 0.25 - 1 =
  // -0.25, and phase 0.95 gives 0.25.
  const bool isAfterJump = phase < phasePerSample;
  const bool isBeforeJump = phase > 1 - phasePerSample;
  if (isAfterJump) {
    const float samplesFromJump = phase / phasePerSample;
    return samplesFromJump + samplesFromJump - samplesFromJump * samplesFromJump - 1;
  }
  if (isBeforeJump) {
    const float samplesFromJump = (phase - 1) / phasePerSample;  // negative
    return samplesFromJump * samplesFromJump + samplesFromJump + samplesFromJump + 1;
  }
  return 0;
}

float GetWaveValue(Wave wave, float phase, float phasePerSample) {
  phase -= std::floor(phase);
  // Half a cycle away from `phase`. With it, the triangle starts at its peak: phase 0 gives 1, and
  // phase 0.5 gives -1.
  const float oppositePhase = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
  switch (wave) {
    case Wave::Triangle: return 1 - 4 * std::abs(oppositePhase - 0.5f);
    case Wave::Saw: return 2 * phase - 1 - GetWaveJumpSmoothing(phase, phasePerSample);
    case Wave::Square:
      // A square jumps up at phase 0 and down at phase 0.5, so it needs two corrections with
      // opposite signs.
      return (phase < 0.5f ? 1 : -1) + GetWaveJumpSmoothing(phase, phasePerSample) -
             GetWaveJumpSmoothing(oppositePhase, phasePerSample);
    default: return GetSine(phase);
  }
}

// Removes high frequencies, low frequencies or both from a sound (state variable filter).
struct Filter {
  float low = 0, band = 0, g = 0, k = 2, scale = 1;
  void SetFrequency(float cutoff, float resonance) {
    g = std::tan(pi * std::clamp(cutoff, 20.0f, samplesPerSecond * 0.45f) / samplesPerSecond);
    // `k` is the damping: 2 without resonance, 0.1 at full resonance. It must stay above 0, or the
    // filter would ring forever.
    k = 2 - 1.9f * resonance;
    scale = 1 / (1 + g * (g + k));
  }
  float Run(float in, FilterKind kind) {
    // `high` is solved first, from the values that `band` and `low` kept from the previous sample.
    // Both are updated only after all three outputs are known.
    const float high = (in - (g + k) * band - low) * scale, middle = g * high + band, bottom = g * middle + low;
    band = g * high + middle;
    low = g * middle + bottom;
    return kind == FilterKind::LowPass ? bottom : kind == FilterKind::BandPass ? middle * k : high;
  }
};

// The sound of a plucked string (Karplus-Strong synthesis).
class Plucked {
 public:
  // Fills the delay line with one vibration of noise, which Next then repeats and dulls. Must be
  // called before Next, because the line is empty until then. The 0.5 below makes up for the delay
  // of the averaging in Next.
  void Pluck(float pitch, float decay, uint32_t seed) {
    // The duration of one vibration, in samples. delayLine_ can only delay by whole samples, so tuningFactor_ adds the
    // rest.
    const float length = std::max(samplesPerSecond / pitch - 0.5f, 4.0f);
    // Leaves between 0.3 and 1.3 samples for tuningFactor_. For 440 Hz, `length` is 72.23, so the
    // line gets 71 samples and the fraction is 1.23.
    const int wholeSamples = int(length - 0.3f);
    const float fraction = length - float(wholeSamples);
    tuningFactor_ = (1 - fraction) / (1 + fraction);
    // This gain applies once per vibration, and there are pitch * decay vibrations during `decay`.
    // For 440 Hz and 0.3 s, 132 vibrations with a gain of 0.949 give 1/1000.
    repetitionGain_ = std::pow(0.001f, 1 / (pitch * decay));
    delayLine_.resize(size_t(wholeSamples));
    Noise noise{seed};
    float filteredSample = 0, sum = 0, power = 0;
    for (float& value : delayLine_) value = filteredSample += 0.6f * (noise.Next() - filteredSample), sum += value;
    for (float& value : delayLine_) value -= sum / float(wholeSamples), power += value * value;
    for (float& value : delayLine_) value *= 0.5f / std::sqrt(power / float(wholeSamples) + 1e-9f);
  }
  float Next() {
    const float sample = delayLine_[index_], smoothed = repetitionGain_ * 0.5f * (sample + previousSample_);
    const float tuned = tuningFactor_ * (smoothed - previousTuned_) + previousSmoothed_;
    previousSample_ = sample;
    previousSmoothed_ = smoothed;
    previousTuned_ = tuned;
    delayLine_[index_] = tuned;
    if (++index_ == delayLine_.size()) index_ = 0;
    return sample;
  }

 private:
  std::vector<float> delayLine_;
  size_t index_ = 0;
  float tuningFactor_ = 0, repetitionGain_ = 0;
  float previousSample_ = 0, previousSmoothed_ = 0, previousTuned_ = 0;
};

// Returns a factor that falls from 1 to 1/1000 during `duration`.
float GetDecayFactor(float time, float duration) { return std::exp(-decayRate * time / std::max(duration, 0.001f)); }

// Returns a volume that falls from 1 to 0 during `duration`.
float GetFadeVolume(float time, float duration) {
  // Subtracting 0.001 and dividing by 0.999 makes the curve end at exactly 0, so that there is no
  // click. The comparison comes first, so a duration of 0 never reaches the division.
  return time >= duration ? 0 : (std::exp(-decayRate * time / duration) - 0.001f) / 0.999f;
}

float GetToneVolume(const Tone& tone, float time, float secondsUntilRelease) {
  float volume = 1;
  if (time < tone.attack) {
    const float progress = time / tone.attack;
    volume = progress * progress * (3 - 2 * progress);
  } else {
    volume = tone.sustain + (1 - tone.sustain) * GetFadeVolume(time - tone.attack, tone.decay);
  }
  // A tone with neither release nor sustain ignores its release time and just decays. With sustain
  // but no release, it fades in minReleaseSeconds, as it would otherwise never end.
  const bool isReleased = time > secondsUntilRelease && (tone.release > 0 || tone.sustain > 0);
  if (isReleased) volume *= GetFadeVolume(time - secondsUntilRelease, std::max(tone.release, minReleaseSeconds));
  return volume;
}

// Must match GetToneVolume, or tones are cut off. With attack 0.002, decay 0.3, no sustain,
// release 0.1 and secondsUntilRelease 0.05, the tone ends at 0.15 s, before its decay is over.
float GetLengthOfOneRepetition(const Tone& tone, float secondsUntilRelease) {
  const float decayEnd = tone.attack + tone.decay,
              releaseEnd = secondsUntilRelease + std::max(tone.release, minReleaseSeconds);
  if (tone.sustain > 0) return releaseEnd;
  return tone.release > 0 ? std::min(decayEnd, releaseEnd) : decayEnd;
}

void AddRepetition(const Tone& tone, float pitch, float secondsUntilRelease, float volume, uint32_t seed, float* out,
                   size_t maxSamples) {
  const int length =
      int(std::min(size_t(GetLengthOfOneRepetition(tone, secondsUntilRelease) * samplesPerSecond), maxSamples));
  const float pitchFactor = pitch / tone.pitch;
  Noise noise{seed * 2654435761u + 12345};
  Plucked string;
  if (tone.wave == Wave::String) string.Pluck(pitch, tone.decay, noise.state);
  Filter filter;
  const bool isPitchChanging = tone.bend != 0 || tone.vibrato != 0;
  float phase = 0, secondPhase = 0.37f, modulatorPhase = 0, currentVolume = 0,
        phasePerSample = pitch / samplesPerSecond;
  for (int start = 0; start < length; start += blockSize) {
    const float time = float(start) / samplesPerSecond, nextTime = float(start + blockSize) / samplesPerSecond;
    const int count = std::min(blockSize, length - start);
    if (isPitchChanging) {
      // With bend -12 and bendTime 0.05, a tone of 600 Hz starts at 300 Hz and is only 0.012
      // semitones too low after 0.05 s. The vibrato reaches its full depth after 0.25 s.
      const float semitones = tone.bend * GetDecayFactor(time, tone.bendTime) +
                              tone.vibrato * GetSine(time * tone.vibratoRate) * std::min(1.0f, time * 4);
      phasePerSample = std::min(pitch * std::exp2(semitones / 12) / samplesPerSecond, 0.45f);
    }
    const float secondPhasePerSample = phasePerSample * std::exp2(tone.detune / 1200);
    const float modulationDepth = tone.fm ? tone.fm / (2 * pi) * GetDecayFactor(time, tone.fmDecay) : 0;
    if (tone.filter != FilterKind::None && (start == 0 || tone.sweep != 0))
      filter.SetFrequency(tone.cutoff * pitchFactor * std::exp2(tone.sweep * GetDecayFactor(time, tone.sweepTime)),
                          tone.resonance);
    // The volume moves in a straight line to its value at the end of the block, which avoids
    // steps. Dividing by the full blockSize is right even in a shorter last block, as nextTime is
    // a full block ahead, too.
    const float nextVolume = volume * GetToneVolume(tone, nextTime, secondsUntilRelease);
    const float volumeStep = (nextVolume - currentVolume) / blockSize;
    for (int i = 0; i < count; ++i) {
      float value;
      if (tone.wave == Wave::Noise) {
        value = noise.Next();
      } else if (tone.wave == Wave::String) {
        value = string.Next();
      } else {
        float modulatedPhase = phase;
        if (tone.fm) {
          modulatedPhase += modulationDepth * GetSine(modulatorPhase);
          modulatorPhase += phasePerSample * tone.fmRatio;
          modulatorPhase -= std::floor(modulatorPhase);
        }
        value = GetWaveValue(tone.wave, modulatedPhase, phasePerSample);
        phase += phasePerSample;
        phase -= std::floor(phase);
        if (tone.detune) {
          value = 0.5f * (value + GetWaveValue(tone.wave, secondPhase, secondPhasePerSample));
          secondPhase += secondPhasePerSample;
          secondPhase -= std::floor(secondPhase);
        }
      }
      if (tone.filter != FilterKind::None) value = filter.Run(value, tone.filter);
      currentVolume += volumeStep;
      out[start + i] += value * currentVolume;
    }
  }
}

}  // namespace

// Assumes the longest possible random delay, so that the buffer is long enough for every seed.
// With 4 repetitions, interval 0.1 and intervalVariation 0.5, the last start is 0.3 * (1 + 0.5 /
// 3) = 0.35 s after startTime. A single repetition has no interval to divide by.
float GetLastRepetitionEnd(const Tone& tone, float secondsUntilRelease) {
  const int intervalCount = tone.repetitions - 1;
  const float maxRandomDelayFactor = intervalCount > 0 ? 1 + tone.intervalVariation / float(intervalCount) : 1;
  const float lastRepetitionStart =
      tone.startTime + tone.repetitionInterval * float(intervalCount) * maxRandomDelayFactor;
  return lastRepetitionStart + GetLengthOfOneRepetition(tone, secondsUntilRelease);
}

void AddRepeatedTone(const Tone& tone, float pitchFactor, float secondsUntilRelease, uint32_t seed,
                     std::vector<float>& samples) {
  Noise random{seed * 747796405u + 1};
  float volume = tone.volume;
  // The volume changes in the loop header, so that a skipped repetition still affects the volume
  // of the next one.
  for (int i = 0; i < tone.repetitions; ++i, volume *= tone.repetitionGain) {
    const bool hasRandomDelay = i > 0 && tone.intervalVariation != 0;
    const float randomDelay =
        hasRandomDelay ? tone.repetitionInterval * tone.intervalVariation * (0.5f + 0.5f * random.Next()) : 0;
    const size_t startIndex =
        size_t((tone.startTime + tone.repetitionInterval * float(i) + randomDelay) * samplesPerSecond);
    if (startIndex >= samples.size()) continue;
    const float semitones = tone.semitonesByRepetition.empty()
                                ? 0
                                : tone.semitonesByRepetition[size_t(i) % tone.semitonesByRepetition.size()];
    const float pitch = tone.pitch * pitchFactor * std::exp2(semitones / 12);
    AddRepetition(tone, pitch, secondsUntilRelease, volume, seed + uint32_t(i), &samples[startIndex],
                  samples.size() - startIndex);
  }
}

// Reverb falls to 1/1000 in reverbSeconds, so if it's ten times quieter, it is heard for a third
// of that time less. With reverbVolume 0.1 and reverbSeconds 0.6, the factor is 0.6 - 1/3 = 0.27,
// which gives 0.16 s.
float GetSoundSeconds(const SoundRecipe& recipe) {
  // Estimates how long the reverb can be heard after a tone.
  const float audibleReverbSeconds =
      recipe.reverbVolume > 0 ? recipe.reverbSeconds * std::max(0.1f, 0.6f + std::log10(recipe.reverbVolume) / 3) : 0;
  float soundSeconds = 0;
  for (const Tone& tone : recipe.tones) {
    // Half of the tone's own fade is subtracted below, because the reverb already dies away during
    // it.
    const float toneEnd = GetLastRepetitionEnd(tone, tone.secondsUntilRelease),
                fadeSeconds = tone.sustain > 0 ? tone.release : tone.decay;
    soundSeconds = std::max(soundSeconds, toneEnd + std::max(0.0f, audibleReverbSeconds - fadeSeconds / 2));
  }
  return soundSeconds;
}

Samples Render(const SoundRecipe& recipe) {
  std::vector<float> out(size_t(GetSoundSeconds(recipe) * samplesPerSecond));
  uint32_t seed = 0;
  for (const Tone& tone : recipe.tones)
    AddRepeatedTone(tone, recipe.pitch, tone.secondsUntilRelease, seed += 1000, out);

  float peak = 1e-6f;
  for (float value : out) peak = std::max(peak, std::abs(value));
  Reverb reverb(recipe.reverbSeconds);
  Filter lowFrequencyFilter;  // removes frequencies that are too low to be heard
  lowFrequencyFilter.SetFrequency(35, 0.3f);
  for (float& value : out) {
    value /= peak;
    // The divisor keeps a peak of 1 at 1, while quieter parts get louder: with drive 1, 0.5
    // becomes tanh(1) / tanh(2) = 0.79.
    if (recipe.drive > 0) value = std::tanh(value * (1 + recipe.drive)) / std::tanh(1 + recipe.drive);
    if (recipe.reverbVolume > 0) {
      float left = 0, right = 0;
      reverb.AddEchoesOf(value, left, right);
      value += recipe.reverbVolume * (left + right);
    }
    value = lowFrequencyFilter.Run(value, FilterKind::HighPass);
  }
  const size_t fadeLength = std::min(out.size() / 4, size_t(0.03f * samplesPerSecond));
  for (size_t i = 0; i < fadeLength; ++i) out[out.size() - 1 - i] *= float(i) / float(fadeLength);

  peak = 1e-6f;
  for (float value : out) peak = std::max(peak, std::abs(value));
  // A loudness of -12 and a level of -18 give 10^(-6 / 20) = 0.5. The second limit keeps the peak
  // at 0.9 or less, so that all values fit into int16_t; sounds with high peaks can therefore stay
  // quieter than `level`.
  const float gain = std::min(std::pow(10.0f, (recipe.level - MeasureMaxLoudness(out, 1, 0.1f)) / 20), 0.9f / peak);
  Samples samples;
  samples.data.reserve(out.size());
  for (float value : out) samples.data.push_back(int16_t(std::lrint(value * gain * 32767)));
  return samples;
}

Reverb::Reverb(float reverbSeconds) {
  diffusers_[0].samples.resize(size_t(0.0047f * samplesPerSecond));
  diffusers_[1].samples.resize(size_t(0.0113f * samplesPerSecond));
  static constexpr float lengths[] = {0.0311f, 0.0373f, 0.0419f, 0.0467f, 0.0523f, 0.0587f, 0.0631f, 0.0709f};
  for (int i = 0; i < 8; ++i) {
    delays_[i].samples.resize(size_t(lengths[i] * samplesPerSecond));
    // Long delays repeat less often, so they need a lower gain to fade in the same time. With
    // reverbSeconds 0.6, the shortest delay gets 0.70 and the longest 0.44.
    delays_[i].gain = std::pow(0.001f, lengths[i] / reverbSeconds);
  }
}

void Reverb::AddEchoesOf(float sample, float& left, float& right) {
  // The diffusers repeat each sample many times, so that the reverb doesn't sound metallic.
  constexpr float diffusion = 0.6f, lowPassRatio = 0.6f;
  for (Delay& diffuser : diffusers_) {
    // Each diffuser is an all-pass filter. The slot must be written before `sample` is computed,
    // as that step reads the new value.
    const float delayed = diffuser.samples[diffuser.oldestIndex];
    diffuser.samples[diffuser.oldestIndex] = sample + diffusion * delayed;
    sample = delayed - diffusion * diffuser.samples[diffuser.oldestIndex];
    if (++diffuser.oldestIndex == diffuser.samples.size()) diffuser.oldestIndex = 0;
  }
  float echoes[8], echoSum = 0;
  for (int i = 0; i < 8; ++i) {
    Delay& delay = delays_[i];
    // Removes treble, as the walls of a room do.
    delay.lastFilteredSample += lowPassRatio * (delay.samples[delay.oldestIndex] - delay.lastFilteredSample);
    echoes[i] = delay.lastFilteredSample * delay.gain;
    echoSum += echoes[i];
  }
  for (int i = 0; i < 8; ++i) {
    Delay& delay = delays_[i];
    // Mixes the echoes without changing their total energy, so that only the gains and the treble
    // filter make the reverb fade. A lone echo of 1 returns as 0.75 to its own delay and as -0.25
    // to the other seven: 0.5625 + 7 * 0.0625 = 1.
    delay.samples[delay.oldestIndex] = sample + echoes[i] - echoSum / 4;
    if (++delay.oldestIndex == delay.samples.size()) delay.oldestIndex = 0;
    const bool isRight = i & 1, isInverted = i & 2;
    (isRight ? right : left) += isInverted ? -echoes[i] : echoes[i];
  }
}

LoudnessFilter::LoudnessFilter() {
  // The shelf leaves low pitches unchanged and multiplies high ones by up to 1.58. The
  // coefficients depend on soundSampleRate, so samples with another rate would be measured
  // wrongly.
  const float high = 1.5849f, middle = 1.2588f, q = 0.7072f, k = std::tan(pi * 1682 / samplesPerSecond),
              a = 1 + k / q + k * k;
  highShelf_ = {(high + middle * k / q + k * k) / a, 2 * (k * k - high) / a, (high - middle * k / q + k * k) / a,
                2 * (k * k - 1) / a, (1 - k / q + k * k) / a};
  const float l = std::tan(pi * 38.1f / samplesPerSecond), b = 1 + 2 * l + l * l;
  highPass_ = {1, -2, 1, 2 * (l * l - 1) / b, (1 - 2 * l + l * l) / b};
}

float MeasureMaxLoudness(const std::vector<float>& samples, int channels, float windowSeconds) {
  const size_t frameCount = samples.size() / size_t(channels);
  std::vector<float> framePowers(frameCount);
  for (int channel = 0; channel < channels; ++channel) {
    LoudnessFilter filter;
    for (size_t i = 0; i < frameCount; ++i) {
      const float filteredSample = filter.Run(samples[i * size_t(channels) + size_t(channel)]);
      // A single channel is played by both speakers.
      framePowers[i] += filteredSample * filteredSample * (channels == 1 ? 2 : 1);
    }
  }
  const size_t windowFrameCount = windowSeconds > 0 ? size_t(windowSeconds * samplesPerSecond) : frameCount;
  double windowPower = 0, maxWindowPower = 0;
  for (size_t i = 0; i < frameCount; ++i) {
    windowPower += framePowers[i];
    if (i >= windowFrameCount) windowPower -= framePowers[i - windowFrameCount];
    maxWindowPower = std::max(maxWindowPower, windowPower);
  }
  // Divides by the whole window even if the sound is shorter, so a sound that fills half of the
  // window counts as 3 dB quieter. The minimum of 1 handles empty input.
  const double averagePower = maxWindowPower / double(std::max<size_t>(windowFrameCount, 1));
  constexpr double offsetOfLoudnessScale = -0.691, minPower = 1e-12;
  return float(10 * std::log10(averagePower + minPower) + offsetOfLoudnessScale);
}

}  // namespace synth
