// Removes the curves of elements, and relations that are of no use without them.

#include <initializer_list>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

// ---- What a relation leaves in the objects that it joined

static void relaxModel(__VN_Elem *elem, int relid)
{
    __VN_Model *model = vn_modelOf(elem);
    switch (relid) {
    case VN_REL_MODEL_PATH:
        model->path = nullptr;
        // The path pointer is already null here, so this call sees the model without its path.
        vn_tanConstrUpdTanData(elem);
        break;
    case VN_REL_NODE_CURVE_FITTING:
    case VN_REL_BRANCH_CURVE_FITTING:
        // The comparison yields the branch argument, 0 for the node relation and 1 for the branch
        // relation, so both labels can share the code. The surface case below works the same way.
        VN_modelSplineFittingReset(model, relid == VN_REL_BRANCH_CURVE_FITTING);
        VN_edModelRelaxFitting(model, /*curve=*/1, relid == VN_REL_BRANCH_CURVE_FITTING);
        break;
    case VN_REL_NODE_SURFACE_FITTING:
    case VN_REL_BRANCH_SURFACE_FITTING:
        VN_modelPatchFittingReset(model, relid == VN_REL_BRANCH_SURFACE_FITTING);
        VN_edModelRelaxFitting(model, /*curve=*/0, relid == VN_REL_BRANCH_SURFACE_FITTING);
        break;
    default:
        break;
    }
}

// Cameras and lights both have these two pointers but use different relation types, so the caller
// passes the pair that applies. A relation that matches neither leaves the object as it is.
template <class Object>
static void relaxPaths(Object *object, int relid, int position, int interest)
{
    if (relid == position)
        object->positionPath = nullptr;
    else if (relid == interest)
        object->interestPath = nullptr;
}

// Clears what the object itself holds and leaves the relation in the dictionary. A caller that
// wants both gone removes the relation as well, as dropRelationWithoutCurves does.
void vn_itemRelaxRelationPtrs(VN_ElemDict *, int chapter, __VN_Elem *elem, int relid)
{
    if (!elem || !elem->data)
        return;
    if (chapter == chapters::models)
        relaxModel(elem, relid);
    else if (chapter == chapters::cameras)
        relaxPaths(vn_cameraOf(elem), relid, VN_REL_CAMERA_PATH, VN_REL_INTEREST_PATH);
    else if (chapter == chapters::lights)
        relaxPaths(vn_lightOf(elem), relid, VN_REL_LIGHT_PATH, VN_REL_LIGHT_INTEREST_PATH);
    else if (chapter == chapters::waves && relid == VN_REL_WAVE_PATH)
        if (__VN_Model *icon = VN_waveGetIconModel(vn_waveOf(elem)))
            icon->path = nullptr;
}

// Follows the backward relations from the part to the model that owns it, because the history is
// kept per model. The first owner found is saved and ends the search. Parts of other chapters,
// including models themselves, save nothing.
void vn_modelPartSaveHistory(VN_ElemDict *dict, const __VN_Elem *part, int chapter)
{
    // Lattices can be reached by two relations. Shapes and clusters have one, which is repeated to
    // fill both places.
    static const struct {
        VN_ChapKind chapter;
        VN_RelationType relations[2];
        void (*save)(__VN_Model *);
    } kinds[] = {
        {VN_CHAP_SHAPES, {VN_REL_SHAPE_ANIMATION, VN_REL_SHAPE_ANIMATION}, vn_modelSaveHistoryShapes},
        {VN_CHAP_CLUSTERS, {VN_REL_MODEL_CLUSTER, VN_REL_MODEL_CLUSTER}, vn_modelSaveHistoryClusters},
        {VN_CHAP_LATTICES, {VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE}, vn_modelSaveHistoryLattices}};

    for (const auto &kind : kinds)
        if (chapter == VN_cid.id[kind.chapter])
            for (const VN_ARelation &relation : vn_relations(part->backward))
                if (relation.id == kind.relations[0] || relation.id == kind.relations[1])
                    if (const __VN_Elem *owner = vn_elementAt(dict, relation))
                        return kind.save(vn_modelOf(owner));
}

// ---- The curves of one element whose types are switched on

