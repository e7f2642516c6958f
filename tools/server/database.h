// An SQLite database, which only the owner of the file can read. Committed changes are on the disk, even if the program
// is killed afterwards. Errors are thrown as std::runtime_error, with the path of the file.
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
  using Row = std::vector<std::string>;  // a NULL is read as ""

  explicit Database(const std::string& path);  // ":memory:" keeps the database only in memory
  ~Database();
  Database(const Database&) = delete;

  // Runs one or more statements without parameters.
  std::vector<Row> Run(const std::string& sql);
  // Runs a statement in which the values replace the question marks. Use this for all input from outside, because a
  // value can't change what the statement does.
  template <class... Values>
  std::vector<Row> Query(const std::string& sql, const Values&... values) {
    const Statement statement(*this, sql);
    int index = 0;
    (Bind(statement, ++index, values), ...);
    return statement.Rows();
  }
  std::vector<Row> Query(const std::string& sql, const Row& values);
  int Changes() const;       // the number of rows that the last statement has changed
  int TotalChanges() const;  // the number of rows that were changed since the database was opened
  // Adds an SQL function with one parameter, which is passed to `check`. If `check` throws an exception, the statement
  // fails with the exception's text.
  void AddCheck(const char* functionName, void (*check)(const std::string& text));

 private:
  class Statement {
   public:
    Statement(Database& database, std::string_view sql, const char** remainingSql = nullptr);
    ~Statement();
    std::vector<Row> Rows() const;
    Database& database;
    sqlite3_stmt* handle = nullptr;
  };
  template <class T>
  void Bind(const Statement& statement, int index, const T& value) {
    if constexpr (std::is_integral_v<T>)
      BindInt(statement, index, int64_t(value));
    else if constexpr (std::is_floating_point_v<T>)
      BindDouble(statement, index, value);
    else
      BindText(statement, index, value);
  }
  void BindInt(const Statement& statement, int index, int64_t value);
  void BindDouble(const Statement& statement, int index, double value);
  void BindText(const Statement& statement, int index, std::string_view value);
  [[noreturn]] void Fail() const;
  sqlite3* handle_ = nullptr;
};

// Groups statements: either all of them are stored or, without Commit(), none. If `waitsForDisk` is false, the
// transaction is faster, but a power failure may undo it.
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
