// Handles of elements, and the records that they stand for

#include "sceneapi/element.h"

#include "core/database/elemdict.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/material.h"
#include "sceneapi/model.h"
#include "sceneapi/types.h"

// Turns handles, which hold just numbers, into the elements and records in memory, and checks that
// they fit. A handle names a dictionary, a chapter in it and an element in that; dictionary,
// hasChapter and hasElement test these numbers in this order before they are used as indices. The
// checks of scenes and the functions that fetch models and materials build on that lookup and add
// rules about scene, chapter and deletion. Parts of geometry are checked by comparing their
// numbers with those of the element's handle.
QLN_Elem *QLN_elemInit(QLN_Elem *el, int ed, int chapid, int elemid, int groupid)
{
    if (!el)
        el = static_cast<QLN_Elem *>(VN_calloc(1, sizeof(QLN_Elem)));
    if (!el)
        return nullptr;

    el->ed = ed;
    el->chapid = chapid;
    el->elemid = elemid;
    el->groupid = groupid;

    return el;
}

// Asks whether the dictionary exists before it reads the array, so any number may be passed.
static VN_ElemDict *dictionary(int index)
{
    return VN_elemdictExists(index) ? VN_elemDicts[index] : nullptr;
}

// The lower bound matters too, as handles can hold -1 for "none".
static bool hasChapter(const VN_ElemDict *dict, int chapter)
{
    return chapter >= 0 && chapter < dict->nbChapters;
}

static bool hasElement(const VN_ElemList &chapter, int element)
{
    return element >= 0 && element < chapter.nbElems;
}

int QLN_elemQLN2VANT(const QLN_Elem *el, __VN_Elem **elem)
{
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elemQLN2VANT(): el:");
    if (!elem)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elemQLN2VANT(): pplm:");

    // The order counts: each test makes the index of the next one valid. If one fails, *elem isn't
    // written.
    const VN_ElemDict *dict = dictionary(el->ed);
    if (!dict || !hasChapter(dict, el->chapid) || !hasElement(dict->chapters[el->chapid], el->elemid))
        return VN_ERR_ELEMENT;

    *elem = dict->chapters[el->chapid].elems[el->elemid];

    return 0;
}

// --- checks

int qln_elementVerify(const QLN_Scene *scene, const QLN_Elem *el)
{
    if (qln_verifyFlagGet(QLN_VERIFY_ELEMENTS))
        return qln_elementCheck(scene, el);

    // Even without checks: the number of another scene's element may belong to an element of this scene, which would be
    // changed.
    const bool isOfOther = scene && el && el->ed != scene->dictIndex && VN_elemdictExists(el->ed);
    // A null scene or handle passes here, and so does the number of a dictionary that doesn't
    // exist. With scene dictionary 0, a handle with ed 1 is refused if dictionary 1 exists.
    return isOfOther ? VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene") : 0;
}

int qln_elementCheck(const QLN_Scene *scene, const QLN_Elem *el)
{
    // The dictionary comes from the scene, not from the handle. The handle's numbers are used on
    // it after ed was found to be the same.
    const VN_ElemDict *dict = scene ? dictionary(scene->dictIndex) : nullptr;
    if (!dict)
        return VN_error(QLN_ERR_SCENE, "Invalid scene referenced");
    if (!el)
        return VN_error(VN_ERR_ELEMENT, "Invalid element referenced");
    if (el->ed != scene->dictIndex)
        return VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene");
    if (!hasChapter(dict, el->chapid))
        return VN_error(VN_ERR_CHAPTER, "qln_elementVerify():", el->chapid);
    if (!hasElement(dict->chapters[el->chapid], el->elemid))
        return VN_error(VN_ERR_ELEMENT, "qln_elementVerify():");

    return 0;
}

// The curve check depends on a flag, so the flag is set for this one call. It is cleared again
// just if it was off before, so that a caller's setting survives.
static int checkCurve(const QLN_Scene *scene, const QLN_Elem *el)
{
    const int wasOn = qln_verifyFlagGet(QLN_VERIFY_FCURVES);
    qln_verifyFlagSet(QLN_VERIFY_FCURVES);
    const int status = qln_fcurveVerify(scene, el);
    if (!wasOn)
        qln_verifyFlagClear(QLN_VERIFY_FCURVES);

    return status;
}