namespace
{

// These are passed as a bool, so their order matters: the first must stay 0 and the second 1.
enum { ONLY_ELEMENT, WITH_DEFORMATIONS };

// Serves for a single pass over one element: the count and the flags below only grow and are never
// cleared. Which curves it touches depends on the type flags in VN_ATD, so the caller sets those
// first. findsCurves() has to be asked before run(), which takes the curves away.
struct Reset {
    VN_ElemDict *dict;
    int chapter;
    __VN_Elem *elem;
    int index;
    bool freesCurves; // else they are only detached

    // Counts detached curves too, and also those that stay alive because another element uses
    // them.
    int count = 0;
    // Kinds of the removed curves
    bool hadShapes = false, hadClusters = false, hadDecay = false, hadSpread = false;

    void run()
    {
        // Must come before the loop, because a switch is found through the relation to the curve
        // that it switches, and the loop removes those relations.
        if (freesCurves)
            removeSwitches();
        // The number of relations is read again on each turn because removals shorten the list.
        // With curves at 0 and 1 and an object at 2, both curves are removed at position 0, then
        // the object is at 0 and the index moves on to 1, which ends the loop.
        for (int group = 0; group < elem->forward.nbGroups; ++group)
            for (int index = 0; index < elem->forward.groups[group].nbRels;)
                if (!removeCurve(group, index)) // after a removal, the next curve is at the same place
                    ++index;
        // Detached curves still exist, so the animation file and the values that depended on the
        // curves are left alone.
        if (!freesCurves)
            return;

        if (count > 0)
            VN_edCheckAnimFileDispose(elem, chapter);
        cleanUpAfterCurves();
    }

    // Lets the caller save the history only when there is something to remove. It uses the same
    // test as the removal, so curves of types that are switched off don't count.
    bool findsCurves() const
    {
        for (const VN_ARelation &rel : vn_relations(elem->forward))
            if (curveOf(rel))
                return true;
        return false;
    }

  private:
    // Null: the relation doesn't lead to a curve, or its type is switched off
    fcurve *curveOf(const VN_ARelation &rel) const
    {
        // Animation files are in the same chapter as curves, so the chapter alone can't tell them
        // apart.
        if (rel.chapter != chapters::animation || vn_isAnimFileRelation(rel.id))
            return nullptr;
        const __VN_Elem *holder = VN_elemdictGetElem(dict, chapters::animation, rel.elem);
        auto *curve = holder && holder->hierLevel >= 1 ? vn_curveOf(holder) : nullptr;
        return curve && VN_attdictGetFcurveFlag(&VN_ATD, curve->type) ? curve : nullptr;
    }

    // Removes the curves that switch the animation, which would otherwise stay in the scene without an owner.
    void removeSwitches()
    {
        std::vector<VN_ARelation *> switched; // collected first: removing a switch changes the relations
        // A negative fcvElem means that the relation has no switch. Relations whose own curve is
        // going to stay keep their switch.
        for (VN_ARelation &rel : vn_relations(elem->forward))
            if (rel.fcvElem >= 0 && curveOf(rel))
                switched.push_back(&rel);
        for (VN_ARelation *relation : switched)
            vn_edRemoveSwitchCurve(relation, elem->data, chapter);
    }

    // Returns whether the list became shorter, not whether a curve was found. If a relation stays
    // in place after its curve was handled, false makes run() step past it instead of trying it
    // forever.
    bool removeCurve(int group, int position)
    {
        const VN_ARelation &rel = *elem->forward.groups[group].rels[position];
        fcurve *curve = curveOf(rel);
        if (!curve)
            return false;
        // Copied now because `rel` refers to an entry of the list that the deletion below changes.
        const int curveIndex = rel.elem;
        __VN_Elem *holder = VN_elemdictGetElem(dict, chapters::animation, curveIndex);

        ++count;
        // With these starting values, a type for which no relation is filled in drops no relation
        // and sets no flag.
        int relid = -1, rule = 0, serial;
        VN_fcvGetRelInfo(curve->type, &relid, &rule, &serial);
        // Taken before both calls that can shorten the list, so the comparison at the end covers
        // the curve's relation and the ones dropped along with it.
        const int before = elem->forward.groups[group].nbRels;
        VN_elemdictSetDeleteElem(dict, chapters::animation, holder, curveIndex, index, /*keepIfShared=*/1,
                                 /*freeSlot=*/freesCurves, chapter);
        // If a curve's rule isn't the first one of its relation, the relation also leads to an object. Fittings and
        // quick stretches do without curves.
        if (rule > 1 && !(relid >= VN_REL_NODE_CURVE_FITTING && relid <= VN_REL_QUICK_STRETCH))
            dropRelationWithoutCurves(group, relid);
        noteKind(relid);
        if (freesCurves && holder->deleteState != VN_ELEM_LIVE) // else another element uses the curve
            VN_fcurveRemove(&curve);

        return elem->forward.groups[group].nbRels < before;
    }

