/*
 * Records events as text and passes them to those services whose functions are set. Log, SendEvent
 * and SendAdvertRevenueEvent each serve one service, and all go through TryAddToHistory first,
 * which also tells them whether there is an instance. Load starts game events and advert revenue
 * at once; attribution follows in a routine, after the wait for the test group. Only at the end of
 * that routine does the component count as loaded.
 */
#include "platform/analytics.h"

#include <fmt/format.h>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/log_manager.h"
#include "net/norvane_service.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"

COMPONENT(Analytics)

AnalyticsService AnalyticsService::gameEvents, AnalyticsService::advertRevenue, AnalyticsService::attribution;

// A value of 0 is taken as no value, and goes to the overload that has only a name.
static const bool areCallbacksSet = (
    GameCallbacks::Get().LogDesignEvent =
        [](const std::string& name, float value) {
          value == 0 ? Analytics::LogDesignEvent(name) : Analytics::LogDesignEvent(name, value);
        },
    GameCallbacks::Get().SendEvent = [](const std::string& name) { Analytics::SendEvent(name); }, true);

// The names of the values are left out: a design event "Jump" with the value 2.5 becomes "design
// Jump 2.5".
std::string AnalyticsEvent::Text() const {
  std::string text = category + " " + name;
  for (const auto& [valueName, value] : values) text += " " + value;
  return text;
}

void Analytics::Load() {
  for (const AnalyticsService* service : {&AnalyticsService::gameEvents, &AnalyticsService::advertRevenue})
    if (service->start) service->start();
  areServicesStarted_ = true;
  Start(LoadABTestAndStartAttribution());
}

Routine Analytics::LoadABTestAndStartAttribution() {
  // Without remote settings there is no waiting at all. With them, an answer at the first try
  // takes 2 seconds in total, one at the sixth 7, and none 6.5.
  if (const auto& configuration = AnalyticsService::gameEvents.getRemoteSetting) {
    constexpr int maxTries = 6;
    LogManager::DebugLog("Check ABTest !");
    bool hasConfiguration = false;
    for (int tries = 0; tries < maxTries && !hasConfiguration; ++tries) {
      co_await RealSeconds(1);
      hasConfiguration = configuration("ABTest").has_value();
    }
    co_await RealSeconds(0.5f);
    if (hasConfiguration) {
      // Only a first user is given a group here; others keep the mode they have.
      if (UserDataManager::IsFirstUser()) LoadABTest();
      co_await RealSeconds(0.5f);
    }
  }
  const AnalyticsService& attribution = AnalyticsService::attribution;
  if (attribution.start) attribution.start();
  // Reads the id when called, so the listener below hands over the new one after each change.
  const auto setPlayer = [] {
    if (AnalyticsService::attribution.setPlayer) AnalyticsService::attribution.setPlayer(NorvaneService::GetPlayerId());
  };
  setPlayer();
  Listen(NorvaneService::UserIndexChanged(), setPlayer);
  SceneSingleton::Load();
  isLoaded_ = true;
}

void Analytics::LoadABTest() {
  const std::string group = AnalyticsService::gameEvents.getRemoteSetting("ABTest").value_or("A");
  LogManager::DebugLog("ABTest : " + group);
  // Falls back to A twice: if the setting is absent, and if its text names no mode.
  const Mode mode = Parse<Mode>(group).value_or(Mode::A);
  UserDataManager::SetMode(mode);
}

// Log asks this before sending. In development builds its events still reach the history.
bool Analytics::IsSendLog() const { return areServicesStarted_ && !IsDevelopmentBuild(); }

void Analytics::LogDesignEvent(const std::string& eventName, float value) {
  Log({"design", eventName, {{"value", fmt::to_string(value)}}});
}

void Analytics::LogProgressEvent(ProgressionStatus status, int chapterNo, int stageNo) {
  // Padded to four digits, so that chapter 12 becomes "0012" and sorts as text before "0100".
  Log({"progress",
       std::string(Name(status)),
       {{"chapter", fmt::format("{:04}", chapterNo)}, {"stage", fmt::format("{:04}", stageNo)}}});
}

void Analytics::Log(AnalyticsEvent event) {
  const bool isAnalyticsAvailable = TryAddToHistory(event);
  if (!isAnalyticsAvailable) return;
  if (event.category == "design") LogManager::DebugLog(event.Text());
  if (Instance()->IsSendLog() && AnalyticsService::gameEvents.send) AnalyticsService::gameEvents.send(event);
}

void Analytics::SendEvent(const std::string& name, decltype(AnalyticsEvent::values) values) {
  const AnalyticsEvent event{"attribution", name, std::move(values)};
  if (TryAddToHistory(event) && AnalyticsService::attribution.send) AnalyticsService::attribution.send(event);
}

void Analytics::SendAdvertRevenueEvent(const std::string& name, decltype(AnalyticsEvent::values) values) {
  const AnalyticsEvent event{"app", name, std::move(values)};
  if (TryAddToHistory(event) && AnalyticsService::advertRevenue.send) AnalyticsService::advertRevenue.send(event);
}

bool Analytics::TryAddToHistory(const AnalyticsEvent& event) {
  constexpr size_t maxEvents = 1000;
  if (!IsInstance()) return false;
  std::deque<std::string>& eventTexts = Instance()->eventTexts_;
  // Makes room before adding, so the history never exceeds 1000 texts; the next one pushes out the
  // oldest.
  if (eventTexts.size() == maxEvents) eventTexts.pop_front();
  eventTexts.push_back(event.Text());
  return true;
}
