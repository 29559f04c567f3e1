#pragma once

#include <nlohmann/json.hpp>

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

/** Readers for documents written by others: a value of another type than asked for counts as absent. Numbers are always
    finite, since a text whose number does not fit a double fails to parse. */
namespace wrenamp::device::fields
{

using Json = nlohmann::json;

/** The member under the key, or null. The node must be an object. */
const Json* find (const Json& object, const char* key);

/** The member when it is an array, else an empty one. */
const Json& arrayOf (const Json& object, const char* key);
/** The same for an object. */
const Json& objectOf (const Json& object, const char* key);

std::string text (const Json& object, const char* key, const char* otherwise = "");
double number (const Json& object, const char* key, double otherwise = 0.0);
bool boolean (const Json& object, const char* key, bool otherwise);

/** An integer that is written as one, without fraction or exponent, and lies from lowest to highest. */
std::optional<int> integerWithin (const Json& object, const char* key, int lowest, int highest);
int integer (const Json& object, const char* key, int otherwise = 0);

/** Exactly two numbers. */
std::optional<std::array<double, 2>> pair (const Json& object, const char* key);

/** The array's elements of one type, the others left out. */
std::vector<std::string> texts (const Json& object, const char* key);
std::vector<double> numbers (const Json& object, const char* key);

/** A string as it is, a number, boolean or null as its JSON text; nothing for an object or array. */
std::optional<std::string> scalarText (const Json& value);

/** The member's scalars by name, when it is an object. */
std::map<std::string, std::string> textMap (const Json& object, const char* key);

/** A web address, or an empty text unless it begins with "https://". */
std::string secureUrl (const Json& object);

} // namespace wrenamp::device::fields
