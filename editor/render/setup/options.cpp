// The smaller dialogs of the render setup. Each is described by a table of its items.

#include <stdlib.h>

#include <algorithm>
#include <array>

#include "core/dialog/dialog.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "dialogs/anti_aliasing.h"
#include "dialogs/built_in_renderer_options.h"
#include "dialogs/dither.h"
#include "dialogs/fields.h"
#include "dialogs/incrustation.h"
#include "dialogs/motion_blur.h"
#include "dialogs/rendering_switches.h"
#include "dialogs/sub_region.h"
#include "dialogs/tracer_anti_aliasing.h"
#include "dialogs/tracer_motion_blur.h"
#include "editor/render/setup/parts.h"
#include "editor/render/subregion_fields.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/refresh.h"

// Runs the smaller dialogs of the render settings and builds the properties for rendered views.
// Most dialog functions pair items with the addresses of settings in a table, hand it to
// vn_runRecordDialog, and return its result; a callback greys the items that have no effect at the
// moment. Some functions limit or derive settings once the dialog has returned. The incrustation
// dialog has its own event loop instead, and the sub-region dialog gives vn_runDialog separate
// handlers for showing, typing and accepting.
static VN_RenControl &control = VN_defaultControl;
static VN_MentalRay &tracer = VN_defaultControl.tracer;

template <class Items>
static void grey(__VN_Dialog *dialog, const Items &items, int greyed)
{
    for (const int item : items)
        VN_setStateGhost(dialog, item, greyed);
}

// ---- Built-in renderer ----

int vn_renderOptionsDialog(int kind)
{
    using enum dialogs::built_in_renderer_options::Item;
    const vn_RecordField fields[] = {{RAY_DEPTH, &control.rtdepth},
                                     {LEAF, &control.tpleaf},
                                     {TREE_DEPTH, &control.maxtd},
                                     {TIME, &control.timestat},
                                     {MEMORY, &control.memstat},
                                     {TREE, &control.treestat},
                                     {BACK_FACE_CULLING, &control.dobkcull},
                                     {FINISH_FRAMES, &control.finframe},
                                     {DEPTH_PICTURES, &control.zinfo},
                                     {TAG_PICTURES, &control.dotabs}};
    // Static, so that the lambda can read it without a capture. It is assigned in a statement of
    // its own because an initializer would run on the first call only and keep that call's kind.
    static bool isBuiltIn;
    isBuiltIn = kind == VN_RENDER_BUILT_IN;
    return vn_runRecordDialog(DIALOG, fields, [](__VN_Dialog *dialog) {
        // Walks through the item numbers, so the items from RAY_DEPTH to TAG_PICTURES have to stay
        // consecutive, with nothing between them that should remain usable for other kinds.
        for (int item = RAY_DEPTH; item <= TAG_PICTURES; ++item)
            VN_setStateGhost(dialog, item, !isBuiltIn);
    });
}

static void greyMethods(__VN_Dialog *dialog)
{
    using enum dialogs::anti_aliasing::Item;
    grey(dialog, std::array{BARTLETT, SAMPLING, ADAPTIVE_SUPERSAMPLING, LEVEL, THRESHOLD, HARDWARE},
         !vn_itemIsOn(dialog, ACTIVE));
}

int vn_antialiasDialog(int32_t *active)
{
    using enum dialogs::anti_aliasing::Item;
    // A sampling of 1 is how the render setup stores switched-off anti-aliasing. The dialog starts
    // from at least 2, so that switching it on has an effect.
    control.sampling = std::max<int16_t>(control.sampling, 2);
    const vn_RecordField fields[] = {
        {ACTIVE, active},
        {BARTLETT, &control.antalias, VN_CHOICE, VN_ANTIALIAS_FIXED},
        {ADAPTIVE_SUPERSAMPLING, &control.antalias, VN_CHOICE, VN_ANTIALIAS_ADAPTIVE},
        {HARDWARE, &control.antalias, VN_CHOICE, VN_ANTIALIAS_HARDWARE},
        {SAMPLING, &control.sampling},
        {LEVEL, &control.maxlevel},
        {THRESHOLD, &control.divthres}};
    const bool isAccepted = vn_runRecordDialog(DIALOG, fields, greyMethods);
    // Runs after a cancel too. A typed 9 becomes 5 and a typed 0 becomes 2; the caller has to put
    // back a former value of 1 itself.
    control.sampling = std::clamp<int16_t>(control.sampling, 2, 5);
    return isAccepted;
}

