// The rules of tables, which look at rows as the game reads them, and complain about them where they stand.
#pragma once

#include <fmt/format.h>

#include <map>
#include <memory>
#include <string>

#include "engine/base/data.h"

bool IsAmount(std::string_view text);  // whole, with one unit letter at most: of "1.5k" only the 1 would count

class TableCheck {
 public:
  TableCheck();
  void Rows();
  void Units();
  void Battles();
  void Heroes();
  void Skills();
  void Progress();
  void Places();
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

  void Report(std::string_view table, std::string_view list, int index, const std::string& message) const;

  std::map<std::string, std::unique_ptr<DataFile>, std::less<>> files_;
};
