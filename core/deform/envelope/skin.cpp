// Deforms skins: each point goes where its bones move it.

#include "core/deform/envelope/skin.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <utility>

#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/records.h"
#include "core/deform/move_points.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"

static constexpr int POINTS_AT_ONCE = 4096;

// In percent. A joint with less than the first weight is ignored; from the second on it counts as 100 percent.
static constexpr float LEAST_WEIGHT = 0.01f, WHOLE_WEIGHT = 99.99f;

// ---- Bones of each point

static uint32_t revision;

void vn_envelopRecordsChanged()
{
    // Cached grips carry the revision they were made from, so this one step outdates the grips of
    // all skins. Code that edits weights or records has to call it, or skins keep moving with the
    // old weights.
    ++revision;
}

void vn_skinGripsDispose(vn_SkinGrips **grips)
{
    delete *grips;
    *grips = nullptr;
}

static bool isCurrent(const vn_SkinGrips &grips, const std::vector<vn_Bone> &bones, int nbPoints)
{
    // The bones must match in order too, because each grip refers to its bone by index. `first`
    // has one entry more than there are points, which marks the end of the last point's grips.
    return grips.revision == revision && int(grips.first.size()) == nbPoints + 1 &&
           std::equal(bones.begin(), bones.end(), grips.bones.begin(), grips.bones.end(),
                      [](const vn_Bone &bone, const __VN_Model *model) { return bone.model == model; });
}

static vn_SkinGrips *makeGrips(const __VN_Model *skin, const std::vector<vn_Bone> &bones, int nbPoints)
{
    auto *result = new vn_SkinGrips{revision, {}, std::vector<int32_t>(size_t(nbPoints) + 1), {}, {}};
    for (const vn_Bone &bone : bones)
        result->bones.push_back(bone.model);

    // Runs twice, to count and to fill, and must visit the same entries both times. The outer loop
    // over the bones gives each point its grips in the order in which the bones act.
    const auto eachGrip = [&](auto visit) {
        for (size_t i = 0; i < bones.size(); ++i) {
            const envlist *list = vn_bonePoints(bones[i].model, skin);
            // Records outside the geometry are passed over, including those for point -1, which
            // hold the weight of an envelope as a whole. Weights turn from percent into fractions:
            // 50 becomes 0.5, and 99.995 becomes exactly 1.
            for (const envvert *vertex = list ? list->verts : nullptr; vertex; vertex = vertex->next)
                if (vertex->weight >= LEAST_WEIGHT && vertex->vertex >= 0 && vertex->vertex < nbPoints)
                    visit(vertex->vertex,
                          vn_SkinGrip{int32_t(i), vertex->weight < WHOLE_WEIGHT ? vertex->weight * 0.01f : 1,
                                      vertex->param});
        }
    };

    // A counting sort by point: counts the entries, computes the first index of each point, then fills the array.
    std::vector<int32_t> &first = result->first;
    // With 2, 0 and 1 grips for three points, the counts are 2, 0, 1, 0 and the loop below turns
    // them into the starts 0, 2, 2, 3.
    eachGrip([&](int point, const vn_SkinGrip &) { ++first[point]; });
    int32_t sum = 0;
    for (int32_t &start : first)
        sum += std::exchange(start, sum);
    result->grips.resize(sum);
    // Filling moves each start to the end of its point, which is the start of the next one: 0, 2,
    // 2, 3 becomes 2, 2, 3, 3. Shifting the array by one place and setting the first entry to 0
    // restores the starts.
    eachGrip([&](int point, const vn_SkinGrip &grip) { result->grips[first[point]++] = grip; });
    std::copy_backward(first.begin(), first.end() - 1, first.end());
    first[0] = 0;
    return result;
}

vn_SkinGrips *vn_skinGrips(const __VN_Model *skin, const std::vector<vn_Bone> &bones, int nbPoints)
{
    for (const vn_Bone &bone : bones) {
        envlist *list = vn_bonePoints(bone.model, skin);
        if (!list)
            continue;
        // The cache sits in the list of the first bone that has one for this skin. Rebuilding
        // deletes the old grips, so a pointer from an earlier call must not be kept. New grips
        // have an empty pose, which makes moveSkin apply the next one in any case.
        if (!list->grips || !isCurrent(*list->grips, bones, nbPoints)) {
            vn_skinGripsDispose(&list->grips);
            list->grips = makeGrips(skin, bones, nbPoints);
        }
        return list->grips;
    }
    return nullptr;
}

