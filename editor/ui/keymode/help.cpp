// What a held key is for: the status text and the meaning of the mouse buttons.

#include "editor/ui/keymode.h"

#include <iterator>

#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/model/active_module.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/ui/canvas.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/view/layout.h"

namespace
{

// Turns the mode of a held key into a status text and labels for the three mouse buttons.
// VN_displayMessages is the way in: it handles the modes whose text comes from other code or from
// a flag, and sends the rest through helpOf, which picks a Help record, to show, which displays
// it. Mode NIL goes to showModuleHelp, which clears the texts and lets the active module write its
// own. Nothing is stored here between calls; the result depends on the mode and on globals such as
// VN_glbManip, VN_active and VN_activeCanvas.
struct Help {
    const char *status = nullptr; // null: all stays as it is
    // Empty strings rather than null, so a mode that gives only a status text also blanks the
    // labels of the mode before it: {"Next Frame"} shows that text and three empty labels.
    const char *left = "", *middle = "", *right = "";
};

} // namespace

// Builds a record of pointers and copies no text; show passes them on right away.
static Help helpOf(VN_TSupraMode mode)
{
    const int target = VN_glbManip.target;
    switch (mode) {
    case VN_KEYMODE_COLORBOX:
        // An empty status is not null, so show clears the line and the labels, whereas the {} of
        // the default case leaves both untouched.
        return {""};
    case VN_KEYMODE_SELECT:
        return {VN_selectedString("Select Object"), "Toggle Node", "Toggle Branch", "Toggle Tree"};
    case VN_KEYMODE_DELETE:
        // The target is tested before the general texts. Node, branch and tree mean nothing for
        // points, so the three buttons get the same label.
        if (target == VN_MANIP_TAG)
            return {"Delete Tagged Points", "Delete Tagged Points", "Delete Tagged Points",
                    "Delete Tagged Points"};
        return {"Delete Object", "Delete Node", "Delete Branch", "Delete Tree"};
    case VN_KEYMODE_COPY:
        if (target == VN_MANIP_TAG)
            return {"Tagged Points to Duplicate", "Duplicate Tagged Points", "Duplicate Tagged Points",
                    "Duplicate Tagged Points"};
        if (target == VN_MANIP_POL)
            return {"Selected Polygons to Duplicate", "Duplicate Selected Polys", "Duplicate Selected Polys",
                    "Duplicate Selected Polys"};
        return {"Select Object to Duplicate", "Duplicate Node", "Duplicate Branch", "Duplicate Tree"};
    case VN_KEYMODE_ZOOM:
    case VN_KEYMODE_HORIZONTAL_ZOOM:
    case VN_KEYMODE_VERTICAL_ZOOM:
        return {"Zoom Camera", "Drag Camera", "Zoom In", "Zoom Out"};
    case VN_KEYMODE_RECTANGULAR_SELECT:
        return {"Select All Objects in Rectangle", "Select All Nodes", "Select All Branches",
                "Select All Trees"};
    case VN_KEYMODE_RECTANGULAR_UNSELECT:
        return {"Unselect All Objects in Rectangle", "Unselect Node", "Unselect Branch", "Unselect Tree"};
    case VN_KEYMODE_RECTANGULAR_ZOOM:
        return {"Rectangular Zoom", "Rect Zoom In", "Rect Zoom In", "Rect Zoom Out"};
    case VN_KEYMODE_TAG:
        return {"Rectangular Tagging", "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle"};
    case VN_KEYMODE_SLOPE:
        return {"Key Slope", "Unify Key Slope", "Break Key Slope", "Release Key Slope"};
    case VN_KEYMODE_INTERPOLATION:
        return {"Interpolation", "Spline", "Linear", "Constant"};
    case VN_KEYMODE_MOVE:
        return {"Drag Point", "Pick Point", "Pick Point", "Pick Point"};
    case VN_KEYMODE_REFRESH_SCENE:
        return {"Refresh Scene"};
    case VN_KEYMODE_REFRESH_ALL:
        return {"Refresh Lumacast"};
    case VN_KEYMODE_NEXTFRAME:
        return {"Next Frame"};
    case VN_KEYMODE_PREVIOUSFRAME:
        return {"Previous Frame"};
    case VN_KEYMODE_FIRSTFRAME:
        return {"First Frame"};
    case VN_KEYMODE_LASTFRAME:
        return {"Last Frame"};
    case VN_KEYMODE_HISTORY:
        return {"History", "Undo", "", "Redo"};
    case VN_KEYMODE_ORBIT:
        return {"Orbit Camera", "All", "Longitude", "Latitude"};
    case VN_KEYMODE_DOLLY:
        return {"Dolly Camera", "Slow", "Medium", "Fast"};
    case VN_KEYMODE_SELECTBYNAME:
        return {"Select Object", "Select Node", "Select Branch", "Select Tree"};
    case VN_KEYMODE_FRAMESELECTION:
        return {"Frame Selection (Single Window)"};
    case VN_KEYMODE_FRAMESELECTIONALL:
        return {"Frame Selection (Top-Front-Right)"};
    case VN_KEYMODE_FRAME:
        return {"Frame All (Single Window)"};
    case VN_KEYMODE_FRAMEALL:
        return {"Frame All (Top-Front-Right)"};
    case VN_KEYMODE_MEMOCAM1:
    case VN_KEYMODE_MEMOCAM2:
    case VN_KEYMODE_MEMOCAM3:
    case VN_KEYMODE_MEMOCAM4:
        return {"MemoCam"};
    case VN_KEYMODE_ESCAPEMODE:
        return {"End of Mode"};
    case VN_KEYMODE_NEXTKEY:
        return {"Next Key"};
    case VN_KEYMODE_PREVIOUSKEY:
        return {"Previous Key"};
    case VN_KEYMODE_POLYGON:
        return {"Polygon Selection", "Select Polygon", "Unselect Polygon", "Toggle Polygon"};
    case VN_KEYMODE_RAYCASTPOLYGON:
        return {"Raycast Polygon Selection", "Select Polygon", "Unselect Polygon", "Toggle Polygon"};
    case VN_KEYMODE_LEARNMODE:
        return {"Learning Swift Key"};
    case VN_KEYMODE_COUNT:
        return {"NIL"};
    // A mode without a case gets a null status, which makes show do nothing.
    default:
        return {};
    }
}

