// Functions of higher modules that the player's data calls, because it may not include those modules. The code there
// sets each function once:
//
//   static const bool isHooked = (Hooks::Get().SendEvent = [](const std::string& name) { ... }, true);
//
// A function that isn't set does nothing and returns false, 0 or the default from hooks.cpp. Screens that only have to
// show new values listen to the signals of player_signals.h instead.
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

// Rewards that are given together: amounts by currency. Each amount is shown in its own cell.
using RewardLists = OrderedMap<CurrencyType, std::vector<BigInteger>>;

template <class Signature>
class Hook;

// For tests. While a HookRecorder exists, it records each call of a hook, for example as "SendResLog(Gem, S_It_01, 100,
// 40)". It also unsets all hooks, so that the test can set its own functions. Popups that are opened by name are
// recorded, too, and still open.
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

  // Both return whether a popup is shown. If not, the caller continues as if the player had closed the popup. The
  // level-up popup must call `confirm`, which lets the rewards fly to their counters: the next level-up waits until
  // they have arrived.
  HOOK(ShowLevelUp, bool(int newLevel, std::function<void()> confirm))
  HOOK(ShowRewards, bool(RewardLists rewards, std::string eventName, std::function<void()> endCallback))

  // Returns whether an icon flies to the counter of this currency. When the icon arrives, it calls
  // UserResourceData::RemoveDelayedCurrency with `delayedRewardID`.
  HOOK(FlyToCounter, bool(CurrencyType type, int delayedRewardID, Vec2 startPosition))
  HOOK(GetCurrencyTarget, Object*(CurrencyType type))
  HOOK(ActiveParticle, void(CurrencyType type))  // called when an icon has arrived

  // Checks whether a tutorial or an offer may start. The restaurant also calls this when it opens, so calls before that
  // can be ignored.
  HOOK(CheckOnEnterOutGamePage, void(bool onStart))
  HOOK(CheckTutorial_StageSweep, void())  // called when the list of stages opens
  HOOK(MayTutorialStart, bool())          // whether a level-up popup or a tutorial may open soon
  HOOK(SkipTutorialDelay, void())         // lets the next tutorial start without the delay before it
  // For a new hero: offers his package, if there is one.
  HOOK(CheckPackage_HeroGrowth_NewHero, void(CharacterType hero))
  HOOK(CheckPackage_HeroRecruit_Bell, void())  // after a recruit: offers more bells if the last one was used
  // Called when the player has no entry left; returns whether a package is offered.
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
  // Uploads the present save to the save server, where the player's other devices find it. Returns false if there is no
  // such server.
  HOOK(UploadSave, bool(std::function<void(bool isUploaded)> onResponse))
  HOOK(CheckSaveInterval, void(bool isLvUp, bool force))  // uploads the save to the save server if an upload is due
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
