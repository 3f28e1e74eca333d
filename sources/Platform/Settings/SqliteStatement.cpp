#include "Platform/Settings/SqliteStatement.h"

#include <sqlite3.h>

namespace platform {

SqliteError::SqliteError(sqlite3* connection)
    : std::runtime_error(sqlite3_errmsg(connection)), code(sqlite3_extended_errcode(connection)) {}

SqliteStatement::SqliteStatement(sqlite3* connection, const char* sql) : connection(connection) {
    if (sqlite3_prepare_v2(connection, sql, -1, &statement, nullptr) != SQLITE_OK)
        throw SqliteError(connection);
}

SqliteStatement::~SqliteStatement() {
    sqlite3_finalize(statement);
}

SqliteStatement& SqliteStatement::Bind(int parameter, std::string_view text) {
    sqlite3_bind_text(statement, parameter, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
    return *this;
}

SqliteStatement& SqliteStatement::Bind(int parameter, int number) {
    sqlite3_bind_int(statement, parameter, number);
    return *this;
}

SqliteStatement& SqliteStatement::BindBytes(int parameter, std::string_view bytes) {
    // A null pointer would store NULL in place of no bytes.
    sqlite3_bind_blob(statement, parameter, bytes.empty() ? "" : bytes.data(), static_cast<int>(bytes.size()),
                      SQLITE_STATIC);
    return *this;
}

bool SqliteStatement::Next() {
    const int result = sqlite3_step(statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        throw SqliteError(connection);
    return result == SQLITE_ROW;
}

void SqliteStatement::Run() {
    while (Next()) {
    }
    sqlite3_reset(statement);
}

int SqliteStatement::Number(int column) const {
    return sqlite3_column_int(statement, column);
}

std::string_view SqliteStatement::Bytes(int column) const {
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, column));
    return {bytes, static_cast<std::size_t>(sqlite3_column_bytes(statement, column))};
}

void ExecuteSql(sqlite3* connection, const char* sql) {
    if (sqlite3_exec(connection, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
        throw SqliteError(connection);
}

int ReadSqlNumber(sqlite3* connection, const char* sql) {
    SqliteStatement statement(connection, sql);
    return statement.Next() ? statement.Number(0) : 0;
}

} // namespace platform
