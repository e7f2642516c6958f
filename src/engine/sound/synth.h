// Makes sounds from recipes. A sound consists of a few tones that play together, with some reverb. An instrument is the
// same, played at the pitch of each note. It is meant for small, soft, friendly sounds.
//
//   "Drop": {"level": -18, "room": 0.1, "tones": [
//     {"pitch": 600, "bend": -12, "bendTime": 0.05, "decay": 0.12},                       // a rising "blop"
//     {"wave": "Noise", "filter": "HighPass", "cutoff": 5000, "decay": 0.02, "volume": 0.1} ]}
//
// The result is scaled to the recipe's level, so that sounds of one kind are equally loud.
#pragma once

#include <string>
#include <vector>

#include "engine/base/fields.h"
#include "engine/sound/sound_mixer.h"

namespace synth {

#define WAVES(X) X(Sine, 0) X(Triangle, 1) X(Square, 2) X(Saw, 3) X(Noise, 4) X(String, 5)
ENUM(Wave, uint8_t, WAVES)  // String: a plucked string, like a guitar or a harp

#define FILTER_KINDS(X) X(None, 0) X(LowPass, 1) X(BandPass, 2) X(HighPass, 3)
ENUM(FilterKind, uint8_t, FILTER_KINDS)

// Times are in seconds. A decay or release time is the time until the volume has fallen to a thousandth.
struct Tone {
  Wave wave = Wave::Sine;
  float volume = 1;
  float at = 0;                        // when it starts
  float pitch = 440;                   // Hz; for an instrument, its pitch for the note A4
  float bend = 0, bendTime = 0.1f;     // begins this many semitones off the pitch, and glides there
  float vibrato = 0, vibratoRate = 6;  // semitones, Hz
  float detune = 0;                    // cents between two copies of the wave; 0: only one

  float attack = 0.002f;
  float decay = 0.3f, sustain = 0;  // sustain: the share of the volume that stays while the note is held
  float hold = 0;                   // how long it is held; notes of a tune have their own length
  float release = 0;                // after the note; 0: it fades as if it were still held

  float fm = 0, fmRatio = 1, fmDecay = 0.3f;  // frequency modulation, for bells, glass and brass

  FilterKind filter = FilterKind::None;
  float cutoff = 1000, resonance = 0;  // Hz, 0 to 1
  float sweep = 0, sweepTime = 0.1f;   // begins this many octaves off the cutoff, and glides there

  int times = 1;                // how often it plays, `gap` seconds apart
  float gap = 0.1f, loose = 0;  // loose: the gap varies by up to this share
  float growth = 1;             // volume of each repetition, relative to the one before
  std::vector<float> steps;     // semitones of each repetition, in turn

  FIELDS(wave, volume, at, pitch, bend, bendTime, vibrato, vibratoRate, detune, attack, decay, sustain, hold, release,
         fm, fmRatio, fmDecay, filter, cutoff, resonance, sweep, sweepTime, times, gap, loose, growth, steps)
};

struct SoundRecipe {
  std::string use;        // another sound to start from
  float level = -18;      // loudness as people hear it, in dB relative to full scale
  float pitch = 1;        // factor for all pitches in it
  float vary = 0;         // each time up to this many semitones higher or lower, for frequent sounds
  float drive = 0;        // soft clipping: warmth at 1, grit at 4
  float room = 0;         // amount of reverb
  float roomSize = 0.6f;  // seconds until the reverb has faded
  std::vector<Tone> tones;
  FIELDS(use, level, pitch, vary, drive, room, roomSize, tones)
};

float Length(const SoundRecipe& recipe);
Samples Render(const SoundRecipe& recipe);

// ---- parts that tunes use, too ----

// Adds one note to mono samples. `out` must be long enough (see NoteLength).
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
    float gain = 0, soft = 0;
  };
  Delay corners_[2], delays_[8];
};

// Two filters that weigh frequencies like the human ear: more treble, less bass. The power of the result is the
// loudness.
class Weighing {
 public:
  Weighing();
  float Run(float in) { return pass_.Run(shelf_.Run(in)); }

 private:
  struct Step {
    float b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    float Run(float in) {
      const float out = b0 * in + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1, x1 = in, y2 = y1, y1 = out;
      return out;
    }
  };
  Step shelf_, pass_;
};

// Loudness as people hear it, in dB: of the loudest section of this many seconds, or of everything if `seconds` is 0.
float Loudness(const std::vector<float>& samples, int channels, float seconds);

}  // namespace synth
