// Undo for the placement of models, and for the settings of their curve and surface deformations.

#include <string.h>

#include <algorithm>
#include <optional>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/follow_points.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/placement.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"

using namespace history;

// Copies the values that a transformation changes, and swaps them with the present ones at undo
// and redo. VN_modelSaveHistoryTransform() must run before the change. It saves either the
// settings of one deformation, or a Placements state, preceded on request by the points and
// texture rotations that compensate for the change. Each exchange() leaves the replaced values in
// the state, so the next call goes the other way. The isIdle() methods compare the saved bytes
// with the present ones, to tell whether there is a difference to undo.
Placement::Placement(const __VN_Model *model)
{
    const vn_WithUsersValues users(vn_currentDict(), model);
    scaling = model->scal;
    angles = model->vrot;
    translation = model->trans;
    std::copy_n(model->pathParam, 2, turns);
    std::copy_n(model->cComp, 2, shear);
    VN_matrixCopy(model->mrot, rotation);
    if (model->invKin)
        chain = *model->invKin;
}

void Placement::apply(__VN_Model *model) const
{
    model->scal = scaling;
    model->vrot = angles;
    model->trans = translation;
    std::copy_n(turns, 2, model->pathParam);
    std::copy_n(shear, 2, model->cComp);
    VN_matrixCopy(rotation, model->mrot);
    // The chain is copied only if the model had one when it was saved and has one now. If it has
    // lost its chain since, the saved one is left out.
    if (chain && model->invKin)
        *model->invKin = *chain;
    else if (model->invKin)
        model->invKin->goalState = VN_IKGOAL_NONE; // the goal was set after the state was saved
    vn_modelMarkChanged(model, VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION);
}

bool Placement::isOf(const __VN_Model *model) const
{
    // The comparison is by bytes, so -0.0 differs from 0.0. For turns and shear, sizeof gives the
    // whole array, since they are members and not pointers. The rotation matrix and the chain are
    // not compared.
    return memcmp(&scaling, &model->scal, sizeof scaling) == 0 &&
           memcmp(&angles, &model->vrot, sizeof angles) == 0 &&
           memcmp(&translation, &model->trans, sizeof translation) == 0 &&
           memcmp(turns, model->pathParam, sizeof turns) == 0 &&
           memcmp(shear, model->cComp, sizeof shear) == 0;
}

namespace
{

// The placement of all models whose own values may change: for an effector its whole chain, and sons that keep their
// place in the world, since their values in the father's space change.
class Placements : public State
{
  public:
    Placements(const __VN_GrafNode *node, bool isBranch)
    {
        __VN_Model *model = vn_modelOf(node);
        // Climbs to the root of the chain, or to the topmost model if there is no chain root on
        // the way.
        if (vn_modelIsEffector(model))
            while (!vn_modelIsChainRoot(model) && model->father)
                model = model->father;
        add(model);
        // A branch carries its sons along while their own values stay, so the model alone is
        // enough. After a climb from an effector, model is no longer the node's own, and the whole
        // hierarchy below it is saved.
        if (model != node->data || !isBranch)
            for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
                add(son);
    }

    bool isIdle() const override
    {
        // One model that is gone is enough for the state not to be idle.
        return std::all_of(saved.begin(), saved.end(), [](const auto &each) {
            const __VN_Model *model = each.first.model();
            return model && each.second.isOf(model);
        });
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *first = nullptr;
        for (auto &[object, placement] : saved)
            if (__VN_Model *model = object.model()) {
                // The copy is taken before apply() overwrites the model, and becomes the saved
                // value for the next exchange.
                const Placement now(model);
                placement.apply(model);
                placement = now;
                // The constructor adds the upper model first, so an update that starts here
                // reaches the saved models below it.
                first = first ? first : model;
            }
        if (!first)
            return true;

        changes.placement = true;
        vn_modelUpdateBranch(first->father, first);
        if (vn_modelIsSkeletonPart(first))
            VN_envelopHierUpdate(first);
        return true;
    }
    std::vector<const void *> subjects() const override
    {
        std::vector<const void *> models;
        for (const auto &each : saved)
            models.push_back(each.first.record());
        return models;
    }

  private:
    void add(__VN_Model *model)
    {
        // A model without a node in the list is left out, since an Object is made from a node.
        if (const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL))
            saved.emplace_back(Object(node), Placement(model));
    }

    std::vector<std::pair<Object, Placement>> saved;
};

// Rotations of textures, which change when a model is frozen.
class TextureTurns : public State
{
  public:
    // Textures are reached through the materials and through the model itself, each time as a list
    // linked by next.
    TextureTurns(const __VN_Model *model)
    {
        for (int i = 0; i < model->nbMtrl; ++i)
            if (model->mtrl[i])
                add(model->mtrl[i]->texture2D);
        add(model->txt);
    }
    bool hasTurns() const { return !turns.empty(); }

    bool isIdle() const override
    {
        return std::all_of(turns.begin(), turns.end(), [](const auto &turn) {
            const __VN_GrafNode *node = turn.first.node();
            return node && memcmp(&vn_texture2DOf(node)->rot, &turn.second, sizeof turn.second) == 0;
        });
    }

    bool exchange(Changes &) override
    {
        for (auto &[object, angles] : turns)
            if (const __VN_GrafNode *node = object.node()) {
                __VN_LclMap *texture = vn_texture2DOf(node);
                std::swap(texture->rot, angles);
                VN_texture2DSetDirty(texture);
            }
        return true;
    }

