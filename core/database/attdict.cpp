// The tree of attribute groups; attdict_fcurve.cpp leads from an f-curve type to its attribute.

#include "core/database/attdict.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string_view>

#include "core/anim/attribute_value.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"

// Conditions are evaluated against this dictionary alone: VN_attdictEvalCond and
// vn_attdictGroupOfElem take no other one, while the building and search functions work on the
// dictionary or group passed to them.
VN_AttributeDict VN_ATD;

// The most groups on a path; the last entry of a path is the attribute's place in its group.
static const int maxDepth = 6;

// The result 0 means "no value". VN_attdictEvalCond therefore treats a condition on an attribute
// of a group without real accessors as not fulfilled.
int VN_dummyAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *)
{
    return 0;
}
int VN_dummyAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *)
{
    return 0;
}

// Overwrites the pointers without freeing anything, so a dictionary that already owns arrays must
// go through VN_attdictDispose instead.
void VN_attdictInit(VN_AttributeDict *atd)
{
    *atd = {};
    atd->changed = 1;
}

// Frees what the group owns, but not the group itself, which is an element of its parent's array.
// `attribs` holds only indexes, so the attributes are untouched and are freed by
// VN_attdictDispose.
static void disposeGroup(__VN_AttribGroup *group)
{
    for (int i = 0; i < group->nbSubs; ++i)
        disposeGroup(&group->subs[i]);
    free(group->subs);
    free(group->attribs);
    free(group->name);
    // The value list hangs on the condition and must be freed before it.
    if (group->cond)
        free(group->cond->values);
    free(group->cond);
}

void VN_attdictDispose(VN_AttributeDict *atd)
{
    for (int i = 0; i < atd->nbAttribs; ++i) {
        VN_Attribute &attrib = atd->attribs[i];
        for (int c = 0; c < attrib.nbFcvs; ++c)
            free(attrib.fcvNames[c]);
        free(attrib.fcvIds);
        free(attrib.fcvNames);
        free(attrib.name);
        free(attrib.description);
    }
    for (int i = 0; i < atd->nbGroups; ++i)
        disposeGroup(&atd->groups[i]);
    free(atd->attribs);
    free(atd->groups);
    free(atd->fcvIndex);

    // Leaves null pointers and zero counts behind, so the dictionary can be filled again, and a
    // second disposal finds nothing to free.
    VN_attdictInit(atd);
}

static void initGroup(__VN_AttribGroup *group, char *name, VN_AttribCond *cond, int type)
{
    *group = {};
    group->name = name;
    group->collapsed = 1;
    group->type = type;
    group->cond = cond;
    group->getValue = VN_dummyAttrGetValue;
    group->setValue = VN_dummyAttrSetValue;
}

void vn_attdictAddAttribGroup(VN_AttributeDict *atd, char *name, VN_AttribCond *cond, int type)
{
    if (!growArray(atd->groups, atd->nbGroups))
        return;

    __VN_AttribGroup *group = &atd->groups[atd->nbGroups];
    initGroup(group, name, cond, type);
    // Only the first group starts expanded. The count is still the old one here: 0 for the first
    // group gives 0, later ones give 1. Incrementing it earlier would collapse them all.
    group->collapsed = atd->nbGroups > 0;
    atd->nbGroups++;
    atd->changed = 1;
}

// The new group takes its type from the parent, so a whole tree has the kind given to its
// top-level group. The result points into the parent's array, and adding another sub-group to the
// same parent can move it.
__VN_AttribGroup *vn_attdictAddAttribSubGroup(__VN_AttribGroup *group, char *name, VN_AttribCond *cond)
{
    if (!group || !growArray(group->subs, group->nbSubs))
        return nullptr;

    __VN_AttribGroup *sub = &group->subs[group->nbSubs++];
    initGroup(sub, name, cond, group->type);
    return sub;
}

