// Updates open dialogs during animation: texts and check boxes for animated parameters show the values of the current
// frame.

#include <algorithm>
#include <string>
#include <utility>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/dialog/items.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/light.h"
#include "core/opensyst/custom_dialog.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "dialogs/material_editor.h"
#include "dialogs/solid_texture_3d.h"
#include "dialogs/texture_file_2d.h"
#include "dialogs/trim_nurbs_surface.h"
#include "editor/matter/light.h"
#include "editor/render/atmosphere_dialogs.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/numbers.h"
#include "platform/gl/gl.h"

// Only the four dialogs listed here get their hook called. A `changeHook` set on any other dialog
// is ignored by this function.
void vn_dialogChangeHook(__VN_Dialog *dialog)
{
    static constexpr int numbers[] = {dialogs::trim_nurbs_surface::DIALOG, dialogs::material_editor::DIALOG,
                                      dialogs::texture_file_2d::DIALOG, dialogs::solid_texture_3d::DIALOG};
    const bool follows =
        std::find(std::begin(numbers), std::end(numbers), dialog->number) != std::end(numbers);
    if (follows && dialog->changeHook)
        dialog->changeHook(dialog);
}

// ---- Parameters

namespace
{

// The element whose parameters a dialog shows, with the chapter whose id the parameter lookup
// needs. A null `elem` means that the dialog has nothing to look up, and refresh() then leaves it
// alone.
struct Source {
    __VN_Elem *elem = nullptr;
    VN_ChapKind chapter = VN_CHAP_MODELS;
};

// A default Value (0, not animated) also stands for a parameter that can't be read, so its item
// keeps what it shows.
struct Value {
    float number = 0;
    bool isAnimated = false; // true: the parameter has a curve or an expression
};

} // namespace

// Translates the kind of the dialog's source into an element and its chapter. An unlisted kind or
// a null source gives an empty Source.
static Source sourceOf(const __VN_Dialog *dialog)
{
    // Lamps and the sun share the chapter of lights, so two kinds lead to VN_CHAP_LIGHTS.
    static constexpr std::pair<VN_DialogSource, VN_ChapKind> kinds[] = {
        {VN_SOURCE_MODEL, VN_CHAP_MODELS},         {VN_SOURCE_CAMERA, VN_CHAP_CAMERAS},
        {VN_SOURCE_LIGHT, VN_CHAP_LIGHTS},         {VN_SOURCE_SUN, VN_CHAP_LIGHTS},
        {VN_SOURCE_MATERIAL, VN_CHAP_MATERIALS},   {VN_SOURCE_TEXTURE2D, VN_CHAP_TEXTURES2D},
        {VN_SOURCE_TEXTURE3D, VN_CHAP_TEXTURES3D},
    };
    // Settings belong to the scene, so the element comes from the scene. `dialog->source` only has
    // to be set here; its content isn't used.
    if (dialog->source && dialog->sourceKind == VN_SOURCE_SETTINGS)
        return {VN_edGetElemFromScene(nullptr), VN_CHAP_SCENES};
    for (const auto &[kind, chapter] : kinds)
        if (dialog->source && dialog->sourceKind == kind)
            return {vn_elementOf(dialog->source, VN_cid.id[chapter]), chapter};
    return {};
}

// Reads one parameter of the element and finds out whether anything animates it.
static Value valueOf(const Source &source, int fcvType)
{
    const VN_FcvAccessInfo access = {1, 0, 0};
    const vn_Parameter parameter =
        vn_edFindParameter(source.elem, VN_cid.id[source.chapter], fcvType, &access, /*customName=*/nullptr);
    VN_AttributeValue value = {};
    if (!vn_parameterGet(parameter, &value))
        return {};
    // A parameter without a curve can still be driven by an expression, which is looked up only if
    // there is no curve.
    return {VN_getAttrValInFloat(&value),
            parameter.fcv || VN_edExprRelGetFromFcvID(vn_currentDict(), source.elem, fcvType)};
}

// The dialog shows colours in the model that the user chose. Except in RGB, an animated red changes all three numbers.
static Value componentOf(const Source &source, int fcvType, int red, int model)
{
    // The types of red, green and blue must follow each other, and `fcvType` must be one of these
    // three, since `fcvType - red` is used as an index from 0 to 2. valueShown() checks this
    // before it calls.
    const Value values[] = {valueOf(source, red), valueOf(source, red + 1), valueOf(source, red + 2)};
    const Value &own = values[fcvType - red];
    if (model == VN_COLOUR_RGB)
        return own;
    VN_RGBA shown = {};
    // A conversion needs all three components, even though only one is returned. For `fcvType ==
    // red + 2` the result is the third number of the converted colour.
    VN_colorConvert({values[0].number, values[1].number, values[2].number, 0}, VN_COLOUR_RGB, &shown, model);
    const float components[] = {shown.red, shown.green, shown.blue};
    return {components[fcvType - red], values[0].isAnimated || values[1].isAnimated || values[2].isAnimated};
}

