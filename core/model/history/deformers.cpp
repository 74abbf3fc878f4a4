// Undo for the lattices, curve and surface deformations of a model, with their animation.

#include <string.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{

// relation -1: all
std::vector<SwitchedCurve> copyCurves(const __VN_Elem *elem, int relation)
{
    std::vector<SwitchedCurve> curves;
    eachCurve(elem, [&](const VN_ARelation &rel, const fcurve *curve) {
        if (relation < 0 || rel.id == relation)
            curves.emplace_back(rel, curve);
    });
    return curves;
}

void applyCurves(std::vector<SwitchedCurve> &curves, __VN_Elem *elem, int chapter)
{
    for (SwitchedCurve &curve : curves)
        if (elem)
            applyCurve(curve, elem, chapter);
    // The copies were given away, or there was no element to take them, so none may be applied
    // again.
    curves.clear();
}

VN_ARelation *firstRelation(__VN_Elem *elem, int type)
{
    return elem ? VN_elemdictGetRelation(vn_currentDict(), elem, type, /*chapter=*/-1, /*n=*/0) : nullptr;
}

// Curves are matched by their place in the order of eachCurve. With 2 saved and 3 present, count
// reaches 3 and the result is false, while the test against the size keeps the third from reading
// past the saved ones.
bool areCurvesOf(const std::vector<SwitchedCurve> &curves, const __VN_Elem *elem, int relation)
{
    size_t count = 0, nbSame = 0;
    eachCurve(elem, [&](const VN_ARelation &rel, const fcurve *curve) {
        if (relation >= 0 && rel.id != relation)
            return;
        nbSame += count < curves.size() && curves[count].isOf(rel, curve);
        ++count;
    });
    return count == curves.size() && nbSame == count;
}

// No value means that the model has no such relation, which isSwitchOf tells apart from a relation
// without a switching curve.
std::optional<Switch> switchOf(__VN_Model *model, int type)
{
    const VN_ARelation *relation = firstRelation(vn_elementOf(model), type);
    return relation ? std::optional<Switch>(relation) : std::nullopt;
}

bool isSwitchOf(const std::optional<Switch> &relationSwitch, __VN_Model *model, int type)
{
    const VN_ARelation *relation = firstRelation(vn_elementOf(model), type);
    return relationSwitch ? relation && relationSwitch->isOf(relation) : !relation;
}

// The switch is used up in any case: its curve goes to the element, or is dropped if the relation
// is missing.
void applySwitch(std::optional<Switch> &relationSwitch, __VN_Model *model, int type)
{
    __VN_Elem *elem = vn_elementOf(model);
    VN_ARelation *relation = firstRelation(elem, type);
    if (relationSwitch && relation)
        relationSwitch->apply(relation, elem, chapters::models);
    relationSwitch.reset();
}

// The last argument is never read. Its type selects the overload, so that SavedFitting can serve
// both curves and surfaces. The result is a reference, through which apply puts a new fitting into
// the model.
VN_SplFitting *&fittingOf(__VN_Model *model, int branch, const VN_SplFitting *)
{
    return branch ? model->branchSplFit : model->nodeSplFit;
}
VN_PtchFitting *&fittingOf(__VN_Model *model, int branch, const VN_PtchFitting *)
{
    return branch ? model->branchPtchFit : model->nodePtchFit;
}
__VN_Model *&carrierOf(VN_SplFitting &fitting)
{
    return fitting.curve;
}
__VN_Model *&carrierOf(VN_PtchFitting &fitting)
{
    return fitting.surface;
}

template <class Fitting>
class SavedFitting
{
    static constexpr bool isCurve = std::is_same_v<Fitting, VN_SplFitting>;

  public:
    void copyFrom(__VN_Model *model, int branch)
    {
        Fitting *own = fittingOf(model, branch, static_cast<Fitting *>(nullptr));
        __VN_GrafNode *node =
            own ? VN_findGlData(vn_currentGrafList(), carrierOf(*own), VN_GRAF_ANY) : nullptr;
        // A fitting whose curve or surface is not in the graph list is treated as none: carrier
        // stays empty, and apply will then only remove.
        if (!node)
            return;
        // A plain copy of the struct, whose pointers still refer to data of the model. So apply
        // replaces the carrier, and the frames of a curve fitting, before the copy is used.
        saved = *own;
        carrier.emplace(node);
        curves = copyCurves(vn_elementOf(model), relationOf(branch));
        relationSwitch = switchOf(model, relationOf(branch));
    }

