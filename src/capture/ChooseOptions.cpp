#include "capture/ChooseOptions.h"

#include "capture/ToneControls.h"

#include <compare>

namespace mossgate::rigplayer
{

namespace
{

/** The channel, else the first of the selectors. */
std::string mainSelector (const wrenamp::device::PackEntry& entry, const Choices& selectors)
{
    std::string first;
    for (const auto& group : entry.controls)
    {
        if (! selectors.contains (group.name))
            continue;
        if (group.role == wrenamp::device::ControlRole::Channel)
            return group.name;
        if (first.empty())
            first = group.name;
    }
    return first;
}

enum class Fit
{
    none,
    leadingOption,
    noContradiction
};

/** How well a capture suits, what counts most in front. */
struct Rank
{
    bool isOnDial = true; // or no position would play it
    Fit fit = Fit::none;
    int likeness = 0; // to what was asked for
    int defaults = 0;

    auto operator<=> (const Rank&) const = default;
};

Rank rankOf (const Choices& settings,
             const wrenamp::device::PackEntry& entry,
             const std::string& dialName,
             const Choices& wanted,
             const std::string& leading)
{
    Rank rank;
    auto contradicts = false, leads = false;
    for (const auto& group : entry.controls)
    {
        if (group.name == dialName)
        {
            rank.isOnDial = stepNumber (valueFor (settings, dialName)) >= 0;
            continue;
        }

        const auto standard = wrenamp::core::currentOptionName (group);
        const auto selector = wanted.find (group.name);
        const auto& asked = selector == wanted.end() ? standard : selector->second;
        const auto setting = settings.find (group.name);
        const auto isNamed = setting != settings.end();
        const auto isAsked = isNamed && setting->second == asked;
        const auto isDefault = isNamed && setting->second == standard;

        contradicts = contradicts || (selector != wanted.end() && isNamed && ! isAsked);
        leads = leads || (isAsked && group.name == leading);
        rank.likeness += isAsked ? 4 : isDefault ? 1 : 0;
        rank.defaults += isDefault ? 1 : 0;
    }
    rank.fit = ! contradicts ? Fit::noContradiction : leads ? Fit::leadingOption : Fit::none;
    return rank;
}

} // namespace

std::optional<Choices> chooseOptions (const wrenamp::device::PackEntry& entry,
                                      const std::string& dialName,
                                      const Choices& wanted,
                                      const std::string& turned)
{
    const auto leading = turned.empty() ? mainSelector (entry, wanted) : turned;
    const Choices* best = nullptr;
    Rank bestRank;
    for (const auto& file : entry.files)
    {
        const auto rank = rankOf (file.settings, entry, dialName, wanted, leading);
        if (best == nullptr || rank > bestRank)
        {
            best = &file.settings;
            bestRank = rank;
        }
    }

    if (best == nullptr || (! turned.empty() && bestRank.fit == Fit::none))
        return {};
    return *best;
}

} // namespace mossgate::rigplayer
