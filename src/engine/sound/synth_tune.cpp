#include "engine/sound/synth_tune.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

#include "engine/base/log.h"

namespace synth {
namespace {
constexpr int A4 = 69;

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (size_t from = 0; from <= text.size();) {
    const size_t to = std::min(text.find(separator, from), text.size());
    if (separator != ' ' || to > from) pieces.push_back(text.substr(from, to - from));
    from = to + 1;
  }
  return pieces;
}

// Reads a note name from C (0) to B (11) with # or b, and removes it from the start of the text.
std::optional<int> ParseNoteLetter(std::string_view& text) {
  static constexpr int semitones[] = {9, 11, 0, 2, 4, 5, 7};
  if (text.empty() || text[0] < 'A' || text[0] > 'G') return {};
  int note = semitones[text[0] - 'A'];
  text.remove_prefix(1);
  if (text.starts_with('#')) ++note, text.remove_prefix(1);
  if (text.starts_with('b')) --note, text.remove_prefix(1);
  return (note + 12) % 12;
}

std::optional<int> ParseNote(std::string_view text) {  // C4 is 60
  const bool flatC = text.starts_with("Cb"), sharpB = text.starts_with("B#");
  const std::optional<int> letter = ParseNoteLetter(text);
  if (!letter || text.size() != 1 || text[0] < '0' || text[0] > '9') return {};
  return *letter + 12 * (text[0] - '0' + 1 - flatC + sharpB);
}

struct Chord {
  int root = 0, bass = 0;
  std::vector<int> tones{0, 4, 7};  // in semitones above the root
};

std::optional<Chord> ParseChord(std::string_view text) {
  static const std::map<std::string_view, std::vector<int>> kinds = {
      {"", {0, 4, 7}},         {"m", {0, 3, 7}},       {"7", {0, 4, 7, 10}}, {"maj7", {0, 4, 7, 11}},
      {"m7", {0, 3, 7, 10}},   {"dim", {0, 3, 6}},     {"aug", {0, 4, 8}},   {"sus4", {0, 5, 7}},
      {"sus2", {0, 2, 7}},     {"6", {0, 4, 7, 9}},    {"m6", {0, 3, 7, 9}}, {"add9", {0, 4, 7, 14}},
      {"m7b5", {0, 3, 6, 10}}, {"dim7", {0, 3, 6, 9}}, {"5", {0, 7, 12}},    {"7sus4", {0, 5, 7, 10}}};
  const std::optional<int> root = ParseNoteLetter(text);
  if (!root) return {};
  const std::vector<std::string_view> chordAndBass = Split(text, '/');
  const auto kind = kinds.find(chordAndBass[0]);
  if (kind == kinds.end()) return {};
  Chord chord{*root, *root, kind->second};
  if (chordAndBass.size() > 1) {
    std::string_view bass = chordAndBass[1];
    if (const std::optional<int> letter = ParseNoteLetter(bass)) chord.bass = *letter;
  }
  return chord;
}

int LowestNoteFrom(int from, int letter) { return from + ((letter - from) % 12 + 12) % 12; }

struct Step {
  double start, length;  // in bars, from the start of the section
  std::string_view word;
};

// Splits a text into its words, with their time and length. Only if `canBeDivided`, "/" divides a word.
std::vector<Step> ParseSteps(std::string_view text, bool canBeDivided) {
  std::vector<Step> steps;
  double bar = 0;
  for (std::string_view words : Split(text, '|')) {
    const std::vector<std::string_view> pieces = Split(words, ' ');
    for (size_t i = 0; i < pieces.size(); ++i) {
      const std::vector<std::string_view> parts = canBeDivided ? Split(pieces[i], '/') : std::vector{pieces[i]};
      const double length = 1.0 / double(pieces.size() * parts.size());
      for (size_t k = 0; k < parts.size(); ++k)
        steps.push_back({bar + double(i) / double(pieces.size()) + double(k) * length, length, parts[k]});
    }
    ++bar;
  }
  return steps;
}

int CountBars(std::string_view text) { return int(std::count(text.begin(), text.end(), '|')) + 1; }

// Returns the text that `find` returns for a section, or for the section in its `use`.
template <class Find>
std::string_view FindText(const Tune& tune, std::string_view name, Find find) {
  for (int depth = 0; depth < 8; ++depth) {
    const auto section = tune.sections.find(std::string(name));
    if (section == tune.sections.end()) break;
    if (const std::string* text = find(section->second)) return *text;
    name = section->second.use;
  }
  return {};
}

std::string_view FindChords(const Tune& tune, std::string_view section) {
  return FindText(tune, section, [](const TuneSection& s) { return s.chords.empty() ? nullptr : &s.chords; });
}

std::string_view FindPart(const Tune& tune, std::string_view section, const std::string& player) {
  return FindText(tune, section, [&](const TuneSection& s) {
    const auto part = s.parts.find(player);
    return part == s.parts.end() ? nullptr : &part->second;
  });
}

// Plays the parts of a tune one after another and mixes them.
class TuneRenderer {
 public:
  TuneRenderer(const Tune& tune, const Instruments& instruments, ErrorCallback reportError, bool needsSamples = true)
      : tune_(tune), instruments_(instruments), reportError_(std::move(reportError)) {
    frames_ = needsSamples ? size_t(double(Length(tune)) * soundRate) : 0;
    stereo_.resize(2 * frames_);
    reverbInput_.resize(frames_);
  }

