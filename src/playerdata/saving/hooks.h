// What the player's data asks of the rooms above it. Whoever can answer gives its function once:
//
//   static const bool hooked = (Hooks::Get().SendEvent = [](const std::string& name) { ... }, true);
//
// Until then nothing happens, and the answer is false, 0 or what hooks.cpp says. Screens that only have to draw
// themselves anew listen to player_changes.h instead.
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

// What is given at once: the amounts by currency, each shown in a cell of its own.
using RewardLists = OrderedMap<CurrencyType, std::vector<BigInteger>>;

template <class Signature>
class Hook;

// Hears every call while it lives, and keeps away whoever answers otherwise: for tests, which may give answers of their
// own. A call reads "SendResLog(Gem, S_It_01, 100, 40)". It also hears which popups open by name, and lets them.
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

  // ---- what the player gained ----
  // These answer whether somebody shows it. If not, the game goes on as if the player had confirmed it. What a level
  // gives flies to its counters by `confirm`; the popup then calls UseExp for the next one.
  HOOK(ShowLevelUp, bool(int newLevel, std::function<void()> confirm))
  HOOK(ShowRewards, bool(RewardLists rewards, std::string eventName, std::function<void()> endCallback))

  // ---- pickups that fly to their counters ----
  // Answers whether one flies there; it then hands in its share by UserResourceData::RemoveDelayedCurrency.
  HOOK(FlyToCounter, bool(CurrencyType type, int share, Vec2 start))
  HOOK(GetCurrencyTarget, Object*(CurrencyType type))
  HOOK(ActiveParticle, void(CurrencyType type))  // one has arrived

  // ---- lessons ----
  // Looks for what is to be taught or offered now. The restaurant's opening ends with this question, so one that comes
  // earlier can be ignored.
  HOOK(CheckOnEnterOutGamePage, void(bool onStart))
  HOOK(CheckTutorial_StageSweep, void())  // the list of stages has opened
  HOOK(MayTeachSoon, bool())              // somebody who came home may be about to be taught something
  HOOK(CheckPackage_HeroGrowth_NewHero, void(CharacterType hero))  // he just came: a package may help him grow
  HOOK(CheckPackage_HeroRecruit_Bell, void())                      // somebody came by a bell: it may have been the last
  HOOK(CheckPackage_DungeonPackage_Ticket, bool(StageType dungeon))  // no entry is left: whether some are offered

  // ---- the game's servers ----
  HOOK(SendLvUpLog, void())
  HOOK(SendResLog, void(CurrencyType type, std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendCrystalLog, void(std::string eventName, BigInteger before, BigInteger after))
  HOOK(SendStageLog, void(std::string stageNo, std::string stageType, std::string state))  // ("3_7", "Normal", "start")
  HOOK(RequestUpdateUserInfo, void())  // the player's profile on the ranking boards
  HOOK(RequestRiftGetWeekState, void(int weekNo))
  HOOK(GetRiftRemainTime, int())  // seconds until the rift's week ends

  // ---- the platform ----
  HOOK(CheckSaveInterval, void(bool isLvUp, bool force))  // whether a copy to the save server is due
  HOOK(GameLeft, void())                                  // all is saved here; the program may not come back
  HOOK(BeganAnew, void())                                 // no save of the player was found here
  HOOK(ReadyRewardedAd, void(bool ready))
  HOOK(LogDesignEvent, void(std::string eventName, float value))  // 0: it measures nothing
  HOOK(SendEvent, void(std::string name))
  HOOK(CheckNotificationPermissionStatus, void(std::function<void(bool allowed)> answer))
  HOOK(CheckPermissionStatus, int())  // 1: granted
  HOOK(CancelAllNotification, void())
};
#undef HOOK