// The zeroed bound kinds equal VN_BOUND_NONE, so `min` and `max` have no effect until a kind is
// set as well.
void vn_attdictInitAttribute(VN_Attribute *attrib)
{
    *attrib = {};
    attrib->type = VN_TYP_FLOAT;
    attrib->minIncl = 1;
    attrib->maxIncl = 1;
}

// Earlier arrays of the attribute are not freed, so this is meant for one that has none yet. The
// names start as null, which VN_attdictDispose can pass to free() even if some are never filled
// in.
void vn_attdictAllocateFcurveArray(VN_Attribute *attrib, int count)
{
    attrib->nbFcvs = count;
    attrib->fcvIds = static_cast<int32_t *>(VN_malloc(count * sizeof *attrib->fcvIds));
    attrib->fcvNames = static_cast<char **>(VN_calloc(count, sizeof *attrib->fcvNames));
    std::fill_n(attrib->fcvIds, count, -1);
}

// The attribute goes into the dictionary's flat array, and the group notes only its index there,
// which stays right when the array moves. The copy is shallow: its texts and curve arrays now
// belong to the dictionary, and the caller must not free them.
void vn_attdictAddAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, const VN_Attribute *attrib)
{
    // Both arrays are grown before either count changes, so a failure leaves no attribute without
    // a group and no index without an attribute.
    if (!group || !growArray(atd->attribs, atd->nbAttribs) || !growArray(group->attribs, group->nbAttribs))
        return;

    atd->attribs[atd->nbAttribs] = *attrib;
    group->attribs[group->nbAttribs++] = atd->nbAttribs++;
    atd->changed = 1;
}

// `index` contains the path of the group, with `depth` entries. An attribute that lies too deep gets no path.
static void updateIndexes(VN_AttributeDict *atd, const __VN_AttribGroup &group, VN_AttGrpIndex index,
                          int depth)
{
    // A path has one entry for each group and one for the attribute. The third attribute in the
    // second sub-group of the first group is reached with depth 2 and gets path 0, 1, 2 and
    // nbLevels 3. At depth 7 the path array is full, and nbLevels 0 marks the attribute as
    // unreachable by path.
    index.nbLevels = depth <= maxDepth ? depth + 1 : 0;
    for (int i = 0; i < group.nbAttribs; ++i) {
        if (depth <= maxDepth)
            index.path[depth] = i;
        atd->attribs[group.attribs[i]].index = index;
    }

    for (int i = 0; i < group.nbSubs; ++i) {
        if (depth < maxDepth)
            index.path[depth] = i;
        // `index` is passed by value, so entries written further down do not show up in the paths
        // of the groups that follow.
        updateIndexes(atd, group.subs[i], index, depth + 1);
    }
}

// Paths are positions, not identities. Call this after building and before anything that uses an
// attribute's `index`, such as VN_attdictEvalCond or VN_attdictAttGrpGetAttrib.
void VN_attdictUpdateIndexes(VN_AttributeDict *atd)
{
    for (int i = 0; i < atd->nbGroups; ++i) {
        VN_AttGrpIndex index = {};
        index.path[0] = i;
        updateIndexes(atd, atd->groups[i], index, /*depth=*/1);
    }
}

__VN_AttribGroup *vn_attdictAttribSubGroupGetByName(__VN_AttribGroup *group, const char *name)
{
    if (!group || !name)
        return nullptr;
    if (strcmp(group->name, name) == 0)
        return group;

    for (int i = 0; i < group->nbSubs; ++i)
        if (__VN_AttribGroup *result = vn_attdictAttribSubGroupGetByName(&group->subs[i], name))
            return result;

    return nullptr;
}

// Each top-level group is searched with everything below it before the next one, so of several
// groups with the same name the first in this order wins.
__VN_AttribGroup *VN_attdictAttribGroupGetByName(VN_AttributeDict *atd, const char *name)
{
    for (int i = 0; atd && i < atd->nbGroups; ++i)
        if (__VN_AttribGroup *result = vn_attdictAttribSubGroupGetByName(&atd->groups[i], name))
            return result;

    return nullptr;
}

