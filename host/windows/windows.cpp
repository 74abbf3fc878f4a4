/*
 * Connects to the X display, has the tool build its panel through the callback, and runs a session
 * over both; it throws a Failure if the display can't be opened or the callback returns no panel.
 */
#include <memory>

#include "host/panel.h"
#include "host/windows/session.h"

// Default resources; the user's own X resources override them
static const char *const defaults[] = {
    "*renderTable: plain",
    "*plain.fontType: FONT_IS_XFT",
    "*plain.fontName: Sans",
    "*plain.fontSize: 10",
    "*background: #e4e4e0",
    "*foreground: #202020",
    "*XmTextField.background: white",
    "*XmList.background: white",
    "*XmTextField.marginHeight: 3",
    "*picture.background: #303030",
    "*troubles.foreground: #b02000",
    "*enableButtonTab: True",
    "*enableThinThickness: True",
    "*highlightThickness: 1",
    "*XmToggleButton.selectColor: #3a76b8",
    "*XmToggleButton.unselectColor: white",
    "*XmPushButton.marginWidth: 8",
    "*XmPushButton.marginHeight: 3",
    nullptr,
};

extern "C" void showWindows(DK_Tool &tool, DevKit &kit, DK_ToolGUI *(*createPanel)(DK_Tool *),
                            const PanelWork &work)
{
    VkApp app("Lumahost", defaults);
    if (!app.isRunning())
        throw Failure("The panel needs a display: DISPLAY names none that can be opened.");

    // The panel is declared after the app, so it is destroyed first, also when the session throws.
    // The raw pointer from createPanel() is owned from here on.
    const std::unique_ptr<DK_ToolGUI> panel(createPanel(&tool));
    if (!panel)
        throw Failure("The tool has no panel.");
    Session(app, tool, kit, *panel, work).run();
}
