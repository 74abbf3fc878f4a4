// Constraints of the selected objects to references that the user picks

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "core/anim/updlist.h"
#include "core/anim/updlist/many_followers.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/limit.h"
#include "core/kinematics/constraint/plane.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/constrain.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Ties the selected objects to a reference that the user picks, ties models to two or three picked
// models, and removes such constraints. The checks return null or the reason for a refusal, so
// that callers can show the text as it is. A constraint is set first and tested for a cycle
// afterwards; if it closes one, it is taken away again and a dialog tells the user. Commands for
// many objects prepare one vn_ManyFollowers and hand it to each cycle test, except for plane
// constraints. The views are refreshed once at the end, not per object.
void VN_flashObject(__VN_GrafNode *node, int)
{
    VN_myclearSelect();
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, /*highlight=*/2, /*node=*/nullptr);
    vn_flashNodes({node});
}

// ---- Which objects can be constrained to which. Null: it is possible; otherwise the reason why not

static const char *faultOfReference(const __VN_GrafNode &reference, int relation)
{
    // Null for lights and cameras, which some relations accept as a reference.
    const __VN_Model *model = vn_modelOf(&reference);
    switch (relation) {
    case VN_REL_ORIENTATION_CONSTRAINT:
    case VN_REL_SCALING_CONSTRAINT:
    case VN_REL_BOUND_PLANE:
    case VN_REL_PIVOT_PLANE:
    case VN_REL_TANGENT_CONSTRAINT:
    case VN_REL_NORMAL_CONSTRAINT:
    case VN_REL_CLUSTER_CONSTRAINT:
    case VN_REL_UP_VECTOR_CONSTRAINT:
    case VN_REL_PREFERRED_AXIS:
    case VN_REL_CLUSTER_CENTRE:
    case VN_REL_CLUSTER_CENTRE_MATRIX:
        if (!model)
            return "Pick a model as a reference";
        break;
    default:
        break;
    }
    // The normal and tangent constraints are both in the list above, so model can't be null where
    // its type is read here and below.
    if (relation == VN_REL_NORMAL_CONSTRAINT && model->type != VN_MODELTYPE_MESH)
        return "Please pick a mesh.";
    if (relation == VN_REL_TANGENT_CONSTRAINT && model->type != VN_MODELTYPE_SPLINE &&
        model->type != VN_MODELTYPE_NURBS_CURVE)
        return "Please pick a curve."; // only curves have a tangent

    const VN_GrafType type = reference.type;
    // Matters for relations outside the list above, such as the position constraint: they also
    // take lights and cameras.
    const bool isPlaced =
        model || vn_kindOfNode(type) == VN_CHAP_LIGHTS || vn_kindOfNode(type) == VN_CHAP_CAMERAS;
    return isPlaced ? nullptr : "Pick a model, light or camera.";
}

// Either kind of plane constraint on a part counts. Null starts the walk over the parts, and each
// part then leads to the next one.
static bool hasPartOnPlane(__VN_Model *group)
{
    for (__VN_Model *part = VN_modelNextSon(group, nullptr); part; part = VN_modelNextSon(group, part))
        for (const int plane : {VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE})
            if (VN_edIsItemConstrained(vn_currentDict(), part, chapters::models, plane, /*atTime=*/0,
                                       /*time=*/0))
                return true;
    return false;
}

// reference null: checks the camera for any reference
static const char *faultOfCamera(const __VN_GrafNode &node, const __VN_GrafNode *reference)
{
    // Models and lights pass, so callers needn't ask what kind of node they have.
    if (vn_kindOfNode(node.type) != VN_CHAP_CAMERAS)
        return nullptr;
    // Only the camera that VN_procData holds can be constrained, by itself or by its interest.
    if (node.data != VN_procData->camera)
        return "Invalid operation on this camera";
    // A camera and its interest are two nodes with the same data, so equal data means that one
    // would follow the other.
    if (!reference || node.data != reference->data)
        return nullptr;
    return node.type == VN_GRAF_CAMERA ? "A camera cannot be constrained by its interest"
                                       : "A camera interest cannot be constrained on its camera";
}

