// Computes the samples of tunes that are written as text. A tune has players, each with an instrument, and sections
// that follow each other. A section has chords and a text for each player:
//
//   "chords": "C | Am | F G7 | C",
//   "parts": {"flute": "E5 - G5 . | A5/G5 E5 - C5 | ...", "bass": "0 . 5 . ", "guitar": ". c . c", "shaker": "x x,"}
//
// "|" separates bars. All words of a bar have the same length. A word that is divided by "/" has several parts of the
// same length. A short text is repeated until the section ends. A word is one of these:
//   C5 F#4 Bb3   a note, or several at the same time: C4+E4
//   -            holds the previous note longer
//   .            silence
//   1 3 5 7      a tone of the chord: 1 is its root; from 8 on, the tones are an octave higher
//   0            the bass note of the chord, which is E for the chord "C/E"
//   c            the whole chord
//   x            a drum
// A comma after a word makes it softer. Loops have no gap: notes that still sound at the end are mixed into the
// beginning.
#pragma once

#include <functional>
#include <map>
#include <stop_token>
#include <string>
#include <vector>

#include "engine/sound/synth.h"

namespace synth {

struct TunePlayer {
  std::string instrument;         // a name in assets/sounds/instruments.json
  float level = 0;                // in dB, relative to the other players
  float pan = 0;                  // from -1 (left) to 1 (right)
  float reverb = 0.2f;            // the amount of reverb
  float hold = 0.9f;              // the ratio of a note's length for which it is held
  std::string lowestNote = "C4";  // the lowest note that chords may use
  FIELDS(instrument, level, pan, reverb, hold, lowestNote)
};

struct TuneSection {
  std::string use;  // another section, whose chords and parts are used if this section has none
  std::string chords;
  std::map<std::string, std::string> parts;
  FIELDS(use, chords, parts)
};

struct Tune {
  float level = -26;   // perceived loudness in dB, as in SoundRecipe
  float tempo = 110;   // beats per minute
  int beats = 4;       // beats per bar
  float swing = 0.5f;  // the position of the second half in each beat, from 0 to 1; 0.5 is without swing
  bool loop = true;
  float ending = 1;  // the time in seconds in which the last notes fade, if the tune doesn't loop
  float reverbSeconds = 1.5f;
  std::map<std::string, TunePlayer> players;
  std::map<std::string, TuneSection> sections;
  std::vector<std::string> order;  // the names of the sections, as they are played
  FIELDS(level, tempo, beats, swing, loop, ending, reverbSeconds, players, sections, order)
};

using Instruments = std::map<std::string, std::vector<Tone>>;

float Length(const Tune& tune);  // in seconds
// Checks all texts of a tune and calls `reportError` for each word that can't be played.
using ErrorCallback = std::function<void(std::string_view word, std::string_view error)>;
void CheckTune(const Tune& tune, const Instruments& instruments, const ErrorCallback& reportError);

// Returns the notes of all players in the order in which they start, but only notes that are written by name, because
// all others follow the chords.
struct MelodyNote {
  std::string_view player;
  float start, length;  // in seconds
  int pitch;            // 60 is C4; if several notes start together, the highest one
};
std::vector<MelodyNote> FindMelodies(const Tune& tune, const Instruments& instruments);

// Computes the samples of a tune. Errors in its texts are logged with `name`. When `stop` is requested, returns early
// with an incomplete tune.
Samples Render(const Tune& tune, const Instruments& instruments, std::string_view name, std::stop_token stop = {});

}  // namespace synth
