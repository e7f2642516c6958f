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
  for (int i = 0; i < count; ++i) {
    for (size_t ear : {0, 1}) {
      const double value = double(ears_[ear].Run(frames[2 * size_t(i) + ear]));
      sum_ += value * value;
    }
    if (++frames_ < soundRate / 10) continue;
    tenths_.push_back(sum_ / frames_);
    sum_ = 0, frames_ = 0;
  }
}

double LoudnessMeter::Gated(const std::vector<double>& powers) {
  const auto over = [&](double least) {
    double sum = 0;
    int count = 0;
    for (double power : powers)
      if (power > least) sum += power, ++count;
    return count ? sum / count : 0;
  };
  constexpr double silence = 1.17e-7;  // -70 LUFS
  return 10 * std::log10(over(std::max(silence, over(silence) / 10)) + 1e-12) - 0.691;
}

// ---- recording ----

void Recording::OnCreated() {
  begin_ = GetWorld().time.real;
  OpenRecorder();
  Sound::begins = [this, isMusic = [tunes = AssetNames("sounds/music")](std::string_view name) {
    return std::ranges::binary_search(tunes, name);
  }](std::string_view name, const SoundSettings& settings, PlayingSound playing) {
    playing_.push_back(heard_.size());
    heard_.push_back({std::string(name), isMusic(name), settings, playing, Now()});
  };
}

Recording::~Recording() {
  Sound::begins = {};
  CloseSpeakers();
  if (!file_) return;
  std::fseek(file_, 0, SEEK_SET);
  const uint32_t bytes = uint32_t(frames_ * 4), head[] = {36 + bytes, 16, 0x20001, soundRate, soundRate * 4, 0x100004};
  std::fwrite("RIFF", 1, 4, file_), std::fwrite(&head[0], 4, 1, file_), std::fwrite("WAVEfmt ", 1, 8, file_);
  std::fwrite(&head[1], 4, 5, file_), std::fwrite("data", 1, 4, file_), std::fwrite(&bytes, 4, 1, file_);
  std::fclose(file_);
}

void Recording::WriteTo(const std::string& path) {
  file_ = std::fopen(path.c_str(), "wb");
  if (!file_) Fail(fmt::format("{} can't be written", path));
  std::fseek(file_, 44, SEEK_SET);  // its head is written when its length is known
}

void Recording::LateFrame(float) {
  const int frames = int(std::lround((GetWorld().time.real - begin_) * soundRate) - int64_t(frames_));
  std::vector<float> all(size_t(frames) * 2), music(all.size());
  Record(all.data(), music.data(), frames);
  all_.Add(all.data(), frames);
  onlyMusic_.Add(music.data(), frames);
  if (file_) {
    std::vector<int16_t> samples;
    for (float value : all) samples.push_back(int16_t(std::lround(std::clamp(value, -1.f, 1.f) * 32767)));
    std::fwrite(samples.data(), sizeof(int16_t), samples.size(), file_);
  }
  frames_ += uint64_t(frames);

  std::erase_if(playing_, [this](size_t place) {
    const bool isOver = !heard_[place].playing.IsPlaying();
    if (isOver) heard_[place].end = Now();
    return isOver;
  });
  const auto tune = std::ranges::find_if(playing_, [this](size_t place) { return heard_[place].isMusic; });
  tunes_.resize(all_.Now(), tune == playing_.end() ? "" : heard_[*tune].name);
}

// ---- what was heard ----

std::string Recording::Report() const {
  std::string report = fmt::format("{:.1f} minutes, {:.1f} LUFS\n\n{:24}{:>8}{:>8}{:>8}\n", Now() / 60,
                                   all_.Of([](size_t) { return true; }), "music", "minutes", "LUFS", "alone");
  for (const std::string& name : std::set(tunes_.begin(), tunes_.end())) {
    const auto plays = [&](size_t tenth) { return tunes_[tenth] == name; };
    report += fmt::format("{:24}{:8.1f}{:8.1f}{:8.1f}\n", name.empty() ? "none" : name,
                          double(std::ranges::count(tunes_, name)) / 600, all_.Of(plays), onlyMusic_.Of(plays));
  }
  constexpr double show = 60;  // seconds
  return report + (Now() > show ? ReportFigures() + ReportSounds() : ReportOrder());
}

