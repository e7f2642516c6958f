#include "engine/sound/synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace synth {
namespace {
constexpr float rate = soundRate;
constexpr float pi = std::numbers::pi_v<float>;
constexpr float decayRate = 6.9078f;  // exp(-decayRate) is a thousandth
constexpr int blockSize = 16;         // the number of samples after which pitch, volume and filter are updated

// The sine of a phase, which is 1 after a full period.
float Sine(float phase) {
  static const std::array<float, 4097> table = [] {
    std::array<float, 4097> sines;
    for (int i = 0; i < 4097; ++i) sines[size_t(i)] = float(std::sin(2 * std::numbers::pi * i / 4096));
    return sines;
  }();
  const float at = (phase - std::floor(phase)) * 4096;
  const int index = int(at);
  return table[size_t(index)] + (table[size_t(index) + 1] - table[size_t(index)]) * (at - float(index));
}

struct Noise {
  uint32_t state;
  float Next() {  // from -1 to 1
    state = state * 1664525 + 1013904223;
    return float(int32_t(state)) * (1 / 2147483648.0f);
  }
};

// Returns a correction that smooths the jump of a wave at phase 0. Without it, the jump would produce wrong pitches
// (aliasing).
float SmoothJump(float phase, float step) {
  if (phase < step) return phase /= step, phase + phase - phase * phase - 1;
  if (phase > 1 - step) return phase = (phase - 1) / step, phase * phase + phase + phase + 1;
  return 0;
}

float WaveAt(Wave wave, float phase, float step) {
  phase -= std::floor(phase);
  const float oppositePhase = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
  switch (wave) {
    case Wave::Triangle: return 1 - 4 * std::abs(oppositePhase - 0.5f);
    case Wave::Saw: return 2 * phase - 1 - SmoothJump(phase, step);
    case Wave::Square: return (phase < 0.5f ? 1 : -1) + SmoothJump(phase, step) - SmoothJump(oppositePhase, step);
    default: return Sine(phase);
  }
}

struct Filter {
  float low = 0, band = 0, g = 0, k = 2, scale = 1;
  void Set(float cutoff, float resonance) {
    g = std::tan(pi * std::clamp(cutoff, 20.0f, rate * 0.45f) / rate);
    k = 2 - 1.9f * resonance;
    scale = 1 / (1 + g * (g + k));
  }
  float Run(float in, FilterKind kind) {
    const float high = (in - (g + k) * band - low) * scale, middle = g * high + band, bottom = g * middle + low;
    band = g * high + middle;
    low = g * middle + bottom;
    return kind == FilterKind::LowPass ? bottom : kind == FilterKind::BandPass ? middle * k : high;
  }
};

// A plucked string: a short noise that repeats in a delay line and loses treble each time.
class Plucked {
 public:
  void Pluck(float pitch, float decay, uint32_t seed) {
    const float length = std::max(rate / pitch - 0.5f, 4.0f);
    const int whole = int(length - 0.3f);
    const float part = length - float(whole);
    tune_ = (1 - part) / (1 + part);
    keep_ = std::pow(0.001f, 1 / (pitch * decay));
    line_.resize(size_t(whole));
    Noise noise{seed};
    float lowPassed = 0, sum = 0, power = 0;
    for (float& value : line_) value = lowPassed += 0.6f * (noise.Next() - lowPassed), sum += value;
    for (float& value : line_) value -= sum / float(whole), power += value * value;
    for (float& value : line_) value *= 0.5f / std::sqrt(power / float(whole) + 1e-9f);
  }
  float Next() {
    const float out = line_[at_], smooth = keep_ * 0.5f * (out + last_);
    last_ = out;
    const float tuned = tune_ * (smooth - lastOut_) + lastIn_;
    lastIn_ = smooth;
    line_[at_] = lastOut_ = tuned;
    if (++at_ == line_.size()) at_ = 0;
    return out;
  }

