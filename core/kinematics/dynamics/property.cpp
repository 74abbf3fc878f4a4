// Rules for physical properties: they belong to a root and its joints, or to a solid and solids below it.

#include "core/database/sceneelem.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/model/model.h"
#include "core/system/question.h"

// The first model with properties, in the order of vn_eachPartFrom; null: none
static const __VN_Model *firstWithProperties(__VN_Model *start)
{
    const __VN_Model *result = nullptr;
    vn_eachPartFrom(start, [&](__VN_Model *model) {
        if (model->chnVars || model->phyProps)
            result = model;
        // False ends the walk at the first match; if it went on, a later model would replace the
        // result.
        return !result;
    });
    return result;
}

// Checks a hierarchy. The topmost solid is simulated or attached to a joint. Solids below it are part of its mass, down
// to the first one without matter; below that one, none may have matter. hasMatter: the solid above has matter
static bool isSound(const __VN_Model *model, bool isBelowSolid = false, bool hasMatter = false)
{
    if (vn_modelIsSolid(model)) {
        const bool hasOwnMatter = model->phyProps != nullptr;
        const bool onJoint = model->father && model->father->type == VN_MODELTYPE_JOINT;
        // Below a solid, a model may not be simulated by itself, and may have matter only if the
        // solid above has it. With A (matter) over B (none) over C (matter), C is checked with
        // hasMatter false and fails. A topmost solid needs matter and also either chnVars or a
        // joint as its father.
        if (isBelowSolid ? model->chnVars || (hasOwnMatter && !hasMatter)
                         : !hasOwnMatter || (!model->chnVars && !onJoint))
            return false;
        isBelowSolid = true;
        hasMatter = hasOwnMatter;
    } else if (!isBelowSolid) {
        // Anything that isn't solid is accepted below a solid, and passes both flags on unchanged,
        // but not at the top.
        return false;
    }
    // A chain root is skipped with its whole branch, since its bodies follow rules of their own.
    for (const __VN_Model *son = model->son; son; son = son->brother)
        if (!vn_modelIsChainRoot(son) && !isSound(son, isBelowSolid, hasMatter))
            return false;
    return true;
}

// ---- Checks before commands

int VN_dynaPhyPropsValidateCopyDelete(__VN_Model *model, VN_SelectState state, int copy)
{
    if (vn_modelIsChainRoot(model))
        return 1;

    const __VN_Model *owner = firstWithProperties(model);
    const bool free = !owner || vn_modelIsChainRoot(owner), alone = state == VN_SELECTED_NODE;
    // So a copy is refused only if the model has no matter, the first properties in its branch
    // don't belong to a chain, and more than the node is selected.
    if (copy)
        return model->phyProps || free || alone;
    if (!model->phyProps)
        return free;
    return model->father || !model->son || !alone; // or its children would lose the model that is simulated
}

static const char *whyNot(__VN_Model *model, VN_SelectState state, bool copy)
{
    // Null means that the command is allowed.
    if (!vn_modelHasBodies(model) || VN_dynaPhyPropsValidateCopyDelete(model, state, copy))
        return nullptr;
    return model->phyProps ? "The physical properties wouldn't be valid any more."
                           : "Bodies in this group prevent it: \"Cut\" takes them out.";
}

const char *vn_dynaCopyRefusal(__VN_Model *model, VN_SelectState state)
{
    return whyNot(model, state, /*copy=*/true);
}

const char *vn_dynaDeleteRefusal(__VN_Model *model, VN_SelectState state)
{
    return whyNot(model, state, /*copy=*/false);
}

// Removes the records that only the top of a chain has.
static void becomePart(__VN_Model *model)
{
    // The matter is detached while the other records are disposed of, so it stays with the model
    // whatever that call frees.
    __VN_DynaMatterInfo *matter = model->phyProps;
    model->phyProps = nullptr;
    VN_modelDynaInfoDispose(model, VN_LEAVE_SIMULATED_KEYS);
    model->phyProps = matter;
}

// Whether a branch has bodies beside those of its chains, which are simulated by themselves wherever they hang
static bool hasOwnBody(const __VN_Model *branch)
{
    // Has to come before the look at chnVars, or a chain would count as a body of the branch.
    if (vn_modelIsChainRoot(branch))
        return false;
    bool hasBody = branch->chnVars || branch->phyProps;
    for (const __VN_Model *son = branch->son; son && !hasBody; son = son->brother)
        hasBody = hasOwnBody(son);
    return hasBody;
}

