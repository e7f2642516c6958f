/*
 * Runs SQL through SQLite and returns each result as rows of strings. Run and Query wrap the SQL
 * in a Statement, which prepares it, steps through its rows and finalizes it when it goes out of
 * scope. Errors from these steps go to Fail, which turns the handle's latest error into an
 * exception. A Transaction works on the same connection, so whatever runs on that Database until
 * Commit belongs to it.
 */
#include "tools/server/database.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <stdexcept>

namespace {
// Makes the database readable only for its owner, whatever folder it is in. SQLite creates the files "-wal" and "-shm"
// with the same permissions, but older ones may still be there.
void MakeOwnerOnly(const std::string& path) {
  constexpr mode_t ownerOnly = S_IRUSR | S_IWUSR;
  // Creating the file here, before SQLite opens it, gives a new database its narrow permissions
  // from the start. The chmod below covers files that already exist. Failures are ignored here,
  // because sqlite3_open reports a path that can't be used.
  if (const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, ownerOnly); file >= 0) close(file);
  for (const char* suffix : {"", "-wal", "-shm"}) chmod((path + suffix).c_str(), ownerOnly);
}

std::string GetErrorText(sqlite3* database) {
  const std::string error = sqlite3_errmsg(database);
  // SQLite doesn't say why it can't open a file, for example because the folder doesn't exist. The system does.
  return sqlite3_errcode(database) == SQLITE_CANTOPEN
             ? fmt::format("{}: {}", error, std::strerror(sqlite3_system_errno(database)))
             : error;
}
}  // namespace

Database::Database(const std::string& path) {
  if (path != ":memory:") MakeOwnerOnly(path);
  if (sqlite3_open(path.c_str(), &handle_) != SQLITE_OK) {
    // SQLite usually provides a handle even if opening fails. The text is copied before the handle
    // is closed, because it belongs to the handle.
    const std::string error = GetErrorText(handle_);
    sqlite3_close(handle_);
    throw std::runtime_error(path + ": " + error);
  }
  sqlite3_busy_timeout(handle_, 5000);  // another program may write to the file at the same time
  Run("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
}

Database::~Database() { sqlite3_close(handle_); }

void Database::Fail() const {
  const char* path = sqlite3_db_filename(handle_, "main");  // null or empty for ":memory:"
  const std::string error = GetErrorText(handle_);
  throw std::runtime_error(path && *path ? fmt::format("{}: {}", path, error) : error);
}

Database::Statement::Statement(Database& database, std::string_view sql, const char** remainingSql)
    : database(database) {
  if (sqlite3_prepare_v2(database.handle_, sql.data(), int(sql.size()), &handle, remainingSql) != SQLITE_OK)
    database.Fail();
}
Database::Statement::~Statement() { sqlite3_finalize(handle); }

std::vector<Database::Row> Database::Statement::Rows() const {
  std::vector<Row> rows;
  int result = SQLITE_DONE;
  // The handle is null if the SQL held only spaces or comments. Then the result stays SQLITE_DONE,
  // and there are no rows.
  while (handle && (result = sqlite3_step(handle)) == SQLITE_ROW) {
    Row& row = rows.emplace_back();
    for (int i = 0; i < sqlite3_column_count(handle); ++i) {
      // This call must come before sqlite3_column_bytes, which then measures the converted value:
      // the number 25 becomes "25" with 2 bytes. The explicit size also keeps zero bytes inside a
      // blob.
      const void* bytes = sqlite3_column_blob(handle, i);  // null if there are no bytes
      row.emplace_back(bytes ? static_cast<const char*>(bytes) : "", size_t(sqlite3_column_bytes(handle, i)));
    }
  }
  if (result != SQLITE_DONE) database.Fail();
  return rows;
}

std::vector<Database::Row> Database::Run(const std::string& sql) {
  std::vector<Row> rows;
  const char* end = sql.data() + sql.size();
  for (const char* next = sql.data(); next < end;) {
    // SQLite moves `next` behind the statement it has prepared. Each statement runs before the
    // next is prepared, because that one may need a table that this one creates.
    const Statement statement(*this, {next, size_t(end - next)}, &next);
    for (Row& row : statement.Rows()) rows.push_back(std::move(row));
  }
  return rows;
}

std::vector<Database::Row> Database::Query(const std::string& sql, const Row& values) {
  const Statement statement(*this, sql);
  // SQLite counts parameters from 1. Too many values make the binding fail, while question marks
  // without a value stay NULL.
  for (size_t i = 0; i < values.size(); ++i) BindText(statement, int(i) + 1, values[i]);
  return statement.Rows();
}

int Database::Changes() const { return sqlite3_changes(handle_); }
int Database::TotalChanges() const { return sqlite3_total_changes(handle_); }

void Database::AddCheck(const char* functionName, void (*check)(const std::string& text)) {
  const auto callCheck = [](sqlite3_context* context, int, sqlite3_value** parameters) {
    const auto check = reinterpret_cast<void (*)(const std::string&)>(sqlite3_user_data(context));
    const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(parameters[0]));  // null for a NULL
    // Exceptions must not pass through SQLite's C code, so they become SQL errors.
    try {
      check(text ? text : "");
    } catch (const std::exception& error) {
      sqlite3_result_error(context, error.what(), -1);
    }
  };
  if (sqlite3_create_function(handle_, functionName, 1, SQLITE_UTF8, reinterpret_cast<void*>(check), callCheck, nullptr,
                              nullptr) != SQLITE_OK)
    Fail();
}

void Database::BindInt(const Statement& statement, int index, int64_t value) {
  if (sqlite3_bind_int64(statement.handle, index, value) != SQLITE_OK) Fail();
}
void Database::BindDouble(const Statement& statement, int index, double value) {
  if (sqlite3_bind_double(statement.handle, index, value) != SQLITE_OK) Fail();
}
void Database::BindText(const Statement& statement, int index, std::string_view value) {
  // A null pointer would bind NULL instead of an empty text, which a NOT NULL column refuses.
  const char* bytes = value.data() ? value.data() : "";
  if (sqlite3_bind_text(statement.handle, index, bytes, int(value.size()), SQLITE_TRANSIENT) != SQLITE_OK) Fail();
}

Transaction::~Transaction() {
  if (!isOpen_) return;
  try {
    database_.Run("ROLLBACK");
  } catch (const std::exception&) {  // SQLite has ended the transaction itself
  }
}

void Transaction::Commit() {
  database_.Run("COMMIT");
  // If COMMIT throws, this isn't reached, and the destructor rolls back.
  isOpen_ = false;
}
