// Makes music from written tunes. A tune has players, each with an instrument, and sections that follow each other. A
// section has chords, and a text for each player:
//
//   "chords": "C | Am | F G7 | C",
//   "parts": {"flute": "E5 - G5 . | A5/G5 E5 - C5 | ...", "bass": "0 . 5 . ", "guitar": ". c . c", "shaker": "x x,"}
//
// Bars are separated by "|". The words of a bar have equal lengths, and so have the parts of a word that are separated
// by "/". A short text is repeated until the section ends. The words:
//   C5 F#4 Bb3   a note, also several at once: C4+E4          -   the one before is held on          .   silence
//   1 3 5 7      the root and so on of the chord, an octave higher from 8 on; 0: its bass note ("C/E" has another)
//   c            the whole chord                              x   a drum
// A comma after a word makes it softer. Loops have no gap: notes that still ring at the end are mixed into the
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
  std::string instrument;  // of assets/sounds/instruments.json
  float level = 0;         // dB, relative to the other players
  float pan = 0;           // -1 is left
  float room = 0.2f;
  float hold = 0.9f;        // share of a note's time for which it is held
  std::string from = "C4";  // no note of a chord is lower
  FIELDS(instrument, level, pan, room, hold, from)
};

struct TuneSection {
  std::string use;  // another section, whose chords and parts are used where this one has none
  std::string chords;
  std::map<std::string, std::string> parts;
  FIELDS(use, chords, parts)
};

struct Tune {
  float level = -26;   // as in SoundRecipe, for the whole tune
  float tempo = 110;   // beats a minute
  int beats = 4;       // in a bar
  float swing = 0.5f;  // where the second half of a beat begins, 0..1
  bool loop = true;
  float ending = 1;  // seconds for the last notes to fade, if it doesn't loop
  float roomSize = 1.5f;
  std::map<std::string, TunePlayer> players;
  std::map<std::string, TuneSection> sections;
  std::vector<std::string> order;
  FIELDS(level, tempo, beats, swing, loop, ending, roomSize, players, sections, order)
};

using Instruments = std::map<std::string, std::vector<Tone>>;

float Length(const Tune& tune);
// Called for each word that can't be played, with the reason.
using ErrorCallback = std::function<void(std::string_view word, std::string_view fault)>;
void Proofread(const Tune& tune, const Instruments& instruments, const ErrorCallback& tell);

// The notes of all players, in the order in which they begin. Only notes that are written by name, since the others
// follow the chords.
struct MelodyNote {
  std::string_view player;
  float start, length;  // seconds
  int pitch;            // 60 is C4; the highest if several sound at once
};
std::vector<MelodyNote> Melodies(const Tune& tune, const Instruments& instruments);

// Errors in the texts are reported with `name`. When `stop` is requested, it returns early with what it has.
Samples Render(const Tune& tune, const Instruments& instruments, std::string_view name, std::stop_token stop = {});

}  // namespace synth
