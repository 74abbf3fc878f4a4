// Merges two open splines into a new one, which has the clusters of both. The originals aren't changed.

#include <algorithm>
#include <cmath>
#include <memory>

#include "core/deform/cluster.h"
#include "core/deform/point_remap.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/merge_splines.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

namespace
{
// The values serve both as choices in the dialog and as the method given to VN_bezierMerge, which
// is called for all but BLEND.
enum Method : int { SEGMENT, APPEND, MOVE, BLEND };

// Lets a unique_ptr release splines through their own dispose function, which wants the address of
// a pointer. Here that is the address of the parameter.
struct SplineDelete {
    void operator()(VN_Spline *spline) const { VN_splineDispose(&spline); }
};
using SplinePtr = std::unique_ptr<VN_Spline, SplineDelete>;

// A copy of one of the two curves, in the world
struct Half {
    // Not owned: this is the user's model, which stays in the scene.
    __VN_Model *model;
    SplinePtr own, bezier;
    // Gives for each old point number the one in the merged spline. It starts as the identity and
    // is filled during the merge. The destructor frees it, which is why a Half cannot be copied.
    int *newIndexes;

    explicit Half(__VN_Model *model)
        : model(model), own(VN_splineCopy(static_cast<VN_Spline *>(model->definition))),
          newIndexes(VN_indexModifAllocate(model, VN_IMODIF_IDENTITY))
    {
        // Both halves must be in the same space to be joined. The Bezier curve is made afterwards,
        // so it is in the world as well. It can be null, which the caller tests.
        VN_splineMultiplyDefinition(own.get(), model->latdep->gmat);
        bezier.reset(VN_splineConvertToBezier(own.get()));
    }
    Half(const Half &) = delete;
    ~Half() { VN_indexModifFree(&newIndexes); }

    // Whether the Bezier curve lacks the first and last key, which don't lie on the curve
    bool dropsEndKeys() const
    {
        return own->type == VN_SPLINETYPE_BSPLINE || own->type == VN_SPLINETYPE_CARDINAL;
    }
    void unmapEndKeys()
    {
        // The merge numbered the keys of the shorter Bezier curve, so the entries move up by one
        // and the two end keys get -1. With five keys, 0 1 2 in the first three places become -1 0
        // 1 2 -1.
        if (!newIndexes || !dropsEndKeys())
            return;
        const int count = own->nbKey;
        std::copy_backward(newIndexes, newIndexes + count - 1, newIndexes + count);
        newIndexes[0] = newIndexes[count - 1] = -1;
    }
    kluster *copyClusters(const char *warning, bool isConverted)
    {
        // Cluster animation is given up, with a warning, if the conversion to Bezier lost the end
        // keys. The clusters themselves are still copied.
        bool animates = model->klusters && model->klusters->anim;
        if (animates && isConverted && dropsEndKeys()) {
            vn_warnUser(warning);
            animates = false;
        }
        // The matrix is applied because the merged spline is in the world, not in the space of
        // this model.
        kluster *copies =
            VN_modelklusterListDuplicate(model, /*applyMatrix=*/1, /*makesElement=*/1, animates);
        std::swap(model->klusters, copies); // point numbers can only be changed in a model
        vn_renumberOnlyClusters(model, &newIndexes);
        // Gives the original model its own clusters back. Nothing may return between the two
        // swaps, or the model would keep the renumbered copies.
        std::swap(model->klusters, copies);
        return copies;
    }
};
} // namespace

static int32_t method = SEGMENT; // kept for the next time
static float blend = 0.5f;

static bool askForMethod()
{
    using enum dialogs::merge_splines::Item;
    const vn_RecordField fields[] = {{BY_SEGMENT, &method, VN_CHOICE, SEGMENT},
                                     {BY_APPENDING, &method, VN_CHOICE, APPEND},
                                     {BY_MOVING, &method, VN_CHOICE, MOVE},
                                     {BY_BLENDING, &method, VN_CHOICE, BLEND},
                                     {FRACTION, &blend}};
    return vn_runRecordDialog(DIALOG, fields);
}