    bool isOf(__VN_Model *model, int branch) const
    {
        Fitting *own = fittingOf(model, branch, static_cast<Fitting *>(nullptr));
        const auto isSame = [](const auto &a, const auto &b) { return memcmp(&a, &b, sizeof a) == 0; };
        // Either both are absent or both are present. The carrier is looked up through its Object
        // instead of the copied pointer, and scaling, rotation and translation must be equal byte
        // for byte.
        return !own == !carrier &&
               (!own ||
                (carrierOf(*own) == carrier->model() && isSame(own->scaling, saved.scaling) &&
                 isSame(own->rotation, saved.rotation) && isSame(own->translation, saved.translation) &&
                 areCurvesOf(curves, vn_elementOf(model), relationOf(branch)) &&
                 isSwitchOf(relationSwitch, model, relationOf(branch))));
    }

    void apply(__VN_Model *model, int branch)
    {
        // The present fitting is removed in any case. If none was saved, its carrier is gone or
        // there is no memory, the model is left without one.
        VN_modelRemoveFitting(model, isCurve, branch, /*updateDependents=*/0);
        __VN_Model *carrierModel = carrier ? carrier->model() : nullptr;
        Fitting *fitting = carrierModel ? allocate() : nullptr;
        if (!fitting)
            return;
        *fitting = saved;
        // The carrier may have been made anew at another address, so the copied pointer is not
        // relied on.
        carrierOf(*fitting) = carrierModel;
        if constexpr (isCurve) { // its frames are computed anew
            // The copied pointer belongs to the fitting from which it was taken, and keeping it
            // would give the frames two owners.
            fitting->frames = nullptr;
            fitting->nbFrames = 0;
        }
        fittingOf(model, branch, fitting) = fitting;
        // This comes before the curves and the switch, since applySwitch has to find the relation
        // on the element and drops the switch if there is none.
        VN_edModelSetFitting(model, carrierModel, isCurve, branch);
        applyCurves(curves, vn_elementOf(model), chapters::models);
        applySwitch(relationSwitch, model, relationOf(branch));
    }

  private:
    static int relationOf(bool branch)
    {
        return isCurve ? (branch ? VN_REL_BRANCH_CURVE_FITTING : VN_REL_NODE_CURVE_FITTING)
                       : (branch ? VN_REL_BRANCH_SURFACE_FITTING : VN_REL_NODE_SURFACE_FITTING);
    }

    static Fitting *allocate()
    {
        if constexpr (isCurve)
            return VN_fittingAllocate();
        else
            return VN_pfittingAllocate();
    }

    Fitting saved = {};
    std::optional<Object> carrier; // none: there was no deformation
    std::vector<SwitchedCurve> curves;
    std::optional<Switch> relationSwitch;
};

// Owns its lattices until apply gives them to the model. It cannot be copied, because two owners
// would dispose of the same lattices.
class SavedLattices
{
  public:
    SavedLattices() = default;
    SavedLattices(const SavedLattices &) = delete;
    ~SavedLattices()
    {
        for (VN_Lattice *lattice : lattices)
            VN_latticeDispose(&lattice);
    }

    void copyFrom(__VN_Model *model, bool branch)
    {
        VN_Lattice **own = branch ? model->branchLat : model->nodeLat;
        for (int i = 0; i < (branch ? model->nbBranchLat : model->nbNodeLat); ++i)
            if (VN_Lattice *copy = VN_latticeCopy(own[i]))
                lattices.push_back(copy);
        __VN_Elem *elem = lattices.empty() ? nullptr : VN_edGetElemFromLattice(model, branch, nullptr);
        if (elem) {
            curves = copyCurves(elem, /*relation=*/-1);
            origin = elem->isNew;
        }
        relationSwitch = switchOf(model, relationOf(branch));
        // The model has one curLat for both branches, so each of the two objects notes it, and
        // apply sets it only where lattices were saved.
        shown = model->curLat;
    }

