// The files with the animation of a hierarchy: an animation file contains its function curves, a structure key file the
// current values of its parameters. Both begin with a list of the hierarchy's elements, followed by records that refer
// to an element by its number.

#include "core/database/hieranim.h"

#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/model/model.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/status.h"

static const int animationMagic = 0x5380F635, keyMagic = 0x5380F646;
static const uint16_t endOfStream = 99;

namespace
{
// The contents of one record in the file.
struct Track {
    int element; // index of the element in the hierarchy
    fcurve *curve;
    VN_HaStaticVal value; // used if there is no curve
    int relation = -1, occurrence = -1;
    int active = 1;
};

// The elements of a hierarchy and all records for them.
struct Hierarchy {
    std::vector<VN_TreeElem> tree;
    std::vector<Track> tracks;
};
} // namespace

static std::string_view fileName(const __VN_Elem *elem)
{
    return elem->listNode && elem->listNode->fullName ? elem->listNode->fullName : "";
}

// Sorts children by name. Their order in the dictionary may change by a load, but a scene that was only loaded must
// give the same file.
static std::vector<VN_TreeElem> inOrderOfNames(const std::vector<VN_TreeElem> &tree)
{
    std::vector<std::vector<int>> sons(tree.size());
    for (size_t i = 1; i < tree.size(); ++i)
        sons[size_t(tree[i].parent)].push_back(int(i));

    std::vector<VN_TreeElem> sorted, pending = {{tree[0].elem, -1}};
    std::vector<int> pendingIndexes = {0}; // indexes in the tree of the pending elements
    while (!pending.empty()) {
        std::vector<int> &next = sons[size_t(pendingIndexes.back())];
        std::ranges::stable_sort(next, {}, [&](int son) { return fileName(tree[size_t(son)].elem); });
        sorted.push_back(pending.back());
        pending.pop_back();
        pendingIndexes.pop_back();
        for (size_t i = next.size(); i-- > 0;) {
            pending.push_back({tree[size_t(next[i])].elem, int(sorted.size()) - 1});
            pendingIndexes.push_back(next[i]);
        }
    }
    return sorted;
}

// A model with its descendants, or an interest with its camera or light, since both may have curves.
static std::vector<VN_TreeElem> treeOf(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    if (chapter == chapters::models)
        return inOrderOfNames(vn_elemdictTree(dict, elem));

    std::vector<VN_TreeElem> tree = {{elem, -1}};
    for (const int relation : {VN_REL_CAMERA_PAIR, VN_REL_LIGHT_PAIR})
        for (__VN_Elem *other : vn_relationSources(dict, elem, VN_RELGR_TRANSFO, relation, chapter))
            tree.push_back({other, 0});
    return tree;
}

// --- curves

static fcurve *curveOf(VN_ElemDict *dict, int index)
{
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::animation, index);
    return vn_curveOf(elem);
}

// Relations from VN_REL_MOD_ANIMATION on lead to files, not to curves.
static void addParameterCurves(VN_ElemDict *dict, Hierarchy *out, int index)
{
    const VN_Relations &side = out->tree[index].elem->forward;
    for (int group = VN_RELGR_PARAM; group <= VN_RELGR_GEOM && group < side.nbGroups; ++group)
        for (const VN_ARelation &rel : vn_relations(side.groups[group])) {
            const bool isParameter = rel.chapter == chapters::animation && rel.id >= 0 &&
                                     rel.id < VN_REL_MOD_ANIMATION &&
                                     !(group == VN_RELGR_PARAM && rel.id == VN_REL_ACTIVATION_CURVE);
            if (isParameter)
                if (fcurve *curve = curveOf(dict, rel.elem))
                    out->tracks.push_back(
                        {.element = index, .curve = curve, .value = {}, .active = rel.active});
        }
}

// Adds curves that switch relations on and off. A reader identifies the relation by its index among those of the same
// type. An expression is identified by the parameter that it drives; its other relations, which lead to what it reads,
// share the curve.
static void addActivationCurves(VN_ElemDict *dict, Hierarchy *out, int index)
{
    const VN_Relations &side = out->tree[index].elem->forward;
    for (int group = 0; group < side.nbGroups; ++group) {
        const VN_ARelation *former = nullptr;
        int occurrence = 0;
        for (const VN_ARelation &rel : vn_relations(side.groups[group])) {
            occurrence = former && former->id == rel.id ? occurrence + 1 : 0;
            const bool sameExpression = occurrence > 0 && rel.id == VN_REL_EXPRESSION_LINK &&
                                        rel.serial != -1 && rel.serial == former->serial;
            former = &rel;
            fcurve *curve = rel.fcvElem >= 0 ? curveOf(dict, rel.fcvElem) : nullptr;
            if (!curve || sameExpression)
                continue;

            int identifier = occurrence;
            if (rel.id == VN_REL_EXPRESSION_LINK) {
                const auto *data = static_cast<VN_ExprRelData *>(rel.data);
                if (!data || data->fcvType == VN_FCV_CUSTOM_VALUE)
                    continue;
                identifier = data->fcvType;
            }
            out->tracks.push_back({.element = index,
                                   .curve = curve,
                                   .value = {},
                                   .relation = rel.id,
                                   .occurrence = identifier});
        }
    }
}

