// Sorts the expressions of one element, for example of a wheel whose rotation depends on its position: each comes after
// those that it reads.

#include "core/anim/expression/expression_update.h"

#include <utility>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/relation.h"

namespace
{
class Order
{
  public:
    Order(const VN_RelList *all, int first, int end, int ownChapter, int ownIndex)
        : relations(all), chapter(ownChapter), index(ownIndex)
    {
        for (int i = first; i < end; ++i) {
            if (runs.empty() || all->rels[i]->serial != all->rels[runs.back().first]->serial)
                runs.push_back({i, i});
            runs.back().end = i + 1;
        }
    }

    std::vector<vn_ExprRun> sorted()
    {
        for (Run &run : runs)
            place(run);
        return std::move(order);
    }

  private:
    struct Run {
        int first, end;
        bool placed = false;
    };

    // Places an expression after those that it reads. If they read each other in a cycle, they keep the order of the
    // relations.
    void place(Run &run)
    {
        if (run.placed)
            return;
        run.placed = true;
        for (Run &other : runs)
            if (!other.placed && reads(run, other))
                place(other);
        // An expression that sets one axis in the world keeps the others, which depend on the father and on the
        // element's own animation.
        order.push_back({run.first, drives(run, isInWorld) || readsOwn(run, isInWorld),
                         drives(run, isTurn) || readsOwn(run, isTurn)});
    }

    template <class Holds>
    bool drives(const Run &run, Holds holds) const
    {
        const auto *driven = static_cast<const VN_ExprRelData *>(relations->rels[run.first]->data);
        return driven && holds(*driven);
    }

    bool reads(const Run &run, const Run &other) const
    {
        const auto *driven = static_cast<const VN_ExprRelData *>(relations->rels[other.first]->data);
        return driven && readsOwn(run, [=](const VN_ExprRelData &data) {
                   return data.fcvType == driven->fcvType || isInWorld(data);
               });
    }

    // A value in the world, which changes with everything that moves the element
    static bool isInWorld(const VN_ExprRelData &data) { return data.fcvType == 0 || data.access.first == 1; }

    static bool isTurn(const VN_ExprRelData &data)
    {
        return data.fcvType >= VN_FCV_MODEL_ROTATION_X && data.fcvType <= VN_FCV_MODEL_ROTATION_Z;
    }

    // Whether it reads a parameter of the element itself for which holds(data) is true
    template <class Holds>
    bool readsOwn(const Run &run, Holds holds) const
    {
        for (int i = run.first; i < run.end; ++i) {
            const VN_ARelation *rel = relations->rels[i];
            if (rel->data && rel->chapter == chapter && rel->elem == index &&
                holds(*static_cast<const VN_ExprRelData *>(rel->data)))
                return true;
        }
        return false;
    }

    const VN_RelList *const relations;
    const int chapter, index;
    std::vector<Run> runs;
    std::vector<vn_ExprRun> order;
};
} // namespace

std::vector<vn_ExprRun> vn_exprOrder(const VN_RelList *relations, int first, int end, int chapter, int index)
{
    return Order(relations, first, end, chapter, index).sorted();
}