  void Play(const std::string& playerName, const TunePlayer& player) {
    const auto instrument = instruments_.find(player.instrument);
    if (instrument == instruments_.end()) return reportError_(player.instrument, "there is no such instrument");
    instrument_ = &instrument->second;
    player_ = &player;
    playerName_ = &playerName;
    renderedNotes_.clear();
    lowestNote_ = ParseNote(player.lowestNote).value_or(60);

    // Measures the loudness of the instrument with a note of middle pitch, so that all instruments are equally loud.
    if (frames_ > 0) {
      const std::vector<float>& sample = GetOrRenderNote(std::clamp(lowestNote_ + 7, 40, 81), 0.4f);
      playerVolume_ = std::pow(10.0f, (player.level - 20 - Loudness(sample, 1, 0.2f)) / 20);
    }

    double bar = 0;
    for (const std::string& section : tune_.order) {
      const std::string_view chords = FindChords(tune_, section), part = FindPart(tune_, section, playerName);
      if (!chords.empty() && !part.empty()) PlayPart(chords, part, bar);
      bar += CountBars(chords);
    }
  }

  std::vector<MelodyNote> melodies;

  Samples MixSamples() {
    Room room(tune_.reverbSeconds);
    float left, right;
    if (tune_.loop)  // the reverb of the end continues at the beginning
      for (size_t i = frames_ - std::min(frames_, size_t(tune_.reverbSeconds * soundRate)); i < frames_; ++i)
        room.Add(reverbInput_[i], left, right);
    for (size_t i = 0; i < frames_; ++i) {
      left = right = 0;
      room.Add(reverbInput_[i], left, right);
      stereo_[2 * i] += left;
      stereo_[2 * i + 1] += right;
    }
    const size_t ending = tune_.loop ? 0 : std::min(frames_, size_t(0.3f * soundRate));
    for (size_t i = 0; i < 2 * ending; ++i) stereo_[2 * frames_ - 1 - i] *= float(i / 2) / float(ending);

    const float gain = std::pow(10.0f, (tune_.level - Loudness(stereo_, 2, tune_.loop ? 0 : 0.4f)) / 20);
    Samples samples{.channels = 2};
    samples.data.reserve(stereo_.size());
    for (float value : stereo_) {
      value *= gain;  // values above 0.66 are compressed smoothly instead of clipped
      const float excess = std::abs(value) - 0.66f;
      if (excess > 0) value = std::copysign(0.66f + 0.3f * std::tanh(excess / 0.3f), value);
      samples.data.push_back(int16_t(std::lrint(value * 32767)));
    }
    return samples;
  }

 private:
  const Chord& ChordAt(double bar) const {
    const Chord* chord = &chords_.front().second;
    for (const auto& [start, next] : chords_)
      if (start <= bar + 1e-6) chord = &next;
    return *chord;
  }

