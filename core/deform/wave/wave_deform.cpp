// Moves the points of a geometry by a wave.

#include <math.h>

#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/deform/move_points.h"
#include "core/deform/wave/wave_ripple.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// --- a wave at a time

// Whether the wave is running. For a periodic wave, moves *time into the first period.
static bool findRunTime(const wave_list_struct &wave, float *time)
{
    // Adding 0.5 makes the conversion below round to the nearest frame, so a wave starts up to
    // half a frame before frame_start. The comparison is written so that a time that is NaN fails
    // it, and the upper limit keeps the conversion to an integer within range.
    const double exactFrame = double(VN_frameRate) * *time + 0.5;
    if (!(exactFrame >= wave.frame_start && exactFrame < 2e9))
        return false;

    const int64_t frame = int64_t(exactFrame), length = int64_t(wave.frame_end) - wave.frame_start;
    if (frame <= wave.frame_end)
        return true;
    // The test of length also prevents a division by zero below.
    if (!wave.periodic || length < 1)
        return false;

    // Rounds up the number of periods to go back, so that the result lies after frame_start and at
    // most at frame_end. For a run from 0 to 20, frame 45 gives (45 - 20 + 19) / 20 = 2 periods
    // and becomes frame 5, while frame 40 goes back one period and becomes 20, not 0.
    const int64_t repeats = (frame - wave.frame_end + length - 1) / length;
    *time -= float(double(repeats * length) / VN_frameRate);
    return true;
}

// Evaluates what is the same for the whole geometry once, so that moved() has little to do for a
// point. If a curve or the icon is missing, or the wave isn't running, it returns early and the
// members keep their initial values.
vn_Ripple::vn_Ripple(wave_list_struct *record, float time, VN_ModelType type)
    : wave(*record), isSpline(type == VN_MODELTYPE_SPLINE)
{
    fcurve *decayCurve = VN_getWaveFcurvePointer(record, VN_FCV_WAVE_DECAY);
    fcurve *spreadCurve = VN_getWaveFcurvePointer(record, VN_FCV_WAVE_SPREAD);
    float runTime = time;
    if (type == VN_MODELTYPE_FACE || !decayCurve || !spreadCurve || !wave.icon ||
        !findRunTime(wave, &runTime))
        return;

    vn_waveComputeVectors(record, &origin, &up, &direction, &scale);
    // The curves get the original time, since those of a periodic wave cycle by themselves. The
    // wrapped runTime is for the front alone, which starts again in each period.
    height = vn_drivenValue(decayCurve, time) * scale.y;
    spread = vn_drivenValue(spreadCurve, time);
    // A larger scale must lengthen the ripple, and spread multiplies the distance in the graph,
    // hence the division: scale 2 turns a spread of 1 into 0.5.
    if (wave.type != VN_WAVE_SPHERICAL && !isSpline && scale.x != 0)
        spread /= scale.x;

    // Seconds since the start of the run. After 2 seconds with velocity 3 and acceleration 1, the
    // front is at 2 * (3 + 0.5 * 2 * 1) = 8.
    const double running = double(runTime) - double(wave.frame_start) / VN_frameRate;
    front = float(running * (wave.velocity + 0.5 * running * wave.acceleration));
}

static VN_Vector unit(const VN_Vector &v)
{
    // A vector too short to have a usable direction becomes zero, so a point at the centre, or one
    // with a degenerate normal, stays where it is.
    const float size = length(v);
    return size > 0.0001f ? v * (1.0f / size) : VN_Vector{};
}

VN_Vector vn_Ripple::moved(const VN_Vector &point, const VN_Vector *normal) const
{
    const VN_Vector from = point - origin;
    const float above = dot(from, up), away = fabsf(above);
    // Written as a negation so that a distance that is NaN leaves the point unmoved too.
    if (!(away < wave.falloff_end))
        return point;

    float amount = height, along;
    VN_Vector outwards = from; // direction of the wave here, of any length
    if (wave.type == VN_WAVE_PLANAR) {
        along = dot(from, direction);
        outwards = direction;
        // What is left of the vector without its parts along up and direction is the distance to
        // the side. It is a length, so the profile is looked up on its positive half.
        const float aside = length(from - above * up - along * direction);
        amount *= vn_waveFindGraphValue(&wave.horizProfile, scale.z != 0 ? aside / fabsf(scale.z) : aside);
    } else {
        // A circular wave spreads in the plane across up, so the height of the point is taken out.
        // A spherical one keeps the full vector.
        if (wave.type != VN_WAVE_SPHERICAL)
            outwards -= above * up;
        along = length(outwards);
    }

    // The graph is placed with its zero at the front: with spread 1 and the front at 8, a point at
    // 6 reads the graph at -2.
    amount *= amount != 0 ? vn_waveFindGraphValue(&wave.amplitude, spread * (along - front)) : 0;
    if (amount == 0)
        return point;
    // Fades linearly to zero: with a falloff from 2 to 6, a point 5 away keeps (6 - 5) / (6 - 2) =
    // 0.25 of the height. The divisor is positive here, because away lies between the two limits.
    if (away > wave.falloff_start)
        amount *= (wave.falloff_end - away) / (wave.falloff_end - wave.falloff_start);

    const bool isSphere = wave.type == VN_WAVE_SPHERICAL;
    // Movement along the normal needs one; without it the point stays. Splines in a spherical wave
    // go on to the last line and move away from the origin instead.
    if (wave.displacement == VN_WAVE_MOVES_OUT && !(isSphere && isSpline))
        return normal ? point + amount * unit(*normal) : point;
    return point + amount * (wave.displacement == VN_WAVE_MOVES_UP && !isSphere ? up : unit(outwards));
}

