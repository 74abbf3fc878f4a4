// Relations between models and the curves and surfaces from which they were made, so that they follow changes. Most of
// these relations exist twice, once for each property of the generator on which the model depends.

#include "core/database/sceneelem.h"

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/construction/skinning.h"
#include "core/construction/surface_frame.h"
#include "core/construction/surface_of_curves.h"
#include "core/construction/surface_zip.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/errors.h"

// Takes over `data`, which is freed if the relation can't be added.
static void relate(int source, int dest, int id, int rule = 1, void *data = nullptr)
{
    // Without a dictionary the addition isn't attempted, and the data is freed just as after a
    // failed one.
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !VN_elemdictAddCompleteRelation(dict, &VN_RD, source, dest, id, rule, /*position=*/0, data))
        vn_relFreeData(id, chapters::models, dest, data);
}

// The data belongs to the first relation with the first generator. All other generators may be null.
static void setGenerators(__VN_Model *model, __VN_Model *const *generators, int count, int id, void *data)
{
    constexpr int secondRule = 2;
    for (int i = 0; i < count; ++i) {
        // The first generator isn't skipped even if it is null, because its relation carries the
        // data, which `relate` must either store or free. With two generators of which the second
        // is null, two relations are requested instead of four.
        if (!generators[i] && i > 0)
            continue;
        relate(vn_edModelIndex(model), vn_edModelIndex(generators[i]), id, /*rule=*/1,
               i == 0 ? data : nullptr);
        relate(vn_edModelIndex(model), vn_edModelIndex(generators[i]), id, secondRule);
    }
    // Called once, after the loop, when the relations with all generators have been requested.
    vn_surfaceFrameBegin(vn_elementOf(model), id);
}

void VN_edModelSetBoolean(__VN_Model *result, __VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data)
{
    __VN_Model *const operands[] = {first, second};
    setGenerators(result, operands, 2, VN_REL_ANIMATED_BOOLEAN, data);
}

void VN_edModelSetExtrusion(__VN_Model *result, __VN_Model *profile, __VN_Model *path,
                            __VN_ExtrusionData *data)
{
    // The order matters: setGenerators attaches the data to entry 0, here the profile.
    __VN_Model *const curves[] = {profile, path};
    setGenerators(result, curves, 2, VN_REL_EXTRUDED_SURFACE, data);
}

void VN_edModelSetRevolution(__VN_Model *result, __VN_Model *profile, __VN_Model *axis,
                             __VN_RevolutionData *data)
{
    __VN_Model *const curves[] = {profile, axis};
    setGenerators(result, curves, 2, VN_REL_REVOLVED_SURFACE, data);
}

void VN_edModelSetSkinning(__VN_Model *result, __VN_Model **sections, __VN_SkinningData *data)
{
    // `data` must not be null, and `sections` needs at least NB_SPLINE entries. The count is
    // passed separately because setGenerators may already have freed the data when it gets to the
    // second section.
    setGenerators(result, sections, data->NB_SPLINE, VN_REL_SKINNED_SURFACE, data);
}

// `curves` must have four entries, but those after the first may be null. With three curves, six
// relations are requested, two for each.
void VN_edModelSetFourSided(__VN_Model *result, __VN_Model **curves, __VN_FourSidedData *data)
{
    setGenerators(result, curves, 4, VN_REL_FOUR_SIDED_SURFACE, data);
}

void VN_edModelSetExtract(__VN_Model *curve, __VN_Model *surface, __VN_ExtractData *data)
{
    // A single generator is passed as an array of one entry. The address of the parameter is
    // enough, as setGenerators doesn't keep it.
    setGenerators(curve, &surface, 1, VN_REL_EXTRACTED_CURVE, data);
}

void vn_edModelSetZip(__VN_Model *zipped, __VN_Model *support, VN_RelZipData *data)
{
    setGenerators(zipped, &support, 1, VN_REL_SURFACE_ZIP, data);
}

