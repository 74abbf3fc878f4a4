/*
 * Gives surfaces that are made from curves what they share: finding the curve in a model, copying
 * it into world space, storing the finished surface and telling whether it has to be made again.
 * The finders only lend out the model's own geometry, while vn_worldSpline and vn_worldNurbsCrv
 * return copies that the caller owns. When a relation is updated, vn_updNodeCurve fetches an input
 * and vn_surfaceIsNew passes on that the surface has changed. A vn_Digest is fed what a surface
 * depends on, in a fixed order, and vn_surfaceIsUpToDate compares the sum with the one it was made
 * from.
 */
#include "core/geometry/surface_of_curves.h"

#include <string.h>

#include <algorithm>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/editor_calls.h"
#include "core/geometry/face.h"
#include "core/geometry/patch.h"
#include "core/geometry/trim/composite.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "core/system/status.h"

// ---- Curves

VN_Spline *vn_modelSpline(const __VN_Model *model)
{
    if (!model || !model->definition)
        return nullptr;
    if (model->type == VN_MODELTYPE_SPLINE)
        return static_cast<VN_Spline *>(model->definition);

    auto *face = model->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(model->definition) : nullptr;
    return face && face->isSpline ? &face->contour : nullptr;
}

__VN_NurbsCrv *vn_modelNurbsCrv(const __VN_Model *model)
{
    if (!model || !model->definition)
        return nullptr;
    if (model->type == VN_MODELTYPE_NURBS_CURVE)
        return static_cast<__VN_NurbsCrv *>(model->definition);

    // A NURBS face has its outline as nurbsCurves[0] and counts it in nbHoles, so the count must
    // be above 0 before that curve is read.
    auto *face = model->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(model->definition) : nullptr;
    return face && !face->isSpline && face->nbHoles > 0 ? face->nurbsCurves : nullptr;
}

vn_SplinePtr vn_worldSpline(const __VN_Model *model)
{
    VN_Spline *spline = vn_modelSpline(model);
    if (!spline || spline->nbKey < 1)
        return nullptr;

    // An expanded bezier has its handles as keys of their own, three to a segment: an open one of
    // 3 keys comes back with 7.
    vn_SplinePtr copy(spline->type == VN_SPLINETYPE_BEZIER ? VN_bezierExpand(spline) : VN_splineCopy(spline));
    if (copy)
        VN_splineTransform(copy.get(), model->latdep->gmat);
    return copy;
}

vn_NurbsCrvPtr vn_worldNurbsCrv(const __VN_Model *model)
{
    const __VN_NurbsCrv *curve = vn_modelNurbsCrv(model);
    // Without a curve the copy stays empty, and the model, which may then be null, isn't
    // dereferenced below.
    vn_NurbsCrvPtr copy(curve ? VN_nurbsCrvCopy(curve) : nullptr);
    if (copy)
        VN_nurbsCrvApplyMatrix(copy.get(), model->latdep->gmat, 0);
    return copy;
}

// ---- The surface

int vn_modelTakeSurface(__VN_Model **model, const char *name, VN_ModelType type, void *geometry)
{
    // Takes over the geometry whether it succeeds or not: after a failure it has been disposed of
    // here. *model may be null at the call and is written only on success.
    __VN_Model *taker = *model ? *model : VN_modelAllocate(name);
    const bool sameKind = taker && taker->nbdef > 0 && taker->type == type;
    // A definition of another type makes room for the new one. With the same type, the geometry
    // takes the place of definition 0 instead.
    if (taker && !sameKind)
        VN_modelDeleteDefinition(taker, 0);

    const int taken = sameKind ? VN_modelSubstituteIDefinition(taker, 0, geometry)
                               : VN_modelAddDefinition(taker, type, geometry);
    if (!taken) {
        vn_geometryKind(type)->dispose(geometry);
        // Only a model allocated here is disposed of. One that the caller passed in stays.
        if (!*model && taker)
            VN_modelDispose(&taker, 0);
        return 0;
    }

    taker->flags |= VN_MARK_REBUILT;
    *model = taker;
    return 1;
}

