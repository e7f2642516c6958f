#include "platform/analytics.h"

#include <fmt/format.h>

#include "playerdata/saving/hooks.h"

COMPONENT(Analytics)

static const bool hooked = (
    Hooks::Get().LogDesignEvent =
        [](const std::string& name, float value) {
          if (Analytics::IsInstance()) Analytics::Instance()->LogDesignEvent(name, value);
        },
    Hooks::Get().SendEvent =
        [](const std::string& name) {
          if (Analytics::IsInstance()) Analytics::Instance()->SendEvent(name);
        },
    true);

void Analytics::LogDesignEvent(const std::string& eventName, float value) {
  Keep(fmt::format("design {} {}", eventName, value));
}

void Analytics::LogProgressEvent(ProgressionStatus status, int stageNo, int chapterNo) {
  Keep(fmt::format("progress {} {:04} {:04}", Name(status), stageNo, chapterNo));
}

void Analytics::Keep(std::string event) {
  constexpr size_t most = 1000;
  if (events_.size() == most) events_.pop_front();
  events_.push_back(std::move(event));
}
