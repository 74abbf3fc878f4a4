/*
 * Writes the description of a scene as text, with sections for elements, relations and
 * environment. describe() first decides which elements get a line and in which order, and the
 * section writers then share its result. Writing the element lines sets dscId, and the other
 * sections refer to elements by that number, so elements must be numbered first. relationsFrom
 * sorts the relations of a source chapter, and writePair turns them into one block for each pair
 * of chapters. The same writers serve saving to disk, a dump to stdout and a shorter text for
 * finding changes.
 */
#include "core/database/scenefile/description.h"

#include <errno.h>
#include <inttypes.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <initializer_list>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/known_files.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/unread_parts.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/latin.h"
#include "core/system/plain_numbers.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/tokens.h"

namespace
{

// ---- Pairs of related chapters, in the order of the file

struct Pairs {
    // An initializer_list doesn't own its elements. For the constant tables below, the arrays last
    // as long as the tables; a temporary Pairs must not be kept beyond the call that it is made
    // for.
    std::initializer_list<VN_ChapKind> sources, destinations; // from every source to every destination
    bool isPrinted = true;                                    // included when a description is printed
};

// Sources of the last relation blocks, in the order in which they are written.
constexpr VN_ChapKind shaderChapters[] = {
    VN_CHAP_MATERIAL_SHADERS,  VN_CHAP_VOLUME_SHADERS,    VN_CHAP_SHADOW_SHADERS,
    VN_CHAP_LIGHT_SHADERS,     VN_CHAP_TEXTURE2D_SHADERS, VN_CHAP_ENVIRON_SHADERS,
    VN_CHAP_TEXTURE3D_SHADERS, VN_CHAP_OUTPUT_SHADERS,    VN_CHAP_CAMERA_SHADERS};

// Apart from effectPairs and the relations from shaders to models and lights, only pairs in this
// table reach the file. Relations between two chapters that no row combines are dropped without a
// message, so a new kind of relation may need a new row.
constexpr Pairs pairs[] = {
    {{VN_CHAP_MODELS},
     {VN_CHAP_MODELS, VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES, VN_CHAP_MATERIALS,
      VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_WAVES, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS,
      VN_CHAP_ANIMATION}},
    {{VN_CHAP_MODELS}, {VN_CHAP_EXPRESSIONS}, false},
    {{VN_CHAP_CAMERAS}, {VN_CHAP_CAMERAS}},
    {{VN_CHAP_CAMERAS}, {VN_CHAP_LIGHTS}, false},
    {{VN_CHAP_CAMERAS}, {VN_CHAP_MODELS, VN_CHAP_ANIMATION}},
    {{VN_CHAP_CAMERAS}, {VN_CHAP_EXPRESSIONS}, false},
    {{VN_CHAP_LIGHTS}, {VN_CHAP_CAMERAS}, false},
    {{VN_CHAP_LIGHTS}, {VN_CHAP_LIGHTS, VN_CHAP_MODELS, VN_CHAP_ANIMATION}},
    {{VN_CHAP_LIGHTS}, {VN_CHAP_EXPRESSIONS}, false},
    {{VN_CHAP_WAVES}, {VN_CHAP_MODELS, VN_CHAP_ANIMATION}},
    {{VN_CHAP_WAVES}, {VN_CHAP_EXPRESSIONS}, false},
    {{VN_CHAP_MATERIALS}, {VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_ANIMATION}},
    {{VN_CHAP_MATERIALS}, {VN_CHAP_MATERIALS, VN_CHAP_EXPRESSIONS}, false},
    {{VN_CHAP_SCENES, VN_CHAP_LATTICES, VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_TEXTURES2D,
      VN_CHAP_TEXTURES3D},
     {VN_CHAP_ANIMATION}},
    {{VN_CHAP_SCENES, VN_CHAP_LATTICES, VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_TEXTURES2D,
      VN_CHAP_TEXTURES3D},
     {VN_CHAP_EXPRESSIONS},
     false},
    {{VN_CHAP_NSELECTIONS},
     {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D,
      VN_CHAP_TEXTURES3D, VN_CHAP_CLUSTERS, VN_CHAP_ANIMATION}},
    {{VN_CHAP_MATERIALS}, {VN_CHAP_MATERIAL_SHADERS, VN_CHAP_VOLUME_SHADERS, VN_CHAP_SHADOW_SHADERS}, false},
    {{VN_CHAP_LIGHTS}, {VN_CHAP_LIGHT_SHADERS}, false},
    {{VN_CHAP_TEXTURES2D}, {VN_CHAP_TEXTURE2D_SHADERS, VN_CHAP_ENVIRON_SHADERS}, false},
    {{VN_CHAP_TEXTURES3D}, {VN_CHAP_TEXTURE3D_SHADERS}, false},
    {{VN_CHAP_SCENES}, {VN_CHAP_OUTPUT_SHADERS, VN_CHAP_CAMERA_SHADERS, VN_CHAP_VOLUME_SHADERS}, false},
};

// Custom effects relate the objects that they change to those that they read. These pairs are only written if the icon
// of an effect belongs to an element of the source chapter.
constexpr Pairs effectPairs[] = {
    {{VN_CHAP_LIGHTS}, {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D}},
    {{VN_CHAP_MATERIALS}, {VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS}},
    {{VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D},
     {VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_CAMERAS,
      VN_CHAP_LIGHTS}},
    {{VN_CHAP_CAMERAS}, {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D}},
};

// Order of the blocks in the ENVIRONMENT section, to which writeAll appends shader chapters.
// vn_describeTies goes through the same chapters for colours and display states.
constexpr VN_ChapKind environmentChapters[] = {VN_CHAP_CAMERAS,     VN_CHAP_LIGHTS,     VN_CHAP_MODELS,
                                               VN_CHAP_MATERIALS,   VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D,
                                               VN_CHAP_NSELECTIONS, VN_CHAP_WAVES,      VN_CHAP_ANIMATION};

// ---- Data for all sections while a description is written

enum class Listed : char {
    // The values must stay in rising order, because isListed compares them with >=.
    no,      // deleted, not selected or left out by the save options
    unnamed, // belongs to the scene, but isn't in the list of elements
    yes      // is in the list, with the number in dscId
};

// A relation, identified by its source.
struct RelationIndex {
    // These are indices into the forward relations of the element, so they only hold while no
    // relation is added or removed.
    int elem, group, relation;
};

struct Description {
    FILE *file;
    VN_ElemDict *dict;
    VN_RelDict *rd;
    bool printsNames;                        // prints names for users instead of numbers
    std::vector<std::vector<Listed>> listed; // by chapter and element
    // The position in a chapter's list becomes the number in the file: if the list is 4, 9, 7,
    // element 7 is written as number 2.
    std::vector<std::vector<int>> lines;     // by chapter: elements in the order of the file
    // relations by source and destination chapter
    std::map<int, std::vector<std::vector<RelationIndex>>> relations;
};

// A kind isn't a chapter index; VN_cid translates one into the other.
bool isChapter(int chapter, std::initializer_list<VN_ChapKind> kinds)
{
    for (const VN_ChapKind kind : kinds)
        if (VN_cid.id[kind] == chapter)
            return true;
    return false;
}

// The line of a picture contains its path.
const char *lineName(int chapter, const __VN_Elem *elem)
{
    const VN_DbListNode *node = elem->listNode;
    return chapter == chapters::pictures ? node->subdir : node->fullName;
}

// In chapters without a hierarchy, only elements at the top have files.
bool hasHierarchy(int chapter)
{
    return isChapter(chapter, {VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS, VN_CHAP_EXPRESSIONS});
}

// Writes keywords and lines; each word is followed by a blank.
void put(FILE *file, const char *text)
{
    fputs(text, file);
}

void indent(FILE *file)
{
    put(file, "       ");
}

void openChapter(FILE *file, const char *chapter)
{
    fprintf(file, "    CHAPTER %s ", chapter);
}

void closeChapter(FILE *file)
{
    put(file, "    EndOfCHAPTER \n\n");
}

// The root of a hierarchy decides for all its parts, so a selection covers whole trees. An element
// whose hierRoot lies outside the list decides for itself.
bool isSelected(const VN_ElemList &list, const __VN_Elem *elem)
{
    const bool isInside = elem->hierRoot >= 0 && elem->hierRoot < list.nbElems;
    return (isInside ? list.elems[elem->hierRoot] : elem)->selected;
}

// Indices out of range give false instead of an error, since the ends of relations are passed in
// unchecked.
bool isListed(const Description &scene, int chapter, int elem, Listed atLeast)
{
    return chapter >= 0 && chapter < int(scene.listed.size()) && elem >= 0 &&
           elem < int(scene.listed[chapter].size()) && scene.listed[chapter][elem] >= atLeast;
}

// Relies on the marks that describe sets beforehand. An element that is rejected here for its
// level or its empty name stays `unnamed`, so it is still known to belong to the scene.
bool belongsToList(const Description &scene, int chapter, int i)
{
    const __VN_Elem *elem = scene.dict->chapters[chapter].elems[i];
    if (scene.listed[chapter][i] == Listed::no || (!hasHierarchy(chapter) && elem->hierLevel != 0))
        return false;
    const char *name = lineName(chapter, elem);
    return name && *name;
}

void chooseLines(Description &scene, int chapter)
{
    // The chapter's own order is restored afterwards, since views may display it.
    VN_ElemList *list = &scene.dict->chapters[chapter];
    // The sort works on the emptied pointer. The free at the end releases the array of the sort,
    // and only then does the destructor put the former pointer back. For streams and for scenes
    // nothing is sorted: the pointer stays null, free does nothing and elements keep the order of
    // the dictionary.
    const TemporaryValue shown(list->order, nullptr);
    if (!VN_pipedFiles && chapter != chapters::scenes)
        VN_elemlistSortChapterElements(list, chapter, VN_ELM_FULL_NAME, /*ascending=*/1, /*hierarchical=*/0);

    for (int i = 0; i < list->nbElems; ++i) {
        const int index = list->order ? list->order[i] : i;
        if (!belongsToList(scene, chapter, index))
            continue;
        scene.listed[chapter][index] = Listed::yes;
        scene.lines[chapter].push_back(index);
    }
    free(list->order);
}

// Elements that are passed over in the first loop keep Listed::no. numberedEnd later drops
// relations that lead to them, so a partial save doesn't refer to elements that it lacks.
Description describe(FILE *file, VN_ElemDict *dict, VN_RelDict *rd, bool selectedOnly = false,
                     bool printsNames = false)
{
    Description scene = {file, dict, rd, printsNames, {}, {}, {}};
    scene.lines.resize(dict->nbChapters);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        // The reference is only valid until the next emplace_back, so it must not be used outside
        // this pass of the loop.
        std::vector<Listed> &marks = scene.listed.emplace_back(list.nbElems, Listed::no);
        for (__VN_Elem *elem : vn_liveElements(list))
            if (elem->listNode && (!selectedOnly || isSelected(list, elem)) &&
                !vn_elemCheckRestrictedSave(dict, chapter, elem, /*deep=*/1))
                marks[elem->index] = Listed::unnamed;
    }
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        chooseLines(scene, chapter);
    return scene;
}

