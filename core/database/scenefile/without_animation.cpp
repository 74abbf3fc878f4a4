/*
 * Zeroes values in place that the scene computes again in each frame, and puts the old bytes back
 * when the object dies. The constructor walks models, lights, shaders and custom effects, and what
 * it clears goes through clearBytes, which first notes the address and copies the bytes into one
 * shared buffer. The destructor copies them back from there, newest piece first. Since raw
 * addresses are kept, the geometry, lattices, knots and relation data must not be freed or moved
 * while the object exists.
 */
#include "core/database/scenefile/without_animation.h"

#include <string.h>

#include <algorithm>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/key_series.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/matter/light.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"

// Models that are computed from other models until the user changes them (core/construction/live_surface.h).
static std::vector<__VN_Model *> liveParts(const __VN_Elem *elem, __VN_Model *model)
{
    // Both flags are gathered over all forward relations before the choice, so an extruded or
    // revolved surface takes its models from vn_solidModels even if another relation also makes it
    // live.
    bool isLive = false, isSolid = false;
    for (const VN_ARelation &relation : vn_relations(elem->forward)) {
        isLive |= std::ranges::count(vn_madeFromOthers, relation.id) > 0 ||
                  relation.id == VN_REL_SURFACE_ZIP || relation.id == VN_REL_INVERTED_MODEL;
        isSolid |= relation.id == VN_REL_EXTRUDED_SURFACE || relation.id == VN_REL_REVOLVED_SURFACE;
    }
    return isSolid ? vn_solidModels(model) : isLive ? std::vector{model} : std::vector<__VN_Model *>();
}

// Saves the bytes before zeroing them. A piece holds an offset into `kept`, not a pointer, because
// the vector may move as it grows. After a piece of 4 bytes at start 0, one of 12 bytes gets start
// 4, and `kept` then holds 16.
void WithoutAnimation::clearBytes(void *address, size_t size)
{
    pieces.push_back({address, size, kept.size()});
    const auto *bytes = static_cast<const char *>(address);
    kept.insert(kept.end(), bytes, bytes + size);
    memset(address, 0, size);
}

// The size comes from the static type, so pass the object itself: a pointer variable would itself
// be zeroed, not what it points to.
template <class Value>
void WithoutAnimation::clear(Value &value)
{
    clearBytes(&value, sizeof value);
}

void WithoutAnimation::clearKnots(int uniformity, std::initializer_list<VN_NurbsDir *> directions)
{
    if (uniformity == VN_KNOTS_UNIFORM || uniformity == VN_KNOTS_NON_UNIFORM)
        return; // these knots don't depend on the points
    for (VN_NurbsDir *direction : directions) {
        clearBytes(direction->knots, size_t(direction->noKnots) * sizeof(double));
        clear(direction->start);
        clear(direction->end);
    }
}

// Clears values that are computed from points: phantom keys, and knots that depend on lengths
void WithoutAnimation::clearWhatFollowsPoints(VN_ModelType type, void *geometry)
{
    vn_PointRun points;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &points); ++runIndex) {
        // An open spline with phantom keys loses its first and last point. With a single point
        // both indexes are 0 and it is cleared twice, which the destructor's reverse order allows
        // for.
        const VN_Spline *spline = vn_splineOfRun(geometry, type, runIndex);
        if (spline && spline->phantom && !spline->closed && points.count > 0)
            for (const int key : {0, points.count - 1})
                clearPoint({geometry, type, runIndex}, key);
    }
    if (type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        clearKnots(curve->uniformity, {&curve->dir});
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        clearKnots(surface->uniformity, {&surface->uDir, &surface->vDir});
    }
}

// The width counts numbers, not bytes: a width of 4 means 32 bytes of doubles for NURBS, but 16
// bytes of floats for other types.
void WithoutAnimation::clearPoint(const vn_BlendPoints &points, int point)
{
    clearBytes(points.at(point),
               size_t(points.width()) * (points.isNurbs() ? sizeof(double) : sizeof(float)));
}

// Clears the points in clusters with keys, which the keys place. Other points of the model belong to the user.
void WithoutAnimation::clearHeldPoints(__VN_Model *model)
{
    if (!model->clusterAnim || !model->clusterAnim->active || model->nbdef != 1)
        return;
    void *geometry = model->data[0];
    // Stays false if no cluster with an active animation and a series curve holds a point. Phantom
    // keys and knots then keep their values, since no point that they follow was cleared.
    bool isHeld = false;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->anim && cluster->anim->active && vn_seriesCurve(vn_clusterSeries(cluster)))
            vn_eachClusterPoint(cluster, model->type, geometry, [&](int runIndex, int point, int) {
                clearPoint({geometry, model->type, runIndex}, point);
                isHeld = true;
            });
    if (isHeld)
        clearWhatFollowsPoints(model->type, geometry);
}

