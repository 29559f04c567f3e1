#pragma once

#include <functional>
#include <type_traits>

namespace wrenamp
{

/** Calls back when there is somebody to call. It takes a copy, since the callback may delete the control that holds it.
 */
template <typename... Values>
void tell (std::function<void (Values...)> callback, std::type_identity_t<Values>... values)
{
    if (callback)
        callback (values...);
}

} // namespace wrenamp
