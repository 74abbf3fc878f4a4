// Copies the animation of an element to another of the same kind. For each curve it finds or makes the corresponding
// one, which gets the keys and settings.

#include <algorithm>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/attdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

namespace
{
// A curve of an element, with the id and group of the relation that leads to it. counterpart()
// needs both to look in the same place at the other element.
struct Curve {
    fcurve *fcv;
    int relid, group;
};
} // namespace

static std::vector<Curve> curvesOf(VN_ElemDict *dict, const __VN_Elem *elem)
{
    std::vector<Curve> curves;
    vn_anyRelated(dict, elem, chapters::animation, [&](__VN_Elem *other, const VN_ARelation &rel, int group) {
        // The relation to an animation file leads into the same chapter, but that element isn't a
        // curve.
        if (other->data && !vn_isAnimFileRelation(rel.id))
            curves.push_back({vn_curveOf(other), rel.id, group});
        // False keeps the walk going, so the list has the curves in the order of the relations.
        // VN_elemdictCopyElemAnim depends on that order.
        return false;
    });
    return curves;
}

// The curves of one relation
static std::vector<fcurve *> curvesOf(VN_ElemDict *dict, const __VN_Elem *elem, int group, int relid)
{
    std::vector<fcurve *> result;
    for (const Curve &curve : curvesOf(dict, elem))
        if (curve.group == group && curve.relid == relid)
            result.push_back(curve.fcv);
    return result;
}

static void copyKeys(const fcurve *from, fcurve *to, void *owner)
{
    VN_fcurveTransfer(from, to);
    // Set after the transfer, so that the curve belongs to the target's data whatever the transfer
    // did to this field.
    to->owner = owner;
}

