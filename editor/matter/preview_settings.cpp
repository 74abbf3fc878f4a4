// The dialog for the settings of previews: size, renderer, what is rendered, and which part of the picture

#include <stdio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/view.h"
#include "core/system/thread.h"
#include "dialogs/preview_settings.h"
#include "editor/matter/preview_settings.h"
#include "editor/render/subregion_fields.h"
#include "editor/render/subregion_tool.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

int32_t vn_prevRenderer = VN_PREVIEW_BUILT_IN;

namespace
{
using enum dialogs::preview_settings::Item;
// Both groups list the sides in the same order: left, bottom, right, top.
constexpr vn_SubregionItems region = {{LEFT, BOTTOM, RIGHT, TOP},
                                      {LEFT_PERCENT, BOTTOM_PERCENT, RIGHT_PERCENT, TOP_PERCENT}};

// Joins a check box to the setting that it shows. The pointer leads straight into
// VN_defaultControl, so a click changes the setting at once.
struct Switch {
    int item;
    int16_t *value;
};
struct Size {
    int width, height;
};
} // namespace

static const std::vector<Switch> &switches()
{
    // The table is built at the first call and holds addresses, not values, so it stays right when
    // the settings change elsewhere.
    static VN_RenControl &control = VN_defaultControl;
    static VN_RenSwitches &preview = control.prv;
    static const std::vector<Switch> all = {
        {MATERIALS, &preview.dotxt},      {TEXTURES_2D, &preview.do2dtxt},  {TEXTURES_3D, &preview.do3dtxt},
        {REFLECTIONS, &preview.doreflct}, {REFRACTIONS, &preview.dorefrct}, {SHADOWS, &preview.doshadow},
        {ONE_SIDED, &control.dobkcull},   {DRAG_BEFORE, &control.prvdwsub}};
    return all;
}

static void showNumber(__VN_Dialog *dialog, int item, int value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

// Shows the switches. Without materials, there are no textures, reflections or shadows, so these are greyed.
static void showSwitches(__VN_Dialog *dialog)
{
    for (const Switch &setting : switches()) {
        VN_setStateItem(dialog, setting.item, *setting.value);
        // This needs the dependent switches to be numbered between MATERIALS and FIRST_RENDERER.
        // Greying doesn't change their values, so they come back as they were when materials are
        // switched on again.
        if (setting.item > MATERIALS && setting.item < FIRST_RENDERER)
            VN_setStateGhost(dialog, setting.item, !VN_defaultControl.prv.dotxt);
    }
    VN_setStateItem(dialog, AUTOMATIC_HEIGHT, VN_defaultControl.resautoy);
    VN_setStateItem(dialog, OWN_HEIGHT, !VN_defaultControl.resautoy);
    // Renderers count from 1 and their items from FIRST_RENDERER: the tracer, 2, has the item
    // FIRST_RENDERER + 1.
    for (const int renderer : {VN_PREVIEW_BUILT_IN, VN_PREVIEW_RAY_TRACER})
        VN_setStateItem(dialog, FIRST_RENDERER + renderer - VN_PREVIEW_BUILT_IN, vn_prevRenderer == renderer);
}

static int typedSize(__VN_Dialog *dialog, int item)
{
    // The upper limit is the largest int16_t, the type to which store converts these numbers. A
    // typed 0 becomes 1, and 40000 becomes 32767.
    return std::clamp(VN_getTexedLong(dialog, item), 1, 32767);
}

// Reads the size. A picture with two fields needs an even number of lines.
static Size sizeOf(__VN_Dialog *dialog)
{
    Size size = {typedSize(dialog, WIDTH), typedSize(dialog, HEIGHT)};
    const VN_Camera *camera = VN_procData->camera;
    // Automatic height follows from the width: 640 wide with an aspect of 1.6 and a ratio of 1
    // gives 400 lines, and a ratio of 0.5 gives 200. Without a camera, or with an aspect of 0, the
    // typed height is used.
    if (VN_defaultControl.resautoy && camera && camera->aspect > 0)
        size.height = std::clamp(
            int(float(size.width) / camera->aspect * VN_getTexedFloat(dialog, RATIO) + 0.5f), 1, 32767);
    // Clearing the lowest bit turns 481 lines into 480. A height of 1 would become 0, so the least
    // is 2.
    if (VN_defaultControl.onfields)
        size.height = std::max(size.height & ~1, 2);
    // Reading the size can thus also change the dialog: the HEIGHT field shows the height that is
    // really used.
    if (size.height != VN_getTexedLong(dialog, HEIGHT))
        showNumber(dialog, HEIGHT, size.height);
    return size;
}

static void showRegion(__VN_Dialog *dialog)
{
    const Size size = sizeOf(dialog);
    vn_subregionFieldsShow(dialog, region, size.width, size.height);
}

static void dragRegion(__VN_Dialog *dialog)
{
    const Size size = sizeOf(dialog);
    // The typed region is taken over first, while the fields can still be read. The dialog is then
    // closed while the user drags in the views.
    vn_subregionPctFieldsUpdate(dialog, region, size.width, size.height, /*checkOrder=*/1);
    VN_dialogClose(dialog);
    const int isChanged = VN_doSubregion(size.width, size.height);
    VN_dialogOpen(DIALOG);
    // If the drag changed nothing, the fields keep what they showed.
    if (isChanged)
        showRegion(dialog);
    VN_dialogDraw(dialog);
}

static void show(__VN_Dialog *dialog)
{
    const VN_RenControl &control = VN_defaultControl;
    if (const VN_Camera *camera = VN_procData->camera) {
        // The format is an index into the two tables below, so it is kept within their range.
        const int format = std::clamp(camera->pictureFormat, 0, int{VN_FORMAT_CUSTOM_SIZE});
        char text[64];
        snprintf(text, sizeof text, "%s (%1.3f)", VN_fmtName[format], double(VN_fmtAspect[format]));
        VN_setItemTitle(dialog, FORMAT, text);
    }
    showSwitches(dialog);
    showNumber(dialog, WIDTH, control.prv.xres);
    showNumber(dialog, HEIGHT, control.prv.yres);
    VN_setTexed(dialog, RATIO, std::to_string(control.ratio).c_str());
    showNumber(dialog, RAY_DEPTH, control.rtdepth);
    showNumber(dialog, LEAF, control.tpleaf);
    showNumber(dialog, TREE_DEPTH, control.maxtd);
    // This comes last because it reads the size back from the WIDTH, HEIGHT and RATIO fields that
    // were filled in above.
    showRegion(dialog);
}

static void store(__VN_Dialog *dialog)
{
    VN_RenControl &control = VN_defaultControl;
    const Size size = sizeOf(dialog);
    // The conversion loses nothing, as sizeOf returns 1 to 32767 for both sides.
    control.prv.xres = int16_t(size.width);
    control.prv.yres = int16_t(size.height);
    control.rtdepth = int16_t(typedSize(dialog, RAY_DEPTH));
    control.tpleaf = int16_t(typedSize(dialog, LEAF));
    control.maxtd = int16_t(typedSize(dialog, TREE_DEPTH));
    // A ratio of 0 or less is ignored and the former one stays.
    if (const float ratio = VN_getTexedFloat(dialog, RATIO); ratio > 0)
        control.ratio = ratio;
    // The order of the sides is checked here and before a drag, but not in the event loop, where
    // the user may still be typing the other side.
    vn_subregionPctFieldsUpdate(dialog, region, size.width, size.height, /*checkOrder=*/1);
    if (control.onfields)
        control.yres &= ~1;
}

// Updates the lighting of shaded views, which light surfaces on one side or on both.
static void relightViews()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->glWindow != -1 && view->displayType != VN_DISPLAY_WIRE)
            VN_initShadeViewLowLevel(view);
    VN_rgbRefresh();
}

