// What models are made of and how they are simulated.

#include "core/kinematics/dynamics.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{

// Keeps a copy of a node's dynamics records in a bare model that serves as their container. An
// exchange trades them with those of the live model, so the same state serves undo and then redo.
class Dynamics : public State
{
  public:
    explicit Dynamics(const __VN_GrafNode *node) : object(node), saved(copyOf(vn_grafnodeModel(node))) {}
    ~Dynamics() override { VN_modelDynaInfoDispose(saved.get(), 0); }

    bool isIdle() const override
    {
        const __VN_Model *model = object.model();
        // Two missing records are the same and one missing record is a difference, so equal() gets
        // no null pointer.
        const auto isSame = [](const auto *a, const auto *b, auto equal) {
            return !a == !b && (!a || equal(*a, *b));
        };
        return model &&
               isSame(model->phyProps, saved->phyProps,
                      [](const __VN_DynaMatterInfo &a, const __VN_DynaMatterInfo &b) {
                          return a.density == b.density && a.mu_s == b.mu_s && a.mu_k == b.mu_k &&
                                 a.elast == b.elast && a.contactKind == b.contactKind;
                      }) &&
               isSame(model->jntInfo, saved->jntInfo,
                      [](const __VN_DynaJntInfo &a, const __VN_DynaJntInfo &b) {
                          return std::ranges::equal(a.friction, b.friction);
                      }) &&
               isSame(model->chnVars, saved->chnVars,
                      [](const __VN_DynaChnVars &a, const __VN_DynaChnVars &b) {
                          // Compares the fields from posLock up to and including geomUpdate as one
                          // block of bytes, hence the added size of the last one. This depends on
                          // the order of the fields in the struct; those outside the block don't
                          // count as changes.
                          constexpr size_t first = offsetof(__VN_DynaChnVars, posLock),
                                           end = offsetof(__VN_DynaChnVars, geomUpdate) + sizeof(int32_t);
                          return memcmp(&a.posLock, &b.posLock, end - first) == 0;
                      });
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;
        // Copied before anything is overwritten, since these values become the saved ones for the
        // next exchange.
        std::unique_ptr<__VN_Model> now = copyOf(model);
        // Where there are records before and after, their simulation stays.
        if (saved->phyProps && model->phyProps && !saved->chnVars == !model->chnVars) {
            VN_dynamatterCopy(saved->phyProps, model->phyProps);
            if (saved->jntInfo && model->jntInfo)
                VN_dynajntpropCopy(saved->jntInfo, model->jntInfo);
            if (saved->chnVars)
                VN_dynachnvarCopy(saved->chnVars, model->chnVars, 0);
        } else {
            // One side lacks matter or chain records here, as when the command made the model
            // dynamic. The model's records are then replaced as a whole, and the chain's list
            // pointers are set afterwards, for the new chnVars.
            VN_modelDynaInfoDispose(model, 1);
            VN_modelDynaInfoCopy(saved.get(), model);
            if (model->chnVars)
                VN_dynachnSetChnListPtrs(model);
        }
        model->changed |= VN_CHANGED_DYNAMICS;
        // After the swap `now` holds the records that were saved before. They are disposed
        // explicitly, as in the destructor, before the container itself is deleted.
        std::swap(saved, now);
        VN_modelDynaInfoDispose(now.get(), 0);
        changes.values = true;
        return true;
    }

  private:
    // A record that holds nothing else
    static std::unique_ptr<__VN_Model> copyOf(__VN_Model *model)
    {
        auto copy = std::make_unique<__VN_Model>();
        VN_modelDynaInfoCopy(model, copy.get());
        return copy;
    }

    Object object;
    std::unique_ptr<__VN_Model> saved;
};

} // namespace

void vn_modelSaveHistoryDynamics(__VN_GrafNode *node)
{
    if (!records() || !commandIsOpen() || !node || !vn_grafnodeModel(node))
        return;
    __VN_Model *root = vn_grafnodeModel(node);
    // For a model that isn't the root of a chain the loop starts with null and does nothing. In a
    // chain each joint gets a state of its own, found by way of its graf node.
    for (__VN_Model *joint = vn_modelIsChainRoot(root) ? root->son : nullptr; joint;
         joint = VN_modelNextSon(root, joint)) // they get theirs with it
        if (joint->type == VN_MODELTYPE_JOINT)
            save(std::make_unique<Dynamics>(VN_findGlData(vn_currentGrafList(), joint, VN_GRAF_MODEL)));
    save(std::make_unique<Dynamics>(node));
    // The dynamics relations are saved at the holder, which can be another model than the node's,
    // but the gravity relation at the node itself.
    __VN_Model *holder = vn_dynamicsHolder(root); // of a chain its end
    vn_modelSaveHistoryRelations(VN_findGlData(vn_currentGrafList(), holder, VN_GRAF_MODEL),
                                 VN_REL_MODEL_DYNAMICS);
    vn_modelSaveHistoryRelations(node, VN_REL_DEFAULT_GRAVITY);
}
