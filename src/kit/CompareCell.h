#pragma once

#include "kit/HistoryArrowButton.h"
#include "kit/RegisterButton.h"

#include <array>
#include <functional>
#include <memory>
#include <vector>

namespace mossgate::appkit::chrome
{

/** The buttons for undo, redo and the snapshots. The buttons of the snapshots are called registers. */
class CompareCell final : public juce::Component, public juce::DragAndDropContainer
{
public:
    static constexpr int maxRegisters = 8;
    static constexpr int registerWidth = 26;
    static constexpr int historyWidth = 56; // undo and redo, with a gap before the registers

    struct State
    {
        int selected = -1;
        std::array<bool, maxRegisters> marked {}; // with a dot: the snapshot has undo steps
        bool canUndo = false, canRedo = false;
        juce::String undoLabel {}, redoLabel {};
    };

    /** Makes at least one register and at most eight. */
    CompareCell (int numRegisters, const ChromeTheme&);

    int getNumRegisters() const noexcept { return (int) registers.size(); }
    RegisterButton& getRegister (int index) { return *registers[(size_t) index]; }

    /** Updates the buttons without a callback. The owner sets their tooltips. */
    void setState (const State&);

    void resized() override;

    std::function<void (int)> onSelect, onRegisterMenu;
    std::function<void (int from, int to)> onCopy;
    std::function<void()> onUndo, onRedo;

    detail::HistoryArrowButton undoButton, redoButton;

private:
    std::vector<std::unique_ptr<RegisterButton>> registers;
};

} // namespace mossgate::appkit::chrome