    // Removes relations that are of no use without their curves, such as those to a path.
    void dropRelationWithoutCurves(int group, int relid)
    {
        // Takes the counts after a curve has gone. If a relation type led to one object and two
        // curves, removing the first curve leaves 2 relations with 1 curve, and nothing happens.
        // Removing the second leaves 1 relation with 0 curves, and the relation to the object is
        // dropped.
        const VN_RelList &list = elem->forward.groups[group];
        int remaining = 0, curves = 0;
        for (VN_ARelation &relation : vn_relations(list))
            if (relation.id == relid) {
                ++remaining;
                curves += relation.chapter == chapters::animation;
            }
        if (remaining == 0 || curves > 0)
            return;

        // Without this, a model could keep pointing to a path to which it no longer has a
        // relation.
        vn_itemRelaxRelationPtrs(dict, chapter, elem, relid);
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, relid);
    }

    // The flags add up over all removed curves, so the clean-up runs once per kind however many
    // curves there were.
    void noteKind(int relid)
    {
        hadShapes = hadShapes || relid == VN_ATTR_SHAPE_INTERPOLATION || relid == VN_ATTR_SHAPE_WEIGHTS;
        hadClusters =
            hadClusters || relid == VN_ATTR_CLUSTER_INTERPOLATION || relid == VN_ATTR_CLUSTER_WEIGHTS;
        hadDecay = hadDecay || relid == VN_ATTR_WAVE_DECAY;
        hadSpread = hadSpread || relid == VN_ATTR_WAVE_SPREAD;
    }

    void cleanUpAfterCurves()
    {
        // Definitions are deleted from the last one down, so the indices still to come stay valid.
        // With 4 definitions, 3, 2 and 1 are deleted and definition 0 stays as the basic shape.
        if (hadShapes && chapter == chapters::shapes && elem->data) {
            __VN_Model *model = vn_modelOf(elem);
            for (int i = model->nbdef - 1; i >= 1; --i)
                VN_modelDeleteIDefinition(model, i);
            VN_edDisposeShape(model);
        }
        // The cluster animation is kept in the models, so they are looked up through the relations
        // that lead to this element. There may be more than one.
        if (hadClusters && chapter == chapters::clusters)
            for (const __VN_Elem *owner :
                 vn_relationSources(dict, elem, VN_RELGR_PARAM, VN_REL_MODEL_CLUSTER, chapters::models))
                vn_modelDeleteAllClusterAnim(vn_modelOf(owner));
        if (chapter == chapters::waves && elem->data) {
            if (hadDecay)
                VN_waveInitDecay(vn_waveOf(elem));
            if (hadSpread)
                VN_waveInitSpread(vn_waveOf(elem));
        }
    }
};

// The elements with a model's deformations, and the relations to them. The shapes are the first entry
constexpr struct {
    // Holds the kind and not the chapter number, because the numbers are looked up in VN_cid at
    // run time. Lattices have two entries since a node and a branch are related to theirs by
    // different types.
    VN_ChapKind chapter;
    int relation;
} deformations[] = {{VN_CHAP_SHAPES, VN_REL_SHAPE_ANIMATION},
                    {VN_CHAP_CLUSTERS, VN_REL_MODEL_CLUSTER},
                    {VN_CHAP_LATTICES, VN_REL_NODE_LATTICE},
                    {VN_CHAP_LATTICES, VN_REL_BRANCH_LATTICE}};

// Collects from all groups and returns a list of its own, so callers can remove relations while
// they go through it. Unlike vn_forEachModelPart, it doesn't stop at the first lattice.
std::vector<__VN_Elem *> deformationsOf(VN_ElemDict *dict, const __VN_Elem *elem, int which)
{
    std::vector<__VN_Elem *> result;
    for (int group = 0; group < elem->forward.nbGroups; ++group) {
        const auto more = vn_relationTargets(dict, elem, group, deformations[which].relation,
                                             VN_cid.id[deformations[which].chapter]);
        result.insert(result.end(), more.begin(), more.end());
    }
    return result;
}

