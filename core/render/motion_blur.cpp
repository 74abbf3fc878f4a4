// What moves while the shutter is open is shown several times, a little transparent, from its first to its last place.

#include <algorithm>
#include <iterator>
#include <map>
#include <math.h>
#include <string.h>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/render/arena.h"
#include "core/render/expanded_instances.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/render_flags.h"
#include "core/render/render_matrix.h"
#include "core/system/matrix.h"

static void collect(__VN_Model *model)
{
    VN_collect(model);
    vn_transformModel(model);
}

// ---- Copies of a model at one moment

template <class Item>
static Item *copied(const Item *items, int64_t count)
{
    if (!items || count <= 0)
        return nullptr;
    auto *copy = vn_fromArena<Item>(count);
    memcpy(static_cast<void *>(copy), items, size_t(count) * sizeof(Item));
    VN_stats.blurBytes += count * int64_t(sizeof(Item));
    return copy;
}

// The record with its render arrays, all in the frame's memory
static __VN_Model *copyRenderModel(const __VN_Model *model)
{
    __VN_Model *copy = copied(model, 1);
    copy->renVrt = copied(model->renVrt, model->nbRenVrt);
    copy->renTri = copied(model->renTri, model->nbRenTri);
    copy->tcoord = copied(model->tcoord, model->nbTcoord);
    for (int i = 0; i < copy->nbRenVrt; ++i)
        if (__VN_Tcoord *&pairs = copy->renVrt[i].tcoords)
            pairs = copy->tcoord + (pairs - model->tcoord);
    for (int i = 0; i < copy->nbRenTri; ++i) {
        tn &triangle = copy->renTri[i];
        for (VN_RVertex *&vertex : triangle.vertex)
            if (vertex)
                vertex = copy->renVrt + (vertex - model->renVrt);
    }
    return copy;
}

// ---- Ghosts

static void setMoment(__VN_Model *ghost, float moment)
{
    for (int i = 0; i < ghost->nbRenVrt; ++i)
        ghost->renVrt[i].moment = moment;
}

// An opaque one is there for some moments of the open shutter, and hides what lies behind it then: where all ghosts lie,
// nothing is seen through them.
static void setMoments(__VN_Model *ghost, int first, int end)
{
    const auto modelFlags = uint32_t(vn_sceneModel(ghost)->triFlags);
    for (int i = 0; i < ghost->nbRenTri; ++i) {
        tn &triangle = ghost->renTri[i];
        const __VN_Material &material = triangle.material ? *triangle.material : VN_defaultMaterial;
        if ((material.renderFlags | modelFlags) & VN_RENDER_SEE_THROUGH || material.staticBlur)
            continue;
        triangle.firstMoment = int8_t(first);
        triangle.nbMoments = int8_t(end - first);
    }
}

// Gives the triangles materials of their own: see-through ghosts let through what the others need, and hide together as much
// as the model does. Other models keep theirs.
class GhostMaterials
{
  public:
    explicit GhostMaterials(int nbGhosts) : share(1 / float(nbGhosts)) {}

    void apply(__VN_Model *model)
    {
        for (int i = 0; i < model->nbRenTri; ++i) {
            __VN_Material *&material = model->renTri[i].material;
            material = of(material ? material : &VN_defaultMaterial);
        }
    }

  private:
    __VN_Material *of(const __VN_Material *material)
    {
        __VN_Material *&ghost = ghosts[material];
        if (!ghost) {
            ghost = copied(material, 1);
            const float opacity = material->work.opacity;
            ghost->work.blurFraction =
                opacity > 0 && opacity < 1 ? (1 - powf(1 - opacity, share)) / opacity : share;
            if (!(ghost->renderFlags & VN_RENDER_REFRACTIVE))
                ghost->renderFlags |= VN_RENDER_TRANSPARENT;
        }
        return ghost;
    }

    const float share;
    std::map<const __VN_Material *, __VN_Material *> ghosts;
};

// ---- How far models get

static float move(const VN_RVertex &a, const VN_RVertex &b)
{
    const bool seen = a.camPosition.z <= VN_database.nearZ && b.camPosition.z <= VN_database.nearZ;
    return seen ? hypotf(b.screen.x - a.screen.x, b.screen.y - a.screen.y) : 0;
}

static float largestMove(const VN_RVertex *before, const VN_RVertex *after, int64_t count)
{
    float largest = 0;
    for (int64_t i = 0; i < count; ++i)
        largest = std::max(largest, move(before[i], after[i]));
    return largest;
}

static std::vector<VN_Metaball *> ballsOf(const __VN_Model *system)
{
    const auto *record = static_cast<const VN_MetaSystem *>(system->definition);
    return record ? vn_metaBallsOf(record) : std::vector<VN_Metaball *>();
}

