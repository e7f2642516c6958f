// Records what a player would hear, while somebody plays: as fast as the game can be played, without a device.
//
//   Recording& heard = world.Root().Add<Recording>();
//   world.Step(60);
//   fmt::print("{}", heard.Report());
#pragma once

#include <array>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "engine/sound/sound.h"
#include "engine/sound/synth.h"
#include "engine/world/world.h"

// Loudness as broadcasters measure it, of a stereo stream that comes bit by bit.
class LoudnessMeter {
 public:
  void Add(const float* frames, int count);
  size_t Now() const { return tenths_.size(); }  // tenths of a second that were heard
  // In LUFS, of the tenths for which this holds. Pauses don't count, nor what is far softer than the rest.
  template <class Holds>
  double Of(Holds holds) const {
    std::vector<double> powers;
    for (size_t i = 3; i < tenths_.size(); ++i)
      if (holds(i)) powers.push_back((tenths_[i] + tenths_[i - 1] + tenths_[i - 2] + tenths_[i - 3]) / 4);
    return Gated(powers);
  }

 private:
  static double Gated(const std::vector<double>& powers);
  std::array<synth::Weighing, 2> ears_;
  std::vector<double> tenths_;
  double sum_ = 0;
  int frames_ = 0;
};

class Recording : public Component {
 public:
  ~Recording() override;
  // Everything from now on, as a .wav.
  void WriteTo(const std::string& path);
  // How loud each tune was, what sounded over it, and the figures that its melodies came back to most.
  std::string Report() const;

 protected:
  void OnCreated() override;
  void LateFrame(float seconds) override;

 private:
  struct Heard {
    std::string name;
    bool isMusic;
    SoundSettings settings;
    PlayingSound playing;
    double start = 0, end = -1;  // seconds; not over yet: -1
  };
  std::string ReportFigures() const;
  std::string ReportOrder() const;
  std::string ReportSounds() const;
  double Now() const { return double(frames_) / soundRate; }

  std::vector<Heard> heard_;        // in order
  std::vector<size_t> playing_;     // their places
  std::vector<std::string> tunes_;  // for each tenth of a second; "": none
  LoudnessMeter all_, onlyMusic_;
  uint64_t frames_ = 0;
  double begin_ = 0;
  std::FILE* file_ = nullptr;
};