// There is no way to cancel. Switches and the renderer change at each click, while the typed sizes
// and depths are stored on leaving.
void vn_mtrPreviewSetupDialog()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_RenControl &control = VN_defaultControl;
    // Clicks change dobkcull directly, so its value is kept for the comparison at the end. Two
    // clicks on it cancel out and the views aren't relit.
    const int formerSides = control.dobkcull;
    show(dialog);
    VN_dialogDraw(dialog);

    for (int item = 0; item != EXIT;) {
        item = vn_dialogGetItem(dialog);
        if (item <= 0)
            continue;
        const Size size = sizeOf(dialog);
        // If the user typed in a pixel field, the pixels lead. For other items the percentages do,
        // so the region keeps its share of the picture when the size changes.
        if (vn_isSubregionPixelField(region, item) && item == vn_dialogTypedItem(dialog))
            vn_subregionPixFieldsUpdate(dialog, region, size.width, size.height);
        else
            vn_subregionPctFieldsUpdate(dialog, region, size.width, size.height, /*checkOrder=*/0);

        for (const Switch &setting : switches())
            if (item == setting.item)
                *setting.value = !*setting.value;
        // These two items are opposites, so the clicked one sets the value instead of flipping it.
        if (item == AUTOMATIC_HEIGHT || item == OWN_HEIGHT)
            control.resautoy = item == AUTOMATIC_HEIGHT;
        if (item == FIRST_RENDERER || item == FIRST_RENDERER + 1)
            vn_prevRenderer = item - FIRST_RENDERER + VN_PREVIEW_BUILT_IN;
        showSwitches(dialog);
        if (item == DRAG_REGION)
            dragRegion(dialog);
    }
    // store reads the fields, so it runs before the dialog is closed.
    store(dialog);
    VN_dialogClose(dialog);
    if (control.dobkcull != formerSides)
        relightViews();
}
