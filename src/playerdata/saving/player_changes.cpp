/*
 * Keeps one signal per topic, created when it is first requested.
 */
#include "playerdata/saving/player_changes.h"

#include <map>

Signal<>& Changed(PlayerTopic topic) {
  static std::map<PlayerTopic, Signal<>> signals;
  return signals[topic];
}
