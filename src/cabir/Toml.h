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

/** Where something stood in the text, both from 1; 0 for what code has built. */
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

/** Keys and values in the order in which they came. */
class Table
{
public:
    enum class Origin
    {
        intermediate, // on the way to another header's table
        dottedKey,
        header
    };

    /** The new value's place, or null and no change when the key exists. */
    Value* insert (std::string key, Value, Position = {});
    Value* find (std::string_view key);
    const Value* find (std::string_view key) const;
    const std::vector<Entry>& entries() const { return list; }

    bool inlineTable = false; // written in braces on its key's line, and complete there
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

// Both directions refuse what exceeds these.
inline constexpr std::size_t maxTextBytes = 1048576;
inline constexpr std::size_t maxStringBytes = 65536;
inline constexpr std::size_t maxKeyBytes = 256;
inline constexpr std::size_t maxItems = 65536;
inline constexpr int maxDepth = 16;
inline constexpr std::int64_t maxDecimalUnits = std::int64_t { 1 } << 53; // up to here a double holds every integer

/** The document's text, empty when it cannot be written. */
std::string write (const Table& root);
/** Whether write would succeed. */
bool measure (const Table& root);
/** A key below a path as both stand in a text: quoted unless it is plain. The path may be empty. */
std::string writtenPath (const std::string& path, std::string_view key);

/** Why a text was refused, for whoever helps the player to mend a design. The library leaves such a design out. */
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
