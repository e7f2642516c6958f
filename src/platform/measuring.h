// Services that count how the game is played, for those who make it. This build has none: whatever is empty here is
// told nothing, and nothing leaves the device.
//
// All are called on the game's thread. One that isn't ready yet drops what it hears. The code stands in analytics.cpp.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct AnalyticsEvent {
  std::string kind, name;                                   // "design", "Shop:It_01"
  std::vector<std::pair<std::string, std::string>> values;  // by name, in the order in which services want them
  std::string Text() const;                                 // "design DPS:1:Knight:2 31.5"
};

struct AnalyticsService {
  std::function<void()> start;
  std::function<void(const AnalyticsEvent&)> send;
  std::function<void(const std::string& key)> setPlayer;
  // What the game's makers have set for all players; nothing until the service has heard it.
  std::function<std::optional<std::string>(std::string_view name)> configuration;

  static AnalyticsService events;       // design, progress, errors, adverts
  static AnalyticsService app;          // what adverts earn
  static AnalyticsService attribution;  // which advert brought the player, and how far he came
};