  void PlayPart(std::string_view chords, std::string_view text, double sectionStart) {
    chords_.clear();
    for (const Step& step : ParseSteps(chords, false)) {
      const std::optional<Chord> chord = ParseChord(step.word);
      if (!chord) reportError_(step.word, "there is no such chord");
      chords_.push_back({step.start, chord.value_or(Chord{})});
    }
    if (chords_.empty()) return;
    const std::vector<Step> steps = ParseSteps(text, true);
    const int bars = CountBars(chords), textBars = CountBars(text);
    std::vector<int> notes;
    double start = 0, length = 0;
    float volume = 1;
    bool hasNoteNames = false;
    const auto addNotes = [&] {
      if (hasNoteNames && !notes.empty()) {
        const float beat = 60 / tune_.tempo, bar = beat * float(tune_.beats);
        melodies.push_back(
            {*playerName_, float(sectionStart + start) * bar, float(length) * bar, std::ranges::max(notes)});
      }
      for (int note : notes) AddNoteAt(sectionStart + start, length, note, volume / std::sqrt(float(notes.size())));
      notes.clear();
    };
    for (int from = 0; from < bars; from += textBars)
      for (const Step& step : steps) {
        const double at = from + step.start;
        if (at >= bars) break;
        if (step.word == "-") {
          length += step.length;
          continue;
        }
        addNotes();
        std::string_view word = step.word;
        const bool isSoft = word.ends_with(',');
        if (isSoft) word.remove_suffix(1);
        start = at, length = step.length, volume = isSoft ? 0.5f : 1;
        if (word != ".") notes = ParseNotes(word, ChordAt(at));
        hasNoteNames = word >= "A" && word < "H";
      }
    addNotes();
  }

  std::vector<int> ParseNotes(std::string_view word, const Chord& chord) {
    std::vector<int> notes;
    if (word == "x") {
      notes.push_back(A4);
    } else if (word == "c") {
      for (int tone : chord.tones) notes.push_back(LowestNoteFrom(lowestNote_, chord.root + tone));
    } else if (word == "0") {
      notes.push_back(LowestNoteFrom(lowestNote_, chord.bass));
    } else if (word.size() == 1 && word[0] >= '1' && word[0] <= '9') {
      static constexpr int toneIndices[] = {0, 1, 1, 2, 2, 3, 3};  // for the words 1 to 7
      const int degree = word[0] - '1';
      const size_t toneIndex = size_t(toneIndices[degree % 7]);
      const int tone = toneIndex < chord.tones.size() ? chord.tones[toneIndex] : 12;
      notes.push_back(LowestNoteFrom(lowestNote_, chord.root) + tone + 12 * (degree / 7));
    } else {
      for (std::string_view name : Split(word, '+')) {
        const std::optional<int> note = ParseNote(name);
        if (note)
          notes.push_back(*note);
        else
          reportError_(name, "there is no such note");
      }
    }
    return notes;
  }

  const std::vector<float>& GetOrRenderNote(int note, float seconds) {
    std::vector<float>& samples = renderedNotes_[{note, int(std::lrint(seconds * 100))}];
    if (!samples.empty()) return samples;
    float length = 0.01f;
    for (const Tone& tone : *instrument_) length = std::max(length, NoteLength(tone, seconds));
    samples.resize(size_t(length * soundRate) + 1);
    uint32_t seed = uint32_t(note);
    for (const Tone& tone : *instrument_)
      AddNote(tone, std::exp2(float(note - A4) / 12), seconds, seed += 1000, samples);
    return samples;
  }

