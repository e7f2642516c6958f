// The module playerdata can't include higher modules, such as the screens. But it can call their functions through
// GameCallbacks. A higher module sets its callbacks once:
//
//   static const bool isCallbackSet = (GameCallbacks::Get().SendEvent = [](const std::string& name) { ... }, true);
//
// If a callback isn't set, a call does nothing, and returns false, 0 or the default value in game_callbacks.cpp.
// Screens that only show the player's data don't need callbacks: they listen to the signals in player_signals.h.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/data.h"
#include "engine/base/geometry.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

class Object;

// Rewards by type. A type can have several amounts, which the reward popup shows in separate cells.
using RewardLists = OrderedMap<CurrencyType, std::vector<BigInteger>>;

template <class Signature>
class GameCallback;

// Records all calls of GameCallbacks and of OpenPopup in a test. Example: "SendResLog(Gem, S_It_01, 100, 40)".
class CallbackRecorder {
 public:
  CallbackRecorder();
  ~CallbackRecorder();
  CallbackRecorder(const CallbackRecorder&) = delete;
  std::vector<std::string> calls;

 private:
  template <class Signature>
  friend class GameCallback;
  static inline CallbackRecorder* current_ = nullptr;
  std::shared_ptr<struct GameCallbacks> previousCallbacks_;
  Popups previousPopups_ = Popups::Get();
};

template <class Result, class... Args>
class GameCallback<Result(Args...)> {
 public:
  explicit GameCallback(std::string_view name) : name_(name) {}
  template <class Function>
  GameCallback& operator=(Function function) {
    return function_ = std::move(function), *this;
  }

  Result operator()(Args... args) const {
    if (CallbackRecorder* recorder = CallbackRecorder::current_) {
      std::string call;
      ((call += (call.empty() ? "" : ", ") + Describe(args)), ...);
      recorder->calls.push_back(std::string(name_) + "(" + call + ")");
    }
    return function_ ? function_(std::move(args)...) : Result();
  }

 private:
  template <class T>
  static std::string Describe(const T& value) {
    if constexpr (std::is_same_v<T, std::string>)
      return value;
    else if constexpr (NamedEnum<T>)
      return Name(value);
    else if constexpr (requires { value.target_type(); })
      return "callback";
    else
      return ToJson(value);
  }
  std::string_view name_;
  std::function<Result(Args...)> function_;
};

#define CALLBACK(name, ...) GameCallback<__VA_ARGS__> name{#name};
struct GameCallbacks {
  static GameCallbacks& Get();
  GameCallbacks();

  // These functions open a popup, and call the last parameter when the player closes it. They return false if no popup
  // has opened.
  CALLBACK(ShowLevelUp, bool(int newLevel, std::function<void()> confirm))
  CALLBACK(TryShowRewardPopup, bool(RewardLists rewards, std::string eventName, std::function<void()> endCallback))

  // Lets an icon fly to the display of this currency, and then calls UserResourceData::RemoveDelayedCurrency. Returns
  // false if the display isn't visible.
  CALLBACK(FlyIconToCurrencyDisplay, bool(CurrencyType type, int flyingRewardID, Vec2 startPosition))
  CALLBACK(GetCurrencyTarget, Object*(CurrencyType type))
  CALLBACK(ActiveParticle, void(CurrencyType type))  // called when an icon has arrived

  // Starts the next tutorial, or opens the popup of the next offer. `onStart` is true when the restaurant opens.
  CALLBACK(CheckOnEnterOutGamePage, void(bool onStart))
  CALLBACK(CheckTutorial_StageSweep, void())  // called when the list of stages opens
  CALLBACK(MayTutorialStart, bool())          // returns whether a level-up popup or a tutorial may open soon
  CALLBACK(SkipTutorialDelay, void())         // lets the next tutorial start without a delay
  // Offers the package for this new hero, if the shop has such a package.
  CALLBACK(CheckPackage_HeroGrowth_NewHero, void(CharacterType hero))
  // Offers a package with bells if the player has used his last bell.
  CALLBACK(CheckPackage_HeroRecruit_Bell, void())
  // Offers a package with tickets for this dungeon. Returns false if there is no such offer.
  CALLBACK(TryOfferDungeonTickets, bool(StageType dungeon))

  // ---- the game's servers ----
  CALLBACK(SendLvUpLog, void())
  CALLBACK(SendResLog, void(CurrencyType type, std::string eventName, BigInteger before, BigInteger after))
  CALLBACK(SendCrystalLog, void(std::string eventName, BigInteger before, BigInteger after))
  // Logs that a stage is started or swept. For example ("3_7", "Normal", "start").
  CALLBACK(SendStageLog, void(std::string stageNo, std::string stageType, std::string state))
  CALLBACK(RequestUpdateUserInfo, void())  // updates the player's profile on the leaderboards
  CALLBACK(RequestRiftGetWeekState, void(int weekNo))
  CALLBACK(GetRiftRemainTime, int())  // seconds until the rift's week ends
  CALLBACK(HasRiftServer, bool())     // false if only this computer counts the player's rift points

  // ---- the platform ----
  // Uploads the present save to the save server, so that the player can continue on another device. Returns false if
  // the game has no save server.
  CALLBACK(UploadSave, bool(std::function<void(bool isUploaded)> onResponse))
  // Uploads the save after a level-up, or if the last upload was more than a day ago. If `force` is true, always
  // uploads it.
  CALLBACK(CheckSaveInterval, void(bool isLvUp, bool force))
  CALLBACK(OnGameLeft, void())  // called when the player leaves the game, after everything was saved on this computer
  CALLBACK(OnNewSave, void())   // called when no save was found on this computer
  CALLBACK(ReadyRewardedAd, void(bool ready))
  CALLBACK(LogDesignEvent, void(std::string eventName, float value))  // 0 for events without a value
  CALLBACK(SendEvent, void(std::string name))
  CALLBACK(CheckNotificationPermissionStatus, void(std::function<void(bool isAllowed)> onResponse))
  CALLBACK(CheckPermissionStatus, int())  // 1: granted
  CALLBACK(CancelAllNotification, void())
};
#undef CALLBACK

// Uploads the save now, instead of waiting for the daily upload. Must be called when the player could gain something by
// loading an older save, or lose something valuable: after a large purchase, when new heroes come to the audition, when
// a server has counted rift points, and when the player has claimed the rewards of a rift week.
//
// Unlike the callback UploadSave, this function doesn't report the result, and uploads the save even if the server has
// switched off automatic uploads.
inline void UploadSaveAtOnce() {
  constexpr bool isLevelUp = false, isForced = true;
  GameCallbacks::Get().CheckSaveInterval(isLevelUp, isForced);
}
