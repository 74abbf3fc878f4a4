// The curves that the user has added to the curve editor.

#include <algorithm>
#include <iterator>
#include <stdio.h>

#include "core/anim/edited_curves.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/question.h"
#include "core/system/status.h"

// ---- Names and colours

// Keeps the parameter's name whole, since its number tells curves of weights apart
void vn_fcurveSetDname(fcurve *fcv, const char *elemName, const char *parameter)
{
    // The element's name is cut to 8 characters and the parameter to 24, so with the point the
    // result has at most 33: "LongElement" and "scale" give "LongElem.scale". An empty element
    // name leaves out the point too. elemName must not be null here, which VN_getFcurveDname
    // checks before it calls.
    if (*elemName)
        snprintf(fcv->name, sizeof fcv->name, "%.8s.%.24s", elemName, parameter);
    else
        snprintf(fcv->name, sizeof fcv->name, "%s", parameter);
}

// Takes the parameter's name from the curve's own element in the animation chapter if it has a
// list node, otherwise from the curve's type.
void VN_getFcurveDname(fcurve *fcv, const char *elemName)
{
    // Cleared first, so that each early return leaves an empty name and not one from an earlier
    // call.
    fcv->name[0] = '\0';
    // A null elemName is a normal case: vn_elemdictSelectElemAnim passes it for an element without
    // a list node, and the curve then stays unnamed.
    if (fcv->type < 0 || fcv->type > VN_FCV_CUSTOM_VALUE || !elemName)
        return;

    VN_ElemDict *dict = vn_currentDict();
    // No dictionary and a curve that isn't in the chapter both give a negative index. elem is then
    // null, and the name of the type is used.
    const int index = dict ? VN_elemdictFindElemByData(dict, chapters::animation, fcv) : -1;
    const __VN_Elem *elem = index < 0 ? nullptr : VN_elemdictGetElem(dict, chapters::animation, index);
    const char *parameter = elem && elem->listNode ? elem->listNode->name : VN_fcvGetNameFromType(fcv->type);
    if (parameter)
        vn_fcurveSetDname(fcv, elemName, parameter);
}

// Second of three consecutive components: y, green
static bool isSecondComponent(int type)
{
    // Must be in ascending order of the enum's values, because binary_search relies on it. A new
    // type goes where its value belongs, not beside related names; otherwise some types would no
    // longer be found and their curves would get the wrong colour.
    static constexpr int types[] = {VN_FCV_MODEL_SCALING_Y,
                                    VN_FCV_MODEL_ROTATION_Y,
                                    VN_FCV_LIGHT_COLOUR_GREEN,
                                    VN_FCV_MATERIAL_AMBIENT_GREEN,
                                    VN_FCV_MATERIAL_DIFFUSE_GREEN,
                                    VN_FCV_MATERIAL_SPECULAR_GREEN,
                                    VN_FCV_FADE_COLOUR_GREEN,
                                    VN_FCV_TEXTURE3D_COLOUR1_GREEN,
                                    VN_FCV_TEXTURE3D_COLOUR2_GREEN,
                                    VN_FCV_TEXTURE3D_COLOUR3_GREEN,
                                    VN_FCV_TEXTURE3D_COLOUR4_GREEN,
                                    VN_FCV_TEXTURE3D_COLOUR5_GREEN,
                                    VN_FCV_TEXTURE3D_SCALING_Y,
                                    VN_FCV_TEXTURE3D_ROTATION_Y,
                                    VN_FCV_TEXTURE3D_TRANSLATION_Y,
                                    VN_FCV_NODE_CURVE_FITTING_SCALING_Y,
                                    VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y,
                                    VN_FCV_BRANCH_CURVE_FITTING_SCALING_Y,
                                    VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Y,
                                    VN_FCV_NODE_SURFACE_FITTING_SCALING_Y,
                                    VN_FCV_NODE_SURFACE_FITTING_ROTATION_Y,
                                    VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Y,
                                    VN_FCV_BRANCH_SURFACE_FITTING_SCALING_Y,
                                    VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_Y,
                                    VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Y,
                                    VN_FCV_MODEL_TRANSLATION_Y,
                                    VN_FCV_CAMERA_POSITION_Y,
                                    VN_FCV_CAMERA_INTEREST_Y,
                                    VN_FCV_LIGHT_POSITION_Y,
                                    VN_FCV_LIGHT_INTEREST_Y,
                                    VN_FCV_WAVE_SCALING_Y,
                                    VN_FCV_WAVE_ROTATION_Y,
                                    VN_FCV_WAVE_TRANSLATION_Y,
                                    VN_FCV_STATIC_FRICTION,
                                    VN_FCV_METABALL_FIELD2,
                                    VN_FCV_FOG_COLOUR_GREEN,
                                    VN_FCV_TEXTURE2D_SUPPORT_ROTATION_Y,
                                    VN_FCV_TEXTURE2D_SUPPORT_SCALING_Y,
                                    VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_Y,
                                    VN_FCV_LINEAR_VELOCITY_Y,
                                    VN_FCV_LINEAR_ACCEL_Y,
                                    VN_FCV_ANGULAR_VELOCITY_Y,
                                    VN_FCV_ANGULAR_ACCEL_Y,
                                    VN_FCV_QUICK_STRETCH_DEFORM2,
                                    VN_FCV_QUICK_STRETCH_DEFORM5,
                                    VN_FCV_QUICK_STRETCH_DEFORM8,
                                    VN_FCV_QUICK_STRETCH_DEFORM11,
                                    VN_FCV_QUICK_STRETCH_SENSITIVITY2,
                                    VN_FCV_QUICK_STRETCH_SENSITIVITY5,
                                    VN_FCV_QUICK_STRETCH_SENSITIVITY8,
                                    VN_FCV_QUICK_STRETCH_SENSITIVITY11};
    return std::binary_search(std::begin(types), std::end(types), type);
}

