// Makes a new model from the selected one and one that the user picks: their union, intersection or difference.

#include <algorithm>

#include "core/construction/boolean_relation.h"
#include "core/construction/model_mesh.h"
#include "core/database/reldata.h"
#include "core/dialog/dialog.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/boolean.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

// Returns the selected model. Null: it can't be used, and the user was told why.
static __VN_Model *firstOperand()
{
    const VN_GrafList *list = vn_currentGrafList();
    // line1 doubles as the verdict: as long as it is null, the model can be used. The tests below
    // run from the general to the particular, and the model's type is read only after the model is
    // known to exist.
    const char *line1 = nullptr, *line2 = "to perform a Boolean operation.", *line3 = "";
    __VN_Model *model = list && list->lastSelected ? vn_modelOf(list->lastSelected) : nullptr;
    if (!list || list->multiSelect)
        line1 = "The system must be in single selection mode";
    else if (!model)
        line1 = "The selected object must be a model";
    else if (model->type == VN_MODELTYPE_NULL)
        line1 = "The selected object must NOT be NULL";
    else if (model->type == VN_MODELTYPE_SPLINE)
        line1 = "The selected object must NOT be a curve";
    else if (model->type == VN_MODELTYPE_JOINT)
        line1 = "The selected object must NOT be a joint";
    else if (!vn_modelIsSurface(model)) {
        line1 = "Invalid object selected for boolean";
        line2 = "operation. Only surfaces, faces or";
        line3 = "meshes can be used !!!";
    }
    if (line1)
        VN_systemNotice(line1, line2, line3);
    return line1 ? nullptr : model;
}

namespace
{
using enum dialogs::boolean::Item;

// The state of the dialog. It is drawn by show() and changed by click(), which gets the object
// through the handler's data pointer.
struct BooleanChoices {
    vn_Choice operation = {OPERATIONS, 3}, result = {RESULTS, 4}, materials = {MATERIALS, 4};
    int removeEdges = 0, removeVertices = 0;

    void show(__VN_Dialog *dialog) const
    {
        for (const vn_Choice *choice : {&operation, &result, &materials})
            choice->show(dialog);
        VN_setStateItem(dialog, REMOVE_EDGES, removeEdges);
        VN_setStateItem(dialog, REMOVE_VERTICES, removeVertices);
    }
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *choices = static_cast<BooleanChoices *>(data);
        // The item is offered to all three groups, then compared with the two switches. Everything
        // is shown again afterwards, so the dialog always follows the stored state.
        for (vn_Choice *choice : {&choices->operation, &choices->result, &choices->materials})
            choice->handleClick(dialog, item);
        if (item == REMOVE_EDGES)
            choices->removeEdges = !choices->removeEdges;
        if (item == REMOVE_VERTICES)
            choices->removeVertices = !choices->removeVertices;
        choices->show(dialog);
    }
};
} // namespace

static bool askForSettings(VN_BoolSetup *setup)
{
    // Kept for the next time. Clicks change only the copy, so a cancelled dialog leaves the last
    // accepted choices as they were.
    static BooleanChoices accepted;
    BooleanChoices chosen = accepted;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (dialog)
        chosen.show(dialog);
    if (!vn_askDialog(dialog, OK, CANCEL, BooleanChoices::click, &chosen))
        return false;

    accepted = chosen;
    // The order of the dialog's items must be that of the constants: item 0 is VN_BOOLEAN_UNION,
    // item 2 the constant two above it. The result and material modes are taken over without an
    // offset.
    setup->operation = VN_BOOLEAN_UNION + chosen.operation.chosen;
    setup->resultMode = chosen.result.chosen;
    setup->materialMode = chosen.materials.chosen;
    setup->facesCleanup = chosen.removeEdges;
    setup->edgesCleanup = chosen.removeVertices;
    return true;
}

// Waits until a surface is picked. A click that hits none keeps the loop going, while an event of
// another type than a view event aborts. Null is also returned when the events end.
static __VN_Model *pickOperand(VN_Event **event)
{
    VN_statusDisplayMessage("Pick an object.", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick", "Pick", "Pick");
    while ((*event = VN_getEvent())) {
        if ((*event)->type == VN_EVENT_NONE)
            continue;
        if ((*event)->type != VN_EVENT_VIEW) {
            // The event that ended the pick isn't dropped: it stays in *event for the caller.
            VN_gotcha = 1;
            VN_displayStatusMessage("Boolean operation aborted !!!");
            return nullptr;
        }
        const __VN_GrafNode *node =
            vn_pickForSelected(static_cast<__VN_Grafport *>((*event)->data),
                               [](const __VN_GrafNode *each) { return vn_modelIsSurface(vn_modelOf(each)); });
        __VN_Model *model = vn_modelOf(node);
        if (vn_modelIsSurface(model))
            return model;
    }
    return nullptr;
}

// ---- The result

static vn_MeshPtr operandOf(__VN_Model *model, __VN_Model *shown, const char *whenEmpty)
{
    // Owns the converted mesh, so an empty one is freed by the reset below and the caller has to
    // test only for null.
    vn_MeshPtr mesh(VN_modelConvertToMesh(model));
    if (!mesh || mesh->nbPolygons == 0) {
        displayStatusWarning(whenEmpty);
        mesh.reset();
    }
    if (mesh)
        vn_meshTakeProjections(mesh.get(), model, shown);
    return mesh;
}

// Takes over the mesh: it becomes the geometry of the new model, or is disposed of if there is no
// model.
static void addResult(const char *name, VN_Mesh *mesh, __VN_Model *first, const std::vector<vn_Look> &looks)
{
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    __VN_Model *model = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name);
    if (!model)
        return VN_meshDispose(&mesh);
    // The result was computed in the space of the first operand, so it needs that operand's
    // placement to appear in the right place.
    VN_modelCopyTransformation(first, model);
    vn_addNewModel(model);
    vn_copyLooks(looks, model, VN_LOOKS_BY_CORNERS);
}

