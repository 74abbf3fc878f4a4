// Visits the points of a model of any type, either its control points or the points that are drawn, which sample curves
// and surfaces.

#include <algorithm>

#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"

// One geometry, one vertex

void *VN_modelGetData(__VN_Model *model, VN_GeomType geom, int shape)
{
    if (!model)
        return nullptr;

    switch (geom) {
    case QLN_GEOM_ORIGINAL:
        // Without a separate original, shape 0 stands for it, which is why the next case accepts
        // only shapes from 1 to nbdef - 1.
        return model->orgdef ? model->orgdef : model->data ? model->data[0] : nullptr;
    case QLN_GEOM_SHAPE:
        return model->data && shape > 0 && shape < model->nbdef ? vn_wholeShape(model, shape) : nullptr;
    case QLN_GEOM_CURRENT:
        return model->definition;
    default:
        return nullptr;
    }
}

// Gives a pointer into the geometry for plain points, but a separately allocated copy for rational
// ones. Writing through the copy does not change the geometry, and the caller owns it.
float *VN_modelGetVertexPtr(void *geometry, VN_ModelType type, int index, int *tagged)
{
    if (tagged)
        *tagged = 0;

    vn_PointRun run;
    // Also rewrites index, from the number in the whole geometry to the number inside the run
    // found. The calls below need the latter.
    if (vn_findPointRun(geometry, type, &index, &run) < 0)
        return nullptr;

    if (tagged)
        *tagged = vn_isTagged(run, index);
    if (!run.rational)
        return reinterpret_cast<float *>(vn_pointAt(run, index));

    auto *position = static_cast<VN_Vector *>(VN_malloc(sizeof(VN_Vector)));
    if (position)
        *position = vn_readPosition(run, index);
    return position ? &position->x : nullptr;
}

// A point has the same tag in all definitions.
int VN_ctrlVertexGetSetTagged(__VN_Model *model, int index, int get, int16_t *tag)
{
    vn_PointRun run;
    // The search overwrites the number it is given, so index itself stays untouched and the copy
    // is set anew for each definition.
    int pointIndex = index;
    // The current definition decides whether the point exists, for reading and for writing alike.
    // Nothing is changed if it is not found there.
    if (!model || !tag || vn_findPointRun(model->definition, model->type, &pointIndex, &run) < 0)
        return 0;
    if (get) {
        *tag = int16_t(vn_isTagged(run, pointIndex));
        return 1;
    }

    int next = 0;
    while (void *geometry = VN_modelNextDefGet(model, &next)) {
        pointIndex = index;
        // A definition that lacks this point is passed over, and the others still get the tag.
        if (vn_findPointRun(geometry, model->type, &pointIndex, &run) >= 0)
            vn_setTagged(run, pointIndex, *tag != 0);
    }
    return 1;
}