// The middle and the outermost points of each ball of a system: its surface is cut anew at each time.
static std::vector<VN_RVertex> ballPoints(const __VN_Model *system)
{
    std::vector<VN_RVertex> points;
    for (const VN_Metaball *ball : ballsOf(system)) {
        const auto radius = float(ball->ratio);
        float toCamera[4][4];
        VN_mmul(ball->matrix, (ball->owner->latdep ? ball->owner->latdep : ball->owner)->gmat, toCamera);
        VN_mmul(toCamera, VN_database.viewMatrix, toCamera);
        const VN_Vector places[] = {{0, 0, 0},       {radius, 0, 0}, {-radius, 0, 0}, {0, radius, 0},
                                    {0, -radius, 0}, {0, 0, radius}, {0, 0, -radius}};
        for (const VN_Vector &place : places) {
            VN_RVertex point = {};
            VN_vectorMultiplyMatrix(&place, toCamera, &point.camPosition, 1);
            VN_worldToPrsp1(&point.camPosition, &point.screen);
            points.push_back(point);
        }
    }
    return points;
}

namespace
{
// What may move while the shutter is open, as it is when it opens and when it closes
struct Moving {
    explicit Moving(__VN_Model *it) : model(it), start(copyRenderModel(it))
    {
        if (model->type == VN_MODELTYPE_META_SYSTEM)
            balls = ballPoints(model);
    }

    // Only of what moves farther than that
    void takeEnd(float least)
    {
        hasSamePoints = balls.empty() && start->nbRenVrt == model->nbRenVrt;
        constexpr float unknown = 8; // times the least, when it can't be compared point by point
        model->blurMove = hasSamePoints   ? largestMove(start->renVrt, model->renVrt, model->nbRenVrt)
                          : balls.empty() ? unknown * least
                                          : largestBallMove();
        model->blurred = start->nbRenTri + model->nbRenTri > 0 && model->blurMove > least;
        if (!model->blurred)
            return;
        end = copyRenderModel(model);
        changesShape =
            !hasSamePoints || !std::equal(start->renVrt, start->renVrt + start->nbRenVrt, end->renVrt,
                                          [](const VN_RVertex &a, const VN_RVertex &b) {
                                              return memcmp(&a.position, &b.position, sizeof a.position) == 0;
                                          });
    }

    __VN_Model *model, *start, *end = nullptr;
    bool hasSamePoints = false;
    bool changesShape = false; // else it goes and turns as it is

  private:
    float largestBallMove() const
    {
        const std::vector<VN_RVertex> now = ballPoints(model);
        return largestMove(balls.data(), now.data(), int64_t(std::min(balls.size(), now.size())));
    }

    std::vector<VN_RVertex> balls;
};

// Triangles that are the same in two copies of a model, whose surface may have been cut anew in between
class RestingPlaces
{
  public:
    RestingPlaces(const __VN_Model &a, const __VN_Model &b)
    {
        const std::vector<uint64_t> before = placesOf(a), after = placesOf(b);
        std::set_intersection(before.begin(), before.end(), after.begin(), after.end(),
                              std::back_inserter(places));
    }

    bool has(const tn &triangle) const
    {
        return std::binary_search(places.begin(), places.end(), placeOf(triangle));
    }

  private:
    // One number for all three corners, in any order
    static uint64_t placeOf(const tn &triangle)
    {
        uint64_t sum = 0;
        for (const VN_RVertex *vertex : triangle.vertex) {
            uint32_t bits[3];
            memcpy(bits, &vertex->camPosition, sizeof bits);
            uint64_t corner = 0;
            for (const uint32_t part : bits) {
                corner = (corner ^ part) * 0x9E3779B97F4A7C15;
                corner ^= corner >> 32;
            }
            sum += corner * corner;
        }
        return sum;
    }

    static std::vector<uint64_t> placesOf(const __VN_Model &model)
    {
        std::vector<uint64_t> all;
        for (int i = 0; i < model.nbRenTri; ++i)
            all.push_back(placeOf(model.renTri[i]));
        std::sort(all.begin(), all.end());
        return all;
    }

    std::vector<uint64_t> places; // in order
};
} // namespace

// ---- The scene while the shutter is open

namespace
{
class OpenShutter
{
  public:
    explicit OpenShutter(float time)
        : from(time), to(from + double(VN_ren.wshtspd) / double(VN_frameRate)),
          leastMove(std::max(VN_ren.rwminmov, 0.001f) * float(VN_ren.sampling))
    {
    }

