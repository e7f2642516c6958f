#include <algorithm>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "tools/balance/tables.h"
#include "tools/check/check.h"
#include "tools/check/tables.h"

void CheckCurves() {
  const Curves curves = Curves::Load(AssetPath("../tools/balance/curves.json"));
  for (const auto& [table, text] : MakeTables(curves, AssetPath("tables"))) {
    const std::string path = TablePath(table), present = ReadFile(path).value_or("");
    const auto differs = std::mismatch(text.begin(), text.end(), present.begin(), present.end()).first;
    if (text != present)
      LogError("{}:{}: isn't what the curves make: run `balance` again", path,
               1 + std::count(text.begin(), differs, '\n'));
  }
}
