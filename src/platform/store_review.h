// The interface to the app store's dialog in which the player can rate the game. The functions are empty in this build.
#pragma once

#include <functional>
#include <string>

struct StoreReview {
  using ResponseCallback = std::function<void(const std::string& error)>;  // "" on success
  std::function<void(ResponseCallback)> request, launch;  // `request` prepares the dialog, `launch` shows it
  static StoreReview& Get() {
    static StoreReview review;
    return review;
  }
};