// ---- Its relation

__VN_Model *vn_updNodeCurve(const VN_UpdNode *node, int curve)
{
    // Curves sit at every second input: curve 3 is read from input 6. In 64 bits the doubling
    // can't overflow.
    const int64_t input = 2 * int64_t(curve);
    if (curve < 0 || input >= node->nbInputs || !node->inputs[input].active)
        return nullptr;

    auto *model = static_cast<__VN_Model *>(node->inputs[input].object);
    return model && model->definition ? model : nullptr;
}

void vn_surfaceIsNew(__VN_Model *surface)
{
    VN_modelTouchGeometry(surface);
    if (VN_GrafList *list = vn_currentGrafList())
        if (__VN_GrafNode *node = VN_findGlData(list, surface, VN_GRAF_MODEL))
            VN_updateGnFunc(node);
}

void vn_surfaceMessage(const char *text, int severity)
{
    VN_statusDisplayMessage(text, severity);
    if (!VN_standaloneRenderer) // nobody waits for the prompts
        VN_mdlStatusMessages();
}

void vn_surfaceForgetCurve(__VN_Model *curve, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    for (VN_UpdList *list : {VN_updListGetCurrent(), &dict->updList, &dict->localUpdList})
        for (int i = 0; list && i < list->count; ++i) {
            VN_UpdNode &node = list->nodes[i];
            const auto reads = [=](const VN_UpdElem &input) { return input.object == curve; };
            if (node.relation == relation && std::any_of(node.inputs, node.inputs + node.nbInputs, reads)) {
                // The nodes stay in their lists, switched off and without data. VN_zipUpdate, for
                // one, returns at once when it finds no data.
                node.active = 0;
                node.data = nullptr;
            }
        }
    VN_edRelaxRelFromDelModel(curve, relation);
}

// ---- Digest

void vn_Digest::add(const void *bytes, size_t count)
{
    // The bytes are taken in words of 8, and a shorter rest is filled up with zeros: 12 bytes make
    // one full word and one with 4 bytes in it. Each word is mixed into the sum of those before
    // it, so the order of the calls counts. memcpy allows any alignment of the source.
    const auto *from = static_cast<const uint8_t *>(bytes);
    const auto take = [&](size_t part) {
        uint64_t word = 0;
        memcpy(&word, from, part);
        sum = (sum ^ word) * 0x9e3779b97f4a7c15;
        sum ^= sum >> 32;
        from += part;
    };
    for (; count >= sizeof(uint64_t); count -= sizeof(uint64_t))
        take(sizeof(uint64_t));
    if (count > 0)
        take(count);
}

void vn_Digest::addSpline(const VN_Spline &spline)
{
    add(int32_t(spline.type));
    add(int32_t(spline.closed));
    add(spline.tension);
    add(spline.step);
    add(spline.nbKey);
    // The length is the distance of flags from the start of the key, so inHandle must stay the
    // first member for the bytes to end just before flags. What comes from flags on doesn't alter
    // the sum.
    for (int i = 0; i < spline.nbKey; ++i)
        add(&spline.keys[i].inHandle, offsetof(VN_SplineKey, flags)); // with the kind of its segment
}

void vn_Digest::addDirection(const VN_NurbsDir &dir)
{
    for (const int setting : {dir.order, int(dir.closed), dir.noPoints})
        add(setting);
    if (dir.knots)
        add(dir.knots, size_t(dir.noKnots) * sizeof(double));
}

void vn_Digest::addNurbs(const __VN_NurbsCrv &curve)
{
    for (const int setting : {curve.uniformity, curve.rational, curve.noStep})
        add(setting);
    addDirection(curve.dir);
    // Four doubles are read from x on, so the coordinates and the weight must stay neighbours in
    // the point.
    for (int i = 0; i < curve.dir.noPoints; ++i)
        add(&curve.points[i].x, 4 * sizeof(double));
}

