// Computes the samples of sounds from recipes. A recipe is a list of tones that play together, with some reverb. An
// instrument is also a list of tones. For each note, they are played at the pitch of the note.
//
//   "Drop": {"level": -18, "reverbVolume": 0.1, "tones": [
//     {"pitch": 600, "bend": -12, "bendTime": 0.05, "decay": 0.12},                       // a rising "blop"
//     {"wave": "Noise", "filter": "HighPass", "cutoff": 5000, "decay": 0.02, "volume": 0.1} ]}
//
// `level` is the loudness of the result. Recipes with the same level sound equally loud.
#pragma once

#include <string>
#include <vector>

#include "engine/base/fields.h"
#include "engine/sound/sound_mixer.h"

namespace synth {

#define WAVES(X) X(Sine, 0) X(Triangle, 1) X(Square, 2) X(Saw, 3) X(Noise, 4) X(String, 5)
ENUM(Wave, uint8_t, WAVES)  // String is a plucked string, like that of a guitar or a harp

#define FILTER_KINDS(X) X(None, 0) X(LowPass, 1) X(BandPass, 2) X(HighPass, 3)
ENUM(FilterKind, uint8_t, FILTER_KINDS)

// All times are in seconds. `decay` and `release` are the times in which the volume falls to 1/1000 of its value.
struct Tone {
  Wave wave = Wave::Sine;
  float volume = 1;
  float startTime = 0;  // from the start of the sound
  float pitch = 440;    // in Hz; for an instrument, the pitch of the note A4
  // At first, the tone is `bend` semitones higher than `pitch`. It reaches `pitch` after `bendTime`.
  float bend = 0, bendTime = 0.1f;
  float vibrato = 0, vibratoRate = 6;  // `vibrato` is in semitones, `vibratoRate` in Hz
  float detune = 0;                    // if not 0, adds a second wave that is this many cents higher

  float attack = 0.002f;
  float decay = 0.3f, sustain = 0;  // `sustain` is the volume after `decay`, from 0 to 1
  float secondsUntilRelease = 0;    // the time until `release` begins; notes of a tune have their own length
  float release = 0;  // the time in which the tone fades after `secondsUntilRelease`; if 0, `decay` just continues

  float fm = 0, fmRatio = 1, fmDecay = 0.3f;  // frequency modulation, for bells, glass and brass

  FilterKind filter = FilterKind::None;
  float cutoff = 1000, resonance = 0;  // `cutoff` is in Hz, `resonance` from 0 to 1
  // At first, the filter's frequency is `sweep` octaves higher than `cutoff`. It reaches `cutoff` after `sweepTime`.
  float sweep = 0, sweepTime = 0.1f;

  int repetitions = 1;              // how many times the tone is played
  float repetitionInterval = 0.1f;  // the time between the starts of two repetitions
  float intervalVariation = 0;      // the longest random delay of a repetition, as a fraction of repetitionInterval
  float repetitionGain = 1;         // the volume of each repetition, relative to the previous repetition
  // For each repetition, the semitones that are added to `pitch`. The list starts again after its last number.
  std::vector<float> semitonesByRepetition;

  FIELDS(wave, volume, startTime, pitch, bend, bendTime, vibrato, vibratoRate, detune, attack, decay, sustain,
         secondsUntilRelease, release, fm, fmRatio, fmDecay, filter, cutoff, resonance, sweep, sweepTime, repetitions,
         repetitionInterval, intervalVariation, repetitionGain, semitonesByRepetition)
};

struct SoundRecipe {
  std::string use;             // the name of another recipe; its values are used where this recipe has none
  float level = -18;           // perceived loudness, in dB relative to full scale
  float pitch = 1;             // a factor for the pitch of all tones
  float pitchVariation = 0;    // each time, the sound is randomly up to this many semitones higher or lower
  float drive = 0;             // the amount of distortion: 1 sounds warm, 4 sounds rough
  float reverbVolume = 0;      // the amount of reverb
  float reverbSeconds = 0.6f;  // the time in which the reverb fades
  std::vector<Tone> tones;
  FIELDS(use, level, pitch, pitchVariation, drive, reverbVolume, reverbSeconds, tones)
};

float GetSoundSeconds(const SoundRecipe& recipe);
Samples Render(const SoundRecipe& recipe);

// ---- functions that synth_tune.cpp uses, too ----

// Adds a tone with all its repetitions to `samples`, which are mono. The tone's pitch is multiplied by `pitchFactor`.
// If `samples` is shorter than GetLastRepetitionEnd(), the end of the tone is left out.
void AddRepeatedTone(const Tone& tone, float pitchFactor, float secondsUntilRelease, uint32_t seed,
                     std::vector<float>& samples);
float GetLastRepetitionEnd(const Tone& tone, float secondsUntilRelease);  // in seconds, with all repetitions

// Computes the reverb of a small room (feedback delay network).
class Reverb {
 public:
  explicit Reverb(float reverbSeconds);
  // Sends the next sample into the room, and adds the room's reverb to `left` and `right`.
  void AddEchoesOf(float sample, float& left, float& right);

 private:
  struct Delay {
    std::vector<float> samples;
    size_t oldestIndex = 0;
    float gain = 0, lastFilteredSample = 0;
  };
  Delay diffusers_[2], delays_[8];
};

// Filters a sound before its loudness is measured, because people hear some pitches louder than others (K-weighting).
class LoudnessFilter {
 public:
  LoudnessFilter();
  float Run(float sample) { return highPass_.Run(highShelf_.Run(sample)); }

 private:
  struct Biquad {
    float b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    float Run(float in) {
      const float out = b0 * in + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1, x1 = in, y2 = y1, y1 = out;
      return out;
    }
  };
  Biquad highShelf_, highPass_;
};

// Returns the loudness of a sound as people hear it, in dB. Measures only the loudest `windowSeconds` of the sound. To
// measure all of it, pass `wholeSound`.
inline constexpr float wholeSound = 0;
float MeasureMaxLoudness(const std::vector<float>& samples, int channels, float windowSeconds);

}  // namespace synth