// ---- ELEMENTS

void writeElements(const Description &scene, int chapter)
{
    const std::vector<int> &lines = scene.lines[chapter];
    // Scenes get no block here and keep the dscId that they have.
    if (lines.empty() || chapter == chapters::scenes)
        return;

    const VN_ElemList &list = scene.dict->chapters[chapter];
    openChapter(scene.file, list.name);
    fprintf(scene.file, "NBELEM %zu     \n", lines.size());
    int number = 0;
    for (const int index : lines) {
        __VN_Elem *elem = list.elems[index];
        // The number is stored in the element itself and replaces the one from an earlier load or
        // save. Relations and environment lines print it from there.
        elem->dscId = number++;
        const bool isRoot = hasHierarchy(chapter) && elem->hierLevel == 0;
        indent(scene.file);
        put(scene.file, lineName(chapter, elem));
        put(scene.file, isRoot ? " ROOT ; \n" : " ; \n");
    }
    closeChapter(scene.file);
}

// ---- RELATIONS

// The relations that start in a chapter, sorted by the chapter at the other end. The elements are in the order of the
// file, not of the dictionary, so that loading and saving a scene gives the same description again.
const std::vector<std::vector<RelationIndex>> &relationsFrom(Description &scene, int chapter)
{
    // The map is a cache: many pairs have the same source, but its relations are only sorted on
    // the first request. Entries of a std::map don't move, so a returned reference stays valid
    // when other chapters are added.
    const auto [entry, isNew] = scene.relations.try_emplace(chapter);
    std::vector<std::vector<RelationIndex>> &byChapter = entry->second;
    if (!isNew)
        return byChapter;

    byChapter.resize(scene.dict->nbChapters);
    const VN_ElemList &list = scene.dict->chapters[chapter];
    // Only elements with a line are visited, so relations that start at an unnamed element aren't
    // written.
    for (const int i : scene.lines[chapter]) {
        const VN_Relations &side = list.elems[i]->forward;
        for (int group = 0; group < side.nbGroups; ++group)
            for (int r = 0; r < side.groups[group].nbRels; ++r) {
                const int other = side.groups[group].rels[r]->chapter;
                // A relation with an invalid chapter at its other end would be out of range in
                // byChapter, so it is left out.
                if (other >= 0 && other < scene.dict->nbChapters)
                    byChapter[other].push_back({i, group, r});
            }
    }
    return byChapter;
}