int VN_objectIsTagged(__VN_Model *model)
{
    if (!model)
        return 0;
    // A lattice is answered from its own flags, one for each of its nx * ny * nz points, and the
    // model's geometry is then not looked at.
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr))
        return std::any_of(lattice->flags, lattice->flags + int(lattice->nx) * lattice->ny * lattice->nz,
                           [](uint16_t flags) { return flags & VN_POINT_TAGGED; });

    vn_PointRun run;
    // Looks at the current entry of data, not at definition. A curdef beyond the last shape gives
    // null instead of a read past the array.
    void *shape = model->data && model->curdef < model->nbdef ? model->data[model->curdef] : nullptr;
    if (shape && model->type == VN_MODELTYPE_MESH)
        return !vn_meshTaggedVertices(static_cast<VN_Mesh *>(shape))->empty();
    for (int i = 0; vn_pointRun(shape, model->type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            if (vn_isTagged(run, index))
                return 1;
    return 0;
}

// Walks

namespace
{

// Transforms points into the world, numbers them and passes them to the caller's function.
struct Visitor {
    Visitor(VN_PointFunc givenFunction, void **data, const float placement[4][4])
        : function(givenFunction), userData(data)
    {
        // Copied, so the walk does not depend on the caller's matrix staying in place.
        VN_matrixCopy(placement, matrix);
    }

    void operator()(const VN_Vector &point)
    {
        VN_Vector world;
        VN_vectorMultiplyMatrix(&point, matrix, &world, 1);
        // The function gets the address of a local, valid only during the call; a caller that
        // wants to keep the point must copy it.
        function(&world, index++, userData);
    }

    VN_PointFunc function;
    void **userData;
    float matrix[4][4];
    // Goes on counting from one run or line to the next, so the numbers are consecutive over the
    // whole walk.
    int index = 0;
};

} // namespace

static bool hasNoGeometry(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT;
}

// Points of a model with latdep are placed by the matrix of latdep, unless the caller asks for the
// model's own. The result points into a model and is not a copy.
static const float (*placementOf(const __VN_Model *model, bool ownMatrix))[4]
{
    const bool own = ownMatrix || hasNoGeometry(model) || !model->latdep;
    return own ? model->gmat : model->latdep->gmat;
}

static void visitRuns(void *geometry, VN_ModelType type, Visitor &visit)
{
    vn_PointRun run;
    // Runs are asked for by rising number until there is none left, so the caller need not know
    // how many a type has.
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            visit(vn_readPosition(run, index));
}

static bool visitControlPoints(__VN_Model *model, Visitor &visit)
{
    switch (model->type) {
    case VN_MODELTYPE_NULL:
    case VN_MODELTYPE_JOINT:
        // Stands in for the missing geometry: one point at the model's origin.
        visit({0, 0, 0});
        return true;

    case VN_MODELTYPE_META_SYSTEM:
        // This traversal takes the bare matrix and function instead of the visitor, so visit.index
        // does not advance here.
        if (model->definition)
            vn_metaballContourTraversePnts(static_cast<VN_MetaSystem *>(model->definition), visit.matrix,
                                           visit.function, visit.userData);
        return true;

    case VN_MODELTYPE_SPLINE: {
        const auto *spline = static_cast<VN_Spline *>(model->definition);
        if (spline && (spline->type < VN_SPLINETYPE_LINEAR || spline->type > VN_SPLINETYPE_CARDINAL))
            return false;
        [[fallthrough]];
    }
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        visitRuns(model->definition, model->type, visit);
        return true;

    default:
        return false;
    }
}

// Returns 1 when the type can be walked, which does not promise that a point was passed: a meta
// system without a definition also gives 1.
int VN_modelTraverseCVs(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix)
{
    if (!model || !function)
        return 0;

    Visitor visit(function, userData, placementOf(model, ownMatrix));
    return visitControlPoints(model, visit);
}

// Samples of a curve

namespace
{

// Samples a segment by forward differences. Since each sample depends on the one before it to the last bit, a segment
// is always computed from its start.
struct SegmentWalk {
    SegmentWalk(const VN_Spline *spline, int segment)
    {
        VN_Vector points[4];
        float control[4][4];
        vn_splineSegmentPoints(spline, segment, points);
        for (int row = 0; row < 4; ++row) {
            control[row][0] = points[row].x;
            control[row][1] = points[row].y;
            control[row][2] = points[row].z;
            control[row][3] = 1.0f;
        }
        // The spline's matrix turns the four control points straight into differences, so stepping
        // along the segment needs additions only.
        VN_matrixMultiply(spline->matrix, control, differences);
    }

    VN_Vector point() const { return {differences[3][0], differences[3][1], differences[3][2]}; }
    VN_Vector next()
    {
        // From the point upwards, so that each row adds the old value of the row above. For the
        // cubes, rows 6, 6, 1, 0 become 6, 12, 7, 1 and then 6, 18, 19, 8. The other way round,
        // the first step would already give 13.
        for (int row = 3; row > 0; --row)
            for (int axis = 0; axis < 3; ++axis)
                differences[row][axis] += differences[row - 1][axis];
        return point();
    }

    float differences[4][4]; // third, second and first difference, then the point itself
};

} // namespace

// The number of segments that are drawn: here a closed bezier curve has no segment back to its start.
static int nbDrawnSegments(const VN_Spline *spline)
{
    // Without keys this is -1, so callers test for more than zero and not for zero.
    if (spline->type == VN_SPLINETYPE_BEZIER)
        return spline->nbKey - 1;

    // A segment takes four control points: 4 keys give 1 segment when open and, with 3 more that
    // wrap round, 4 when closed. Open curves of 1 or 2 keys give a negative number.
    return spline->nbKey > 0 ? spline->nbKey + (spline->closed ? 3 : 0) - 3 : 0;
}

// The number of samples that a segment adds. Its start belongs to the segment before it.
static int nbSamples(const VN_Spline *spline, int segment)
{
    // The kind of a segment is stored in the key at its end.
    const bool isStraight = spline->type == VN_SPLINETYPE_BEZIER &&
                            spline->keys[segment + 1].segment == VN_SEGMENT_STRAIGHT; // only its end
    // At least 1, which also keeps the division in findSample from dividing by zero.
    return isStraight ? 1 : std::max(spline->step, 1);
}

static VN_Vector startOfCurve(const VN_Spline *spline)
{
    // A bezier curve starts at its first key. The other types need not pass through their control
    // points, so their start is computed.
    return spline->type == VN_SPLINETYPE_BEZIER ? spline->keys[0].position : SegmentWalk(spline, 0).point();
}

static bool visitSamples(const VN_Spline *spline, Visitor &visit)
{
    const int segments = nbDrawnSegments(spline);
    // A bezier curve with a single key still passes that key, although the function then returns
    // false for want of segments.
    if (segments > 0 || (spline->type == VN_SPLINETYPE_BEZIER && spline->nbKey > 0))
        visit(startOfCurve(spline));

    for (int segment = 0; segment < segments; ++segment) {
        const int count = nbSamples(spline, segment);
        // With one sample the segment adds just its end, which for a bezier curve is the key
        // itself, so it is read exactly instead of being summed up.
        if (count == 1 && spline->type == VN_SPLINETYPE_BEZIER) {
            visit(spline->keys[segment + 1].position);
            continue;
        }
        SegmentWalk walk(spline, segment);
        for (int i = 0; i < count; ++i)
            visit(walk.next());
    }
    return segments > 0;
}

// Finds the sample that visitSamples passes with this number. Returns false if there is none.
static bool findSample(const VN_Spline *spline, int index, VN_Vector *sample)
{
    const int segments = nbDrawnSegments(spline);
    if (index < 0 || segments < 1)
        return false;
    // Number 0 is the start of the curve. The decrement makes the rest count from the first sample
    // after it.
    if (index-- == 0) {
        *sample = startOfCurve(spline);
        return true;
    }

    int segment = 0;
    if (spline->type != VN_SPLINETYPE_BEZIER) {
        // Outside bezier curves the segments all have the same number of samples, so the right one
        // is found by division. With a step of 4, number 10 becomes 9 and then segment 2, index 1,
        // the second sample there.
        segment = index / nbSamples(spline, /*segment=*/0);
        index %= nbSamples(spline, /*segment=*/0);
    }
    // Bezier segments differ in length, so they are counted off one by one. For the other types
    // the index is already smaller than a segment, and the loop ends at once.
    while (segment < segments && index >= nbSamples(spline, segment))
        index -= nbSamples(spline, segment++);
    if (segment >= segments)
        return false;

    if (spline->type == VN_SPLINETYPE_BEZIER && nbSamples(spline, segment) == 1) {
        *sample = spline->keys[segment + 1].position;
        return true;
    }
    SegmentWalk walk(spline, segment);
    // Runs index + 1 times, since the first call of next already leaves the start of the segment.
    for (int i = 0; i <= index; ++i)
        *sample = walk.next();
    return true;
}

// Points as drawn

static void visitLine(const VN_Vector *points, int64_t count, Visitor &visit)
{
    // A missing array counts as having no points.
    for (int64_t i = 0; points && i < count; ++i)
        visit(points[i]);
}

static void visitPatchLines(const VN_Patch *patch, Visitor &visit)
{
    // The U lines come before the V lines; findPatchSample depends on this order for its numbers.
    visitLine(patch->uLines, int64_t(patch->uLinePoints) * patch->nbULines, visit);
    visitLine(patch->vLines, int64_t(patch->vLinePoints) * patch->nbVLines, visit);
}

static bool visitNurbsCurve(const __VN_NurbsCrv *curve, Visitor &visit)
{
    // The linear curve is a temporary one made for this walk, so it has to be disposed of after
    // its points are read.
    __VN_NurbsCrv *line = VN_nurbsCrvConvertToLinear(curve);
    if (!line)
        return false;

    visitRuns(line, VN_MODELTYPE_NURBS_CURVE, visit);
    VN_nurbsCrvDispose(&line);
    return true;
}

static void visitSurfaceLines(VN_NurbsSrf *surface, Visitor &visit)
{
    // Lines are brought up to date only when missing or marked as outdated. They are tested again
    // below because the update may leave none.
    if (!surface->lines || surface->flags & (VN_NURBS_STALE | VN_NURBS_NEW_LINES))
        VN_nurbSrfUpdateLines(surface);

    for (int i = 0; surface->lines && i < surface->noLines; ++i) {
        const VN_NurbsLine &line = surface->lines[i];
        for (int index = 0; index < line.noPoints; ++index) {
            const VN_NurbsLinePoint &point = line.points[index];
            visit({float(point.x), float(point.y), float(point.z)});
        }
    }
}

int VN_modelTraversePnts(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix)
{
    if (!model || !function)
        return 0;

    Visitor visit(function, userData, placementOf(model, ownMatrix));
    void *geometry = model->definition;
    // Without a geometry the switch goes to the default, and visitControlPoints then decides by
    // the model's real type.
    switch (geometry ? model->type : VN_MODELTYPE_NULL) {
    case VN_MODELTYPE_PATCH:
        visitPatchLines(static_cast<VN_Patch *>(geometry), visit);
        return 1;

    case VN_MODELTYPE_FACE: {
        const auto *face = static_cast<VN_Face *>(geometry);
        if (face->isSpline)
            break;
        // The result of each curve is ignored, so one that cannot be converted adds no points and
        // the others are still visited.
        for (int i = 0; i < face->nbHoles; ++i)
            visitNurbsCurve(&face->nurbsCurves[i], visit);
        return 1;
    }
    case VN_MODELTYPE_SPLINE: {
        const auto *spline = static_cast<VN_Spline *>(geometry);
        // A linear spline is drawn through its keys, so its control points serve as they are.
        // Types out of range also leave here, and visitControlPoints refuses them.
        if (spline->type <= VN_SPLINETYPE_LINEAR || spline->type > VN_SPLINETYPE_CARDINAL)
            break;
        return visitSamples(spline, visit);
    }
    case VN_MODELTYPE_NURBS_CURVE:
        return visitNurbsCurve(static_cast<__VN_NurbsCrv *>(geometry), visit);
    case VN_MODELTYPE_NURBS_SURFACE:
        visitSurfaceLines(static_cast<VN_NurbsSrf *>(geometry), visit);
        return 1;
    default:
        break;
    }
    return visitControlPoints(model, visit);
}

// One point by its number

static bool findPatchSample(const VN_Patch *patch, int index, VN_Vector *point)
{
    // A missing array counts as 0, as it does in visitLine, so the numbers match the walk. With 2
    // U lines of 5 points, numbers 0 to 9 lie on U lines and 12 is vLines[2].
    const int64_t alongU = patch->uLines ? int64_t(patch->uLinePoints) * patch->nbULines : 0;
    const int64_t alongV = patch->vLines ? int64_t(patch->vLinePoints) * patch->nbVLines : 0;
    if (index < 0 || index >= alongU + alongV)
        return false;

    *point = index < alongU ? patch->uLines[index] : patch->vLines[index - alongU];
    return true;
}

static bool findSurfaceVertex(VN_MetaSystem *system, int index, VN_Vector *point)
{
    // Has to come before the test below, which reads the vertices of the surface asked for here.
    VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_NORMAL_STEP);
    if (!system->vertices || index < 0 || index >= system->nbVertices)
        return false;

    const double *position = system->vertices[index].position;
    *point = {float(position[0]), float(position[1]), float(position[2])};
    return true;
}

