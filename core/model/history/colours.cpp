// Undo for the colours in which views draw objects, and the schematic their boxes.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"

using namespace history;

namespace
{
// Remembers the colour of each object with data in the current graph list, except animation nodes,
// and swaps these colours with the live ones for undo and redo. Colours takes the list when it is
// made, and shrink later drops the entries that make no difference.
struct NodeColour {
    Object object;
    int32_t colour;
    bool operator==(const NodeColour &) const = default;

    bool isOther() const
    {
        const __VN_GrafNode *grafNode = object.node();
        return grafNode ? grafNode->colour != colour : object.isRecreatedByUndo();
    }
};

class Colours : public State
{
  public:
    bool isIdle() const override
    {
        // Objects added since the copy do not count as a change, because the second test looks
        // only at the saved ones.
        return saved == present() || std::ranges::none_of(saved, &NodeColour::isOther);
    }
    void shrink() override
    {
        std::erase_if(saved, [](const NodeColour &each) { return !each.isOther(); });
    }
    bool exchange(Changes &) override
    {
        // After the swap the entries hold the colours for the way back. Objects that are not there
        // now are skipped and keep their saved colour.
        for (NodeColour &each : saved)
            if (__VN_GrafNode *node = each.object.node())
                std::swap(node->colour, each.colour);
        return true;
    }

  private:
    static std::vector<NodeColour> present()
    {
        std::vector<NodeColour> all;
        const VN_GrafList *list = vn_currentGrafList();
        // The colours of animation nodes are saved with their curves (scene_changes.h)
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (node->data && node->type != VN_GRAF_ANIMATION)
                all.push_back({Object(node), node->colour});
        return all;
    }

    std::vector<NodeColour> saved = present();
};
} // namespace

std::unique_ptr<State> history::copyColours()
{
    return std::make_unique<Colours>();
}