// ---- Moving points

VN_Vector vn_skinnedPoint(std::span<const vn_SkinGrip> grips, const std::vector<vn_BoneMotion> &motions,
                          const VN_Vector &rest, const VN_Vector &carried)
{
    VN_Vector point = carried;
    for (const vn_SkinGrip &grip : grips) {
        const vn_BoneMotion &motion = motions[grip.bone];
        const VN_Vector moved = motion.move(motion.grip(grip.along, rest), carried);
        // Each bone adds its share of the shift from `carried`, not from the result so far. With
        // `carried` at 0 and two bones of weight 0.5 that move it to 10 and 20, the point goes to
        // 5 and then to 15. A weight of 1 discards what earlier bones did.
        point = grip.weight < 1 ? point + (moved - carried) * grip.weight : moved;
    }
    return point;
}

namespace
{
// The points of a geometry with a single run
struct Points {
    vn_PointRun run;

    VN_Vector get(int64_t i) const { return vn_readPosition(run, int(i)); }

    // Returns false if the point was there already
    bool movePoint(int64_t i, const VN_Vector &to) const
    {
        char *record = run.first + size_t(i) * run.stride;
        if (run.rational) {
            auto *point = reinterpret_cast<VN_NurbsPoint *>(record);
            // A weight of 0 counts as 1 here, so that the position isn't lost in the product.
            const double w = point->w != 0 ? point->w : 1, x = to.x * w, y = to.y * w, z = to.z * w;
            const bool moved = point->x != x || point->y != y || point->z != z;
            point->x = x, point->y = y, point->z = z;
            return moved;
        }
        auto *point = reinterpret_cast<VN_Vector *>(record);
        const bool moved = point->x != to.x || point->y != to.y || point->z != to.z;
        *point = to;
        return moved;
    }
};

} // namespace

