/*
 * Mixes the game's sound in step with the world's clock, measures it, optionally writes it to a
 * file, and turns it into a text report. A callback notes each sound that starts, and OnLateUpdate
 * then mixes the frames that are due, feeds both meters and notes which sounds have ended. Both
 * meters get the same number of frames, so one index means the same tenth of a second in either
 * meter and in tunesByTenth_. The report functions depend on this when they ask for the loudness
 * of a single tune.
 */
#include "tools/hear/recording.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/sound/synth_tune.h"
#include "tools/shared/arguments.h"

COMPONENT(Recording)

// ---- loudness ----

void LoudnessMeter::Add(const float* frames, int count) {
  // The frames are interleaved, left before right. The filters and the unfinished tenth keep their
  // state between calls, so it doesn't matter how the stream is cut into pieces.
  for (int i = 0; i < count; ++i) {
    for (size_t channel : {0, 1}) {
      const double value = double(channelFilters_[channel].Run(frames[2 * size_t(i) + channel]));
      currentSum_ += value * value;
    }
    // The squares of both channels are added but divided by the number of frames, so a tenth holds
    // the sum of the two channels' powers, not their average.
    if (++frameCount_ < soundSampleRate / 10) continue;
    tenths_.push_back(currentSum_ / frameCount_);
    currentSum_ = 0, frameCount_ = 0;
  }
}

// Averages twice. The first average skips silence, and a tenth of it (10 dB less) becomes the
// limit for the second. For the powers 0.01, 0.01 and 0.0001, the first average is 0.0067 and the
// limit 0.00067, so the last one is dropped and the result is -20.7. If no power is left, the
// average is 0, and the 1e-12 keeps the logarithm finite: the result is about -120.7.
double LoudnessMeter::GetLoudnessWithoutPauses(const std::vector<double>& powers) {
  const auto getAverageAbove = [&](double minPower) {
    double sum = 0;
    int count = 0;
    for (double power : powers)
      if (power > minPower) sum += power, ++count;
    return count ? sum / count : 0;
  };
  constexpr double silence = 1.17e-7;  // -70 LUFS
  return 10 * std::log10(getAverageAbove(std::max(silence, getAverageAbove(silence) / 10)) + 1e-12) - 0.691;
}

// ---- recording ----

void Recording::OnCreated() {
  startTime_ = GetWorld().time.real;
  OpenRecorder();
  // The binary search needs `tunes` to be sorted. The list is read once, when the callback is
  // made, and not for each sound.
  Sound::onSoundStarted = [this, isMusic = [tunes = FindAssetNames("sounds/music")](std::string_view name) {
    return std::ranges::binary_search(tunes, name);
  }](std::string_view name, const SoundSettings& settings, PlayingSound playing) {
    // The size before the insertion is the index of the new sound. Indices stay valid when
    // playedSounds_ grows, while pointers would not.
    activeSounds_.push_back(playedSounds_.size());
    playedSounds_.push_back({std::string(name), isMusic(name), settings, playing, GetSeconds()});
  };
}

Recording::~Recording() {
  // The callback holds `this`, so it must be gone before the object is.
  Sound::onSoundStarted = {};
  StopSoundSystem();
  if (!file_) return;
  std::fseek(file_, 0, SEEK_SET);
  // A frame has 4 bytes: two channels of 16 bits. Two of the numbers hold a pair of 16-bit fields,
  // with the low half first in the file: 0x20001 is format 1 (PCM) with 2 channels, and 0x100004
  // is 4 bytes per frame with 16 bits per sample. The parts add up to the 44 bytes that WriteTo
  // left free.
  const uint32_t bytes = uint32_t(frameCount_ * 4),
                 header[] = {36 + bytes, 16, 0x20001, soundSampleRate, soundSampleRate * 4, 0x100004};
  std::fwrite("RIFF", 1, 4, file_), std::fwrite(&header[0], 4, 1, file_), std::fwrite("WAVEfmt ", 1, 8, file_);
  std::fwrite(&header[1], 4, 5, file_), std::fwrite("data", 1, 4, file_), std::fwrite(&bytes, 4, 1, file_);
  std::fclose(file_);
}

// Call this before the first update: the length in the header comes from frameCount_, which counts
// from the start of the recording.
void Recording::WriteTo(const std::string& path) {
  file_ = std::fopen(path.c_str(), "wb");
  if (!file_) Fail(fmt::format("{} can't be written", path));
  std::fseek(file_, 44, SEEK_SET);  // the destructor writes the header, because it contains the length
}