void VN_edModelSetSymmetry(__VN_Model *model, __VN_Model *reference, VN_RelSymmData *data)
{
    // Unlike the relations made by setGenerators, this one exists only once, with rule 1.
    relate(vn_edModelIndex(model), vn_edModelIndex(reference), VN_REL_SYMMETRY_CONSTRAINT, /*rule=*/1, data);
    for (__VN_Model *moved : {model, reference}) // either of them may depend on the other
        vn_invKinInvalidateFollowers(moved);
}

// Null points are left out, so that two points give two relations. The followers are invalidated
// in any case.
void VN_edElmSetPntsConstr(__VN_Model *model, __VN_Model *a, __VN_Model *b, __VN_Model *c, int id)
{
    for (__VN_Model *point : {a, b, c})
        if (point)
            relate(vn_edModelIndex(model), vn_edModelIndex(point), id);
    vn_invKinInvalidateFollowers(model);
}

// Setting and relaxing must pass the same flags, because each of the four combinations has its own
// relation.
static int vn_edFittingRelationId(int curve, int branch)
{
    if (curve)
        return branch ? VN_REL_BRANCH_CURVE_FITTING : VN_REL_NODE_CURVE_FITTING;
    return branch ? VN_REL_BRANCH_SURFACE_FITTING : VN_REL_NODE_SURFACE_FITTING;
}

void VN_edModelSetFitting(__VN_Model *model, __VN_Model *deformer, int curve, int branch)
{
    setGenerators(model, &deformer, 1, vn_edFittingRelationId(curve, branch), /*data=*/nullptr);
}

// Removes all relations with this id that start at the element, whatever their rules and targets,
// so one call covers both relations made for each generator.
static void removeRelations(int index, int id)
{
    if (VN_ElemDict *dict = vn_currentDict())
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, id);
}

void VN_edModelRelaxFitting(__VN_Model *model, int curve, int branch)
{
    const int id = vn_edFittingRelationId(curve, branch);
    __VN_Elem *elem = vn_elementOf(model);
    // The switch curve is reached through the relation, so it has to go first. Once the relation
    // is removed, there would be no way to find the curve from here.
    if (VN_ARelation *relation =
            elem ? VN_elemdictGetRelation(vn_currentDict(), elem, id, /*chapter=*/-1, /*n=*/0) : nullptr)
        vn_edRemoveSwitchCurve(relation, model, chapters::models);
    removeRelations(vn_edModelIndex(model), id);
}

// The target is a cluster, not a model, so its index is taken from its own element. One relation
// with rule 1 is enough here.
static void relateCluster(__VN_Model *model, kluster *cluster, int id)
{
    relate(vn_edModelIndex(model), vn_indexOf(vn_elementOf(cluster)), id);
}

void VN_edModelGenMovePtSet(__VN_Model *model, kluster *cluster)
{
    relateCluster(model, cluster, VN_REL_MOVED_POINTS);
}

void VN_edModelDefMovePtSet(__VN_Model *model, kluster *cluster)
{
    relateCluster(model, cluster, VN_REL_MOVED_DEFINITION);
}

// Checking for relations

static bool hasRelation(__VN_Model *model, int id)
{
    const __VN_Elem *elem = vn_elementOf(model);
    // A result of 0 is a match too; only negative values mean that there is none.
    return elem && vn_relCheck(&elem->forward, VN_RELGR_GEOM, id) >= 0;
}

int VN_modelHasRegenModellingRel(__VN_Model *model)
{
    return std::any_of(std::begin(vn_madeFromOthers), std::end(vn_madeFromOthers),
                       [=](int id) { return hasRelation(model, id); });
}

int VN_modelHasModellingRel(__VN_Model *model)
{
    return VN_modelHasRegenModellingRel(model) || hasRelation(model, VN_REL_SURFACE_ZIP);
}

int VN_modelHasSelfModellingRel(__VN_Model *model)
{
    // Files may contain relation 261, which is never created any more
    return hasRelation(model, VN_REL_INVERTED_MODEL) || hasRelation(model, 261);
}

// Removing construction relations

static std::vector<__VN_Elem *> withoutDuplicates(std::vector<__VN_Elem *> models)
{
    // Only neighbours are merged, and the order is kept. setGenerators adds both relations with a
    // generator one after the other, so that A, A, B, B becomes A, B.
    models.erase(std::unique(models.begin(), models.end()), models.end());
    return models;
}

