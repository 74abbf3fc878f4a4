/*
 * Saves what is lost when an object and the parts below it are deleted, and puts it back on undo.
 * The constructor runs while everything is still alive: a first pass over the nodes keeps looks,
 * shaders, file names, shapes and clusters, and a second pass over their elements keeps relations,
 * curves and expressions. Restoring happens in stages: restoreShaders() fills empty slots before
 * the elements return, and restore() needs the elements back, since it finds the saved ends again
 * in the dictionary. Shader copies are handed over rather than copied again, so each of them can
 * be restored just once.
 */
#include "core/model/history/ties.h"

#include <stdlib.h>

#include <algorithm>
#include <set>

#include "core/anim/expression.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/reconnect.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_icon.h"

using namespace history;

// ---- Collecting

// False for relations that are made anew with the objects, or that undo doesn't bring back.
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
    case VN_REL_CUSTOM_EFFECT:
    case VN_REL_EXPRESSION_LINK:
        return false;
    default:
        // Curves and expression links have their own ways back: collectCurves() copies the curves
        // and collectFormulas() the expressions, so neither may also be saved here as a bare
        // relation.
        return rel->chapter != chapters::animation && !vn_isAnimFileRelation(rel->id);
    }
}

// A null element gives an empty record marked VN_ELEM_MADE. The colour stays unset without a node,
// which is how restore() knows to leave a colour alone.
Ties::File::File(const __VN_Elem *elem)
    : names(elem ? elem->listNode : nullptr), isNew(elem ? elem->isNew : VN_ELEM_MADE)
{
    if (elem && elem->grafNode)
        colour = elem->grafNode->colour;
}

void Ties::File::restore(__VN_Elem *elem) const
{
    if (elem && elem->grafNode && colour) // a new node has the colour of its kind
        elem->grafNode->colour = *colour;
    VN_DbListNode *node = elem ? elem->listNode : nullptr;
    // Names go back only to an element that still counts as newly made. Its mark is then set to
    // the saved one, so after a saved mark other than VN_ELEM_MADE, a second call leaves the names
    // alone.
    if (!node || elem->isNew != VN_ELEM_MADE || !names.hasName(node))
        return;
    names.giveBack(node);
    elem->isNew = isNew;
}

// A negative relation takes all curves of the element, otherwise only those with that id. With
// each curve goes the record of the animation file that holds it, because that file element may
// have to be made anew too.
void Ties::collectCurves(__VN_Elem *elem, int chapter, int relation)
{
    eachCurve(elem, [&](const VN_ARelation &rel, const fcurve *curve) {
        if (relation < 0 || rel.id == relation)
            curves.push_back({{chapter, elem->index, elem->data},
                              SwitchedCurve(rel, curve),
                              File(animationFileOf(rel.elem))});
    });
}

// Whether the relation leads to a model from which another one is made. Deleting one of these models ends all such
// relations of the other model, and an inversion that was kept.
static bool isMadeFrom(int id)
{
    return std::find(std::begin(vn_madeFromOthers), std::end(vn_madeFromOthers), id) !=
           std::end(vn_madeFromOthers);
}

void Ties::collectFollower(__VN_Elem *other, int chapter, int id, const __VN_Elem *elem, int ownChapter)
{
    // Relations are saved by group and position. For most ids only those that lead to the deleted
    // element count, and both chapter and index must match, since an index alone can occur in
    // several chapters. For ids of isMadeFrom() the target doesn't matter, because the other model
    // loses them all.
    for (int group = 0; group < other->forward.nbGroups; ++group)
        for (int i = 0; i < other->forward.groups[group].nbRels; ++i) {
            const VN_ARelation *rel = other->forward.groups[group].rels[i];
            if (rel->id == id && (isMadeFrom(id) || (rel->chapter == ownChapter && rel->elem == elem->index)))
                relations.add(other, chapter, group, i);
        }
    if (isMadeFrom(id))
        relations.addAll(other, chapter, VN_REL_INVERTED_MODEL);
    collectCurves(other, chapter, id);
}

