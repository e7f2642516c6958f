#include "engine/sound/sound.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/sound/sound_cache.h"
#include "engine/sound/synth_tune.h"
#include "foundation/ids/sound_type.h"
#include "logged_errors.h"

using namespace synth;

namespace {
// A sound with a constant level, so that each difference in the output comes from the mixer.
std::shared_ptr<SoundClip> MakeConstantClip(float seconds, int16_t level = 8192) {
  auto clip = std::make_shared<SoundClip>();
  clip->samples.data.assign(size_t(seconds * soundSampleRate), level);
  clip->ready = true;
  return clip;
}

// What the mixer has played.
struct Output {
  float level = 0;  // of the last sample
  float jump = 0;   // the largest difference between two successive samples
};
Output PlayFor(SoundMixer& mixer, float seconds) {
  std::vector<float> out(2 * size_t(seconds * soundSampleRate));
  mixer.Mix(out.data(), int(out.size() / 2), soundSampleRate);
  Output output{out.back(), 0};
  for (size_t i = 2; i < out.size(); ++i) output.jump = std::max(output.jump, std::abs(out[i] - out[i - 2]));
  return output;
}
}  // namespace

TEST(SoundMixer, VolumeChangesAndStopsAreSmooth) {
  SoundMixer mixer;
  const auto id = mixer.Play(MakeConstantClip(1), {.volume = 0.5f});
  EXPECT_FLOAT_EQ(PlayFor(mixer, 0.1f).level, 0.125f);
  mixer.SetMuted(id, true);
  EXPECT_LT(PlayFor(mixer, 0.1f).jump, 0.01f);
  EXPECT_EQ(PlayFor(mixer, 0.1f).level, 0);
  EXPECT_TRUE(mixer.IsPlaying(id));
  mixer.SetMuted(id, false);
  EXPECT_FLOAT_EQ(PlayFor(mixer, 0.1f).level, 0.125f);
  mixer.Stop(id);
  EXPECT_FALSE(mixer.IsPlaying(id));
  const Output end = PlayFor(mixer, 0.1f);
  EXPECT_EQ(end.level, 0);
  EXPECT_LT(end.jump, 0.01f);
}

TEST(SoundMixer, AHigherPitchEndsSoonerAndALoopNeverEnds) {
  SoundMixer mixer;
  const auto high = mixer.Play(MakeConstantClip(1), {.pitch = 2});
  const auto loop = mixer.Play(MakeConstantClip(0.1f), {.loop = true});
  PlayFor(mixer, 0.49f);
  EXPECT_TRUE(mixer.IsPlaying(high));
  EXPECT_LT(PlayFor(mixer, 0.005f).jump, 1e-5f);
  PlayFor(mixer, 0.02f);
  EXPECT_FALSE(mixer.IsPlaying(high));
  EXPECT_TRUE(mixer.IsPlaying(loop));
}

TEST(SoundMixer, ACrossFadeKeepsTheVolume) {
  SoundMixer mixer;
  const auto old = mixer.Play(MakeConstantClip(5), {.loop = true});
  PlayFor(mixer, 0.1f);
  mixer.Stop(old, 1);
  mixer.Play(MakeConstantClip(5), {.loop = true, .fadeIn = 1});
  EXPECT_NEAR(PlayFor(mixer, 0.5f).level, 0.25f, 0.001f);
  EXPECT_NEAR(PlayFor(mixer, 0.6f).level, 0.25f, 0.001f);
}

TEST(SoundMixer, ANewSoundReplacesTheOldestOfTheLeastImportant) {
  SoundMixer mixer;
  const auto clip = MakeConstantClip(1, 100);
  const auto music = mixer.Play(clip, {.priority = 0});
  std::vector<SoundMixer::Id> hits;
  for (int i = 0; i < 31; ++i) hits.push_back(mixer.Play(clip, {}));
  EXPECT_EQ(mixer.Play(clip, {.priority = 200}), 0u);
  EXPECT_NE(mixer.Play(clip, {}), 0u);
  EXPECT_FALSE(mixer.IsPlaying(hits[0]));
  EXPECT_TRUE(mixer.IsPlaying(hits[1]));
  EXPECT_TRUE(mixer.IsPlaying(music));
}

TEST(SoundMixer, ManyLoudSoundsAreNotClipped) {
  SoundMixer mixer;
  for (int i = 0; i < 20; ++i) mixer.Play(MakeConstantClip(1, 16000), {});
  EXPECT_LE(PlayFor(mixer, 0.2f).level, 0.951f);
}