// Returns null if the user does something else, which the module handles.
static __VN_Model *pickSpline(VN_Event **event)
{
    VN_statusDisplayMessage("Merge curves", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick curve", "Pick curve", "Pick curve");
    // Events without content and clicks that hit no curve just continue the loop, while a curve of
    // another type gives a warning first.
    while (true) {
        *event = VN_getEvent();
        if (!*event || (*event)->type == VN_EVENT_NONE)
            continue;
        if ((*event)->type != VN_EVENT_VIEW) {
            // Signals that the event left in *event still has to be handled.
            VN_gotcha = 1;
            return nullptr;
        }
        const __VN_GrafNode *node = vn_pickCurve(static_cast<__VN_Grafport *>((*event)->data));
        __VN_Model *model = vn_modelOf(node);
        if (model && model->type == VN_MODELTYPE_SPLINE)
            return model;
        if (model)
            vn_warnUser("This is no spline.");
    }
}

static VN_Spline *joinHalves(Half &first, Half &second, VN_Vector *moved)
{
    // The merge functions have no parameter for the point numbers and write them through these
    // globals. They are cleared afterwards, since each Half still owns and frees its map.
    VN_gblIndex = first.newIndexes;
    VN_gblIndex2 = second.newIndexes;
    // BLEND works on the curves in their own type and leaves moved untouched. The fraction is
    // limited only here: -0.3 counts as 0.3, and 1.5 as 1.
    VN_Spline *joined =
        method == BLEND
            ? VN_splineMerge(first.own.get(), second.own.get(), std::clamp(std::fabs(blend), 0.f, 1.f))
            : VN_bezierMerge(first.bezier.get(), second.bezier.get(), method, moved);
    VN_gblIndex = VN_gblIndex2 = nullptr;
    return joined;
}

static void refuse(const char *line1, const char *line2)
{
    VN_dialogRequest(line1, line2, "", "Ok");
}

// Checks the selected curve, asks for the method, lets the user pick the second curve and adds the
// merged spline as a new model. The copies in the two Half objects are released on every return.
void vn_dialogSplineMerge(VN_Event **event)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (list->multiSelect)
        return refuse("To merge curves,", "you must be in single selection mode.");
    __VN_Model *selected = vn_modelOf(list->lastSelected);
    if (selected && selected->type == VN_MODELTYPE_NURBS_CURVE)
        return vn_dialogNurbsCrvMerge(selected);
    if (!selected || selected->type != VN_MODELTYPE_SPLINE)
        return refuse("You must select a curve first,", "to perform a merge.");
    Half first(selected);
    if (!first.bezier)
        return;
    if (first.own->closed)
        return refuse("Both curves should be open,", "to perform a merge.");
    // The second curve is asked for only if the dialog was accepted. No pick ends the command
    // without a message.
    __VN_Model *picked = askForMethod() ? pickSpline(event) : nullptr;
    if (!picked)
        return;
    Half second(picked);
    if (!second.bezier)
        return;
    if (second.own->closed)
        return refuse("Both curves should be open,", "to perform a merge.");
    // The other methods join Bezier curves, so for them the two types may differ.
    if (method == BLEND && first.own->type != second.own->type)
        return vn_warnUser("The two curves must have the same type.");

    VN_Vector moved = {0, 0, 0};
    VN_Spline *joined = joinHalves(first, second, &moved);
    if (!joined)
        return;
    // Must come before copyClusters, which uses the maps. BLEND merges the curves with their end
    // keys, so its numbers fit already.
    if (method != BLEND) {
        first.unmapEndKeys();
        second.unmapEndKeys();
    }
    __VN_Model *model = VN_modelGetNode(joined, VN_MODELTYPE_SPLINE, "smerge");
    vn_addNewModel(model);
    kluster *own = first.copyClusters("Cannot copy cluster animation of the first curve.", method != BLEND),
            *others =
                second.copyClusters("Cannot copy cluster animation of the second curve.", method != BLEND);
    // MOVE shifts the second curve to meet the first, so its clusters are shifted by the same
    // vector.
    if (method == MOVE && !second.dropsEndKeys())
        VN_klustersAddVector(others, moved);
    // Joins the two lists only after both are renumbered for the merged spline, so their point
    // numbers refer to the same curve.
    VN_klusterListAssignToModel(model, VN_klusterListMerge(own, others));
    VN_clusterModelUpdate(model);
    VN_klusterActivate(model, VN_klusterGetActive(model), /*tag=*/1, /*saveHistory=*/0);
    vn_checkScene();
}
