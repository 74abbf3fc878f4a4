// The value fields of the control panel: scale, rotation and position of the selection, or of its tagged points. If the
// selected objects differ, the field shows the first object's value with a mark.

#include <algorithm>
#include <functional>
#include <string.h>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/matrix.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/main_window.h"

// What the fields show, one row each for scale, rotation and translation, with the axes as
// columns. Scale starts at 1, the others at 0.
static PanelValue values[3][3] = {{{1, "", false}, {1, "", false}, {1, "", false}}, {}, {}};

static PanelValue *valueOf(int group, int control)
{
    // Null for other groups and for controls outside 0 to 2; the callers in this file test for it.
    return isTransformGroup(group) && control >= 0 && control < 3 ? &values[group - VN_GROUP_SCALE][control]
                                                                  : nullptr;
}

const PanelValue *panelValue(int group, int control)
{
    return valueOf(group, control);
}

float vn_get_ctrl_values(int group, int axis)
{
    const PanelValue *value = valueOf(group, axis);
    return value ? value->value : 0;
}

// Returns up to four decimals, in at most 8 characters unless the digits before the point need more
static std::string formatted(float value)
{
    char text[64];
    // Values that would round to zero are replaced by 0.0, which also drops their sign. The
    // longest float has 39 digits before the point, so the buffer has room for it.
    snprintf(text, sizeof text, "%.4f", std::fabs(value) < 0.00005f ? 0.0 : double(value)); // no "-0.0000"
    // The decimal sign may be a comma, depending on the locale.
    const size_t point = strcspn(text, ".,");
    // Cuts without rounding: "1234.5679" becomes "1234.567". Digits before the point are never
    // cut, so "123456792.0000" becomes "123456792". For shorter texts this writes behind their
    // end, but still within the buffer.
    text[std::max<size_t>(8, point)] = '\0';
    const size_t length = strlen(text);
    // A cut right after the point, as in "1234567.", drops the point as well.
    if (length == point + 1)
        text[point] = '\0';
    return text;
}

void VN_controlSetStr(int group, int control, const char *text)
{
    VN_Group *controlGroup = findGroup(VN_activeCanvas, PanelOrder::SECOND,
                                       [&](const VN_Group &each) { return each.id == group; });
    if (!controlGroup || !text || control < 0 || control >= controlGroup->count)
        return;
    VN_Control &field = controlGroup->controls[control];
    if (field.kind != VN_CONTROL_LABEL && field.kind != VN_CONTROL_VALUE)
        return;

    // Text and number are stored before drawing and even without a main window, so
    // vn_get_ctrl_values can return the number in either case.
    if (PanelValue *value = valueOf(group, control)) {
        value->text = text;
        value->value = vn_textToFloat(text + strspn(text, " "));
    }
    if (hasMainWindow()) {
        const OnWholeScreen window;
        drawFieldText(*controlGroup, field, text);
    }
}

void VN_controlSet(int cell, float value)
{
    // Relies on the order of VN_SuperCell: VN_CELL_ROTATE_Z is 5, which gives the second group (5
    // / 3 = 1) and the axis z (5 % 3 = 2).
    if (cell >= VN_CELL_SCALE_X && cell <= VN_CELL_TRANSLATE_Z)
        VN_controlSetStr(VN_GROUP_SCALE + cell / 3, cell % 3, formatted(value).c_str());
}

// ---- The values of the selection ----

namespace
{
// selectedPlacement compares this as nine floats in a row, in the order of the panel's cells.
// Adding or reordering members would break that. The defaults remain wherever an object has no
// such value.
struct Placement {
    VN_Vector scaling = {1, 1, 1}, rotation = {}, position = {};
};
} // namespace

static bool placementOfTexture(__VN_Model *model, Placement &placement)
{
    const __VN_LclMap *texture = VN_modelGetCurrentTexture(model);
    if (!texture)
        return false;
    // Without VN_shwSup, the texture has just two scales and two offsets, and the third field
    // shows 0.
    if (VN_shwSup)
        placement = {texture->scal, texture->rot, texture->trans};
    else
        placement = {
            {texture->uScale, texture->vScale, 0}, texture->rot, {texture->uOffset, texture->vOffset, 0}};
    return true;
}

static bool placementOfModel(__VN_Model *model, Placement &placement)
{
    switch (VN_glbManip.target) {
    case VN_MANIP_TXT:
        return placementOfTexture(model, placement);
    case VN_MANIP_OBJ:
    case VN_MANIP_CTR:
        placement = {VN_displayModelScal(model, /*show=*/0), VN_displayModelRot(model, /*show=*/0),
                     VN_displayModelTrans(model, /*show=*/0)};
        return true;
    case VN_MANIP_TAG:
        // Tagged points have a position but no scale or rotation, which stay at 1 and 0. A model
        // without tagged points counts as having no values.
        if (!VN_objectIsTagged(model))
            return false;
        placement.position = vn_middleOfTagged(model);
        return true;
    default:
        break;
    }
    VN_modelState(model, &placement.scaling, &placement.rotation, &placement.position);
    return true;
}