static void compute(__VN_Model *first, __VN_Model *second, VN_BoolSetup *setup)
{
    const vn_LongWork work("Joining the objects");
    const auto shownBy = [=](__VN_Model *each) {
        return vn_booleanMaterialSource(each, first, second, setup->materialMode);
    };
    const vn_MeshPtr a = operandOf(first, shownBy(first), "The first object has no polygon. Aborting !!!");
    // The second object isn't converted if the first one failed, so the user gets one warning. A
    // null b therefore covers both failures.
    const vn_MeshPtr b =
        a ? operandOf(second, shownBy(second), "The second object has no polygon. Aborting !!!") : nullptr;
    if (!b)
        return;

    float inverse[4][4];
    vn_worldToPlacement(first->gmat, inverse);
    // Brings the second operand into the space of the first. If neither is turned or scaled, and
    // they stand at x = 2 and x = 5, the second one's origin lands at x = 3.
    VN_matrixMultiply(second->gmat, inverse, setup->matrix);
    // Normals need the transposed inverse, as uneven scaling would otherwise tilt them away from
    // their surfaces.
    VN_matrixTransposeInverse(setup->matrix, setup->normalMatrix);
    const std::vector<vn_Look> looks = vn_booleanLooks(first, second, setup->materialMode);
    // The second operand's materials are counted from the end of the first one's: if the first has
    // 3 looks, the offset is 3. In the other modes it stays 0 from the initialization in
    // VN_booleanPerform.
    if (setup->materialMode == VN_BOOLEAN_MATERIAL_RESPECTIVE)
        setup->materialOffset = int(vn_looksOf(first).size());
    // The highest valid index: 4 for five looks. Without looks it is 0, not -1.
    setup->materialLimit = std::max(int(looks.size()) - 1, 0);

    VN_Mesh *results[2] = {};
    const int answer = VN_computeBoolean(setup, a.get(), b.get(), &results[0], &results[1]);
    if (answer < 0)
        return displayStatusWarning("A fatal error has occurred. Operation aborted !!!");
    // A positive answer is only a warning, and the results are still used.
    if (answer > 0)
        displayStatusWarning(VN_BOOLEAN_GAPS);
    if (!results[0] && !results[1])
        return VN_displayStatusMessage("This operation has not produced any result.");

    // A single result gets the average crease angle of both operands. Otherwise, each part gets that of its own
    // operand.
    const VN_Mesh *source = setup->resultMode == VN_BOOLEAN_SECOND_ONLY ? b.get() : a.get();
    // The joined mesh is faceted only if both operands are, but keeps normals if at least one
    // does. Crease angles of 30 and 60 give 45.
    if (results[0] && setup->resultMode == VN_BOOLEAN_ONE_MESH)
        vn_meshSetLook(results[0], (a->creaseAngle + b->creaseAngle) / 2,
                       uint16_t((a->flags & b->flags & VN_MESH_FACETED) |
                                ((a->flags | b->flags) & VN_MESH_KEEPS_NORMALS)));
    else if (results[0])
        vn_meshSetLook(results[0], source->creaseAngle, source->flags);
    if (results[1])
        vn_meshSetLook(results[1], b->creaseAngle, b->flags);
    // Either result may be missing on its own. The looks go to both, since each part may use
    // materials of both operands.
    for (int i = 0; i < 2; ++i)
        if (results[i])
            addResult(i ? "bool2" : "bool1", results[i], first, looks);
}

int VN_booleanPerform(VN_Event **event)
{
    __VN_Model *first = firstOperand();
    VN_BoolSetup setup = {};
    // Each step depends on the one before: without a usable first model no dialog opens, and
    // without accepted settings nothing is picked.
    __VN_Model *second = first && askForSettings(&setup) ? pickOperand(event) : nullptr;
    if (!second)
        return 0;
    compute(first, second, &setup);
    vn_checkScene();
    // Tells that both operands were chosen. It is returned even if compute() ended with a warning
    // and added no model.
    return 1;
}