// Clears the values that are computed in each frame, whatever has moved the model
void WithoutAnimation::clearState(const __VN_Elem *elem, __VN_Model *model)
{
    // Here clear serves to save the old role; the zero is replaced at once. Assigning the new role
    // first would make the destructor bring back that one instead of the original.
    if (const int role = vn_roleWithoutSimulation(model->role); role != model->role) {
        clear(model->role);
        model->role = role;
    }
    // The first of several lattices is computed from the others, which are its keys.
    const auto clearFirst = [this](int count, VN_Lattice **lattices) {
        // A lone lattice isn't computed from others, so it stays. With 3 by 3 by 2 points, 18
        // vectors are saved and cleared.
        if (count > 1)
            clearBytes(lattices[0]->points,
                       size_t(lattices[0]->nx) * lattices[0]->ny * lattices[0]->nz * sizeof(VN_Vector));
    };
    clearFirst(model->nbNodeLat, model->nodeLat);
    clearFirst(model->nbBranchLat, model->branchLat);
    clearHeldPoints(model);
    if (model->type == VN_MODELTYPE_METABALL && model->definition)
        clear(static_cast<VN_Metaball *>(model->definition)->ratio); // computed from its weight
    for (const VN_ARelation &relation : vn_relations(elem->forward)) {
        if (relation.id == VN_REL_POSITION_LIMIT && relation.data)
            clear(static_cast<VN_RelPosLimData *>(relation.data)->settled);
        if (relation.id == VN_REL_ROTATION_LIMIT && relation.data)
            clear(static_cast<VN_RelRotLimData *>(relation.data)->settled);
    }
}

// Clears values of shaders and effects that have keys, since these can't be switched off
void WithoutAnimation::clearValues(custom_value_struct *first)
{
    const auto isKeyed = [](const fcurve *curve) { return curve && curve->nbKeys > 0; };
    for (custom_value_struct *value = first; value; value = value->next) {
        // The first curve governs both fvalue and color[0]. With keys on fcv[2] alone, just
        // color[2] is cleared, and the number and other components remain as the user set them.
        if (isKeyed(value->fcv[0]))
            clear(value->fvalue);
        for (int i = 0; i < 4; ++i)
            if (isKeyed(value->fcv[i]))
                clear(value->color[i]);
    }
}

WithoutAnimation::WithoutAnimation(VN_ElemDict *dict)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (const __VN_Elem *elem : vn_liveElements(models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (!model)
            continue;
        clearState(elem, model);
        // Shapes computed from other models are merely noted by address, for hasComputedShape;
        // being noted here doesn't clear their points.
        for (const __VN_Model *part : liveParts(elem, model))
            shaped.insert(part);
    }

    // The shape of an area light is computed from place, size and rotation, and the filter factor from its penumbra.
    const VN_ElemList &lights = dict->chapters[chapters::lights];
    for (__VN_Elem *elem : vn_liveElements(lights))
        if (light *lamp = vn_lightOf(elem)) {
            clear(lamp->areaShape);
            clear(lamp->filterFactor);
        }

    int cursor = 0;
    while (__VN_UDF *shader = vn_udfNext(&cursor))
        clearValues(shader->values);
    // The chain starts at values.next, so the entry embedded in the dialog itself is passed over,
    // whereas a shader's list is walked from its first entry.
    for (const __VN_CustomStatus *module :
         {&VN_cusModel, &VN_cusMotion, &VN_cusActor, &VN_cusMatter, &VN_cusTools})
        for (auto *effect = vn_firstSceneEffect(module); effect; effect = effect->next)
            clearValues(effect->dialog.values.next);
}

WithoutAnimation::~WithoutAnimation()
{
    // Newest first, because a place may have been cleared twice. If a point held 5, its pieces
    // hold 5 and then 0; going backwards writes 0 and then 5, while the other order would leave 0.
    for (size_t i = pieces.size(); i-- > 0;)
        memcpy(pieces[i].address, kept.data() + pieces[i].start, pieces[i].size);
}