// An invalid element is no error: the status is 0 and the answer is in *valid, which is 0 from the
// start in case a later argument is refused.
int QLN_elementIsValid(const QLN_Scene *scene, const QLN_Elem *el, int *valid)
{
    if (!valid)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementIsValid():valid:");
    *valid = 0;
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementIsValid():scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementIsValid():element:");

    return qln_inScene(scene, [&] {
        // Raises the filter above VN_SEVERITY_MODE while the check runs, as a failed check is an
        // expected answer here. The former filter is put back afterwards.
        const int filter = VN_errorSetFilter(VN_SEVERITY_MODE + 1);
        *valid = (qln_isHeldFcurve(el) ? checkCurve(scene, el) : qln_elementCheck(scene, el)) == 0;
        VN_errorSetFilter(filter);
        return 0;
    });
}

// Goes from dictionary to chapter to element and stops with 0 at the first output pointer that is
// null. How much is checked thus depends on what the caller asks for: without `chapter`, elemid
// isn't looked at, and without `elem`, a deleted element passes.
int QLN_elemTestArgument(const QLN_Elem *el, int ed, VN_ElemDict **dict, VN_ElemList **chapter,
                         __VN_Elem **elem, int chapid, const char *caller, int report)
{
    // Both helpers return the same code with and without a report; just the message is left out.
    const auto noElement = [&] { return report ? VN_error(VN_ERR_ELEMENT, caller) : VN_ERR_ELEMENT; };
    const auto noChapter = [&] {
        return report ? VN_error(VN_ERR_CHAPTER, caller, el ? el->chapid : -1) : VN_ERR_CHAPTER;
    };

    if (!el && ed == -1)
        return noElement();
    if (!dict)
        return 0;

    *dict = dictionary(ed == -1 ? el->ed : ed);
    if (!*dict)
        return noElement();
    // A wanted chapter can't be confirmed without a handle, so that counts as a wrong chapter.
    if (chapid != -1 && (!el || chapid != el->chapid))
        return noChapter();
    if (!el)
        return 0;

    if (!hasChapter(*dict, el->chapid))
        return noChapter();
    if (!chapter)
        return 0;
    *chapter = &(*dict)->chapters[el->chapid];

    if (!hasElement(**chapter, el->elemid))
        return noElement();
    if (!elem)
        return 0;
    *elem = (*chapter)->elems[el->elemid];

    // *elem is already set when a deleted element is refused.
    return (*elem)->deleteState != VN_ELEM_LIVE ? noElement() : 0;
}

// *relations is set even if the function fails, but *list just on success. The failure value is a
// plain -1, not an error number.
int qln_elemTestRelation(__VN_Elem *elem, int forward, int group, VN_Relations **relations, VN_RelList **list,
                         const char *caller, int report)
{
    *relations = forward ? &elem->forward : &elem->backward;
    if (!(*relations)->groups) {
        if (report)
            VN_error(VN_ERR_GROUP_LIST, caller);
        return -1;
    }
    if (group < 0 || group >= (*relations)->nbGroups) {
        if (report)
            VN_error(VN_ERR_GROUP_ID, caller, group);
        return -1;
    }
    *list = &(*relations)->groups[group];

    return 0;
}

// --- parts of an element

// Vertices that belong to no polygon are counted through the whole geometry, in its current state.
static bool lastVertex(const QLN_Elem *el, int *last)
{
    // False means that the element has no geometry to count. With 8 points *last is 7; with none
    // it is -1, so that no number from 0 fits.
    __VN_Elem *elem;
    if (QLN_elemQLN2VANT(el, &elem) != 0 || !elem->data)
        return false;

    const __VN_Model *model = vn_modelOf(elem);
    const vn_GeometryKind *kind = vn_geometryKind(VN_ModelType(model->type));
    if (!kind || !model->definition)
        return false;

    *last = kind->nbPoints(model->definition) - 1;

    return true;
}

// The number that tells where a part is; null for kinds that are checked in another way
static const int32_t *indexOf(const QLN_SubElem *sub, int kind)
{
    // For corners `index` holds the polygon or triangle, so the corner's own number is in index2.
    switch (kind) {
    case QLN_PART_POLYGON:
    case QLN_PART_TRIANGLE:
    case QLN_PART_EDGE:
    case QLN_PART_NURBS_CURVE_POINT:
    case QLN_PART_NURBS_SURFACE_POINT:
    case QLN_PART_SPLINE_POINT:
    case QLN_PART_PATCH_POINT:
        return &sub->index;
    case QLN_PART_CORNER:
    case QLN_PART_TRIANGLE_CORNER:
        return &sub->index2;
    default:
        return nullptr;
    }
}