// Relations that form one unit follow each other in their group and share a serial number. The first one that leads to
// the chapter of its type has a line, which contains the others.
bool isCompound(int id)
{
    return id == VN_REL_EXPRESSION_LINK || id == VN_REL_CLUSTER_CENTRE || id == VN_REL_CLUSTER_CENTRE_MATRIX;
}

bool belongTogether(const VN_ARelation *a, const VN_ARelation *b)
{
    return a->id == b->id && a->serial == b->serial;
}

bool isWithinLine(const VN_RelList &group, int r)
{
    const VN_ARelation *rel = group.rels[r];
    if (!isCompound(rel->id) || rel->serial < 0) // relations of old scenes have no serial numbers
        return false;
    // Looks back through the unit for a relation to the same chapter. If three links with the same
    // serial number lead to expressions, models and expressions, the third finds the first and is
    // within its line, while the first finds none.
    for (int i = r - 1; i >= 0 && belongTogether(group.rels[i], rel); --i)
        if (group.rels[i]->chapter == rel->chapter)
            return true;
    return false;
}

// In a unit of expression links, one that leads to another chapter than expressions has no line of
// its own either; writeFollowing adds it to the line of the first.
bool hasLine(const VN_RelList &group, int r)
{
    const VN_ARelation *rel = group.rels[r];
    if (rel->id == VN_REL_EXPRESSION_LINK)
        return rel->chapter == chapters::expressions && !isWithinLine(group, r);
    if (rel->id == VN_REL_CLUSTER_CENTRE || rel->id == VN_REL_CLUSTER_CENTRE_MATRIX)
        return rel->chapter == chapters::models && !isWithinLine(group, r);
    if (rel->chapter == chapters::animation) // all others are created again from the animation files
        return rel->id == VN_REL_SELECTION_MEMBER || vn_isAnimFileRelation(rel->id);
    return true;
}