static bool isFinite(const VN_Vector &v)
{
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

// Handles are moved only by the last bone of their key, without blending.
static void moveHandles(const VN_Spline &rest, VN_Spline &moved, const vn_SkinGrips &grips,
                        const std::vector<vn_BoneMotion> &motions)
{
    for (int i = 0; i < rest.nbKey; ++i) {
        const VN_SplineKey &key = rest.keys[i];
        VN_SplineKey &to = moved.keys[i];
        // Starting from the rest handles covers keys that no bone holds and splines that are not
        // Bezier; those skip the rest of the loop.
        to.inHandle = key.inHandle;
        to.outHandle = key.outHandle;
        if (rest.type != VN_SPLINETYPE_BEZIER || grips.of(i).empty())
            continue;

        const vn_SkinGrip &last = grips.of(i).back();
        const vn_BoneMotion &motion = motions[last.bone];
        // The grip is taken at the key, not at each handle, so both handles move in the same way
        // as one piece with it.
        const vn_BoneMotion::Grip grip = motion.grip(last.along, key.position);
        to.inHandle = motion.move(grip, key.inHandle);
        to.outHandle = motion.move(grip, key.outHandle);
    }
}

// Updates everything that depends on the points. It is skipped if a pose moves no point.
static void renewSurface(__VN_Model *skin)
{
    const vn_PointsMove points(skin);
    VN_modelTouchDefinition(skin);
    if (skin->type == VN_MODELTYPE_PATCH) {
        auto *patch = static_cast<VN_Patch *>(skin->definition);
        if (VN_interactive && VN_fastIntenv)
            patch->surfFlags |= VN_SURFACE_NOT_COMPUTED;
        VN_patchComputeSurface(patch);
    } else if (skin->type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(skin->definition);
        vn_meshPostponeNormals(mesh);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        vn_meshResumeNormals(mesh);
    } else if (skin->type == VN_MODELTYPE_NURBS_SURFACE) {
        // Writing one point updates the borders that are drawn with the surface, and drops its caches.
        auto *surface = static_cast<VN_NurbsSrf *>(skin->definition);
        // Dividing by the weight undoes the product that movePoint stored, so point 0 gets its own
        // position back: x = 6 with w = 2 is passed as 3.
        const VN_NurbsPoint &point = surface->points[0];
        VN_nurbsSrfMovePoint(surface, /*index=*/0, point.x / point.w, point.y / point.w, point.z / point.w,
                             point.w);
    }
}

// ---- The working copy

void VN_envelopDispDef(__VN_Model *model)
{
    // Only a definition that differs from the current stored geometry is a working copy. Without
    // this test the geometry itself would be deleted.
    if (model && model->nbdef > 0 && model->definition != model->data[model->curdef]) {
        VN_modelDeleteDefinition(model, VN_WORKING_COPY);
        model->definition = model->data[model->curdef];
    }
}

void VN_envelopCopyDef(__VN_Model *model, int updateSurface)
{
    if (!model || model->nbdef == 0)
        return;

    // Doesn't compute surface samples for the copy, since the next update computes them anyway.
    auto *patch = model->type == VN_MODELTYPE_PATCH && !updateSurface
                      ? static_cast<VN_Patch *>(model->data[0])
                      : nullptr;
    // The flag is set on the source just while it is copied. Afterwards the old flags go back to
    // the source and also to the copy, if there is one, so that neither keeps the temporary mark.
    const uint32_t flags =
        patch ? std::exchange(patch->surfFlags, patch->surfFlags | VN_SURFACE_NOT_COMPUTED) : 0;
    VN_modelCheckCreateDefinition(model);
    if (patch) {
        patch->surfFlags = flags;
        if (model->definition != patch)
            static_cast<VN_Patch *>(model->definition)->surfFlags = flags;
    }
}

bool vn_skinMakeReady(__VN_Model *skin)
{
    const vn_GeometryKind *kind = vn_geometryKind(skin->type);
    if (!kind || skin->type == VN_MODELTYPE_FACE || skin->nbdef == 0 || !skin->data[0] ||
        (skin->flags & VN_MARK_SHARES_GEOMETRY))
        return false;

    // A copy with another number of points dates from before an edit of the rest geometry. It is
    // dropped so that the next call makes a new one.
    if (skin->definition && kind->nbPoints(skin->definition) != kind->nbPoints(skin->data[0]))
        VN_envelopDispDef(skin);
    VN_envelopCopyDef(skin, /*updateSurface=*/0);
    // The copy must be separate from the rest geometry, or posing would overwrite the rest
    // positions from which each later pose starts.
    return skin->definition && skin->definition != skin->data[0] &&
           kind->nbPoints(skin->definition) == kind->nbPoints(skin->data[0]);
}

static bool isSameMotion(const vn_BoneMotion &a, const vn_BoneMotion &b)
{
    // Compares bits, so 0 and -0 differ, which costs no more than a needless update. A new field
    // of vn_BoneMotion that affects the pose must be added here, or a change in it alone would not
    // move the skin.
    const auto same = [](const auto &x, const auto &y) { return memcmp(&x, &y, sizeof x) == 0; };
    return same(a.whole, b.whole) && same(a.joint, b.joint) && same(a.next, b.next) &&
           a.jointZone == b.jointZone && a.nextZone == b.nextZone && a.inner == b.inner &&
           a.outer == b.outer && a.bulge == b.bulge && a.jointStiff == b.jointStiff;
}

static bool isSamePose(const std::vector<vn_BoneMotion> &a, const std::vector<vn_BoneMotion> &b)
{
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), isSameMotion);
}

static void moveSkin(__VN_Model *skin, __VN_Model *root)
{
    Points rest, moved;
    if (!vn_skinMakeReady(skin) || !vn_pointRun(skin->data[0], skin->type, /*runIndex=*/0, &rest.run) ||
        !vn_pointRun(skin->definition, skin->type, /*runIndex=*/0, &moved.run))
        return;

    const std::vector<vn_Bone> bones = vn_bonesOf(skin, root);
    // Grips and motions are both made from this same list, which lets grip.bone index the motions.
    vn_SkinGrips *grips = vn_skinGrips(skin, bones, rest.run.count);
    std::vector<vn_BoneMotion> motions = vn_boneMotions(skin, bones);
    // An unchanged pose is skipped only while the flag is set. Code that changes the rest points
    // clears the flag to force an update.
    if (!grips || motions.empty() || ((skin->flags & VN_MARK_SKIN_POSED) && isSamePose(grips->pose, motions)))
        return;

    std::atomic<bool> changed = false;
    // Each block writes only its own points and reads from the rest geometry, so the blocks don't
    // depend on each other. The shared flag is written at most once per block.
    VN_parallelFor(rest.run.count, POINTS_AT_ONCE, [&](int64_t first, int64_t last) {
        bool isAnyMoved = false;
        for (int64_t i = first; i < last; ++i) {
            // Always starts from the rest position, so errors don't add up from pose to pose. If
            // the result is infinite or not a number, the point falls back to its rest position.
            const VN_Vector from = rest.get(i), to = vn_skinnedPoint(grips->of(i), motions, from, from);
            isAnyMoved |= moved.movePoint(i, isFinite(to) ? to : from);
        }
        if (isAnyMoved)
            changed = true;
    });
    if (skin->type == VN_MODELTYPE_SPLINE)
        moveHandles(*static_cast<VN_Spline *>(skin->data[0]), *static_cast<VN_Spline *>(skin->definition),
                    *grips, motions);
    if (changed)
        renewSurface(skin);
    // Stored only now, since the handles above still need the motions.
    grips->pose = std::move(motions);
    skin->flags |= VN_MARK_SKIN_POSED;
}

