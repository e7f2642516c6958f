/*
 * Renders a tune, written as text, to stereo samples, and can also check the text or extract the
 * melody without rendering. TuneRenderer does all three: AddMusician finds the chords and the part
 * for each section, AddPart turns the symbols into notes, and AddNoteAt mixes the rendered notes
 * into stereo_ and reverbInput_. MixSamples comes last and only once, as it adds the reverb in
 * place and sets the loudness of the whole tune. Positions are counted in bars until notes are
 * placed in seconds. Symbols are views into the Tune, which must outlive the renderer.
 */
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

// Returns views into `text`, so the text must outlive them. Repeated spaces count as one
// separator, but other separators keep empty parts: "a||b" split at '|' gives three. With a
// separator other than a space, the result is never empty, which ParseChord relies on.
std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (size_t start = 0; start <= text.size();) {
    const size_t end = std::min(text.find(separator, start), text.size());
    const bool isEmptyBetweenSpaces = separator == ' ' && end == start;
    if (!isEmptyBetweenSpaces) parts.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  return parts;
}

// Removes a note name such as "C", "F#" or "Bb" from the start of the text. Returns how many semitones the note is
// above C, from 0 to 11. Returns nothing if the text doesn't start with a note name.
std::optional<int> ConsumeNoteLetter(std::string_view& text) {
  static constexpr int semitonesAboveCByLetter[] = {9, 11, 0, 2, 4, 5, 7};  // for the letters A to G
  if (text.empty() || text[0] < 'A' || text[0] > 'G') return {};
  int semitonesAboveC = semitonesAboveCByLetter[text[0] - 'A'];
  text.remove_prefix(1);
  if (text.starts_with('#')) ++semitonesAboveC, text.remove_prefix(1);
  if (text.starts_with('b')) --semitonesAboveC, text.remove_prefix(1);
  // Wraps around within the octave: Cb gives -1 and becomes 11, B# gives 12 and becomes 0.
  // ParseMidiNote corrects the octave for these two.
  return (semitonesAboveC + 12) % 12;
}

// Returns the number of a note such as "F#4". C4 is 60, and each semitone adds 1.
std::optional<int> ParseMidiNote(std::string_view text) {
  // Must be checked before ConsumeNoteLetter removes the name from the text.
  const bool isCFlat = text.starts_with("Cb"), isBSharp = text.starts_with("B#");
  const std::optional<int> semitonesAboveC = ConsumeNoteLetter(text);
  const bool hasOctave = text.size() == 1 && text[0] >= '0' && text[0] <= '9';
  if (!semitonesAboveC || !hasOctave) return {};
  const int writtenOctave = text[0] - '0';
  const int octave = isCFlat ? writtenOctave - 1 : isBSharp ? writtenOctave + 1 : writtenOctave;  // Cb4 is B3
  return *semitonesAboveC + 12 * (octave + 1);
}

struct Chord {
  int root = 0, bass = 0;           // in semitones above C
  std::vector<int> tones{0, 4, 7};  // in semitones above the root
};

// "Am7/G" has the root 9, the kind "m7" and the bass 7. If no note name follows the slash, the
// root stays the bass.
std::optional<Chord> ParseChord(std::string_view text) {
  static const std::map<std::string_view, std::vector<int>> semitonesByChordKind = {
      {"", {0, 4, 7}},         {"m", {0, 3, 7}},       {"7", {0, 4, 7, 10}}, {"maj7", {0, 4, 7, 11}},
      {"m7", {0, 3, 7, 10}},   {"dim", {0, 3, 6}},     {"aug", {0, 4, 8}},   {"sus4", {0, 5, 7}},
      {"sus2", {0, 2, 7}},     {"6", {0, 4, 7, 9}},    {"m6", {0, 3, 7, 9}}, {"add9", {0, 4, 7, 14}},
      {"m7b5", {0, 3, 6, 10}}, {"dim7", {0, 3, 6, 9}}, {"5", {0, 7, 12}},    {"7sus4", {0, 5, 7, 10}}};
  const std::optional<int> rootNote = ConsumeNoteLetter(text);
  if (!rootNote) return {};
  const std::vector<std::string_view> chordAndBass = Split(text, '/');
  const auto chordKind = semitonesByChordKind.find(chordAndBass[0]);
  if (chordKind == semitonesByChordKind.end()) return {};
  Chord chord{.root = *rootNote, .bass = *rootNote, .tones = chordKind->second};
  if (chordAndBass.size() > 1) {
    std::string_view bass = chordAndBass[1];
    if (const std::optional<int> bassNote = ConsumeNoteLetter(bass)) chord.bass = *bassNote;
  }
  return chord;
}

