// The rules of tables, which look at rows as the game reads them, and complain about them where they stand.
#pragma once

#include <fmt/format.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/data.h"
#include "foundation/ids/currency_type.h"

bool IsAmount(std::string_view text);  // whole, with one unit letter at most: of "1.5k" only the 1 would count

void CheckTuning();  // the record beside the tables

class TableCheck {
 public:
  TableCheck();
  void Rows();
  void Units();
  void Battles();
  void Heroes();
  void Skills(bool onlyUnread = false);
  void Progress();
  void Goals();
  void Looks();
  void Places();
  void Food();
  void Shop();
  void Bundles();
  void Offers();
  void Prices();
  void Odds();
  void Dungeons();
  void Relics();
  void Texts();

 private:
  const DataNode* List(std::string_view table, std::string_view list) const;
  void Keys(const struct KeyRule& rule) const;
  void Amounts(const DataNode& row) const;
  // Heroes and relics come by their numbers, also as cards: of any other, nothing comes.
  void Thing(const DataNode& row, CurrencyType type, std::string_view number) const;
  // A fault of the row with this index, or of the whole list.
  template <class... Args>
  void Complain(std::string_view table, std::string_view list, int index, fmt::format_string<Args...> text,
                Args&&... args) const {
    Report(table, list, index, fmt::format(text, std::forward<Args>(args)...));
  }
  template <class... Args>
  void Complain(std::string_view table, std::string_view list, fmt::format_string<Args...> text, Args&&... args) const {
    Complain(table, list, -1, text, std::forward<Args>(args)...);
  }

  // Asks a rule about each row of a list: rule(row, say), where say("...") complains about that row.
  template <class Row, class Rule>
  void EachRow(std::string_view table, std::string_view list, const std::vector<Row>& rows, Rule&& rule) const {
    for (size_t i = 0; i < rows.size(); ++i)
      rule(rows[i], [&](const std::string& fault) { Report(table, list, int(i), fault); });
  }

  void Report(std::string_view table, std::string_view list, int index, const std::string& message) const;

  std::map<std::string, std::unique_ptr<DataFile>, std::less<>> files_;
};
