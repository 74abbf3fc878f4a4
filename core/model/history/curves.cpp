// Undo for f-curves that a command deletes.

#include <algorithm>
#include <optional>
#include <utility>

#include "core/anim/fcurve.h"
#include "core/database/relation_types.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/history/state.h"

using namespace history;

// Saves the curves of an element before a command deletes them, then by turns brings them back and
// takes them away. The constructor copies those that pass standsAlone, which accepts a rule of at
// most 1 or a relation within the given range. Each exchange finds the element again and calls
// bringBack or takeAway, depending on isGone. Both work by curve type, and saved holds the types
// that this step is responsible for.
bool history::standsAlone(const fcurve *curve)
{
    int relation = -1, rule = 0, serial;
    VN_fcvGetRelInfo(curve->type, &relation, &rule, &serial);
    return rule <= 1 || (relation >= VN_REL_NODE_CURVE_FITTING && relation <= VN_REL_QUICK_STRETCH);
}

namespace
{

// Undo brings deleted curves back, unless the element has other curves of the same type by then.
class Curves : public State
{
  public:
    Curves(const __VN_Elem *elem, int ofChapter) : chapter(ofChapter), index(elem->index), data(elem->data)
    {
        if (elem->grafNode)
            object.emplace(elem->grafNode);
        eachCurve(elem, [this](const VN_ARelation &relation, const fcurve *curve) {
            if (standsAlone(curve))
                saved.emplace_back(curve->type, SwitchedCurve(relation, curve));
        });
    }

    // Tests only whether a curve of each saved type exists, not whether its keys are the same.
    // Without the element it is not idle.
    bool isIdle() const override
    {
        const __VN_Elem *elem = owner();
        return elem && std::all_of(saved.begin(), saved.end(),
                                   [&](const auto &curve) { return find(elem, curve.first) != nullptr; });
    }

    bool exchange(Changes &changes) override
    {
        const bool isThere = !object || object->node();
        __VN_Elem *elem = isThere ? owner() : nullptr;
        if (elem && isGone)
            bringBack(elem);
        else if (elem)
            takeAway(elem);
        // Flips even if the element was not found, so that undo and redo stay in turn.
        isGone = !isGone;
        changes.placement = true;
        return true;
    }

  private:
    // A spot light and a camera have two elements with the same data, so it first looks at the original index.
    __VN_Elem *owner() const
    {
        // Another element may have this index by now, so the data must match as well.
        __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), chapter, index);
        return elem && elem->data == data
                   ? elem
                   : VN_elemdictGetElemFromData(vn_currentDict(), chapter, data, nullptr);
    }

    static fcurve *find(const __VN_Elem *elem, int type)
    {
        fcurve *found = nullptr;
        eachCurve(elem, [&](const VN_ARelation &, fcurve *curve) {
            if (curve->type == type)
                found = curve;
        });
        return found;
    }

    void bringBack(__VN_Elem *elem)
    {
        // Types that the element has again are dropped for good, so redo will not delete them. If
        // 5 and 6 were saved and there is a new curve of type 5, only 6 comes back and only 6 is
        // taken away later. The remaining pairs stay after their copies are given away, because
        // takeAway needs their types.
        std::erase_if(saved, [=](const auto &curve) { return find(elem, curve.first) != nullptr; });
        for (auto &[type, copy] : saved)
            applyCurve(copy, elem, chapter);
    }

    void takeAway(const __VN_Elem *elem)
    {
        std::vector<std::pair<int, SwitchedCurve>> taken;
        std::vector<fcurve *> going;
        eachCurve(elem, [&](const VN_ARelation &relation, fcurve *curve) {
            if (std::ranges::none_of(saved, [=](const auto &own) { return own.first == curve->type; }))
                return;
            taken.emplace_back(curve->type, SwitchedCurve(relation, curve));
            going.push_back(curve);
        });
        // Curves are removed only after eachCurve has finished, so that the relations do not
        // change while it walks them.
        for (fcurve *curve : going)
            vn_edFcvRemoveCurve(elem->data, chapter, curve);
        saved = std::move(taken);
    }

    int chapter, index;
    void *data;
    std::optional<Object> object; // none: the element has no graph node
    std::vector<std::pair<int, SwitchedCurve>> saved;
    // The copy is made before the deletion, so the first exchange has to bring the curves back.
    bool isGone = true;
};

} // namespace

int vn_elementSaveHistoryCurves(__VN_Elem *elem, int chapter)
{
    for (const VN_ChapKind kind :
         {VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES, VN_CHAP_WAVES, VN_CHAP_EXPRESSIONS})
        if (chapter == VN_cid.id[kind])
            return 0;
    if (!records() || !elem || !elem->data)
        return 0;
    save(std::make_unique<Curves>(elem, chapter));
    return 1;
}