// Returns the number as the dialog displays it: colours pass through the user's colour model, all
// other parameters are read directly.
static Value valueShown(const Source &source, int fcvType)
{
    const auto isOf = [fcvType](int red) { return fcvType >= red && fcvType < red + 3; };
    if (isOf(VN_FCV_LIGHT_COLOUR_RED))
        return componentOf(source, fcvType, VN_FCV_LIGHT_COLOUR_RED, VN_lightGetColMode());
    // Fade and fog colours share one colour model, which is separate from that of lights.
    for (const int red : {VN_FCV_FADE_COLOUR_RED, VN_FCV_FOG_COLOUR_RED})
        if (isOf(red))
            return componentOf(source, fcvType, red, VN_depGetColMode());
    return valueOf(source, fcvType);
}

// The editors of materials and 3D textures use one set of sliders for several colours, and update it themselves.
static bool isOfSelector(int fcvType)
{
    // Both tests cover a whole range of types, ends included, so they depend on the order of the
    // enumerators. A colour type added outside these ranges would be overwritten by refreshItem().
    return (fcvType >= VN_FCV_MATERIAL_AMBIENT_RED && fcvType <= VN_FCV_MATERIAL_SPECULAR_BLUE) ||
           (fcvType >= VN_FCV_TEXTURE3D_COLOUR1_RED && fcvType <= VN_FCV_TEXTURE3D_COLOUR5_BLUE);
}

// ---- Items

static void refreshItem(__VN_Dialog *dialog, int item, const Source &source)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const auto *edit = vn_dataOf<VN_TextEdit>(scroll);
    const auto *box = vn_dataOf<VN_CheckData>(scroll);
    // Text fields and check boxes carry the type of their parameter in `frame`. Other items, and
    // those with 0 there, have no parameter and are skipped below.
    const int fcvType = edit ? edit->frame : box ? box->frame : 0;
    if (!fcvType || !scroll->visible || scroll->state != VN_STATE_ACTIVE || isOfSelector(fcvType))
        return;

    const Value value = valueShown(source, fcvType);
    // Without a curve or an expression the item isn't written, so a number that the user has typed
    // there survives a change of frame.
    if (!value.isAnimated)
        return;
    // A text gets six decimals, such as "0.500000". A check box takes the whole part of the
    // number, so a curve passing through 0.7 still gives 0.
    if (edit)
        VN_setTexed(dialog, item, std::to_string(value.number).c_str());
    else
        VN_setStateItem(dialog, item, int(value.number));
}

// Chooses how a dialog is updated: effects and the sun have their own ways, all others go through
// their items one by one.
static void refresh(__VN_Dialog *dialog)
{
    // This test comes before sourceOf(), since an effect's source is a VN_CustomDialog with its
    // own set of values and not an element.
    if (dialog->number == VN_DIALOG_EFFECT) {
        if (auto *effect = static_cast<VN_CustomDialog *>(dialog->source))
            VN_cusDialogSetAnimatedValues(dialog, &effect->values, VN_frameCurrent);
        return;
    }
    const Source source = sourceOf(dialog);
    if (!source.elem)
        return;
    // For the sun only the animated time matters. Its items are set from the light as a whole, and
    // the loop below is not reached.
    if (dialog->sourceKind == VN_SOURCE_SUN) {
        if (valueOf(source, VN_FCV_SUN_TIME).isAnimated)
            VN_sunPutTime(dialog, static_cast<light *>(dialog->source));
        return;
    }
    for (int item = 1; item <= dialog->nitems; ++item)
        refreshItem(dialog, item, source);
}

void VN_dialogUpdateFcv()
{
    // The list is walked from its end to its start, and vn_dialogsShowChanges() runs once after
    // all dialogs have their new values.
    const std::vector<__VN_Dialog *> dialogs = vn_dialogsShown();
    std::for_each(dialogs.rbegin(), dialogs.rend(), refresh);
    vn_dialogsShowChanges();
    if (VN_sysid > 0)
        gl::winset(VN_sysid);
}
