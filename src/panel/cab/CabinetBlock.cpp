#include "panel/cab/CabinetBlock.h"

#include "cabir/DesignText.h"
#include "cabir/IrImport.h"
#include "engine/AmpProcessor.h"
#include "engine/CabinetSync.h"
#include "engine/ChainMeters.h"
#include "engine/FactoryIrFiles.h"
#include "engine/ParameterIds.h"
#include "engine/ProductSettings.h"
#include "engine/Workspace.h"
#include "kit/Drawing.h"
#include "kit/Tell.h"
#include "kit/ValueText.h"
#include "panel/block/MissingFileBanner.h"
#include "panel/cab/CabPicker.h"
#include "platform/DataFolders.h"
#include "tables/FactoryIrs.h"
#include "tables/Options.h"

namespace wrenamp
{
namespace
{

using List = DesignPlace::List;

constexpr int ticksToRescan = 90;
constexpr int zoneWidth = 30;
constexpr int arrowWidth = 16;
constexpr int gap = 8;

const cabir::presets::Library& designsOf (const Product& product)
{
    return *cabir::presets::userLibrary (product.isBass() ? cabir::presets::bassKind : cabir::presets::guitarKind,
                                         product.codeName);
}

} // namespace

CabinetBlock::CabinetBlock (AmpProcessor& amp)
    : BlockFrame ("Cab", Kind::device),
      processor (amp),
      designs (designsOf (amp.product)),
      catalogue (amp.product.isBass() ? cabSketchCatalogue() : cabir::presets::builtinShapes()),
      userIrs (amp.product.codeName),
      sketch (catalogue),
      links (amp.parameters),
      timer (*this, 30, [this] { tick(); })
{
    CabWindow::useOurLook();
    attachPower (links[ids::cabOn]);

    irName.fontHeight = 16.0f;
    irName.tracking = 0.15f;
    irName.boxed = false;
    irName.fixedColour = theme::orange;
    irName.onClick = [this] { showIrMenu(); };
    addAndMakeVisible (irName);

    setUpRows();
    setUpView();
    trimCombo.text = [this] { return trimText(); };
    trimCombo.onClick = [this] { showTrimMenu(); };
    addChildComponent (trimCombo);

    setUpZone (highPass, ids::cabHpfOn, "HPF", theme::orange);
    setUpZone (lowPass, ids::cabLpfOn, "LPF", theme::violet);
    setUpZone (phase, ids::cabPhase, juce::String::fromUTF8 ("Ø"), theme::orange);
    phase.zone.setVisible (false); // it is switched in the trim menu
    phase.caption.setVisible (false);

    links.follow ({ ids::cabIr },
                  [this]
                  {
                      // Presets and undo steps bring a trim of their own.
                      if (! processor.workspace.isBusy())
                          awaited = juce::String();
                  });
    links.follow ({ ids::cabHpfOn,
                    ids::cabHpfHz,
                    ids::cabHpfSlope,
                    ids::cabLpfOn,
                    ids::cabLpfHz,
                    ids::cabLpfSlope,
                    ids::cabTrimOn,
                    ids::cabTrim },
                  [this] { syncIrView(); });

    if (links.has (ids::cabMix))
        setUpMixRail();

    rescanUserIrs();
    refresh (true, false);

    ui::MissingFileBanner::show (*this,
                                 [this]
                                 {
                                     const auto name = processor.cabinetSync.readCabIrChoice().missing;
                                     return name.isEmpty() ? name : missingFileMessage (name, "cabinet");
                                 });
}

CabinetBlock::SlotRow::SlotRow (const juce::String& whatItHolds)
    : previous ("Previous " + whatItHolds, -1), next ("Next " + whatItHolds, 1)
{
}

void CabinetBlock::SlotRow::setBounds (juce::Rectangle<int> area)
{
    previous.setBounds (area.removeFromLeft (arrowWidth));
    next.setBounds (area.removeFromRight (arrowWidth));
    slots.setBounds (area);
}

void CabinetBlock::SlotRow::setVisible (bool shouldBeVisible)
{
    for (auto* part : { static_cast<juce::Component*> (&slots),
                        static_cast<juce::Component*> (&previous),
                        static_cast<juce::Component*> (&next) })
        part->setVisible (shouldBeVisible);
}

void CabinetBlock::setUpRows()
{
    for (auto* row : { &typicalRow, &userRow })
        for (auto* part : { static_cast<juce::Component*> (&row->slots),
                            static_cast<juce::Component*> (&row->previous),
                            static_cast<juce::Component*> (&row->next) })
            addChildComponent (part);

    typicalRow.slots.setCount (numTypical());
    typicalRow.slots.audition = [this] (int slot)
    {
        processor.cabinetSync.requestCabSynth (
            cabir::presets::factoryDesigns (designs)[static_cast<std::size_t> (slot)].state, true);
    };
    typicalRow.slots.pick = [this] (int slot) { pickSlot (slot); };
    typicalRow.previous.onClick = [this] { step (0, numTypical(), -1); };
    typicalRow.next.onClick = [this] { step (0, numTypical(), 1); };
    typicalRow.setVisible (true);

    userRow.slots.pick = [this] (int slot) { pickSlot (numTypical() + slot); };
    userRow.previous.onClick = [this] { stepUserIr (-1); };
    userRow.next.onClick = [this] { stepUserIr (1); };
}

void CabinetBlock::setUpView()
{
    irView.shortInfo = true;
    irView.setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setUpHand (irView.trimHand, ids::cabTrim, nullptr);
    setUpHand (irView.highPassHand, ids::cabHpfHz, ids::cabHpfSlope);
    setUpHand (irView.lowPassHand, ids::cabLpfHz, ids::cabLpfSlope);
    irView.onMenu = [this] { openViewMenu ([this] { showTrimMenu(); }); };
    irView.paintBackground = [this] (auto& g, auto area) { paintSpectra (g, area); };
    addAndMakeVisible (irView);

    sketch.compact = true;
    irView.addAndMakeVisible (sketch);
}

void CabinetBlock::setUpMixRail()
{
    mixRail = std::make_unique<GuardRail> (links[ids::cabMix], nullptr, 0.0f, 100.0f, false);
    mixRail->showAsFader ("MIX");
    mixRail->railWidth = 46;
    mixRail->decimals = 0;
    mixRail->valueToText = [] (float percent) { return percentText (percent); };
    mixRail->setTooltip ("MIX: WET/DRY");
    mixRail->onMenu = [this] (juce::Point<int>) { openViewMenu ({}); };
    addAndMakeVisible (*mixRail);
}

/** However long a handle is held, it is one gesture. */
void CabinetBlock::setUpHand (mossgate::appkit::IrWaveView::Hand& hand, const char* id, const char* slopeId)
{
    auto& parameter = links[id];
    hand.take = [&parameter] { parameter.beginChangeGesture(); };
    hand.letGo = [&parameter] { parameter.endChangeGesture(); };
    hand.move = [&parameter] (float value) { parameter.setValueNotifyingHost (parameter.convertTo0to1 (value)); };
    if (slopeId != nullptr)
        hand.steepen = [this, slopeId] (int steps) { stepSlope (slopeId, steps); };
}

void CabinetBlock::setUpZone (ZoneRow& row, const char* id, const juce::String& caption, juce::Colour colour)
{
    row.zone.colour = colour;
    row.zone.attach (links[id]);
    row.zone.setTitle (caption);
    row.caption.setText (caption, juce::dontSendNotification);
    row.caption.setFont (makeUiFont (12.0f));
    row.caption.setColour (juce::Label::textColourId, theme::txDim);
    row.caption.setBorderSize ({});
    row.caption.setInterceptsMouseClicks (false, false);
    addAndMakeVisible (row.zone);
    addAndMakeVisible (row.caption);
}

void CabinetBlock::pictureMenuIsBlockMenu()
{
    irView.onMenu = [this] { openViewMenu ({}); };
}

void CabinetBlock::layoutBody (juce::Rectangle<int> area)
{
    placeInTitle (irName, true);

    const auto hasMix = mixRail != nullptr;
    if (hasMix)
    {
        mixRail->setBounds (area.removeFromRight (mixRail->railWidth));
        area.removeFromRight (gap);
    }

    const auto isWide = area.getWidth() >= 300;
    for (auto* row : { &highPass, &lowPass })
    {
        row->zone.setVisible (! hasMix);
        row->caption.setVisible (isWide && ! hasMix);
        row->zone.setTooltip (isWide ? juce::String() : row->caption.getText());
    }

    auto strip = area.removeFromBottom (20);
    auto userStrip = juce::Rectangle<int>();
    if (userRow.slots.isVisible())
    {
        area.removeFromBottom (gap);
        userStrip = area.removeFromBottom (20);
    }
    area.removeFromBottom (gap);
    irView.setBounds (area);
    sketch.setBounds (irView.getLocalBounds());
    irView.infoWidth = sketch.freeWidth();

    const auto sideWidth = hasMix ? 0 : isWide ? 70 : zoneWidth;
    auto left = strip.removeFromLeft (sideWidth).reduced (0, 2);
    auto right = strip.removeFromRight (sideWidth).reduced (0, 2);
    highPass.zone.setBounds (left.removeFromLeft (zoneWidth));
    highPass.caption.setBounds (left.withTrimmedLeft (6));
    lowPass.zone.setBounds (right.removeFromLeft (zoneWidth));
    lowPass.caption.setBounds (right.withTrimmedLeft (6));

    trimCombo.setBounds (
        strip.withSizeKeepingCentre (std::min (90, std::max (strip.getWidth() - 12, 0)), strip.getHeight()));
    if (! hasMix)
        strip.reduce (gap, 0);
    typicalRow.setBounds (strip);
    userRow.setBounds (userStrip.withX (strip.getX()).withWidth (strip.getWidth()));
}

// --- The choice ---

void CabinetBlock::tick()
{
    refresh (false, false);
    if (pickUnderWay && ! processor.cabinetSync.isRendering())
    {
        pickUnderWay = false;
        updateSlots();
    }

    if (--rescanCountdown <= 0)
        rescanUserIrs();

    if (isPowered() && irView.isVisible())
    {
        auto& meters = processor.meters;
        const auto changed = before.poll (meters.beforeCab);
        if ((after.poll (meters.afterCab) || changed) && cachedSettingsFlag (processor.product))
            irView.repaint();
    }
}

void CabinetBlock::paintSpectra (juce::Graphics& g, juce::Rectangle<float> area) const
{
    if (! cachedSettingsFlag (processor.product))
        return;
    const auto withFoot = area.withTrimmedBottom (-2.0f); // where nothing sounds, the line lies out of sight
    for (const auto& [frames, colours] : { std::pair { &before, spectrumBefore }, { &after, spectrumAfter } })
    {
        auto look = colours;
        look.topDb = 12.0f;
        paintSpectrum (g, withFoot, SpectrumColumns (area.getWidth(), *frames, processor.getSampleRate()), look);
    }
}

void CabinetBlock::refresh (bool force, bool irChanged)
{
    const auto choice = processor.cabinetSync.readCabIrChoice();
    Choice now { choice.label(), choice.name, processor.parameters.state[properties::cabIrFrom].toString() };
    if (! force && now == shown)
        return;

    const auto isOther = now.source != shown.source;
    if (isOther)
    {
        irChanged = irChanged || awaited == now.from;
        awaited.reset();
        pickUnderWay = false;
    }
    shown = std::move (now);

    // The default cabinet has no response yet while it is rendered for the first time.
    const auto [design, isDesign] = cabir::stateFromToml (shown.from);
    shownDesign = isDesign && choice.missing.isEmpty() ? std::optional (design) : std::nullopt;

    auto name = choice.userBytes != nullptr  ? choice.name
                : processor.product.isBass() ? juce::String ("NO IR")
                                             : factoryIrNames[choice.factoryIndex];
    shownPlace = {};
    if (shownDesign)
        name = nameDesign();
    else if (choice.missing.isNotEmpty())
        name = choice.missing;

    irName.setItems ({ { name } });
    irName.setTitle (name);
    sketch.setDesign (shownDesign ? &*shownDesign : nullptr);
    irView.setVisible (choice.missing.isEmpty());
    if (isOther)
    {
        irView.setIrBytes (choice.userBytes != nullptr
                               ? choice.userBytes
                               : factoryIrBytes (processor.product, choice.factoryIndex).bytes.get());
        trimWasOn = false; // the picture shows the trim point of this response
    }

    // Without a gesture of its own the trim belongs to the same undo step as the response.
    if (irChanged && trimMode == TrimMode::fixed && irView.lengthMs() > 0.0)
        links[ids::cabTrim].setValueNotifyingHost (links[ids::cabTrim].convertTo0to1 (fixedTrim()));

    updateSlots();
    syncIrView();
    resized();
    repaint();
}

/** Finds the shown design in the lists, and else tells what it is made of. */
juce::String CabinetBlock::nameDesign()
{
    const auto folder = platform::userDataRoot (processor.product.codeName).getChildFile ("Cabinets");
    folder.createDirectory();
    auto users = cabir::presets::scanFolder (designs, folder);
    for (auto& design : cabir::presets::userDesigns (designs))
        users.push_back (std::move (design));

    shownPlace = matchDesign (*shownDesign, pickedFrom, designs, users);
    const auto index = static_cast<std::size_t> (std::max (shownPlace.index, 0));
    switch (shownPlace.list)
    {
    case List::typical:
        return cabir::presets::factoryDesigns (designs)[index].name;
    case List::factory:
        return cabir::presets::factoryEntries (designs)[index].name;
    case List::user:
        return users[index].name;
    case List::none:
        break;
    }
    return describeDesign (*shownDesign, catalogue);
}

// --- Slots ---

int CabinetBlock::numTypical() const
{
    return static_cast<int> (cabir::presets::factoryDesigns (designs).size());
}

/** -1 for a cabinet of neither row. */
int CabinetBlock::currentSlot() const
{
    if (pickUnderWay || shownDesign)
    {
        const auto& place = pickUnderWay ? pickedFrom : shownPlace;
        return place.list == List::typical ? place.index : -1;
    }
    const auto file = shown.from.isEmpty() ? -1 : userIrs.getFiles().indexOf (userIrs.named (shown.from));
    return file < 0 ? -1 : numTypical() + file;
}

void CabinetBlock::updateSlots()
{
    const auto slot = currentSlot();
    typicalRow.slots.setSelected (slot < numTypical() ? slot : -1);
    userRow.slots.setSelected (slot < numTypical() ? -1 : slot - numTypical());
}

/** False when the file cannot be played; then everything stays as it was. */
bool CabinetBlock::pickSlot (int slot)
{
    if (! juce::isPositiveAndBelow (slot, numTypical()))
        return pickFile (userIrs.getFiles()[slot - numTypical()]);

    pickDesign (cabir::presets::factoryDesigns (designs)[static_cast<std::size_t> (slot)].state,
                { List::typical, slot, {} });
    return true;
}

void CabinetBlock::pickDesign (const cabir::State& design, DesignPlace place)
{
    pickedFrom = std::move (place);
    pickUnderWay = true;
    awaited = juce::String (cabir::toToml (design));
    processor.cabinetSync.requestCabSynth (design, false);
    refresh (true, false);
}

bool CabinetBlock::pickFile (const juce::File& file)
{
    const auto isLoaded = processor.cabinetSync.loadUserIrFile (file);
    if (isLoaded)
        pickUnderWay = false;
    refresh (false, true);
    updateSlots(); // the hand may have left the row at a file that cannot be played
    return isLoaded;
}

void CabinetBlock::step (int firstSlot, int count, int direction)
{
    auto place = currentSlot() - firstSlot;
    if (! juce::isPositiveAndBelow (place, count))
        place = direction > 0 ? -1 : count;

    // One broken file must not bar the way to those behind it.
    for (int tried = 0; tried < count; ++tried)
    {
        place = (place + direction + count) % count;
        if (pickSlot (firstSlot + place))
            return;
    }
}

void CabinetBlock::stepUserIr (int direction)
{
    rescanUserIrs();
    step (numTypical(), numUserIrs(), direction);
}

void CabinetBlock::stepSlot (int direction)
{
    if (currentSlot() < numTypical())
        step (0, numTypical(), direction);
    else
        stepUserIr (direction);
}

void CabinetBlock::rescanUserIrs()
{
    rescanCountdown = ticksToRescan;
    if (! userIrs.rescan())
        return;

    userRow.slots.setCount (numUserIrs());
    updateSlots();
    if (const auto hasFiles = numUserIrs() > 0; hasFiles != userRow.slots.isVisible())
    {
        userRow.setVisible (hasFiles);
        resized();
    }
}

// --- Files from outside ---

bool CabinetBlock::isInterestedInFileDrag (const juce::StringArray& paths)
{
    // Behind an open menu the drop would never arrive, and its frame would stay.
    return ! isCurrentlyBlockedByAnotherModalComponent()
           && std::any_of (
               paths.begin(), paths.end(), [] (const auto& path) { return isIrSource (juce::File (path)); });
}

void CabinetBlock::fileDragEnter (const juce::StringArray&, int, int)
{
    dragHover = true;
    repaint();
}

void CabinetBlock::fileDragExit (const juce::StringArray&)
{
    dragHover = false;
    repaint();
}

void CabinetBlock::filesDropped (const juce::StringArray& paths, int, int)
{
    fileDragExit (paths);
    userIrs.rescan();
    const auto known = userIrs.getFiles();

    int imported = 0;
    for (const auto& path : paths)
        imported += importIrSource (juce::File (path), platform::irFolder (processor.product.codeName));
    if (imported == 0)
        return;

    rescanUserIrs();
    for (const auto& file : userIrs.getFiles())
        if (! known.contains (file) && pickFile (file))
            return;
}

void CabinetBlock::paintOverChildren (juce::Graphics& g)
{
    if (! dragHover)
        return;
    g.setColour (theme::orange);
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (1.5f), 6.0f, 2.0f);
}