static Hierarchy curvesOf(VN_ElemDict *dict, int chapter, __VN_Elem *owner)
{
    Hierarchy result = {treeOf(dict, chapter, owner), {}};
    for (size_t i = 0; i < result.tree.size(); ++i) {
        addParameterCurves(dict, &result, static_cast<int>(i));
        addActivationCurves(dict, &result, static_cast<int>(i));
    }
    return result;
}

// --- static values

// The types of function curves that elements of this chapter may have.
static std::vector<int> parametersOf(int chapter)
{
    std::vector<int> types;
    for (int attribute = 0; attribute < VN_ATTR_STATIC; ++attribute) {
        const int first = VN_attdictGetFcurveFromAttId(&VN_ATD, attribute);
        int group;
        if (first < 0 || VN_reldictGetRelChapGrp(&VN_RD, attribute, &group) != chapter)
            continue;
        for (int i = 0; i < VN_attdictGetNbFcurvesForAttId(&VN_ATD, attribute); ++i)
            types.push_back(first + i);
    }
    return types;
}

static Hierarchy valuesOf(VN_ElemDict *dict, int chapter, __VN_Elem *owner)
{
    Hierarchy result = {treeOf(dict, chapter, owner), {}};
    const std::vector<int> types = parametersOf(chapter);
    for (size_t i = 0; i < result.tree.size(); ++i)
        for (const int type : types) {
            const VN_FcvAccessInfo access = {};
            VN_AttributeValue value = {};
            if (VN_edElementStaticValueGet(result.tree[i].elem, chapter, type, &access, &value,
                                           /*customName=*/nullptr))
                result.tracks.push_back({static_cast<int>(i), nullptr, {type, VN_getAttrValInFloat(&value)}});
        }
    return result;
}

// --- writing

// Records have only 16 bits for the number of an element. If the hierarchy is larger, the list only contains elements
// with records, and their ancestors.
static bool shortenList(Hierarchy *hierarchy)
{
    const size_t limit = INT16_MAX;
    if (hierarchy->tree.size() <= limit)
        return true;

    std::vector<int> number(hierarchy->tree.size(), -1);
    for (const Track &track : hierarchy->tracks)
        for (int i = track.element; i >= 0 && number[i] < 0; i = hierarchy->tree[i].parent)
            number[i] = 0;

    std::vector<VN_TreeElem> listed;
    for (size_t i = 0; i < number.size(); ++i)
        if (number[i] == 0 || i == 0) {
            const int parent = hierarchy->tree[i].parent;
            number[i] = static_cast<int>(listed.size());
            listed.push_back({hierarchy->tree[i].elem, parent < 0 ? -1 : number[parent]});
        }
    for (Track &track : hierarchy->tracks)
        track.element = number[track.element];
    hierarchy->tree = std::move(listed);
    return hierarchy->tree.size() <= limit;
}

static bool writeTrack(FILE *file, const Track &track)
{
    const int kind = track.curve ? VN_HIERITEM_CURVE : VN_HIERITEM_STATIC_VALUE;
    VN_HaStaticVal value = track.value;
    void *data = track.curve ? static_cast<void *>(track.curve) : &value;
    return VN_elemdictWriteAnimation(file, data, track.element, kind, track.relation, track.occurrence,
                                     track.active);
}

static bool writeTracks(FILE *file, VN_ElemDict *dict, VN_HierAnim *names, const std::vector<Track> &tracks)
{
    const char *chapter = VN_elemdictGetChapName(dict, names->chapid);
    vn_hieranimBinaryWrite(chapter ? chapter : "", names, file);
    for (const Track &track : tracks)
        if (!writeTrack(file, track))
            return false;
    return true;
}

static bool writeHierarchy(FILE *file, VN_ElemDict *dict, int chapter, Hierarchy hierarchy)
{
    if (!shortenList(&hierarchy))
        return false;

    VN_HierAnim names;
    VN_hieranimInit(&names, chapter);
    for (const VN_TreeElem &node : hierarchy.tree)
        VN_hieranimAddElem(&names, node.elem->listNode ? node.elem->listNode->fullName : "", node.parent);
    const bool isWritten = writeTracks(file, dict, &names, hierarchy.tracks);
    VN_hieranimDispose(&names);
    return isWritten;
}

