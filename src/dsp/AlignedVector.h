#pragma once

#include <cstddef>
#include <new>
#include <vector>

namespace wrenamp::dsp
{

/** Aligns storage to a cache line: vector loads that cross two cache lines are slower. */
template <typename Element>
struct AlignedAllocator
{
    using value_type = Element;
    static constexpr std::align_val_t alignment { 64 };

    AlignedAllocator() = default;
    template <typename Other>
    AlignedAllocator (const AlignedAllocator<Other>&) noexcept
    {
    }

    Element* allocate (std::size_t count)
    {
        return static_cast<Element*> (::operator new (count * sizeof (Element), alignment));
    }

    void deallocate (Element* storage, std::size_t) noexcept { ::operator delete (storage, alignment); }

    bool operator== (const AlignedAllocator&) const noexcept = default;
};

/** A vector for samples and spectra. `assign` reuses the storage when it is large enough. */
template <typename Element>
using AlignedVector = std::vector<Element, AlignedAllocator<Element>>;

} // namespace wrenamp::dsp
