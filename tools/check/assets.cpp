#include <algorithm>

#include "engine/base/log.h"
#include "tools/check/check.h"
#include "tools/check/places.h"

std::vector<std::string> CheckAssets() {
  std::vector<std::string> faults;
  LogListener listener([&](LogLevel level, std::string_view text) {
    if (level == LogLevel::Log) return true;
    std::string fault = Place::Complete(text);
    if (std::find(faults.begin(), faults.end(), fault) == faults.end()) faults.push_back(std::move(fault));
    return true;
  });
  const Tables tables = CheckTables();
  CheckCurves();
  CheckTexts();
  CheckPictures();
  CheckSounds();
  CheckClips();
  CheckTemplates();
  CheckLayouts();
  CheckEvents();
  CheckLeftovers();
  return faults;
}
