// Measures and draws the game's sounds, without playing them. --help explains the options.
#include <SDL_image.h>
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdio>
#include <filesystem>
#include <map>
#include <numbers>

#include "engine/base/data.h"
#include "engine/base/random.h"
#include "engine/base/spelling.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "engine/sound/sound.h"
#include "engine/sound/synth.h"
#include "media/sound_manager.h"
#include "tools/hear/play.h"
#include "tools/shared/arguments.h"
#include "tools/shared/error_collector.h"
#include "tools/shared/write_files.h"

namespace {
// Renders sounds to samples without an audio device, then measures, draws or stores them. main
// reads the options and takes one of three ways: it plays the game and records it, mixes a battle,
// or goes through the named sounds. In the last two, samples flow through PrintMeasurements and,
// on request, WriteWav; single sounds can also be drawn with Draw and WritePng. The measurement of
// treble and the pictures rely on the same Fourier transform, and both work on the mono mix from
// ToMono.
constexpr const char* help =
    R"(hear                      prints a line for each sound: length, loudness, peak, offset, jumps at its ends
hear NAME ...             prints only these sounds
  --to FOLDER             writes each sound to FOLDER/NAME.wav, and a picture of it to FOLDER/NAME.png
  --sheet FILE.png        draws all sounds into one picture, in rows of six
  --at SECOND             uses only the eight seconds from SECOND on, to see details of music
hear --battle HITS        mixes half a minute of battle with HITS hits per second: only music, only effects, and both
hear --play WHO MINUTES   plays the game and lists the sounds that were output. WHO is new-player, battle (a late
                          stage), diner, or a scene of build/shot --list
  --tap POSITION@2        taps in that scene at that time, as build/shot does
A picture shows the wave at the top and the frequencies below it, from 40 Hz at the bottom to 16000 Hz. All octaves have
the same height.
)";

using Spectrum = std::vector<std::complex<float>>;

// Replaces the values by their Fourier transform; their number must be a power of two.
void ApplyFourierTransform(Spectrum& values) {
  const size_t count = values.size();
  // Sorts the values by their index with its bits reversed, which lets the steps below work in
  // place. j counts along with i, but carries from the highest bit downwards: with 8 values, i =
  // 1, 2, 3, 4 gives j = 4, 2, 6, 1. The test i < j swaps each pair once; without it, a second
  // swap would undo the first.
  for (size_t i = 1, j = 0; i < count; ++i) {
    size_t bit = count >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) std::swap(values[i], values[j]);
  }
  // Joins pairs of finished transforms of half the size into one, until a single one covers all
  // values. The result isn't scaled: 1024 values of 1 give 1024 in the first bin.
  for (size_t size = 2; size <= count; size *= 2) {
    const std::complex<float> rotation = std::polar(1.0f, -2 * std::numbers::pi_v<float> / float(size));
    for (size_t start = 0; start < count; start += size) {
      std::complex<float> factor = 1;
      for (size_t k = 0; k < size / 2; ++k, factor *= rotation) {
        // Both values must be read before either is written, since the results replace them.
        const auto even = values[start + k], odd = values[start + k + size / 2] * factor;
        values[start + k] = even + odd;
        values[start + k + size / 2] = even - odd;
      }
    }
  }
}

// Averages the interleaved channels and scales them to the range from -1 to 1. A stereo frame of
// 16384 and 0 becomes 0.25.
std::vector<float> ToMono(const Samples& samples) {
  std::vector<float> mono(samples.Frames());
  for (size_t i = 0; i < mono.size(); ++i)
    for (int c = 0; c < samples.channels; ++c)
      mono[i] += float(samples.data[i * size_t(samples.channels) + size_t(c)]) / 32768 / float(samples.channels);
  return mono;
}

