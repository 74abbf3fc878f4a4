// Finds the rest position of points that the user moved on a posed skin, so that the pose moves them to their new
// place.

#include <utility>

#include "core/deform/envelope.h"
#include "core/deform/envelope/skin.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/model/control_points.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

static uint32_t movedMark(VN_ModelType type)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        return VN_VERTEX_MOVED;
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_NURBSPT_MOVED;
    default:
        return VN_POINT_MOVED;
    }
}

// Returns whether the point was edited, and clears its mark.
static bool testAndClearEdited(const vn_PointRun &run, int point, uint32_t mark)
{
    char *flags = run.flags + size_t(point) * run.flagStride;
    if (run.rational) {
        auto *bits = reinterpret_cast<uint32_t *>(flags);
        // The exchange stores the word without `mark` and yields the old word, which is then
        // tested. VN_POINT_TAGGED also counts as an edit but is not cleared here, so a tagged
        // point is solved again on each update.
        return std::exchange(*bits, *bits & ~mark) & (mark | VN_POINT_TAGGED);
    }
    auto *bits = reinterpret_cast<uint16_t *>(flags);
    return std::exchange(*bits, uint16_t(*bits & ~mark)) & (mark | VN_POINT_TAGGED);
}

void vn_envelopMarkMoved(__VN_Model *skin, int point)
{
    vn_PointRun run;
    if (!vn_modelIsSkin(skin) || vn_findPointRun(skin->definition, skin->type, &point, &run) < 0 ||
        !run.flags)
        return;
    char *flags = run.flags + size_t(point) * run.flagStride;
    if (run.rational)
        *reinterpret_cast<uint32_t *>(flags) |= movedMark(skin->type);
    else
        *reinterpret_cast<uint16_t *>(flags) |= uint16_t(movedMark(skin->type));
}

// Rational points are stored multiplied by their weight: position 3 with weight 2 is written as x
// = 6 and w = 2. For other points `weight` is ignored.
static void writePoint(const vn_PointRun &run, int point, const VN_Vector &to, double weight)
{
    char *record = vn_pointAt(run, point);
    if (!run.rational) {
        *reinterpret_cast<VN_Vector *>(record) = to;
        return;
    }
    auto *control = reinterpret_cast<VN_NurbsPoint *>(record);
    control->x = to.x * weight;
    control->y = to.y * weight;
    control->z = to.z * weight;
    control->w = weight;
}

// Inverts the skinning of a point. Without swelling it is linear; otherwise it changes with the position, so this takes
// several steps (Newton's method). False: the pose flattens the skin there, so there is no unique solution
static bool findRest(const VN_Vector &wanted, std::span<const vn_SkinGrip> grips,
                     const std::vector<vn_BoneMotion> &motions, VN_Vector &rest)
{
    for (int step = 0; step < 4; ++step) {
        const VN_Vector reached = vn_skinnedPoint(grips, motions, rest, rest);
        // Row i tells where the pose carries a unit step along axis i, to suit the row vectors
        // used below. All four calls keep the grip of `rest`, so the rows leave out how the grip
        // itself changes with the position; that is why the step is repeated.
        double back[4][4] = {{}, {}, {}, {0, 0, 0, 1}};
        for (int i = 0; i < 3; ++i) {
            const VN_Vector axis = {float(i == 0), float(i == 1), float(i == 2)};
            const VN_Vector along = vn_skinnedPoint(grips, motions, rest, rest + axis) - reached;
            back[i][0] = along.x;
            back[i][1] = along.y;
            back[i][2] = along.z;
        }
        if (!VN_matrixInverseDouble(back, back))
            return false;

        // If a single bone at full weight shifts x by 5, `rest` 2 and `wanted` 8 give reached 7
        // and miss 1, so `rest` becomes 3 in the first step.
        const VN_Vector miss = wanted - reached;
        const double from[1][4] = {{miss.x, miss.y, miss.z, 0}};
        double to[1][4];
        VN_hvectorMultiplyMatrixDouble(from, back, to, 1);
        rest += VN_Vector{float(to[0][0]), float(to[0][1]), float(to[0][2])};
    }
    return true;
}

void VN_envelopUpdateInitDef(__VN_Model *model)
{
    __VN_Model *root = VN_envelopSkelRoot(model);
    vn_PointRun rest, posed;
    // vn_skinMakeReady has to run before the runs are read, because it may replace the definition
    // that `posed` points into.
    if (!root || model->envRole == VN_ENV_RIGID || !vn_skinMakeReady(model) ||
        !vn_pointRun(model->data[0], model->type, /*runIndex=*/0, &rest) ||
        !vn_pointRun(model->definition, model->type, /*runIndex=*/0, &posed) || !posed.flags)
        return;

    const std::vector<vn_Bone> bones = vn_bonesOf(model, root);
    const std::vector<vn_BoneMotion> motions = vn_boneMotions(model, bones);
    const vn_SkinGrips *grips = vn_skinGrips(model, bones, rest.count);
    // For splines, VN_mdlPnt also counts the two handles of each key.
    const int dragged = model->type == VN_MODELTYPE_SPLINE && VN_mdlPnt >= 0 ? VN_mdlPnt / 3 : VN_mdlPnt;
    for (int i = 0; i < rest.count; ++i) {
        if (!testAndClearEdited(posed, i, movedMark(model->type)) && i != dragged)
            continue;

        const VN_Vector wanted = vn_readPosition(posed, i);
        // A point that no bone holds is not moved by the pose, so its rest position is the wanted
        // one.
        VN_Vector position = wanted;
        if (grips && !motions.empty() && !grips->of(i).empty()) {
            position = vn_readPosition(rest, i);
            // findRest may have changed `position` before it fails, so the result is dropped and
            // the rest point stays as it was.
            if (!findRest(wanted, grips->of(i), motions, position))
                continue;
        }
        const auto *control =
            posed.rational ? reinterpret_cast<VN_NurbsPoint *>(vn_pointAt(posed, i)) : nullptr;
        // The weight comes from the posed point, so an edited weight reaches the rest geometry as
        // well.
        writePoint(rest, i, position, control ? control->w : 1);
    }
    if (model->type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        vn_meshChanged(mesh);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
    // moveSkin skips a skin whose bones have the same motions as in the last pose. Here the rest
    // points have changed instead, so the flag must go for the skin to be posed again.
    model->flags &= ~VN_MARK_SKIN_POSED;
}