 private:
  std::vector<float> line_;
  size_t at_ = 0;
  float tune_ = 0, keep_ = 0, last_ = 0, lastIn_ = 0, lastOut_ = 0;
};

// The remaining ratio of a bend or sweep, from 1 at the start to a thousandth after `seconds`.
float RemainingGlide(float time, float seconds) { return std::exp(-decayRate * time / std::max(seconds, 0.001f)); }

// The volume of a decaying tone, from 1 at the start to 0 after `seconds`.
float DecayLevel(float time, float seconds) {
  return time >= seconds ? 0 : (std::exp(-decayRate * time / seconds) - 0.001f) / 0.999f;
}

float LevelAt(const Tone& tone, float time, float holdTime) {
  float level = 1;
  if (time < tone.attack) {
    const float up = time / tone.attack;
    level = up * up * (3 - 2 * up);
  } else {
    level = tone.sustain + (1 - tone.sustain) * DecayLevel(time - tone.attack, tone.decay);
  }
  if (time > holdTime && (tone.release > 0 || tone.sustain > 0))
    level *= DecayLevel(time - holdTime, std::max(tone.release, 0.02f));
  return level;
}

float SingleToneLength(const Tone& tone, float holdTime) {
  const float ringing = tone.attack + tone.decay, damped = holdTime + std::max(tone.release, 0.02f);
  return tone.sustain > 0 ? damped : tone.release > 0 ? std::min(ringing, damped) : ringing;
}

void AddSingleTone(const Tone& tone, float pitch, float holdTime, float volume, uint32_t seed, float* out,
                   size_t room) {
  const int length = int(std::min(size_t(SingleToneLength(tone, holdTime) * rate), room));
  const float factor = pitch / tone.pitch;
  Noise noise{seed * 2654435761u + 12345};
  Plucked string;
  if (tone.wave == Wave::String) string.Pluck(pitch, tone.decay, noise.state);
  Filter filter;
  const bool isPitchChanging = tone.bend != 0 || tone.vibrato != 0;
  float phase = 0, secondPhase = 0.37f, modulatorPhase = 0, level = 0, step = pitch / rate;
  for (int start = 0; start < length; start += blockSize) {
    const float time = float(start) / rate, next = float(start + blockSize) / rate;
    const int count = std::min(blockSize, length - start);
    if (isPitchChanging) {
      const float semitones = tone.bend * RemainingGlide(time, tone.bendTime) +
                              tone.vibrato * Sine(time * tone.vibratoRate) * std::min(1.0f, time * 4);
      step = std::min(pitch * std::exp2(semitones / 12) / rate, 0.45f);
    }
    const float secondStep = step * std::exp2(tone.detune / 1200);
    const float modulationDepth = tone.fm ? tone.fm / (2 * pi) * RemainingGlide(time, tone.fmDecay) : 0;
    if (tone.filter != FilterKind::None && (start == 0 || tone.sweep != 0))
      filter.Set(tone.cutoff * factor * std::exp2(tone.sweep * RemainingGlide(time, tone.sweepTime)), tone.resonance);
    const float target = volume * LevelAt(tone, next, holdTime), levelStep = (target - level) / blockSize;
    for (int i = 0; i < count; ++i) {
      float value;
      if (tone.wave == Wave::Noise) {
        value = noise.Next();
      } else if (tone.wave == Wave::String) {
        value = string.Next();
      } else {
        float at = phase;
        if (tone.fm)
          at += modulationDepth * Sine(modulatorPhase), modulatorPhase += step * tone.fmRatio,
              modulatorPhase -= std::floor(modulatorPhase);
        value = WaveAt(tone.wave, at, step);
        phase += step;
        phase -= std::floor(phase);
        if (tone.detune) {
          value = 0.5f * (value + WaveAt(tone.wave, secondPhase, secondStep));
          secondPhase += secondStep;
          secondPhase -= std::floor(secondPhase);
        }
      }
      if (tone.filter != FilterKind::None) value = filter.Run(value, tone.filter);
      out[start + i] += value * (level += levelStep);
    }
  }
}

}  // namespace

float NoteLength(const Tone& tone, float seconds) {
  return tone.startTime +
         tone.gap * float(tone.repetitions - 1) *
             (tone.repetitions > 1 ? 1 + tone.gapVariation / float(tone.repetitions - 1) : 1) +
         SingleToneLength(tone, seconds);
}

void AddNote(const Tone& tone, float factor, float seconds, uint32_t seed, std::vector<float>& out) {
  Noise random{seed * 747796405u + 1};
  float volume = tone.volume;
  for (int i = 0; i < tone.repetitions; ++i, volume *= tone.repetitionGain) {
    const float delayed = i && tone.gapVariation ? tone.gap * tone.gapVariation * (0.5f + 0.5f * random.Next()) : 0;
    const size_t start = size_t((tone.startTime + tone.gap * float(i) + delayed) * rate);
    const float semitones = tone.steps.empty() ? 0 : tone.steps[size_t(i) % tone.steps.size()];
    if (start < out.size())
      AddSingleTone(tone, tone.pitch * factor * std::exp2(semitones / 12), seconds, volume, seed + uint32_t(i),
                    &out[start], out.size() - start);
  }
}

float Length(const SoundRecipe& recipe) {
  // Quiet reverb becomes inaudible sooner, and reverb starts before a tone has faded completely.
  const float echo =
      recipe.reverb > 0 ? recipe.reverbSeconds * std::max(0.1f, 0.6f + std::log10(recipe.reverb) / 3) : 0;
  float length = 0;
  for (const Tone& tone : recipe.tones) {
    const float end = NoteLength(tone, tone.hold), fading = tone.sustain > 0 ? tone.release : tone.decay;
    length = std::max(length, end + std::max(0.0f, echo - fading / 2));
  }
  return length;
}

