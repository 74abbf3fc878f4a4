/*
 * Finds the models that the selection stands for, makes the control models of a stretched model,
 * and converts settings between stored and shown units. A control and its model are tied by
 * relations in the current dictionary, and the role of the control tells linear from angular. The
 * lookups here follow the relations that addControl makes, so their direction must stay the same
 * in both.
 */
#include "editor/deform/stretch_models.h"

#include <math.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"

// ---- Models

static bool isControl(const __VN_Model *model)
{
    return model->role == VN_ALGO_LIN_CONTROL || model->role == VN_ALGO_ANG_CONTROL;
}

// The velocity relation runs from the control to its model. Forward from a control therefore gives
// the model, and backward from a model gives its controls. A model without an element has no
// relations.
static std::vector<__VN_Elem *> related(__VN_Model *model, bool forward)
{
    const __VN_Elem *elem = vn_elementOf(model);
    return elem ? vn_relatedElems(vn_currentDict(), elem, forward, VN_RELGR_TRANSFO, VN_REL_VELOCITY_CONTROL,
                                  chapters::models)
                : std::vector<__VN_Elem *>();
}

__VN_Model *vn_stretchedBy(__VN_Model *control)
{
    // The role is tested first, so an ordinary model gives null without a search.
    const std::vector<__VN_Elem *> models =
        isControl(control) ? related(control, /*forward=*/true) : std::vector<__VN_Elem *>();
    return models.empty() ? nullptr : vn_modelOf(models[0]);
}

std::vector<__VN_Model *> vn_selectedToStretch()
{
    std::vector<__VN_Model *> models;
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    if (nodes.empty())
        displayStatusWarning("An item must be selected.");
    for (const __VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_modelOf(node);
        // One metaball or system refuses the whole selection: the models gathered so far are
        // dropped as well.
        if (!model || model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL) {
            VN_dialogRequest("This feature can only be applied to models.",
                             "All models except metaballs are supported.", " ", "Ok");
            return {};
        }
        // A control is replaced by its model, or by null if that is gone, which the next test
        // skips. A model selected along with both of its controls is thus listed once.
        if (isControl(model))
            model = vn_stretchedBy(model);
        if (model && std::find(models.begin(), models.end(), model) == models.end())
            models.push_back(model);
    }
    return models;
}

// ---- Controls

static bool addControl(__VN_Model *model, VN_AlgoType role, const char *name)
{
    // A control of this role that already belongs to the model is left alone, and false tells the
    // caller that nothing was made.
    for (const __VN_Elem *elem : related(model, /*forward=*/false))
        if (const __VN_Model *control = vn_modelOf(elem); control && control->role == role)
            return false;

    __VN_Model *control = VN_modelAllocate(VN_edModelGetNewName(name));
    if (!control)
        return false;
    control->role = role;
    control->scal = {1, 0.25f, 1};
    // Until the list has taken the new model, this function must dispose of it itself.
    if (!VN_graflistAddData(vn_currentGrafList(), control, VN_GRAF_MODEL, VN_ADD_UNSELECTED)) {
        VN_modelDispose(&control, VN_WITHOUT_BROTHERS);
        return false;
    }
    VN_modelUpdateSonState(nullptr, control, VN_MODEL_ALONE);

    // Two relations in opposite directions: the control drives the model's velocity, which is the
    // one related() follows, and the model's quick stretch points to the control.
    const __VN_Elem *from = vn_elementOf(control), *to = vn_elementOf(model);
    if (from && to) {
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, from->index, to->index, VN_REL_VELOCITY_CONTROL,
                               /*rule=*/1,
                               /*position=*/-1);
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, to->index, from->index, VN_REL_QUICK_STRETCH,
                               /*rule=*/1, /*position=*/-1);
    }
    return true;
}

bool vn_addStretchControls(__VN_Model *model)
{
    // Both calls are made before the results are combined. Written directly into the `||`, the
    // second would be skipped whenever the first made a control.
    const bool linear = addControl(model, VN_ALGO_LIN_CONTROL, "vctrl");
    const bool angular = addControl(model, VN_ALGO_ANG_CONTROL, "rvctrl");
    return linear || angular;
}

// ---- Units

static constexpr float UNIT = 0.005f, LEAST = 5.0e-7f;

// A stored sensitivity of 0.01 with a stored limit of 300 is shown as 2 and 3. The absolute value
// keeps the sign of the limit when the sensitivity is negative.
vn_ShownStretch::vn_ShownStretch(const VN_QSEffect &effect)
    : sensitivity(effect.sensitivity / UNIT), maxDeform(effect.maxDeform * fabsf(effect.sensitivity))
{
}

// storeIn divides by the sensitivity, so 0 must not get through. The replacement is stored as
// 2.5e-9, small enough to have next to no effect.
vn_ShownStretch::vn_ShownStretch(float typedSensitivity, float typedLimit)
    : sensitivity(typedSensitivity == 0 ? LEAST : typedSensitivity), maxDeform(typedLimit)
{
}

void vn_ShownStretch::storeIn(VN_QSEffect *effect) const
{
    // The sensitivity must be written first, because the limit is divided by the stored value: 2
    // and 3 become 0.01 and 3 / 0.01 = 300.
    effect->sensitivity = sensitivity * UNIT;
    effect->maxDeform = maxDeform / fabsf(effect->sensitivity);
}
