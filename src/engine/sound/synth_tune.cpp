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

std::vector<std::string_view> Split(std::string_view text, char by) {
  std::vector<std::string_view> pieces;
  for (size_t from = 0; from <= text.size();) {
    const size_t to = std::min(text.find(by, from), text.size());
    if (by != ' ' || to > from) pieces.push_back(text.substr(from, to - from));
    from = to + 1;
  }
  return pieces;
}

// C to B as 0 to 11, taken off the front of the text.
std::optional<int> TakeLetter(std::string_view& text) {
  static constexpr int semitones[] = {9, 11, 0, 2, 4, 5, 7};
  if (text.empty() || text[0] < 'A' || text[0] > 'G') return {};
  int note = semitones[text[0] - 'A'];
  text.remove_prefix(1);
  if (text.starts_with('#')) ++note, text.remove_prefix(1);
  if (text.starts_with('b')) --note, text.remove_prefix(1);
  return (note + 12) % 12;
}

std::optional<int> NoteOf(std::string_view text) {  // 60 is C4
  const bool flatC = text.starts_with("Cb"), sharpB = text.starts_with("B#");
  const std::optional<int> letter = TakeLetter(text);
  if (!letter || text.size() != 1 || text[0] < '0' || text[0] > '9') return {};
  return *letter + 12 * (text[0] - '0' + 1 - flatC + sharpB);
}

struct Chord {
  int root = 0, bass = 0;
  std::vector<int> tones{0, 4, 7};  // above the root
};

std::optional<Chord> ChordOf(std::string_view text) {
  static const std::map<std::string_view, std::vector<int>> kinds = {
      {"", {0, 4, 7}},         {"m", {0, 3, 7}},       {"7", {0, 4, 7, 10}}, {"maj7", {0, 4, 7, 11}},
      {"m7", {0, 3, 7, 10}},   {"dim", {0, 3, 6}},     {"aug", {0, 4, 8}},   {"sus4", {0, 5, 7}},
      {"sus2", {0, 2, 7}},     {"6", {0, 4, 7, 9}},    {"m6", {0, 3, 7, 9}}, {"add9", {0, 4, 7, 14}},
      {"m7b5", {0, 3, 6, 10}}, {"dim7", {0, 3, 6, 9}}, {"5", {0, 7, 12}},    {"7sus4", {0, 5, 7, 10}}};
  const std::optional<int> root = TakeLetter(text);
  if (!root) return {};
  const std::vector<std::string_view> halves = Split(text, '/');
  const auto kind = kinds.find(halves[0]);
  if (kind == kinds.end()) return {};
  Chord chord{*root, *root, kind->second};
  if (halves.size() > 1) {
    std::string_view bass = halves[1];
    if (const std::optional<int> letter = TakeLetter(bass)) chord.bass = *letter;
  }
  return chord;
}

int AtLeast(int from, int letter) { return from + ((letter - from) % 12 + 12) % 12; }

struct Step {
  double start, length;  // in bars
  std::string_view word;
};

// Where each word of a text stands.
std::vector<Step> StepsOf(std::string_view text, bool divided) {
  std::vector<Step> steps;
  double bar = 0;
  for (std::string_view words : Split(text, '|')) {
    const std::vector<std::string_view> pieces = Split(words, ' ');
    for (size_t i = 0; i < pieces.size(); ++i) {
      const std::vector<std::string_view> parts = divided ? Split(pieces[i], '/') : std::vector{pieces[i]};
      const double length = 1.0 / double(pieces.size() * parts.size());
      for (size_t k = 0; k < parts.size(); ++k)
        steps.push_back({bar + double(i) / double(pieces.size()) + double(k) * length, length, parts[k]});
    }
    ++bar;
  }
  return steps;
}

int BarsOf(std::string_view text) { return int(std::count(text.begin(), text.end(), '|')) + 1; }

// What a section says, or else the one that it uses.
template <class Find>
std::string_view Look(const Tune& tune, std::string_view name, Find find) {
  for (int depth = 0; depth < 8; ++depth) {
    const auto section = tune.sections.find(std::string(name));
    if (section == tune.sections.end()) break;
    if (const std::string* text = find(section->second)) return *text;
    name = section->second.use;
  }
  return {};
}

std::string_view ChordsOf(const Tune& tune, std::string_view section) {
  return Look(tune, section, [](const TuneSection& s) { return s.chords.empty() ? nullptr : &s.chords; });
}

std::string_view PartOf(const Tune& tune, std::string_view section, const std::string& player) {
  return Look(tune, section, [&](const TuneSection& s) {
    const auto part = s.parts.find(player);
    return part == s.parts.end() ? nullptr : &part->second;
  });
}

// One tune on its way to samples.
class Band {
 public:
  Band(const Tune& tune, const Instruments& instruments, ErrorCallback tell, bool isHeard = true)
      : tune_(tune), instruments_(instruments), reportError_(std::move(tell)) {
    frames_ = isHeard ? size_t(double(Length(tune)) * soundRate) : 0;
    dry_.resize(2 * frames_);
    wet_.resize(frames_);
  }

