// Functions that the player's data calls in folders above it, which it may not include. The code there sets each
// function once:
//
//   static const bool hooked = (Hooks::Get().SendEvent = [](const std::string& name) { ... }, true);
//
// Until it is set, a call does nothing and returns false, 0 or what hooks.cpp says. Screens that only have to redraw
// listen to player_changes.h instead.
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

// For tests. As long as it exists, it records every call and removes the functions that were set, and the test may set
// its own. A recorded call reads "SendResLog(Gem, S_It_01, 100, 40)". Popups that are opened by name are recorded, too,
// but they do open.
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
  std::shared_ptr<struct Hooks> before_;
  Popups popupsBefore_ = Popups::Get();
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
      return WriteText(value);
  }
  std::string_view name_;
  std::function<Result(Args...)> function_;
};

#define HOOK(name, ...) Hook<__VA_ARGS__> name{#name};
struct Hooks {
  static Hooks& Get();
  Hooks();

  // These return whether a screen shows it. If not, the game goes on as if the player had confirmed it. `confirm` lets
  // the gains of a level fly to their counters. It must be called, since the next level waits for their arrival.
  HOOK(ShowLevelUp, bool(int newLevel, std::function<void()> confirm))
  HOOK(ShowRewards, bool(RewardLists rewards, std::string eventName, std::function<void()> endCallback))

  // Returns whether an icon flies to the counter. On arrival it calls UserResourceData::RemoveDelayedCurrency with its
  // share.
  HOOK(FlyToCounter, bool(CurrencyType type, int share, Vec2 start))
  HOOK(GetCurrencyTarget, Object*(CurrencyType type))
  HOOK(ActiveParticle, void(CurrencyType type))  // an icon has arrived

  // Starts a lesson or an offer if one is due. The restaurant calls this when it has opened, so an earlier call can be
  // ignored.
  HOOK(CheckOnEnterOutGamePage, void(bool onStart))
  HOOK(CheckTutorial_StageSweep, void())                             // the list of stages has opened
  HOOK(MayTeachSoon, bool())                                         // whether a level or a tutorial may come at once
  HOOK(SkipTutorialDelay, void())                                    // the next tutorial may start at once
  HOOK(CheckPackage_HeroGrowth_NewHero, void(CharacterType hero))    // for a new hero: may offer a package for him
  HOOK(CheckPackage_HeroRecruit_Bell, void())                        // a hero was recruited, maybe with the last bell
  HOOK(CheckPackage_DungeonPackage_Ticket, bool(StageType dungeon))  // no entry is left; true: offers a package

  // ---- the game's servers ----
  HOOK(SendLvUpLog, void())
  HOOK(SendResLog, void(CurrencyType type, std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendCrystalLog, void(std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendStageLog, void(std::string stageNo, std::string stageType, std::string state))  // ("3_7", "Normal", "start")
  HOOK(RequestUpdateUserInfo, void())  // the player's profile on the ranking boards
  HOOK(RequestRiftGetWeekState, void(int weekNo))
  HOOK(GetRiftRemainTime, int())  // seconds until the rift's week ends

  // ---- the platform ----
  // Brings the save as it is now to where his other devices look for it. False if there is no such place.
  HOOK(CopySave, bool(std::function<void(bool isCopied)> answer))
  HOOK(CheckSaveInterval, void(bool isLvUp, bool force))  // sends a copy to the save server if one is due
  HOOK(GameLeft, void())                                  // everything is saved here; the program may end now
  HOOK(BeganAnew, void())                                 // no save was found on this computer
  HOOK(ReadyRewardedAd, void(bool ready))
  HOOK(LogDesignEvent, void(std::string eventName, float value))  // 0 for events without a value
  HOOK(SendEvent, void(std::string name))
  HOOK(CheckNotificationPermissionStatus, void(std::function<void(bool allowed)> answer))
  HOOK(CheckPermissionStatus, int())  // 1: granted
  HOOK(CancelAllNotification, void())
};
#undef HOOK