// Moves `note` by whole octaves to the lowest note that isn't below `minNote`.
int MoveToOctaveAbove(int minNote, int note) { return minNote + ((note - minNote) % 12 + 12) % 12; }

struct BarSymbol {
  double start, length;  // in bars; `start` is measured from the start of the section
  std::string_view text;
};

// What a "/" means in a text: "A5/G5" are two notes, but "C/E" is a single chord.
enum class SlashMeaning : uint8_t { SeparatesSymbols, IsPartOfSymbol };

// Splits the bars of a text into symbols, and computes when each symbol starts and how long it lasts.
std::vector<BarSymbol> ParseBars(std::string_view text, SlashMeaning slashMeaning) {
  // Words share a bar equally, and symbols share their word equally. In "A5/G5 - | C5", A5 starts
  // at 0 and G5 at 0.25, each a quarter of a bar long; "-" starts at 0.5 and lasts half a bar, and
  // C5 starts at 1.
  std::vector<BarSymbol> barSymbols;
  double barIndex = 0;
  for (std::string_view bar : Split(text, '|')) {
    const std::vector<std::string_view> words = Split(bar, ' ');
    for (size_t wordIndex = 0; wordIndex < words.size(); ++wordIndex) {
      const double wordStartInBars = barIndex + double(wordIndex) / double(words.size());
      const std::vector<std::string_view> symbols =
          slashMeaning == SlashMeaning::SeparatesSymbols ? Split(words[wordIndex], '/') : std::vector{words[wordIndex]};
      const double symbolLengthInBars = 1.0 / double(words.size() * symbols.size());
      for (size_t symbolIndex = 0; symbolIndex < symbols.size(); ++symbolIndex)
        barSymbols.push_back(
            {wordStartInBars + double(symbolIndex) * symbolLengthInBars, symbolLengthInBars, symbols[symbolIndex]});
    }
    ++barIndex;
  }
  return barSymbols;
}

// Counts an empty text as one bar. GetTuneSeconds and AddMusician both use this function, so a
// section without chords adds the same time to the length of the tune and to the start of the next
// section.
int CountBars(std::string_view text) { return int(std::count(text.begin(), text.end(), '|')) + 1; }

// Returns the text that `getText` finds in the section. If there is none, searches the section's `baseSection`.
template <class GetText>
std::string_view FindTextInSectionOrItsBase(const Tune& tune, std::string_view sectionName, GetText getText) {
  constexpr int maxInheritanceDepth = 8;  // two sections could use each other
  for (int depth = 0; depth < maxInheritanceDepth; ++depth) {
    const auto section = tune.sections.find(std::string(sectionName));
    if (section == tune.sections.end()) break;
    if (const std::string* text = getText(section->second)) return *text;
    sectionName = section->second.baseSection;
  }
  return {};
}

std::string_view FindChords(const Tune& tune, std::string_view sectionName) {
  return FindTextInSectionOrItsBase(
      tune, sectionName, [](const TuneSection& section) { return section.chords.empty() ? nullptr : &section.chords; });
}

// Unlike empty chords, an empty part counts as found, so a section can silence a musician who
// plays in its base section.
std::string_view FindPartOfMusician(const Tune& tune, std::string_view sectionName, const std::string& musicianName) {
  return FindTextInSectionOrItsBase(tune, sectionName, [&](const TuneSection& section) {
    const auto part = section.parts.find(musicianName);
    return part == section.parts.end() ? nullptr : &part->second;
  });
}

enum class RenderMode : uint8_t { Samples, OnlyParseNotes };