    bool isOf(__VN_Model *model, bool branch) const
    {
        VN_Lattice **own = branch ? model->branchLat : model->nodeLat;
        const int count = branch ? model->nbBranchLat : model->nbNodeLat;
        // Number, order and contents must match. If there are none on either side, curves and
        // relation are not looked at.
        return std::equal(
                   lattices.begin(), lattices.end(), own, own + count,
                   [](const VN_Lattice *a, const VN_Lattice *b) { return vn_latticesEqual(*a, *b); }) &&
               (count == 0 ||
                (areCurvesOf(curves, VN_edGetElemFromLattice(model, branch, nullptr), /*relation=*/-1) &&
                 isSwitchOf(relationSwitch, model, relationOf(branch))));
    }

    void apply(__VN_Model *model, bool branch)
    {
        VN_modelRemoveLattice(model, branch, /*updateDependents=*/0);
        if (lattices.empty())
            return;
        for (size_t i = 0; i < lattices.size(); ++i)
            VN_modelAddILattice(model, branch, int(i), lattices[i]);
        // The model now uses these lattices, so the list must be emptied or the destructor would
        // dispose of them.
        lattices.clear();
        VN_edAddLattice(model, branch);
        // Looked up only after the lattices are back and VN_edAddLattice has run, since the curves
        // and the origin belong to this element.
        __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
        if (elem)
            elem->isNew = origin; // a save asks for the names of new elements
        applyCurves(curves, elem, chapters::lattices);
        applySwitch(relationSwitch, model, relationOf(branch));
        model->curLat = shown;
    }

  private:
    static int relationOf(bool branch) { return branch ? VN_REL_BRANCH_LATTICE : VN_REL_NODE_LATTICE; }

    std::vector<VN_Lattice *> lattices; // the active lattice and its keys
    std::vector<SwitchedCurve> curves;
    std::optional<Switch> relationSwitch;
    int32_t origin = VN_ELEM_MADE;
    int shown = 0;
};

struct SavedDeformers {
    SavedFitting<VN_SplFitting> curves[2]; // in all three arrays: [0] of the node, [1] of the branch
    SavedFitting<VN_PtchFitting> surfaces[2];
    SavedLattices lattices[2];

    explicit SavedDeformers(__VN_Model *model)
    {
        for (const int branch : {0, 1}) {
            curves[branch].copyFrom(model, branch);
            surfaces[branch].copyFrom(model, branch);
            lattices[branch].copyFrom(model, branch);
        }
    }
    bool isOf(__VN_Model *model) const
    {
        for (const int branch : {0, 1})
            if (!curves[branch].isOf(model, branch) || !surfaces[branch].isOf(model, branch) ||
                !lattices[branch].isOf(model, branch))
                return false;
        return true;
    }
    // Works once for each copy, because it gives away the lattices, curves and switches.
    // Afterwards the object must be replaced, as Deformers::exchange does.
    void apply(__VN_Model *model)
    {
        for (const int branch : {0, 1}) {
            curves[branch].apply(model, branch);
            surfaces[branch].apply(model, branch);
            lattices[branch].apply(model, branch);
        }
    }
};

class Deformers : public State
{
  public:
    explicit Deformers(const __VN_GrafNode *node) : object(node)
    {
        // Lives until the constructor ends, so the copy on the next line is made while it is in
        // force.
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        saved = std::make_unique<SavedDeformers>(vn_modelOf(node));
    }

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        return model && saved->isOf(model);
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;
        // The present state must be copied before apply changes the model. It then replaces the
        // copy that was used up and serves the next exchange.
        auto present = std::make_unique<SavedDeformers>(model);
        saved->apply(model);
        saved = std::move(present);
        // The removals in apply were told not to update dependents, so this is done once from the
        // root, when all deformations are in place.
        VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
        VN_latticeTouch(model, /*branch=*/1);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        changes.geometry = true;
        return true;
    }

  private:
    Object object;
    std::unique_ptr<SavedDeformers> saved;
};

} // namespace

void vn_modelSaveHistoryLattices(__VN_Model *model)
{
    if (const __VN_GrafNode *node = nodeToSave(model))
        save(std::make_unique<Deformers>(node));
}

// Returns whether a step was saved: false if nothing is being recorded or the node has no model.
bool vn_modelSaveHistoryDeformers(__VN_GrafNode *node)
{
    if (!records() || !vn_modelOf(node))
        return false;
    save(std::make_unique<Deformers>(node));
    return true;
}
