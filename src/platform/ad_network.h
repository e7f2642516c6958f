// Where rewarded videos come from. This build has no advertisers: the diner shows films of its own, and whatever is
// empty here isn't asked.
//
// A network answers on the game's thread. It may be late, answer twice or stay silent: AdsManager bears that.
#pragma once

#include <functional>
#include <string>

struct AdEvent {  // of one video
  enum Event { Displayed, DisplayFailed, Clicked, Rewarded, Hidden, Paid } event = Displayed;
  std::string network, unit, format;  // who filled which place
  double revenue = 0;                 // in US dollars, of Paid
};

struct AdNetwork {
  std::string platform, unit;  // its name and that of the place for videos, as measuring services know them
  // Fetches a video, and says "" when it is there, or why it isn't.
  std::function<void(std::function<void(const std::string& error)>)> load;
  std::function<void(std::function<void(const AdEvent&)>)> show;
  std::function<bool()> askConsent;  // whether it has shown its dialog, as the law of some countries wants
  static AdNetwork& Get() {
    static AdNetwork network;
    return network;
  }
};
