// Undo for the shape animation of a model: its shapes and the curves that blend them. Also for settings of skeletons
// and of blending that are kept in the model itself.

#include <stdlib.h>

#include <memory>
#include <tuple>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/skeleton.h"
#include "core/deform/key_series.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{

// Holds the geometry together with the curves that blend the shapes, since both have to change in
// one exchange. The model has an element in the shapes chapter exactly while it counts as
// animated.
class Shapes : public State
{
  public:
    explicit Shapes(const __VN_GrafNode *node) : object(node), geometry(copyGeometry(node))
    {
        read(vn_modelOf(node));
    }

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        const __VN_Elem *elem = model ? VN_edGetElemFromShape(model, nullptr) : nullptr;
        if (!model || isAnimated != (elem != nullptr) || !geometry->isIdle())
            return false;
        // Counts all present curves but compares only those with a saved partner, so the index
        // stays in range. With two saved and three present curves, `count` ends at 3 and the state
        // isn't idle; with three saved and two present it ends at 2, which differs as well.
        size_t nbSame = 0, count = 0;
        eachCurve(elem, [&](const VN_ARelation &rel, const fcurve *curve) {
            nbSame += count < curves.size() && curves[count].isOf(rel, curve);
            ++count;
        });
        return count == curves.size() && nbSame == count;
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;
        // The saved curves are moved out first because read() clears the member and fills it with
        // the present ones for the way back. From here `isAnimated` describes the present model
        // and `wasAnimated` the one to restore.
        std::vector<SwitchedCurve> former = std::move(curves);
        const bool wasAnimated = isAnimated;
        read(model);
        // The present curves may go only now that read() has copied them.
        if (isAnimated)
            vn_seriesRemoveCurves(vn_shapeSeries(model), VN_ALL_SERIES_CURVES);
        geometry->exchange(changes);
        __VN_Elem *elem = VN_edGetElemFromShape(model, nullptr);
        // The element follows the saved state: it is freed if the model had none, and made anew if
        // it had one. When both states agree it stays, and only its curves change.
        if (isAnimated && !wasAnimated && elem)
            vn_elemdictFreeElement(vn_currentDict(), chapters::shapes, elem->index);
        else if (!isAnimated && wasAnimated)
            VN_edAddShape(model);
        // Fetched again, since the element may just have been freed or added and the earlier
        // pointer would be stale.
        elem = VN_edGetElemFromShape(model, nullptr);
        for (SwitchedCurve &curve : former)
            if (elem)
                applyCurve(curve, elem, chapters::shapes);
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
        return true;
    }
    size_t bytes() const override { return geometry->bytes(); }
    const void *shapeOwner() const override { return object.record(); }

  private:
    void read(__VN_Model *model)
    {
        const __VN_Elem *elem = VN_edGetElemFromShape(model, nullptr);
        isAnimated = elem != nullptr;
        // Cleared first because exchange() calls this again on a state that has been filled
        // before.
        curves.clear();
        eachCurve(elem,
                  [this](const VN_ARelation &rel, const fcurve *curve) { curves.emplace_back(rel, curve); });
    }

    Object object;
    std::unique_ptr<State> geometry;
    bool isAnimated = false;
    std::vector<SwitchedCurve> curves;
};

// The settings by which the shapes of a model are blended
class Blending : public State
{
  public:
    explicit Blending(const __VN_GrafNode *node) : object(node), saved(settingsOf(*vn_modelOf(node))) {}
    bool isIdle() const override
    {
        const __VN_Model *model = object.model();
        // A model that has left the scene counts as unchanged, as there is nothing to set.
        return !model || settingsOf(*model) == saved;
    }
    bool exchange(Changes &changes) override
    {
        if (__VN_Model *model = object.model()) {
            // Takes the present settings into `saved` before the next line overwrites them. The
            // order of the pair, shapeInterp and then shapeWeight, must be the same in
            // settingsOf() and in the tie.
            const std::pair<int16_t, int16_t> former = std::exchange(saved, settingsOf(*model));
            std::tie(model->shapeInterp, model->shapeWeight) = former;
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
            changes.geometry = true;
        }
        return true;
    }

  private:
    static std::pair<int16_t, int16_t> settingsOf(const __VN_Model &model)
    {
        return {model.shapeInterp, model.shapeWeight};
    }

    Object object;
    std::pair<int16_t, int16_t> saved;
};

