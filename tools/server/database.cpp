#include "tools/server/database.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <stdexcept>

namespace {
// Whoever else uses this computer reads nothing of it, whatever folder it lies in. What SQLite adds beside a file gets
// the rights of that file, but may be left over from before.
void MakePrivate(const std::string& path) {
  constexpr mode_t own = S_IRUSR | S_IWUSR;
  if (const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, own); file >= 0) close(file);
  for (const char* ending : {"", "-wal", "-shm"}) chmod((path + ending).c_str(), own);
}
}  // namespace

Database::Database(const std::string& path) {
  if (path != ":memory:") MakePrivate(path);
  if (sqlite3_open(path.c_str(), &handle_) != SQLITE_OK) {
    const std::string error = sqlite3_errmsg(handle_);
    sqlite3_close(handle_);
    throw std::runtime_error(path + ": " + error);
  }
  sqlite3_busy_timeout(handle_, 5000);  // somebody else may write to the file, too
  Run("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
}

Database::~Database() { sqlite3_close(handle_); }

void Database::Fail() const {
  const char* path = sqlite3_db_filename(handle_, "main");  // none, or an empty one, if it is ":memory:"
  const std::string error = sqlite3_errmsg(handle_);
  throw std::runtime_error(path && *path ? fmt::format("{}: {}", path, error) : error);
}

Database::Statement::Statement(Database& database, std::string_view sql, const char** rest) : database(database) {
  if (sqlite3_prepare_v2(database.handle_, sql.data(), int(sql.size()), &handle, rest) != SQLITE_OK) database.Fail();
}
Database::Statement::~Statement() { sqlite3_finalize(handle); }

std::vector<Database::Row> Database::Statement::Rows() const {
  std::vector<Row> rows;
  int result = SQLITE_DONE;
  while (handle && (result = sqlite3_step(handle)) == SQLITE_ROW) {
    Row& row = rows.emplace_back();
    for (int i = 0; i < sqlite3_column_count(handle); ++i) {
      const void* bytes = sqlite3_column_blob(handle, i);  // null for no bytes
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
    const Statement statement(*this, {next, size_t(end - next)}, &next);
    for (Row& row : statement.Rows()) rows.push_back(std::move(row));
  }
  return rows;
}

std::vector<Database::Row> Database::Query(const std::string& sql, const Row& values) {
  const Statement statement(*this, sql);
  for (size_t i = 0; i < values.size(); ++i) BindText(statement, int(i) + 1, values[i]);
  return statement.Rows();
}

int Database::Changes() const { return sqlite3_changes(handle_); }

void Database::BindInt(const Statement& statement, int place, int64_t value) {
  if (sqlite3_bind_int64(statement.handle, place, value) != SQLITE_OK) Fail();
}
void Database::BindDouble(const Statement& statement, int place, double value) {
  if (sqlite3_bind_double(statement.handle, place, value) != SQLITE_OK) Fail();
}
void Database::BindText(const Statement& statement, int place, std::string_view value) {
  const char* bytes = value.data() ? value.data() : "";
  if (sqlite3_bind_text(statement.handle, place, bytes, int(value.size()), SQLITE_TRANSIENT) != SQLITE_OK) Fail();
}

Transaction::~Transaction() {
  if (!isOpen_) return;
  try {
    database_.Run("ROLLBACK");
  } catch (const std::exception&) {  // it has ended by itself
  }
}

void Transaction::Commit() {
  database_.Run("COMMIT");
  isOpen_ = false;
}
