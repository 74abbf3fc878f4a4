#pragma once

#include <optional>

#include "core/anim/element_anim.h"
#include "core/anim/savekey.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/model/history/curve_copy.h"

namespace history
{

// Calls visit(relation, curve) for the curves of the element itself, but not for curves that switch its relations
template <class Visit>
void eachCurve(const __VN_Elem *elem, const Visit &visit)
{
    if (elem)
        for (VN_ARelation &rel : vn_relations(elem->forward)) {
            const __VN_Elem *holder =
                rel.chapter == chapters::animation && rel.id != VN_REL_ACTIVATION_CURVE
                    ? VN_elemdictGetElem(vn_currentDict(), chapters::animation, rel.elem)
                    : nullptr;
            if (holder && holder->hierLevel > 0 && holder->data)
                visit(rel, vn_curveOf(holder));
        }
}

// The animation file that holds a curve. It is made anew with the first curve of a hierarchy
inline __VN_Elem *animationFileOf(int curve)
{
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::animation, curve);
    return elem ? vn_elemdictLiveElem(vn_currentDict(), chapters::animation, elem->hierRoot) : nullptr;
}

// Gives the copied curve to the element. Returns the curve's element in ANIMATION, or -1
inline int applyCurve(CurveCopy &copy, __VN_Elem *elem, int chapter)
{
    fcurve *own = copy.release(elem->data);
    const int index = own ? VN_edFcvAdd(own, elem, chapter, elem->index) : -1;
    if (index < 0)
        VN_fcurveDispose(&own);
    return index;
}

// Whether a relation is active, and the curve that switches it, if there is one
class Switch
{
  public:
    Switch() = default; // always active
    explicit Switch(const VN_ARelation *source) : active(source->active)
    {
        if (const fcurve *own = VN_edGetFcvFromRelation(source))
            curve.emplace(own);
    }

    bool isOf(const VN_ARelation *relation) const
    {
        const fcurve *own = VN_edGetFcvFromRelation(relation);
        return own ? curve && curve->isOf(own) : !curve && relation->active == active;
    }

    // Switches a relation that has no such curve
    void apply(VN_ARelation *relation, __VN_Elem *owner, int chapter)
    {
        vn_relationSetActive(owner, relation, active);
        if (curve)
            relation->fcvElem = applyCurve(*curve, owner, chapter);
        curve.reset();
    }

    bool operator==(const Switch &other) const // `active` changes by itself if there is a curve
    {
        return curve == other.curve && (curve || active == other.active);
    }

  private:
    int active = 1;
    std::optional<CurveCopy> curve;
};

// An f-curve of an element, with the switch of its relation
struct SwitchedCurve {
    SwitchedCurve(const VN_ARelation &relation, const fcurve *curve) : copy(curve), relationSwitch(&relation)
    {
    }

    bool isOf(const VN_ARelation &relation, const fcurve *curve) const
    {
        return copy.isOf(curve) && relationSwitch.isOf(&relation);
    }

    CurveCopy copy;
    Switch relationSwitch;
};

inline int applyCurve(SwitchedCurve &curve, __VN_Elem *elem, int chapter)
{
    const int index = applyCurve(curve.copy, elem, chapter);
    VN_ARelation *toCurve = nullptr;
    eachCurve(elem, [&](VN_ARelation &relation, const fcurve *) {
        if (relation.elem == index)
            toCurve = &relation;
    });
    if (toCurve)
        curve.relationSwitch.apply(toCurve, elem, chapter);
    return index;
}

} // namespace history
