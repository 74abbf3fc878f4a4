#pragma once

#include "core/anim/dopesheet_rows.h"
#include "core/database/elemdict.h"

struct __VN_Elem;
struct VN_ARelation;

// Calls visit(relation of the owner) for the relation to this curve, or for all relations of one expression or effect
template <class Visit>
void vn_dopeEachRelation(const __VN_Elem *owner, const vn_DopeCurve &curve, Visit visit)
{
    if (owner)
        for (VN_ARelation &rel : vn_relations(owner->forward)) {
            if (rel.id == curve.relation && rel.serial == curve.serial &&
                (rel.serial >= 0 || (rel.chapter == curve.chapter && rel.elem == curve.elem)))
                visit(&rel);
        }
}

// Calls visit(item, relation, curve) for each curve of a row, including the same curves of the other items of a group
template <class Visit>
void vn_dopeEachCurve(const vn_DopeRow &row, Visit visit)
{
    const vn_DopeItem &shown = vn_itemOf(row);
    const vn_DopeRelation *chosen = row.relation < 0 ? nullptr : &shown.relations[size_t(row.relation)];
    for (const int member : shown.members) {
        const vn_DopeItem &item = vn_dopeItems[size_t(member)];
        for (const vn_DopeRelation &relation : item.relations) {
            if (chosen && !vn_dopeIsLike(relation, *chosen))
                continue;
            for (size_t i = 0; i < relation.curves.size(); ++i)
                if (row.curve < 0 || vn_dopeIsLike(relation, i, *chosen, size_t(row.curve)))
                    visit(item, relation, relation.curves[i]);
        }
    }
}