// The element whose number is written for the other end. For a function curve, which has no number, it is its file.
const __VN_Elem *numberedEnd(const Description &scene, const VN_ARelation *rel)
{
    // The end itself may be `unnamed`, as a curve is, but the element that gives its number must
    // have a line. Null tells the caller to leave the relation out.
    if (!isListed(scene, rel->chapter, rel->elem, Listed::unnamed))
        return nullptr;
    const VN_ElemList &list = scene.dict->chapters[rel->chapter];
    const bool isCurve = rel->id == VN_REL_SELECTION_MEMBER && rel->chapter == chapters::animation;
    const int index = isCurve ? list.elems[rel->elem]->hierRoot : rel->elem;
    return isListed(scene, rel->chapter, index, Listed::yes) ? list.elems[index] : nullptr;
}

// The rules of an operator are numbered by argument, and for each argument by result.
int operatorRule(VN_RelDict *rd, const VN_CustomRelData &data)
{
    const int first = VN_reldictGetRelIndexFromName(rd, data.moduleName, data.effectName);
    // Both lines count from 1. With 3 results for each argument, the second argument and the first
    // result give (2 - 1) * 3 + 1 = 4.
    return (data.argLine - 1) * VN_reldictGetNbRes(rd, first) + data.resLine;
}

int ruleNumber(const Description &scene, int chapter, const __VN_Elem *elem, int group, int r)
{
    const VN_RelList &list = elem->forward.groups[group];
    const VN_ARelation *rel = list.rels[r];
    if (rel->id != VN_REL_CUSTOM_EFFECT)
        return vn_reldictGetRelSub(scene.rd, rel->id, chapter, rel->chapter, group, rel->group, nullptr);
    if (rel->data)
        return operatorRule(scene.rd, *static_cast<const VN_CustomRelData *>(rel->data));

    // The relations of an effect's icon are numbered by the objects that it reads.
    const __VN_Model *model = vn_modelOf(elem, chapter);
    if (model && model->role == VN_ALGO_CUS_ICON) {
        int count = 0;
        // The count includes r itself, so numbers start at 1. If relations 0 and 2 are custom
        // effects and 1 isn't, relation 2 gets the number 2.
        for (int i = 0; i <= r; ++i)
            count += list.rels[i]->id == VN_REL_CUSTOM_EFFECT;
        return count;
    }
    vn_printMessage(VN_SEVERITY_WARNING, "Relation derived from custom operator has no reldata");
    return 1;
}

void writeData(const Description &scene, int chapter, __VN_Elem *elem, VN_ARelation *rel)
{
    if (rel->id == VN_REL_CUSTOM_EFFECT && rel->data) {
        auto *data = static_cast<VN_CustomRelData *>(rel->data);
        // The data refers to the icon by its index in the dictionary, while the file uses numbers.
        // The number must therefore be set before the data is written; -1 stands for no icon.
        const __VN_Elem *icon = VN_elemdictGetElem(scene.dict, chapters::models, data->iconElem);
        VN_cusRelDataSetDscId(data, icon ? icon->dscId : -1);
    }
    // Storing is only tried if the relation has no data yet. If that returns 0, the line goes on
    // without data.
    if (rel->data || VN_elemdictStoreRelationData(chapter, elem, rel))
        VN_elemdictWriteRelationData(scene.file, chapter, rel);
}