  void Play(const std::string& playerName, const TunePlayer& player) {
    const auto instrument = instruments_.find(player.instrument);
    if (instrument == instruments_.end()) return reportError_(player.instrument, "there is no such instrument");
    tones_ = &instrument->second;
    player_ = &player;
    name_ = &playerName;
    notes_.clear();
    from_ = NoteOf(player.from).value_or(60);

    // A quiet note in the middle shows how loud the instrument is by itself.
    if (frames_ > 0) {
      const std::vector<float>& sample = NoteFor(std::clamp(from_ + 7, 40, 81), 0.4f);
      volume_ = std::pow(10.0f, (player.level - 20 - Loudness(sample, 1, 0.2f)) / 20);
    }

    double bar = 0;
    for (const std::string& section : tune_.order) {
      const std::string_view chords = ChordsOf(tune_, section), part = PartOf(tune_, section, playerName);
      if (!chords.empty() && !part.empty()) PlayPart(chords, part, bar);
      bar += BarsOf(chords);
    }
  }

  std::vector<MelodyNote> melodies;

  Samples Finish() {
    Room room(tune_.roomSize);
    float left, right;
    if (tune_.loop)  // the end echoes into the beginning
      for (size_t i = frames_ - std::min(frames_, size_t(tune_.roomSize * soundRate)); i < frames_; ++i)
        room.Add(wet_[i], left, right);
    for (size_t i = 0; i < frames_; ++i) {
      left = right = 0;
      room.Add(wet_[i], left, right);
      dry_[2 * i] += left;
      dry_[2 * i + 1] += right;
    }
    const size_t ending = tune_.loop ? 0 : std::min(frames_, size_t(0.3f * soundRate));
    for (size_t i = 0; i < 2 * ending; ++i) dry_[2 * frames_ - 1 - i] *= float(i / 2) / float(ending);

    const float gain = std::pow(10.0f, (tune_.level - Loudness(dry_, 2, tune_.loop ? 0 : 0.4f)) / 20);
    Samples samples{.channels = 2};
    samples.data.reserve(dry_.size());
    for (float value : dry_) {
      value *= gain;  // a loud moment is rounded off above two thirds
      const float over = std::abs(value) - 0.66f;
      if (over > 0) value = std::copysign(0.66f + 0.3f * std::tanh(over / 0.3f), value);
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
    for (const Step& step : StepsOf(chords, false)) {
      const std::optional<Chord> chord = ChordOf(step.word);
      if (!chord) reportError_(step.word, "there is no such chord");
      chords_.push_back({step.start, chord.value_or(Chord{})});
    }
    if (chords_.empty()) return;
    const std::vector<Step> steps = StepsOf(text, true);
    const int bars = BarsOf(chords), round = BarsOf(text);
    std::vector<int> notes;
    double start = 0, length = 0;
    float softness = 1;
    bool isNamed = false;
    const auto flush = [&] {
      if (isNamed && !notes.empty()) {
        const float beat = 60 / tune_.tempo, bar = beat * float(tune_.beats);
        melodies.push_back({*name_, float(sectionStart + start) * bar, float(length) * bar, std::ranges::max(notes)});
      }
      for (int note : notes) AddAt(sectionStart + start, length, note, softness / std::sqrt(float(notes.size())));
      notes.clear();
    };
    for (int from = 0; from < bars; from += round)
      for (const Step& step : steps) {
        const double at = from + step.start;
        if (at >= bars) break;
        if (step.word == "-") {
          length += step.length;
          continue;
        }
        flush();
        std::string_view word = step.word;
        const bool isSoft = word.ends_with(',');
        if (isSoft) word.remove_suffix(1);
        start = at, length = step.length, softness = isSoft ? 0.5f : 1;
        if (word != ".") notes = NotesOf(word, ChordAt(at));
        isNamed = word >= "A" && word < "H";
      }
    flush();
  }

  std::vector<int> NotesOf(std::string_view word, const Chord& chord) {
    std::vector<int> notes;
    if (word == "x") {
      notes.push_back(A4);
    } else if (word == "c") {
      for (int tone : chord.tones) notes.push_back(AtLeast(from_, chord.root + tone));
    } else if (word == "0") {
      notes.push_back(AtLeast(from_, chord.bass));
    } else if (word.size() == 1 && word[0] >= '1' && word[0] <= '9') {
      static constexpr int places[] = {0, 1, 1, 2, 2, 3, 3};  // 1 3 5 7 among the chord's tones
      const int degree = word[0] - '1';
      const size_t place = size_t(places[degree % 7]);
      const int tone = place < chord.tones.size() ? chord.tones[place] : 12;
      notes.push_back(AtLeast(from_, chord.root) + tone + 12 * (degree / 7));
    } else {
      for (std::string_view name : Split(word, '+')) {
        const std::optional<int> note = NoteOf(name);
        if (note)
          notes.push_back(*note);
        else
          reportError_(name, "there is no such note");
      }
    }
    return notes;
  }

  const std::vector<float>& NoteFor(int note, float seconds) {
    std::vector<float>& samples = notes_[{note, int(std::lrint(seconds * 100))}];
    if (!samples.empty()) return samples;
    float length = 0.01f;
    for (const Tone& tone : *tones_) length = std::max(length, NoteLength(tone, seconds));
    samples.resize(size_t(length * soundRate) + 1);
    uint32_t seed = uint32_t(note);
    for (const Tone& tone : *tones_) AddNote(tone, std::exp2(float(note - A4) / 12), seconds, seed += 1000, samples);
    return samples;
  }

  void AddAt(double bar, double length, int note, float softness) {
    if (frames_ == 0) return;
    const double barSeconds = tune_.beats * 60.0 / tune_.tempo;
    const double beat = bar * tune_.beats, part = beat - std::floor(beat + 1e-6);
    const double swung = part < 0.5 ? part * 2 * tune_.swing : tune_.swing + (part - 0.5) * 2 * (1 - tune_.swing);
    // Nobody plays like a machine: the first beat is stronger, and all come a hair early or late.
    const bool isFirst = std::abs(bar - std::round(bar)) < 1e-3;
    float volume = volume_ * softness * (isFirst ? 1.0f : part < 1e-3 ? 0.92f : 0.84f);
    chance_ = chance_ * 1664525 + 1013904223;
    const float luck = float(chance_ >> 8) / float(1 << 24) - 0.5f;
    volume *= 1 + 0.12f * luck;
    const double seconds = (std::floor(beat + 1e-6) + swung) * barSeconds / tune_.beats + 0.004 * (luck + 0.5);

    const std::vector<float>& samples = NoteFor(note, float(length * barSeconds) * player_->hold);
    const float angle = (player_->pan + 1) * std::numbers::pi_v<float> / 4;
    const float left = volume * std::cos(angle), right = volume * std::sin(angle), wet = volume * player_->room * 0.5f;
    size_t at = size_t(seconds * soundRate);
    for (float value : samples) {
      if (at >= frames_) {
        if (!tune_.loop) break;
        at %= frames_;
      }
      dry_[2 * at] += value * left;
      dry_[2 * at + 1] += value * right;
      wet_[at++] += value * wet;
    }
  }

  const Tune& tune_;
  const Instruments& instruments_;
  const ErrorCallback reportError_;
  size_t frames_;  // 0: nobody listens
  std::vector<float> dry_, wet_;

  const TunePlayer* player_ = nullptr;
  const std::string* name_ = nullptr;
  const std::vector<Tone>* tones_ = nullptr;
  int from_ = 60;
  float volume_ = 1;
  uint32_t chance_ = 1;
  std::vector<std::pair<double, Chord>> chords_;
  std::map<std::pair<int, int>, std::vector<float>> notes_;  // by pitch and hundredths of a second
};
}  // namespace