int QLN_subElemBelongs(const QLN_Elem *el, int min, int max, const QLN_SubElem *sub, int kind,
                       const char *message)
{
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_subElemBelongs(): el:");
    if (!sub)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_subElemBelongs(): subel:");
    if (!message)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_subElemBelongs(): mssg:");

    const int32_t *index = indexOf(sub, kind);
    // A loose vertex has no polygon whose corners the caller's max could count. Max is replaced by
    // the last vertex of the geometry: with 8 points, index -1 and index2 5 pass for min 0, as 5
    // <= 7.
    const bool isLooseVertex = kind == QLN_PART_CORNER && sub->index == -1;
    if (!index || (isLooseVertex && !lastVertex(el, &max)))
        return VN_error(VN_ERR_BAD_ARGUMENT, "Subelement type is ");

    // The place is chosen by the kind that the caller expects, so the part's own kind has to be
    // compared as well. `shape` isn't compared.
    const bool belongs = sub->kind == kind && *index >= min && *index <= max && sub->ed == el->ed &&
                         sub->chapid == el->chapid && sub->elemid == el->elemid;
    return belongs ? 0 : VN_error(QLN_ERR_SUBELEMENT, message);
}

// --- records

template <class Record>
static int getRecord(const QLN_Elem *el, __VN_Elem **elem, Record **record)
{
    // The cast isn't checked against the element's type, so callers have to test the chapter
    // first. If there is no record, *elem is set but *record isn't.
    if (const int status = QLN_elemQLN2VANT(el, elem))
        return status;
    if (!(*elem)->data)
        return VN_ERR_ELEMENT;

    *record = static_cast<Record *>((*elem)->data);

    return 0;
}

// Works on the scene as it is now; qln_elemGetModel switches to the scene around it,
// qln_modelCheck doesn't.
static int findModel(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **elem, __VN_Model **model)
{
    // If this check refuses the handle, the outputs keep their old values; after it they are
    // nulled before anything else can fail.
    if (const int status = QLN_modelVerify(scene, el))
        return status;

    *elem = nullptr;
    *model = nullptr;
    if (el->ed != scene->dictIndex)
        return VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene");
    // Elements of both chapters have a __VN_Model as their record, so either may be cast to it.
    if (el->chapid != scene->chapIds.id[VN_CHAP_MODELS] && el->chapid != scene->chapIds.id[VN_CHAP_SHAPES])
        return VN_error(QLN_ERR_ELEMENT_KIND, "Element is not a Model");
    if (const int status = getRecord(el, elem, model))
        return status;
    // A deleted element gives an error although both outputs are filled.
    return (*elem)->deleteState == VN_ELEM_LIVE ? 0 : int(VN_ERR_ELEMENT);
}

int qln_elemGetModel(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **elem, __VN_Model **model)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetModelscn:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetModelel:");
    if (!elem)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetModelpplm:");
    if (!model)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetModelpmdl:");

    return qln_inScene(scene, [&] { return findModel(scene, el, elem, model); });
}

int qln_modelCheck(const QLN_Scene *scene, const QLN_Elem *element)
{
    __VN_Elem *elem;
    __VN_Model *model;
    return findModel(scene, element, &elem, &model);
}

int qln_elemGetMaterial(const QLN_Scene *scene, const QLN_Elem *el, __VN_Elem **elem,
                        __VN_Material **material)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetMaterialscn:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetMaterialel:");
    if (!elem)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetMaterialpplm:");
    if (!material)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elemGetMaterialpmat:");

    // The same steps as in findModel, but the outputs aren't nulled first. The chapter is tested
    // before getRecord casts the record to a material.
    return qln_inScene(scene, [&] {
        if (const int status = qln_materialVerify(scene, el))
            return status;
        if (el->ed != scene->dictIndex)
            return VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene");
        if (el->chapid != scene->chapIds.id[VN_CHAP_MATERIALS])
            return VN_error(QLN_ERR_ELEMENT_KIND, "Element is not a Material");
        if (const int status = getRecord(el, elem, material))
            return status;
        return (*elem)->deleteState == VN_ELEM_LIVE ? 0 : int(VN_ERR_ELEMENT);
    });
}
