// Undo for the path of an object, with its timing.

#include <optional>
#include <vector>

#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"

using namespace history;

namespace
{

// Swaps the path of an object and the curves of its timing with the saved ones.
// vn_itemSaveHistoryPath() must be called before the change, and saves only within an open
// command. take() reads the path model and the curves that belong to the path relation. Each
// exchange() reads the present values before it puts the saved ones back, so the same state serves
// undo and redo.
class OnPath : public State
{
  public:
    explicit OnPath(const __VN_GrafNode *node) : object(node) { take(vn_pathItem(node->data, node->type)); }

    bool isIdle() const override
    {
        const __VN_GrafNode *node = object.node();
        const VN_PathItem item = node ? vn_pathItem(node->data, node->type) : VN_PathItem{};
        // Only the path model is compared, not the timing. An object that is gone counts as idle.
        return !item || pathOf(item) == (path ? path->record() : nullptr);
    }

    bool exchange(Changes &changes) override
    {
        const __VN_GrafNode *node = object.node();
        const VN_PathItem item = node ? vn_pathItem(node->data, node->type) : VN_PathItem{};
        if (!item)
            return true;

        // The saved path and curves are moved out first, because take() overwrites both.
        const __VN_GrafNode *former = path ? path->node() : nullptr;
        std::vector<SwitchedCurve> timing = std::move(curves);
        take(item);
        // The curves of the present path must go before the former ones are applied, or the object
        // would have both.
        vn_pathItemRemoveCurves(item, item.kind->path);
        vn_itemSetPath(node->data, node->type, vn_modelOf(former));
        for (SwitchedCurve &curve : timing)
            if (former)
                applyCurve(curve, item.elem, item.chapter);
        changes.placement = true;
        return true;
    }

  private:
    static const void *pathOf(const VN_PathItem &item) { return *item.path; }

    void take(const VN_PathItem &item)
    {
        path.reset();
        curves.clear();
        const __VN_GrafNode *node =
            item && *item.path ? VN_findGlData(vn_currentGrafList(), *item.path, VN_GRAF_MODEL) : nullptr;
        // Without a node for the path model nothing is kept, so the curves are left out too.
        if (!node)
            return;
        path.emplace(node);
        eachCurve(item.elem, [&](const VN_ARelation &rel, const fcurve *curve) {
            if (rel.id == item.kind->path)
                curves.emplace_back(rel, curve);
        });
    }

    Object object;
    std::optional<Object> path;
    std::vector<SwitchedCurve> curves;
};

} // namespace

void vn_itemSaveHistoryPath(void *item, VN_GrafType type)
{
    const __VN_GrafNode *node =
        item && records() && commandIsOpen() ? VN_findGlData(vn_currentGrafList(), item, type) : nullptr;
    if (node && vn_pathItem(node->data, node->type))
        save(std::make_unique<OnPath>(node));
}
