#pragma once

#include <nlohmann/json.hpp>

#include <vector>

/** Reads single settings of a capture document, which may hold anything. */
namespace nam::json_read
{

/** Returns the member, or a null value when it is missing or `object` is not an object. */
const nlohmann::json& member (const nlohmann::json& object, const char* key);
/** As member, but throws when there is none. */
const nlohmann::json& required (const nlohmann::json& object, const char* key);

/** Returns a number or a boolean as an int. Throws for any other type and for numbers out of range. */
int integer (const nlohmann::json& value);
/** Returns `fallback` when the member is missing. */
int integer (const nlohmann::json& object, const char* key, int fallback);
/** Throws for anything that is not an array of numbers. */
std::vector<int> integers (const nlohmann::json& value);
/** Returns `fallback` when the member is missing. Throws when it is not a boolean. */
bool boolean (const nlohmann::json& object, const char* key, bool fallback);

void require_array (const nlohmann::json& value);

} // namespace nam::json_read