  private:
    void add(__VN_LclMap *texture)
    {
        for (; texture; texture = texture->next)
            if (const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE2D)) {
                const vn_WithUsersValues users(vn_currentDict(), texture);
                turns.emplace_back(Object(node), texture->rot);
            }
    }

    std::vector<std::pair<Object, VN_Vector>> turns;
};

// The settings of a curve deformation
struct OnCurve {
    VN_Vector scaling, translation;
    float rotation;

    static VN_SplFitting *of(__VN_Model *model, bool branch)
    {
        return branch ? VN_modelTreeSplineFitting(model) : VN_modelNodeSplineFitting(model);
    }
    static void touch(VN_SplFitting *fitting, __VN_Model *model, bool branch)
    {
        // The matrix is brought up to date with the exchanged settings before the model is
        // touched.
        VN_fittingUpdateMatrix(fitting);
        VN_splineFitTouch(model, branch);
    }
};

// Deformation and exchangeSettings() work for curves and surfaces alike, because both structs name
// their fields the same and offer of() and touch(). The type of rotation differs: one number for a
// curve, a vector here.
struct OnSurface {
    VN_Vector scaling, translation, rotation;

    static VN_PtchFitting *of(__VN_Model *model, bool branch)
    {
        return branch ? VN_modelBranchPatchFitting(model) : VN_modelNodePatchFitting(model);
    }
    static void touch(VN_PtchFitting *fitting, __VN_Model *model, bool branch)
    {
        VN_pfittingUpdateMatrix(fitting);
        VN_patchFitTouch(model, branch);
    }
};

template <class Settings, class Fitting>
void exchangeSettings(Settings &saved, Fitting *fitting)
{
    std::swap(saved.scaling, fitting->scaling);
    std::swap(saved.rotation, fitting->rotation);
    std::swap(saved.translation, fitting->translation);
}

template <class Settings>
class Deformation : public State
{
  public:
    // The deformation must exist. saveDeformation() tests this beforehand, and fitting is used
    // here without a test.
    Deformation(const __VN_GrafNode *node, int ofBranch) : object(node), branch(ofBranch)
    {
        const vn_WithUsersValues users(vn_currentDict(), node->data);
        const auto *fitting = Settings::of(vn_modelOf(node), branch);
        saved.scaling = fitting->scaling;
        saved.rotation = fitting->rotation;
        saved.translation = fitting->translation;
    }

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        const auto *fitting = model ? Settings::of(model, branch) : nullptr;
        // A deformation that is gone leaves nothing to swap, so it counts as idle.
        return !fitting || (memcmp(&saved.scaling, &fitting->scaling, sizeof saved.scaling) == 0 &&
                            memcmp(&saved.rotation, &fitting->rotation, sizeof saved.rotation) == 0 &&
                            memcmp(&saved.translation, &fitting->translation, sizeof saved.translation) == 0);
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        // Looked up anew each time instead of being kept as a pointer, since the model or its
        // deformation may have gone in the meantime.
        auto *fitting = model ? Settings::of(model, branch) : nullptr;
        if (!fitting)
            return true;

        exchangeSettings(saved, fitting);
        Settings::touch(fitting, model, branch);
        vn_modelMarkChanged(model, VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION);
        changes.placement = true;
        return true;
    }

  private:
    Object object;
    int branch;
    Settings saved;
};

template <class Settings>
bool saveDeformation(const __VN_GrafNode *node, int branch)
{
    if (!Settings::of(vn_modelOf(node), branch))
        return false;
    save(std::make_unique<Deformation<Settings>>(node, branch));
    return true;
}

} // namespace

// Saves points that keep their place in the world. They are computed again, so undo could otherwise only restore them
// nearly.
static void savePoints(__VN_GrafNode *node)
{
    vn_saveFollowers(node);
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
}

// The points of sons that follow their father keep their place as well.
static void savePointsBelow(const __VN_Model *father)
{
    // These are the models whose sons are still to be visited. The walk goes below a son only if
    // that son follows its father, so one that does not also ends the search among its own sons.
    std::vector<const __VN_Model *> fathers = {father};
    while (!fathers.empty()) {
        const __VN_Model *above = fathers.back();
        fathers.pop_back();
        for (__VN_Model *son = above->son; son; son = son->brother)
            if (vn_followsFather(son)) {
                // Points that the step holds already are not saved again, but the walk still goes
                // on below such a son.
                if (!stepHoldsGeometry(son))
                    savePoints(VN_findGlData(vn_currentGrafList(), son, VN_GRAF_MODEL));
                fathers.push_back(son);
            }
    }
}

int VN_modelSaveHistoryTransform(__VN_GrafNode *node, int branch, int compensate, VN_TrsfTarget target)
{
    if (!records() || !vn_modelOf(node))
        return 0;
    if (target == VN_TRSFTARGET_CURVE_DEFORM)
        return saveDeformation<OnCurve>(node, branch);
    if (target == VN_TRSFTARGET_SURFACE_DEFORM)
        return saveDeformation<OnSurface>(node, branch);

    // The states saved below belong together as one step. Only a cluster that this call has opened
    // is closed at the end.
    const int opened = VN_historyOpenCluster();
    if (compensate) {
        savePoints(node);
        // The sons keep their place only if the node is transformed alone. In a branch they move
        // along with it.
        if (!branch)
            savePointsBelow(vn_modelOf(node));
        // Without textures the state would have nothing to swap, so it is dropped.
        if (auto textures = std::make_unique<TextureTurns>(vn_modelOf(node)); textures->hasTurns())
            save(std::move(textures));
    }
    save(std::make_unique<Placements>(node, branch != 0));
    if (opened)
        VN_historyCloseCluster();
    return 1;
}
