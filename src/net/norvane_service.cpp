#include "net/norvane_service.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <random>

#include "engine/base/random.h"
#include "engine/files/store.h"
#include "foundation/runtime/time_manager.h"

COMPONENT(NorvaneService)

void NorvaneService::RequestInitGameInfo(bool, std::function<void(const NorvaneInitCheckInfo*)> result, int) {
  if (check) return check(std::move(result));
  TimeManager::Instance()->DelayAction(*this, 0, [result = std::move(result)] { result(nullptr); });
}

std::string NorvaneService::GetUserIndex() {
  constexpr const char* entry = "NorvaneUserKey";
  std::string key = Store::Get().GetText(entry);
  if (!key.empty()) return key;
  key = GenUserKey();
  Store::Get().SetText(entry, key);
  Store::Get().Flush();
  return key;
}

std::string NorvaneService::GenUserKey() {
  using namespace std::chrono;
  constexpr int codes = 34 * 34 * 34 * 34 * 34;  // of five letters
  const auto start = sys_days(year(2023) / January / 1);
  const int64_t time = std::max<int64_t>(0, duration_cast<milliseconds>(system_clock::now() - start).count());
  Random random(std::random_device{}());  // the game's own begins alike on many devices
  return fmt::format("{}_{}{}_{:05}", GenAlphabetNumericCode(random.Int(0, codes), 5),
                     GenAlphabetNumericCode(time / 1000, 8), GenAlphabetNumericCode(time % 1000, 2),
                     random.Int(0, 100000));
}

std::string NorvaneService::GenAlphabetNumericCode(int64_t sn, int fillCount) {
  constexpr std::string_view letters = "ABCDEFGHIJKLMNPQRSTUVWXYZ123456789";
  std::string code;
  do code.insert(code.begin(), letters[size_t(sn) % letters.size()]);
  while (sn /= int64_t(letters.size()));
  return std::string(size_t(std::max(0, fillCount - int(code.size()))), '0') + code;
}
