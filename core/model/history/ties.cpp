#include "core/model/history/ties.h"

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <set>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/reconnect.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/model.h"
#include "core/system/tokens.h"

using namespace history;

__VN_Elem *Ties::End::find() const
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, index);
    return elem && elem->data == object ? elem : VN_elemdictGetElemFromData(dict, chapter, object, nullptr);
}

// ---- Taking down

// Its data in the words of a scene's description, with which the settings of deformations go that lie in the models
static std::string textOf(int chapter, __VN_Elem *elem, VN_ARelation *rel)
{
    VN_elemdictStoreRelationData(chapter, elem, rel);
    char *text = nullptr;
    size_t size = 0;
    if (FILE *file = open_memstream(&text, &size)) {
        VN_elemdictWriteRelationData(file, chapter, rel);
        fclose(file);
    }
    std::string data(text ? text : "", size);
    free(text);
    return data;
}

// Others are made anew with the objects, or belong to what isn't brought back.
static bool isTie(const VN_ARelation *rel)
{
    switch (rel->id) {
    case VN_REL_PARENT_LINK:
    case VN_REL_MODEL_CLUSTER:
    case VN_REL_SHAPE_ANIMATION:
    case VN_REL_NODE_LATTICE:
    case VN_REL_BRANCH_LATTICE:
    case VN_REL_LIGHT_PAIR:
    case VN_REL_SHADER_INSTANCE:
    case VN_REL_SHADER_REFERENCE:
    case VN_REL_CUSTOM_EFFECT:
    case VN_REL_EXPRESSION_LINK:
        return false;
    default:
        return rel->chapter != VN_cid.id[VN_CHAP_ANIMATION] && !vn_isAnimFileRelation(rel->id);
    }
}

Ties::File::File(const __VN_Elem *elem)
    : names(elem ? elem->listNode : nullptr), isNew(elem ? elem->isNew : VN_ELEM_MADE)
{
}

void Ties::File::restore(__VN_Elem *elem) const
{
    VN_DbListNode *node = elem ? elem->listNode : nullptr;
    if (!node || isNew == VN_ELEM_MADE || elem->isNew != VN_ELEM_MADE || !names.hasName(node))
        return;
    names.giveBack(node);
    elem->isNew = isNew;
}

static __VN_Elem *animationFileOf(int curve)
{
    const int animation = VN_cid.id[VN_CHAP_ANIMATION];
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), animation, curve);
    return elem ? vn_elemdictLiveElem(vn_currentDict(), animation, elem->hierRoot) : nullptr;
}

void Ties::collectCurves(__VN_Elem *elem, int chapter, int relation)
{
    eachCurve(elem, [&](const VN_ARelation &rel, const fcurve *curve) {
        if (relation < 0 || rel.id == relation)
            curves.push_back(
                {{chapter, elem->index, elem->data}, CurveCopy(curve), File(animationFileOf(rel.elem))});
    });
}

// The source's copy of a relation. Types with several rules join the same two several times, in other groups.
static VN_ARelation *findRelation(const __VN_Elem *from, int fromGroup, const __VN_Elem *to, int toChapter,
                                  int toGroup, int id, int serial)
{
    const VN_RelList *list = fromGroup < from->forward.nbGroups ? &from->forward.groups[fromGroup] : nullptr;
    for (int i = 0; list && i < list->nbRels; ++i) {
        VN_ARelation *rel = list->rels[i];
        if (rel->id == id && rel->chapter == toChapter && rel->elem == to->index && rel->group == toGroup &&
            rel->serial == serial)
            return rel;
    }
    return nullptr;
}

static int placeOf(const __VN_Elem *elem, int group, const VN_ARelation *rel)
{
    const VN_RelList &list = elem->forward.groups[group];
    return int(std::find(list.rels, list.rels + list.nbRels, rel) - list.rels);
}