// --- normals; all of them are computed before any point moves

template <class NormalAt>
static std::vector<VN_Vector> normalsOf(int count, const NormalAt &normalAt)
{
    // The vector has its full size before the parallel loop, and each index writes just its own
    // element, so the threads need no lock. normalAt must bear being called from several threads
    // at once.
    std::vector<VN_Vector> normals(count);
    VN_parallelFor(count, 1024, [&](int64_t first, int64_t last) {
        for (int i = int(first); i < last; ++i)
            normals[i] = normalAt(i);
    });
    return normals;
}

// The parameter of the knot where a control point has most influence
static double parameterAt(const VN_NurbsDir &dir, int point)
{
    // Control points near an end would fall outside the permitted knots and are clamped to them.
    // For an open direction of order 4 with 6 points these are knots 2 to 5: point 0 gives 1 and
    // takes knot 2, point 3 takes knot 4, and point 5 gives 6 and takes knot 5.
    const int knot = point + dir.order - 3;
    const int first = dir.closed ? 0 : dir.order - 2, last = dir.closed ? dir.noKnots - 1 : dir.noPoints - 1;
    return dir.knots[knot < first ? first : knot > last ? last : knot];
}

// Gives one normal per point, in the order in which the geometry stores its points. The result is
// empty for other types and for a NURBS surface with an invalid direction, and moved() then gets
// no normal.
static std::vector<VN_Vector> surfaceNormals(VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        return normalsOf(mesh->nbVertices, [=](int i) { return VN_computeMeshVertexNormal(mesh, i); });
    }
    if (type == VN_MODELTYPE_PATCH) {
        auto *patch = static_cast<VN_Patch *>(geometry);
        return normalsOf(patch->uNbPoints * patch->vNbPoints, [=](int i) {
            float u = 0, v = 0;
            // In a patch v runs fastest: with 4 points in v, point 6 has index 1 in u and 2 in v.
            vn_splineIndexToValue(patch->uType, patch->uNbPoints, i / patch->vNbPoints, &u);
            vn_splineIndexToValue(patch->vType, patch->vNbPoints, i % patch->vNbPoints, &v);
            VN_Vector point, normal = {};
            VN_patchValueAndNormal(patch, u, v, &point, &normal);
            return normal;
        });
    }

    const auto *surface = static_cast<VN_NurbsSrf *>(geometry);
    // The type is tested first, since the pointer may only be read as a NURBS surface if it is
    // one.
    if (type != VN_MODELTYPE_NURBS_SURFACE || !vn_nurbsDirValid(&surface->uDir) ||
        !vn_nurbsDirValid(&surface->vDir))
        return {};
    return normalsOf(surface->noPoints, [=](int i) {
        // Here u runs fastest, the reverse of the order in a patch.
        const double u = parameterAt(surface->uDir, i % surface->uDir.noPoints);
        const double v = parameterAt(surface->vDir, i / surface->uDir.noPoints);
        VN_Dvector normal;
        VN_nurbsSrfValueAndNormal(surface, u, v, &normal, nullptr, nullptr);
        return toFloat(normal);
    });
}

// --- a geometry

void vn_waveMoveGeometry(const vn_Ripple &ripple, VN_ModelType type, void *geometry)
{
    const std::vector<VN_Vector> normals =
        ripple.needsNormals() ? surfaceNormals(type, geometry) : std::vector<VN_Vector>();
    vn_moveEachPoint(type, geometry, [&](const vn_PointRun &, int i, const VN_Vector &point) {
        // The index i must number the points just as surfaceNormals does, since it selects the
        // normal.
        return ripple.moved(point, normals.empty() ? nullptr : &normals[i]);
    });
    vn_finishMove(type, geometry);
}

// Applies the waves in the order of the list. Each works on the points as the previous one left
// them, with normals computed afresh, so changing the order can change the result.
void VN_waveTransform(VN_WaveLink *waves, __VN_Model *model, int branch, float time, int)
{
    void *geometry = model ? model->definition : nullptr;
    for (const VN_WaveLink *link = geometry ? waves : nullptr; link; link = link->next) {
        // A link is either for a branch or for a single model; the caller's branch flag selects
        // which kind takes part in this pass.
        if (link->kind != (branch ? VN_WAVE_FOR_BRANCH : VN_WAVE_FOR_MODEL))
            continue;
        const vn_Ripple ripple(link->wave, time, model->type);
        if (ripple.runs())
            vn_waveMoveGeometry(ripple, model->type, geometry);
    }
}