// Computes the samples of a tune. Call AddMusician for each musician, and then MixSamples. With
// RenderMode::OnlyParseNotes, no samples are computed: the class only reports errors and fills `melodyNotes`.
class TuneRenderer {
 public:
  TuneRenderer(const Tune& tune, const Instruments& instruments, ErrorCallback reportError, RenderMode mode)
      : tune_(tune), instruments_(instruments), reportError_(std::move(reportError)) {
    frames_ = mode == RenderMode::Samples ? size_t(double(GetTuneSeconds(tune)) * soundSampleRate) : 0;
    stereo_.resize(2 * frames_);
    reverbInput_.resize(frames_);
  }

  void AddMusician(const std::string& musicianName, const Musician& musician) {
    const auto instrument = instruments_.find(musician.instrument);
    if (instrument == instruments_.end()) return reportError_(musician.instrument, "there is no such instrument");
    instrument_ = &instrument->second;
    musician_ = &musician;
    musicianName_ = &musicianName;
    // The key of a rendered note doesn't contain the instrument, so the notes of the previous
    // musician must go. This must happen before the test note below is rendered.
    renderedNotes_.clear();
    lowestNote_ = ParseMidiNote(musician.lowestNote).value_or(60);

    // Chooses the musician's volume so that all instruments with the same `level` are equally loud.
    if (frames_ > 0) {
      // The test note is 7 semitones above the lowest note, but within 40 to 81. With level 0 and
      // a measured loudness of -26, the volume becomes 10^(6 / 20) = 2.
      const int testNote = std::clamp(lowestNote_ + 7, 40, 81);
      const float loudness = MeasureMaxLoudness(GetOrRenderNote(testNote, 0.4f), 1, 0.2f);
      musicianVolume_ = std::pow(10.0f, (musician.level - 20 - loudness) / 20);
    }

    double sectionStart = 0;  // in bars
    for (const std::string& section : tune_.sectionOrder) {
      const std::string_view chords = FindChords(tune_, section),
                             part = FindPartOfMusician(tune_, section, musicianName);
      if (!chords.empty() && !part.empty()) AddPart(chords, part, sectionStart);
      // Advances even if the musician rests in this section, so that all musicians stay in step.
      sectionStart += CountBars(chords);
    }
  }

  std::vector<MelodyNote> melodyNotes;

  Samples MixSamples() {
    Reverb reverb(tune_.reverbSeconds);
    float left, right;
    if (tune_.loop)  // the reverb from the end of the tune must continue at the beginning
      for (size_t i = frames_ - std::min(frames_, size_t(tune_.reverbSeconds * soundSampleRate)); i < frames_; ++i)
        reverb.AddEchoesOf(reverbInput_[i], left, right);
    for (size_t i = 0; i < frames_; ++i) {
      left = right = 0;
      reverb.AddEchoesOf(reverbInput_[i], left, right);
      stereo_[2 * i] += left;
      stereo_[2 * i + 1] += right;
    }
    const size_t fadeFrames = tune_.loop ? 0 : std::min(frames_, size_t(0.3f * soundSampleRate));
    for (size_t i = 0; i < 2 * fadeFrames; ++i) stereo_[2 * frames_ - 1 - i] *= float(i / 2) / float(fadeFrames);

    const float gain =
        std::pow(10.0f, (tune_.level - MeasureMaxLoudness(stereo_, 2, tune_.loop ? wholeSound : 0.4f)) / 20);
    Samples samples{.channels = 2};
    samples.data.reserve(stereo_.size());
    for (float value : stereo_) {
      value *= gain;
      // Reduces high values smoothly, to avoid distortion (soft clipping).
      constexpr float maxUnchanged = 0.66f;
      // The result never exceeds 0.66 + 0.3 = 0.96, so it fits into int16_t. A value of 0.96
      // becomes 0.66 + 0.3 * tanh(1) = 0.89.
      const float excess = std::abs(value) - maxUnchanged;
      if (excess > 0) value = std::copysign(maxUnchanged + 0.3f * std::tanh(excess / 0.3f), value);
      samples.data.push_back(int16_t(std::lrint(value * 32767)));
    }
    return samples;
  }

