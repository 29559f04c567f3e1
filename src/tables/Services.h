#pragma once

/** The hosts that the program contacts or links to. Set them here before publishing a build. */
namespace wrenamp::services
{

/** The vendor's web site with the product pages. */
inline constexpr const char* siteHost = "wrenamp.example";
/** The vendor's release service, which returns the newest release at "/api/latest?product=". */
inline constexpr const char* releaseHost = "wrenamp.example";
/** The API and the pages of the code-hosting service. */
inline constexpr const char* codeHostApi = "api.code.example";
inline constexpr const char* codeHostPages = "code.example";

} // namespace wrenamp::services
