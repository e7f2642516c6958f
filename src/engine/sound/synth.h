// Computes the samples of sounds from recipes. A sound consists of a few tones that play together, with some reverb. An
// instrument is a list of tones, too, which are played at the pitch of each note. The synthesiser is made for short,
// soft, friendly sounds.
//
//   "Drop": {"level": -18, "reverb": 0.1, "tones": [
//     {"pitch": 600, "bend": -12, "bendTime": 0.05, "decay": 0.12},                       // a rising "blop"
//     {"wave": "Noise", "filter": "HighPass", "cutoff": 5000, "decay": 0.02, "volume": 0.1} ]}
//
// The result is scaled to the recipe's level, so that sounds of the same kind are equally loud.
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

// All times are in seconds. `decay` and `release` are the times until the volume has fallen to a thousandth.
struct Tone {
  Wave wave = Wave::Sine;
  float volume = 1;
  float startTime = 0;  // the start time
  float pitch = 440;    // in Hz; for an instrument, the pitch of the note A4
  // The tone starts `bend` semitones away from the pitch and reaches the pitch after `bendTime`.
  float bend = 0, bendTime = 0.1f;
  float vibrato = 0, vibratoRate = 6;  // depth in semitones, rate in Hz
  float detune = 0;                    // the difference between two copies of the wave, in cents; 0 means only one copy

  float attack = 0.002f;
  float decay = 0.3f, sustain = 0;  // `sustain` is the ratio of the volume that remains while the note is held
  float hold = 0;                   // how long the tone is held; notes of a tune have their own length
  float release = 0;  // the fade after the note has ended; with 0, `decay` continues as if the note was held

  float fm = 0, fmRatio = 1, fmDecay = 0.3f;  // frequency modulation, for bells, glass and brass

  FilterKind filter = FilterKind::None;
  float cutoff = 1000, resonance = 0;  // `cutoff` is in Hz, `resonance` from 0 to 1
  // The filter starts `sweep` octaves away from the cutoff and reaches it after `sweepTime`.
  float sweep = 0, sweepTime = 0.1f;

  int repetitions = 1;                 // how often the tone is played, every `gap` seconds
  float gap = 0.1f, gapVariation = 0;  // `gapVariation` is the ratio by which the gap varies randomly
  float repetitionGain = 1;            // the volume of each repetition, relative to the previous one
  std::vector<float> steps;            // how many semitones each repetition is higher; the list repeats

  FIELDS(wave, volume, startTime, pitch, bend, bendTime, vibrato, vibratoRate, detune, attack, decay, sustain, hold,
         release, fm, fmRatio, fmDecay, filter, cutoff, resonance, sweep, sweepTime, repetitions, gap, gapVariation,
         repetitionGain, steps)
};

struct SoundRecipe {
  std::string use;             // the name of another sound, whose values are used unless this recipe replaces them
  float level = -18;           // perceived loudness, in dB relative to full scale
  float pitch = 1;             // a factor for the pitch of all tones
  float pitchVariation = 0;    // plays each time up to this many semitones higher or lower, for frequent sounds
  float drive = 0;             // soft clipping: 1 sounds warm, 4 rough
  float reverb = 0;            // amount of reverb
  float reverbSeconds = 0.6f;  // seconds until the reverb has faded
  std::vector<Tone> tones;
  FIELDS(use, level, pitch, pitchVariation, drive, reverb, reverbSeconds, tones)
};

float Length(const SoundRecipe& recipe);
Samples Render(const SoundRecipe& recipe);

// ---- functions that tunes use, too ----

// Adds a note to mono samples. `factor` multiplies the pitch, `seconds` is the time for which the note is held. `out`
// must have room for NoteLength seconds.
void AddNote(const Tone& tone, float factor, float seconds, uint32_t seed, std::vector<float>& out);
float NoteLength(const Tone& tone, float seconds);

// Reverb of a small room: eight delay lines that feed each other.
class Room {
 public:
  explicit Room(float seconds);
  void Add(float in, float& left, float& right);

 private:
  struct Delay {
    std::vector<float> line;
    size_t at = 0;
    float gain = 0, lowPassed = 0;
  };
  Delay diffusers_[2], delays_[8];
};

// Two filters that change frequencies in the way that the human ear perceives them: more treble, less bass. The power
// of the result is the perceived loudness.
class LoudnessFilter {
 public:
  LoudnessFilter();
  float Run(float in) { return pass_.Run(shelf_.Run(in)); }

 private:
  struct Biquad {
    float b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    float Run(float in) {
      const float out = b0 * in + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1, x1 = in, y2 = y1, y1 = out;
      return out;
    }
  };
  Biquad shelf_, pass_;
};

// Returns the perceived loudness in dB: of the loudest section with a length of `seconds`, or of all samples if
// `seconds` is 0.
float Loudness(const std::vector<float>& samples, int channels, float seconds);

}  // namespace synth
