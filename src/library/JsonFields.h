#pragma once

#include <nlohmann/json.hpp>

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

/** Readers for JSON from untrusted files: a value of the wrong type counts as missing. Numbers are always finite,
    because the parser rejects a text with a number that does not fit a double. */
namespace wrenamp::device::fields
{

using Json = nlohmann::json;

/** Returns the member with this key, or nullptr when there is none. */
const Json* find (const Json& object, const char* key);

/** Returns the member if it is an array, otherwise an empty array. */
const Json& arrayOf (const Json& object, const char* key);
/** Returns the member if it is an object, otherwise an empty object. */
const Json& objectOf (const Json& object, const char* key);

std::string text (const Json& object, const char* key, const char* otherwise = "");
double number (const Json& object, const char* key, double otherwise = 0.0);
bool boolean (const Json& object, const char* key, bool otherwise);

/** Returns an integer from `lowest` to `highest`. A number written with a fraction or an exponent, such as 2.0, counts
    as missing. */
std::optional<int> integerWithin (const Json& object, const char* key, int lowest, int highest);
int integer (const Json& object, const char* key, int otherwise = 0);

/** Returns the member if it is an array of exactly two numbers. */
std::optional<std::array<double, 2>> pair (const Json& object, const char* key);

/** Return all strings or all numbers of an array. Elements of other types are skipped. */
std::vector<std::string> texts (const Json& object, const char* key);
std::vector<double> numbers (const Json& object, const char* key);

/** Returns a string unchanged, and a number, boolean or null as its JSON text. Returns nothing for an object or
    array. */
std::optional<std::string> scalarText (const Json& value);

/** Returns the members of an object as texts, see scalarText(). Nested objects and arrays are skipped. */
std::map<std::string, std::string> textMap (const Json& object, const char* key);

/** Returns the member "url" if it begins with "https://", otherwise an empty text. */
std::string secureUrl (const Json& object);

} // namespace wrenamp::device::fields