int vn_ditherDialog()
{
    using enum dialogs::dither::Item;
    const vn_RecordField fields[] = {
        {ACTIVE, &control.dither}, {NOISE, &control.noise}, {AMOUNT, &control.noiseamt}};
    return vn_runRecordDialog(DIALOG, fields, [](__VN_Dialog *dialog) {
        // The noise depends on dithering, and its amount on both switches: with dithering on and
        // noise off, NOISE can be clicked while the amount, its arrows and its slider are grey.
        VN_setStateGhost(dialog, NOISE, !vn_itemIsOn(dialog, ACTIVE));
        grey(dialog, std::array{AMOUNT, AMOUNT_ARROWS, AMOUNT_SLIDER},
             !vn_itemIsOn(dialog, ACTIVE) || !vn_itemIsOn(dialog, NOISE));
    });
}

int vn_blurDialog()
{
    using enum dialogs::motion_blur::Item;
    const vn_RecordField fields[] = {
        {ACTIVE, &control.motnblur}, {SHUTTER_SPEED, &control.rwshtspd}, {MOVEMENT, &control.rwminmov}};
    const bool isAccepted = vn_runRecordDialog(DIALOG, fields);
    if (isAccepted) // the least motion is 1 or more, as for hosts
        VN_validRenControlRawMinMove(&control, control.rwminmov);
    return isAccepted;
}

int vn_fieldsDialog()
{
    using enum dialogs::fields::Item;
    const vn_RecordField fields[] = {{ACTIVE, &control.onfields},
                                     {EVEN, &control.firstfld, VN_CHOICE, 0},
                                     {ODD, &control.firstfld, VN_CHOICE, 1}};
    return vn_runRecordDialog(DIALOG, fields);
}

int vn_renderSwitchesDialog()
{
    using enum dialogs::rendering_switches::Item;
    const vn_RecordField fields[] = {{TEXTURES_2D, &control.do2dtxt},
                                     {TEXTURES_3D, &control.do3dtxt},
                                     {REFLECTIONS, &control.doreflct},
                                     {REFRACTIONS, &control.dorefrct},
                                     {SHADOWS, &control.doshadow}};
    const bool isAccepted = vn_runRecordDialog(DIALOG, fields);
    // The common texture switch follows from the two kinds: 2D off and 3D on gives 1, both off
    // gives 0. It is derived on a cancel too, which keeps it in step with them.
    control.dotxt = control.do2dtxt || control.do3dtxt;
    return isAccepted;
}

void vn_dialogIncrustation()
{
    using enum dialogs::incrustation::Item;
    VN_Incrust &text = VN_incrust;
    const vn_RecordField fields[] = {
        {ACTIVE, &text.enabled},
        {TOP_LEFT, &text.corner, VN_CHOICE, VN_INCRUST_TOP_LEFT},
        {TOP_RIGHT, &text.corner, VN_CHOICE, VN_INCRUST_TOP_RIGHT},
        {BOTTOM_LEFT, &text.corner, VN_CHOICE, VN_INCRUST_BOTTOM_LEFT},
        {BOTTOM_RIGHT, &text.corner, VN_CHOICE, VN_INCRUST_BOTTOM_RIGHT},
        {WHITE, &text.paint, VN_CHOICE, VN_INCRUST_WHITE},
        {BLACK, &text.paint, VN_CHOICE, VN_INCRUST_BLACK},
        {WHITE_ON_BLACK, &text.paint, VN_CHOICE, VN_INCRUST_WHITE_ON_BLACK},
        {BLACK_ON_WHITE, &text.paint, VN_CHOICE, VN_INCRUST_BLACK_ON_WHITE},
    };
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    vn_recordShow(dialog, fields);
    VN_dialogDraw(dialog);
    // Starts at 0, which is no item, to enter the loop. Each item is stored as soon as it is
    // clicked, so there is nothing to undo at the end; EXIT also passes through click and store
    // before the loop stops.
    for (int item = 0; item != EXIT;) {
        item = VN_dialogGetEvent(dialog);
        if (item > 0) {
            vn_recordClick(dialog, fields, item);
            vn_recordStore(dialog, fields);
        }
    }
    VN_dialogClose(dialog);
}