  void AddNoteAt(double bar, double length, int note, float noteVolume) {
    if (frames_ == 0) return;
    const double barSeconds = tune_.beats * 60.0 / tune_.tempo;
    const double beat = bar * tune_.beats, beatPosition = beat - std::floor(beat + 1e-6);
    const double swungPosition = beatPosition < 0.5 ? beatPosition * 2 * tune_.swing
                                                    : tune_.swing + (beatPosition - 0.5) * 2 * (1 - tune_.swing);
    // Makes the tune sound less mechanical: the first beat of a bar is louder, and each note is slightly late.
    const bool isFirst = std::abs(bar - std::round(bar)) < 1e-3;
    float volume = playerVolume_ * noteVolume * (isFirst ? 1.0f : beatPosition < 1e-3 ? 0.92f : 0.84f);
    randomState_ = randomState_ * 1664525 + 1013904223;
    const float randomOffset = float(randomState_ >> 8) / float(1 << 24) - 0.5f;
    volume *= 1 + 0.12f * randomOffset;
    const double seconds =
        (std::floor(beat + 1e-6) + swungPosition) * barSeconds / tune_.beats + 0.004 * (randomOffset + 0.5);

    const std::vector<float>& samples = GetOrRenderNote(note, float(length * barSeconds) * player_->hold);
    const float angle = (player_->pan + 1) * std::numbers::pi_v<float> / 4;
    const float left = volume * std::cos(angle), right = volume * std::sin(angle),
                reverb = volume * player_->reverb * 0.5f;
    size_t at = size_t(seconds * soundRate);
    for (float value : samples) {
      if (at >= frames_) {
        if (!tune_.loop) break;
        at %= frames_;
      }
      stereo_[2 * at] += value * left;
      stereo_[2 * at + 1] += value * right;
      reverbInput_[at++] += value * reverb;
    }
  }

  const Tune& tune_;
  const Instruments& instruments_;
  const ErrorCallback reportError_;
  size_t frames_;  // 0 if only the notes are needed, not the samples
  std::vector<float> stereo_, reverbInput_;

  const TunePlayer* player_ = nullptr;
  const std::string* playerName_ = nullptr;
  const std::vector<Tone>* instrument_ = nullptr;
  int lowestNote_ = 60;
  float playerVolume_ = 1;
  uint32_t randomState_ = 1;
  std::vector<std::pair<double, Chord>> chords_;
  // The samples of notes that were rendered before, by pitch and length in 1/100 s.
  std::map<std::pair<int, int>, std::vector<float>> renderedNotes_;
};
}  // namespace

float Length(const Tune& tune) {
  int bars = 0;
  for (const std::string& name : tune.order) bars += CountBars(FindChords(tune, name));
  return float(bars * tune.beats) * 60 / tune.tempo + (tune.loop ? 0 : tune.ending);
}

void CheckTune(const Tune& tune, const Instruments& instruments, const ErrorCallback& reportError) {
  for (const auto& [name, section] : tune.sections)
    if (!section.use.empty() && (section.use == name || !tune.sections.contains(section.use)))
      return reportError(section.use, "there is no other section with this name to use");
  for (const std::string& section : tune.order)
    if (FindChords(tune, section).empty()) reportError(section, "there is no such section, or it has no chords");
  for (const auto& [name, section] : tune.sections) {
    for (const auto& [player, part] : section.parts)
      if (!tune.players.contains(player)) reportError(player, "there is no such player");
  }
  TuneRenderer renderer(tune, instruments, reportError, false);
  for (const auto& [name, player] : tune.players) renderer.Play(name, player);
}

std::vector<MelodyNote> FindMelodies(const Tune& tune, const Instruments& instruments) {
  TuneRenderer renderer(
      tune, instruments, [](std::string_view, std::string_view) {}, false);
  for (const auto& [name, player] : tune.players) renderer.Play(name, player);
  std::ranges::stable_sort(renderer.melodies, {}, &MelodyNote::start);
  return std::move(renderer.melodies);
}

Samples Render(const Tune& tune, const Instruments& instruments, std::string_view name, std::stop_token stop) {
  const auto reportError = [name](std::string_view word, std::string_view error) {
    LogError("sound {}: \"{}\": {}", name, word, error);
  };
  for (const std::string& section : tune.order)
    if (FindChords(tune, section).empty()) reportError(section, "there is no such section, or it has no chords");
  TuneRenderer renderer(tune, instruments, reportError);
  for (const auto& [playerName, player] : tune.players) {
    if (stop.stop_requested()) break;
    renderer.Play(playerName, player);
  }
  return renderer.MixSamples();
}

}  // namespace synth