 private:
  // `bar` counts from the start of the section. chords_ must not be empty and is in order of time,
  // so the last chord that has started wins. The small tolerance absorbs rounding errors in
  // fractions such as 1/3.
  const Chord& ChordAt(double bar) const {
    const Chord* latestChord = &chords_.front().second;
    for (const auto& [start, chord] : chords_)
      if (start <= bar + 1e-6) latestChord = &chord;
    return *latestChord;
  }

  void AddPart(std::string_view chords, std::string_view part, double sectionStart) {
    chords_.clear();
    for (const BarSymbol& chordSymbol : ParseBars(chords, SlashMeaning::IsPartOfSymbol)) {
      const std::optional<Chord> chord = ParseChord(chordSymbol.text);
      // An unknown chord is replaced by the default C major, so that the chords after it keep
      // their time.
      if (!chord) reportError_(chordSymbol.text, "there is no such chord");
      chords_.push_back({chordSymbol.start, chord.value_or(Chord{})});
    }
    if (chords_.empty()) return;
    const std::vector<BarSymbol> partSymbols = ParseBars(part, SlashMeaning::SeparatesSymbols);
    // A part shorter than the chords is repeated, and a longer one is cut off: with 8 bars of
    // chords, a part of 2 bars starts at 0, 2, 4 and 6.
    const int sectionBars = CountBars(chords), partBars = CountBars(part);
    std::vector<int> notes;
    double start = 0, length = 0;
    float volume = 1;
    bool hasNoteNames = false;
    // Plays the notes collected so far. They must wait until the next symbol is known, as each "-"
    // after them makes them longer. The list is cleared afterwards, so that a rest plays nothing.
    const auto addNotes = [&] {
      if (hasNoteNames && !notes.empty()) {
        const float barSeconds = 60 / tune_.tempo * float(tune_.beatsPerBar);
        melodyNotes.push_back({*musicianName_, float(sectionStart + start) * barSeconds, float(length) * barSeconds,
                               std::ranges::max(notes)});
      }
      // Dividing by the square root keeps the power of a chord equal to that of one note: 4 notes
      // play at half the volume each.
      for (int note : notes) AddNoteAt(sectionStart + start, length, note, volume / std::sqrt(float(notes.size())));
      notes.clear();
    };
    for (int repetitionStart = 0; repetitionStart < sectionBars; repetitionStart += partBars)
      for (const BarSymbol& partSymbol : partSymbols) {
        const double symbolStart = repetitionStart + partSymbol.start;
        if (symbolStart >= sectionBars) break;
        const bool continuesPreviousNotes = partSymbol.text == "-";
        // At the start of a repetition, this extends the last notes of the previous repetition.
        if (continuesPreviousNotes) {
          length += partSymbol.length;
          continue;
        }
        // Must come before the variables below change, as they still describe the previous notes.
        addNotes();
        std::string_view symbol = partSymbol.text;
        const bool isSoft = symbol.ends_with(',');
        if (isSoft) symbol.remove_suffix(1);
        start = symbolStart, length = partSymbol.length, volume = isSoft ? 0.5f : 1;
        if (symbol != ".") notes = ParseNotes(symbol, ChordAt(symbolStart));
        hasNoteNames = symbol >= "A" && symbol < "H";
      }
    addNotes();
  }

  std::vector<int> ParseNotes(std::string_view symbol, const Chord& chord) {
    std::vector<int> notes;
    if (symbol == "x") {
      notes.push_back(A4);
    } else if (symbol == "c") {
      // Each tone is moved separately, so the whole chord lies within the octave that starts at
      // lowestNote_. With 60, C gives 60, 64 and 67, and G gives 67, 71 and 62.
      for (int tone : chord.tones) notes.push_back(MoveToOctaveAbove(lowestNote_, chord.root + tone));
    } else if (symbol == "0") {
      notes.push_back(MoveToOctaveAbove(lowestNote_, chord.bass));
    } else if (symbol.size() == 1 && symbol[0] >= '1' && symbol[0] <= '9') {
      static constexpr int toneIndices[] = {0, 1, 1, 2, 2, 3, 3};  // for the symbols 1 to 7
      // The numbers pick chord tones, not steps of a scale, and 8 and 9 start again an octave
      // higher. For Am and lowestNote_ 45, "5" gives 45 + 7 = 52 and "8" gives 57. If the chord
      // has no fourth tone, 6 and 7 play the root an octave higher.
      const int degree = symbol[0] - '1';
      const size_t toneIndex = size_t(toneIndices[degree % 7]);
      const int tone = toneIndex < chord.tones.size() ? chord.tones[toneIndex] : 12;
      notes.push_back(MoveToOctaveAbove(lowestNote_, chord.root) + tone + 12 * (degree / 7));
    } else {
      for (std::string_view name : Split(symbol, '+')) {
        const std::optional<int> note = ParseMidiNote(name);
        if (note)
          notes.push_back(*note);
        else
          reportError_(name, "there is no such note");
      }
    }
    return notes;
  }

