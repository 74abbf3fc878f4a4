// Undo for parenting. A model returns to its father with its former values and its former place among its brothers, and
// a skin or skeleton is bound as before.

#include <optional>
#include <utility>
#include <vector>

#include "core/kinematics/dynamics/body.h"
#include "core/model/brothers.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/held_skins.h"
#include "core/model/history/hierarchy_names.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/placement.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"

using namespace history;

namespace
{

std::optional<Object> nodeOf(__VN_Model *model)
{
    const __VN_GrafNode *node = model ? VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL) : nullptr;
    return node ? std::optional<Object>(node) : std::nullopt;
}

class Parenting : public State
{
  public:
    Parenting(const __VN_GrafNode *childNode, const __VN_GrafNode *fatherNode)
        : child(childNode), father(fatherNode)
    {
        const __VN_Model *model = vn_modelOf(childNode);
        if (model->father == fatherNode->data)
            nextBrother = nodeOf(model->brother);
    }
    // Keeps the present values, before the child is cut or parented
    void keepFormerState()
    {
        placement.emplace(child.model());
        held.keepIfTied(child.model());
        // Many models may join one hierarchy in one command, so the work here must not depend on the size of the
        // hierarchy.
        __VN_Model *newRoot = VN_modelRoot(father.model()), *ownRoot = VN_modelRoot(child.model());
        names.addRoot(newRoot);
        names.addJoined(child.model(), newRoot);
        if (commandIsOpen()) // a command keeps all colours itself
            return;
        keepColours(newRoot);
        if (ownRoot != newRoot)
            keepColours(ownRoot);
    }

    bool exchange(Changes &changes) override
    {
        __VN_GrafNode *childNode = child.node(), *fatherNode = father.node();
        if (!childNode || !fatherNode)
            return false;

        __VN_Model *model = vn_modelOf(childNode);
        __VN_Model *parent = vn_modelOf(fatherNode);
        const Placement now(model);
        HierarchyNames formerNames = names.present();
        if (model->father == parent) {
            nextBrother = nodeOf(model->brother);
            held.keepIfTied(model);
            vn_modelCutFromFather(childNode);
        } else if (model->father) {
            return false;
        } else {
            vn_dynaBecomePartAgain(parent, model);
            VN_modelCreateParent(fatherNode, childNode, VN_KEEP_SELECTION);
            vn_modelPlaceBefore(model, nextBrother ? nextBrother->model() : nullptr);
        }

        if (placement) {
            placement->apply(model);
            vn_modelUpdateBranch(model->father, model);
        }
        placement = now;
        std::swap(names, formerNames);
        formerNames.apply();
        if (model->father && held.hasSkins()) {
            held.restore();
            changes.geometry = true;
        }
        for (Colour &each : colours)
            if (__VN_GrafNode *node = each.object.node())
                std::swap(node->colour, each.colour);
        changes.placement = true;
        return true;
    }
    const void *parentedModel() const override { return child.record(); }

  private:
    void keepColours(__VN_Model *root)
    {
        for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
            if (const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL))
                colours.push_back({Object(node), node->colour});
    }

    struct Colour {
        Object object;
        int colour;
    };

    Object child, father;
    std::optional<Object> nextBrother;
    std::optional<Placement> placement;
    HeldSkins held;              // which points joints held before the cut
    std::vector<Colour> colours; // binding a skin changes the colours of joints
    HierarchyNames names;
};

} // namespace

int VN_modelSaveHistoryParenting(__VN_GrafNode *child, __VN_GrafNode *father, int cut)
{
    if (!records() || !child || !father || !vn_modelOf(child) || !vn_modelOf(father))
        return 0;

    auto parenting = std::make_unique<Parenting>(child, father);
    const bool joined = vn_modelOf(child)->father == father->data;
    if (joined == (cut != 0)) // else the change was already made, and the former values are lost
        parenting->keepFormerState();
    save(std::move(parenting));
    return 1;
}

void history::saveFirstParenting(__VN_GrafNode *child, __VN_GrafNode *father)
{
    if (child && father)
        saveFirst(std::make_unique<Parenting>(child, father));
}
