// Undo for the points of a skin that its joints hold. Parenting of skins and skeletons saves them in parenting.cpp.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/held_skins.h"
#include "core/model/history/skin_colours.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{
class Weights : public State
{
  public:
    explicit Weights(const __VN_GrafNode *node) : skin(node), weights(vn_modelOf(node)) {}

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

// For each point of a model the joint that holds most of it, even if the model is no skin yet
class PointColours : public State
{
  public:
    explicit PointColours(const __VN_GrafNode *node) : skin(node), colours(coloursOf(vn_modelOf(node))) {}

    bool isIdle() const override
    {
        __VN_Model *model = skin.model();
        return model && coloursOf(model) == colours;
    }

    bool exchange(Changes &) override
    {
        __VN_Model *model = skin.model();
        if (!model)
            return true;
        std::vector<int> now = coloursOf(model);
        for (size_t i = 0; i < std::min(now.size(), colours.size()); ++i)
            vn_envelopVrtColSet(model, int(i), colours[i]);
        colours = std::move(now);
        return true;
    }

    std::vector<const void *> subjects() const override { return {skin.record()}; }
    size_t bytes() const override { return colours.size() * sizeof colours[0]; }

  private:
    static std::vector<int> coloursOf(__VN_Model *model)
    {
        std::vector<int> colours(size_t(vn_nbControlPoints(model->definition, model->type)));
        for (size_t i = 0; i < colours.size(); ++i)
            colours[i] = VN_envelopVrtColGet(model, int(i));
        return colours;
    }

    Object skin;
    std::vector<int> colours;
};

// Which joints hold which skins in a hierarchy from which a model is deleted
class SkinBindings : public State
{
  public:
    SkinBindings(const __VN_GrafNode *node, bool withBranch) : deleted(node), branch(withBranch) { keep(); }
    bool isEmpty() const { return !held.hasSkins(); }

    // A model that has children and is deleted without its branch stays as a group of its children.
    void release() const
    {
        __VN_Model *model = deleted.model();
        VN_envelopRelax(model, /*root=*/nullptr, branch || !model->son, branch);
    }

    bool exchange(Changes &changes) override
    {
        isReleased = !isReleased;
        if (isReleased) {
            keep();
            release();
        } else
            held.restore();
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

bool vn_envelopeSaveHistoryWeights(__VN_GrafNode *envelope)
{
    if (!records() || !envelope || !VN_envelopSkelRoot(vn_modelOf(envelope)))
        return false;
    save(std::make_unique<Weights>(envelope));
    return true;
}

void vn_envelopeSaveHistoryColours(__VN_Model *skin)
{
    if (stepHoldsShapes(skin) || stepHoldsGeometry(skin))
        return; // the saved points contain their colours
    // Saved first, since a bound skin shows a copy of its points
    if (const __VN_GrafNode *node =
            records() ? VN_findGlData(vn_currentGrafList(), skin, VN_GRAF_MODEL) : nullptr)
        saveFirst(std::make_unique<PointColours>(node));
}

void vn_envelopeReleaseDeleted(__VN_GrafNode *node, bool branch)
{
    auto bindings = std::make_unique<SkinBindings>(node, branch);
    bindings->release();
    if (records() && !bindings->isEmpty())
        save(std::move(bindings));
}