    void file()
    {
        takeStart(VN_database.root, false);
        if (moving.empty())
            return;

        evaluate(to);
        int64_t nbTriangles = 0;
        for (Moving &each : moving) {
            vn_renInterruptPoll();
            collect(each.model);
            each.takeEnd(leastMove);
            nbTriangles += each.model->blurred ? each.model->nbRenTri : 0;
            vn_freeRenderArrays(each.model);
        }

        // All ghosts are in memory at once, so large models have fewer.
        constexpr float mostTriangles = 1e7f;
        mostSteps = std::clamp(mostTriangles / float(nbTriangles + 1), 4.0f, 50.0f);
        for (const Moving &each : moving) {
            vn_renInterruptPoll();
            if (!each.model->blurred)
                vn_processTriangles(each.start);
            else if (!each.changesShape)
                fileGhosts(each);
        }
        fileShapes();
        evaluate(from); // the frame's own time again
    }

  private:
    // What no evaluation touches is filed at once, the others wait as snapshots.
    void takeStart(__VN_Model *root, bool fatherMoves)
    {
        for (__VN_Model *model = root; model; model = model->brother) {
            vn_renInterruptPoll();
            const bool isWrapper = model->type == VN_MODELTYPE_WRAPPER;
            const bool moves = !isWrapper && (fatherMoves || mayMove(vn_sceneModel(model)));
            model->blurred = 0;
            if (vn_modelHasSurface(model)) {
                collect(model);
                if (moves)
                    moving.emplace_back(model);
                else
                    vn_processTriangles(model);
            }
            takeStart(model->son, isWrapper ? isCarried(model->son) : moves);
        }
    }

    // An expansion goes where its instance is taken.
    static bool isCarried(__VN_Model *top)
    {
        for (__VN_Model *father = top ? vn_sceneModel(top)->father : nullptr; father; father = father->father)
            if (mayMove(father))
                return true;
        return false;
    }

    // Chains are solved for the sake of their effectors, and the surface of metaballs follows each of them.
    static bool mayMove(const __VN_Model *model)
    {
        if (vn_modelIsEvaluated(model) || vn_modelIsSkeletonPart(model) || model->latdep != model ||
            vn_cusEffectOn(const_cast<__VN_Model *>(model)))
            return true;
        if (model->type != VN_MODELTYPE_META_SYSTEM)
            return false;
        const std::vector<VN_Metaball *> balls = ballsOf(model);
        return std::any_of(balls.begin(), balls.end(), [=](const VN_Metaball *ball) {
            const __VN_Model *part = ball->owner;
            while (part && part != model && !vn_modelIsEvaluated(part))
                part = part->father;
            return part && part != model;
        });
    }

    // What formulas see as the frame, too: it goes on while the shutter is open.
    class Moment
    {
      public:
        explicit Moment(double framesLater) : frame(VN_frameCurrent), part(VN_framePart)
        {
            VN_frameCurrent = VN_ren.rcurfrm;
            VN_framePart = float(double(part) + framesLater);
        }
        Moment(const Moment &) = delete;
        Moment &operator=(const Moment &) = delete;
        ~Moment()
        {
            VN_frameCurrent = frame;
            VN_framePart = part;
        }

      private:
        const int32_t frame;
        const float part;
    };

    double framesLater(double time) const { return (time - from) * double(VN_frameRate); }

    // A model with what it depends on. An expansion follows its instance and what that shows.
    void evaluateModel(__VN_Model *model, double time) const
    {
        const Moment shown(framesLater(time));
        const auto update = [time](__VN_Model *ofScene) { VN_modelUpdate(ofScene, float(time), nullptr); };
        if (vn_sceneModel(model) == model)
            return update(model);

        __VN_Model *top = model;
        for (__VN_Model *part = model; part && part->type != VN_MODELTYPE_WRAPPER; part = part->father) {
            top = part;
            __VN_Model *shown = vn_sceneModel(part);
            for (; shown;
                 shown = shown->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(shown) : nullptr)
                update(shown);
        }
        __VN_Model *instance = vn_sceneModel(top);
        VN_expandUpdateTransfo(VN_modelMasterFromInstance(instance), instance, top);
    }

    void evaluate(double time) const
    {
        const Moment shown(framesLater(time));
        VN_sceneUpdateItems(float(time), 1, nullptr, 0);
        vn_traverseExpandedInstance(VN_database.root);
    }

    template <class Keeps>
    static void keepTriangles(__VN_Model *model, Keeps keeps)
    {
        int kept = 0;
        for (int i = 0; i < model->nbRenTri; ++i)
            if (keeps(i))
                model->renTri[kept++] = model->renTri[i];
        model->nbRenTri = kept;
    }

    // ---- What goes and turns as it is