// For NURBS curves and surfaces the number counts control points, whereas VN_modelTraversePnts
// passes points of their lines. Models without geometry give their origin for any number.
static bool findPoint(const __VN_Model *model, int index, VN_Vector *point)
{
    *point = {0, 0, 0};
    if (hasNoGeometry(model))
        return true;
    if (!model->definition)
        return false;

    if (model->type == VN_MODELTYPE_PATCH)
        return findPatchSample(static_cast<VN_Patch *>(model->definition), index, point);
    if (model->type == VN_MODELTYPE_META_SYSTEM)
        return findSurfaceVertex(static_cast<VN_MetaSystem *>(model->definition), index, point);
    if (model->type == VN_MODELTYPE_SPLINE) {
        const auto *spline = static_cast<VN_Spline *>(model->definition);
        if (spline->type != VN_SPLINETYPE_LINEAR)
            return findSample(spline, index, point);
    }

    vn_PointRun run;
    if (vn_findPointRun(model->definition, model->type, &index, &run) < 0)
        return false;
    *point = vn_readPosition(run, index);
    return true;
}

void VN_modelGetPnt(__VN_Model *model, int index, VN_Vector *world)
{
    VN_Vector point;
    // If the point is not found, world keeps its old value, and the caller is not told.
    if (model && world && findPoint(model, index, &point))
        VN_vectorMultiplyMatrix(&point, placementOf(model, /*ownMatrix=*/false), world, 1);
}

