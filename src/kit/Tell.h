#pragma once

#include <functional>
#include <type_traits>

namespace wrenamp
{

/** Calls a function unless it is empty. Takes a copy, since the callback may delete the control that holds it. */
template <typename... Values>
void tell (std::function<void (Values...)> callback, std::type_identity_t<Values>... values)
{
    if (callback)
        callback (values...);
}

} // namespace wrenamp