void writeFollowing(const Description &scene, const VN_RelList &group, int r)
{
    put(scene.file, "\n       SUBREL \n");
    const VN_ARelation *first = group.rels[r];
    for (int i = r + 1; i < group.nbRels && belongTogether(group.rels[i], first); ++i) {
        VN_ARelation *rel = group.rels[i];
        // Without serial numbers, neighbouring units look like a single one, so another relation
        // to the first one's chapter marks the next unit. For expressions, models, models,
        // expressions, the first line contains both models and ends there. This must agree with
        // isWithinLine, which lets the fourth relation have its own line.
        if (first->serial < 0 && rel->chapter == first->chapter)
            break; // the next relation has its own line
        // An end that isn't saved is skipped, but the rest of the unit is still written.
        const __VN_Elem *end = numberedEnd(scene, rel);
        if (!end)
            continue;
        indent(scene.file);
        fprintf(scene.file, "CHAP %s ELEM %d ", scene.dict->chapters[rel->chapter].name, end->dscId);
        VN_elemdictWriteRelationData(scene.file, chapters::models, rel);
        put(scene.file, "; \n");
    }
    put(scene.file, "       EndOfSUBREL ");
}

void writeRelation(const Description &scene, int chapter, const RelationIndex &relationIndex,
                   const __VN_Elem *end)
{
    __VN_Elem *elem = scene.dict->chapters[chapter].elems[relationIndex.elem];
    const VN_RelList &group = elem->forward.groups[relationIndex.group];
    VN_ARelation *rel = group.rels[relationIndex.relation];
    const bool isCurve = rel->id == VN_REL_SELECTION_MEMBER && rel->chapter == chapters::animation;

    indent(scene.file);
    // For a curve, `end` is its animation file, whose name wouldn't tell which curve is meant, so
    // numbers are written even in a printed description.
    if (scene.printsNames && !isCurve) {
        fprintf(scene.file, "%s %s %s ", elem->listNode->fullName, end->listNode->fullName,
                VN_reldictGetRelName(scene.rd, rel->id));
    } else {
        vn_writeInt(scene.file, elem->dscId);
        vn_writeInt(scene.file, end->dscId);
        vn_writeInt(scene.file, rel->id);
    }

    const int rule = ruleNumber(scene, chapter, elem, relationIndex.group, relationIndex.relation);
    if (!rel->active)
        put(scene.file, "NOTACT ");
    // Rule 1 isn't written, so a line without a number stands for it. Data only follows for rule
    // 1, except that custom effects may have it with any rule.
    if (rule > 1)
        vn_writeInt(scene.file, rule);
    if (rule == 1 || rel->id == VN_REL_CUSTOM_EFFECT)
        writeData(scene, chapter, elem, rel);

    if (rel->id == VN_REL_SHADER_REFERENCE)
        vn_writeInt(scene.file, rel->serial);
    else if (isCompound(rel->id))
        writeFollowing(scene, group, relationIndex.relation);
    else if (isCurve)
        VN_nselWriteSpecialRelationData(scene.file, scene.dict, rel);
    put(scene.file, "; \n");
}

void writePair(Description &scene, int source, int dest)
{
    // The heading waits for the first relation that is really written, so a pair without one
    // leaves no empty block.
    bool isOpen = false;
    const VN_ElemList &list = scene.dict->chapters[source];
    for (const RelationIndex &relationIndex : relationsFrom(scene, source)[dest]) {
        const VN_RelList &group = list.elems[relationIndex.elem]->forward.groups[relationIndex.group];
        if (!hasLine(group, relationIndex.relation))
            continue;
        const __VN_Elem *end = numberedEnd(scene, group.rels[relationIndex.relation]);
        if (!end)
            continue;
        if (!isOpen)
            fprintf(scene.file, "    CHAPTER %s CHAPTER %s \n", list.name, scene.dict->chapters[dest].name);
        isOpen = true;
        writeRelation(scene, source, relationIndex, end);
    }
    if (isOpen)
        closeChapter(scene.file);
}

// `only`: writes only pairs with this chapter; -1: all.
void writePairs(Description &scene, const Pairs &row, int only = -1)
{
    for (const VN_ChapKind source : row.sources)
        for (const VN_ChapKind dest : row.destinations)
            if (only == -1 || VN_cid.id[source] == only || VN_cid.id[dest] == only)
                writePair(scene, VN_cid.id[source], VN_cid.id[dest]);
}

