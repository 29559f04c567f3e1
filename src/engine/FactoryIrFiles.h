#pragma once

#include "engine/Product.h"

#include <memory>

namespace wrenamp
{

/** A factory impulse response as far as it is installed. */
struct FactoryIrFile
{
    std::shared_ptr<const juce::MemoryBlock> bytes; // null when it is missing
    bool listed = false;                            // this edition may use it
};

/** The bytes for a row of the factory table. A row that the edition does not list gives its opening response instead.
    Files are read once for each edition, so this is cheap afterwards.
*/
FactoryIrFile factoryIrBytes (const Product&, int index);

/** Looks again for a file that was not there the first time. */
void retryFactoryIr (const Product&, int index);

} // namespace wrenamp