// From one model's space to another's

static void updateRoots(__VN_Model *from, __VN_Model *to)
{
    // The matrices read by the conversions depend on the fathers, so each tree is updated from its
    // root. Two models of one tree share that root, which is then updated once.
    __VN_Model *first = from ? VN_modelRoot(from) : nullptr, *second = to ? VN_modelRoot(to) : nullptr;
    VN_modelUpdateSonState(nullptr, first, VN_WITH_SUBTREE);
    if (second != first)
        VN_modelUpdateSonState(nullptr, second, VN_WITH_SUBTREE);
}

static VN_Vector *outOrNew(VN_Vector *out)
{
    // Without a vector from the caller a new one is allocated. The caller then owns it, and it may
    // be null if memory runs out.
    return out ? out : static_cast<VN_Vector *>(VN_calloc(1, sizeof(VN_Vector)));
}

// A null model stands for the world, at either end. The position is copied first, so out may be
// the same vector as position.
VN_Vector *VN_elemConvertPos(__VN_Model *from, __VN_Model *to, const VN_Vector *position, VN_Vector *out)
{
    updateRoots(from, to);
    VN_Vector point = *position;
    if (from)
        VN_vectorMultiplyMatrix(&point, placementOf(from, /*ownMatrix=*/false), &point, 1);
    if (to) {
        float inverse[4][4];
        vn_worldToPlacement(placementOf(to, /*ownMatrix=*/false), inverse);
        VN_vectorMultiplyMatrix(&point, inverse, &point, 1);
    }

    out = outOrNew(out);
    if (out)
        *out = point;
    return out;
}