// Returns the percentage of the power above 4000 Hz. Frequent sounds should have little there.
double MeasureTreble(const std::vector<float>& mono) {
  // The tiny start value makes silence give 0 percent instead of a division by zero.
  double high = 0, all = 1e-9;
  Spectrum spectrum(1024);
  for (size_t start = 0; start < mono.size(); start += spectrum.size()) {
    // Fills the last block with zeros, because the transform needs all 1024 values.
    for (size_t i = 0; i < spectrum.size(); ++i) spectrum[i] = start + i < mono.size() ? mono[start + i] : 0;
    ApplyFourierTransform(spectrum);
    // Skips bin 0, the constant offset, and the upper half, which mirrors the lower one for real
    // input.
    for (size_t i = 1; i < spectrum.size() / 2; ++i) {
      all += double(std::norm(spectrum[i]));
      // Bin i stands for i * soundSampleRate / 1024 Hz. At 48000 samples per second, 4000 Hz lies
      // at 85.3, so bin 86 is the first to count.
      if (i > 4000 * spectrum.size() / soundSampleRate) high += double(std::norm(spectrum[i]));
    }
  }
  return 100 * high / all;
}

// Loudness, peak, rms and offset use the values of all channels, while the jumps, the tail and the
// treble use the mono mix. An empty sound is allowed.
void PrintMeasurements(const std::string& name, const Samples& samples) {
  std::vector<float> values(samples.data.size());
  std::transform(samples.data.begin(), samples.data.end(), values.begin(), [](int16_t v) { return float(v) / 32768; });
  const std::vector<float> mono = ToMono(samples);
  float peak = 0, loopJump = 0, maxJump = 0, previous = 0;
  double sum = 0, square = 0;
  for (float v : values) peak = std::max(peak, std::abs(v)), sum += v, square += v * v;
  // previous starts at 0, so the step from silence to the first sample counts, too.
  for (float v : mono) maxJump = std::max(maxJump, std::abs(v - previous)), previous = v;
  // The jump that is heard when the sound is looped. It stands out if it is larger than the
  // largest step inside the sound, which is printed next to it.
  if (!mono.empty()) loopJump = std::abs(mono.front() - mono.back());
  // The small addend keeps the logarithm finite: silence gives -180 dB, and a value of 0.5 gives
  // -6 dB.
  const auto decibels = [](double v) { return 20 * std::log10(v + 1e-9); };
  const double count = double(std::max<size_t>(1, values.size()));
  // If the last 20 ms before the final fade are loud, the sound ends too early.
  double endLevel = 0;
  // Leaves out the last 320 frames, where the fade is. For 48000 frames, this looks at 47040 to
  // 47679. Sounds of fewer than 960 frames are examined from their start.
  const size_t from = mono.size() > 960 ? mono.size() - 960 : 0, to = std::min(mono.size(), from + 640);
  for (size_t i = from; i < to; ++i) endLevel = std::max(endLevel, double(std::abs(mono[i])));
  std::printf(
      "%-32s %6.2f s  loud %6.1f  whole %6.1f  peak %5.1f  rms %6.1f  offset %6.4f  seam %6.4f (step %5.3f)  tail "
      "%6.1f  treble %4.1f%%%s\n",
      name.c_str(), double(samples.Seconds()), double(synth::MeasureMaxLoudness(values, samples.channels, 0.1f)),
      double(synth::MeasureMaxLoudness(values, samples.channels, synth::wholeSound)), decibels(double(peak)),
      decibels(std::sqrt(square / count)), sum / count, double(loopJump), double(maxJump), decibels(endLevel),
      MeasureTreble(mono), peak > 0.99f ? "  CLIPS" : "");
}

