#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace wrenamp
{

/** Published data of one edition. */
struct ProductInfo
{
    std::string_view codeName;
    std::string_view vendor;
    std::string_view displayName;
    std::string_view slug;
    std::string_view productPage; // the path on services::siteHost
    std::string_view productId;
    std::string_view secondSlug; // names the edition in web requests
    std::string_view spareText;  // unused
    std::uint32_t accentColour;  // ARGB
};

/** Returns the row of the edition with exactly this code name, or nullptr. */
const ProductInfo* findProduct (std::string_view codeName) noexcept;

/** Returns the edition's display name in UTF-8, or its code name when it is not in the table. */
std::string displayNameOf (std::string_view codeName);

/** Returns the title for the edition's window: vendor and display name, in UTF-8 and with a typographic apostrophe. */
std::string windowTitle (const ProductInfo&);

/** Returns the first row, which is the edition that this program runs. */
const ProductInfo& firstProduct() noexcept;

} // namespace wrenamp
