// An SQLite file, for its owner alone. What was committed is on the disk, however the program ends. Faults are thrown
// as std::runtime_error, and name the file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

class Database {
 public:
  using Row = std::vector<std::string>;  // nothing reads as ""

  explicit Database(const std::string& path);  // ":memory:" forgets all at the end
  ~Database();
  Database(const Database&) = delete;

  // One or more statements without values.
  std::vector<Row> Run(const std::string& sql);
  // Values take the places of the question marks; they never become a part of the statement.
  template <class... Values>
  std::vector<Row> Query(const std::string& sql, const Values&... values) {
    const Statement statement(*this, sql);
    int place = 0;
    (Bind(statement, ++place, values), ...);
    return statement.Rows();
  }
  std::vector<Row> Query(const std::string& sql, const Row& values);
  int Changes() const;  // rows that the last statement has changed

 private:
  class Statement {
   public:
    Statement(Database& database, std::string_view sql, const char** rest = nullptr);
    ~Statement();
    std::vector<Row> Rows() const;
    Database& database;
    sqlite3_stmt* handle = nullptr;
  };
  template <class T>
  void Bind(const Statement& statement, int place, const T& value) {
    if constexpr (std::is_integral_v<T>)
      BindInt(statement, place, int64_t(value));
    else if constexpr (std::is_floating_point_v<T>)
      BindDouble(statement, place, value);
    else
      BindText(statement, place, value);
  }
  void BindInt(const Statement& statement, int place, int64_t value);
  void BindDouble(const Statement& statement, int place, double value);
  void BindText(const Statement& statement, int place, std::string_view value);
  [[noreturn]] void Fail() const;
  sqlite3* handle_ = nullptr;
};

// Several statements that count together or not at all: without Commit() they never were. What is worth no wait for the
// disk may be forgotten by a power cut, though by nothing else.
class Transaction {
 public:
  explicit Transaction(Database& database, bool waitsForDisk = true) : database_(database) {
    database.Run(waitsForDisk ? "PRAGMA synchronous = FULL; BEGIN IMMEDIATE"
                              : "PRAGMA synchronous = NORMAL; BEGIN IMMEDIATE");
  }
  ~Transaction();
  Transaction(const Transaction&) = delete;
  void Commit();

 private:
  Database& database_;
  bool isOpen_ = true;
};
