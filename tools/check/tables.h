// Checks the rows of all tables as the game reads them, and reports errors with the line of the row.
#pragma once

#include <fmt/format.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/data.h"
#include "foundation/ids/currency_type.h"

// Whether the text is a whole number with at most one unit letter; of "1.5k", the game would only read the 1.
bool IsAmount(std::string_view text);

void CheckTuning();  // checks the tuning values in tables/GameConfigManager.json

class TableCheck {
 public:
  TableCheck();
  void CheckRows();
  void CheckUnits();
  void CheckBattles();
  void CheckHeroes();
  void CheckSkills(bool onlyUnread = false);
  void CheckProgress();
  void CheckGoals();
  void CheckCosmetics();
  void CheckFacilities();
  void CheckFood();
  void CheckShop();
  void CheckPackages();
  void CheckOffers();
  void CheckPrices();
  void CheckDropRates();
  void CheckDungeons();
  void CheckRelics();
  void CheckTexts();
  void CheckDishTexts();

 private:
  const DataNode* FindList(std::string_view table, std::string_view list) const;
  void CheckKeys(const struct KeyRule& rule) const;
  void CheckAmounts(const DataNode& row) const;
  // Reports numbers of heroes or relics that don't exist. Their cards use the same numbers.
  void CheckHeroOrRelic(const DataNode& row, CurrencyType type, std::string_view number) const;
  // Reports an error of the row with this index, or of the whole list.
  template <class... Args>
  void ReportError(std::string_view table, std::string_view list, int index, fmt::format_string<Args...> text,
                   Args&&... args) const {
    ReportErrorAt(table, list, index, fmt::format(text, std::forward<Args>(args)...));
  }
  template <class... Args>
  void ReportError(std::string_view table, std::string_view list, fmt::format_string<Args...> text,
                   Args&&... args) const {
    ReportError(table, list, -1, text, std::forward<Args>(args)...);
  }

  // Calls rule(row, reportError) for each row of a list. reportError("...") reports an error of this row.
  template <class Row, class Rule>
  void ForEachRow(std::string_view table, std::string_view list, const std::vector<Row>& rows, Rule&& rule) const {
    for (size_t i = 0; i < rows.size(); ++i)
      rule(rows[i], [&](const std::string& error) { ReportErrorAt(table, list, int(i), error); });
  }

  void ReportErrorAt(std::string_view table, std::string_view list, int index, const std::string& message) const;

  std::map<std::string, std::unique_ptr<DataFile>, std::less<>> files_;
};