// Marks the chapters that have elements with icons of custom effects.
std::vector<char> chaptersWithEffects(const Description &scene)
{
    std::vector<char> marks(scene.dict->nbChapters);
    const VN_ElemList &models = scene.dict->chapters[chapters::models];
    for (__VN_Elem *elem : vn_liveElements(models)) {
        const __VN_Model *model = vn_modelOf(elem);
        if (!model || model->role != VN_ALGO_CUS_ICON)
            continue;
        // The backward relations of an icon give the chapters of the elements that lead to it,
        // which are the possible sources in effectPairs.
        const VN_Relations &side = elem->backward;
        for (VN_ARelation &relation : vn_relations(side))
            if (const int other = relation.chapter; other >= 0 && other < int(marks.size()))
                marks[other] = 1;
    }
    return marks;
}

void writeRelations(Description &scene)
{
    put(scene.file, "RELATIONS \n");
    for (const Pairs &row : pairs)
        writePairs(scene, row);

    // None of the effect pairs occurs in `pairs`, which keeps a relation from getting two lines. A
    // pair that is added to one table must not be in the other.
    const std::vector<char> marked = chaptersWithEffects(scene);
    for (const Pairs &row : effectPairs)
        for (const VN_ChapKind source : row.sources)
            if (marked[VN_cid.id[source]])
                writePairs(scene, {{source}, row.destinations});

    // The destination is the outer loop, so the blocks that lead to models come first for all
    // shader chapters, followed by those that lead to lights.
    for (const VN_ChapKind dest : {VN_CHAP_MODELS, VN_CHAP_LIGHTS})
        for (const VN_ChapKind source : shaderChapters)
            writePair(scene, VN_cid.id[source], VN_cid.id[dest]);
    put(scene.file, "EndOfRELATIONS \n\n\n");
}

// ---- ENVIRONMENT

// The model's file only contains how the chain bends. It may not reach its goal in this frame, or formulas add to it.
void storeGoal(__VN_Elem *elem, __VN_Model *model)
{
    // Only this flag decides whether a goal is saved. If it is 0, writeEnvironmentLine ignores the
    // numbers that are stored next, since storeGoal is only called for models that the scene
    // doesn't place.
    elem->hasSrt = vn_invKinUsersAxes(model) ? vn_srtIsGoal : 0;
    const VN_Vector goal = vn_goalOf(model);
    memcpy(elem->srt, &goal, sizeof goal);
}

void writeEnvironmentLine(FILE *file, __VN_Elem *elem, bool placed)
{
    indent(file);
    vn_writeInt(file, elem->dscId);
    put(file, "SCHEM ");
    vn_writeFloat(file, elem->schemX);
    vn_writeFloat(file, elem->schemY);
    vn_writeInt(file, elem->schemHidden);
    if (elem->schemFlags & VN_SCHEM_USER_PLACED)
        put(file, "USR ");
    VN_dbWriteElementWireColor(elem, file);
    VN_dbWriteElementDisplay(elem, file);
    const bool isGoal = elem->hasSrt == vn_srtIsGoal;
    // A goal takes 3 numbers and a full placement 9. The goal doesn't depend on `placed`, because
    // storeGoal sets it for exactly those models that aren't placed by the scene.
    if (isGoal || (placed && elem->hasSrt)) {
        put(file, isGoal ? "GOAL " : "SRT ");
        for (const float value : std::span(elem->srt, isGoal ? 3 : 9))
            vn_writeFloat(file, value + 0.0f); // makes zeros positive
    }
    // A digest of 0 means that noteSharedFiles noted no shared file, so the word is left out.
    if (isGoal && elem->sharedFileDigest != 0)
        fprintf(file, "SHARED %" PRIx64 " ", elem->sharedFileDigest);
    put(file, "; \n");
}

void writeEnvironment(const Description &scene, int chapter)
{
    if (scene.lines[chapter].empty())
        return;

    const VN_ElemList &list = scene.dict->chapters[chapter];
    openChapter(scene.file, list.name);
    put(scene.file, "\n");
    for (const int i : scene.lines[chapter]) {
        __VN_Elem *elem = list.elems[i];
        // Outside the chapter of models, `placed` is false, so other elements get no SRT entry
        // even if hasSrt is set.
        const bool isModel = chapter == chapters::models, placed = isModel && vn_isPlacedByScene(elem);
        if (isModel && !placed && elem->data) // if the model's file is missing, its former goal stays
            storeGoal(elem, vn_modelOf(elem));
        writeEnvironmentLine(scene.file, elem, placed);
    }
    closeChapter(scene.file);
}