  const std::vector<float>& GetOrRenderNote(int note, float secondsUntilRelease) {
    // The reference stays valid while other notes are added, as std::map doesn't move its
    // elements, but not after AddMusician clears the map. Lengths that round to the same 1/100 s
    // share the samples of the first one.
    std::vector<float>& samples = renderedNotes_[{note, int(std::lrint(secondsUntilRelease * 100))}];
    if (!samples.empty()) return samples;
    float length = 0.01f;
    for (const Tone& tone : *instrument_) length = std::max(length, GetLastRepetitionEnd(tone, secondsUntilRelease));
    samples.resize(size_t(length * soundSampleRate) + 1);
    uint32_t seed = uint32_t(note);
    for (const Tone& tone : *instrument_)
      AddRepeatedTone(tone, std::exp2(float(note - A4) / 12), secondsUntilRelease, seed += 1000, samples);
    return samples;
  }

  void AddNoteAt(double bar, double length, int note, float noteVolume) {
    if (frames_ == 0) return;
    const double barSeconds = tune_.beatsPerBar * 60.0 / tune_.tempo;
    const double beat = bar * tune_.beatsPerBar, beatPosition = beat - std::floor(beat + 1e-6);
    // Moves the middle of each beat to `swing` and stretches or shrinks the two halves to fit.
    // With 0.5, nothing changes; with 0.67, a note at 0.5 moves to 0.67 and one at 0.75 to 0.835.
    const double swungPosition = beatPosition < 0.5 ? beatPosition * 2 * tune_.swing
                                                    : tune_.swing + (beatPosition - 0.5) * 2 * (1 - tune_.swing);
    // Makes the tune sound as if people played it: notes on a beat are louder, and each note starts a little late.
    const bool isOnFirstBeat = std::abs(bar - std::round(bar)) < 1e-3, isOnAnyBeat = beatPosition < 1e-3;
    float volume = musicianVolume_ * noteVolume * (isOnFirstBeat ? 1.0f : isOnAnyBeat ? 0.92f : 0.84f);
    randomState_ = randomState_ * 1664525 + 1013904223;
    // Uses the upper 24 bits, as the low bits of such a generator repeat quickly. The result is
    // from -0.5 to 0.5, so the volume varies by up to 6%, and the note starts 0 to 4 ms late, but
    // never early.
    const float randomOffset = float(randomState_ >> 8) / float(1 << 24) - 0.5f;
    volume *= 1 + 0.12f * randomOffset;
    const double startSeconds =
        (std::floor(beat + 1e-6) + swungPosition) * barSeconds / tune_.beatsPerBar + 0.004 * (randomOffset + 0.5);

    const std::vector<float>& samples = GetOrRenderNote(note, float(length * barSeconds) * musician_->hold);
    // Cosine and sine keep the total power the same for every pan. In the middle, both sides get
    // 0.71.
    const float angle = (musician_->pan + 1) * std::numbers::pi_v<float> / 4;
    const float left = volume * std::cos(angle), right = volume * std::sin(angle),
                reverb = volume * musician_->reverbVolume * 0.5f;
    size_t frame = size_t(startSeconds * soundSampleRate);
    for (float value : samples) {
      // In a loop, a note that rings past the end continues at the beginning. Otherwise, its end
      // is cut off.
      if (frame >= frames_) {
        if (!tune_.loop) break;
        frame %= frames_;
      }
      stereo_[2 * frame] += value * left;
      stereo_[2 * frame + 1] += value * right;
      reverbInput_[frame] += value * reverb;
      ++frame;
    }
  }