Samples Render(const SoundRecipe& recipe) {
  std::vector<float> out(size_t(Length(recipe) * rate));
  uint32_t seed = 0;
  for (const Tone& tone : recipe.tones) AddNote(tone, recipe.pitch, tone.hold, seed += 1000, out);

  float peak = 1e-6f;
  for (float value : out) peak = std::max(peak, std::abs(value));
  Room room(recipe.reverbSeconds);
  Filter rumble;  // removes frequencies that are too low to be heard
  rumble.Set(35, 0.3f);
  for (float& value : out) {
    value /= peak;
    if (recipe.drive > 0) value = std::tanh(value * (1 + recipe.drive)) / std::tanh(1 + recipe.drive);
    if (recipe.reverb > 0) {
      float left = 0, right = 0;
      room.Add(value, left, right);
      value += recipe.reverb * (left + right);
    }
    value = rumble.Run(value, FilterKind::HighPass);
  }
  const size_t ending = std::min(out.size() / 4, size_t(0.03f * rate));
  for (size_t i = 0; i < ending; ++i) out[out.size() - 1 - i] *= float(i) / float(ending);

  peak = 1e-6f;
  for (float value : out) peak = std::max(peak, std::abs(value));
  const float gain = std::min(std::pow(10.0f, (recipe.level - Loudness(out, 1, 0.1f)) / 20), 0.9f / peak);
  Samples samples;
  samples.data.reserve(out.size());
  for (float value : out) samples.data.push_back(int16_t(std::lrint(value * gain * 32767)));
  return samples;
}

Room::Room(float seconds) {
  diffusers_[0].line.resize(size_t(0.0047f * rate));
  diffusers_[1].line.resize(size_t(0.0113f * rate));
  static constexpr float lengths[] = {0.0311f, 0.0373f, 0.0419f, 0.0467f, 0.0523f, 0.0587f, 0.0631f, 0.0709f};
  for (int i = 0; i < 8; ++i) {
    delays_[i].line.resize(size_t(lengths[i] * rate));
    delays_[i].gain = std::pow(0.001f, lengths[i] / seconds);
  }
}

void Room::Add(float in, float& left, float& right) {
  for (Delay& diffuser : diffusers_) {  // turns each click into many, so that the reverb doesn't sound metallic
    const float delayed = diffuser.line[diffuser.at];
    diffuser.line[diffuser.at] = in + 0.6f * delayed;
    in = delayed - 0.6f * diffuser.line[diffuser.at];
    if (++diffuser.at == diffuser.line.size()) diffuser.at = 0;
  }
  float values[8], sum = 0;
  for (int i = 0; i < 8; ++i) {
    Delay& delay = delays_[i];
    delay.lowPassed += 0.6f * (delay.line[delay.at] - delay.lowPassed);  // the walls of a room absorb treble
    sum += values[i] = delay.lowPassed * delay.gain;
  }
  for (int i = 0; i < 8; ++i) {
    Delay& delay = delays_[i];
    delay.line[delay.at] = in + values[i] - sum / 4;
    if (++delay.at == delay.line.size()) delay.at = 0;
    (i & 1 ? right : left) += i & 2 ? -values[i] : values[i];
  }
}

LoudnessFilter::LoudnessFilter() {
  const float high = 1.5849f, middle = 1.2588f, q = 0.7072f, k = std::tan(pi * 1682 / rate), a = 1 + k / q + k * k;
  shelf_ = {(high + middle * k / q + k * k) / a, 2 * (k * k - high) / a, (high - middle * k / q + k * k) / a,
            2 * (k * k - 1) / a, (1 - k / q + k * k) / a};
  const float l = std::tan(pi * 38.1f / rate), b = 1 + 2 * l + l * l;
  pass_ = {1, -2, 1, 2 * (l * l - 1) / b, (1 - 2 * l + l * l) / b};
}

float Loudness(const std::vector<float>& samples, int channels, float seconds) {
  const size_t frames = samples.size() / size_t(channels);
  std::vector<float> power(frames);
  for (int channel = 0; channel < channels; ++channel) {
    LoudnessFilter weighing;
    for (size_t i = 0; i < frames; ++i) {
      const float value = weighing.Run(samples[i * size_t(channels) + size_t(channel)]);
      power[i] += value * value * (channels == 1 ? 2 : 1);  // a single channel is played by both speakers
    }
  }
  const size_t window = seconds > 0 ? size_t(seconds * rate) : frames;
  double sum = 0, loudest = 0;
  for (size_t i = 0; i < frames; ++i) {
    sum += power[i];
    if (i >= window) sum -= power[i - window];
    loudest = std::max(loudest, sum);
  }
  return float(10 * std::log10(loudest / double(std::max<size_t>(window, 1)) + 1e-12) - 0.691);
}

}  // namespace synth
