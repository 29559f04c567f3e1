#pragma once

#include "cabir/Toml.h"

#include <optional>
#include <set>

namespace cabir::toml
{

struct Diagnostic
{
    enum class Code
    {
        missing,
        wrongKind,
        outOfRange,
        unread
    };

    Code code;
    int severity; // 0 is fatal
    std::string path;
    Position position;
};

/** Inclusive bounds. */
struct Limit
{
    std::optional<double> minimum;
    std::optional<double> maximum;
};

/** Reads typed values from a table. An invalid value adds a diagnostic and leaves the target unchanged, so that one
    pass finds all problems. */
class TableReader
{
public:
    enum class Presence
    {
        required,
        optional
    };

    TableReader (const Table&, std::vector<Diagnostic>&, int unreadSeverity, std::string prefix = {});

    const Value* find (std::string_view key, Presence);
    void readInteger (std::string_view key, std::int64_t& target, Limit, Presence);
    void readString (std::string_view key, std::string& target, Presence);
    void readBool (std::string_view key, bool& target);
    void readNumber (std::string_view key, double& target, Limit);

    /** Returns a reader for a subtable, or nothing when the key is missing or its value is not a table. */
    std::optional<TableReader> readTable (std::string_view key);

    /** Adds a diagnostic for each entry that has not been read. */
    void reportUnknown();

private:
    template <typename Type>
    const Type* typed (std::string_view key, Presence);
    void report (Diagnostic::Code, std::string_view key, Position);

    const Table& table;
    std::vector<Diagnostic>& diagnostics;
    int unreadSeverity;
    std::string prefix;
    std::set<std::string> read; // keys that were read or reported
};

} // namespace cabir::toml