void Ties::collect(__VN_Elem *elem, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    for (int group = 0; group < elem->forward.nbGroups; ++group)
        for (int i = 0; i < elem->forward.groups[group].nbRels; ++i)
            if (isTie(elem->forward.groups[group].rels[i]))
                relations.add(elem, chapter, group, i);
    collectCurves(elem, chapter, /*relation=*/-1);

    // Other elements that follow this one. Their curves for the relation end with it.
    std::set<std::tuple<int, int, int>> followers; // chapter, index, relation
    // The set drops repeats: a follower with two relations of the same id to this element gives
    // one entry, and collectFollower() finds both by itself. Without the set, each would be saved
    // twice. Followers that are deleted too are left out, because their own forward pass saves the
    // relation; this is why members must be complete before the first call.
    for (const VN_ARelation &rel : vn_relations(elem->backward)) {
        if (isTie(&rel) && !members.count({rel.chapter, rel.elem}))
            followers.insert({rel.chapter, rel.elem, rel.id});
    }
    for (const auto &[othersChapter, index, id] : followers)
        if (__VN_Elem *other = VN_elemdictGetElem(dict, othersChapter, index))
            collectFollower(other, othersChapter, id, elem, chapter);
}

// Expressions are deleted with their target and with the elements that they read.
void Ties::collectFormulas(__VN_Elem *elem, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    const auto add = [&](__VN_Elem *target, int targetChapter, const VN_ARelation *rel) {
        if (!rel || rel->chapter != chapters::expressions)
            return;
        const __VN_Elem *expression = VN_elemdictGetElem(dict, chapters::expressions, rel->elem);
        // One expression can be reached several times, from its target and from each element that
        // it reads. The element index decides whether it is already saved, so that it is installed
        // once.
        const bool isNew = std::none_of(formulas.begin(), formulas.end(), [&](const Formula &formula) {
            return formula.elemIndex == rel->elem;
        });
        if (expression && expression->data && isNew) {
            formulas.emplace_back(expression, target, rel);
        } else if (expression && !expression->data) {
            unreadFormulas.insert(rel->elem);
            for (const __VN_Elem *file : vn_liveElements(vn_elemdictChapter(dict, chapters::expressions)))
                if (file->standIn)
                    unreadFormulas.insert(file->index);
            relations.addAll(target, targetChapter, rel->id, rel->serial);
        }
    };
    for (const VN_Relations *side : {&elem->forward, &elem->backward})
        for (const VN_ARelation &rel : vn_relations(*side)) {
            if (rel.id != VN_REL_EXPRESSION_LINK)
                continue;
            // On the forward side this element is the target itself. On the backward side the
            // expression only reads it: the relation names the target, and the serial number finds
            // the matching forward relation there, which leads to the expression.
            if (side == &elem->forward)
                add(elem, chapter, &rel);
            else if (__VN_Elem *target = vn_elementAt(dict, rel))
                add(target, rel.chapter,
                    VN_elemdictSetRelToSerialid(dict, target, rel.id, rel.serial, VN_FORWARD));
        }
}

// Calls visit(owner, number, slot) for each place for a shader in textures, in a material, or in a model with its
// materials
template <class Visit>
static void eachShader(__VN_LclMap *texture, Visit visit)
{
    for (; texture; texture = texture->next)
        visit(texture, 0, texture->shader);
}

template <class Visit>
static void eachShader(__VN_Material *material, Visit visit)
{
    // Owner and number together are the key under which a shader is saved and found again.
    // Collecting and restoring both go through these functions, so a changed number stays
    // consistent, but two slots of one owner must never share one.
    visit(material, 0, material->materialShader);
    visit(material, 1, material->volumeShader);
    visit(material, 2, material->shadowShader);
    if (material->texture3D) // visited by its owner, since a copy may replace the texture
        visit(material, 3, material->texture3D->udf);
    eachShader(material->texture2D, visit);
}

// The model is const, but the slots lie behind its pointers, so the visitor gets them as
// changeable references and can fill them when restoring.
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
    if (!shader)
        return;
    // The list owns the copy until restoreShader() hands it to a slot; the destructor disposes of
    // those that were never handed over.
    shaders.push_back({owner, number, VN_udfCopy(shader)});
    vn_udfTakeElements(shaders.back().copy, shader);
}

