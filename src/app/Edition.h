#pragma once

#include "panel/editor/EditorHooks.h"

namespace wrenamp
{

/** The hooks that each new editor gets. Set them before the editor is opened. */
EditorHooks& editorHooks();

} // namespace wrenamp
