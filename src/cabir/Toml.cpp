#include "cabir/Toml.h"

#include <cmath>
#include <utility>

namespace cabir::toml
{

Decimal Decimal::from (double value, int places)
{
    const auto scaled = std::round (std::abs (value) * std::pow (10.0, places));
    if (! (scaled <= static_cast<double> (maxDecimalUnits)))
        return {}; // no decimal has 0 places, so writing it fails

    const auto units = static_cast<std::int64_t> (scaled);
    return { std::signbit (value) ? -units : units,
             static_cast<std::uint8_t> (places),
             std::signbit (value) && units == 0 };
}

bool Decimal::valid() const
{
    return places >= 1 && places <= 9 && units >= -maxDecimalUnits && units <= maxDecimalUnits
           && ! (negative && units != 0);
}

double Decimal::toDouble() const
{
    return negative ? -0.0 : static_cast<double> (units) / std::pow (10.0, places);
}

// An entry is complete only here, and the members of a table hold entries.
Table::Table() = default;
Table::Table (const Table&) = default;
Table::Table (Table&&) noexcept = default;
Table& Table::operator= (const Table&) = default;
Table& Table::operator= (Table&&) noexcept = default;
Table::~Table() = default;

Value* Table::insert (std::string key, Value value, Position position_)
{
    if (! index.emplace (key, list.size()).second)
        return nullptr;

    list.push_back ({ std::move (key), std::move (value), position_ });
    return &list.back().value;
}

const Value* Table::find (std::string_view key) const
{
    const auto found = index.find (key);
    return found == index.end() ? nullptr : &list[found->second].value;
}

Value* Table::find (std::string_view key)
{
    return const_cast<Value*> (std::as_const (*this).find (key));
}

std::size_t findInvalidUtf8 (std::string_view text)
{
    const auto byteAt = [&text] (std::size_t i) { return i < text.size() ? static_cast<unsigned char> (text[i]) : 0u; };

    for (std::size_t i = 0; i < text.size();)
    {
        const auto lead = byteAt (i);
        if (lead < 0x80)
        {
            ++i;
            continue;
        }

        const std::size_t length = lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
        if (lead < 0xc2 || lead > 0xf4)
            return i;

        // The second byte's range shuts out overlong forms, surrogates and what lies above U+10FFFF.
        const auto lowest = lead == 0xe0 ? 0xa0u : lead == 0xf0 ? 0x90u : 0x80u;
        const auto highest = lead == 0xed ? 0x9fu : lead == 0xf4 ? 0x8fu : 0xbfu;
        if (byteAt (i + 1) < lowest || byteAt (i + 1) > highest)
            return i;
        for (std::size_t k = 2; k < length; ++k)
            if ((byteAt (i + k) & 0xc0u) != 0x80u)
                return i;
        i += length;
    }
    return std::string_view::npos;
}

} // namespace cabir::toml