// ---- Rigid envelopes

static void moveRigidEnvelope(__VN_Model *envelope, __VN_Model *root)
{
    __VN_Model *father = envelope->father;
    if (!father || !envelope->envRest || VN_mainGlobEnv(envelope))
        return;

    const envsrt rest = *envelope->envRest;
    envsrt pose = rest;
    float atRest[4][4];
    // Combines the saved rotation and translation in the world with the present scaling, so a
    // scaled envelope keeps its size.
    VN_matrixScalRotTrans(&envelope->gscl, &rest.rotation, &rest.translation, atRest);

    const std::vector<vn_Bone> bones = vn_bonesOf(envelope, root);
    const std::vector<vn_BoneMotion> motions = vn_worldMotions(envelope, bones);
    for (size_t i = 0; i < motions.size(); ++i) {
        // A rigid envelope moves as a whole, so only the first record of each list is read, and
        // its weight applies to the entire model.
        const envlist *list = vn_bonePoints(bones[i].model, envelope);
        if (!list || !list->verts || list->verts->weight < LEAST_WEIGHT)
            continue;

        float posed[4][4];
        VN_Vector scaling, rotation = rest.rotation, translation;
        VN_matrixMultiply(atRest, motions[i].whole, posed);
        VN_matrixExtractTransformations(posed, &scaling, &rotation, &translation);
        const float weight = list->verts->weight * 0.01f;
        if (list->verts->weight < WHOLE_WEIGHT) {
            // As with single points, shifts are measured from the rest pose and added up. From
            // rest at 2, a bone of 50 percent that leads to 10 gives 6; a later one of 100 percent
            // that leads to 20 gives 20.
            pose.rotation += (rotation - rest.rotation) * weight;
            pose.translation += (translation - rest.translation) * weight;
        } else {
            pose.rotation = rotation;
            pose.translation = translation;
        }
    }
    if (!isFinite(pose.rotation) || !isFinite(pose.translation))
        return;

    float turned[4][4], back[4][4];
    VN_matrixXyzRotation(&pose.rotation, turned);
    // The pose is in the world but `vrot` is relative to the father. For a pure rotation the
    // transpose is the inverse, so this takes the father's rotation out again.
    VN_matrixTranspose(father->grot, back);
    VN_matrixMultiplySub3(turned, back, turned);
    VN_matrixExtractXyzRotation(turned, &envelope->vrot);
    VN_elemConvertPos(nullptr, father, &pose.translation, &envelope->trans);
    vn_modelUpdateBranch(father, envelope);
}

// ---- Updates for a frame, and after edits

static void poseEnvelope(__VN_Model *envelope, __VN_Model *root)
{
    if (envelope->envRole == VN_ENV_RIGID)
        moveRigidEnvelope(envelope, root);
    else
        moveSkin(envelope, root);
}

void VN_envelopCompUpdate(__VN_Model *model)
{
    if (__VN_Model *root = VN_envelopSkelRoot(model))
        poseEnvelope(model, root);
}

void VN_envelopHierUpdate(__VN_Model *model)
{
    __VN_Model *root = VN_envelopLevel(model) >= 0 ? vn_skeletonRoot(model) : nullptr;
    envlist *list = root && root->envInfo ? root->envInfo->lists : nullptr;
    // The lists hold the models below an envelope before the envelope itself. Going from the end
    // back to the start therefore poses fathers first, which moveRigidEnvelope needs because it
    // reads the father's placement in the world.
    while (list && list->next)
        list = list->next;

    for (; list; list = list->prev)
        if (list->model)
            poseEnvelope(list->model, root);
}
