/*
 * Builds splines from control vertices, either as new models or in place of a model's present
 * geometry, and opens or closes existing ones. Creating and editing share one path: the arguments
 * are packed into a Description, verifyArgs() checks them, and newSpline() turns them into a
 * VN_Spline when the general functions for new geometry call it back. Those functions learn from
 * `kind` what is particular to splines. Opening and closing doesn't rebuild anything but changes
 * the geometries that the model has.
 */
#include "sceneapi/spline.h"

#include <algorithm>

#include "core/construction/closing.h"
#include "core/database/elemdict.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/types.h"

// Ties together the model type, the message for a model of another type, and the function that
// frees a spline.
static constexpr qln_GeometryKind<VN_Spline> kind = {
    VN_MODELTYPE_SPLINE, "qln_splineVerify(): Model is not a Spline", VN_splineDispose};

int qln_splineVerify(const QLN_Scene *scn, const QLN_Elem *el)
{
    return qln_modelTypeVerify(scn, el, kind.type, kind.complaint);
}

int qln_splineCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                   int *vtx_idx)
{
    return qln_pointIndices({"qln_splineCtrlVertexGetIndices():", scn, el, nb, sub_el}, qln_splineVerify,
                            QLN_PART_SPLINE_POINT, vtx_idx);
}

// ---- From the caller's description

namespace
{
// Only points to the caller's vertices. That is enough because newSpline() copies the positions
// into keys before the public function returns.
struct Description {
    int type;
    bool closed;
    int nbVertices;
    const QLN_DVector *vertices;
};
} // namespace

// With both extra keys that makes 32767, the largest number that a signed 16-bit integer can hold.
static constexpr int mostKeys = 32765; // the most that files can count, less the two keys that may be added

static int verifyArgs(const Description &given)
{
    // The upper limit holds in any case. With the flag off, a spline without vertices and an
    // unknown type get past this function; with it on, at least one vertex is needed.
    const bool thorough = qln_verifyFlagGet(QLN_VERIFY_MODELS);
    if (given.nbVertices > mostKeys || given.nbVertices < (thorough ? 1 : 0))
        return VN_error(VN_ERR_BAD_ARGUMENT, "nCtrlVertices:");
    if (thorough && !qln_isSplineType(given.type))
        return VN_error(VN_ERR_BAD_ARGUMENT, "type:");
    return qln_refuseInfinite("QLN_splineEdit():", given.nbVertices, given.vertices);
}

static bool hasPhantoms(VN_SplineType type)
{
    // Curves of these two types don't run through to their outermost control points, so an open
    // one needs an additional key at each end.
    return type == VN_SPLINETYPE_BSPLINE || type == VN_SPLINETYPE_CARDINAL;
}

// On failure returns null, sets `status` and leaves nothing allocated. On success `status` isn't
// touched and the caller gets the spline.
static VN_Spline *newSpline(const Description &given, int *status)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline) {
        *status = VN_error(VN_ERR_MEMORY, "Spline");
        return nullptr;
    }

    // Must come first: hasPhantoms() below reads the type that is stored here.
    qln_setSplineType(given.type, &spline->type, &spline->step, &spline->tension);
    spline->closed = given.closed;
    spline->phantom = hasPhantoms(spline->type);

    // Four vertices make 6 keys if the spline is open and has phantoms, otherwise 4. A closed
    // spline goes round and needs no extra ends.
    const int ends = spline->phantom && !given.closed ? 1 : 0, nbKeys = given.nbVertices + 2 * ends;
    spline->keys = VN_splineKeyAllocate(nbKeys);
    // Null is no failure if no keys were asked for.
    if (!spline->keys && nbKeys > 0) {
        VN_splineDispose(&spline);
        *status = VN_error(VN_ERR_ERROR, "Error allocating memory");
        return nullptr;
    }
    spline->nbKey = nbKeys;
    for (int i = 0; i < nbKeys; ++i) {
        // Doubles the end vertices: for four vertices and `ends` 1, the keys 0 to 5 take the
        // vertices 0, 0, 1, 2, 3, 3. With `ends` 0, each key takes the vertex of its own number.
        const int vertex = std::clamp(i - ends, 0, std::max(given.nbVertices - 1, 0));
        // Without vertices the array isn't read. An open spline with phantoms then still has its
        // two extra keys, both at the origin.
        const QLN_DVector v = given.nbVertices > 0 ? given.vertices[vertex] : QLN_DVector{0, 0, 0, 1};
        VN_SplineKey &key = spline->keys[i];
        // Both handles start at the key's own position.
        key.inHandle = key.position = key.outHandle = {float(v.x), float(v.y), float(v.z)};
        key.constraint = int16_t(spline->defConstraint);
        key.segment = int16_t(spline->defSegment);
    }
    // Has to follow the loop, so that it works on the finished keys.
    VN_splineUpdateMatrix(spline);
    VN_splineTouch(spline);

    return spline;
}

