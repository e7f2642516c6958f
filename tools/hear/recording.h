// Records everything that a player would hear. This needs no sound device and is as fast as the game can run.
//
//   Recording& recording = world.Root().Add<Recording>();
//   world.Step(60);
//   fmt::print("{}", recording.Report());
#pragma once

#include <array>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "engine/sound/sound.h"
#include "engine/sound/synth.h"
#include "engine/world/world.h"

// Measures the loudness of a stereo stream as broadcasters do (LUFS). The stream is added piece by piece.
class LoudnessMeter {
 public:
  void Add(const float* frames, int count);
  size_t CountTenths() const { return tenths_.size(); }  // the number of tenths of a second that were added
  // Returns the loudness in LUFS of all tenths of a second for which `isIncluded(index)` is true. Pauses and parts that
  // are much softer than the rest are ignored.
  template <class IsIncluded>
  double GetLoudness(IsIncluded isIncluded) const {
    std::vector<double> powers;
    for (size_t i = 3; i < tenths_.size(); ++i)
      if (isIncluded(i)) powers.push_back((tenths_[i] + tenths_[i - 1] + tenths_[i - 2] + tenths_[i - 3]) / 4);
    return GetLoudnessWithoutPauses(powers);
  }

 private:
  static double GetLoudnessWithoutPauses(const std::vector<double>& powers);
  std::array<synth::LoudnessFilter, 2> channelFilters_;
  std::vector<double> tenths_;
  double currentSum_ = 0;
  int frameCount_ = 0;
};

class Recording : public Component {
 public:
  ~Recording() override;
  // Writes all following sound to a .wav file.
  void WriteTo(const std::string& path);
  // Returns a report: the loudness of each tune, the sounds that played at the same time, and the most frequent melody
  // figures.
  std::string Report() const;

 protected:
  void OnCreated() override;
  void OnLateUpdate(float seconds) override;

 private:
  struct PlayedSound {
    std::string name;
    bool isMusic;
    SoundSettings settings;
    PlayingSound playing;
    double start = 0, end = -1;  // in seconds; `end` is -1 while the sound plays
  };
  std::string ReportMelodyFigures() const;
  std::string ReportOrder() const;
  std::string ReportSounds() const;
  double GetSeconds() const { return double(frameCount_) / soundSampleRate; }

  std::vector<PlayedSound> playedSounds_;  // in the order in which they started
  std::vector<size_t> activeSounds_;       // indices in playedSounds_
  std::vector<std::string> tunesByTenth_;  // the tune that played in each tenth of a second, or ""
  LoudnessMeter totalMeter_, musicMeter_;
  uint64_t frameCount_ = 0;
  double startTime_ = 0;
  std::FILE* file_ = nullptr;
};
