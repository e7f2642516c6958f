#include "playerdata/saving/player_changes.h"

#include <array>

Signal<>& Changed(PlayerTopic topic) {
  static std::array<Signal<>, size_t(PlayerTopic::Count)> signals;
  return signals[size_t(topic)];
}
