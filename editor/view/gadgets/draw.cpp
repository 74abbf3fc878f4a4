// Draws the title bars. Parts that don't fit into a narrow view are left out.

#include "core/matter/camera.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/devices/tablet.h"
#include "editor/schematic.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/gadgets.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// A clicked gadget stays lit until the button is released. The release is three entries in the event queue.
void vn_waitForRelease()
{
    // Keeps the gadget lit for a moment even after a very short click.
    irix::pause(0.15);
    // While the tablet's button is down, its data is read again and again, because nothing else
    // here updates its state. An entry in the queue ends the loop.
    while (VN_tabletActive && !gl::qtest() && VN_tabletButton)
        VN_tabletGetData();
    const auto buttonDown = [] {
        return gl::getbutton(gl::LEFTMOUSE) || gl::getbutton(gl::MIDDLEMOUSE) ||
               gl::getbutton(gl::RIGHTMOUSE);
    };
    // gl::qread() blocks on an empty queue. It is called only if an entry is waiting or a button
    // is still down, whose release will bring one.
    for (int i = 0; i < 3 && (gl::qtest() || buttonDown()); ++i) {
        short value;
        gl::qread(&value);
    }
}

// A position outside the four known ones gives a blank. The third position, index 2, gives D.
static char letterOf(const __VN_Grafport &view)
{
    constexpr char letters[] = "CADB";
    const int index = view.position - VN_FIRST_POSITION;
    return index >= 0 && index < 4 ? letters[index] : ' ';
}

// The labels must stay in the order of the display types, from wires to matte, because the type is
// the index.
static const char *labelOf(VN_DisplayType display)
{
    constexpr const char *labels[] = {"WIRE", "SHADE", "ROTO-W", "ROTO-SH", "DEPTH", "GHOST", "MATTE"};
    return display >= VN_DISPLAY_WIRE && display <= VN_DISPLAY_MATTE ? labels[display] : "";
}

namespace
{
struct TitleBar {
    __VN_Grafport *view;
    // VN_PART_NONE draws the whole bar afresh. Any other part is lit and held until the button is
    // released.
    VN_ViewPart clicked;
    int left, right, bottom, top; // inside the outline
    int baseline, colour;
    int margin; // room to the right of the title

    // Members are initialised in the order of their declaration. The baseline is computed from
    // bottom, so bottom has to stay declared before it.
    TitleBar(__VN_Grafport *shown, VN_ViewPart part)
        : view(shown), clicked(part), left(shown->frame.xmin + 1), right(shown->frame.xmax - 1),
          bottom(shown->frame.ymax - VN_titleHeight + 2), top(shown->frame.ymax - 1),
          baseline(bottom + gl::getdescender()), colour(shown->active ? VN_windowText : VN_windowTextHilite)
    {
        // Views that don't show wires also have SETUP at the right, so the title must end earlier.
        margin = view->displayType == VN_DISPLAY_WIRE ? 90 : 132;
    }

    // Here x is a screen position, not a distance. In a frame from 0 to 400, a label 35 wide at
    // 250 with 15 behind it ends at 300 and fits. If the frame ended at 300 it would be left out,
    // as the comparison is strict.
    bool hasRoom(int x, int width, int roomBehind) const
    {
        return x > view->frame.xmin + 15 && x + width + roomBehind < view->frame.xmax;
    }

    // Blocks while the clicked part is lit. Afterwards the same characters are written again in
    // the usual colour, which covers the lit ones exactly.
    void write(VN_ViewPart part, int x, const char *label, const char *behind, int textColour) const
    {
        const auto writeIn = [&](int colourNow) {
            gl::color(colourNow);
            gl::cmov2i(x, baseline);
            gl::charstr(label);
            gl::cmov2i(x + vn_gadgetTextWidth(label) - 1, baseline);
            gl::charstr(behind);
        };
        if (part == clicked) {
            writeIn(VN_controlTextHilite);
            // Without the flush the lit text could still be waiting in the pipe while the program
            // waits for the button.
            gl::gflush();
            vn_waitForRelease();
        }
        writeIn(textColour);
    }
    // Leaves the label out if it doesn't fit. The part needs a row in the table, since its gadget
    // is used without a test for null.
    void write(VN_ViewPart part, int x, const char *label, int roomBehind) const
    {
        if (hasRoom(x, vn_gadgetTextWidth(label), roomBehind))
            write(part, x, label, vn_gadget(part)->opensMenu ? MENU_MARK : "", colour);
    }

    void drawBackground() const
    {
        const VN_Irect &frame = view->frame;
        gl::color(VN_windowTitle);
        VN_sboxfi(left, bottom, right, top);
        gl::color(view->hilite ? VN_windowFrameHilite : VN_windowText);
        gl::sboxi(frame.xmin, bottom - 1, frame.xmax, frame.ymax);
    }

    void drawSelectBox() const
    {
        const char letter[] = {letterOf(*view), '\0'};
        gl::color(colour);
        gl::sboxi(left + 1, bottom + 1, left + 13, top - 1);
        gl::cmov2i(left + 5, bottom + 3);
        gl::charstr(letter);
    }

