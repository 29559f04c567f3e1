#pragma once

/** The hosts the program talks to or links to. Whoever publishes a build sets them here. */
namespace wrenamp::services
{

/** The makers' web site: product pages. */
inline constexpr const char* siteHost = "wrenamp.example";
/** Answers "/api/latest?product=" with the newest release. */
inline constexpr const char* releaseHost = "wrenamp.example";
/** The code-hosting service's interface and its pages. */
inline constexpr const char* codeHostApi = "api.code.example";
inline constexpr const char* codeHostPages = "code.example";

} // namespace wrenamp::services