Ties::Relation Ties::relationOf(__VN_Elem *elem, int chapter, int group, int place)
{
    VN_ARelation *rel = elem->forward.groups[group].rels[place];
    const __VN_Elem *other = VN_elemdictGetElem(vn_currentDict(), rel->chapter, rel->elem);
    return {{chapter, elem->index, elem->data},
            {rel->chapter, rel->elem, other ? other->data.object : nullptr},
            group,
            rel->group,
            rel->id,
            rel->serial,
            Switch(rel),
            textOf(chapter, elem, rel),
            place};
}

void Ties::collect(__VN_Elem *elem, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    const End own = {chapter, elem->index, elem->data};
    for (int group = 0; group < elem->forward.nbGroups; ++group)
        for (int i = 0; i < elem->forward.groups[group].nbRels; ++i) {
            const VN_ARelation *rel = elem->forward.groups[group].rels[i];
            if (isTie(rel) && VN_elemdictGetElem(dict, rel->chapter, rel->elem))
                relations.push_back(relationOf(elem, chapter, group, i));
        }
    collectCurves(elem, chapter, -1);

    // Others follow it, with curves that end with the relation.
    for (int group = 0; group < elem->backward.nbGroups; ++group)
        for (int i = 0; i < elem->backward.groups[group].nbRels; ++i) {
            const VN_ARelation *rel = elem->backward.groups[group].rels[i];
            __VN_Elem *other = isTie(rel) && !members.count({rel->chapter, rel->elem})
                                   ? VN_elemdictGetElem(dict, rel->chapter, rel->elem)
                                   : nullptr;
            VN_ARelation *source =
                other ? findRelation(other, rel->group, elem, chapter, group, rel->id, rel->serial) : nullptr;
            if (!source)
                continue;
            relations.push_back({{rel->chapter, rel->elem, other->data},
                                 own,
                                 rel->group,
                                 group,
                                 rel->id,
                                 rel->serial,
                                 Switch(source),
                                 textOf(rel->chapter, other, source),
                                 placeOf(other, rel->group, source)});
            collectCurves(other, rel->chapter, rel->id);
        }
}

// Expressions go with what they drive, and with what they read.
void Ties::collectFormulas(const __VN_Elem *elem)
{
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[VN_CHAP_EXPRESSIONS];
    const auto add = [&](const VN_ARelation *rel) {
        if (!rel || rel->chapter != chapter)
            return;
        const __VN_Elem *expression = VN_elemdictGetElem(dict, chapter, rel->elem);
        const bool isNew = std::none_of(formulas.begin(), formulas.end(),
                                        [&](const Formula &formula) { return formula.place == rel->elem; });
        if (expression && isNew)
            formulas.emplace_back(expression, rel);
    };
    for (const VN_Relations *side : {&elem->forward, &elem->backward})
        for (int group = 0; group < side->nbGroups; ++group)
            for (int i = 0; i < side->groups[group].nbRels; ++i) {
                const VN_ARelation *rel = side->groups[group].rels[i];
                if (rel->id != VN_REL_EXPRESSION_LINK)
                    continue;
                __VN_Elem *target =
                    side == &elem->forward ? nullptr : VN_elemdictGetElem(dict, rel->chapter, rel->elem);
                add(target ? VN_elemdictSetRelToSerialid(dict, target, rel->id, rel->serial, 1) : rel);
            }
}

// visit(owner, number, slot) for the shaders that textures, a material and a model with all it wears have room for
template <class Visit>
static void eachShader(__VN_LclMap *texture, Visit visit)
{
    for (; texture; texture = texture->next)
        visit(texture, 0, texture->shader);
}

template <class Visit>
static void eachShader(__VN_Material *material, Visit visit)
{
    visit(material, 0, material->materialShader);
    visit(material, 1, material->volumeShader);
    visit(material, 2, material->shadowShader);
    if (material->texture3D) // or a copy of it by then
        visit(material, 3, material->texture3D->udf);
    eachShader(material->texture2D, visit);
}

template <class Visit>
static void eachShader(const __VN_Model *model, Visit visit)
{
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            eachShader(model->mtrl[i], visit);
    eachShader(model->txt, visit);
    if (model->txt3D)
        visit(model, 0, model->txt3D->udf);
}