// Null objects and objects without an element are skipped, so callers can pass optional parts,
// such as a missing 3D texture or lattice, without a check.
void Ties::collectFile(int chapter, void *object)
{
    int index = -1;
    if (const __VN_Elem *elem =
            object ? VN_elemdictGetElemFromData(vn_currentDict(), chapter, object, &index) : nullptr)
        files.push_back({{chapter, index, object}, File(elem)});
}

// For a part of a model, with the curves that drive it
void Ties::collectPart(int chapter, void *object)
{
    collectFile(chapter, object);
    if (__VN_Elem *elem =
            object ? VN_elemdictGetElemFromData(vn_currentDict(), chapter, object, nullptr) : nullptr)
        collectCurves(elem, chapter, /*relation=*/-1);
}

void Ties::collectFiles(__VN_Material *material)
{
    collectFile(chapters::materials, material);
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
        collectFile(chapters::textures2D, texture);
    collectFile(chapters::textures3D, material->texture3D);
}

void Ties::collectInside(__VN_GrafNode *node)
{
    const auto keepShader = [this](const void *owner, int number, __VN_UDF *shader) {
        collectShader(owner, number, shader);
    };
    if (node->type == VN_GRAF_MATERIAL && node->data) {
        eachShader(vn_materialOf(node), keepShader);
        collectFiles(vn_materialOf(node));
    }
    if (node->type == VN_GRAF_WAVE)
        collectFile(chapters::waves, node->data);
    if (node->type == VN_GRAF_TEXTURE2D)
        collectFile(chapters::textures2D, node->data);
    if (node->type == VN_GRAF_TEXTURE3D)
        collectFile(chapters::textures3D, node->data);
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;
    if (model->role == VN_ALGO_CUS_ICON)
        effects.push_back(std::make_unique<vn_KeptEffect>(model));
    eachShader(model, keepShader);
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            collectFiles(model->mtrl[i]);
    for (__VN_LclMap *texture = model->txt; texture; texture = texture->next)
        collectFile(chapters::textures2D, texture);
    collectFile(chapters::textures3D, model->txt3D);
    for (VN_Lattice *lattice : {VN_modelNodeLattice(model), VN_modelTreeLattice(model)})
        collectPart(chapters::lattices, lattice);
    for (kluster *each = model->klusters; each; each = each->next)
        collectFile(chapters::clusters, each);
    // The element of a model's shapes is found by the address of the model itself, in the chapter
    // for shapes. That such an element existed is noted separately below, so that restore() can
    // add it again before its names are given back.
    collectPart(chapters::shapes, model);
    if (VN_edGetElemFromShape(model, nullptr))
        shaped.push_back(model);

    for (const VN_WaveLink *link = model->waves; link; link = link->next)
        if (__VN_Model *icon = link->wave->icon) {
            const vn_WithUsersValues users(vn_currentDict(), link->wave);
            WaveTransformation place = {link->wave, {}, {}, {}};
            VN_modelState(icon, &place.scaling, &place.rotation, &place.translation);
            waves.push_back(place);
        }

    // These states are exchanged at the very start of restore(), before relations and curves that
    // may lead to the shapes or clusters.
    if (model->nbdef > 1)
        inside.push_back(copyGeometry(node));
    if (model->klusters)
        inside.push_back(copyClusters(node));
}

Ties::Ties(__VN_GrafNode *node)
{
    __VN_GrafNode *part = node;
    std::vector<std::pair<__VN_Elem *, int>> elems;
    for (int left = node->nbSub; part && left >= 0; --left, part = part->next) {
        // The loop visits the node and the nbSub nodes after it in the list: with nbSub = 2, left
        // runs 2, 1, 0 and three nodes are visited. A part without an element still has its look
        // and its inside saved.
        looks.push_back({part->data, part->type, part->colour, part->display});
        int chapter = -1, index = -1;
        if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(part, &chapter, &index)) {
            members.insert({chapter, index});
            elems.emplace_back(elem, chapter);
        }
        collectInside(part);
    }
    // restore() goes through the effects in this order, by index instead of by place in the
    // hierarchy; effects with equal indices keep the order in which they were found.
    std::ranges::stable_sort(effects, {}, [](const auto &effect) { return effect->index(); });
    // This needs a loop of its own, since collect() asks members whether a follower is deleted
    // too. In a single loop, a part further down the list would be taken for an outsider.
    for (const auto &[elem, chapter] : elems) {
        collect(elem, chapter);
        collectFormulas(elem, chapter);
    }
}

