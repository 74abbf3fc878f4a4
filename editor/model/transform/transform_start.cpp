// Starts a transformation: by the mouse in a view, by numbers typed into a dialog, or by one number of the control
// panel. The mode box determines the target.

#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/temporary_value.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/one_step.h"

static void transform(__VN_Grafport *view, int kind, int target, int group, const VN_Vector *typed,
                      char operation)
{
    using Objects = void (*)(__VN_Grafport *, int, int, const VN_Vector *, char);
    using Parts = void (*)(__VN_Grafport *, int, const VN_Vector *, char);
    static const Objects objects[] = {VN_doScal, VN_doRot, VN_doTrans};
    static const Parts tags[] = {VN_tagScal, VN_tagRot, VN_tagTrans};
    static const Parts textures[] = {VN_txtScal, VN_txtRot, VN_txtTrans};
    if (!isTransformGroup(kind))
        return;

    switch (target) {
    case VN_MANIP_OBJ:
    case VN_MANIP_CTR:
        return objects[kind - VN_GROUP_SCALE](view, group, target == VN_MANIP_CTR, typed, operation);
    case VN_MANIP_TAG:
        return tags[kind - VN_GROUP_SCALE](view, group, typed, operation);
    case VN_MANIP_TXT:
        return textures[kind - VN_GROUP_SCALE](view, group, typed, operation);
    case VN_MANIP_POL:
        // The command counts the kinds in the opposite order, and asks for numbers itself.
        if (typed)
            vn_warnUser("For polygons, click the corner above the field.");
        else
            VN_polyTransform(view, group, VN_GROUP_TRANSLATE - kind);
        return;
    }
}

std::string vn_transformationName(int kind)
{
    static constexpr const char *changes[] = {"scaling of ", "rotation of ", "move of "};
    const int target = VN_glbManip.target;
    const char *what = target == VN_MANIP_TAG   ? "tagged points"
                       : target == VN_MANIP_TXT ? "a texture"
                       : target == VN_MANIP_POL ? "polygons"
                                                : nullptr;
    return what && kind >= VN_GROUP_SCALE && kind <= VN_GROUP_TRANSLATE
               ? std::string(changes[kind - VN_GROUP_SCALE]) + what
               : "";
}

void VN_srtHandle(__VN_Grafport *view, int target, int group)
{
    if (VN_activeCanvas && VN_activeCanvas->transformOn)
        transform(view, VN_activeCanvas->transformGroup, target, group, /*typed=*/nullptr,
                  /*operation=*/'\0');
}

// Objects of the scene take precedence over the curves of the f-curve editor.
static __VN_Grafport *viewOfSelection()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT)
            return VN_mdlPers;
    return VN_windowCamActive(VN_VIEW_FCURVES);
}

void vn_typeTransformation(int kind)
{
    const TemporaryValue typed(VN_glbManip.inputKind, VN_INPUT_TYPED);
    __VN_Grafport *view = viewOfSelection();
    // A held key calls this while the program is still reading events, so the undo step is opened here.
    vn_asOneStep(vn_transformationName(kind), [&] {
        transform(view ? view : VN_mdlPers, kind, VN_glbManip.target, VN_ALL_AXES, /*typed=*/nullptr,
                  /*operation=*/'\0');
    });
}

void VN_numericSrtHandle(int kind)
{
    vn_typeTransformation(kind);
    VN_superModeOff(/*refresh=*/1);
    VN_modeBoxRefresh();
}

void VN_directSrtHandle(int kind, int axis, float value, char op)
{
    __VN_Grafport *view = viewOfSelection();
    if (!view || axis < 0 || axis > 2)
        return;
    // Angles are typed in degrees. With an op, the functions that calculate with the old value convert the number
    // themselves.
    if (kind == VN_GROUP_ROTATE && !op)
        value *= 0.0174532925f;
    const float neutral = kind == VN_GROUP_SCALE ? 1.0f : 0.0f;
    const VN_Vector typed = {axis == 0 ? value : neutral, axis == 1 ? value : neutral,
                             axis == 2 ? value : neutral};
    vn_asOneStep(vn_transformationName(kind),
                 [&] { transform(view, kind, VN_glbManip.target, axis + 1, &typed, op); });
}