TEST(SoundCache, ReturnsOnlyCompleteSamplesOfTheSameRecipe) {
  TemporaryFolders folders;
  const std::string path = GetCachePath("hit.samples");
  const Samples samples{.channels = 2, .data = std::vector<int16_t>(1000, -7)};
  EXPECT_FALSE(ReadSamples(path, 5));
  WriteSamples(path, 5, samples);
  ASSERT_TRUE(ReadSamples(path, 5));
  EXPECT_EQ(ReadSamples(path, 5)->data, samples.data);
  EXPECT_EQ(ReadSamples(path, 5)->channels, 2);
  EXPECT_FALSE(ReadSamples(path, 6)) << "made from another recipe";
  std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(500).put('x');
  EXPECT_FALSE(ReadSamples(path, 5)) << "damaged";
  WriteSamples(path, 5, samples);
  std::filesystem::resize_file(path, 1200);
  EXPECT_FALSE(ReadSamples(path, 5)) << "incomplete";
}

namespace {
// Returns the pitch in Hz for a tenth of a second from `second` on, by counting the oscillations. Returns 0 if it is
// silent.
int MeasurePitch(const Samples& samples, float second) {
  const size_t from = size_t(second * soundSampleRate), count = soundSampleRate / 10;
  int rises = 0, loudest = 0;
  for (size_t i = from; i < from + count; ++i) {
    const int previous = samples.data[2 * i], current = samples.data[2 * i + 2];
    rises += previous < 0 && current >= 0;
    loudest = std::max(loudest, std::abs(current));
  }
  return loudest < 50 ? 0 : rises * 10;
}

struct TuneFixture {
  Instruments instruments{{"organ", {Tone{.attack = 0.005f, .sustain = 1, .release = 0.02f}}}};
  Tune tune;
  TuneFixture(std::string chords, std::string part) {
    tune.tempo = 60;
    tune.musicians["one"] = {.instrument = "organ", .reverbVolume = 0, .lowestNote = "A3"};
    tune.sections["A"] = {.chords = std::move(chords), .parts = {{"one", std::move(part)}}};
    tune.sectionOrder = {"A"};
  }
};
}  // namespace

TEST(Tune, PlaysTheNotesAndChordsOfItsText) {
  struct Case {
    const char *chords, *part;
    std::vector<int> pitches;  // in Hz, one for each beat
  };
  for (const Case& c : std::vector<Case>{
           {"C", "A4 - . A5", {440, 440, 0, 880}},
           {"C", "A4 A4/A5 G#4 Ab4", {440, 440, 420, 420}},
           {"A | D/F#", "1 5 8 0", {220, 330, 440, 220, 290, 440, 590, 180}},  // the short text is repeated
       }) {
    TuneFixture f(c.chords, c.part);
    if (std::string(c.chords) != "C") f.tune.musicians["one"].lowestNote = "F#3";
    const Samples samples = Render(f.tune, f.instruments, "test");
    ASSERT_FLOAT_EQ(samples.Seconds(), float(c.pitches.size()));
    for (size_t beat = 0; beat < c.pitches.size(); ++beat)
      EXPECT_NEAR(MeasurePitch(samples, float(beat) + 0.2f), c.pitches[beat], 10) << c.part << ", beat " << beat;
  }
}

TEST(Tune, ALoopMixesTheLastNoteIntoItsBeginning) {
  TuneFixture f("C", ". . . A4");
  f.instruments["organ"][0].release = 2;
  EXPECT_EQ(MeasurePitch(Render(f.tune, f.instruments, "test"), 0.1f), 440);
  f.tune.loop = false;
  EXPECT_EQ(MeasurePitch(Render(f.tune, f.instruments, "test"), 0.1f), 0);
}

TEST(Tune, ReportsWordsThatItCantPlay) {
  LoggedErrors reports;
  TuneFixture f("Cmix", "A4 H4 . .");
  f.tune.sectionOrder.push_back("B");
  f.tune.musicians["two"].instrument = "kazoo";
  Render(f.tune, f.instruments, "test");
  EXPECT_THAT(reports, testing::UnorderedElementsAre(testing::HasSubstr("\"B\""), testing::HasSubstr("\"Cmix\""),
                                                     testing::HasSubstr("\"H4\""), testing::HasSubstr("\"kazoo\"")));
}

