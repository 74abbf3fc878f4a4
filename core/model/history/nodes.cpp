// Undo for making and deleting objects.

#include <stdlib.h>

#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/brothers.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/model/history/ties.h"
#include "core/model/model.h"
#include "core/system/temporary_value.h"

using namespace history;

namespace
{

// Keeps a made or deleted object, so that undo and redo can take it out of the scene and put it
// back. A deletion first has its ties collected by vn_grafnodeSaveHistoryTies(), and then hands
// the node to VN_grafnodeSaveHistoryDelete(), which finds them on the stack tiesOfDeleted. While
// the object is out of the scene, the step owns its node in held. While it is in the scene, held
// is null, and exchange() chooses its direction by this alone.
class Existence : public State
{
  public:
    // deletedTies: those of a deleted node, collected before the deletion
    Existence(__VN_GrafNode *node, std::unique_ptr<Ties> deletedTies, bool deleted)
        : object(node), held(deleted ? node : nullptr), ties(std::move(deletedTies)), wasMade(!deleted),
          isTemporary(deleted && isNewObject(node->data))
    {
    }
    ~Existence() override { VN_grafnodeDispose(&held); }

    bool isIdle() const override { return isTemporary; }

    bool exchange(Changes &changes) override
    {
        if (held) {
            putBack();
        } else if (__VN_GrafNode *node = object.node()) {
            takeAway(node);
            changes.hasRemovedObjects = true;
        }
        return true;
    }

    size_t bytes() const override
    {
        size_t sum = 0;
        __VN_Model *root = vn_modelOf(held);
        for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
            sum += geometryBytes(model);
        return sum;
    }
    const void *newObject() const override { return wasMade ? object.record() : nullptr; }
    std::vector<const void *> subjects() const override { return {object.record()}; }

  private:
    void takeAway(__VN_GrafNode *node)
    {
        // Must come before the deletion, since the ties are read from the node while it still
        // stands in the scene.
        ties = std::make_unique<Ties>(node);
        held = node;
        VN_graflistDeleteGrafnode(vn_currentGrafList(), node); // this leaves the node to the caller
    }

    void putBack()
    {
        if (ties && vn_modelOf(held))
            ties->restoreShaders(vn_modelOf(held));
        // A spot light comes back by a VN_GRAF_SPOT node, even if the held node is that of its
        // interest.
        __VN_GrafNode *node =
            newNodeOf(held->data, held->type == VN_GRAF_SPOT_INTEREST ? VN_GRAF_SPOT : held->type,
                      held->selected != VN_SELECTED_NOT);
        // Here held and ties stay as they are, so the step still owns the object.
        if (!node)
            return;

        if (ties)
            ties->restoreLooks(node);
        {
            const TemporaryValue keepNames(VN_uniqueNameFlag, 0); // of materials and textures
            VN_edGrafNodeSetDeleteFlag(held, /*del=*/0, node);
        }
        // The new node has the object now, so only the old node itself is freed. Clearing held
        // keeps the destructor from disposing of the object.
        free(std::exchange(held, nullptr));
        if (__VN_Model *root = vn_modelOf(node))
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
                vn_orderElementsOfSons(model);
        if (ties)
            ties->restore();
        // takeAway() collects them anew at the next exchange.
        ties = nullptr;
    }

    Object object;
    __VN_GrafNode *held; // the node of a deleted object; null: the object is in the scene
    std::unique_ptr<Ties> ties;
    bool wasMade, isTemporary; // isTemporary: made and deleted by the same command
};

} // namespace

// Ties of the nodes that are being deleted. It is a stack, since deleting one node may delete others first
static std::vector<std::pair<const __VN_GrafNode *, std::unique_ptr<Ties>>> tiesOfDeleted;

static std::unique_ptr<Ties> takeTies(const __VN_GrafNode *node)
{
    // If deleting A deletes B first, the stack holds A, B, and B is taken before A. A node whose
    // ties were not collected gets null, and the entry of another node stays.
    if (tiesOfDeleted.empty() || tiesOfDeleted.back().first != node)
        return nullptr;
    std::unique_ptr<Ties> ties = std::move(tiesOfDeleted.back().second);
    tiesOfDeleted.pop_back();
    return ties;
}

void vn_grafnodeSaveHistoryTies(__VN_GrafNode *node)
{
    keepSchematicLayout();
    if (records())
        tiesOfDeleted.emplace_back(node, std::make_unique<Ties>(node));
}

int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node)
{
    if (!node)
        return 0;
    // Taken even when nothing is recorded, or the entry would stay on the stack and hide those
    // below it.
    std::unique_ptr<Ties> ties = takeTies(node);
    if (!records()) {
        // The caller gives up the node in either case: it ends here, or the step owns it.
        VN_grafnodeDispose(&node);
        return 0;
    }
    save(std::make_unique<Existence>(node, std::move(ties), /*deleted=*/true));
    return 1;
}

bool vn_grafnodeSaveHistoryAdd(__VN_GrafNode *node)
{
    if (!records() || !node)
        return false;
    save(std::make_unique<Existence>(node, /*deletedTies=*/nullptr, /*deleted=*/false));
    return true;
}

__VN_GrafNode *history::newNodeOf(void *object, VN_GrafType type, bool isSelected)
{
    const TemporaryValue noElements(VN_addInDictionary, 0);
    return VN_graflistAddData(vn_currentGrafList(), object, type, isSelected);
}

void history::saveExistence(__VN_GrafNode *node)
{
    saveFirst(std::make_unique<Existence>(node, /*deletedTies=*/nullptr, /*deleted=*/false));
}