void Recording::OnLateUpdate(float) {
  // Takes the difference to the total that is due, so that rounding errors don't add up. With 1000
  // frames a second and 60 updates, the totals 17, 33 and 50 give pieces of 17, 16 and 17.
  const int frames = int(std::lround((GetWorld().time.real - startTime_) * soundSampleRate) - int64_t(frameCount_));
  std::vector<float> all(size_t(frames) * 2), music(all.size());
  MixForRecording(all.data(), music.data(), frames);
  totalMeter_.Add(all.data(), frames);
  musicMeter_.Add(music.data(), frames);
  if (file_) {
    std::vector<int16_t> samples;
    // Without the limit, a mix louder than 1 would not fit into 16 bits. So 1.5 becomes 32767,
    // like 1.
    for (float value : all) samples.push_back(int16_t(std::lround(std::clamp(value, -1.f, 1.f) * 32767)));
    std::fwrite(samples.data(), sizeof(int16_t), samples.size(), file_);
  }
  // Must come before the check for ended sounds, whose end is then the end of this piece.
  frameCount_ += uint64_t(frames);

  std::erase_if(activeSounds_, [this](size_t index) {
    const bool hasEnded = !playedSounds_[index].playing.IsPlaying();
    if (hasEnded) playedSounds_[index].end = GetSeconds();
    return hasEnded;
  });
  // activeSounds_ keeps the order of the starts, so while two tunes overlap, the tenths belong to
  // the older one.
  const auto tune = std::ranges::find_if(activeSounds_, [this](size_t index) { return playedSounds_[index].isMusic; });
  // Only tenths that were completed in this update get the name; earlier ones keep theirs.
  tunesByTenth_.resize(totalMeter_.CountTenths(), tune == activeSounds_.end() ? "" : playedSounds_[*tune].name);
}

// ---- report ----

std::string Recording::Report() const {
  std::string report =
      fmt::format("{:.1f} minutes, {:.1f} LUFS\n\n{:24}{:>8}{:>8}{:>8}\n", GetSeconds() / 60,
                  totalMeter_.GetLoudness([](size_t) { return true; }), "music", "minutes", "LUFS", "alone");
  for (const std::string& name : std::set(tunesByTenth_.begin(), tunesByTenth_.end())) {
    const auto plays = [&](size_t tenth) { return tunesByTenth_[tenth] == name; };
    // 600 tenths are a minute, so 900 of them show as 1.5.
    report += fmt::format("{:24}{:8.1f}{:8.1f}{:8.1f}\n", name.empty() ? "none" : name,
                          double(std::ranges::count(tunesByTenth_, name)) / 600, totalMeter_.GetLoudness(plays),
                          musicMeter_.GetLoudness(plays));
  }
  constexpr double maxShortRecording = 60;  // seconds
  return report + (GetSeconds() > maxShortRecording ? ReportMelodyFigures() + ReportSounds() : ReportOrder());
}

namespace {
// Converts semitones to steps of a scale, so that a melody is the same in major and minor.
int ToScaleSteps(int semitones) {
  // Both thirds (3 and 4 semitones) become 2 steps, and an octave becomes 7. For -14, the size 14
  // gives 7 + 1, so the result is -8.
  static constexpr int steps[] = {0, 1, 1, 2, 2, 3, 3, 4, 5, 5, 6, 6};
  const int size = std::abs(semitones), scale = size / 12 * 7 + steps[size % 12];
  return semitones < 0 ? -scale : scale;
}

// Returns the steps between five successive notes, whatever their key and tempo. Returns nothing if there is a pause of
// more than a bar between them.
std::vector<int> GetFigure(const std::vector<synth::MelodyNote>& notes, size_t first, float bar) {
  std::vector<int> figure;
  // Reads up to notes[first + 4], which the caller must make sure exists.
  for (size_t i = first; i < first + 4; ++i) {
    if (notes[i + 1].start - notes[i].start - notes[i].length > bar) return {};
    figure.push_back(ToScaleSteps(notes[i + 1].pitch - notes[i].pitch));
  }
  return figure;
}
}  // namespace