// Joints and effectors are placed by the solver, which ignores some constraints.
static const char *faultOfChainPart(const __VN_Model *model, int relation)
{
    const bool isJoint = model && model->type == VN_MODELTYPE_JOINT;
    // Whatever is neither a joint nor an effector passes, and so does a node without a model.
    if (!isJoint && !(model && vn_modelIsEffector(model)))
        return nullptr;
    switch (relation) {
    case VN_REL_DIRECTION_CONSTRAINT:
        return "Chains can't be directed: constrain the end's position.";
    case VN_REL_SCALING_CONSTRAINT:
        return "No scaling constraint for joints and effectors.";
    case VN_REL_CLUSTER_CONSTRAINT:
        // Effectors may have a cluster constraint; only joints are refused.
        return isJoint ? "No cluster constraint for joints." : nullptr;
    case VN_REL_POSITION_CONSTRAINT:
        // Joints further down the chain, and effectors, can have a position constraint.
        return vn_jointIsFirst(model) ? "The first joint follows the root: constrain the root." : nullptr;
    default:
        return nullptr;
    }
}

// Reaching for a joint moves all joints above it, so the goal would never be reached.
static bool isReachedBy(const __VN_Model *joint, __VN_Model *end)
{
    int steps;
    // Null if no chain ends at this model; then the loop doesn't run and the answer is false.
    const __VN_Model *first = VN_invKinGetSubChainFirstJnt(end, VN_ALL_CONSTRAINTS, /*time=*/0, &steps);
    for (const __VN_Model *mover = first ? end : nullptr; mover && mover != first;) {
        // The step up comes before the test, so the end itself isn't compared but the first joint
        // is. With joints A, B and C above the end, the walk meets C, B and A, then stops.
        mover = mover->father;
        if (mover == joint)
            return true;
    }
    return false;
}

// With a null reference this checks only whether the object suits the relation at all, before
// anything is picked. With a reference it also finds faults of the pair. The first fault found is
// the one returned, and the rules for chains come first.
static const char *faultOf(const __VN_GrafNode &node, const __VN_GrafNode *reference, int relation)
{
    __VN_Model *model = vn_modelOf(&node);
    if (const char *fault = faultOfChainPart(model, relation))
        return fault;
    if (relation == VN_REL_POSITION_CONSTRAINT && reference && model &&
        isReachedBy(vn_modelOf(reference), model))
        return "A chain can't reach for its own joints.";
    switch (relation) {
    // A negative relation for the node's type means that it can't have a position. Models and
    // lights then pass faultOfCamera, which only judges cameras and their interests.
    case VN_REL_POSITION_CONSTRAINT:
        return model || VN_relGetConsRelFromGrafType(node.type) >= 0
                   ? faultOfCamera(node, reference)
                   : "Select a model, a camera, or a light that isn't a sun.";
    case VN_REL_UP_VECTOR_CONSTRAINT:
        return model || node.type == VN_GRAF_CAMERA || node.type == VN_GRAF_CAMERA_INTEREST
                   ? faultOfCamera(node, reference)
                   : "This constraint must be applied to a model or a camera.";
    case VN_REL_BOUND_PLANE:
    case VN_REL_PIVOT_PLANE:
        // A model with a father is refused, so only the top of a hierarchy can be put on a plane.
        if (!model || model->father)
            return "Plane constr must be applied to root models only.";
        return hasPartOnPlane(model) ? "A part of it rests on a plane: relax that first." : nullptr;
    case VN_REL_SCALING_CONSTRAINT:
        return model ? nullptr : "Scaling constr must be applied to models.";
    case VN_REL_PREFERRED_AXIS:
        return model && model->type == VN_MODELTYPE_JOINT
                   ? nullptr
                   : "This constraint must be applied to a chain's joint.";
    case VN_REL_TANGENT_CONSTRAINT:
        if (model && vn_modelIsSkeletonPart(model))
            return "No tangent constraint for chain";
        break;
    case VN_REL_NORMAL_CONSTRAINT:
        if (model && vn_modelIsSkeletonPart(model))
            return "No normal constraint for chain";
        break;
    default:
        break;
    }
    // Reached by tangent and normal constraints on models outside a skeleton, and by relations
    // without a case of their own.
    return model ? nullptr : "This constraint must be applied to a model.";
}

