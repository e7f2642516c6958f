// Computes the samples of tunes that are written as text. A tune has musicians and sections. Each musician plays one
// instrument. The sections are played one after another. A section has chords, and a text for each musician (`parts`):
//
//   "chords": "C | Am | F G7 | C",
//   "parts": {"flute": "E5 - G5 . | A5/G5 E5 - C5 | ...", "bass": "0 . 5 . ", "guitar": ". c . c", "shaker": "x x,"}
//
// "|" separates bars. All words of a bar have the same length. "/" divides a word into symbols of equal length.
// If a text is shorter than the section, it is repeated. A symbol is one of these:
//   C5 F#4 Bb3   a note, or several at the same time: C4+E4
//   -            holds the previous note longer
//   .            silence
//   1 3 5 7      a tone of the chord: 1 is its root; from 8 on, the tones are an octave higher
//   0            the bass note of the chord, which is E for the chord "C/E"
//   c            the whole chord
//   x            a drum
// A comma after a symbol makes the note softer. In a loop, notes that are still fading at the end of the tune continue
// at its beginning.
#pragma once

#include <functional>
#include <map>
#include <stop_token>
#include <string>
#include <vector>

#include "engine/sound/synth.h"

namespace synth {

struct Musician {
  std::string instrument;         // a name in assets/sounds/instruments.json
  float level = 0;                // in dB, relative to the other musicians
  float pan = 0;                  // from -1 (left) to 1 (right)
  float reverbVolume = 0.2f;      // the amount of reverb
  float hold = 0.9f;              // how long each note is held, relative to its length
  std::string lowestNote = "C4";  // the lowest note that chords may use
  FIELDS(instrument, level, pan, reverbVolume, hold, lowestNote)
};

struct TuneSection {
  std::string baseSection;  // the name of another section; its chords and parts are used where this section has none
  std::string chords;
  std::map<std::string, std::string> parts;  // what each musician plays, by the name of the musician
  FIELDS(baseSection, chords, parts)
};

struct Tune {
  float level = -26;  // perceived loudness in dB, as in SoundRecipe
  float tempo = 110;  // beats per minute
  int beatsPerBar = 4;
  float swing = 0.5f;  // the length of the first half of each beat, from 0 to 1; 0.5 means no swing
  bool loop = true;
  float endingSeconds = 1;  // the time in which the last notes fade; only used if `loop` is false
  float reverbSeconds = 1.5f;
  std::map<std::string, Musician> musicians;
  std::map<std::string, TuneSection> sections;
  std::vector<std::string> sectionOrder;  // the names of the sections, as they are played
  FIELDS(level, tempo, beatsPerBar, swing, loop, endingSeconds, reverbSeconds, musicians, sections, sectionOrder)
};

using Instruments = std::map<std::string, std::vector<Tone>>;

float GetTuneSeconds(const Tune& tune);

// Checks the chords and notes of a tune, which are written as text. Calls `reportError` for each word that can't be
// played.
using ErrorCallback = std::function<void(std::string_view word, std::string_view error)>;
void ReportTuneErrors(const Tune& tune, const Instruments& instruments, const ErrorCallback& reportError);

struct MelodyNote {
  std::string_view musician;
  float start, length;  // in seconds
  int pitch;            // 60 is C4; if a musician plays several notes at the same time, this is the highest
};
// Returns all notes that the tune specifies by name, such as "C5". The notes are sorted by their start time.
std::vector<MelodyNote> GetMelodyNotes(const Tune& tune, const Instruments& instruments);

// Computes the samples of a tune. If `stop` is requested, returns at once with incomplete samples. `tuneName` is only
// used in error messages.
Samples Render(const Tune& tune, const Instruments& instruments, std::string_view tuneName, std::stop_token stop = {});

}  // namespace synth