VN_Vector *VN_elemConvertOri(__VN_Model *from, __VN_Model *to, const VN_Vector *direction, VN_Vector *out)
{
    updateRoots(from, to);
    VN_Vector turned = *direction;
    // Takes only the rotation, and that of the model itself even if latdep places its points, so a
    // direction is never shifted.
    if (from)
        VN_vectorMultiplyMatrix(&turned, from->grot, &turned, 1);
    if (to) {
        const VN_Vector v = turned;
        const auto &axes = to->grot; // the transposed matrix reverses the rotation
        // Holds for a pure rotation, whose rows are the model's axes in the world. After a quarter
        // turn about Z the rows begin with {0, 1, 0} and {-1, 0, 0}, and the world direction {0,
        // 1, 0} becomes {1, 0, 0}.
        turned = {v.x * axes[0][0] + v.y * axes[0][1] + v.z * axes[0][2],
                  v.x * axes[1][0] + v.y * axes[1][1] + v.z * axes[1][2],
                  v.x * axes[2][0] + v.y * axes[2][1] + v.z * axes[2][2]};
    }

    out = outOrNew(out);
    if (out)
        *out = turned;
    return out;
}

// Deformations

void VN_modelRemoveAllFittings(__VN_Model *model)
{
    if (!model)
        return;

    // The four fittings are independent of each other and a model may have several, so each is
    // tested and reset on its own.
    if (model->nodeSplFit)
        VN_modelSplineFittingReset(model, VN_DEFORM_NODE);
    if (model->branchSplFit)
        VN_modelSplineFittingReset(model, VN_DEFORM_BRANCH);
    if (model->nodePtchFit)
        VN_modelPatchFittingReset(model, VN_DEFORM_NODE);
    if (model->branchPtchFit)
        VN_modelPatchFittingReset(model, VN_DEFORM_BRANCH);
}