// Draws only inside the area, so the same code serves a cell of the sheet and a picture of its
// own.
void Draw(SDL_Surface* surface, SDL_Rect area, const Samples& samples) {
  const std::vector<float> mono = ToMono(samples);
  // The wave gets a quarter of the height, and one row stays free below it: 500 rows are split
  // into 125, 1 and 374.
  const int waveHeight = area.h / 4, height = area.h - waveHeight - 1;
  const auto drawPixel = [&](int x, int y, Uint8 r, Uint8 g, Uint8 b) {
    const SDL_Rect pixel{area.x + x, area.y + y, 1, 1};
    SDL_FillRect(surface, &pixel, SDL_MapRGB(surface->format, r, g, b));
  };
  const size_t window = 2048;
  Spectrum spectrum(window);
  for (int x = 0; x < area.w; ++x) {
    // Each column covers an equal share of the sound. If there are fewer frames than columns, a
    // share may be empty, and its column then shows silence.
    const size_t from = mono.size() * size_t(x) / size_t(area.w), to = mono.size() * size_t(x + 1) / size_t(area.w);
    // Both start at 0, so the drawn bar always touches the middle line.
    float low = 0, high = 0;
    for (size_t i = from; i < to; ++i) low = std::min(low, mono[i]), high = std::max(high, mono[i]);
    for (int y = 0; y < waveHeight; ++y) {
      const float level = 1 - 2 * (float(y) + 0.5f) / float(waveHeight);
      // The margin of 0.02 keeps silence visible as a thin line: with 125 rows, these are rows 61
      // to 63.
      const bool filled = level <= high + 0.02f && level >= low - 0.02f;
      drawPixel(x, y, filled ? 255 : 40, filled ? 190 : 34, filled ? 80 : 46);
    }
    // Signed, because the window is centred on the column and reaches before the start of the
    // sound in the first columns. Positions outside the sound count as 0.
    const ptrdiff_t middle = ptrdiff_t((from + to) / 2);
    for (size_t i = 0; i < window; ++i) {
      const ptrdiff_t at = middle + ptrdiff_t(i) - ptrdiff_t(window / 2);
      // Fades the block in and out. Its hard edges would otherwise smear each tone over many
      // frequencies.
      const float windowWeight = 0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * float(i) / float(window));
      spectrum[i] = at >= 0 && at < ptrdiff_t(mono.size()) ? mono[size_t(at)] * windowWeight : 0;
    }
    ApplyFourierTransform(spectrum);
    for (int y = 0; y < height; ++y) {
      // Row 0 gives 40 * 400 = 16000 Hz, the middle row 40 * 20 = 800 Hz and the lower edge 40 Hz.
      // The last factors turn Hz into a bin, which isn't rounded yet.
      const auto frequencyBin = [&](int row) {
        return 40 * std::pow(400.0f, 1 - float(row) / float(height)) * float(window) / soundSampleRate;
      };
      // A row takes the bins between its lower and its upper edge. Near the bottom, several rows
      // fall into the same bin, so each row gets at least one; otherwise it would stay black.
      const size_t first = size_t(frequencyBin(y + 1)),
                   last = std::min(std::max(size_t(frequencyBin(y)), first + 1), window / 2);
      float loudest = 0;
      for (size_t k = first; k < last; ++k) loudest = std::max(loudest, std::abs(spectrum[k]));
      // A sine wave of full volume reaches window / 4 after the fading, which therefore counts as
      // 0 dB. Brightness is 1 from -10 dB on, 0.5 at -45 dB and 0 at -80 dB or less. The 1e-7
      // avoids the logarithm of 0.
      const float brightness =
          std::clamp(1 + (20 * std::log10(loudest / float(window / 4) + 1e-7f) + 10) / 70, 0.0f, 1.0f);
      // Rises from 0 at start to 255 at end. As the colours have different ranges, quiet parts are
      // dark blue, louder ones turn red and then yellow, and the loudest are white.
      const auto getColorPart = [&](float start, float end) {
        return Uint8(255 * std::clamp((brightness - start) / (end - start), 0.0f, 1.0f));
      };
      drawPixel(x, waveHeight + 1 + y, getColorPart(0.2f, 0.7f), getColorPart(0.5f, 1),
                std::max(getColorPart(0, 0.4f) / 2, int(getColorPart(0.8f, 1))));
    }
  }
}

// Takes over the picture and frees it, so callers must not use it afterwards.
void WritePng(const std::string& path, SDL_Surface* picture) {
  if (IMG_SavePNG(picture, path.c_str()) != 0) Fail(fmt::format("{} can't be written: {}", path, SDL_GetError()));
  SDL_FreeSurface(picture);
}

void WriteWav(const std::string& path, const Samples& samples) {
  // Each sample has two bytes, and data holds the samples of all channels.
  const uint32_t bytes = uint32_t(samples.data.size() * 2), rate = soundSampleRate,
                 channels = uint32_t(samples.channels);
  std::string file;
  // Appends the first bytes of the number as they lie in memory. The format wants the lowest byte
  // first, so this needs a little-endian machine, as do the samples, which are appended unchanged.
  const auto addNumber = [&](uint32_t value, size_t size) { file.append(reinterpret_cast<const char*>(&value), size); };
  // The size in the header leaves out its own first 8 bytes: 4 for "WAVE", 24 for the format and 8
  // for the head of the data make 36.
  file += "RIFF", addNumber(36 + bytes, 4), file += "WAVEfmt ", addNumber(16, 4), addNumber(1, 2),
      addNumber(channels, 2);
  addNumber(rate, 4), addNumber(rate * channels * 2, 4), addNumber(channels * 2, 2), addNumber(16, 2), file += "data";
  addNumber(bytes, 4), file.append(reinterpret_cast<const char*>(samples.data.data()), bytes);
  WriteAllFiles({{path, file}});
}

