#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

/** The subset of TOML that cabinet designs are written in. */
namespace cabir::toml
{

/** A position in the parsed text, counted from 1. Both are 0 for values that were created by code. */
struct Position
{
    int line = 0;
    int column = 0;
};

/** A decimal as written: units / 10^places, so "0.250" keeps its last zero. */
struct Decimal
{
    std::int64_t units = 0;
    std::uint8_t places = 0;
    bool negative = false; // a negative zero; only with units 0

    static Decimal from (double value, int places);
    bool valid() const;
    double toDouble() const;
};

struct Entry;
struct Value;

/** Keys and their values, in the order of insertion. */
class Table
{
public:
    /** The syntax that created the table. The parser needs it to reject tables that are defined twice. */
    enum class Origin
    {
        intermediate, // the header of a subtable
        dottedKey,
        header
    };

    /** Returns the inserted value, or nullptr when the key exists already. */
    Value* insert (std::string key, Value, Position = {});
    Value* find (std::string_view key);
    const Value* find (std::string_view key) const;
    const std::vector<Entry>& entries() const { return list; }

    bool inlineTable = false; // written in braces on the line of its key; cannot be extended later in the text
    Origin origin = Origin::intermediate;
    Position position;

private:
    std::vector<Entry> list;
    std::map<std::string, std::size_t, std::less<>> index;
};

using Array = std::vector<Value>;
using Tables = std::vector<Table>;

struct Value
{
    using Content = std::variant<std::string, std::int64_t, Decimal, bool, Array, Table, Tables>;

    Content content;
    Position position;
};

struct Entry
{
    std::string key;
    Value value;
    Position position;
};

// Limits for both reading and writing.
inline constexpr std::size_t maxTextBytes = 1048576;
inline constexpr std::size_t maxStringBytes = 65536;
inline constexpr std::size_t maxKeyBytes = 256;
inline constexpr std::size_t maxItems = 65536;
inline constexpr int maxDepth = 16;
inline constexpr std::int64_t maxDecimalUnits = std::int64_t { 1 } << 53; // up to here a double holds every integer

/** Returns the document as text, or an empty string when it contains an invalid value or exceeds a limit. */
std::string write (const Table& root);
/** Returns true when write() would succeed. */
bool measure (const Table& root);
/** Returns the key, in quotes if necessary, with the path and a dot before it. The path may be empty. */
std::string writtenPath (const std::string& path, std::string_view key);

/** The reason why a text was rejected. The program only skips invalid designs; this helps to correct one by hand. */
enum class ErrorKind
{
    textTooLong,
    notWritable,
    byteOrderMark,
    invalidUtf8,
    controlCharacter,
    loneCarriageReturn,
    emptyKey,
    keyTooLong,
    tooManyKeyParts,
    missingEquals,
    missingValue,
    invalidValue,
    unterminatedString,
    stringTooLong,
    invalidEscape,
    invalidUnicodeEscape,
    invalidNumber,
    integerOutOfRange,
    tooManyPlaces,
    decimalOutOfRange,
    invalidArraySeparator,
    unterminatedArray,
    mixedArray,
    arrayTooLong,
    unterminatedHeader,
    textAfterValue,
    duplicateKey,
    tableDefinedTwice,
    keyConflict,
    tooManyItems,
    lineEndInInlineTable,
    invalidInlineSeparator
};

struct ParseError
{
    ErrorKind kind;
    Position position;
};

using ParseResult = std::variant<Table, ParseError>;

ParseResult parse (const char* text, std::size_t length);

} // namespace cabir::toml
