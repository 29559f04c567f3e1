#pragma once

#include "panel/editor/EditorHooks.h"

namespace wrenamp
{

/** What every window gets that opens from now on. */
EditorHooks& editorHooks();

} // namespace wrenamp