// --- Small controls ---

CabinetBlock::Step::Step (const juce::String& name, int directionOfStep)
    : Button (name), direction (static_cast<float> (directionOfStep))
{
    setTriggeredOnMouseDown (true);
    setMouseClickGrabsKeyboardFocus (false);
}

void CabinetBlock::Step::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isPopupMenu())
        Button::mouseDown (event);
}

void CabinetBlock::Step::paintButton (juce::Graphics& g, bool highlighted, bool)
{
    const auto centre = getLocalBounds().toFloat().getCentre();
    juce::Path triangle;
    triangle.addTriangle (centre.translated (2.5f * direction, 0.0f),
                          centre.translated (-2.5f * direction, -4.5f),
                          centre.translated (-2.5f * direction, 4.5f));
    g.setColour (highlighted ? theme::orange : theme::txDim);
    g.fillPath (triangle);
}

void CabinetBlock::TrimCombo::mouseDown (const juce::MouseEvent&)
{
    tell (onClick);
}

void CabinetBlock::TrimCombo::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    g.setColour (theme::txDim);
    drawTrackedText (
        g, text(), makeUiFont (12.0f), juce::Justification::centredLeft, area.withTrimmedRight (11.0f), 0.04f);
    drawListMark (g, { area.getRight() - 9.0f, area.getCentreY() });
}

} // namespace wrenamp