// The group at the end of a path, whose first name is in `groups`.
static __VN_AttribGroup *followPath(__VN_AttribGroup *groups, int count, std::string_view path)
{
    // For "module/effect" the first name is "module" and the search goes on with "effect" in its
    // sub-groups. Without a slash the whole text is the name, since substr() accepts npos as a
    // length.
    const size_t slash = path.find('/');
    for (int i = 0; i < count; ++i)
        if (path.substr(0, slash) == groups[i].name)
            return slash == path.npos ? &groups[i]
                                      : followPath(groups[i].subs, groups[i].nbSubs, path.substr(slash + 1));

    return nullptr;
}

__VN_AttribGroup *VN_attdictGetAttGrpByPath(VN_AttributeDict *atd, const char *path)
{
    return atd && path ? followPath(atd->groups, atd->nbGroups, path) : nullptr;
}

__VN_AttribGroup *VN_attdictGetAttSubGrpByPath(__VN_AttribGroup *group, const char *path)
{
    return group && path ? followPath(group->subs, group->nbSubs, path) : nullptr;
}

// Calls visit() for the groups on a path, from the outermost one on, while it returns true. Returns the innermost
// group, or null if the path is invalid or visit() returned false.
template <class Visit>
static __VN_AttribGroup *walkPath(VN_AttributeDict *atd, const VN_AttGrpIndex *index, Visit visit)
{
    // The upper limit, 7 levels, is the size of the path array. Level 0 belongs to attributes
    // without a path.
    if (!atd || !index || index->nbLevels < 1 || index->nbLevels > maxDepth + 1)
        return nullptr;

    __VN_AttribGroup *group = nullptr, *groups = atd->groups;
    int count = atd->nbGroups;
    // The last entry is the attribute's place and is not followed. With 3 levels the entries 0 and
    // 1 lead through the groups. A path with a single entry has no attribute, and that entry names
    // a top-level group.
    for (int level = 0; level == 0 || level < index->nbLevels - 1; ++level) {
        const int groupIndex = index->path[level];
        // Each entry is checked against the current count, so an outdated path beyond the end
        // gives null. visit() is asked before descending, so a refused group hides everything
        // below it.
        if (groupIndex < 0 || groupIndex >= count || !visit(&groups[groupIndex]))
            return nullptr;
        group = &groups[groupIndex];
        groups = group->subs;
        count = group->nbSubs;
    }

    return group;
}

__VN_AttribGroup *VN_attdictAttribGroupGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index)
{
    return walkPath(atd, index, [](const __VN_AttribGroup *) { return true; });
}

VN_Attribute *VN_attdictAttributeGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index)
{
    __VN_AttribGroup *group = VN_attdictAttribGroupGetByIndex(atd, index);
    return group ? VN_attdictAttGrpGetAttribute(atd, group, index->path[index->nbLevels - 1]) : nullptr;
}

VN_Attribute *VN_attdictAttributeGetByName(VN_AttributeDict *atd, const char *name)
{
    for (int i = 0; atd && name && i < atd->nbAttribs; ++i)
        if (strcmp(atd->attribs[i].name, name) == 0)
            return &atd->attribs[i];

    return nullptr;
}

int VN_attdictAttGrpGetNbAttributes(__VN_AttribGroup *group)
{
    return group ? group->nbAttribs : 0;
}

VN_Attribute *VN_attdictAttGrpGetAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, int i)
{
    return group && i >= 0 && i < group->nbAttribs ? &atd->attribs[group->attribs[i]] : nullptr;
}

