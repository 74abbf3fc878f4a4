// The smaller dialogs of the render setup: each is a table of what its items hold

#include <stdlib.h>

#include <algorithm>
#include <array>

#include "core/dialog/dialog.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/render/subregion.h"
#include "editor/render/setup/parts.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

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
    const vn_RecordField fields[] = {
        {5, &control.rtdepth},  {7, &control.tpleaf},    {9, &control.maxtd},     {11, &control.timestat},
        {12, &control.memstat}, {13, &control.treestat}, {15, &control.dobkcull}, {16, &control.finframe},
        {17, &control.zinfo},   {18, &control.dotabs}};
    static bool isBuiltIn;
    isBuiltIn = kind == VN_RENDER_BUILT_IN;
    return vn_runRecordDialog(9210, fields, [](__VN_Dialog *dialog) {
        for (int item = 5; item <= 18; ++item)
            VN_setStateGhost(dialog, item, !isBuiltIn);
    });
}

static void greyMethods(__VN_Dialog *dialog)
{
    grey(dialog, std::array{3, 5, 8, 10, 14, 17}, !vn_itemIsOn(dialog, 18));
}

int vn_antialiasDialog(int32_t *active)
{
    control.sampling = std::max<int16_t>(control.sampling, 2);
    const vn_RecordField fields[] = {{18, active},
                                     {3, &control.antalias, VN_CHOICE, VN_ANTIALIAS_FIXED},
                                     {8, &control.antalias, VN_CHOICE, VN_ANTIALIAS_ADAPTIVE},
                                     {17, &control.antalias, VN_CHOICE, VN_ANTIALIAS_HARDWARE},
                                     {5, &control.sampling},
                                     {10, &control.maxlevel},
                                     {14, &control.divthres}};
    const int accepted = vn_runRecordDialog(9220, fields, greyMethods);
    control.sampling = std::clamp<int16_t>(control.sampling, 2, 5);
    return accepted;
}

int vn_ditherDialog()
{
    const vn_RecordField fields[] = {{3, &control.dither}, {5, &control.noise}, {6, &control.noiseamt}};
    return vn_runRecordDialog(9230, fields, [](__VN_Dialog *dialog) {
        VN_setStateGhost(dialog, 5, !vn_itemIsOn(dialog, 3));
        grey(dialog, std::array{6, 7, 8}, !vn_itemIsOn(dialog, 3) || !vn_itemIsOn(dialog, 5));
    });
}

int vn_blurDialog()
{
    const vn_RecordField fields[] = {{3, &control.motnblur}, {5, &control.rwshtspd}, {7, &control.rwminmov}};
    return vn_runRecordDialog(9240, fields);
}

int vn_fieldsDialog()
{
    const vn_RecordField fields[] = {
        {3, &control.onfields}, {5, &control.firstfld, VN_CHOICE, 0}, {6, &control.firstfld, VN_CHOICE, 1}};
    return vn_runRecordDialog(9250, fields);
}

int vn_renderSwitchesDialog()
{
    const vn_RecordField fields[] = {{3, &control.do2dtxt},
                                     {4, &control.do3dtxt},
                                     {5, &control.doreflct},
                                     {6, &control.dorefrct},
                                     {7, &control.doshadow}};
    const int accepted = vn_runRecordDialog(9260, fields);
    control.dotxt = control.do2dtxt || control.do3dtxt;
    return accepted;
}

void vn_dialogIncrustation()
{
    VN_Incrust &text = VN_incrust;
    const vn_RecordField fields[] = {
        {2, &text.enabled},
        {4, &text.corner, VN_CHOICE, VN_INCRUST_TOP_LEFT},
        {5, &text.corner, VN_CHOICE, VN_INCRUST_TOP_RIGHT},
        {6, &text.corner, VN_CHOICE, VN_INCRUST_BOTTOM_LEFT},
        {7, &text.corner, VN_CHOICE, VN_INCRUST_BOTTOM_RIGHT},
        {9, &text.paint, VN_CHOICE, VN_INCRUST_WHITE},
        {10, &text.paint, VN_CHOICE, VN_INCRUST_BLACK},
        {11, &text.paint, VN_CHOICE, VN_INCRUST_WHITE_ON_BLACK},
        {12, &text.paint, VN_CHOICE, VN_INCRUST_BLACK_ON_WHITE},
    };
    enum { EXIT = 1 };
    __VN_Dialog *dialog = VN_dialogOpen(9875);
    if (!dialog)
        return;
    vn_recordShow(dialog, fields);
    VN_dialogDraw(dialog);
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
    const VN_RenControl former = control;
    const int accepted = vn_runDialog(
        9201,
        [=](__VN_Dialog *dialog) {
            const float parts[] = {control.lftsfo, control.botsfo, 1 - control.rgtsfo, 1 - control.topsfo};
            for (int i = 0; i < 4; ++i)
                VN_setTexed(dialog, 35 + i, std::to_string(parts[i] * 100).c_str());
            vn_subregionPctFieldsUpdate(dialog, width, height, 0);
        },
        [=](__VN_Dialog *dialog, int item) {
            if (item != vn_dialogTyped(dialog)) // only the cursor has moved
                return;
            if (item <= 33)
                vn_subregionPixFieldsUpdate(dialog, width, height);
            else
                vn_subregionPctFieldsUpdate(dialog, width, height, 0);
        },
        [=](__VN_Dialog *dialog) { vn_subregionPctFieldsUpdate(dialog, width, height, 1); });
    if (!accepted) {
        control.lftsfo = former.lftsfo;
        control.rgtsfo = former.rgtsfo;
        control.topsfo = former.topsfo;
        control.botsfo = former.botsfo;
    }
    return accepted;
}

// ---- External ray tracer ----

int vn_tracerAntialiasDialog()
{
    const vn_RecordField fields[] = {{17, &tracer.mrantali},
                                     {3, &tracer.mradapt},
                                     {7, &tracer.mrcontrr},
                                     {10, &tracer.mrcontrg},
                                     {13, &tracer.mrcontrb},
                                     {18, &tracer.mrminsmp},
                                     {20, &tracer.mrmaxsmp},
                                     {23, &tracer.mrfiltt, VN_CHOICE, 1},
                                     {24, &tracer.mrfiltt, VN_CHOICE, 2},
                                     {25, &tracer.mrfiltt, VN_CHOICE, 4},
                                     {26, &tracer.mrfiltt, VN_CHOICE, 8},
                                     {28, &tracer.mrfiltw},
                                     {30, &tracer.mrfilth}};
    return vn_runRecordDialog(7788, fields, [](__VN_Dialog *dialog) {
        for (int item = 4; item <= 16; ++item)
            VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, 3));
        grey(dialog, std::array{28, 30}, vn_itemIsOn(dialog, 23));
    });
}

int vn_tracerBlurDialog()
{
    const vn_RecordField fields[] = {{3, &tracer.mrmotblr}, {5, &tracer.mrshtspd}};
    return vn_runRecordDialog(
        7789, fields, [](__VN_Dialog *dialog) { VN_setStateGhost(dialog, 5, !vn_itemIsOn(dialog, 3)); });
}

// ---- Rendered views ----

VN_GraphicProps *vn_glRenderProps()
{
    static VN_GpropsGbl shared;
    static VN_GraphicProps props = [] {
        VN_GraphicProps made = {};
        VN_GpropsInit(&made);
        shared = VN_GPROPS; // the views keep their own
        made.glbVar = &shared;
        made.texture.active = !getenv("VN_GL_RENDER_TXT_OFF");
        made.texture.selected = 0;
        return made;
    }();
    return &props;
}