// Returns the number of curves taken from the element and, if asked, from its deformations. A
// model with 2 curves, a shape element with 1 and two clusters with 1 each gives 5. The recursion
// is one level deep, because only models have deformations here.
int resetElement(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, bool freeCurves,
                 bool withDeformations)
{
    int count = 0;
    if (withDeformations && chapter == chapters::models)
        for (int i = 0; i < int(std::size(deformations)); ++i)
            for (__VN_Elem *each : deformationsOf(dict, elem, i))
                count += resetElement(dict, each, VN_cid.id[deformations[i].chapter], each->index, freeCurves,
                                      WITH_DEFORMATIONS);

    Reset reset{dict, chapter, elem, index, freeCurves};
    // The history has to be saved while the curves still exist. Detaching saves nothing.
    if (freeCurves && reset.findsCurves())
        vn_modelPartSaveHistory(dict, elem, chapter);
    reset.run();
    if (reset.count > 0 && !VN_standaloneRenderer) {
        // The time is in seconds: frame 30 at 24 frames per second gives 1.25. Either branch
        // leaves all types switched on, so a caller that needs a narrower choice afterwards sets
        // it again.
        if (VN_glbAnim.highlightKey)
            vn_markKeyedNodes(float(VN_frameCurrent) / VN_frameRate);
        else
            VN_fcvTableSet(VN_ALL_TYPES); // the same state of the types, but without a loop over all nodes
    }

    return count + reset.count;
}

} // namespace

// Only curves of types that are switched on are affected, so callers choose the types first. A
// missing dictionary or element counts as 0 curves.
int VN_elemdictResetElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int remove)
{
    return dict && elem ? resetElement(dict, elem, chapter, index, remove, WITH_DEFORMATIONS) : 0;
}

// ---- All curves

static void disposeDeformation(__VN_Model *model, int which)
{
    if (deformations[which].chapter == VN_CHAP_CLUSTERS)
        for (kluster *each = model->klusters; each; each = each->next)
            VN_edDisposeCluster(model, each);
    // The relation of the entry tells which of the model's two lattices is meant. Shapes match
    // neither condition and need nothing here.
    if (deformations[which].chapter == VN_CHAP_LATTICES)
        VN_edDisposeLattice(model, deformations[which].relation == VN_REL_BRANCH_LATTICE);
}

// Chooses the types itself, unlike VN_elemdictResetElemAnim, and so ignores what the caller had
// switched on.
void VN_edRemoveElemAnim(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int remove)
{
    if (!dict || !elem)
        return;

    if (chapter == chapters::models && elem->data)
        for (int i = 0; i < int(std::size(deformations)); ++i) {
            // Set anew for each kind, since every chapter has its own types and an earlier reset
            // may have changed the table.
            VN_setFcvTableEntriesFromChap(VN_cid.id[deformations[i].chapter]);
            for (__VN_Elem *each : deformationsOf(dict, elem, i))
                resetElement(dict, each, VN_cid.id[deformations[i].chapter], each->index, remove,
                             WITH_DEFORMATIONS);
            // Comes after the resets, which still need the elements of the deformation.
            disposeDeformation(vn_modelOf(elem), i);
        }
    VN_fcvTableSet(VN_ALL_TYPES); // includes types that no single entry of "Reset" removes
    resetElement(dict, elem, chapter, index, remove, WITH_DEFORMATIONS);
}

// ---- By kind

// Called for every model that is freed, even if thousands have no element, so it must not search for the element.
void VN_modelResetAll(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = dict && model ? VN_elemdictGetElem(dict, chapters::models, model->elem) : nullptr;
    // The element must point back to this model. If the stored index leads to another object's
    // element, that object's animation is left untouched.
    if (!elem || elem->data != model)
        return;

    VN_setFcvTableEntriesFromChap(chapters::models);
    VN_elemdictResetElemAnim(dict, elem, chapters::models, model->elem, VN_FREE_CURVES);
}

void VN_modelResetShape(__VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return;
    VN_setFcvTableEntriesFromChap(chapters::shapes);
    // The 0 is the position of the shapes in `deformations`, so it has to change if the order of
    // that table does.
    for (__VN_Elem *shape : deformationsOf(vn_currentDict(), elem, /*which=*/0))
        resetElement(vn_currentDict(), shape, chapters::shapes, shape->index, VN_FREE_CURVES, ONLY_ELEMENT);
}

void VN_modelResetMaterial(__VN_Model *, __VN_Material *material)
{
    // The curves are found through the material itself, so the model isn't needed. Textures are
    // handled in the same way below.
    vn_edFcvRemoveAll(material, chapters::materials);
}

