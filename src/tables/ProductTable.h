#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace wrenamp
{

/** What the makers publish about one edition. */
struct ProductInfo
{
    std::string_view codeName;
    std::string_view vendor;
    std::string_view displayName;
    std::string_view slug;
    std::string_view productPage; // the path on services::siteHost
    std::string_view productId;
    std::string_view secondSlug;
    std::string_view spareText;
    std::uint32_t accentColour; // ARGB
};

/** The row of the edition with exactly this code name, or null. */
const ProductInfo* findProduct (std::string_view codeName) noexcept;

/** The edition's name as shown, in UTF-8; its code name when the makers do not list it. */
std::string displayNameOf (std::string_view codeName);

/** The edition's name as a window shows it, in UTF-8 and with a typographic apostrophe. */
std::string windowTitle (const ProductInfo&);

/** The first row: the edition that this program runs. */
const ProductInfo& firstProduct() noexcept;

} // namespace wrenamp