// For all models of a branch: their part in a chain, whether they belong to a skeleton without a skin, and their
// colours
class SkeletonParts : public State
{
  public:
    explicit SkeletonParts(const __VN_GrafNode *node)
    {
        __VN_Model *root = vn_modelOf(node);
        // Walks the whole branch from the root and skips models without a node in the current
        // list, since their colour is read from that node.
        for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
            if (const __VN_GrafNode *own = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL)) {
                // Stays in force until the end of this block, so it covers the reading of the
                // chain in the next line.
                const vn_WithUsersValues users(vn_currentDict(), model);
                parts.push_back({Object(own), model->envRole, own->colour, chainOf(*model)});
            }
    }

    bool isIdle() const override
    {
        for (const ChainMember &member : parts)
            if (const __VN_GrafNode *node = member.object.node())
                if (const __VN_Model *model = vn_modelOf(node); model->envRole != member.role ||
                                                                node->colour != member.colour ||
                                                                !(chainOf(*model) == member.chain))
                    return false;
        return true;
    }
    bool exchange(Changes &) override
    {
        for (ChainMember &member : parts)
            if (__VN_GrafNode *node = member.object.node()) {
                __VN_Model *model = vn_modelOf(node);
                std::swap(node->colour, member.colour);
                // The chain comes before the role, because exchangeRole() may save a rest pose,
                // and that should be taken from the model with its restored type and chain.
                exchangeChain(model, member.chain);
                // Only for a role that differs: with equal roles the call would take a new rest
                // pose or dispose of the envelope data although nothing had changed.
                if (model->envRole != member.role)
                    exchangeRole(model, member.role);
                vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
            }
        return true;
    }

  private:
    // The type is kept too, since an effector becomes a joint when the chain grows.
    struct Chain {
        int type, role;
        int chainType, nbJoints; // of the chain's root
        float protX, protY, protZ;
        // Compares all fields, so a field added here counts in isIdle() at once, but
        // exchangeChain() has to restore it too.
        bool operator==(const Chain &) const = default;
    };
    struct ChainMember {
        Object object;
        int32_t role;
        int colour;
        Chain chain;
    };

    static Chain chainOf(const __VN_Model &model)
    {
        // A model without invKin is read from an empty one, so that chainOf() gives comparable
        // values for each model.
        const VN_InvKin none = {}, &solved = model.invKin ? *model.invKin : none;
        const VN_Vector &prot = solved.prot;
        return {int(model.type), int(model.role), solved.chainType, solved.nbJoints, prot.x, prot.y, prot.z};
    }

    static void exchangeChain(__VN_Model *model, Chain &chain)
    {
        // The present values are taken before anything is overwritten and end up in `chain`. The
        // type and role are always restored, the other values only where the model has an invKin
        // to hold them.
        const Chain now = chainOf(*model);
        model->type = VN_ModelType(chain.type);
        model->role = chain.role;
        if (VN_InvKin *solved = model->invKin) {
            solved->chainType = chain.chainType;
            solved->nbJoints = chain.nbJoints;
            solved->prot = {chain.protX, chain.protY, chain.protZ};
        }
        chain = now;
    }

    static void exchangeRole(__VN_Model *model, int32_t &role)
    {
        // After the swap the model has the role to restore and `role` the one for the way back, so
        // the test below asks about the restored role.
        std::swap(model->envRole, role);
        if (model->envRole == VN_ENV_SKEL) {
            if (!model->envInfo)
                model->envInfo = VN_envelopInfoAllocate();
            vn_saveRestPose(model);
        } else {
            VN_envelopInfoDispose(&model->envInfo);
            // The pointer is set to null before the memory is freed, so the model never refers to
            // freed memory. A null pointer is fine for free().
            free(std::exchange(model->envRest, nullptr));
        }
    }

    std::vector<ChainMember> parts;
};

} // namespace

// Gives null whenever nothing is to be saved: without a model, outside a command, while recording
// is off, or for a model that is new or part of something new. The callers then simply save
// nothing.
__VN_GrafNode *history::nodeToSave(__VN_Model *model)
{
    return model && commandIsOpen() && records() && !isNewObject(model) && !isPartOfNew(model)
               ? VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL)
               : nullptr;
}

void vn_modelSaveHistoryShapes(__VN_Model *model)
{
    // Metaballs have no shapes
    const bool isMeta = model && model->nbdef > 0 && !vn_geometryKind(model->type);
    // The shapes are saved once per step: the first state already holds what was there before the
    // later changes, and a second would copy the whole geometry again.
    if (isMeta || stepHoldsShapes(model))
        return;
    if (const __VN_GrafNode *node = nodeToSave(model))
        save(std::make_unique<Shapes>(node));
}

void vn_modelSaveHistoryBlending(__VN_Model *model)
{
    if (const __VN_GrafNode *node = nodeToSave(model))
        save(std::make_unique<Blending>(node));
}

// One call for the root of a branch is enough, since SkeletonParts collects the models below it as
// well.
void vn_modelSaveHistorySkeleton(__VN_Model *model)
{
    if (const __VN_GrafNode *node = nodeToSave(model))
        save(std::make_unique<SkeletonParts>(node));
}