void Ties::collectShader(const void *owner, int number, __VN_UDF *shader)
{
    if (shader)
        shaders.push_back({owner, number, VN_udfCopy(shader)});
}

void Ties::collectFile(int chapter, void *object)
{
    int index = -1;
    if (const __VN_Elem *elem =
            object ? VN_elemdictGetElemFromData(vn_currentDict(), chapter, object, &index) : nullptr)
        files.push_back({{chapter, index, object}, File(elem)});
}

void Ties::collectFiles(__VN_Material *material)
{
    collectFile(VN_cid.id[VN_CHAP_MATERIALS], material);
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
        collectFile(VN_cid.id[VN_CHAP_TEXTURES2D], texture);
    collectFile(VN_cid.id[VN_CHAP_TEXTURES3D], material->texture3D);
}

void Ties::collectInside(__VN_GrafNode *node)
{
    const auto keepShader = [this](const void *owner, int number, __VN_UDF *shader) {
        collectShader(owner, number, shader);
    };
    if (node->type == VN_GRAF_MATERIAL && node->data) {
        eachShader(static_cast<__VN_Material *>(node->data), keepShader);
        collectFiles(static_cast<__VN_Material *>(node->data));
    }
    if (node->type == VN_GRAF_WAVE)
        collectFile(VN_cid.id[VN_CHAP_WAVES], node->data);
    if (node->type == VN_GRAF_TEXTURE2D)
        collectFile(VN_cid.id[VN_CHAP_TEXTURES2D], node->data);
    if (node->type == VN_GRAF_TEXTURE3D)
        collectFile(VN_cid.id[VN_CHAP_TEXTURES3D], node->data);
    __VN_Model *model = vn_grafnodeModel(node);
    if (!model)
        return;
    eachShader(model, keepShader);
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            collectFiles(model->mtrl[i]);
    for (__VN_LclMap *texture = model->txt; texture; texture = texture->next)
        collectFile(VN_cid.id[VN_CHAP_TEXTURES2D], texture);
    collectFile(VN_cid.id[VN_CHAP_TEXTURES3D], model->txt3D);

    if (model->nbdef > 1)
        inside.push_back(copyGeometry(node));
    if (model->klusters)
        inside.push_back(copyClusters(node));
}

Ties::Ties(__VN_GrafNode *node)
{
    __VN_GrafNode *each = node;
    std::vector<std::pair<__VN_Elem *, int>> elems;
    for (int left = node->nbSub; each && left >= 0; --left, each = each->next) {
        looks.push_back({each->data, each->type, each->colour, each->display});
        int chapter = -1, index = -1;
        if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(each, &chapter, &index)) {
            members.insert({chapter, index});
            elems.emplace_back(elem, chapter);
        }
        collectInside(each);
    }
    for (const auto &[elem, chapter] : elems) {
        collect(elem, chapter);
        collectFormulas(elem);
    }
}

Ties::~Ties()
{
    for (const Shader &shader : shaders)
        if (shader.copy)
            VN_udfDispose(shader.copy);
}

// ---- Bringing back

void Ties::restoreLooks(__VN_GrafNode *node) const
{
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        for (const Look &look : looks)
            if (look.object == node->data && look.type == node->type) {
                node->colour = look.colour;
                node->display = look.display;
            }
}

void Ties::restoreShader(const void *owner, int number, __VN_UDF *&slot)
{
    for (Shader &shader : shaders)
        if (!slot && shader.owner == owner && shader.number == number)
            slot = std::exchange(shader.copy, nullptr);
}

void Ties::restoreShaders(__VN_Material *material)
{
    eachShader(material, [this](const void *owner, int number, __VN_UDF *&slot) {
        restoreShader(owner, number, slot);
    });
}

void Ties::restoreShaders(__VN_Model *root)
{
    for (__VN_Model *model = shaders.empty() ? nullptr : root; model; model = VN_modelNextSon(root, model))
        eachShader(model, [this](const void *owner, int number, __VN_UDF *&slot) {
            restoreShader(owner, number, slot);
        });
}

