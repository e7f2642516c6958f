// The interface to the app store's dialog for a rating, which appears in front of the game. This build has no store,
// and the functions are empty.
#pragma once

#include <functional>
#include <string>

struct StoreReview {
  using Answer = std::function<void(const std::string& error)>;  // "" on success
  std::function<void(Answer)> request, launch;                   // `request` prepares the dialog, `launch` shows it
  static StoreReview& Get() {
    static StoreReview review;
    return review;
  }
};