// ---- One reference

static bool closesCycle(__VN_GrafNode *node, const vn_ManyFollowers *followers)
{
    int chapter, index;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    // A node without an element can't be part of a cycle. The test looks at the dictionary as it
    // is now, so the new constraint must already be set.
    return elem && vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), elem, followers);
}

// Also used when a constraint could not be set at all, so the user sees the same dialog in both
// cases. For lights and cameras -1 is passed in place of the relation.
static void removeCyclicConstraint(__VN_GrafNode *node, __VN_GrafNode *reference, int relation)
{
    // Removed before the dialog, which draws the views
    vn_relaxConstraintTo(node, reference, /*wantedId=*/vn_modelOf(node) ? relation : -1);
    VN_dialogRequest("Setting this constraint would cause a cycle.", "Constraint not set.", "", "Ok");
}

// Call this after the constraint has been set. If it returns true, the constraint is already gone
// and the user has been told. followers may be null, as it is for plane constraints.
bool vn_refusesNewCycle(__VN_GrafNode *node, __VN_GrafNode *reference, int relation,
                        const vn_ManyFollowers *followers)
{
    const bool refuses = closesCycle(node, followers);
    if (refuses)
        removeCyclicConstraint(node, reference, relation);
    return refuses;
}

// Returns false if the constraint isn't possible; it has been removed again.
static bool constrain(__VN_GrafNode *node, __VN_GrafNode *reference, int relation,
                      const vn_ManyFollowers *followers)
{
    if (VN_itemSetConstraint(node->data, node->type, reference->data, reference->type, relation, followers))
        return !vn_refusesNewCycle(node, reference, relation, followers);
    removeCyclicConstraint(node, reference, relation);
    return false;
}

// Asked before the user picks a reference. It refuses only if none of the selected objects suits
// the relation: with two lights and a model selected, a scaling constraint goes ahead, and
// constrainEach skips the lights later. An empty selection isn't refused here.
bool vn_refusesConstraint(int relation)
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    if (relation == VN_REL_SYMMETRY_CONSTRAINT || nodes.empty())
        return false;
    const auto isFit = [=](const __VN_GrafNode *node) {
        return !faultOf(*node, /*reference=*/nullptr, relation);
    };
    if (std::ranges::any_of(nodes, isFit))
        return false;
    // All objects are unfit at this point, so the first one's reason exists; it stands for the
    // others.
    VN_displayStatusError(faultOf(*nodes[0], /*reference=*/nullptr, relation));
    return true;
}

void vn_tellConstrained(int relation)
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    const __VN_Elem *first =
        nodes.empty() ? nullptr : VN_elemdictFindTrueElemFromGrafNode(nodes[0], nullptr, nullptr);
    if (!first || !first->listNode)
        return displayStatusWarning("Select what shall be constrained first.");
    const size_t others = nodes.size() - 1;
    // One object gives just its name, two give the name and "one more", four give the name and "3
    // more".
    const std::string name = std::string("\"") + first->listNode->name + "\"",
                      more = others == 0   ? ""
                             : others == 1 ? " and one more"
                                           : " and " + std::to_string(others) + " more";
    const char *what = relation == VN_REL_SYMMETRY_CONSTRAINT // the animated model leads
                           ? " and the model that you pick will mirror each other."
                           : " will be constrained. Pick the reference.";
    VN_displayStatus((name + more + what).c_str());
}