    // A model may move at one end alone. Where it rests, ghosts would lie in one another and let through too much: there
    // the first one stands for all, as solid as it is.
    std::vector<bool> restingTriangles(const __VN_Model &start, const __VN_Model &end) const
    {
        std::vector<bool> resting(size_t(start.nbRenTri));
        if (start.nbRenTri != end.nbRenTri)
            return resting;
        for (size_t i = 0; i < resting.size(); ++i) {
            float largest = 0;
            for (int corner = 0; corner < 3; ++corner)
                largest =
                    std::max(largest, move(*start.renTri[i].vertex[corner], *end.renTri[i].vertex[corner]));
            resting[i] = largest < leastMove;
        }
        return resting;
    }

    void fileGhosts(const Moving &moved)
    {
        __VN_Model *model = moved.model;
        const int steps = std::max(int(std::min(model->blurMove / leastMove, mostSteps)), 1);
        GhostMaterials materials(steps + 1);
        const std::vector<bool> resting = restingTriangles(*moved.start, *moved.end);
        if (std::find(resting.begin(), resting.end(), true) != resting.end()) {
            __VN_Model *solid = copyRenderModel(moved.start);
            keepTriangles(solid, [&](int i) { return resting[size_t(i)]; });
            vn_processTriangles(solid);
        }
        const auto fileOne = [&](__VN_Model *ghost, int at) {
            if (size_t(ghost->nbRenTri) == resting.size())
                keepTriangles(ghost, [&](int i) { return !resting[size_t(i)]; });
            setMoments(ghost, vn_shutterMoments * at / (steps + 1),
                       vn_shutterMoments * (at + 1) / (steps + 1));
            materials.apply(ghost);
            setMoment(ghost, float(at) / float(steps));
            vn_processTriangles(ghost);
        };
        fileOne(moved.start, 0);
        fileOne(moved.end, steps);
        for (int at = 1; at < steps; ++at) {
            vn_renInterruptPoll();
            evaluateModel(model, from + (to - from) * at / steps);
            collect(model);
            fileOne(copyRenderModel(model), at);
            vn_freeRenderArrays(model);
        }
    }

    // ---- What changes its shape

    static constexpr int finest = vn_shutterMoments / 2; // steps while the shutter is open

    // Its ghosts lie in one another nearly everywhere. Each is seen for its own moments, half a step before and behind.
    struct Shape {
        const Moving *moved;
        int step;              // of the finest
        RestingPlaces resting; // filed once for all
        GhostMaterials materials;

        void fileGhost(__VN_Model *ghost, int at)
        {
            keepTriangles(ghost, [&](int i) { return !resting.has(ghost->renTri[i]); });
            setMoments(ghost, std::max(2 * at - step, 0), std::min(2 * at + step, vn_shutterMoments));
            setMoment(ghost, float(at) / finest);
            materials.apply(ghost);
            vn_processTriangles(ghost);
        }
    };

    // The whole scene is evaluated once for all of them: what deforms a model may depend on much of it.
    void fileShapes()
    {
        std::vector<Shape> shapes;
        for (const Moving &each : moving) {
            if (!each.model->blurred || !each.changesShape)
                continue;
            int steps = 1;
            while (steps < finest && 2 * float(steps) <= mostSteps &&
                   float(steps) < each.model->blurMove / leastMove)
                steps *= 2;
            const RestingPlaces resting(*each.start, *each.end);
            __VN_Model *solid = copyRenderModel(each.start);
            keepTriangles(solid, [&](int i) { return resting.has(solid->renTri[i]); });
            vn_processTriangles(solid);
            shapes.push_back({&each, finest / steps, resting, GhostMaterials(steps + 1)});
        }

        for (int at = 0; at <= finest; ++at) {
            const auto isDue = [at](const Shape &shape) { return at % shape.step == 0; };
            const bool isBetween = at > 0 && at < finest;
            if (isBetween && std::any_of(shapes.begin(), shapes.end(), isDue))
                evaluate(from + (to - from) * at / finest);
            for (Shape &shape : shapes) {
                if (!isDue(shape))
                    continue;
                vn_renInterruptPoll();
                __VN_Model *model = shape.moved->model;
                if (!isBetween) {
                    shape.fileGhost(at == 0 ? shape.moved->start : shape.moved->end, at);
                    continue;
                }
                collect(model);
                shape.fileGhost(copyRenderModel(model), at);
                vn_freeRenderArrays(model);
            }
        }
    }

    const double from, to; // seconds
    const float leastMove; // samples
    float mostSteps = 0;   // what moves farther becomes a row of ghosts with gaps
    std::vector<Moving> moving;
};
} // namespace

void vn_blurGeometry(float time)
{
    if (VN_ren.wshtspd > 0)
        OpenShutter(time).file();
    else
        vn_traverse(VN_database.root);
}