void VN_modelResetTexture(__VN_Model *, __VN_LclMap *texture)
{
    vn_edFcvRemoveAll(texture, chapters::textures2D);
}

void VN_modelResetTexture3D(__VN_Model *, __VN_Texture3D *texture)
{
    vn_edFcvRemoveAll(texture, chapters::textures3D);
}

// ---- Of one relation of a model

static void resetLattice(__VN_Model *model, bool branch)
{
    // With a count of 0 or 1 there is no lattice animation to delete.
    if ((branch ? model->nbBranchLat : model->nbNodeLat) > 1)
        VN_modelDeleteLatticeAnimation(model, branch);
}

static void resetShapes(__VN_Model *model, int fcvType)
{
    // For any other type only the weight curve is reset, and the shape definitions stay.
    if (fcvType != VN_FCV_SHAPE_INTERPOLATION) {
        vn_resetShapeWeightFcurve(model);
        return;
    }
    vn_shapeWeightFcurveDispose(model);
    // Goes down to 1 and keeps definition 0. A failed deletion is reported, and the loop still
    // goes on to the others.
    for (int i = model->nbdef - 1; i >= 1; --i)
        if (!VN_modelDeleteIDefinition(model, i))
            vn_printMessage(VN_SEVERITY_ERROR, "ModelResetShape: invalid index: %d.", i);
}

static void removeCurvesOfTypes(__VN_Model *model, int first, int last)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    // Everything is switched off first, so that the reset removes only the types from `first` to
    // `last`, both included.
    VN_fcvTableSet(VN_NO_TYPES);
    for (int type = first; type <= last; ++type)
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
    VN_elemdictResetElemAnim(dict, elem, chapters::models, vn_indexOf(elem), VN_FREE_CURVES);
}

// Mode 0 removes the curves of the given relation. Other modes act on the animation data of
// fittings, clusters and shapes, and ignore relations that aren't listed in the switch.
void VN_modelResetFcv(__VN_Model *model, int chapter, int group, int relid, int mode, int first, int last,
                      int *flag)
{
    if (!model)
        return;
    if (mode == 0) {
        // A path is taken off as a whole, together with the model's pointer to it, so the general
        // removal of curves below is skipped.
        if (relid == VN_REL_MODEL_PATH) {
            VN_pathElementRelax(model, VN_GRAF_MODEL);
            vn_itemRelaxRelationPtrs(vn_currentDict(), chapter, vn_elementOf(model), relid);
            return;
        }
        vn_edFcvRemove(model, chapter, group, relid, relid);
        if (relid == VN_REL_NODE_LATTICE || relid == VN_REL_BRANCH_LATTICE)
            resetLattice(model, relid == VN_REL_BRANCH_LATTICE);
        return;
    }

    switch (relid) {
    case VN_REL_NODE_CURVE_FITTING:
    case VN_REL_BRANCH_CURVE_FITTING:
    case VN_REL_NODE_SURFACE_FITTING:
    case VN_REL_BRANCH_SURFACE_FITTING:
        // A null or zero flag leaves the fitting curves as they are. The other cases don't look at
        // the flag.
        if (flag && *flag)
            removeCurvesOfTypes(model, first, last);
        break;
    case VN_ATTR_CLUSTER_INTERPOLATION:
    case VN_ATTR_CLUSTER_WEIGHTS:
        VN_modelDeleteClusterAnim(model, model->klusters);
        break;
    case VN_REL_SHAPE_ANIMATION:
        // Here `first` isn't the start of a range but the one type that decides between the
        // weights and the definitions.
        resetShapes(model, first);
        break;
    }
}

void VN_modelResetGeomRelatedAnim(VN_ElemDict *, __VN_Model *model)
{
    if (!model || !vn_elementOf(model))
        return;

    // Shape curves are found through the model's relations, so they go before the deformations are
    // taken apart.
    VN_modelResetShape(model);
    VN_modelRemoveLattice(model, /*branch=*/0, /*updateDependents=*/0);
    VN_klusterDisposeAll(model);
    VN_clusterDispose(&model->clusterAnim);
    // 0 stands for the node's own fitting and 1 for that of the branch.
    for (const int branch : {0, 1}) {
        VN_modelSplineFittingReset(model, branch);
        VN_modelPatchFittingReset(model, branch);
    }
    VN_modelUnlinkAllWaves(model);
    VN_pathDelete(model);
}