void writeAll(Description &scene)
{
    VN_elemdictSortChapNames(scene.dict);

    put(scene.file, "ELEMENTS \n");
    for (int i = 0; i < scene.dict->nbChapters; ++i)
        writeElements(scene, scene.dict->chapterOrder[i]);
    put(scene.file, "EndOfELEMENTS \n\n\n");

    writeRelations(scene);

    put(scene.file, "ENVIRONMENT \n");
    for (const VN_ChapKind kind : environmentChapters)
        writeEnvironment(scene, VN_cid.id[kind]);
    // The loop relies on these shader kinds being neighbours in the enum. A kind that is inserted
    // between the first and the last gets an environment block as well.
    for (int kind = VN_CHAP_MATERIAL_SHADERS; kind <= VN_CHAP_ENVIRON_SHADERS; ++kind)
        writeEnvironment(scene, VN_cid.id[kind]);
    VN_dbWritePlayControlInfo(scene.file);
    put(scene.file, "EndOfENVIRONMENT \n");
}

// --- finding changes

// Whether curves switch the visibility of an element, or that of one of its ancestors.
bool isVisibilityAnimated(const Description &scene, int chapter, const __VN_Elem *elem)
{
    const auto isDriven = [](const __VN_Elem *node) {
        const VN_Relations &side = node->forward;
        // An element may have fewer groups, so the count must be checked before the group is
        // accessed.
        if (side.nbGroups > VN_RELGR_PARAM)
            for (const VN_ARelation &rel : vn_relations(side.groups[VN_RELGR_PARAM]))
                if (rel.id >= VN_ATTR_NODE_VISIBLE && rel.id <= VN_ATTR_BRANCH_MATTE)
                    return true;
        return false;
    };
    // Without model data there is no father to follow, so only the element's own curves count.
    // Otherwise the walk begins with the element's model and goes up to the top, and models with a
    // negative `elem` are passed over because they have no entry in the dictionary.
    if (chapter != chapters::models || !elem->data)
        return isDriven(elem);
    for (const __VN_Model *model = vn_modelOf(elem); model; model = model->father)
        if (model->elem >= 0 && isDriven(scene.dict->chapters[chapters::models].elems[model->elem]))
            return true;
    return false;
}

void writeLooks(const Description &scene, int chapter)
{
    const PlainNumbers plain;
    for (const int i : scene.lines[chapter]) {
        __VN_Elem *elem = scene.dict->chapters[chapter].elems[i];
        // The element first takes over the present state of its node, so that a change made there
        // appears in the text.
        if (const __VN_GrafNode *node = elem->grafNode) {
            elem->dispState = node->display;
            elem->colour = node->colour;
        }
        if (elem->schemFlags & VN_SCHEM_USER_PLACED)
            fprintf(scene.file, "%d %g %g ", elem->dscId, elem->schemX, elem->schemY);
        VN_dbWriteElementWireColor(elem, scene.file);
        // A state that curves switch is left out, as it could differ between frames although
        // nobody changed the scene.
        if (elem->dispState != VN_SHOW_VISIBLE && !isVisibilityAnimated(scene, chapter, elem))
            fprintf(scene.file, "%d DISPLAY %d ", elem->dscId, elem->dispState);
    }
}

// Notes the present files of shared chains, since other scenes may replace them by files with another pose.
void noteSharedFiles(VN_DbInfo *db, VN_ElemDict *dict)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    VN_dbSetChapter(db, models.name);
    VN_dbfilepathBuild(db);
    std::map<int, uint64_t> digests; // by root
    for (__VN_Elem *elem : vn_liveElements(models)) {
        if (!elem->data || !vn_invKinUsersAxes(vn_modelOf(elem)))
            continue;
        // Reset before the other checks, so that a chain that is no longer shared, or one that
        // goes into a stream, doesn't keep an old digest.
        elem->sharedFileDigest = 0;
        const __VN_Elem *root =
            elem->shared ? vn_elemdictLiveElem(dict, chapters::models, elem->hierRoot) : nullptr;
        if (!root || VN_pipedFiles)
            continue;
        // Elements with the same root share its file, so the digest is only calculated for the
        // first of them.
        const auto [entry, isNew] = digests.try_emplace(root->index);
        if (isNew)
            entry->second = vn_fileDigest(ElementPath(db, chapters::models, root->listNode).full);
        elem->sharedFileDigest = entry->second;
    }
}

// Clears the marks whose information is now in the description.
void clearMarks(const Description &scene, __VN_Elem *sceneElem)
{
    sceneElem->isNew = VN_ELEM_SETTLED;
    sceneElem->dirty = 0;
    sceneElem->selected = 0;

    const VN_ElemDict &dict = *scene.dict;
    // Selections are cleared for all elements, even those without a line. hasSrt is only cleared
    // for models that have one, since their placement or goal has just been written.
    for (int chapter = 0; chapter < dict.nbChapters; ++chapter)
        for (int i = 0; i < dict.chapters[chapter].nbElems; ++i)
            dict.chapters[chapter].elems[i]->selected = 0;
    for (const int i : scene.lines[chapters::models])
        dict.chapters[chapters::models].elems[i]->hasSrt = 0;
}

} // namespace

