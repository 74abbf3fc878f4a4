#include "core/model/control_points.h"

#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"

int32_t VN_mdlPnt = -1;

template <class Point>
static char *bytes(Point *point)
{
    return reinterpret_cast<char *>(point);
}

static vn_PointRun keysOf(const VN_Spline &spline)
{
    VN_SplineKey *keys = spline.keys;
    if (!keys || spline.nbKey <= 0)
        return {};

    return {bytes(&keys->position), sizeof *keys,        spline.nbKey,
            /*rational=*/false,     bytes(&keys->flags), sizeof *keys};
}

static vn_PointRun nurbsPoints(VN_NurbsPoint *points, int count)
{
    if (!points || count <= 0)
        return {};

    return {bytes(points), sizeof *points, count, /*rational=*/true, bytes(&points->flags), sizeof *points};
}

static vn_PointRun verticesOf(const VN_Mesh &mesh)
{
    vn_meshUnfold(&mesh);
    VN_Vertex *vertices = mesh.vertices;
    if (!vertices || mesh.nbVertices <= 0)
        return {};

    return {bytes(&vertices->position), sizeof *vertices,        mesh.nbVertices,
            /*rational=*/false,         bytes(&vertices->flags), sizeof *vertices};
}

static vn_PointRun patchPoints(const VN_Patch &patch)
{
    if (!patch.points)
        return {};

    const int count = patch.uNbPoints * patch.vNbPoints;
    return {bytes(patch.points), sizeof *patch.points,    count,
            /*rational=*/false,  bytes(patch.pointFlags), sizeof *patch.pointFlags};
}

bool vn_pointRun(void *geometry, VN_ModelType type, int runIndex, vn_PointRun *out)
{
    if (!geometry || runIndex < 0 || (runIndex > 0 && type != VN_MODELTYPE_FACE))
        return false;

    switch (type) {
    case VN_MODELTYPE_PATCH:
        *out = patchPoints(*static_cast<VN_Patch *>(geometry));
        return true;
    case VN_MODELTYPE_MESH:
        *out = verticesOf(*static_cast<VN_Mesh *>(geometry));
        return true;
    case VN_MODELTYPE_SPLINE:
        *out = keysOf(*static_cast<VN_Spline *>(geometry));
        return true;
    case VN_MODELTYPE_NURBS_CURVE: {
        const auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        *out = nurbsPoints(curve->points, curve->dir.noPoints);
        return true;
    }
    case VN_MODELTYPE_NURBS_SURFACE: {
        const auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        *out = nurbsPoints(surface->points, surface->noPoints);
        return true;
    }
    case VN_MODELTYPE_FACE: {
        const auto *face = static_cast<VN_Face *>(geometry);
        if (runIndex >= face->nbHoles + (face->isSpline ? 1 : 0))
            return false;
        if (face->isSpline)
            *out = keysOf(runIndex == 0 ? face->contour : face->holes[runIndex - 1]);
        else
            *out = nurbsPoints(face->nurbsCurves[runIndex].points, face->nurbsCurves[runIndex].dir.noPoints);
        return true;
    }
    default:
        return false;
    }
}

VN_Spline *vn_splineOfRun(void *geometry, VN_ModelType type, int runIndex)
{
    if (type == VN_MODELTYPE_SPLINE)
        return runIndex == 0 ? static_cast<VN_Spline *>(geometry) : nullptr;

    auto *face = type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(geometry) : nullptr;
    return face && face->isSpline && runIndex >= 0 && runIndex <= face->nbHoles
               ? vn_faceSpline(face, runIndex - 1)
               : nullptr;
}

int vn_nbControlPoints(void *geometry, VN_ModelType type)
{
    int count = 0;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        count += run.count;

    return count;
}

int vn_findPointRun(void *geometry, VN_ModelType type, int *index, vn_PointRun *out)
{
    if (*index < 0)
        return -1;

    for (int i = 0; vn_pointRun(geometry, type, i, out); ++i) {
        if (*index < out->count)
            return i;
        *index -= out->count;
    }
    return -1;
}

char *vn_pointAt(const vn_PointRun &run, int index)
{
    return run.first + size_t(index) * run.stride;
}

// The tag is bit 0 in words of 16 and of 32 bits.
int vn_isTagged(const vn_PointRun &run, int index)
{
    if (!run.flags)
        return 0;

    const char *flags = run.flags + size_t(index) * run.flagStride;
    return run.rational ? *reinterpret_cast<const uint32_t *>(flags) & 1
                        : *reinterpret_cast<const uint16_t *>(flags) & 1;
}

template <class Word>
static void setBit(char *flags, bool on)
{
    auto *word = reinterpret_cast<Word *>(flags);
    *word = Word((*word & ~Word(1)) | Word(on));
}

void vn_setTagged(const vn_PointRun &run, int index, bool tagged)
{
    if (!run.flags)
        return;
    char *flags = run.flags + size_t(index) * run.flagStride;
    run.rational ? setBit<uint32_t>(flags, tagged) : setBit<uint16_t>(flags, tagged);
}

VN_CtrlVertex vn_readPoint(const vn_PointRun &run, int index)
{
    if (run.rational) {
        const auto *p = reinterpret_cast<const VN_NurbsPoint *>(vn_pointAt(run, index));
        return {p->x / p->w, p->y / p->w, p->z / p->w, p->w, p->flags};
    }

    const auto *p = reinterpret_cast<const VN_Vector *>(vn_pointAt(run, index));
    return {p->x, p->y, p->z, 1.0, 0};
}

VN_Vector vn_readPosition(const vn_PointRun &run, int index)
{
    if (!run.rational)
        return *reinterpret_cast<const VN_Vector *>(vn_pointAt(run, index));

    const VN_CtrlVertex point = vn_readPoint(run, index);
    return {float(point.x), float(point.y), float(point.z)};
}

void vn_writePosition(const vn_PointRun &run, int index, const VN_Vector &position)
{
    char *point = vn_pointAt(run, index);
    if (!run.rational) {
        *reinterpret_cast<VN_Vector *>(point) = position;
        return;
    }
    auto *control = reinterpret_cast<VN_NurbsPoint *>(point);
    control->x = position.x * control->w;
    control->y = position.y * control->w;
    control->z = position.z * control->w;
}
