// Objects that come and go.

#include <stdlib.h>

#include <utility>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{

class Existence : public State
{
  public:
    Existence(__VN_GrafNode *node, bool deleted) : object(node), held(deleted ? node : nullptr) {}
    ~Existence() override { VN_grafnodeDispose(&held); }

    bool exchange(Changes &) override
    {
        if (held)
            putBack();
        else if ((held = object.node()))
            VN_graflistDeleteGrafnode(vn_currentGrafList(), held); // which leaves it to the caller
        return true;
    }

  private:
    void putBack()
    {
        // The elements wait for it, so it gets none.
        const int former = std::exchange(VN_addInDictionary, 0);
        __VN_GrafNode *node = VN_graflistAddData(
            vn_currentGrafList(), held->data, held->type == VN_GRAF_SPOT_INTEREST ? VN_GRAF_SPOT : held->type,
            held->selected != VN_SELECTED_NOT);
        VN_addInDictionary = former;
        if (!node)
            return;

        node->colour = held->colour;
        node->display = held->display;
        VN_edGrafNodeSetDeleteFlag(held, 0, node, 0);
        free(std::exchange(held, nullptr));
    }

    Object object;
    __VN_GrafNode *held; // null while it is in the scene
};

} // namespace

int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node)
{
    if (!node)
        return 0;
    if (!records()) {
        VN_grafnodeDispose(&node);
        return 0;
    }
    save(std::make_unique<Existence>(node, true));
    return 1;
}

int vn_grafnodeSaveHistoryAdd(__VN_GrafNode *node)
{
    if (!records() || !node)
        return 0;
    save(std::make_unique<Existence>(node, false));
    return 1;
}
