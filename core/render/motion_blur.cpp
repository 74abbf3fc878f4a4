// What moves while the shutter is open is shown several times, a little transparent, from its first to its last place.

#include <math.h>
#include <string.h>

#include <algorithm>
#include <map>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/render/arena.h"
#include "core/render/expanded_instances.h"
#include "core/render/geometry.h"
#include "core/render/messages.h"
#include "core/render/rencontrol.h"
#include "core/render/render_flags.h"
#include "core/render/rendertri.h"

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
        triangle.next = i + 1 < copy->nbRenTri ? &triangle + 1 : nullptr;
    }
    return copy;
}

// ---- Ghosts

// Gives the triangles materials of their own, which let through what the other ghosts need. Other models keep theirs.
class GhostMaterials
{
  public:
    explicit GhostMaterials(float share) : fraction(std::clamp(share, 0.2f, 0.8f)) {}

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
            ghost->work.blurFraction = fraction;
            if (!(ghost->renderFlags & VN_RENDER_REFRACTIVE))
                ghost->renderFlags |= VN_RENDER_TRANSPARENT;
        }
        return ghost;
    }

    const float fraction;
    std::map<const __VN_Material *, __VN_Material *> ghosts;
};

// ---- The scene while the shutter is open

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
        std::vector<__VN_Model *> ends;
        int64_t nbTriangles = 0;
        for (__VN_Model *model : moving) {
            collect(model);
            model->blurMove = largestMove(model->motionVec, model);
            model->blurred = model->blurMove > leastMove;
            ends.push_back(model->blurred ? copyRenderModel(model) : nullptr);
            nbTriangles += model->blurred ? model->nbRenTri : 0;
        }

        // All ghosts are in memory at once, so large models have fewer.
        constexpr float mostTriangles = 1e7f;
        mostSteps = std::clamp(mostTriangles / float(nbTriangles + 1), 4.0f, 50.0f);
        for (size_t i = 0; i < moving.size(); ++i)
            fileGhosts(moving[i], ends[i]);
        evaluate(from); // the frame's own time again
    }

  private:
    // Still models are filed at once, the others wait as snapshots.
    void takeStart(__VN_Model *root, bool fatherMoves)
    {
        for (__VN_Model *model = root; model; model = model->brother) {
            vn_renInterruptPoll();
            const bool isWrapper = model->type == VN_MODELTYPE_WRAPPER;
            const bool moves = !isWrapper && (fatherMoves || hasOwnMove(vn_sceneModel(model)));
            model->blurred = 0;
            if (vn_hasSurface(model)) {
                collect(model);
                if (moves) {
                    model->motionVec = copyRenderModel(model);
                    moving.push_back(model);
                } else {
                    vn_processTriangles(model);
                }
            }
            takeStart(model->son, isWrapper ? isCarried(model->son) : moves);
        }
    }

    // An expansion goes where its instance is taken.
    static bool isCarried(__VN_Model *top)
    {
        for (__VN_Model *father = top ? vn_sceneModel(top)->father : nullptr; father; father = father->father)
            if (hasOwnMove(father))
                return true;
        return false;
    }

    // Whether a skeleton moved is seen at its skin. What else deforms a model makes its geometry anew with each
    // evaluation, so it can't be filed before the others.
    static bool hasOwnMove(__VN_Model *model)
    {
        return VN_modelMove(model) || VN_modelConstraintMove(model) || VN_envelopSkelRoot(model) ||
               VN_isModelDeformed(model);
    }

    // A model with what it depends on. An expansion follows its instance and what that shows.
    static void evaluateModel(__VN_Model *model, double time)
    {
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

    static void evaluate(double time)
    {
        const int32_t frame = VN_frameCurrent;
        VN_frameCurrent = VN_ren.rcurfrm;
        VN_sceneUpdateItems(float(time), 1, nullptr, 0);
        VN_frameCurrent = frame;
        vn_traverseExpandedInstance(VN_database.root);
    }

    static float move(const VN_RVertex &a, const VN_RVertex &b)
    {
        const bool seen = a.camPosition.z <= VN_database.nearZ && b.camPosition.z <= VN_database.nearZ;
        return seen ? hypotf(b.screen.x - a.screen.x, b.screen.y - a.screen.y) : 0;
    }

    // A skin may move at one end alone. Where it rests, ghosts would lie in one another and let through too much: there
    // the first one stands for all, as solid as it is.
    std::vector<bool> restingTriangles(const __VN_Model *start, const __VN_Model *end) const
    {
        std::vector<bool> resting(size_t(start->nbRenTri));
        if (start->nbRenTri != end->nbRenTri)
            return resting;
        for (size_t i = 0; i < resting.size(); ++i) {
            float largest = 0;
            for (int corner = 0; corner < 3; ++corner)
                largest =
                    std::max(largest, move(*start->renTri[i].vertex[corner], *end->renTri[i].vertex[corner]));
            resting[i] = largest < leastMove;
        }
        return resting;
    }

    static void keepTriangles(__VN_Model *model, const std::vector<bool> &resting, bool keepResting)
    {
        if (size_t(model->nbRenTri) != resting.size())
            return;
        int kept = 0;
        for (size_t i = 0; i < resting.size(); ++i)
            if (resting[i] == keepResting)
                model->renTri[kept++] = model->renTri[i];
        model->nbRenTri = kept;
        for (int i = 0; i < kept; ++i)
            model->renTri[i].next = i + 1 < kept ? &model->renTri[i + 1] : nullptr;
    }

    // How far a vertex gets on the picture; -1 when there is nothing to compare
    static float largestMove(const __VN_Model *before, const __VN_Model *after)
    {
        if (!before->renVrt || !after->renVrt || before->nbRenVrt != after->nbRenVrt)
            return -1;

        float largest = 0;
        for (int i = 0; i < after->nbRenVrt; ++i)
            largest = std::max(largest, move(before->renVrt[i], after->renVrt[i]));
        return largest;
    }

    void fileGhosts(__VN_Model *model, __VN_Model *end)
    {
        vn_renInterruptPoll();
        __VN_Model *start = model->motionVec;
        model->motionVec = nullptr;
        vn_freeRenderArrays(model);
        if (!end)
            return vn_processTriangles(start);

        const double step = (to - from) / double(std::min(model->blurMove / leastMove, mostSteps));
        GhostMaterials materials(float(step / (to - from)));
        const std::vector<bool> resting = restingTriangles(start, end);
        if (std::find(resting.begin(), resting.end(), true) != resting.end()) {
            __VN_Model *solid = copyRenderModel(start);
            keepTriangles(solid, resting, true);
            vn_processTriangles(solid);
        }
        const auto fileOne = [&](__VN_Model *ghost, double time) {
            keepTriangles(ghost, resting, false);
            materials.apply(ghost);
            for (int i = 0; i < ghost->nbRenTri; ++i)
                ghost->renTri[i].moment = float((time - from) / (to - from));
            vn_processTriangles(ghost);
        };
        fileOne(start, from);
        fileOne(end, to);
        for (int i = 1; from + i * step < to - step; ++i) {
            evaluateModel(model, from + i * step);
            collect(model);
            fileOne(copyRenderModel(model), from + i * step);
            vn_freeRenderArrays(model);
        }
    }

    const double from, to; // seconds
    const float leastMove; // samples
    float mostSteps = 0;   // what moves farther becomes a row of ghosts with gaps
    std::vector<__VN_Model *> moving;
};

void vn_blurGeometry(float time)
{
    if (VN_ren.wshtspd > 0)
        OpenShutter(time).file();
    else
        vn_traverse(VN_database.root);
}