// Steps on from the last path entry of `attrib`: an attribute at place 2 leads to place 3, and the
// range check in VN_attdictAttGrpGetAttribute ends the walk with null. `attrib` has to come from
// the same group, which is not checked.
VN_Attribute *VN_attdictAttGrpGetAttrib(VN_AttributeDict *atd, __VN_AttribGroup *group,
                                        const VN_Attribute *attrib)
{
    const int levels = attrib ? attrib->index.nbLevels : 0;
    const int next = levels > 0 ? attrib->index.path[levels - 1] + 1 : 0;
    // An attribute without a path has no known place. Null ends the walk here, where place 0 would
    // start it over again.
    return attrib && levels < 1 ? nullptr : VN_attdictAttGrpGetAttribute(atd, group, next);
}

int VN_attdictAttGrpGetNbAnimatableAttribs(VN_AttributeDict *atd, __VN_AttribGroup *group)
{
    int animatable = 0;
    // The comparison with 0 is needed because VN_attdictAttributeIsAnimatable returns the access
    // bit itself, 4, and not 1.
    for (int i = 0; group && i < group->nbAttribs; ++i)
        animatable += VN_attdictAttributeIsAnimatable(&atd->attribs[group->attribs[i]]) != 0;

    return animatable;
}

int VN_attdictCompareGrpIndex(const VN_AttGrpIndex *a, const VN_AttGrpIndex *b)
{
    // Only the entries in use are compared, as those behind them may hold anything. The clamp
    // keeps an invalid level count from reading beyond the arrays.
    return a && b && a->nbLevels == b->nbLevels && a->component == b->component &&
           std::equal(a->path, a->path + std::clamp(a->nbLevels, 0, maxDepth + 1), b->path);
}

void VN_attdictAttributeSetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int mode)
{
    if (VN_Attribute *attrib = VN_attdictAttributeGetByIndex(atd, index))
        attrib->access = mode;
}

int VN_attdictAttributeGetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int *mode)
{
    const VN_Attribute *attrib = VN_attdictAttributeGetByIndex(atd, index);
    if (!attrib || !mode)
        return 0;

    *mode = attrib->access;
    return 1;
}

int VN_attdictAttributeIsAnimatable(VN_Attribute *attrib)
{
    return attrib ? attrib->access & VN_ACCESS_ANIMATE : 0;
}

int VN_attdictAttribGetDefWidth(VN_AttributeDict *atd, const VN_AttGrpIndex *index)
{
    const VN_Attribute *attrib = VN_attdictAttributeGetByIndex(atd, index);
    switch (attrib ? attrib->type : 0) {
    case VN_TYP_FLOAT:
        return 7;
    case VN_TYP_BOOLEAN:
        return 3;
    case VN_TYP_ENUMERATED:
        return 5;
    case VN_TYP_INTEGER:
        return 6;
    case VN_TYP_STRING:
        return 15;
    default:
        return 10;
    }
}

// Clamps a value to the hard bounds; for integers only their whole part counts. Advisory bounds have no effect.
template <class Number>
static void clampTo(const VN_Attribute *attrib, Number &value)
{
    using Limits = std::numeric_limits<Number>;
    // Truncation is towards zero: with a hard minimum of 2.7 an integer 1 becomes 2, and 2 stays.
    // The bound is limited to the range of the type first, since converting a number outside it
    // would be undefined.
    auto bound = [](float written) {
        const double truncated = Limits::is_integer ? std::trunc(written) : written;
        return static_cast<Number>(std::clamp<double>(truncated, Limits::lowest(), Limits::max()));
    };

    if (attrib->minKind == VN_BOUND_HARD)
        value = std::max(value, bound(attrib->min));
    // The maximum is applied last, so it wins if the two bounds contradict each other.
    if (attrib->maxKind == VN_BOUND_HARD)
        value = std::min(value, bound(attrib->max));
}