// Returns the elements that constraints to these references can lead to: the references themselves and the active
// clusters on either side. Lights and cameras also have an element for their interest.
static std::vector<const __VN_Elem *> followedElems(const std::vector<__VN_GrafNode *> &references,
                                                    const std::vector<__VN_GrafNode *> &nodes)
{
    std::vector<const __VN_Elem *> elems;
    const auto add = [&](const __VN_Elem *elem) {
        // Lookups may find nothing, so null is dropped here once for all callers. An element found
        // by both lookups is listed twice.
        if (elem)
            elems.push_back(elem);
    };
    for (__VN_GrafNode *reference : references) {
        add(VN_elemdictFindElemFromGrafNode(reference, nullptr, nullptr));
        add(VN_elemdictFindTrueElemFromGrafNode(reference, nullptr, nullptr));
    }
    // The constrained objects' active clusters count too, not only those of the references.
    for (const auto *list : {&references, &nodes})
        for (const __VN_GrafNode *node : *list)
            if (kluster *active = vn_modelOf(node) ? VN_klusterGetActive(vn_modelOf(node)) : nullptr)
                add(vn_elementOf(active));
    return elems;
}

// Returns the objects that were constrained.
static std::vector<__VN_GrafNode *> constrainEach(const std::vector<__VN_GrafNode *> &nodes,
                                                  __VN_GrafNode *reference, int relation)
{
    const vn_LongWork work("Constraining the selection");
    // Built once before the loop and shared by all cycle tests. It stays empty for plane
    // constraints, and the tests then get null.
    std::optional<vn_ManyFollowers> followers;
    const bool isPlane = relation == VN_REL_BOUND_PLANE || relation == VN_REL_PIVOT_PLANE;
    if (!isPlane) // plane constraints also make models depend on their own parts
        followers.emplace(vn_currentDict(), followedElems({reference}, nodes));
    std::vector<__VN_GrafNode *> constrained;
    for (__VN_GrafNode *node : nodes) {
        // The reference may be selected as well: with A, B and C selected and B picked, A and C
        // follow B.
        if (node == reference || !node->data)
            continue;
        // An unfit object is skipped with its reason, and the others are still tried.
        if (const char *fault = faultOf(*node, reference, relation)) {
            VN_displayStatusError(fault);
            continue;
        }
        // Checked before the next constraint is set, so a stop here doesn't separate a constraint
        // from its cycle test.
        vn_throwIfStopped();
        // A cycle ends the whole loop, so its dialog appears once and not for each further object.
        // Objects constrained before it keep their constraints and are returned.
        if (!constrain(node, reference, relation, followers ? &*followers : nullptr))
            break;
        constrained.push_back(node);
    }
    return constrained;
}

// Warns if a model stands on the centre of one of its parts: centres count as points, so the surface can hover above
// the plane.
static void warnOfHovering(const std::vector<__VN_GrafNode *> &constrained, const __VN_Model *plane)
{
    for (const __VN_GrafNode *node : constrained) {
        __VN_Model *model = vn_modelOf(node);
        // The first search counts centres and other points, the second only surfaces. If the
        // lowest point is at height 0 and the lowest surface at 0.5, the model hovers by 0.5.
        const vn_Contact lowest = vn_planeLowestPoint(model, plane, VN_NO_CEILING),
                         surface = vn_planeLowestPoint(model, plane, VN_NO_CEILING, /*surfacesOnly=*/true);
        // Models without a surface can't hover, and differences up to 0.001 count as contact.
        if (!surface.model || surface.position.y - lowest.position.y <= 1e-3f)
            continue;
        const std::string name = std::string("\"") + lowest.model->name + "\"",
                          point = lowest.model == model                     ? "its own centre"
                                  : lowest.model->type == VN_MODELTYPE_NULL ? "the centre of " + name
                                                                            : "a point of " + name;
        // Returns at the first such model, so there is at most one message however many objects
        // were constrained.
        return vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" stands on %s, not on a surface.", model->name,
                               point.c_str());
    }
}

