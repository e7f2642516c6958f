// The module playerdata can't include higher modules, such as the screens. Hooks allow it to call functions of these
// modules. A higher module sets its hooks once:
//
//   static const bool isHooked = (Hooks::Get().SendEvent = [](const std::string& name) { ... }, true);
//
// If a hook isn't set, a call does nothing, and returns false, 0 or the default value in hooks.cpp. Screens that only
// show the player's data don't need hooks: they listen to the signals in player_signals.h.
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
class Hook;

// Records all calls of hooks and of OpenPopup in a test. Example: "SendResLog(Gem, S_It_01, 100, 40)".
class HookRecorder {
 public:
  HookRecorder();
  ~HookRecorder();
  HookRecorder(const HookRecorder&) = delete;
  std::vector<std::string> calls;

 private:
  template <class Signature>
  friend class Hook;
  static inline HookRecorder* current_ = nullptr;
  std::shared_ptr<struct Hooks> previousHooks_;
  Popups previousPopups_ = Popups::Get();
};

template <class Result, class... Args>
class Hook<Result(Args...)> {
 public:
  explicit Hook(std::string_view name) : name_(name) {}
  template <class Function>
  Hook& operator=(Function function) {
    return function_ = std::move(function), *this;
  }

  Result operator()(Args... args) const {
    if (HookRecorder* recorder = HookRecorder::current_) {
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

#define HOOK(name, ...) Hook<__VA_ARGS__> name{#name};
struct Hooks {
  static Hooks& Get();
  Hooks();

  // These hooks open a popup, and call the callback when the player closes it. They return false if no popup has
  // opened.
  HOOK(ShowLevelUp, bool(int newLevel, std::function<void()> confirm))
  HOOK(ShowRewards, bool(RewardLists rewards, std::string eventName, std::function<void()> endCallback))

  // Lets an icon fly to the display of this currency, and then calls UserResourceData::RemoveDelayedCurrency. Returns
  // false if the display isn't visible.
  HOOK(FlyToCounter, bool(CurrencyType type, int delayedRewardID, Vec2 startPosition))
  HOOK(GetCurrencyTarget, Object*(CurrencyType type))
  HOOK(ActiveParticle, void(CurrencyType type))  // called when an icon has arrived

  // Starts the next tutorial, or opens the popup of the next offer. `onStart` is true when the restaurant opens.
  HOOK(CheckOnEnterOutGamePage, void(bool onStart))
  HOOK(CheckTutorial_StageSweep, void())  // called when the list of stages opens
  HOOK(MayTutorialStart, bool())          // returns whether a level-up popup or a tutorial may open soon
  HOOK(SkipTutorialDelay, void())         // lets the next tutorial start without a delay
  // Offers the package for this new hero, if the shop has such a package.
  HOOK(CheckPackage_HeroGrowth_NewHero, void(CharacterType hero))
  // Offers a package with bells if the player has used his last bell.
  HOOK(CheckPackage_HeroRecruit_Bell, void())
  // Offers a package with tickets for this dungeon. Returns false if there is no such offer.
  HOOK(CheckPackage_DungeonPackage_Ticket, bool(StageType dungeon))

  // ---- the game's servers ----
  HOOK(SendLvUpLog, void())
  HOOK(SendResLog, void(CurrencyType type, std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendCrystalLog, void(std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendStageLog, void(std::string stageNo, std::string stageType, std::string state))  // ("3_7", "Normal", "start")
  HOOK(RequestUpdateUserInfo, void())  // updates the player's profile on the leaderboards
  HOOK(RequestRiftGetWeekState, void(int weekNo))
  HOOK(GetRiftRemainTime, int())  // seconds until the rift's week ends

  // ---- the platform ----
  // Uploads the present save to the save server, so that the player can continue on another device. Returns false if
  // the game has no save server.
  HOOK(UploadSave, bool(std::function<void(bool isUploaded)> onResponse))
  // Uploads the save after a level-up, or if the last upload was more than a day ago. If `force` is true, always
  // uploads it.
  HOOK(CheckSaveInterval, void(bool isLvUp, bool force))
  HOOK(OnGameLeft, void())  // called when the player leaves the game, after everything was saved on this computer
  HOOK(OnNewSave, void())   // called when no save was found on this computer
  HOOK(ReadyRewardedAd, void(bool ready))
  HOOK(LogDesignEvent, void(std::string eventName, float value))  // 0 for events without a value
  HOOK(SendEvent, void(std::string name))
  HOOK(CheckNotificationPermissionStatus, void(std::function<void(bool isAllowed)> onResponse))
  HOOK(CheckPermissionStatus, int())  // 1: granted
  HOOK(CancelAllNotification, void())
};
#undef HOOK