static bool placementOfNode(const __VN_GrafNode *node, Placement &placement)
{
    switch (node->type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL: {
        // The other models of a selected branch move with its head.
        __VN_Model *model = vn_modelOf(node);
        return !(model->father && node->selected == VN_SELECTED_MEMBER) && placementOfModel(model, placement);
    }
    case VN_GRAF_WAVE: {
        __VN_Model *icon = VN_waveGetIconModel(vn_waveOf(node));
        if (icon)
            VN_modelState(icon, &placement.scaling, &placement.rotation, &placement.position);
        return icon != nullptr;
    }
    case VN_GRAF_CAMERA: {
        VN_Camera *camera = vn_cameraOf(node);
        float matrix[4][4];
        VN_camMat(camera, matrix);
        VN_matrixExtractYawPitchRoll(matrix, &placement.rotation);
        placement.position = camera->position;
        return true;
    }
    case VN_GRAF_CAMERA_INTEREST:
        placement.position = vn_cameraOf(node)->interest;
        return true;
    case VN_GRAF_SPOT:
    case VN_GRAF_SPOT_INTEREST:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE: {
        light *source = vn_lightOf(node);
        // The call delivers scale and rotation for each kind of light, but the scale is dropped
        // and the rotation is used for spots alone.
        VN_Vector scaling, rotation = {};
        VN_getLigTransformations(source, &scaling, &rotation, &placement.position);
        if (node->type == VN_GRAF_SPOT || node->type == VN_GRAF_SPOT_INTEREST)
            placement.rotation = rotation;
        // Must come after the rotation of the spot, which the area's rotation replaces while the
        // area is selected.
        if (source->area && (node->type == VN_GRAF_SPOT || node->type == VN_GRAF_POINT)) {
            placement.scaling = source->areaScaling;
            if (source->areaSelected)
                placement.rotation = source->areaRotation;
        }
        if (node->type == VN_GRAF_SPOT_INTEREST)
            placement.position = source->interest;
        return true;
    }
    // Has values, but just the defaults: scale 1, rotation and position 0.
    case VN_GRAF_SUN:
        return true;
    default:
        return false;
    }
}

static const VN_GrafList *listOf(int index)
{
    return index >= 0 && index < int(VN_grafLists.size()) ? &VN_grafLists[size_t(index)] : nullptr;
}

static bool isShownAndSelected(const __VN_GrafNode *node)
{
    // Cameras count even while they are hidden; other nodes must be visible.
    const bool isCamera = vn_kindOfNode(node->type) == VN_CHAP_CAMERAS;
    return node->selected != VN_SELECTED_NOT && (node->display != VN_SHOW_HIDDEN || isCamera);
}

// Finds the values of the first selected object, and which of them differ between the objects. Returns 0 if no object
// has values
static int selectedPlacement(Placement &first, bool differs[9])
{
    const VN_GrafList *list = listOf(VN_mdlPers ? VN_mdlPers->grafList : VN_procData->grafIndex);
    const VN_GrafList *current = listOf(VN_procData->grafIndex);
    const bool isMultiSelect = current && current->multiSelect;
    int objects = 0;
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        // Once all nine values differ, further objects can't change the result. The returned
        // number is then too low, but the caller just tests whether it is above 0.
        if (std::all_of(differs, differs + 9, std::identity()))
            break;
        Placement placement;
        // Without multiple selection, the last selected node alone counts, even if others are
        // still marked as selected.
        if (!isShownAndSelected(node) || (!isMultiSelect && node != list->lastSelected) ||
            !placementOfNode(node, placement))
            continue;
        if (objects++ == 0) {
            first = placement;
            continue;
        }
        const auto *a = reinterpret_cast<const float *>(&first),
                   *b = reinterpret_cast<const float *>(&placement);
        // Compares exactly, so a difference too small for the four decimals shown also sets the
        // mark. Positions that differ in x set differs[6].
        for (int i = 0; i < 9; ++i)
            differs[i] |= a[i] != b[i];
    }
    return objects;
}

static bool hasSelectedCurves()
{
    const __VN_Grafport *view = VN_windowCamActive(VN_VIEW_FCURVES);
    const VN_GrafList *list = view ? listOf(view->grafList) : nullptr;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT)
            return true;
    return false;
}

void VN_refreshAllControls()
{
    if (!VN_activeCanvas)
        return;

    Placement placement;
    bool differs[9] = {};
    bool hasValues = selectedPlacement(placement, differs) > 0;
    // If no object has values but curves are selected, the fields show scale 1, rotation 0 and
    // position 1 instead of dots.
    if (!hasValues && hasSelectedCurves()) {
        placement.position = {1, 1, 1};
        hasValues = true;
    }
    constexpr float DEGREES = 57.29577951f;
    // The rotations are held in radians and shown in degrees: 1.5708 becomes about 90.
    const VN_Vector rotation = {placement.rotation.x * DEGREES, placement.rotation.y * DEGREES,
                                placement.rotation.z * DEGREES};
    const VN_Vector *const rows[] = {&placement.scaling, &rotation, &placement.position};
    for (int cell = 0; cell < 9; ++cell) {
        const VN_Vector &row = *rows[cell / 3];
        const float value = cell % 3 == 0 ? row.x : cell % 3 == 1 ? row.y : row.z;
        const std::string text = hasValues ? formatted(value) : "  ...";
        PanelValue &shown = values[cell / 3][cell % 3];
        // Redraws a field only if its mark or its text has changed. The exchange stands first so
        // that the new mark is stored in any case, and before the field is drawn. The text is
        // stored by VN_controlSetStr; if that finds no such field, the text still differs and is
        // tried again at the next refresh.
        if (std::exchange(shown.differs, differs[cell]) != differs[cell] || shown.text != text)
            VN_controlSetStr(VN_GROUP_SCALE + cell / 3, cell % 3, text.c_str());
    }
}