// Warns if a part of a chain has got an up vector or a preferred axis that only the first joint follows.
static void tellIgnoredAxis(const std::vector<__VN_GrafNode *> &constrained)
{
    for (const __VN_GrafNode *node : constrained) {
        __VN_Model *model = vn_modelOf(node);
        int steps;
        const __VN_Model *first = VN_invKinGetSubChainFirstJnt(model, VN_ALL_CONSTRAINTS, /*time=*/0, &steps);
        // No warning for a model outside a chain, for the first joint itself, or for a model that
        // also has a direction constraint.
        if (first && first != model && !vn_constraintOf(model, VN_REL_DIRECTION_CONSTRAINT))
            return vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" ignores it: use the first joint, \"%s\".",
                                   model->name, first->name);
    }
}

void VN_motionSelectConstraint(VN_Event *event, int relation)
{
    // The mirror constraint takes the event itself, so the steps below, with one reference for
    // all, don't apply to it.
    if (relation == VN_REL_SYMMETRY_CONSTRAINT) {
        VN_symmetrySet(event);
        return VN_sceneRefresh();
    }

    // The same test is used twice: here it tells the picking which nodes to consider, and below it
    // gives the reason if an unsuitable node was returned.
    const auto canBeReference = [=](const __VN_GrafNode *node) { return !faultOfReference(*node, relation); };
    __VN_GrafNode *reference =
        event ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), canBeReference) : nullptr;
    if (!reference)
        return vn_statusNothingPicked("object");
    if (const char *fault = faultOfReference(*reference, relation))
        return VN_displayStatusError(fault);

    const std::vector<__VN_GrafNode *> selected = vn_selectedNodes();
    if (selected.empty())
        return displayStatusWarning("An object must be selected.");
    // Applies only if the reference is the whole selection. In a larger selection it is skipped by
    // constrainEach.
    if (selected == std::vector{reference})
        return displayStatusWarning("An object can't follow itself. Pick another one.");
    std::vector<__VN_GrafNode *> constrained = constrainEach(selected, reference, relation);
    if (!constrained.empty()) {
        // The reference is added so that it flashes too. It is taken off again below, because the
        // warnings after this block must look only at objects that were constrained.
        constrained.push_back(reference);
        vn_flashNodes(constrained); // before they move, as many may then be in one place
        VN_sceneRefresh();
        constrained.pop_back();
    }
    // Comes after the refresh, so heights are measured once the models have moved to the plane. If
    // nothing was constrained, the list is empty and there is no warning.
    if (relation == VN_REL_BOUND_PLANE)
        warnOfHovering(constrained, vn_modelOf(reference));
    if (relation == VN_REL_UP_VECTOR_CONSTRAINT || relation == VN_REL_PREFERRED_AXIS)
        tellIgnoredAxis(constrained);
}

// ---- Two or three references

namespace
{
// The models picked so far. They are highlighted until forget().
class PickedModels
{
  public:
    PickedModels() = default;
    // A copy would put colours back a second time, possibly over newer ones.
    PickedModels(const PickedModels &) = delete;
    // Puts the nodes back on every way out of pickModels, including the early returns.
    ~PickedModels() { forget(); }

