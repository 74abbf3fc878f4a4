// Skins and their skeletons: what was bound, and which points the joints hold.

#include <utility>
#include <vector>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/records.h"
#include "core/deform/envelope/skeleton.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/model/current_scene.h"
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

// Who holds whom in a hierarchy from which something is deleted
class Holds : public State
{
  public:
    Holds(const __VN_GrafNode *node, bool withBranch) : deleted(node), branch(withBranch) { keep(); }
    ~Holds() override { clear(); }
    bool isEmpty() const { return isLoose; }

    void release() const { VN_envelopRelax(deleted.model(), nullptr, 1, branch); }

    bool exchange(Changes &changes) override
    {
        isReleased = !isReleased;
        if (isReleased) {
            keep();
            release();
        } else
            bringBack();
        changes.geometry = true;
        return true;
    }

  private:
    struct Part {
        Object model;
        int role;
        __VN_EnvSkelJnt *record;   // null: it has none
        std::vector<Object> skins; // of the record's lists
    };

    void clear()
    {
        for (Part &part : parts)
            VN_envelopInfoDispose(&part.record);
        parts.clear();
    }

    void keep()
    {
        clear();
        VN_GrafList *list = vn_currentGrafList();
        __VN_Model *root = VN_modelRoot(deleted.model());
        for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
            const __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);
            if (!node || (model->envRole == VN_ENV_NONE && !model->envInfo))
                continue;
            Part part = {Object(node), model->envRole, nullptr, {}};
            if (model->envInfo)
                part.record = vn_envelopInfoCopy(model->envInfo, true);
            for (const envlist *held = model->envInfo ? model->envInfo->lists : nullptr; held;
                 held = held->next)
                if (const __VN_GrafNode *skin = VN_findGlData(list, held->model, VN_GRAF_MODEL))
                    part.skins.emplace_back(skin);
            isLoose = isLoose && part.skins.empty();
            parts.push_back(std::move(part));
        }
    }

    void bringBack()
    {
        std::vector<__VN_Model *> skins;
        for (Part &part : parts) {
            __VN_Model *model = part.model.model();
            if (!model)
                continue;
            model->envRole = part.role;
            if (part.record) {
                VN_envelopInfoDispose(&model->envInfo);
                model->envInfo = std::exchange(part.record, nullptr);
                nameSkins(model->envInfo, part.skins);
            }
            if (vn_isLocalEnvelope(model) || model->envRole == VN_ENV_GLOBAL)
                skins.push_back(model);
        }
        clear();
        vn_envelopPointsChanged();
        for (__VN_Model *skin : skins) {
            vn_skinFollows(skin);
            VN_envelopCompUpdate(skin);
        }
    }

    static void nameSkins(__VN_EnvSkelJnt *record, const std::vector<Object> &skins)
    {
        size_t i = 0;
        for (envlist *held = record->lists; held; ++i) {
            envlist *next = held->next;
            held->model = i < skins.size() ? skins[i].model() : nullptr;
            if (!held->model)
                vn_envelopListDispose(held, record);
            held = next;
        }
    }

    Object deleted;
    bool branch, isReleased = true, isLoose = true;
    std::vector<Part> parts;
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

void vn_envelopeReleaseDeleted(__VN_GrafNode *node, int branch)
{
    auto holds = std::make_unique<Holds>(node, branch != 0);
    holds->release();
    if (records() && !holds->isEmpty())
        save(std::move(holds));
}