int VN_dbWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, __VN_Elem *scene, int,
                              int selectedOnly)
{
    vn_schematicUpdate();
    // The optional keeps this object until the function returns, so it covers choosing the lines,
    // writing them and putting the file in place. Declaring it inside the `if` would end it too
    // early.
    std::optional<vn_WithUnreadParts> unread;
    if (!VN_pipedFiles) // the reader of a stream doesn't have these files
        unread.emplace(dict, db);
    noteSharedFiles(db, dict);
    // Must come after noteSharedFiles, which leaves db at the chapter of models; curChapPath would
    // otherwise not lead to the scenes.
    VN_dbSetChapter(db, dict->chapters[chapters::scenes].name);
    VN_dbfilepathBuild(db);
    const std::string path = VN_diskPath(
        std::string(db->curChapPath) + scene->listNode->subdir + scene->listNode->fullName, ".dsc");
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s.dsc", path.c_str());

    ElementOutput output(path.c_str(), ".dsc");
    if (output.file()) {
        VN_dbfileWriteAscHeader(output.file(), VN_versionOutput,
                                VN_chapInfoFromChapId(chapters::scenes)->tag);
        Description description = describe(output.file(), dict, rd, selectedOnly);
        writeAll(description);
        // Marks are cleared only once the file is kept. After a failure, the scene and its
        // elements still have theirs, and the function returns 0.
        if (output.keepOnDisk()) {
            clearMarks(description, scene);
            return 1;
        }
    }

    // This point is reached if the file couldn't be opened or couldn't be kept. The caller gets 0
    // in both cases, even if no message appears.
    if (errno != EEXIST) // another process has just created it, so the next version is used
        vn_printMessage(VN_SEVERITY_ERROR, "The scene description %s.dsc could not be written.",
                        path.c_str());
    return 0;
}

// The text has names, relations and looks, so a change in one of these can be found by comparing
// it with an earlier text. There are no headings for elements or environment, and the play control
// isn't included.
void vn_describeTies(FILE *file, VN_ElemDict *dict)
{
    Description scene = describe(file, dict, &VN_RD);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        // Names in these chapters are set by each save, or exist only during a save.
        const bool isSettled = isChapter(
            chapter, {VN_CHAP_SCENES, VN_CHAP_PICTURES, VN_CHAP_RENDER_PICTURES, VN_CHAP_SETUP_VANT,
                      VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK, VN_CHAP_EXPRESSIONS, VN_CHAP_ANIMATION});
        int number = 0;
        for (const int i : scene.lines[chapter]) {
            __VN_Elem *elem = dict->chapters[chapter].elems[i];
            // Elements are numbered in every chapter, even where names are left out below, because
            // writeRelations and writeLooks print these numbers.
            elem->dscId = number++;
            // A model that gets another index changes the text. For other chapters 0 is written,
            // so a new index alone goes unnoticed as long as the order of the lines is the same.
            if (!isSettled)
                // Only models keep their index
                fprintf(file, "%s %d\n", elem->listNode->fullName, chapter == chapters::models ? i : 0);
        }
    }
    writeRelations(scene);
    for (const VN_ChapKind kind : environmentChapters)
        writeLooks(scene, VN_cid.id[kind]);
}

// Chapter -1 stands for all. With a single chapter, only its elements are listed, but relations
// are printed if it is at either end. Pairs of effects, and those from shaders to models and
// lights, aren't printed.
void VN_dbDescriptionFileDump(VN_ElemDict *dict, VN_RelDict *rd, int chapter, int withRelations,
                              int selectedOnly)
{
    Description scene = describe(stdout, dict, rd, selectedOnly, /*printsNames=*/true);

    put(stdout, "ELEMENTS \n");
    // Goes by chapter index, not by chapterOrder as a saved file does. The numbers in dscId are
    // replaced here too, although nothing is saved.
    for (int i = 0; i < dict->nbChapters; ++i)
        if (chapter == -1 || chapter == i)
            writeElements(scene, i);
    put(stdout, "EndOfELEMENTS \n\n\n");
    if (!withRelations)
        return;

    put(stdout, "RELATIONS \n");
    for (const Pairs &row : pairs)
        if (row.isPrinted)
            writePairs(scene, row, chapter);
    put(stdout, "EndOfRELATIONS \n\n\n");
}
