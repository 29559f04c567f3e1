#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** One worker that is waited for at the end, however long its last job takes: killing a thread would leave its locks
    behind. */
struct PatientPool : juce::ThreadPool
{
    PatientPool() : ThreadPool (1) {}
    ~PatientPool() { removeAllJobs (true, -1); }
};

} // namespace wrenamp
