/*
 * Keeps the signals in a map, whose references stay valid as topics are added.
 */
#include "playerdata/saving/player_signals.h"

#include <map>

Signal<>& PlayerDataChanged(PlayerTopic topic) {
  static std::map<PlayerTopic, Signal<>> signals;
  return signals[topic];
}