TEST(Sound, WorksWithoutADevice) {
  const Sound sound("UI_Touch");
  EXPECT_GT(sound.Length(), 0.02f);
  const PlayingSound playing = sound.Play();
  EXPECT_TRUE(playing.IsPlaying());
  playing.Stop();
  EXPECT_FALSE(playing.IsPlaying());

  LoggedErrors reports;
  const Sound none("UI_Tuch");
  EXPECT_EQ(reports.size(), 1);
  EXPECT_EQ(none.Length(), 0);
  EXPECT_FALSE(none.Play().IsPlaying());
}

// The sound device may appear late or be lost for a while. In this test, the device is a file.
TEST(Sound, StartsWhenADeviceIsConnected) {
  const TemporaryFolders folders;
  const std::string folder = GetDataPath("devices"), output = folder + "/heard", device = folder + "/device";
  std::filesystem::create_directories(folder);
  const auto connect = [&](const std::string& to) {
    std::filesystem::create_symlink(to, device + "-next");
    std::filesystem::rename(device + "-next", device);
  };
  const auto hasSound = [&] {
    std::ifstream file(output, std::ios::binary);
    return std::any_of(std::istreambuf_iterator(file), {}, [](char byte) { return byte != 0; });
  };
  std::atomic<int> warningCount = 0;
  LogListener listener([&](LogLevel, std::string_view) { return ++warningCount; });
  connect(folder + "/none/yet");
  setenv("SDL_AUDIODRIVER", "disk", true);
  setenv("SDL_DISKAUDIOFILE", device.c_str(), true);
  setenv("SDL_DISKAUDIODELAY", "1", true);
  SDL_InitSubSystem(SDL_INIT_EVENTS);
  StartSoundSystem(0.001);
  const auto waitUntil = [](auto condition) {
    for (int i = 0; i < 4000 && !condition(); ++i) {
      SDL_PumpEvents();  // like the game's window: SDL can report a lost device with an event
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return condition();
  };
  EXPECT_TRUE(waitUntil([&] { return warningCount == 1; }));
  const PlayingSound playing = Sound("UI_Touch").Play({.loop = true});
  const PlayingSound playedOnce = Sound("UI_Touch").Play();
  connect("/proc/self/mem");                                        // can be opened, but fails at the first write
  EXPECT_TRUE(waitUntil([&] { return !playedOnce.IsPlaying(); }));  // it would have been too late for this sound
  connect(output);
  EXPECT_TRUE(waitUntil(hasSound));
  EXPECT_TRUE(playing.IsPlaying());
  StopSoundSystem();
  SDL_QuitSubSystem(SDL_INIT_EVENTS);
  for (const char* name : {"SDL_AUDIODRIVER", "SDL_DISKAUDIOFILE", "SDL_DISKAUDIODELAY"}) unsetenv(name);
}

// Checks each sound of the game: it must exist, have the expected length, end without a click, and be as loud as
// similar sounds.
TEST(Sound, AllSoundsHaveTheRightLengthAndLoudness) {
  LoggedErrors reports;
  for (const auto& type : NamesOf(SoundType{}).Entries()) {
    if (SoundType(type.value) == SoundType::None) continue;
    SCOPED_TRACE(type.name);
    const Sound sound(type.name);
    ASSERT_TRUE(sound);
    const Samples samples = sound.MakeSamples();
    EXPECT_NEAR(samples.Seconds(), sound.Length(), 0.001f);

    const bool isMusic = type.name.ends_with("BGM");
    if (isMusic)
      EXPECT_GT(sound.Length(), 50);
    else
      EXPECT_TRUE(sound.Length() > 0.05f && sound.Length() < 10) << sound.Length();

    std::vector<float> values;
    float peak = 0, sum = 0;
    for (int16_t value : samples.data) {
      values.push_back(float(value) / 32768);
      peak = std::max(peak, std::abs(values.back()));
      sum += values.back();
    }
    EXPECT_LT(peak, 0.97f);
    EXPECT_NEAR(sum / float(values.size()), 0, 0.002f);
    const size_t last = values.size() - size_t(samples.channels);
    EXPECT_NEAR(values[last], isMusic ? values[0] : 0, isMusic ? 0.02f : 0.002f);
    if (isMusic)
      EXPECT_NEAR(MeasureMaxLoudness(values, 2, wholeSound), -30, 1);
    else
      EXPECT_NEAR(MeasureMaxLoudness(values, samples.channels, 0.1f), type.name == "OutGame_Cooking" ? -28 : -18, 4);
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}