// Lists the most frequent melody figures of all music that was heard.
std::string Recording::ReportMelodyFigures() const {
  synth::Instruments instruments;
  if (const auto file = DataFile::Load(AssetPath("sounds/instruments.json")); file && file->Root())
    Read(instruments, *file->Root());
  std::map<std::vector<int>, std::map<std::string, int>> figures;
  for (const PlayedSound& sound : playedSounds_) {
    if (!sound.isMusic) continue;
    const auto file = DataFile::Load(AssetPath("sounds/music/" + sound.name + ".json"));
    synth::Tune tune;
    if (!file || !file->Root() || !Read(tune, *file->Root())) continue;
    // A sound that still plays has a negative end, so it counts up to now.
    const double end = (sound.end < 0 ? GetSeconds() : sound.end) - sound.start,
                 tuneLength = double(GetTuneSeconds(tune));
    std::map<std::string_view, std::vector<synth::MelodyNote>> parts;
    for (const synth::MelodyNote& note : GetMelodyNotes(tune, instruments)) parts[note.musician].push_back(note);
    // Each musician's notes form their own melody. The innermost loop counts a figure once per
    // repetition of the tune in which its fifth note was reached: if that note starts at 10
    // seconds in a tune of 40 and the tune was heard for 100, it counts at 10, 50 and 90.
    for (const auto& [musician, notes] : parts)
      for (size_t i = 0; i + 4 < notes.size(); ++i)
        if (const std::vector<int> figure = GetFigure(notes, i, 60 / tune.tempo * float(tune.beatsPerBar));
            !figure.empty())
          for (double at = double(notes[i + 4].start); at < end; at += tuneLength) ++figures[figure][sound.name];
  }
  std::vector<std::pair<int, std::string>> figuresByCount;
  for (const auto& [figure, tunes] : figures) {
    int totalCount = 0;
    std::string text;
    for (int step : figure) text += fmt::format("{:+} ", step);
    for (const auto& [tune, count] : tunes) totalCount += count, text += fmt::format(" {} {}", tune, count);
    figuresByCount.emplace_back(totalCount, text);
  }
  std::ranges::sort(figuresByCount, std::greater());
  // The minimum matters if there are fewer than 8 figures: resize would otherwise add empty rows.
  figuresByCount.resize(std::min<size_t>(figuresByCount.size(), 8));
  std::string report = "\nfigures of five notes, by their steps\n";
  for (const auto& [count, text] : figuresByCount) report += fmt::format("{:5} times  {}\n", count, text);
  return report;
}

// Lists all sounds with their times, to check that they fit the animation to which they belong.
std::string Recording::ReportOrder() const {
  std::string report = fmt::format("\n{:>6}{:>7}\n", "from", "to");
  for (const PlayedSound& sound : playedSounds_)
    report += fmt::format("{:6.2f}{:>7}  {}{}\n", sound.start, sound.end < 0 ? "" : fmt::format("{:.2f}", sound.end),
                          sound.name, sound.settings.muted ? " (muted)" : "");
  return report;
}

// Lists how much louder each sound is than the music that plays at the same time or played last.
std::string Recording::ReportSounds() const {
  std::map<std::string, double> tunes, sounds;
  // How often the sound was played, and its loudness above the music.
  std::map<std::pair<std::string, std::string>, std::pair<int, double>> rows;
  std::string tune;
  for (const PlayedSound& sound : playedSounds_) {
    // `tune` changes with each piece of music, also one that was heard before, but the loudness of
    // a tune is measured only once.
    if (sound.isMusic && !tunes.contains(tune = sound.name))
      tunes[tune] = musicMeter_.GetLoudness([&](size_t tenth) { return tunesByTenth_[tenth] == tune; });
    if (sound.isMusic || sound.settings.muted || tune.empty()) continue;
    if (!sounds.contains(sound.name)) {
      const Samples samples = Sound(sound.name).MakeSamples();
      std::vector<float> values;
      for (int16_t value : samples.data) values.push_back(float(value) / 32768);
      sounds[sound.name] = double(synth::MeasureMaxLoudness(values, samples.channels, 0.4f));
    }
    auto& [count, above] = rows[{tune, sound.name}];
    ++count;
    // The volume is a factor, so it is converted to decibels: a sound of -10 at volume 0.5 is
    // about -16, which is 4 above a tune of -20. If the volume varies, the row shows the last one.
    above = sounds[sound.name] + 20 * std::log10(double(sound.settings.volume)) - tunes[tune];
  }
  std::string report = fmt::format("\n{:24}{:32}{:>7}{:>10}\n", "music", "sound", "times", "LU above");
  for (const auto& [names, row] : rows)
    report += fmt::format("{:24}{:32}{:7}{:10.1f}\n", names.first, names.second, row.first, row.second);
  return report;
}