    bool has(const __VN_GrafNode *node) const
    {
        return std::ranges::any_of(picks, [=](const Pick &pick) { return pick.node == node; });
    }
    void add(__VN_GrafNode *node)
    {
        // The old colour and state are saved before they are overwritten. A node must not be added
        // twice, or its highlight would be saved as its normal look; pickModels asks has() first.
        picks.push_back({node, node->colour, node->selected});
        node->colour = VN_select2WM;
        node->selected = VN_SELECTED_NODE;
    }
    void forget()
    {
        for (const auto &[node, colour, selected] : picks) {
            node->colour = colour;
            node->selected = selected;
        }
        // Leaves nothing for the destructor to restore again, and lets picking start over from
        // zero.
        picks.clear();
    }
    int count() const { return int(picks.size()); }
    // In the order of picking, which decides who becomes the first, second and third point.
    std::vector<__VN_GrafNode *> nodes() const
    {
        std::vector<__VN_GrafNode *> all;
        for (const Pick &pick : picks)
            all.push_back(pick.node);
        return all;
    }

  private:
    // How a node looked before it was highlighted.
    struct Pick {
        __VN_GrafNode *node;
        int32_t colour;
        VN_SelectState selected;
    };
    std::vector<Pick> picks;
};
} // namespace

// Returns whether the event is a command, which ends the picking and is then executed.
static bool isCommand(const VN_Event &event)
{
    switch (event.type) {
    case VN_EVENT_START:
    case VN_EVENT_LEAVE:
    case VN_EVENT_REENTER:
    case VN_EVENT_EXIT:
    case VN_EVENT_MENU:
    case VN_EVENT_GROUP:
    case VN_EVENT_CONTROL:
    case VN_EVENT_FASTKEY:
        return true;
    default:
        return false;
    }
}

// The f-curve editor and the dope sheet are views with a camera too, but there is nothing in them
// to pick.
static bool showsNoObjects(const __VN_Grafport *view)
{
    return !view || !view->camera || view->camera->viewType == VN_VIEW_FCURVES ||
           view->camera->viewType == VN_VIEW_DOPESHEET;
}

// Returns nothing if the user ends the picking.
static std::vector<__VN_GrafNode *> pickModels(const VN_Event *event, int count)
{
    PickedModels picked;
    // The first event comes from the caller. A new one is fetched only while models are still
    // needed: after the second of two picks the old event is kept and the loop ends, without
    // waiting for another click.
    for (; event && picked.count() < count; event = picked.count() < count ? VN_getEvent() : event) {
        if (isCommand(*event)) {
            VN_gotcha = 1;
            return {};
        }
        // Other events are dropped, and the picking goes on.
        if (event->type != VN_EVENT_VIEW)
            continue;
        auto *view = static_cast<__VN_Grafport *>(event->data);
        // A click with the right button, or in a view without objects, gives up.
        if (showsNoObjects(view) || event->code == gl::RIGHTMOUSE) {
            picked.forget();
            return {};
        }
        // The middle button drops all picks but stays in the loop, so the next model is #1 again.
        if (event->code == gl::MIDDLEMOUSE) {
            picked.forget();
            displayStatusWarning("Re-Selection.");
        } else if (__VN_GrafNode *node = vn_pickForSelected(view); vn_modelOf(node) && !picked.has(node)) {
            // Reached only for a model that isn't picked yet. A click on nothing, on a light or on
            // an earlier pick changes nothing, and the user can try again.
            picked.add(node);
            displayStatusWarning(("Picked object #" + std::to_string(picked.count())).c_str());
        }
    }
    // The count can fall short here only if the events ran out; callers then get an empty list,
    // never a partial one. The list is made before picked is destroyed, which ends the highlight.
    return picked.count() == count ? picked.nodes() : std::vector<__VN_GrafNode *>();
}

static void constrainToPoints(__VN_Model *model, const std::vector<__VN_GrafNode *> &points, int relation,
                              const vn_ManyFollowers *followers = nullptr)
{
    // Null for a two-point constraint, which has no third model.
    __VN_Model *third = points.size() > 2 ? vn_modelOf(points[2]) : nullptr;
    // Any earlier constraint of this kind is removed first, so the new points replace the old
    // ones.
    VN_edElementRelaxConstraint(model, VN_GRAF_MODEL, relation);
    VN_edElmSetPntsConstr(model, vn_modelOf(points[0]), vn_modelOf(points[1]), third, relation);
    __VN_Elem *elem = vn_elementOf(model);
    if (!elem || !vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), elem, followers))
        return;
    // Removed before the dialog opens, as in removeCyclicConstraint. The constraint that was there
    // before isn't brought back.
    VN_edElementRelaxConstraint(model, VN_GRAF_MODEL, relation);
    VN_dialogRequest("Setting this constraint would cause a cycle.", "Constraint not set.", "", "Ok");
}