  const Tune& tune_;
  const Instruments& instruments_;
  const ErrorCallback reportError_;
  size_t frames_;  // the length of the tune in frames; 0 for RenderMode::OnlyParseNotes
  std::vector<float> stereo_, reverbInput_;

  const Musician* musician_ = nullptr;
  const std::string* musicianName_ = nullptr;
  const std::vector<Tone>* instrument_ = nullptr;
  int lowestNote_ = 60;
  float musicianVolume_ = 1;
  uint32_t randomState_ = 1;
  std::vector<std::pair<double, Chord>> chords_;  // the chords of the current section, with their start in bars
  // The samples of the current musician's notes. The key is the note and its length in 1/100 s.
  std::map<std::pair<int, int>, std::vector<float>> renderedNotes_;
};
}  // namespace

// 16 bars of 4 beats at tempo 120 last 32 s. A loop gets no extra time, because its last notes
// ring on at the beginning.
float GetTuneSeconds(const Tune& tune) {
  int barCount = 0;
  for (const std::string& section : tune.sectionOrder) barCount += CountBars(FindChords(tune, section));
  const float secondsAfterLastBar = tune.loop ? 0 : tune.endingSeconds;
  return float(barCount * tune.beatsPerBar) * 60 / tune.tempo + secondsAfterLastBar;
}

void ReportTuneErrors(const Tune& tune, const Instruments& instruments, const ErrorCallback& reportError) {
  for (const auto& [name, section] : tune.sections) {
    // An empty name means that there is no base section. The later checks search through base
    // sections, so a wrong one ends the whole check.
    const bool isBasedOnItself = section.baseSection == name,
               isBasedOnMissingSection = !tune.sections.contains(section.baseSection);
    if (!section.baseSection.empty() && (isBasedOnItself || isBasedOnMissingSection))
      return reportError(section.baseSection, "there is no other section with this name to use");
  }
  for (const std::string& section : tune.sectionOrder)
    if (FindChords(tune, section).empty()) reportError(section, "there is no such section, or it has no chords");
  for (const auto& [name, section] : tune.sections) {
    for (const auto& [musician, part] : section.parts)
      if (!tune.musicians.contains(musician)) reportError(musician, "there is no such musician");
  }
  // Goes through the parts as for rendering, which reports unknown instruments, chords and notes.
  // Parts of sections that sectionOrder doesn't use aren't parsed.
  TuneRenderer renderer(tune, instruments, reportError, RenderMode::OnlyParseNotes);
  for (const auto& [name, musician] : tune.musicians) renderer.AddMusician(name, musician);
}

std::vector<MelodyNote> GetMelodyNotes(const Tune& tune, const Instruments& instruments) {
  const auto ignoreError = [](std::string_view, std::string_view) {};
  TuneRenderer renderer(tune, instruments, ignoreError, RenderMode::OnlyParseNotes);
  for (const auto& [name, musician] : tune.musicians) renderer.AddMusician(name, musician);
  // The notes were added musician by musician. The stable sort keeps this order for notes that
  // start together.
  std::ranges::stable_sort(renderer.melodyNotes, {}, &MelodyNote::start);
  return std::move(renderer.melodyNotes);
}

Samples Render(const Tune& tune, const Instruments& instruments, std::string_view tuneName, std::stop_token stop) {
  const auto reportError = [tuneName](std::string_view word, std::string_view error) {
    LogError("sound {}: \"{}\": {}", tuneName, word, error);
  };
  for (const std::string& section : tune.sectionOrder)
    if (FindChords(tune, section).empty()) reportError(section, "there is no such section, or it has no chords");
  TuneRenderer renderer(tune, instruments, reportError, RenderMode::Samples);
  for (const auto& [musicianName, musician] : tune.musicians) {
    // Checked only between musicians. After a stop, MixSamples still runs, so the result has its
    // full length but lacks the remaining musicians.
    if (stop.stop_requested()) break;
    renderer.AddMusician(musicianName, musician);
  }
  return renderer.MixSamples();
}

}  // namespace synth