    // Draws two sheets. The front one shows the size that a click leads to.
    void drawZoomBox() const
    {
        // Not dimmed in an inactive view, because the zoom box works there too.
        gl::color(VN_windowText);
        const auto line = [](const int(&points)[5][2]) {
            gl::bgnline();
            for (const int *point : points)
                gl::v2i(point);
            gl::endline();
        };
        // The line traces only the part of the back sheet that the front one leaves uncovered.
        if (view->zoomed) {
            line({{right - 10, bottom + 8},
                  {right - 12, bottom + 8},
                  {right - 12, bottom + 2},
                  {right - 5, bottom + 2},
                  {right - 5, top - 9}});
            gl::sboxi(right - 10, top - 9, right - 2, top - 2);
        } else {
            line({{right - 10, top - 6},
                  {right - 10, top - 2},
                  {right - 2, top - 2},
                  {right - 2, top - 9},
                  {right - 5, top - 9}});
            gl::sboxi(right - 12, bottom + 2, right - 5, bottom + 8);
        }
    }

    // The gadget that shows the whole picture again is drawn only while the picture is zoomed.
    void drawOneToOne() const
    {
        if (view->camera->pictureFit)
            write(VN_PART_ONE_TO_ONE, left + vn_gadgetExtent(VN_PART_ONE_TO_ONE).x, "1:1", 90);
    }

    // CLIP appears when a clipping plane cuts off more than usual for this kind of view: the near
    // plane is farther away or the far plane is nearer. Wider planes don't count, and a kind
    // without a default camera shows nothing.
    void drawClip() const
    {
        VN_Camera usual;
        if (VN_camGetDefaultFromId(view->camera->viewType, &usual) &&
            (view->camera->nearPlane > usual.nearPlane || view->camera->farPlane < usual.farPlane))
            write(VN_PART_CLIP, right - vn_gadgetExtent(VN_PART_CLIP).x, "CLIP", /*roomBehind=*/0);
    }

    void drawRow() const
    {
        vn_eachGadget(view->camera->viewType, [this](const VN_Gadget &gadget, VN_GadgetExtent extent) {
            // The table holds only a placeholder for the modes, so the current text is fetched
            // here and its own width decides whether it fits.
            const bool isModes = gadget.part == VN_PART_SCHEM_MODES;
            const char *label = isModes ? vn_windowModeText(view->camera) : gadget.label;
            const bool isOn = gadget.part == VN_PART_OPEN_CLOSE && VN_schematicMode;
            if (hasRoom(left + extent.x, vn_gadgetTextWidth(label), isModes ? 20 : 15))
                write(gadget.part, left + extent.x, label, gadget.opensMenu ? MENU_MARK : "",
                      isOn ? VN_windowFrameHilite : colour);
        });
    }

    // Two special characters of the font make up the glyph.
    void drawLayoutGlyph() const
    {
        const int x = left + vn_gadgetExtent(VN_PART_LAYOUT).x;
        if (hasRoom(x, vn_gadgetTextWidth("\7"), 60))
            write(VN_PART_LAYOUT, x, "\7", "\5", colour);
    }

    void draw() const
    {
        const int kind = view->camera->viewType;
        const bool isPicture = vn_isOverPicture(*view);
        // After a click the old background stays, and the labels are written over themselves.
        if (clicked == VN_PART_NONE)
            drawBackground();
        drawSelectBox();
        drawZoomBox();
        if (view->displayType != VN_DISPLAY_WIRE)
            write(VN_PART_SETUP, right - vn_gadgetExtent(VN_PART_SETUP).x, "SETUP", /*roomBehind=*/0);
        if (view->name)
            write(VN_PART_TITLE, left + vn_gadgetExtent(VN_PART_TITLE).x, view->name, margin);
        if (kind != VN_VIEW_SPREADSHEET)
            VN_memoCamDraw(view, left, baseline, margin);
        if (kind != VN_VIEW_SPREADSHEET && kind != VN_VIEW_DOPESHEET)
            drawLayoutGlyph();
        if (kind == VN_VIEW_PERSPECTIVE || isPicture)
            drawOneToOne();
        // The same range of kinds as in vn_viewPartAt(). Change both together.
        if (kind >= VN_VIEW_FRONT && kind <= VN_VIEW_RIGHT)
            drawClip();
        drawRow();
        // Starts at the left end of the range that vn_viewPartAt() accepts for this part, 70
        // pixels from the right.
        if (vn_showsScene(view))
            write(VN_PART_DISP_MODE, right - 70, labelOf(view->displayType), /*roomBehind=*/0);
    }
};
} // namespace

// Does nothing for a view that is hidden or has no camera, or while VN_sysid isn't positive. With
// a part to light, the call returns only after the button is released.
void VN_windowGadjet(__VN_Grafport *view, VN_ViewPart hilitePart, int frontBuffer)
{
    if (!view->visible || !view->camera || VN_sysid <= 0)
        return;

    // Named so that it lives until the end of the function and covers all the drawing below.
    const InMainWindow current;
    gl::font(VN_appf);
    gl::writemask(VN_wholeSystemWM);
    if (frontBuffer)
        gl::frontbuffer(1);
    TitleBar(view, hilitePart).draw();
    if (frontBuffer)
        gl::frontbuffer(0);
}

void vn_windowGadjetAll(int frontBuffer)
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        VN_windowGadjet(view, VN_PART_NONE, frontBuffer);
}