Ties::~Ties()
{
    for (const Shader &shader : shaders)
        if (shader.copy)
            VN_udfDispose(shader.copy);
}

// ---- Restoring

void Ties::restoreLooks(__VN_GrafNode *node) const
{
    // Nodes are matched by object and type, not by address, so the looks also reach nodes that
    // were made anew for the same objects.
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        for (const Look &look : looks)
            if (look.object == node->data && look.type == node->type) {
                node->colour = look.colour;
                node->display = look.display;
            }
}

void Ties::restoreShader(const void *owner, int number, __VN_UDF *&slot)
{
    // Only an empty slot is filled, so a shader that is already there stays. The copy becomes null
    // when it is handed over, which keeps the destructor from disposing of a shader in use.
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

// Sets the pointers to paths, deformations and lists of lights from the relations, as after a load.
void Ties::renewPointers() const
{
    bool hasRenewed = false;
    std::set<std::pair<__VN_Elem *, int>> done;
    for (const Relations::SavedRelation &relation : relations.all()) {
        __VN_Elem *owner = isKnownToObject(relation.id) ? relation.from.find() : nullptr;
        // An owner with three relations of one id needs a single call, so pairs of owner and id
        // are remembered. Owners that can't be found are passed over.
        if (owner && done.insert({owner, relation.id}).second) {
            vn_useRelated(vn_currentDict(), owner, relation.from.chapter, relation.id);
            hasRenewed = true;
        }
    }
    if (hasRenewed)
        VN_modelUpdateDep();
}

// The expression gets its old name back even if another one has it now, since its file has no other.
static void restoreUnreadFormula(int index)
{
    __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::expressions, index);
    if (!elem || elem->deleteState != VN_ELEM_DELETED)
        return;
    elem->deleteState = VN_ELEM_LIVE;
    elem->hierLevel = elem->standIn ? 0 : 1;
}

// The order matters: shapes and clusters first, then names for the elements found, then unread
// expressions before the relations that lead to them. Pointers are renewed once the relations are
// back, and the waves are placed last. What the states report in changes isn't passed on.
void Ties::restore()
{
    Changes changes;
    for (const auto &state : inside)
        state->exchange(changes);
    for (__VN_Model *model : shaped)
        VN_edAddShape(model);
    for (const auto &[end, file] : files)
        file.restore(end.find());
    for (const int index : unreadFormulas)
        restoreUnreadFormula(index);
    relations.restore();
    for (Curve &curve : curves) {
        __VN_Elem *elem = curve.owner.find();
        // The result is the index of the animation file that received the curve, and it is
        // negative if there is none, for example because the owner wasn't found. Only a real index
        // gets the saved names.
        const int added = elem ? applyCurve(curve.copy, elem, curve.owner.chapter) : -1;
        if (added >= 0)
            curve.file.restore(animationFileOf(added));
    }
    // Formulas were gathered in the order of the parts; sorted, elements saved as 9, 4, 7 are
    // installed as 4, 7, 9.
    std::sort(formulas.begin(), formulas.end(),
              [](const Formula &a, const Formula &b) { return a.elemIndex < b.elemIndex; });
    for (Formula &formula : formulas)
        formula.install();
    for (const auto &effect : effects)
        effect->restore();
    renewPointers();
    // A wave may have lost its element or its icon in the meantime, so both are checked before the
    // saved place is set.
    for (const WaveTransformation &place : waves)
        if (vn_elementOf(place.wave) && place.wave->icon)
            VN_modelSetState(place.wave->icon, &place.scaling, &place.rotation, &place.translation);
    vn_elemdictSetChanged(vn_currentDict());
}