int QLN_splineCreate(const QLN_Scene *scn, int type, short closed, int nbCtrlVertices,
                     const QLN_DVector *ctrlVertices, QLN_Elem *pelmSpl)
{
    if (const int status =
            qln_refuseNull("QLN_splineEdit():",
                           {{scn, "pscn:"}, {ctrlVertices, "pvecCtrlVertices:"}, {pelmSpl, "pelmSpl:"}}))
        return status;
    const Description given = {type, closed != 0, nbCtrlVertices, ctrlVertices};
    if (const int status = verifyArgs(given))
        return status;

    return qln_createModelOf(scn, kind, pelmSpl, [&](int *status) { return newSpline(given, status); });
}

int QLN_splineEdit(const QLN_Scene *scn, const QLN_Elem *el, int type, short closed, int nbCtrlVertices,
                   const QLN_DVector *ctrlVertices)
{
    // The plain edit is the extended one applied to the original geometry.
    return QLN_splineEditExtended(scn, el, QLN_GEOM_ORIGINAL, /*index=*/0, type, closed, nbCtrlVertices,
                                  ctrlVertices);
}

int QLN_splineEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int type,
                           short closed, int nbCtrlVertices, const QLN_DVector *ctrlVertices)
{
    if (const int status =
            qln_refuseNull("QLN_splineEditExtended():",
                           {{scn, "pscn:"}, {el, "pelmSpl:"}, {ctrlVertices, "pvecCtrlVertices:"}}))
        return status;
    const Description given = {type, closed != 0, nbCtrlVertices, ctrlVertices};
    if (const int status = verifyArgs(given))
        return status;

    return qln_replaceGeometry(scn, el, kind, geom, index,
                               [&](int *status) { return newSpline(given, status); });
}

// ---- Open or closed

int QLN_splineSetClosed(const QLN_Scene *scn, const QLN_Elem *el, short closed)
{
    if (const int status = qln_refuseNull("QLN_splineSetClosed(): ", {{scn, "scene:"}, {el, "element:"}}))
        return status;

    return qln_withModelOf(scn, el, kind, [=](__VN_Elem *elem, __VN_Model *model) {
        // Geometry 0 alone decides whether the spline counts as open or closed.
        const auto *first =
            static_cast<const VN_Spline *>(QLN_modelGetData(model, QLN_GEOM_SHAPE, /*index=*/0));
        // The cast gives this return the same type as the `return 0` below, as a lambda with a
        // deduced result requires.
        if (!first)
            return int(VN_ERR_ELEMENT);
        // The change is a toggle, so running it on a spline already in the wanted state would undo
        // that state. Both sides are made bool first, so that a `closed` of 2 equals a stored 1.
        if (bool(first->closed) != bool(closed))
            vn_changeDefinitions(elem->grafNode,
                                 [=](void *geometry) { vn_toggleClosed(model, geometry, /*inV=*/0); });
        return 0;
    });
}