static void show(const Help &help)
{
    // Tests for null and not for an empty text: {""} goes on and clears the display, {} stops
    // here.
    if (!help.status)
        return;
    VN_statusDisplayMessage(help.status, VN_SEVERITY_STATUS);
    VN_statusDisplayMouse(help.left, help.middle, help.right);
}

static void showModuleHelp()
{
    // Indexed by VN_active, so the order must follow the module numbers. A module with a number
    // past the end fails the range check below and gets blank help.
    static void (*const modules[])() = {VN_mdlStatusMessages, VN_scnmodStatus, VN_actorStatus, VN_mtrstatus};

    // Clears first because the branches below may write nothing, for example when VN_active is -1.
    // The text of the released key would then stay on the screen.
    show({""});
    // The mode box comes before the module's text while transformOn is set for the active canvas.
    if (VN_activeCanvas && VN_activeCanvas->transformOn)
        VN_modeBoxRefresh();
    else if (VN_active >= 0 && VN_active < static_cast<int>(std::size(modules)))
        modules[VN_active]();
}

void VN_displayMessages(VN_TSupraMode mode)
{
    // While a quick key is being learned, the status line holds the instructions from
    // vn_learnDirectKey, which the help of a mode would overwrite.
    if (vn_learnMode())
        return;

    switch (mode) {
    case VN_KEYMODE_NIL:
        showModuleHelp();
        break;
    case VN_KEYMODE_SCALE:
    case VN_KEYMODE_ROTATION:
    case VN_KEYMODE_TRANSLATION:
        VN_modeBoxRefresh();
        break;
    case VN_KEYMODE_INTERACTIVE_UPDATE: // names what holding the key will give
        VN_statusDisplayMessage(VN_glbManip.interactiveUpdate ? "Non-Interactive Update"
                                                              : "Interactive Update",
                                VN_SEVERITY_STATUS);
        break;
    case VN_KEYMODE_CUSTOM_LAYOUT:
        vn_winCusLayDispMsg();
        break;
    // A new mode needs a case in helpOf to get a text; without one the display keeps what it
    // showed before.
    default:
        show(helpOf(mode));
    }
}
