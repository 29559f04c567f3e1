#pragma once

#include "engine/Product.h"

#include <memory>

namespace wrenamp
{

/** A factory impulse response, if it is installed. */
struct FactoryIrFile
{
    std::shared_ptr<const juce::MemoryBlock> bytes; // null when it is not installed
    bool listed = false;                            // this edition may use it
};

/** Returns the response for a row of factoryIrTable, or the default response when the edition may not use that row.
    Bass editions have no factory responses. Files are cached for each edition. */
FactoryIrFile factoryIrBytes (const Product&, int index);

/** Looks again for a file that was missing before. */
void retryFactoryIr (const Product&, int index);

} // namespace wrenamp
