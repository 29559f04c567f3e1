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

/**
 * Fetches typed values by key. What is wrong becomes a diagnostic and leaves the target as it was, so one pass finds
 * every problem.
 */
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

    /** A reader for the table under the key; none when it is absent or something else. */
    std::optional<TableReader> readTable (std::string_view key);

    /** Names every entry that nothing has asked for, once. */
    void reportUnknown();

private:
    template <typename Type>
    const Type* typed (std::string_view key, Presence);
    void report (Diagnostic::Code, std::string_view key, Position);

    const Table& table;
    std::vector<Diagnostic>& diagnostics;
    int unreadSeverity;
    std::string prefix;
    std::set<std::string> read; // keys that were asked for or reported
};

} // namespace cabir::toml
