// The interface to analytics services, which collect data about how the game is played. The functions are empty in this
// build, and no data leaves the device.
//
// The game calls all functions on its main thread. A service that isn't ready must ignore the calls.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct AnalyticsEvent {
  std::string category, name;                               // such as "design" and "Shop:It_01"
  std::vector<std::pair<std::string, std::string>> values;  // names and values, in the order that the services expect
  std::string Text() const;                                 // such as "design DPS:1:Knight:2 31.5"
};

struct AnalyticsService {
  std::function<void()> start;
  std::function<void(const AnalyticsEvent&)> send;
  std::function<void(const std::string& key)> setPlayer;
  // Returns a setting from the service, or nothing if the settings aren't loaded yet.
  std::function<std::optional<std::string>(std::string_view name)> getRemoteSetting;

  static AnalyticsService gameEvents;     // receives design, progress, error and advert events
  static AnalyticsService advertRevenue;  // receives the revenue of adverts
  // Finds out which advert has brought the player to the game.
  static AnalyticsService attribution;
};