// Lights and cameras are left out, and so are the picked points, which can't follow themselves.
static std::vector<__VN_Model *> selectedExcept(const std::vector<__VN_GrafNode *> &points)
{
    std::vector<__VN_Model *> models;
    for (__VN_GrafNode *node : vn_selectedNodes())
        if (vn_modelOf(node) && std::ranges::find(points, node) == points.end())
            models.push_back(vn_modelOf(node));
    return models;
}

static void constrainAll(const std::vector<__VN_Model *> &models, const std::vector<__VN_GrafNode *> &points,
                         int relation, const char *refusal)
{
    // Only the points are given, as these constraints lead to them and their active clusters,
    // whichever model follows.
    const vn_ManyFollowers followers(vn_currentDict(), followedElems(points, {}));
    for (__VN_Model *model : models) {
        // Chain parts are left out with a message, and the loop goes on. It also goes on after a
        // cycle, unlike constrainEach, so each model that closes one brings up its own dialog.
        if (vn_modelIsSkeletonPart(model))
            displayStatusWarning(refusal);
        else
            constrainToPoints(model, points, relation, &followers);
    }
}

void VN_motionSelect2PntsConstr(VN_Event *event, int)
{
    const std::vector<__VN_GrafNode *> points = pickModels(event, 2);
    if (points.empty())
        return;
    // The selection is read after the picking, when the highlighted models have their own
    // selection state back.
    const std::vector<__VN_Model *> models = selectedExcept(points);
    if (models.empty())
        return displayStatusWarning("Select the model that shall follow them first.");
    constrainAll(models, points, VN_REL_TWO_POINT_CONSTRAINT, "No 2Pnts constraint for chain.");
    VN_sceneRefresh();
}

void VN_motionSelect3PntsConstr(VN_Event *event, int)
{
    const std::vector<__VN_GrafNode *> points = pickModels(event, 3);
    if (points.empty())
        return;
    // Three points can do without a selected model: if there is none besides the points, a face is
    // made for them and constrained instead. If no face is made either, only the refresh is left.
    if (const std::vector<__VN_Model *> models = selectedExcept(points); !models.empty())
        constrainAll(models, points, VN_REL_THREE_POINT_CONSTRAINT, "No 3Pnts constraint for chain.");
    else if (__VN_Model *face = vn_constr3PntsFormFace())
        constrainToPoints(face, points, VN_REL_THREE_POINT_CONSTRAINT);
    VN_sceneRefresh();
}

// ---- Removing constraints

int VN_motionRelaxConstraint()
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    if (nodes.empty()) {
        VN_displayStatusError("Select a constrained item first.");
        return 0;
    }
    // One constrained object is enough to go on; the others needn't have any.
    if (std::ranges::none_of(nodes, vn_isConstrained)) {
        displayStatusWarning("Nothing that is selected has a constraint.");
        return 0;
    }
    // Decided for the whole selection before anything is removed. If A has one constraint and B
    // has two, the result is 1 and A keeps its constraint as well.
    if (std::ranges::any_of(nodes, [](__VN_GrafNode *node) { return vn_countConstraints(node) > 1; }))
        return 1;

    // Nobody has more than one constraint here, so no choice is needed. The call names no
    // relation, only the object.
    for (const __VN_GrafNode *node : nodes)
        VN_itemRelaxConstraint(node->data, node->type);
    VN_sceneRefresh();
    return 0;
}