void Ties::addRelation(Relation &relation)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *from = relation.from.find(), *to = relation.to.find();
    const auto present = [&] {
        return findRelation(from, relation.fromGroup, to, relation.to.chapter, relation.toGroup, relation.id,
                            relation.serial);
    };
    if (!from || !to || present())
        return;

    void *data = nullptr;
    if (FILE *file = relation.data.empty()
                         ? nullptr
                         : fmemopen(const_cast<char *>(relation.data.data()), relation.data.size(), "r")) {
        VN_fileTokenRead(file); // the word that opens the block
        data = VN_elemdictReadRelationData(file, relation.id);
        fclose(file);
    }
    if (!VN_elemdictAddSerialRelation(dict, &VN_RD, relation.from.chapter, relation.to.chapter,
                                      relation.fromGroup, relation.toGroup, from->index, to->index,
                                      relation.id, relation.serial, 1, 0, data, 1, 0))
        vn_relFreeData(relation.id, relation.to.chapter, to->index, data);
    else if (VN_ARelation *made = present())
        relation.acting.give(made, from, relation.from.chapter);
}

// Paths, deformations and lists of lights are read from the relations, as after a load.
void Ties::renewPointers() const
{
    VN_ElemDict *dict = vn_currentDict();
    std::set<std::tuple<int, int, int>> types; // chapter, group, id
    std::vector<std::pair<__VN_Elem *, int>> owners;
    for (const Relation &relation : relations) {
        const int id = relation.id;
        const bool isKnownToObject =
            id == VN_REL_MODEL_PATH ||
            (id >= VN_REL_NODE_CURVE_FITTING && id <= VN_REL_BRANCH_SURFACE_FITTING) ||
            id == VN_REL_NODE_WAVE || id == VN_REL_BRANCH_WAVE || id == VN_REL_WAVE_PATH ||
            (id >= VN_REL_DEFAULT_GRAVITY && id <= VN_REL_DYNAMIC_OBSTACLE) || id == VN_REL_CAMERA_PATH ||
            id == VN_REL_INTEREST_PATH || id == VN_REL_LIGHT_PATH || id == VN_REL_LIGHT_INTEREST_PATH ||
            id == VN_REL_SELECTIVE_MODELS;
        __VN_Elem *owner = isKnownToObject ? relation.from.find() : nullptr;
        if (!owner)
            continue;
        types.insert({relation.from.chapter, relation.fromGroup, id});
        owners.emplace_back(owner, owner->isNew);
    }
    if (owners.empty())
        return;

    for (const auto &[elem, isNew] : owners)
        elem->isNew = VN_ELEM_ENTERED;
    for (const auto &[chapter, group, id] : types)
        vn_scnRelationsFromElemDict(dict, &VN_RD, chapter, group, id);
    for (auto owner = owners.rbegin(); owner != owners.rend(); ++owner)
        owner->first->isNew = owner->second;
    VN_modelUpdateDep();
}

void Ties::restore()
{
    Changes changes;
    for (const auto &state : inside)
        state->exchange(changes);
    for (const auto &[place, file] : files)
        file.restore(place.find());
    std::stable_sort(relations.begin(), relations.end(),
                     [](const Relation &a, const Relation &b) { return a.place < b.place; });
    for (Relation &relation : relations)
        addRelation(relation);
    for (Curve &curve : curves) {
        __VN_Elem *elem = curve.owner.find();
        const int added = elem ? giveCurve(curve.copy, elem, curve.owner.chapter) : -1;
        if (added >= 0)
            curve.file.restore(animationFileOf(added));
    }
    std::sort(formulas.begin(), formulas.end(),
              [](const Formula &a, const Formula &b) { return a.place < b.place; });
    for (Formula &formula : formulas)
        formula.install();
    renewPointers();
    vn_elemdictSetChanged(vn_currentDict());
}

// ---- Constraints alone

bool Ties::Relation::operator==(const Relation &other) const
{
    return to.object == other.to.object && to.chapter == other.to.chapter && id == other.id &&
           serial == other.serial && toGroup == other.toGroup && data == other.data;
}

