// The interface to an advertising network that shows rewarded videos. The functions are empty in this build.
//
// A network may call the callbacks only on the game's thread. It does no harm if a call comes late, comes twice or
// never comes.
#pragma once

#include <functional>
#include <string>

// An event of a video advert, such as its start or its end. The advertising network reports it to AdsManager.
struct AdEvent {
  enum Event { Displayed, DisplayFailed, Clicked, Rewarded, Hidden, Paid } type = Displayed;
  std::string network;  // the source of the video
  std::string unit;     // the place in the game that offers the video
  std::string format;
  double revenue = 0;  // in US dollars; only for Paid
};

struct AdNetwork {
  std::string platform;  // the name of the advertising platform, for analytics
  std::string unit;      // the place in the game that offers videos, for analytics
  // Loads a video. `error` is empty on success.
  std::function<void(std::function<void(const std::string& error)> onLoaded)> load;
  std::function<void(std::function<void(const AdEvent&)> onEvent)> show;  // shows the loaded video
  std::function<bool()> showConsentDialog;  // the legal dialog about personal data; false if the network has none
  static AdNetwork& Get() {
    static AdNetwork network;
    return network;
  }
};
