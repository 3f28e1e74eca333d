#pragma once

#include <cstdint>
#include <stdexcept>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

namespace platform {

class SqliteError : public std::runtime_error {
public:
    explicit SqliteError(sqlite3* connection);
    SqliteError(int code, const char* text) : std::runtime_error(text), code(code) {}

    int Code() const { return code & 0xff; }
    int ExtendedCode() const { return code; }

private:
    int code;
};

// One prepared SQL statement. Every failure is thrown as SqliteError.
class SqliteStatement {
public:
    SqliteStatement(sqlite3* connection, const char* sql);
    ~SqliteStatement();
    SqliteStatement(const SqliteStatement&) = delete;
    SqliteStatement& operator=(const SqliteStatement&) = delete;

    // Bound texts must live until the statement has run.
    SqliteStatement& Bind(int parameter, std::string_view text);
    SqliteStatement& Bind(int parameter, int number);
    SqliteStatement& BindBytes(int parameter, std::string_view bytes);

    bool Next(); // false after the last row
    void Run();  // to the end; the statement can then be bound and run again

    int Number(int column) const;
    std::string_view Bytes(int column) const; // valid until the next row

private:
    sqlite3* connection;
    sqlite3_stmt* statement = nullptr;
};

void ExecuteSql(sqlite3* connection, const char* sql);
int ReadSqlNumber(sqlite3* connection, const char* sql);

} // namespace platform
