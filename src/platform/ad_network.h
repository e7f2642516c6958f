// The interface to an advertising network that shows rewarded videos. This build has no network: the functions are
// empty, and AdsManager shows the game's own videos instead.
//
// A network calls the callbacks on the game's thread. AdsManager also handles callbacks that are late, repeated or
// missing.
#pragma once

#include <functional>
#include <string>

// An event of one video.
struct AdEvent {
  enum Event { Displayed, DisplayFailed, Clicked, Rewarded, Hidden, Paid } event = Displayed;
  std::string network, unit, format;  // the advertiser's network, the placement and the format of the video
  double revenue = 0;                 // in US dollars; only for Paid
};

struct AdNetwork {
  // Names of the platform and of the placement for rewarded videos, as analytics services need them.
  std::string platform, unit;
  // Loads a video. Then it calls the callback with "", or with an error.
  std::function<void(std::function<void(const std::string& error)>)> load;
  std::function<void(std::function<void(const AdEvent&)>)> show;
  std::function<bool()> showConsentDialog;  // shows the legal dialog about personal data; returns whether there is one
  static AdNetwork& Get() {
    static AdNetwork network;
    return network;
  }
};