void vn_Digest::addSurface(const VN_NurbsSrf &srf)
{
    for (const int setting : {srf.uniformity, srf.rational, srf.uNoStep, srf.vNoStep})
        add(setting);
    addDirection(srf.uDir);
    addDirection(srf.vDir);
    for (int i = 0; i < srf.noPoints; ++i)
        add(&srf.points[i].x, 4 * sizeof(double));
}

void vn_Digest::addTrimmed(const VN_NurbsSrf &srf)
{
    addSurface(srf);
    for (const int setting : {srf.uStartCap, srf.uEndCap, srf.vStartCap, srf.vEndCap, srf.approxMethod,
                              srf.approxMinSubdiv, srf.approxMaxSubdiv, srf.approxUseSubdiv})
        add(setting);
    for (const float setting :
         {srf.approxSpatialLength, srf.approxCurvatureDistance, srf.approxCurvatureAngle})
        add(setting);
    for (int i = 0; i < srf.noTrims; ++i) {
        add(int(srf.trims[i]->boundary));
        for (int k = 0; k < srf.trims[i]->count; ++k)
            addNurbs(*srf.trims[i]->curves[k]);
    }
}

void vn_Digest::addPatch(const VN_Patch &patch)
{
    for (const int setting :
         {int(patch.uType), int(patch.vType), patch.uNbPoints, patch.vNbPoints, int(patch.uClosed),
          int(patch.vClosed), patch.uStep, patch.vStep, int(patch.capUStart), int(patch.capUEnd),
          int(patch.capVStart), int(patch.capVEnd), int(patch.approxMin), int(patch.approxMax),
          int(patch.approxMinMax), int(patch.approxMethod)})
        add(setting);
    for (const float setting :
         {patch.uTension, patch.vTension, patch.approxLength, patch.approxDistance, patch.approxAngle})
        add(setting);
    add(patch.uBasis, sizeof patch.uBasis);
    add(patch.vBasisT, sizeof patch.vBasisT);
    // The factors are widened before they are multiplied, so the size of a large patch isn't
    // computed in int.
    add(patch.points, size_t(patch.uNbPoints) * size_t(patch.vNbPoints) * sizeof(VN_Hvector));
}

void vn_Digest::addFace(const VN_Face &face)
{
    add(int(face.isSpline));
    add(face.nbHoles);
    addSpline(face.contour);
    // For a NURBS face this loop brings in the outline too, as it is the first of nurbsCurves.
    for (int i = 0; i < face.nbHoles; ++i)
        if (face.isSpline)
            addSpline(face.holes[i]);
        else
            addNurbs(face.nurbsCurves[i]);
}

void vn_Digest::addCurve(const __VN_Model *curve)
{
    // Surfaces are built from copies that went through this matrix, so moving a curve must change
    // the sum even if its points stay the same.
    add(curve->latdep->gmat, sizeof curve->latdep->gmat);
    if (const VN_Spline *spline = vn_modelSpline(curve))
        addSpline(*spline);
    else if (const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(curve))
        addNurbs(*nurbs);

    const auto *face = curve->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(curve->definition) : nullptr;
    // The main curve is already in. For a NURBS face that was nurbsCurves[0], so with nbHoles 3
    // only curves 1 and 2 follow. A spline face has its contour apart, and its holes start at 0.
    for (int i = face && !face->isSpline ? 1 : 0; face && i < face->nbHoles; ++i)
        if (face->isSpline)
            addSpline(face->holes[i]);
        else
            addNurbs(face->nurbsCurves[i]);
}

bool vn_surfaceIsUpToDate(const __VN_Model *surface, uint64_t madeFrom, uint64_t digest)
{
    // An equal digest isn't enough: a further definition, or a shown geometry other than data[0],
    // also calls for a new surface. nbdef is tested first, so data[0] exists when it is read.
    return madeFrom == digest && surface->nbdef == 1 && surface->definition == surface->data[0];
}
