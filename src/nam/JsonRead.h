#pragma once

#include <nlohmann/json.hpp>

#include <vector>

/** Reads single settings of a capture document, which may hold anything. */
namespace nam::json_read
{

/** The object's member, or null when there is none (or no object). */
const nlohmann::json& member (const nlohmann::json& object, const char* key);
/** As member, but throws when there is none. */
const nlohmann::json& required (const nlohmann::json& object, const char* key);

/** A number or a boolean as an int; throws for anything else and for a number that does not fit. */
int integer (const nlohmann::json& value);
/** The fallback when there is no such member. */
int integer (const nlohmann::json& object, const char* key, int fallback);
/** Throws for anything that is not an array of numbers. */
std::vector<int> integers (const nlohmann::json& value);
/** Throws for anything but a boolean; the fallback when there is no such member. */
bool boolean (const nlohmann::json& object, const char* key, bool fallback);

void requireArray (const nlohmann::json& value);

} // namespace nam::json_read