// Mixes half a minute of battle with the game's sound settings, to check that the music can still be heard and that
// everything together isn't too loud. The priority of a sound decides how often it is played.
void RecordBattle(float hits, const std::string& folder) {
  SoundManager settings;
  if (const auto file = DataFile::Load(AssetPath("sound-settings.json")); file && file->Root())
    Read(settings, *file->Root());
  std::map<SoundType, std::shared_ptr<SoundClip>> clips;
  std::map<int, std::vector<const SoundData*>> byPriority;
  // This and the lists above point into settings.InGame, which must not change while they are
  // used.
  const SoundData* music = nullptr;
  for (const SoundData& data : settings.InGame) {
    if (data.SoundType == SoundType::InGame_BGM) music = &data;
    // Other music is skipped, and so gets neither samples nor a place in the lists of effects.
    if (data.IsBGM && &data != music) continue;
    if (!data.IsBGM) byPriority[data.Priority].push_back(&data);
    SoundClip& clip = *(clips[data.SoundType] = std::make_shared<SoundClip>());
    clip.samples = Sound(Name(data.SoundType)).MakeSamples();
    clip.ready = true;
  }
  // Priority and plays per second: hits, skills, and the sounds of single heroes.
  const std::pair<int, float> soundsPerSecond[] = {{200, hits}, {160, 6}, {128, 1}};

  // The mix advances in steps of 1/60 second: at 48000 samples per second, a step has 800 frames.
  constexpr int seconds = 30, frame = soundSampleRate / 60;
  const struct {
    const char* name;
    bool music, effects;
  } recordings[] = {{"Battle_Music", true, false}, {"Battle_Effects", false, true}, {"Battle", true, true}};
  for (const auto& recording : recordings) {
    SoundMixer mixer;
    // The same seed for each recording gives "Battle_Effects" and "Battle" the same series of
    // effects, so they differ only by the music.
    Random random(7);
    std::map<SoundType, double> lastStarts;
    const auto play = [&](const SoundData& data) {
      mixer.Play(clips[data.SoundType],
                 {.volume = data.Volume, .pitch = data.Pitch, .priority = data.Priority, .loop = data.IsBGM});
    };
    if (recording.music && music) play(*music);
    Samples output{.channels = 2};
    std::vector<float> out(frame * 2);
    for (int i = 0; i < seconds * 60; ++i) {
      // Spreads the rate over the steps. 90 plays per second are 1.5 per step: one round with a
      // chance of 1.5, and one with 0.5. At 6 per second, the only round has a chance of 0.1.
      for (const auto& [priority, rate] : soundsPerSecond)
        for (float expectedCount = recording.effects ? rate / 60 : 0; expectedCount > 0; --expectedCount) {
          if (byPriority[priority].empty() || !random.Chance(expectedCount)) continue;
          const SoundData* data = random.Pick(byPriority[priority]);
          // Adds the sound if it hasn't been played yet, and otherwise finds its last start. With
          // a DelayTime of 0.04 and a start at step 0, steps 1 and 2 are refused and step 3 plays.
          const auto [start, isFirst] = lastStarts.try_emplace(data->SoundType, i / 60.);
          if (!isFirst && i / 60. - start->second < data->DelayTime) continue;
          // Set only when the sound is really played, so refused attempts don't prolong the pause.
          start->second = i / 60.;
          play(*data);
        }
      mixer.Mix(out.data(), frame, soundSampleRate);
      // Values beyond the range would overflow int16_t. A mix that is too loud is cut to 32767
      // here, which PrintMeasurements then reports as clipping.
      for (float value : out) output.data.push_back(int16_t(std::lround(std::clamp(value, -1.f, 1.f) * 32767)));
    }
    PrintMeasurements(recording.name, output);
    if (!folder.empty()) WriteWav(folder + "/" + recording.name + ".wav", output);
  }
}
}  // namespace