float Length(const Tune& tune) {
  int bars = 0;
  for (const std::string& name : tune.order) bars += BarsOf(ChordsOf(tune, name));
  return float(bars * tune.beats) * 60 / tune.tempo + (tune.loop ? 0 : tune.ending);
}

void Proofread(const Tune& tune, const Instruments& instruments, const ErrorCallback& tell) {
  for (const auto& [name, section] : tune.sections)
    if (!section.use.empty() && (section.use == name || !tune.sections.contains(section.use)))
      return tell(section.use, "there is no other section of that name to use");
  for (const std::string& section : tune.order)
    if (ChordsOf(tune, section).empty()) tell(section, "there is no such section, or it has no chords");
  for (const auto& [name, section] : tune.sections) {
    for (const auto& [player, part] : section.parts)
      if (!tune.players.contains(player)) tell(player, "there is no such player");
  }
  Band band(tune, instruments, tell, false);
  for (const auto& [name, player] : tune.players) band.Play(name, player);
}

std::vector<MelodyNote> Melodies(const Tune& tune, const Instruments& instruments) {
  Band band(
      tune, instruments, [](std::string_view, std::string_view) {}, false);
  for (const auto& [name, player] : tune.players) band.Play(name, player);
  std::ranges::stable_sort(band.melodies, {}, &MelodyNote::start);
  return std::move(band.melodies);
}

Samples Render(const Tune& tune, const Instruments& instruments, std::string_view name, std::stop_token stop) {
  const auto tell = [name](std::string_view word, std::string_view fault) {
    LogError("sound {}: \"{}\": {}", name, word, fault);
  };
  for (const std::string& section : tune.order)
    if (ChordsOf(tune, section).empty()) tell(section, "there is no such section, or it has no chords");
  Band band(tune, instruments, tell);
  for (const auto& [playerName, player] : tune.players) {
    if (stop.stop_requested()) break;
    band.Play(playerName, player);
  }
  return band.Finish();
}

}  // namespace synth
