// Makes music from written tunes. A tune has players, each with an instrument, and sections that follow each other. A
// section names its chords, and what each player does is a text:
//
//   "chords": "C | Am | F G7 | C",
//   "parts": {"flute": "E5 - G5 . | A5/G5 E5 - C5 | ...", "bass": "0 . 5 . ", "guitar": ". c . c", "shaker": "x x,"}
//
// Bars are divided by |, a bar equally among its words, a word equally by "/". A short text is played again until the
// section ends. The words:
//   C5 F#4 Bb3   a note, also several at once: C4+E4          -   the one before is held on          .   silence
//   1 3 5 7      the root and so on of the chord, an octave higher from 8 on; 0: its bass note ("C/E" has another)
//   c            the whole chord                              x   a drum
// A comma behind a word makes it softer.
// Loops have no seam: what still rings at the end is heard at the beginning.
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
  float level = 0;         // dB against the other players
  float pan = 0;           // -1 is left
  float room = 0.2f;
  float hold = 0.9f;        // the part of its time for which a note is held
  std::string from = "C4";  // no note of a chord is lower
  FIELDS(instrument, level, pan, room, hold, from)
};

struct TuneSection {
  std::string use;  // another section: its chords and parts hold where this one has none
  std::string chords;
  std::map<std::string, std::string> parts;
  FIELDS(use, chords, parts)
};

struct Tune {
  float level = -26;   // as in SoundRecipe, over the whole length
  float tempo = 110;   // beats a minute
  int beats = 4;       // in a bar
  float swing = 0.5f;  // where in a beat its second half begins
  bool loop = true;
  float ending = 1;  // seconds in which the last notes ring, unless it loops
  float roomSize = 1.5f;
  std::map<std::string, TunePlayer> players;
  std::map<std::string, TuneSection> sections;
  std::vector<std::string> order;
  FIELDS(level, tempo, beats, swing, loop, ending, roomSize, players, sections, order)
};

using Instruments = std::map<std::string, std::vector<Tone>>;

float Length(const Tune& tune);
// What it can't be played with: hears of a word that nobody can play, and what it lacks.
using TuneFault = std::function<void(std::string_view word, std::string_view fault)>;
void Proofread(const Tune& tune, const Instruments& instruments, const TuneFault& tell);

// Who plays which notes, in the order in which they begin: only those that are written by name, since the others follow
// the chords.
struct MelodyNote {
  std::string_view player;
  float start, length;  // seconds
  int pitch;            // 60 is C4; the highest, where several sound at once
};
std::vector<MelodyNote> Melodies(const Tune& tune, const Instruments& instruments);

// Faults in the texts are reported under the name. Gives up early, with what it has, when asked to stop.
Samples Render(const Tune& tune, const Instruments& instruments, std::string_view name, std::stop_token stop = {});

}  // namespace synth