// Animation that was loaded but belongs to no element of the scene is written with its own list of elements.
static bool writeOwnList(FILE *file, VN_ElemDict *dict, VN_HierAnim *anim)
{
    VN_HierAnim none = {0, nullptr, chapters::models};
    if (!anim)
        anim = &none;

    std::vector<Track> tracks;
    for (int i = 0; i < anim->nbElems; ++i)
        for (int item = 0; item < anim->elems[i].nbItems; ++item)
            if (anim->elems[i].kind[item] == VN_HIERITEM_CURVE && anim->elems[i].data[item])
                tracks.push_back({i, static_cast<fcurve *>(anim->elems[i].data[item]), {}});
    return writeTracks(file, dict, anim, tracks);
}

__VN_Elem *vn_animFileOwner(VN_ElemDict *dict, __VN_Elem *anim, int *chapter)
{
    int relation = 0;
    *chapter = chapters::animation;
    if (!VN_elemdictFindRangeRelatedElem(dict, anim, VN_BACKWARD, VN_RELGR_PARAM, VN_REL_MOD_ANIMATION,
                                         VN_REL_SHP_ANIMATION, /*chapter=*/-1, &relation, nullptr))
        return nullptr;
    return VN_elemdictFindRelatedElem(dict, anim, VN_BACKWARD, VN_RELGR_PARAM, relation, /*chapter=*/-1,
                                      chapter, nullptr);
}

static bool hasOwner(const __VN_Elem *file)
{
    for (VN_ARelation &relation : vn_relations(file->backward))
        if (vn_isAnimFileRelation(relation.id))
            return true;
    return false;
}

std::vector<__VN_Elem *> vn_looseAnimFiles(VN_ElemDict *dict)
{
    std::vector<__VN_Elem *> files;
    const VN_ElemList *list = vn_elemdictChapter(dict, chapters::animation);
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->hierLevel == 0 && elem->data && elem->listNode && !hasOwner(elem))
            files.push_back(elem);
    return files;
}

int vn_elemdictWriteAnimFile(VN_ElemDict *dict, const char *path, __VN_Elem *anim, __VN_Elem *owner,
                             int chapter)
{
    ElementOutput output(path, ".ani");
    FILE *file = output.file();
    if (!file || !VN_dbfileWriteBinHeader(file, VN_versionOutput, animationMagic))
        return 0;

    const bool isWritten = owner ? writeHierarchy(file, dict, chapter, curvesOf(dict, chapter, owner))
                                 : writeOwnList(file, dict, vn_animationOf(anim));
    if (VN_pipedFiles)
        BinaryWriter{file}.write<uint16_t>(endOfStream);
    return output.keep(!isWritten);
}

int VN_elemdictSaveHierStructKey(const char *path, VN_ElemDict *dict, VN_ElemList *, VN_DbInfo *, int chapter,
                                 __VN_Elem *elem)
{
    ElementOutput output(path, "");
    const bool isWritten = output.file() &&
                           VN_dbfileWriteBinHeader(output.file(), VN_versionOutput, keyMagic) &&
                           writeHierarchy(output.file(), dict, chapter, valuesOf(dict, chapter, elem));
    if (output.file() && output.keep(!isWritten))
        return 1;
    vn_printMessage(VN_SEVERITY_ERROR, "The structure keys %s could not be written.", path);
    return 0;
}

// --- names

void VN_elemdictCreateHierAnim(VN_ElemDict *dict, __VN_Elem *elem, VN_HierAnim *anim, int fullNames)
{
    const int top = VN_hieranimFindElemIndex(anim, elem->listNode->fullName);
    const std::vector<VN_TreeElem> tree = vn_elemdictTree(dict, elem);
    std::vector<int> indexes = {top};
    for (size_t i = 1; i < tree.size(); ++i) {
        const VN_DbListNode *node = tree[i].elem->listNode;
        indexes.push_back(
            VN_hieranimAddElem(anim, fullNames ? node->fullName : node->name, indexes[tree[i].parent]));
    }
}

void vn_elemdictSetNamesFromHierarchy(VN_ElemDict *dict, VN_ElemList *, __VN_Elem *elem, int chapter)
{
    for (const VN_TreeElem &node : treeOf(dict, chapter, elem)) {
        const char *name = node.elem->listNode ? node.elem->listNode->name : nullptr;
        const __VN_Model *model = vn_modelOf(node.elem, chapter);
        const bool hasName = model && model->name && name && strcmp(model->name, name) == 0;
        if (!hasName) // setting the same name would count as a change
            VN_edVantElemChangeName(node.elem, chapter, name);
    }
}