// Null tells the callers that there is no curve to copy keys to. VN_edFcvAdd leaves a curve that
// it couldn't add to its caller, so it is disposed of here.
static fcurve *addCurve(int type, __VN_Elem *elem, int chapter, int index)
{
    fcurve *fcv = VN_fcurveAllocate(type, elem->data);
    if (fcv && VN_edFcvAdd(fcv, elem, chapter, index) < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

// --- checking what the other element can have

// Some curves only work together with a relation to another object, such as a path. The first rule of such a relation
// leads to the object, a later one to the curve.
static bool hasWhatItDrives(const __VN_Elem *elem, const Curve &curve)
{
    int relid, rule, serial;
    VN_fcvGetRelInfo(curve.fcv->type, &relid, &rule, &serial);
    if (rule <= 1)
        return true;
    // The group comes from the source element, and the target may have fewer groups.
    if (curve.group >= elem->forward.nbGroups)
        return false;

    const VN_RelList &list = elem->forward.groups[curve.group];
    // Relations into ANIMATION lead to the curves themselves, so a target that has only a curve
    // there, but not the object, doesn't pass.
    return std::any_of(list.rels, list.rels + list.nbRels, [relid](const VN_ARelation *rel) {
        return rel->id == relid && rel->chapter != chapters::animation;
    });
}

// Whether the target can take the curve. A refusal concerns this curve only: its message is shown,
// and the caller goes on with the next one.
static bool fits(const __VN_Elem *elem, int chapter, const Curve &curve)
{
    const auto refuse = [&](const char *reason, int severity) {
        const std::string name = VN_reldictGetRelName(&VN_RD, curve.relid);
        VN_statusDisplayMessage((reason + name + " animation").c_str(), severity);
        return false;
    };
    if (!hasWhatItDrives(elem, curve))
        return refuse("Object state incompatible. Cannot copy ", VN_SEVERITY_MESSAGE);
    // Which parameters a light has depends on its type, so the relation of the source's curve is
    // checked against the type of the target.
    if (chapter == chapters::lights && elem->data && !vn_lightHas(vn_lightOf(elem)->type, curve.relid))
        return refuse("Object incompatibility. Cannot copy ", VN_SEVERITY_WARNING);
    return true;
}

// --- copying

// Copies the curves of the shapes, clusters and lattices of two models, pair by pair.
static int copyParts(VN_ElemDict *dict, const __VN_Elem *from, const __VN_Elem *to)
{
    // Collected first, since each match is taken out of the list. Parts are paired by relation id
    // and in order: with two clusters in the source and three in the target, the first two get a
    // partner and the third stays as it is. A source part without a partner is skipped.
    std::vector<VN_ModelPart> others;
    vn_forEachModelPart(dict, to, [&](const VN_ModelPart &part) { others.push_back(part); });

    int count = 0;
    vn_forEachModelPart(dict, from, [&](const VN_ModelPart &part) {
        const auto other = std::find_if(others.begin(), others.end(), [&](const VN_ModelPart &candidate) {
            return candidate.relid == part.relid;
        });
        if (other == others.end())
            return;
        count += VN_elemdictCopyElemAnim(dict, part.elem, other->elem, part.chapter, part.elem->index,
                                         other->elem->index);
        // Comes after the call above, which still uses `other`. If the part stayed in the list,
        // the second cluster of the source would go to the first of the target again.
        others.erase(other);
    });
    return count;
}

// The n-th curve of the same type; null: there are fewer.
static fcurve *counterpart(VN_ElemDict *dict, const __VN_Elem *elem, const Curve &curve, int n)
{
    // n goes down only at curves of the right type, since the comparison of the types comes first.
    // With n = 1 and the types 4, 9, 4, the first curve takes n to 0 and the third is returned.
    for (fcurve *candidate : curvesOf(dict, elem, curve.group, curve.relid))
        if (candidate->type == curve.fcv->type && n-- == 0)
            return candidate;
    return nullptr;
}

// Returns the number of curves that passed both checks, with those of a model's parts. Curves that
// only the target has stay unchanged.
int VN_elemdictCopyElemAnim(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to, int chapter, int, int toIndex)
{
    if (!dict || !from || !to || from == to)
        return 0;

    int count = chapter == chapters::models ? copyParts(dict, from, to) : 0;
    vn_modelPartSaveHistory(dict, to, chapter);
    int formerType = -1, n = 0;
    for (const Curve &curve : curvesOf(dict, from)) {
        const int type = curve.fcv->type;
        // Numbers the curves in a run of one type: 4, 4, 7 get n = 0, 1, 0. This comes before the
        // checks, so a refused curve takes up its number too. If the target has no curves, the
        // second 4 also gets a new one, since counterpart() then finds only the curve added for
        // the first.
        n = type == formerType ? n + 1 : 0;
        formerType = type;
        if (!VN_attdictGetFcurveFlag(&VN_ATD, type) || !fits(to, chapter, curve))
            continue;

        ++count;
        fcurve *other = counterpart(dict, to, curve, n);
        // Only a warning, the keys are copied all the same.
        if (other && curve.relid == VN_ATTR_SHAPE_INTERPOLATION && other->nbKeys != curve.fcv->nbKeys)
            displayStatusWarning("The model's number of shape keys has changed.");
        if (!other)
            other = addCurve(type, to, chapter, toIndex);
        if (other)
            copyKeys(curve.fcv, other, to->data);
    }
    return count;
}

// --- the curves of one relation

void VN_getFcvTriplet(__VN_Elem *elem, fcurve **x, fcurve **y, fcurve **z, int group, int relid)
{
    // Cleared before the checks, so that the caller gets null for a curve that isn't there, and
    // for all three if there is no element.
    fcurve **const curves[] = {x, y, z};
    for (fcurve **fcv : curves)
        *fcv = nullptr;
    VN_ElemDict *dict = vn_currentDict();
    if (!elem || !dict)
        return;

    // The types of the three axes follow each other. If the first is 20, a curve of type 21 goes
    // to y and one of type 23 is ignored. Of two curves with the same type, the first is taken.
    const int first = VN_relGetFcvType(relid);
    for (fcurve *fcv : curvesOf(dict, elem, group, relid))
        if (const int axis = fcv->type - first; axis >= 0 && axis < 3 && !*curves[axis])
            *curves[axis] = fcv;
}

// Copies `types` curves of the relation, whose types are consecutive.
static void copyRelation(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid, int types)
{
    VN_ElemDict *dict = vn_currentDict();
    int group = 0;
    // The relation id gives the chapter and the group, so both elements must be of that chapter.
    // The curves don't go through fits() here.
    const int chapter = VN_reldictGetRelChapGrp(&VN_RD, relid, &group);
    if (!dict || !from || !to || from == to || chapter < 0)
        return;

    const std::vector<fcurve *> sources = curvesOf(dict, from, group, relid);
    // All or nothing: if the source has two of three curves, the target isn't changed.
    if (int(sources.size()) < types)
        return;
    for (int i = 0; i < types; ++i) {
        const Curve source = {sources[size_t(i)], relid, group};
        // 0, since the curves of one relation differ in type here, and the first of each type is
        // the right one.
        fcurve *other = counterpart(dict, to, source, 0);
        if (!other)
            other = addCurve(source.fcv->type, to, chapter, toIndex);
        if (other)
            copyKeys(source.fcv, other, to->data);
    }
}

void vn_singleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid)
{
    copyRelation(from, to, toIndex, relid, /*types=*/1);
}

void VN_tripleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid)
{
    copyRelation(from, to, toIndex, relid, /*types=*/3);
}

// --- materials and textures

static void copyAll(VN_ChapKind kind, void *from, void *to)
{
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[kind];
    int fromIndex = -1, toIndex = -1;
    // A null record, or one without an element, ends the copy without a message.
    __VN_Elem *source = from ? VN_elemdictGetElemFromData(dict, chapter, from, &fromIndex) : nullptr;
    __VN_Elem *target = to ? VN_elemdictGetElemFromData(dict, chapter, to, &toIndex) : nullptr;
    if (!source || !target)
        return;

    VN_setFcvTableEntriesFromChap(chapter);
    VN_elemdictCopyElemAnim(dict, source, target, chapter, fromIndex, toIndex);
}

// The target comes first in this function and those below, while copyAll() takes the source first.
void vn_materialLoadFcurves(__VN_Material *to, __VN_Material *from)
{
    copyAll(VN_CHAP_MATERIALS, from, to);
}

void VN_modelLoadFcurveMaterial(__VN_Model *to, __VN_Model *from)
{
    vn_materialLoadFcurves(vn_modelCurrentMaterial(to), vn_modelCurrentMaterial(from));
}

void VN_texture2DLoadFcurveAll(__VN_LclMap *to, __VN_LclMap *from)
{
    copyAll(VN_CHAP_TEXTURES2D, from, to);
}

void VN_texture3DLoadFcurveAll(__VN_Texture3D *to, __VN_Texture3D *from)
{
    copyAll(VN_CHAP_TEXTURES3D, from, to);
}