int main(int count, char** arguments) {
  const ErrorCollector errors;
  std::vector<std::string> names;
  std::string folder, sheet;
  PlayOptions play;
  // -1 means that --at is absent, because second 0 is a valid choice. Hits can use 0 for this, as
  // --battle accepts only 1 or more.
  int start = -1, hits = 0;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--help") return fmt::print("{}", help), 0;
    if (!word.starts_with("--")) {
      names.emplace_back(word);
      continue;
    }
    // All options except --help take a value, so this moves on to it. --play takes a second one;
    // if that is missing, the last branch reports the option as unknown.
    if (++i == count) Fail(fmt::format("{} needs a value", word));
    if (word == "--to")
      folder = arguments[i];
    else if (word == "--sheet")
      sheet = arguments[i];
    else if (word == "--at")
      start = int(ReadNumber(word, arguments[i], 0, 600));
    else if (word == "--play" && i + 1 < count)
      play.who = arguments[i], play.minutes = ReadNumber(word, arguments[++i], 0, 600);
    else if (word == "--tap")
      play.touches.push_back(SimulatedTouch::Read(word, arguments[i]));
    else if (word == "--battle")
      hits = int(ReadNumber(word, arguments[i], 1, 1000));
    else
      Fail(fmt::format("there is no option {}\n{}", word, help));
  }
  const std::vector<std::string> soundNames = Sound::Names();
  // The binary search relies on Sound::Names() being sorted.
  for (const std::string& name : names)
    if (!std::ranges::binary_search(soundNames, name))
      Fail(fmt::format("there is no sound \"{}\"{}", name,
                       GetSuggestionText(name, {soundNames.begin(), soundNames.end()})));
  if (names.empty()) names = soundNames;
  errors.ExitIfAny();
  if (const std::string error = folder.empty() ? "" : MakeFolder(folder); !error.empty())
    Fail(fmt::format("{} can't be created: {}", folder, error));
  // --play comes before --battle, and both before the list of sounds, whose names they don't use.
  if (!play.who.empty()) {
    if (!folder.empty()) play.path = fmt::format("{}/{}.wav", folder, play.who);
    fmt::print("{}", PlayAndRecord(play));
    return errors.ExitIfAny(), 0;
  }
  if (hits > 0) return RecordBattle(float(hits), folder), errors.ExitIfAny(), 0;

  constexpr int columns = 6, width = 250, height = 200;
  SDL_Surface* sheetPicture = nullptr;
  // Rounds the number of rows up: 13 sounds need (13 + 5) / 6 = 3 rows.
  if (!sheet.empty())
    sheetPicture = SDL_CreateRGBSurfaceWithFormat(
        0, columns * width, height * ((int(names.size()) + columns - 1) / columns), 32, SDL_PIXELFORMAT_RGBA32);
  for (size_t i = 0; i < names.size(); ++i) {
    Samples samples = Sound(names[i]).MakeSamples();
    if (start >= 0) {
      // A second counts the values of all channels, so the cut never separates the channels of a
      // frame. In stereo at 48000 samples per second, --at 10 keeps the values from 960000 to
      // 1728000. A start behind the end leaves an empty sound.
      const size_t second = size_t(soundSampleRate * samples.channels), size = samples.data.size();
      const size_t from = std::min(size, size_t(start) * second);
      samples.data = {samples.data.begin() + ptrdiff_t(from),
                      samples.data.begin() + ptrdiff_t(std::min(size, from + 8 * second))};
    }
    PrintMeasurements(names[i], samples);
    // Sound 7 goes to column 1 and row 1, at 250,200. The 4 pixels less in each direction separate
    // the cells.
    if (sheetPicture)
      Draw(sheetPicture, {int(i) % columns * width, int(i) / columns * height, width - 4, height - 4}, samples);
    if (folder.empty()) continue;
    WriteWav(folder + "/" + names[i] + ".wav", samples);
    // Stereo sounds get twice the width.
    SDL_Surface* soundPicture =
        SDL_CreateRGBSurfaceWithFormat(0, samples.channels == 2 ? 1600 : 800, 500, 32, SDL_PIXELFORMAT_RGBA32);
    Draw(soundPicture, {0, 0, soundPicture->w, soundPicture->h}, samples);
    WritePng(folder + "/" + names[i] + ".png", soundPicture);
  }
  // Written only now, since each pass of the loop adds a cell.
  if (sheetPicture) WritePng(sheet, sheetPicture);
  errors.ExitIfAny();
}
