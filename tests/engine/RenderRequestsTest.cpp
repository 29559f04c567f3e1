#include "engine/RenderRequests.h"

#include <gtest/gtest.h>

namespace wrenamp
{
namespace
{

using enum RenderRequests::Purpose;

TEST (RenderRequests, DropsAPreviewThatFinishesAfterANewChoice)
{
    RenderRequests requests;
    const auto first = requests.begin (preview);
    const auto second = requests.begin (preview);
    EXPECT_FALSE (requests.isNewest (first)) << "it need not begin any more";
    EXPECT_TRUE (requests.counts (first, preview)) << "but once done it is heard, else dragging would be silent";

    requests.endAll(); // a file was loaded
    EXPECT_FALSE (requests.counts (second, preview));
    EXPECT_TRUE (requests.counts (requests.begin (preview), preview));
}

TEST (RenderRequests, AcceptsOnlyTheNewestRequest)
{
    RenderRequests requests;
    const auto first = requests.begin (preview);
    const auto second = requests.begin (choice);
    EXPECT_FALSE (requests.counts (first, preview));
    EXPECT_TRUE (requests.counts (second, choice));

    requests.begin (preview);
    EXPECT_FALSE (requests.counts (second, choice));
}

} // namespace
} // namespace wrenamp