static bool isConstraint(int id)
{
    switch (id) {
    case VN_REL_MODEL_PATH:
    case VN_REL_PARENT_LINK:
    case VN_REL_IK_GOAL:
    case VN_REL_IK_ORDER:
        return false;
    case VN_REL_SYMMETRY_CONSTRAINT:
    case VN_REL_CLUSTER_CENTRE:
    case VN_REL_CLUSTER_CENTRE_MATRIX:
    case VN_REL_CAMERA_CONSTRAINT:
    case VN_REL_INTEREST_CONSTRAINT:
    case VN_REL_CAMERA_UP_VECTOR:
    case VN_REL_LIGHT_CONSTRAINT:
    case VN_REL_LIGHT_INTEREST_CONSTRAINT:
        return true;
    default:
        return id >= VN_REL_POSITION_LIMIT && id <= VN_REL_PREFERRED_AXIS;
    }
}

namespace
{
// What an object is constrained by. It is compared by kind, and what differs is made anew
class Constraints : public State
{
  public:
    explicit Constraints(const __VN_GrafNode *node) : object(node), saved(present()) {}

    bool isIdle() const override { return present() == saved; }

    bool exchange(Changes &changes) override
    {
        int chapter, index;
        std::vector<Ties::Relation> now = present();
        const __VN_Elem *elem = find(&chapter, &index);
        if (!elem)
            return true;
        std::set<int> ids;
        for (const auto *list : {&now, &saved})
            for (const Ties::Relation &relation : *list)
                ids.insert(relation.id);
        for (const int id : ids)
            if (!isSame(now, saved, id)) {
                VN_elemdictRemoveSerialRelId(vn_currentDict(), &VN_RD, chapter, index, id, -1);
                for (Ties::Relation &relation : saved)
                    if (relation.id == id)
                        Ties::addRelation(relation);
            }
        saved = std::move(now);
        vn_elemdictSetChanged(vn_currentDict());
        changes.placement = true;
        return true;
    }

  private:
    __VN_Elem *find(int *chapter, int *index) const
    {
        __VN_GrafNode *node = object.node();
        return node ? VN_elemdictFindTrueElemFromGrafNode(node, chapter, index) : nullptr;
    }

    std::vector<Ties::Relation> present() const
    {
        std::vector<Ties::Relation> relations;
        int chapter, index;
        __VN_Elem *elem = find(&chapter, &index);
        for (int group = 0; elem && group < elem->forward.nbGroups; ++group)
            for (int i = 0; i < elem->forward.groups[group].nbRels; ++i)
                if (isConstraint(elem->forward.groups[group].rels[i]->id))
                    relations.push_back(Ties::relationOf(elem, chapter, group, i));
        return relations;
    }

    static bool isSame(const std::vector<Ties::Relation> &a, const std::vector<Ties::Relation> &b, int id)
    {
        const auto isOther = [id](const Ties::Relation &relation) { return relation.id != id; };
        auto first = a.begin(), second = b.begin();
        for (;; ++first, ++second) {
            first = std::find_if_not(first, a.end(), isOther);
            second = std::find_if_not(second, b.end(), isOther);
            if (first == a.end() || second == b.end())
                return first == a.end() && second == b.end();
            if (!(*first == *second))
                return false;
        }
    }

    Object object;
    std::vector<Ties::Relation> saved;
};
} // namespace

void vn_itemSaveHistoryConstraints(void *item, VN_GrafType type)
{
    __VN_GrafNode *node =
        item && records() && commandIsOpen() ? VN_findGlData(vn_currentGrafList(), item, type) : nullptr;
    if (!node)
        return;
    save(std::make_unique<Constraints>(node));
    if (vn_grafnodeModel(node))
        VN_modelSaveHistoryTransform(node, 1, 0, VN_TRSFTARGET_MODEL);
    else if (type == VN_GRAF_CAMERA || type == VN_GRAF_CAMERA_INTEREST)
        VN_cameraSaveHistory(node);
    else
        VN_lightSaveHistory(node);
}