int VN_attdictRangeAdjust(VN_Attribute *attrib, VN_AttributeValue *value)
{
    // Without bounds every value passes, even one that is no number. The result 0 therefore occurs
    // only if the attribute has a bound of some kind.
    if (attrib->minKind == VN_BOUND_NONE && attrib->maxKind == VN_BOUND_NONE)
        return 1;

    // The type of the value decides which field is clamped, not the type of the attribute, so the
    // caller must have set it.
    switch (value->type) {
    case VN_TYP_FLOAT:
        clampTo(attrib, value->value.f);
        return 1;
    case VN_TYP_DOUBLE:
        clampTo(attrib, value->value.d);
        return 1;
    case VN_TYP_INTEGER:
        clampTo(attrib, value->value.i);
        return 1;
    case VN_TYP_SHORT:
        clampTo(attrib, value->value.h);
        return 1;
    default:
        return 0;
    }
}

// Reads the attribute named by the condition from the element and looks for its enumerated id in
// the list. Whatever prevents this, such as an unknown attribute, a null element, a failing
// accessor or another value type, counts as not fulfilled, and so does an empty list.
int VN_attdictEvalCond(const VN_AttribCond *cond, const VN_ElemIdentity *elem)
{
    if (!cond)
        return 1;
    if (!elem || cond->attrib < 0 || cond->attrib >= VN_ATD.nbAttribs)
        return 0;

    VN_AttGrpIndex index = VN_ATD.attribs[cond->attrib].index;
    // The group is found without testing the conditions on its own path, so evaluating one
    // condition does not set off others.
    const __VN_AttribGroup *group = VN_attdictAttribGroupGetByIndex(&VN_ATD, &index);
    if (!group || !group->getValue)
        return 0;

    // The accessor takes pointers to non-const data, so it works on copies, and neither the
    // caller's element nor the stored path can change.
    VN_ElemIdentity identity = *elem;
    VN_AttributeValue value = {};
    if (!group->getValue(&identity, &index, &value) || value.type != VN_TYP_ENUMERATED)
        return 0;
    return std::find(cond->values, cond->values + cond->nbValues, value.value.pair[1]) !=
           cond->values + cond->nbValues;
}

__VN_AttribGroup *vn_attdictGroupOfElem(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index)
{
    if (!elem)
        return nullptr;

    // Conditions are tested from the outermost group inwards, and the first that fails ends the
    // walk. The attribute's place in the innermost group is not looked at.
    auto holds = [=](const __VN_AttribGroup *group) {
        return !group->cond || VN_attdictEvalCond(group->cond, elem) != 0;
    };
    return walkPath(&VN_ATD, index, holds);
}

int VN_attdictValidateAttr(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index)
{
    return vn_attdictGroupOfElem(elem, index) != nullptr;
}