namespace {
// Of a scale, so that a call is the same one in major and minor.
int StepsOf(int semitones) {
  static constexpr int steps[] = {0, 1, 1, 2, 2, 3, 3, 4, 5, 5, 6, 6};
  const int size = std::abs(semitones), scale = size / 12 * 7 + steps[size % 12];
  return semitones < 0 ? -scale : scale;
}

// Five notes that somebody plays in a row, whatever the key and the pace. None where he rests for more than a bar.
std::vector<int> FigureAt(const std::vector<synth::MelodyNote>& notes, size_t first, float bar) {
  std::vector<int> figure;
  for (size_t i = first; i < first + 4; ++i) {
    if (notes[i + 1].start - notes[i].start - notes[i].length > bar) return {};
    figure.push_back(StepsOf(notes[i + 1].pitch - notes[i].pitch));
  }
  return figure;
}
}  // namespace

// How often each comes in all the music that was heard.
std::string Recording::ReportFigures() const {
  synth::Instruments instruments;
  if (const auto file = DataFile::Load(AssetPath("sounds/instruments.json")); file && file->Root())
    Read(instruments, *file->Root());
  std::map<std::vector<int>, std::map<std::string, int>> figures;
  for (const Heard& heard : heard_) {
    if (!heard.isMusic) continue;
    const auto file = DataFile::Load(AssetPath("sounds/music/" + heard.name + ".json"));
    synth::Tune tune;
    if (!file || !file->Root() || !Read(tune, *file->Root())) continue;
    const double end = (heard.end < 0 ? Now() : heard.end) - heard.start, round = double(Length(tune));
    std::map<std::string_view, std::vector<synth::MelodyNote>> parts;
    for (const synth::MelodyNote& note : Melodies(tune, instruments)) parts[note.player].push_back(note);
    for (const auto& [player, notes] : parts)
      for (size_t i = 0; i + 4 < notes.size(); ++i)
        if (const std::vector<int> figure = FigureAt(notes, i, 60 / tune.tempo * float(tune.beats)); !figure.empty())
          for (double at = double(notes[i + 4].start); at < end; at += round) ++figures[figure][heard.name];
  }
  std::vector<std::pair<int, std::string>> often;
  for (const auto& [figure, tunes] : figures) {
    int times = 0;
    std::string text;
    for (int step : figure) text += fmt::format("{:+} ", step);
    for (const auto& [tune, count] : tunes) times += count, text += fmt::format(" {} {}", tune, count);
    often.emplace_back(times, text);
  }
  std::ranges::sort(often, std::greater());
  often.resize(std::min<size_t>(often.size(), 8));
  std::string report = "\nfigures of five notes, by their steps\n";
  for (const auto& [times, text] : often) report += fmt::format("{:5} times  {}\n", times, text);
  return report;
}

// What came when: for a show that must sound as it looks.
std::string Recording::ReportOrder() const {
  std::string report = fmt::format("\n{:>6}{:>7}\n", "from", "to");
  for (const Heard& heard : heard_)
    report += fmt::format("{:6.2f}{:>7}  {}{}\n", heard.start, heard.end < 0 ? "" : fmt::format("{:.2f}", heard.end),
                          heard.name, heard.settings.muted ? " (muted)" : "");
  return report;
}

// How far the loudest moment of each lies above the music that it is heard with, or that has played last.
std::string Recording::ReportSounds() const {
  std::map<std::string, double> tunes, sounds;
  std::map<std::pair<std::string, std::string>, std::pair<int, double>> rows;  // how often, and how loud
  std::string tune;
  for (const Heard& heard : heard_) {
    if (heard.isMusic && !tunes.contains(tune = heard.name))
      tunes[tune] = onlyMusic_.Of([&](size_t tenth) { return tunes_[tenth] == tune; });
    if (heard.isMusic || heard.settings.muted || tune.empty()) continue;
    if (!sounds.contains(heard.name)) {
      const Samples samples = Sound(heard.name).Make();
      std::vector<float> values;
      for (int16_t value : samples.data) values.push_back(float(value) / 32768);
      sounds[heard.name] = double(synth::Loudness(values, samples.channels, 0.4f));
    }
    auto& [times, above] = rows[{tune, heard.name}];
    ++times;
    above = sounds[heard.name] + 20 * std::log10(double(heard.settings.volume)) - tunes[tune];
  }
  std::string report = fmt::format("\n{:24}{:32}{:>7}{:>10}\n", "music", "sound", "times", "LU above");
  for (const auto& [names, row] : rows)
    report += fmt::format("{:24}{:32}{:7}{:10.1f}\n", names.first, names.second, row.first, row.second);
  return report;
}
