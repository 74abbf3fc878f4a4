// Which points of a skin its joints hold. Where a skin or a skeleton gets or loses its father, that tells it (parenting.cpp).

#include <memory>

#include "core/deform/envelope.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/model/history.h"
#include "core/model/history/held_skins.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{
class Weights : public State
{
  public:
    explicit Weights(const __VN_GrafNode *node) : skin(node), weights(vn_grafnodeModel(node)) {}

    bool isIdle() const override
    {
        __VN_Model *model = skin.model();
        return model && VN_envelopSkelRoot(model) && weights.isOf(model);
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = skin.model();
        if (!model || !VN_envelopSkelRoot(model))
            return true;
        weights.exchange(model);
        VN_envelopCompUpdate(model);
        changes.geometry = true;
        return true;
    }

  private:
    Object skin;
    vn_WeightsCopy weights;
};

// Who holds whom in a hierarchy from which something is deleted
class Holds : public State
{
  public:
    Holds(const __VN_GrafNode *node, bool withBranch) : deleted(node), branch(withBranch) { keep(); }
    bool isEmpty() const { return !held.isAny(); }

    // With children but without its branch it stays, as their group.
    void release() const
    {
        __VN_Model *model = deleted.model();
        VN_envelopRelax(model, nullptr, branch || !model->son, branch);
    }

    bool exchange(Changes &changes) override
    {
        isReleased = !isReleased;
        if (isReleased) {
            keep();
            release();
        } else
            held.bringBack();
        changes.geometry = true;
        return true;
    }

  private:
    void keep() { held.keep(VN_modelRoot(deleted.model())); }

    Object deleted;
    bool branch, isReleased = true;
    HeldSkins held;
};
} // namespace

int vn_envelopeSaveHistoryWeights(__VN_GrafNode *envelope)
{
    if (!records() || !envelope || !VN_envelopSkelRoot(vn_grafnodeModel(envelope)))
        return 0;
    save(std::make_unique<Weights>(envelope));
    return 1;
}

void vn_envelopeReleaseDeleted(__VN_GrafNode *node, int branch)
{
    auto holds = std::make_unique<Holds>(node, branch != 0);
    holds->release();
    if (records() && !holds->isEmpty())
        save(std::move(holds));
}
