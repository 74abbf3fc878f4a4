// Skins and their skeletons: what was bound, and which points the joints hold.

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/model/history.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{
// Undone, the two are cut apart, which ends it; done again, they are bound anew.
class Binding : public State
{
  public:
    Binding(const __VN_GrafNode *skin, const __VN_GrafNode *root, int ofLevels, VN_AssMthd by)
        : envelope(skin), skeleton(root), role(VN_EnvRole(vn_grafnodeModel(skin)->envRole)), levels(ofLevels),
          method(by)
    {
    }

    bool exchange(Changes &changes) override
    {
        isBound = !isBound;
        __VN_Model *skin = envelope.model(), *root = skeleton.model();
        if (isBound && skin && root)
            vn_envelopeBind(skin, role, root, levels, method);
        changes.geometry = true;
        return true;
    }

  private:
    Object envelope, skeleton;
    VN_EnvRole role;
    int levels;
    VN_AssMthd method;
    bool isBound = true;
};

class Weights : public State
{
  public:
    explicit Weights(const __VN_GrafNode *node) : skin(node), weights(vn_grafnodeModel(node)) {}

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
} // namespace

int vn_envelopeSaveHistoryBinding(__VN_GrafNode *envelope, __VN_GrafNode *skeleton, int levels,
                                  VN_AssMthd method)
{
    if (!records() || !envelope || !skeleton)
        return 0;
    save(std::make_unique<Binding>(envelope, skeleton, levels, method));
    return 1;
}

int vn_envelopeSaveHistoryWeights(__VN_GrafNode *envelope)
{
    if (!records() || !envelope || !VN_envelopSkelRoot(vn_grafnodeModel(envelope)))
        return 0;
    save(std::make_unique<Weights>(envelope));
    return 1;
}
