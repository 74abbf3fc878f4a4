// Switches by which booleans follow their operands

#include "core/anim/savekey.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "sceneapi/constraint.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/model/with_model.h"

// Calls work(relation) for each relation between a boolean and an operand, of which there are several.
template <class Work>
static int eachRelation(__VN_Elem *result, const QLN_Elem *operand, Work work)
{
    // Tells "no relation to this operand" from "all relations handled", since both leave the loop
    // without an error.
    int count = 0;
    for (VN_ARelation &relation : vn_relations(result->forward)) {
        // Both chapter and element number have to match, as a number alone names an element only
        // within its chapter.
        if (relation.id != VN_REL_ANIMATED_BOOLEAN || relation.chapter != operand->chapid ||
            relation.elem != operand->elemid)
            continue;
        ++count;
        // The first error ends the loop. Relations handled before it keep their changes: if the
        // second of three fails, the first stays changed and the third is never visited.
        if (const int status = work(&relation))
            return status;
    }
    return count > 0 ? 0 : VN_error(VN_ERR_RELATION_INDEX, "Boolean:");
}

// Calls work(result's element) if no argument is null.
template <class Work>
static int withResult(const char *function, const QLN_Scene *scene, const QLN_Elem *first,
                      const QLN_Elem *second, const QLN_Elem *result, const void *receiver1,
                      const void *receiver2, Work work)
{
    // The receivers are untyped because callers pass pointers to int or to handles, and here they
    // are only compared with null.
    if (const int status = qln_refuseNull(function, {{scene, "scene:"},
                                                     {first, "first:"},
                                                     {second, "second:"},
                                                     {result, "result:"},
                                                     {receiver1, "firstOutput:"},
                                                     {receiver2, "secondOutput:"}}))
        return status;
    return qln_withModel(scene, result, [&](__VN_Elem *elem, __VN_Model *) { return work(elem); });
}

// Each matching relation overwrites the value, so with several relations to one operand the last
// one decides. If `first` is found active but `second` has no relation, the outputs are 1 and 0
// and the call returns VN_ERR_RELATION_INDEX.
int QLN_modelRelationGetBoolActive(const QLN_Scene *scene, const QLN_Elem *first, const QLN_Elem *second,
                                   const QLN_Elem *result, int *firstActive, int *secondActive)
{
    return withResult("QLN_modelRelationGetBoolActive(): ", scene, first, second, result, firstActive,
                      secondActive, [&](__VN_Elem *elem) {
                          const auto readTo = [](int *active) {
                              // The pointer is captured by value, because the parameter of readTo
                              // is gone by the time eachRelation calls the inner lambda.
                              return [active](const VN_ARelation *relation) {
                                  *active = relation->active;
                                  return 0;
                              };
                          };
                          *firstActive = *secondActive = 0;
                          const int status = eachRelation(elem, first, readTo(firstActive));
                          return status ? status : eachRelation(elem, second, readTo(secondActive));
                      });
}

int QLN_modelRelationSetBoolActive(const QLN_Scene *scene, const QLN_Elem *first, const QLN_Elem *second,
                                   const QLN_Elem *result, int firstActive, int secondActive)
{
    // There are no outputs here, so `scene` fills both receiver places to satisfy the null check.
    return withResult("QLN_modelRelationSetBoolActive(): ", scene, first, second, result, scene, scene,
                      [&](__VN_Elem *elem) {
                          // The int arguments become bool here, so any value but 0 switches the
                          // operand on: 2 counts as true.
                          const auto write = [elem](bool active) {
                              return [elem, active](VN_ARelation *relation) {
                                  vn_relationSetActive(elem, relation, active);
                                  return 0;
                              };
                          };
                          int status = eachRelation(elem, first, write(firstActive));
                          if (status == 0)
                              status = eachRelation(elem, second, write(secondActive));
                          // This is done after a failure too, since the relations of `first` may
                          // already have been switched when `second` turns out to have none.
                          VN_elemdictUpdListSetDirty(vn_currentDict());
                          return status;
                      });
}

// Builds a handle in the scene's animation chapter from a curve number. The number isn't checked,
// so a negative one, which stands for no curve, ends up in the handle.
static void setCurveHandle(const QLN_Scene *scene, int index, QLN_Elem *fcurve)
{
    QLN_elemInit(fcurve, scene->dictIndex, scene->chapIds.id[VN_CHAP_ANIMATION], index, /*groupid=*/-1);
}

// Works in two passes: both operands are checked for curves before any is created. If `first` has
// none and `second` has curve 7, the call returns VN_ERR_FCURVE_EXISTS and `first` still has none.
// Merging the passes would leave a new curve on `first` in that case.
int QLN_modelRelationFcurveCreateBoolActivation(const QLN_Scene *scene, const QLN_Elem *first,
                                                const QLN_Elem *second, const QLN_Elem *result,
                                                QLN_Elem *firstFcurve, QLN_Elem *secondFcurve)
{
    const char *function = "QLN_modelRelationFcurveCreateBoolActivation(): ";
    return withResult(
        function, scene, first, second, result, firstFcurve, secondFcurve, [&](__VN_Elem *elem) {
            const auto exists = [=](const VN_ARelation *relation) {
                // Curve numbers start at 0, so 0 is a curve too and only negative numbers mean
                // that there is none.
                return relation->fcvElem >= 0 ? VN_error(VN_ERR_FCURVE_EXISTS, function) : 0;
            };
            const auto create = [&](QLN_Elem *fcurve) {
                // `fcurve` is copied because it is a parameter of create, which has returned
                // before the inner lambda runs. The things captured by reference outlive both.
                return [&, fcurve](VN_ARelation *relation) {
                    const int status = qln_activationCreate(scene, relation, result->chapid, elem->index);
                    // The number is read from the relation after the creation, not before, when it
                    // was still negative. With several relations to one operand each gets its own
                    // call, and the handle names the curve of the last: after curves 7 and 8 it
                    // holds 8.
                    setCurveHandle(scene, relation->fcvElem, fcurve);
                    return status;
                };
            };
            int status = eachRelation(elem, first, exists);
            if (status == 0)
                status = eachRelation(elem, second, exists);
            if (status == 0)
                status = eachRelation(elem, first, create(firstFcurve));
            return status ? status : eachRelation(elem, second, create(secondFcurve));
        });
}

// A missing curve is no error here: the call returns 0 and the handle carries the relation's
// negative number. Only an operand without a relation gives VN_ERR_RELATION_INDEX.
int QLN_modelRelationFcurveGetBoolActivation(const QLN_Scene *scene, const QLN_Elem *first,
                                             const QLN_Elem *second, const QLN_Elem *result,
                                             QLN_Elem *firstFcurve, QLN_Elem *secondFcurve)
{
    return withResult("QLN_modelRelationFcurveGetBoolActivation(): ", scene, first, second, result,
                      firstFcurve, secondFcurve, [&](__VN_Elem *elem) {
                          const auto nameIn = [&](QLN_Elem *fcurve) {
                              return [&, fcurve](const VN_ARelation *relation) {
                                  setCurveHandle(scene, relation->fcvElem, fcurve);
                                  return 0;
                              };
                          };
                          const int status = eachRelation(elem, first, nameIn(firstFcurve));
                          // If `first` has no relation, `secondFcurve` isn't written at all, so
                          // callers have to look at the status before they use either handle.
                          return status ? status : eachRelation(elem, second, nameIn(secondFcurve));
                      });
}
