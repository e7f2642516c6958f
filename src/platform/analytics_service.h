// The interface to analytics services. This build has none: the functions are empty, and no data leaves the device.
//
// Analytics calls all functions on the game's thread. A service that isn't ready must ignore the calls.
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
  // Returns a value that the developers have set remotely for all players, or nothing while the service hasn't received
  // the configuration.
  std::function<std::optional<std::string>(std::string_view name)> configuration;

  static AnalyticsService events;  // receives design, progress, error and advert events
  static AnalyticsService app;     // receives the revenue of adverts
  // Finds out which advert brought the player to the game, and receives his progress.
  static AnalyticsService attribution;
};