int vn_dialogSubregion(int width, int height)
{
    using enum dialogs::sub_region::Item;
    static constexpr vn_SubregionItems items = {{LEFT, BOTTOM, RIGHT, TOP},
                                                {LEFT_PERCENT, BOTTOM_PERCENT, RIGHT_PERCENT, TOP_PERCENT}};
    // Copied before the dialog opens, since a cancel puts the four sides of the region back from
    // here. The other settings in the copy aren't used.
    const VN_RenControl former = control;
    const bool isAccepted = vn_runDialog(
        DIALOG, [=](__VN_Dialog *dialog) { vn_subregionFieldsShow(dialog, items, width, height); },
        [=](__VN_Dialog *dialog, int item) {
            if (item != vn_dialogTypedItem(dialog)) // otherwise only the cursor has moved
                return;
            // The typed group determines the other one. The order of the sides isn't checked yet,
            // because the user may pass through a reversed state: changing left and right from 10
            // and 50 to 60 and 80 gives 60 and 50 in between.
            if (vn_isSubregionPixelField(items, item))
                vn_subregionPixFieldsUpdate(dialog, items, width, height);
            else
                vn_subregionPctFieldsUpdate(dialog, items, width, height, /*checkOrder=*/0);
        },
        [=](__VN_Dialog *dialog) {
            // Now the four values are complete, so their order is checked as well.
            vn_subregionPctFieldsUpdate(dialog, items, width, height, /*checkOrder=*/1);
        });
    if (!isAccepted) {
        control.lftsfo = former.lftsfo;
        control.rgtsfo = former.rgtsfo;
        control.topsfo = former.topsfo;
        control.botsfo = former.botsfo;
    }
    return isAccepted;
}

// ---- External ray tracer ----

int vn_tracerAntialiasDialog()
{
    using enum dialogs::tracer_anti_aliasing::Item;
    const vn_RecordField fields[] = {{ACTIVE, &tracer.mrantali},
                                     {ADAPTIVE, &tracer.mradapt},
                                     {RED, &tracer.mrcontrr},
                                     {GREEN, &tracer.mrcontrg},
                                     {BLUE, &tracer.mrcontrb},
                                     {MIN_SAMPLES, &tracer.mrminsmp},
                                     {MAX_SAMPLES, &tracer.mrmaxsmp},
                                     {NO_FILTER, &tracer.mrfiltt, VN_CHOICE, VN_TRACER_NO_FILTER},
                                     {GAUSS, &tracer.mrfiltt, VN_CHOICE, VN_TRACER_GAUSS},
                                     {BOX, &tracer.mrfiltt, VN_CHOICE, VN_TRACER_BOX},
                                     {TRIANGLE, &tracer.mrfiltt, VN_CHOICE, VN_TRACER_TRIANGLE},
                                     {FILTER_WIDTH, &tracer.mrfiltw},
                                     {FILTER_HEIGHT, &tracer.mrfilth}};
    return vn_runRecordDialog(DIALOG, fields, [](__VN_Dialog *dialog) {
        // Goes by item numbers: everything from RED_LABEL to CONTRAST belongs to adaptive sampling
        // and has to stay consecutive.
        for (int item = RED_LABEL; item <= CONTRAST; ++item)
            VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, ADAPTIVE));
        // Without a filter its width and height mean nothing, so both are greyed while NO_FILTER
        // is chosen.
        grey(dialog, std::array{FILTER_WIDTH, FILTER_HEIGHT}, vn_itemIsOn(dialog, NO_FILTER));
    });
}

int vn_tracerBlurDialog()
{
    using enum dialogs::tracer_motion_blur::Item;
    const vn_RecordField fields[] = {{ACTIVE, &tracer.mrmotblr}, {SHUTTER_SPEED, &tracer.mrshtspd}};
    return vn_runRecordDialog(DIALOG, fields, [](__VN_Dialog *dialog) {
        VN_setStateGhost(dialog, SHUTTER_SPEED, !vn_itemIsOn(dialog, ACTIVE));
    });
}

// ---- Rendered views ----

VN_GraphicProps *vn_glRenderProps()
{
    // Static because `props` keeps a pointer to it for as long as the program runs.
    static VN_GpropsGbl shared;
    // Built on the first call. Later calls return the same object, so settings that are changed
    // through the pointer last from one render to the next.
    static VN_GraphicProps props = [] {
        VN_GraphicProps made = {};
        VN_GpropsInit(&made);
        made.stopFct = VN_stopFunction;
        shared = VN_GPROPS; // a copy, so that the views' settings don't change
        made.glbVar = &shared;
        // Read once, on the first call. Setting the variable to anything, even to an empty text,
        // turns textures off, because getenv returns null only for a variable that isn't set.
        made.texture.active = !getenv("VN_GL_RENDER_TXT_OFF");
        made.texture.selected = 0;
        return made;
    }();
    return &props;
}