// Relies on the three components having consecutive type values. VN_FCV_LIGHT_COLOUR_GREEN is in
// the table and gets colour 2. For the type after it, type - 1 is in the table, so it gets colour
// 3. First components and parameters that stand alone get colour 1.
static int componentColour(int type)
{
    if (isSecondComponent(type))
        return VN_fcurveColor2;
    return isSecondComponent(type - 1) ? VN_fcurveColor3 : VN_fcurveColor1;
}

// ---- Curves enter and leave

// The scanner is the line of the current frame.
static void addScanner()
{
    // Ends at an existing scanner, so this can be called after each added curve without giving the
    // list a second line.
    for (const __VN_GrafNode *node : vn_nodes(VN_scngl))
        if (node->type == VN_GRAF_SCANNER)
            return;
    VN_graflistAddData(VN_scngl, nullptr, VN_GRAF_SCANNER, VN_ADD_UNSELECTED);
}

// Doesn't look for an existing node of the curve: VN_fcvScnglAdd does that before it calls, while
// VN_customFcvScnglAdd lets a curve have several. If no node can be made, the curve gets no
// snapshot either.
static void addCurve(fcurve *fcv, int colour, bool select)
{
    __VN_GrafNode *node = VN_graflistAddData(VN_scngl, fcv, VN_GRAF_FCURVE, VN_ADD_UNSELECTED);
    if (!node)
        return;

    // An existing snapshot stays, for example that of a changed curve which VN_fcvScnglClear has
    // left. A new one would overwrite the state to which the user may want to return.
    if (!fcv->aux)
        VN_fcvSnapshot(fcv); // to `aux`, which VN_fcvFreeze frees
    node->colour = colour + VN_select7WM;
    // The node was added unselected. It is selected only on request, and not while the list has
    // multiSelect on or if the curve is hidden.
    if (select && !VN_scngl->multiSelect && fcv->shown)
        VN_selectGrafnode(VN_scngl, node, VN_ONLY_NODE);
    addScanner();
}

// The name is written even if the curve is already in the editor, so a second call brings it up to
// date after a rename. The colour and the selection of the existing node don't change then,
// whatever `select` says.
void VN_fcvScnglAdd(fcurve *fcv, const char *elemName, int select)
{
    if (!fcv || !VN_scngl)
        return;

    VN_getFcurveDname(fcv, elemName);
    if (!VN_findGlData(VN_scngl, fcv, VN_GRAF_FCURVE))
        addCurve(fcv, componentColour(fcv->type), select);
}

void VN_customFcvScnglAdd(fcurve *fcv, const char *name, int select)
{
    if (!fcv || !VN_scngl)
        return;

    // The format "%s" keeps percent signs in the name as plain text, and the size cuts a name that
    // is too long. Null gives an empty name. As the name is in the curve, all nodes of the curve
    // share it.
    snprintf(fcv->name, sizeof fcv->name, "%s", name ? name : "");
    addCurve(fcv, VN_fcurveColor3, select);
}

// A curve of an effect may have several nodes, and all must be removed with it.
void vn_fcvScnglDelete(fcurve *fcv)
{
    if (!fcv || !VN_scngl)
        return;

    // The snapshot is freed once, after the last node has gone, and only if there was a node. A
    // curve that isn't in the editor therefore keeps the snapshot that VN_fcvScnglClear may have
    // left.
    bool found = false;
    while (__VN_GrafNode *node = VN_findGlData(VN_scngl, fcv, VN_GRAF_FCURVE)) {
        vn_graflistDropGrafnode(VN_scngl, node);
        found = true;
    }
    if (found)
        VN_fcvFreeze(fcv);
}

// Ignores the number and returns the curve even if it wasn't in the editor. Given to
// VN_modelAFunction, it takes the curves of a model and its parts out of the editor.
fcurve *VN_fcvScnglBDelete(fcurve *fcv, float)
{
    vn_fcvScnglDelete(fcv);
    return fcv;
}

// Changed curves keep their snapshots, since the user may want to return to them.
void VN_fcvScnglClear()
{
    if (!VN_scngl)
        return;

    // Starts again from the first node each time, since the node just handled has left the list.
    // The scanner is dropped like the curves and has to be added again after the loop.
    while (__VN_GrafNode *node = VN_scngl->first) {
        fcurve *fcv = vn_curveOf(node);
        // Compared before the node is dropped. A snapshot that equals its curve holds nothing to
        // return to, so it is freed; addCurve takes a new one when the curve comes back.
        if (fcv && fcv->aux && VN_fcvEqual(fcv, fcv->aux))
            VN_fcvFreeze(fcv);
        vn_graflistDropGrafnode(VN_scngl, node);
    }
    addScanner();
}

// ---- What is selected

fcurve *vn_getSelectedFcurvePointer()
{
    __VN_GrafNode *node = nullptr;
    // A missing editor counts as nothing selected, so it leads to the status message and not to
    // the dialog. `node` is used only when the count is 1, so it can't be one of several
    // candidates.
    const int count = VN_scngl ? VN_graflistTypeCount(VN_scngl, VN_GRAF_FCURVE, VN_GRAF_ANY, &node) : 0;
    if (count > 1) {
        VN_dialogRequest("This button does not work when", "many items are selected.",
                         "Please select only one.", "Ok");
        return nullptr;
    }
    if (count == 0 || !node || !node->data) {
        VN_displayStatusError("No selected fcurve");
        return nullptr;
    }
    return vn_curveOf(node);
}