// Returns 1 if the child may be attached, 0 if not, -1 if the user declines. Before returning 1 it
// may already have changed the child: its simulation is gone and it has become a part.
int VN_dynaPhyPropsValidateParent(__VN_Model *parent, __VN_Model *child)
{
    if (child->brother || vn_modelIsEffector(parent) || !hasOwnBody(child))
        return 1;
    if (child->chnVars && !parent->phyProps)
        return 0;

    __VN_Model *top = parent;
    // Ends at the parent if that is a joint, else just below the nearest joint or at the model
    // without a father. So onJoint is true only if the parent itself is a joint; a body that hangs
    // on a joint is still checked by isSound.
    while (top->father && top->father->type != VN_MODELTYPE_JOINT && top->type != VN_MODELTYPE_JOINT)
        top = top->father;
    const bool onJoint = top->type == VN_MODELTYPE_JOINT;
    if (!firstWithProperties(top) || (!onJoint && !isSound(top)) || !isSound(child))
        return 0;

    // The question comes after all checks and before the first change, so declining leaves the
    // child as it was.
    if (child->chnVars && child->chnVars->simExist) {
        if (vn_dialogAskLoss("Simulation for the child part will", "be lost if this operation is performed",
                             "Do it anyway ?", "Ok", "Cancel") != 0)
            return -1;
        VN_dynaSimulationDispose(child, VN_BACK_TO_ANIMATION);
    }
    if (child->chnVars)
        VN_dynaTransitionCrvDispose(child);
    becomePart(child);
    return 1;
}

// Does the last steps of VN_dynaPhyPropsValidateParent without its checks or its question, and
// disposes of the simulation in another mode.
void vn_dynaBecomePartAgain(const __VN_Model *parent, __VN_Model *child)
{
    if (!child->chnVars || !parent->phyProps || vn_modelIsChainRoot(child) || vn_modelIsEffector(parent))
        return;
    VN_dynaSimulationDispose(child, VN_ONLY_REMOVE_KEYS);
    VN_dynaTransitionCrvDispose(child);
    becomePart(child);
}

// ---- Adding properties

static void becomeChain(__VN_Model *model, bool posLock)
{
    vn_dynaGiveBodyRecords(model);
    // An existing record keeps its settings; posLock matters only for a new one.
    if (!model->chnVars)
        model->chnVars = VN_dynachnvarAllocate(posLock);
    model->changed |= VN_CHANGED_DYNAMICS;
    VN_dynachnSetChnListPtrs(model);
    VN_dynaLinkRootToGravity(model);
    VN_edElementSetDynamics(model, vn_dynamicsHolder(model));
}

// Makes a body with matter the top of a simulation of its own. If it already is one, it is just
// linked to gravity again.
void VN_dynaPhyPropsSetNewRoot(__VN_Model *model)
{
    if (!model->phyProps)
        return;
    if (model->chnVars) {
        VN_dynaLinkRootToGravity(model);
        return;
    }

    // Keeps the settings of its former chain.
    const __VN_Model *chain = model->father, *joint = model;
    while (chain && !chain->chnVars)
        chain = chain->father;
    // This search begins at the model itself, that for the chain at its father.
    while (joint && !joint->jntInfo)
        joint = joint->father;
    // With no simulated model above there are no settings to take over, and the model keeps its
    // matter without becoming a chain.
    if (!chain)
        return;
    becomeChain(model, /*posLock=*/false);
    VN_dynachnvarCopy(chain->chnVars, model->chnVars, VN_RESET_SIMULATION);
    if (joint)
        VN_dynajntpropCopy(joint->jntInfo, model->jntInfo);
}

static bool refuse(const char *line1, const char *line2, const char *line3)
{
    VN_dialogRequest(line1, line2, line3, "Cancel");
    return false;
}

// Returns 1 if the model may have properties, 0 after telling the user why not. Success also
// creates the records that are lacking, so this is more than a check.
int vn_dynaConfigurationCheck(__VN_Model *model)
{
    if (vn_modelIsChainRoot(model)) {
        if (!model->chnVars) {
            model->chnVars = VN_dynachnvarAllocate(/*posLock=*/1);
            model->kineInfo = model->kineInfo ? model->kineInfo : VN_modelKineStateAllocate();
            VN_dynachnSetChnListPtrs(model);
            VN_dynaLinkRootToGravity(model);
        }
        VN_edElementSetDynamics(model, vn_dynamicsHolder(model));
        return 1;
    }
    if (model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model))
        return 1;

    __VN_Model *top = model;
    // Stops below a joint or an effector: for a joint over A over B, the top of B is A.
    while (top->father && top->father->type != VN_MODELTYPE_JOINT && !vn_modelIsEffector(top->father))
        top = top->father;
    if (!vn_modelIsSolid(top) && top == model)
        return refuse("Models other than surfaces, meshes and metaballs",
                      "cannot be used in physical simulations since",
                      "a non-zero volume is needed to find the mass...");
    if (!vn_modelIsSolid(top)) {
        VN_dialogRequestLong("Would lead to an invalid configuration.",
                             "A valid configuration must have either", "a surface or a mesh as the root.",
                             "\"Cut\" takes a model out of its parent.", "", "Cancel");
        return 0;
    }
    if (!vn_modelIsSolid(model))
        return 1;

    // All solids above this one must have matter.
    for (const __VN_Model *above = model; above != top;) {
        // Moves up before it tests, so the model itself is left out and the top is included. For
        // top over A over model it tests A, then top; if the model is the top, nothing.
        above = above->father;
        if (vn_modelIsSolid(above) && !above->phyProps)
            return refuse("An invalid configuration would", "result from this setting", "");
    }
    // Only a topmost solid that no chain moves gets a simulation of its own. Others just get
    // matter, and keep what they have.
    if (model == top && !vn_isMovedByChain(model))
        becomeChain(model, /*posLock=*/false);
    else if (!model->phyProps)
        model->phyProps = VN_dynamatterAllocate();
    return 1;
}
