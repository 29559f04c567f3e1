#pragma once

#include "kit/AboutUpdates.h"
#include "kit/BrandMark.h"
#include "kit/BuildTable.h"
#include "kit/LinkButton.h"
#include "kit/ShowingTimer.h"
#include "tables/Palette.h"
#include "update/UpdateChecker.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace mossgate::appkit
{

/** The contents of the About panel. */
struct AboutConfig
{
    using Painter = std::function<void (juce::Graphics&, juce::Point<float> centre, float size)>;

    juce::String productName;
    juce::String byline;
    juce::String productPageLink, makerSiteLink, donateLink; // with a query that tells where the user comes from
    juce::String commit;
    juce::int64 buildTime = 0; // UTC, YYYYMMDDhhmmss
    bool dirty = false;
    juce::String platform, architecture, builder, edition;
    std::vector<BuildComponent> components;
    Painter iconPainter;                         // if empty, drawDefaultIcon() is used
    Painter logoPainter;                         // if empty, drawBrandLogo() is used
    std::optional<wrenamp::ProductInfo> product; // if empty, the panel shows productName and byline
    juce::Colour brandColour { wrenamp::theme::chromeAccent }, brandTextColour { juce::Colours::white };
    juce::Colour violet { wrenamp::theme::violet }, lilac { wrenamp::theme::lilac }, orange { wrenamp::theme::orange };
    juce::Colour text { wrenamp::theme::tx }, background { wrenamp::theme::panel };
    juce::String notice;
    juce::String likeText { "Like the app?" };
    juce::String donateLabel { "Feed the Owl" };
};

/** Draws the icon of products that have none of their own. */
void drawDefaultIcon (juce::Graphics&, bool hover, juce::Point<float> centre, float size);

/** Returns the link to the donation page. Its query contains the product, the platform and the format. */
juce::URL donationPage (const AboutConfig&, const juce::String& format);

/** Shows the versions of the product and its components, the check for updates, and a link for donations. */
class AboutPanel final : public juce::Component
{
public:
    /** The checker must outlive the panel. */
    AboutPanel (UpdateChecker&, const AboutConfig&, const juce::String& format, juce::Typeface::Ptr);

    /** Adds a frame and a close button. */
    void setInOverlay();

    const juce::String& getBuildStamp() const noexcept { return buildStamp; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void()> onClose;

private:
    /** An invisible button. The panel paints its icon. */
    struct BareButton final : juce::Button
    {
        explicit BareButton (const juce::String& name) : Button (name) {}
        void paintButton (juce::Graphics&, bool, bool) override { getParentComponent()->repaint (getBounds()); }
    };

    struct TableRow
    {
        std::array<std::unique_ptr<juce::Component>, 5> cells;
    };

    void buildTable (const UpdateChecker::Config&);
    void buildBrand();
    void buildDonation (const juce::String& format);
    void listenToLinks();

    void copyBuildStamp();
    void tick();
    juce::String linkOf (const juce::Component*) const;
    juce::Font titleFont (float height) const;
    void layOutBrand (juce::Rectangle<int> band);
    void paintFallbackBrand (juce::Graphics&) const;
    void paintDonation (juce::Graphics&) const;

    const AboutConfig config;
    const juce::Typeface::Ptr typeface;

    std::vector<TableRow> table;
    std::array<int, 5> columnX {}, columnWidths {};
    int tableWidth = 0;
    bool isRelease = false;
    juce::String buildStamp;

    std::unique_ptr<chrome::BrandMark> brandMark;
    std::unique_ptr<LinkButton> titleLink, bylineLink; // used if there is no brandMark
    float titleHeight = 19.0f;

    juce::Label editionLabel, formatLabel, likeLabel, noticeLabel;
    std::unique_ptr<LinkButton> productLink, donateLink;
    BareButton donateButton { "donate" }, closeButton { "close" };
    std::unique_ptr<AboutUpdates> updates;

    int noticeHeight = 0;
    bool inOverlay = false;
    juce::Rectangle<int> tableBox, donationBand, hoverTextBounds;
    juce::Rectangle<float> donationIcon;
    juce::String hoverText;
    int copiedTicks = 0;
    float phase = 0.0f; // of the pulsing donation icon, in radians
    wrenamp::ShowingTimer timer { *this, 24, [this] { tick(); } };
};

} // namespace mossgate::appkit
