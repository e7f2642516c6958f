// The store's own question for a rating, which it shows above the game. This build comes from no store.
#pragma once

#include <functional>
#include <string>

struct StoreReview {
  using Answer = std::function<void(const std::string& error)>;  // "" if it went well
  std::function<void(Answer)> request, launch;                   // prepares it, and shows it; none without a store
  static StoreReview& Get() {
    static StoreReview review;
    return review;
  }
};