// Groups are found by name at any depth, and names that the dictionary lacks are skipped. Call it
// once the groups exist, since a new group starts with the dummy accessors. Sub-groups do not
// inherit the functions: one that is not in the table keeps the dummies.
void VN_attdictSetFctsPointers(VN_AttributeDict *atd)
{
    using Accessor = int (*)(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
    static const struct {
        const char *group;
        Accessor get, set;
    } accessors[] = {
        {"General_Element", VN_generalAttrGetValue, VN_generalAttrSetValue},
        {"MODELS", VN_modelAttrGetValue, VN_modelAttrSetValue},
        {"Geometry", VN_geomAttrGetValue, VN_geomAttrSetValue},
        {"CtrlVertex", VN_ctrlVertxAttrGetValue, VN_ctrlVertxAttrSetValue},
        {"PtchInfo", VN_ptchAttrGetValue, VN_ptchAttrSetValue},
        {"SplineInfo", VN_splAttrGetValue, VN_splAttrSetValue},
        {"FaceInfo", VN_faceAttrGetValue, VN_faceAttrSetValue},
        {"PolygonInfo", VN_meshAttrGetValue, VN_meshAttrSetValue},
        {"CurveInfo", VN_crvAttrGetValue, VN_crvAttrSetValue},
        {"SurfaceInfo", VN_srfAttrGetValue, VN_srfAttrSetValue},
        {"MetaballInfo", VN_metaballAttrGetValue, VN_metaballAttrSetValue},
        {"MetaElement", VN_metaElementAttrGetValue, VN_metaElementAttrSetValue},
        {"PhysicalProps", VN_physicalAttrGetValue, VN_physicalAttrSetValue},
        {"BoundingBox", VN_bboxAttrGetValue, nullptr},
        {"ChainInfo", VN_chainAttrGetValue, VN_chainAttrSetValue},
        {"MATERIALS", VN_materialsAttrGetValue, VN_materialsAttrSetValue},
        {"TEXTURES2D", VN_texture2DAttrGetValue, VN_texture2DAttrSetValue},
        {"TEXTURES3D", VN_texture3DAttrGetValue, VN_texture3DAttrSetValue},
        {"CAMERAS", VN_camerasAttrGetValue, VN_camerasAttrSetValue},
        {"LIGHTS", VN_lightsAttrGetValue, VN_lightsAttrSetValue},
        {"Spot", VN_spotAttrGetValue, VN_spotAttrSetValue},
        {"Sun", VN_sunAttrGetValue, VN_sunAttrSetValue},
        {"WAVES", VN_wavesAttrGetValue, VN_wavesAttrSetValue},
        {"SCENES", VN_scenesAttrGetValue, VN_scenesAttrSetValue},
        {"Schematic", VN_schemAttrGetValue, VN_schemAttrSetValue},
        {"ANIMATION", VN_animAttrGetValue, VN_animAttrSetValue},
        {"FcvKey", VN_fcvkeyAttrGetValue, VN_fcvkeyAttrSetValue},
    };

    for (const auto &[name, get, set] : accessors)
        if (__VN_AttribGroup *group = VN_attdictAttribGroupGetByName(atd, name)) {
            // The setter of "BoundingBox" is null and replaces the dummy, so callers must test
            // setValue before they use it.
            group->getValue = get;
            group->setValue = set;
        }
}

static void dumpGroup(const VN_AttributeDict *atd, const __VN_AttribGroup &group, int index, int level)
{
    fprintf(stderr, "Attribute Group [%s] index(%d) lev(%d)\n", group.name, index, level);
    if (group.cond) {
        fprintf(stderr, "Condition ( attrib %d = ", group.cond->attrib);
        for (int i = 0; i < group.cond->nbValues; ++i)
            fprintf(stderr, "%d,", group.cond->values[i]);
        fprintf(stderr, " )\n");
    }
    fprintf(stderr, "-------------------------\n");

    for (int i = 0; i < group.nbAttribs; ++i) {
        const VN_Attribute &attrib = atd->attribs[group.attribs[i]];
        fprintf(stderr, "[");
        // Shows the stored path, which is empty for attributes without one, for example before
        // VN_attdictUpdateIndexes has run.
        for (int entry = 0; entry < attrib.index.nbLevels; ++entry)
            fprintf(stderr, "%d ", attrib.index.path[entry]);
        fprintf(stderr, "]\n%d) ATTRIB [%s] owner_id(%d)  att_id(%d) name[%s]\n", i,
                attrib.kind == VN_ATTRIB_OF_ELEMENT ? "Elem" : "Oper", attrib.owner, attrib.id, attrib.name);
        // Names of curves may be null, which %s does not accept, so an empty text stands in for
        // them.
        for (int c = 0; c < attrib.nbFcvs; ++c)
            fprintf(stderr, "\t\t%d) fcv id(%d) name[%s]\n", c, attrib.fcvIds[c],
                    attrib.fcvNames[c] ? attrib.fcvNames[c] : "");
    }
    for (int i = 0; i < group.nbSubs; ++i)
        dumpGroup(atd, group.subs[i], i, level + 1);
}

void VN_attdictDump(VN_AttributeDict *atd)
{
    fprintf(stderr, " Dictionary of Attributes :\n====================================\n");
    for (int i = 0; i < atd->nbGroups; ++i)
        dumpGroup(atd, atd->groups[i], i, /*level=*/0);
    fprintf(stderr, "====================================\n");
}