static std::vector<__VN_Elem *> generatorsOf(const __VN_Elem *made, int id)
{
    return withoutDuplicates(vn_relationTargets(vn_currentDict(), made, VN_RELGR_GEOM, id, chapters::models));
}

// The opposite direction of generatorsOf: finds the models whose relations lead to this generator.
static std::vector<__VN_Elem *> madeFrom(const __VN_Elem *generator, int id)
{
    return withoutDuplicates(
        vn_relationSources(vn_currentDict(), generator, VN_RELGR_GEOM, id, chapters::models));
}

// Deletes generators that are separate models and have no other relations.
static void vn_edDeleteFreeGenerators(const std::vector<__VN_Elem *> &generators)
{
    // Generators in a hierarchy are only noted in the loop, so that there is one message at the
    // end, however many there are.
    bool inHierarchy = false;
    for (__VN_Elem *elem : generators) {
        const __VN_Model *model = vn_modelOf(elem);
        // Generators that are already deleted, or have no model, are passed over.
        if (elem->deleteState != VN_ELEM_LIVE || !model)
            continue;
        if (model->father || model->son)
            inHierarchy = true;
        else if (elem->grafNode && !VN_elemdictIsElemUsed(elem, /*ignoreHierarchy=*/0))
            VN_graflistDeleteGrafnode(vn_currentGrafList(), elem->grafNode);
    }

    if (inHierarchy)
        vn_surfaceMessage("Cannot delete generators that are in a hierarchy.", VN_SEVERITY_ERROR);
}

void VN_edFreezeConstructFromModel(__VN_Model *model, int id, int deleteGenerators)
{
    __VN_Elem *elem = vn_elementOf(model);
    if (VN_elemdictRelationsCount(vn_currentDict(), elem, VN_FORWARD, VN_RELGR_GEOM, VN_RELGR_GEOM, id,
                                  chapters::models) == 0)
        return;

    // The generators are found through the relations, so they must be collected before these are
    // removed.
    const std::vector<__VN_Elem *> generators = generatorsOf(elem, id);
    removeRelations(elem->index, id);
    // Zipping concerns both sides, so the points of the model and of its former supports are
    // marked again, now that the relations are gone.
    if (id == VN_REL_SURFACE_ZIP) {
        vn_zipMarkPoints(model);
        for (const __VN_Elem *support : generators)
            vn_zipMarkPoints(vn_modelOf(support));
    }
    // Must follow the removal. Before it, the generators would still count as used by this model
    // and none would be deleted.
    if (deleteGenerators)
        vn_edDeleteFreeGenerators(generators);
}

// Works from the generator's side: releases the models made from `source`, whereas
// VN_edFreezeConstructFromModel releases a model from its generators.
void VN_edRelaxRelFromDelModel(__VN_Model *source, int id)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(source);
    if (!elem)
        return;

    // The list is a separate copy, so relations can be removed in the loop without disturbing it.
    for (__VN_Elem *made : madeFrom(elem, id)) {
        // A surface keeps its other trimming curves, and its relations with other surfaces to which it is zipped.
        const std::vector<__VN_Elem *> generators = generatorsOf(made, id);
        // If a result has the generators S, A and B, and curve A goes, two others remain and only
        // the relation with A is removed. With just S and A, one other remains, which isn't
        // enough, and all relations with this id go.
        const bool keepsOthers =
            id == VN_REL_SURFACE_ZIP ||
            (id == VN_REL_TRIM_OR_PROJECTION && source->type == VN_MODELTYPE_NURBS_CURVE &&
             std::count_if(generators.begin(), generators.end(),
                           [=](const __VN_Elem *generator) { return generator != elem; }) > 1);
        if (keepsOthers)
            VN_elemdictRemoveRelationPair(dict, &VN_RD, made->index, elem->index, id);
        else
            removeRelations(made->index, id);
        if (made->data)
            vn_zipMarkPoints(vn_modelOf(made)); // a surface that is computed again loses its marks
    }
    // The source is marked once, after its relations with all the models made from it have been
    // removed.
    vn_zipMarkPoints(source);
}
