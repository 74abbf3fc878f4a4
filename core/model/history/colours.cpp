// The colours in which views draw the lines of objects, and the schematic their boxes.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"

using namespace history;

namespace
{
struct Painted {
    void *object;
    VN_GrafType type;
    int32_t colour;
    bool operator==(const Painted &) const = default;

    __VN_GrafNode *node() const { return VN_findGlData(vn_currentGrafList(), object, type); }
    bool isOther() const
    {
        const __VN_GrafNode *found = node();
        return found && found->colour != colour;
    }
};

class Colours : public State
{
  public:
    bool isIdle() const override
    {
        return saved == present() || std::ranges::none_of(saved, &Painted::isOther);
    }
    void settle() override
    {
        std::erase_if(saved, [](const Painted &each) { return !each.isOther(); });
    }
    bool exchange(Changes &changes) override
    {
        for (Painted &each : saved)
            if (__VN_GrafNode *node = each.node())
                std::swap(node->colour, each.colour);
        changes.values = true;
        return true;
    }

  private:
    static std::vector<Painted> present()
    {
        std::vector<Painted> all;
        const VN_GrafList *list = vn_currentGrafList();
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (node->data)
                all.push_back({node->data, node->type, node->colour});
        return all;
    }

    std::vector<Painted> saved = present();
};
} // namespace

std::unique_ptr<State> history::copyColours()
{
    return std::make_unique<Colours>();
}
