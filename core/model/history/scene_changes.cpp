#include "core/model/history/scene_changes.h"

#include <stdio.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/path.h"
#include "core/anim/updlist/update_node.h"
#include "core/channel/setup.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/reconnect.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/geometry/digest.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/opensyst/custom_icon/user_data.h"
#include "core/system/parallel.h"
#include "core/system/thread.h"
#include "core/system/vector_operators.h"

using namespace history;

// ---- What is kept

bool history::isKept(const VN_ARelation &relation)
{
    const int id = relation.id;
    if (relation.chapter == chapters::animation)
        return id == VN_REL_SELECTION_MEMBER;
    switch (id) {
    case VN_REL_PARENT_LINK:
    case VN_REL_IK_GOAL:
    case VN_REL_IK_ORDER:
        return false;
    case VN_REL_SYMMETRY_CONSTRAINT:
    case VN_REL_EXPLICIT_PATH:
    case VN_REL_NODE_WAVE:
    case VN_REL_BRANCH_WAVE:
    case VN_REL_WAVE_PATH:
    case VN_REL_SELECTIVE_MODELS:
    case VN_REL_INSTANCE_MASTER:
    case VN_REL_SELECTION_MEMBER:
    case VN_REL_USER_TAG_MEMBER:
        return true;
    default:
        return (id >= VN_REL_POSITION_LIMIT && id <= VN_REL_PREFERRED_AXIS) ||
               (id >= VN_REL_NODE_CURVE_FITTING && id <= VN_REL_INVERTED_MODEL) ||
               (id >= VN_REL_MODEL_DYNAMICS && id <= VN_REL_DYNAMIC_OBSTACLE) ||
               (id >= VN_REL_CAMERA_CONSTRAINT && id <= VN_REL_CAMERA_UP_VECTOR) ||
               (id >= VN_REL_LIGHT_CONSTRAINT && id <= VN_REL_LIGHT_INTEREST_CONSTRAINT);
    }
}

// Whether the relation leads to something that sets values of its element: animation, an expression or an effect.
static bool drives(const VN_ARelation &relation)
{
    return relation.chapter == chapters::animation || relation.id == VN_REL_EXPRESSION_LINK ||
           relation.id == VN_REL_CUSTOM_EFFECT;
}

namespace
{
struct KnownElement {
    void *object = nullptr; // null: there is no such element
    uint64_t digest = 0;    // if it is unchanged, so are the members below; 0: they have to be compared
    bool isDriven = false;
    uint64_t state = 0, shape = 0;           // of a mesh; only used to check that commands save geometry
    std::shared_ptr<const RelationEnd> part; // of clusters, lattices and selections, which undo makes anew
    SceneChanges::ElementState content;

    bool isSameObject(const KnownElement &other) const
    {
        return part && other.part ? part->isSame(*other.part) : object == other.object;
    }
};

constexpr std::array watchedChapters = {
    VN_CHAP_MODELS,     VN_CHAP_CAMERAS,    VN_CHAP_LIGHTS, VN_CHAP_WAVES,    VN_CHAP_MATERIALS,
    VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES,
    VN_CHAP_SCENES,     VN_CHAP_NSELECTIONS}; // last: their relations and curves refer to other elements
static_assert(watchedChapters[0] == VN_CHAP_MODELS);

// The goals of chains in the axes that only the user sets, by the index of their elements. The user moves them, also
// together with their parents, and no record or curve stores them for another frame
using Goals = std::map<int, std::pair<RelationEnd, VN_Vector>>;

// The scene at the last comparison
struct KnownScene {
    std::array<std::vector<KnownElement>, watchedChapters.size()> elements;
    std::shared_ptr<const KeptFormulas> formulas;      // null: no expressions
    std::shared_ptr<const LooseAnimations> animations; // null: no such files
    std::shared_ptr<const _vn_Chns> devices;
    Goals goals;
    int dict = -1; // index of the scene
};
} // namespace

// Never destroyed, like the steps of the history
static KnownScene &knownScene = *new KnownScene;
static PlayTimes timesBefore;
static bool isWatching = false;

// The placement of a wave is that of its icon.
static __VN_Model *modelOf(int chapter, void *object)
{
    if (chapter == chapters::models)
        return static_cast<__VN_Model *>(object);
    return chapter == chapters::waves ? static_cast<wave_list_struct *>(object)->icon : nullptr;
}

// Whether a relation is fully described by its numbers: it has no data, no switch, and no settings in the models
static bool isPlain(const VN_ARelation &relation)
{
    return !relation.data && relation.fcvElem < 0 && !isKnownToObject(relation.id) &&
           relation.id != VN_REL_MODEL_DYNAMICS;
}

// A digest of all kept relations of an element and of what drives it. 0: some relations have data, so there is no
// digest
static uint64_t digestOf(const __VN_Elem *elem, bool *isDriven)
{
    uint64_t sum = 1;
    bool isWhole = true;
    *isDriven = false;
    for (const VN_ARelation &relation : vn_relations(elem->forward)) {
        *isDriven |= drives(relation);
        const bool isCompared = isKept(relation);
        if (!isCompared && relation.active) // other relations matter only if they are switched off
            continue;
        isWhole &= !isCompared || isPlain(relation);
        for (const int value :
             {relation.id, int(relation.chapter), relation.elem, relation.serial, int(relation.active)}) {
            sum = (sum ^ uint32_t(value)) * 0x9e3779b97f4a7c15;
            sum ^= sum >> 32;
        }
    }
    return isWhole ? sum | 1 : 0; // | 1: never 0 by chance
}

static std::shared_ptr<const Relations> relationsOf(__VN_Elem *elem, int chapter)
{
    std::shared_ptr<Relations> relations;
    for (int group = 0; group < elem->forward.nbGroups; ++group)
        for (int i = 0; i < elem->forward.groups[group].nbRels; ++i) {
            if (!isKept(*elem->forward.groups[group].rels[i]))
                continue;
            if (!relations)
                relations = std::make_shared<Relations>();
            relations->add(elem, chapter, group, i);
        }
    return relations;
}

#ifdef LUMACAST_CHECKS
// The mesh of a model that only commands change. Null: evaluating the scene changes it, by keys, other models or
// effects
static VN_Mesh *ownMesh(const __VN_Elem *elem, const __VN_Model *model)
{
    if (!model || model->type != VN_MODELTYPE_MESH || model->nbdef != 1 || model->nbCus > 0)
        return nullptr;
    for (const int id : vn_madeFromOthers)
        if (VN_elemdictRelationCheck(vn_currentDict(), const_cast<__VN_Elem *>(elem), VN_FORWARD, id,
                                     /*chapter=*/-1))
            return nullptr;
    return static_cast<VN_Mesh *>(model->orgdef ? model->orgdef : model->data[0]);
}

// A mesh may have a new state without any change, so its shape is compared by a digest.
static void noteShape(const __VN_Elem *elem, const __VN_Model *model, const KnownElement &former,
                      KnownElement *now)
{
    VN_Mesh *mesh = ownMesh(elem, model);
    now->state = mesh ? vn_meshState(mesh) : 0;
    if (!mesh || now->state == former.state) {
        now->shape = mesh ? former.shape : 0;
        return;
    }
    vn_Digest digest;
    digest.addMesh(*mesh);
    now->shape = digest.value();
}

// Reports geometry that changed without being saved, since the comparison doesn't keep geometry.
static void tellUnsaved(const KnownElement &before, const KnownElement &after, const __VN_Elem *elem)
{
    if (before.shape && after.shape && before.object == after.object && before.shape != after.shape &&
        !stepHoldsGeometry(after.object) && !stepHoldsShapes(after.object))
        fprintf(stderr, "Nobody saved the geometry of %s\n", elem->listNode ? elem->listNode->name : "");
}
#else
static void noteShape(const __VN_Elem *, const __VN_Model *, const KnownElement &, KnownElement *) {}
static void tellUnsaved(const KnownElement &, const KnownElement &, const __VN_Elem *) {}
#endif

static RelationEnd endOf(VN_ChapKind kind, int index, void *object)
{
    if (kind == VN_CHAP_SCENES)
        object = static_cast<__VN_Elem *>(object)->data;
    return {VN_cid.id[kind], index, object};
}

// The present state of an element without its record. Its digest tells whether the rest has to be compared
static KnownElement presentState(const __VN_Elem *elem, VN_ChapKind kind, const KnownElement &former)
{
    KnownElement now;
    if (elem->deleteState != VN_ELEM_LIVE)
        return now;
    now.object = kind == VN_CHAP_SCENES ? const_cast<__VN_Elem *>(elem) : elem->data.object;
    if (!now.object)
        return now;
    now.digest = digestOf(elem, &now.isDriven);
    if (kind == VN_CHAP_CLUSTERS || kind == VN_CHAP_LATTICES || kind == VN_CHAP_NSELECTIONS)
        now.part = std::make_shared<RelationEnd>(endOf(kind, elem->index, now.object));
    const __VN_Model *model = modelOf(VN_cid.id[kind], now.object);
    if (now.isDriven && now.digest) // 1 << 32 marks it even if it has no curves
        now.digest =
            (now.digest ^ KeptCurves::digestOf(elem, /*withSnapshots=*/true) ^ uint64_t(1) << 32) | 1;
    if (kind == VN_CHAP_MODELS)
        noteShape(elem, model, former, &now);
    if (model && model->type == VN_MODELTYPE_META_SYSTEM) // its groups are in its definition
        now.digest = 0;
    if (model && now.digest) {
        const uint64_t own = vn_modelRecordDigest(model);
        now.digest = own ? (now.digest ^ own ^ now.state << 1) | 1 : 0;
    }
    return now;
}

bool history::isOfEffect(const __VN_Elem *elem)
{
    if (elem)
        for (VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.id == VN_REL_CUSTOM_EFFECT)
                return true;
    return false;
}

static Goals goalsNow()
{
    Goals goals;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model *end = vn_modelOf(node);
        const int axes = end ? vn_invKinUsersAxes(end) : 0;
        if (!axes)
            continue;
        const vn_WithUsersValues users(vn_currentDict(), end);
        VN_Vector goal = vn_goalOf(end);
        for (int axis = 0; axis < 3; ++axis)
            if (!(axes & 1 << axis))
                vn_axis(goal, axis) = 0; // changes with the time
        goals.emplace(end->elem, std::pair(RelationEnd(chapters::models, end->elem, end), goal));
    }
    return goals;
}

static void setGoal(__VN_Model *end, VN_Vector goal)
{
    const vn_WithUsersValues users(vn_currentDict(), end);
    VN_Vector newGoal = vn_goalOf(end);
    for (int axis = 0, axes = vn_invKinUsersAxes(end); axis < 3; ++axis)
        if (axes & 1 << axis)
            vn_axis(newGoal, axis) = vn_axis(goal, axis);
    VN_invKinSetGoal(end, newGoal);
}

// ---- What differs

static bool isSame(const std::shared_ptr<const Relations> &a, const std::shared_ptr<const Relations> &b)
{
    return a == b || (a && b ? a->all() == b->all() : !a && !b);
}

static vn_FieldSet changedFields(VN_ChapKind kind, const SceneChanges::ElementState &before,
                                 const SceneChanges::ElementState &after)
{
    const vn_FieldSet fields =
        before.record && after.record ? vn_modelRecordDifferences(*before.record, *after.record) : 0;
    return kind == VN_CHAP_WAVES ? fields & vn_placeFields : fields;
}

template <class Kept>
static bool isSame(const std::shared_ptr<const Kept> &a, const std::shared_ptr<const Kept> &b)
{
    return a == b || (a && b && *a == *b);
}

static bool areGroupsSame(const vn_MetaGrouping *a, const vn_MetaGrouping *b)
{
    return a && b ? a->isSame(*b) : a == b;
}

static VN_MetaSystem *metaSystemOf(const __VN_Model *model)
{
    return model && model->type == VN_MODELTYPE_META_SYSTEM ? static_cast<VN_MetaSystem *>(model->definition)
                                                            : nullptr;
}

// Adds the differences of an element. withoutTime: the present state, but without changes that only the time has made
// since the command began
static void compare(VN_ChapKind kind, int index, const KnownElement &before, const KnownElement &after,
                    const SceneChanges::ElementState &withoutTime, std::vector<SceneChanges::Change> *changes)
{
    if (!before.isSameObject(after)) {
        // The element was added or deleted. The other states of the step hold the object itself.
        if (before.object) {
            changes->push_back({before.part ? *before.part : endOf(kind, index, before.object),
                                before.content,
                                {},
                                /*relationsDiffer=*/true,
                                /*curvesDiffer=*/true,
                                /*settingsDiffer=*/true,
                                vn_allFields});
            changes->back().wasDeleted = true;
        }
        if (after.object && !after.content.isEmpty()) {
            changes->push_back({endOf(kind, index, after.object),
                                {},
                                after.content,
                                /*relationsDiffer=*/true,
                                /*curvesDiffer=*/true,
                                /*settingsDiffer=*/true,
                                vn_allFields});
            changes->back().wasAdded = true;
        }
        return;
    }
    const bool relationsDiffer = !isSame(before.content.relations, withoutTime.relations),
               curvesDiffer = !isSame(before.content.curves, after.content.curves),
               settingsDiffer = before.content.effect != withoutTime.effect ||
                                !areGroupsSame(before.content.groups.get(), after.content.groups.get());
    const vn_FieldSet own = changedFields(kind, before.content, withoutTime);
    // Values that only the time has changed are restored too, unless undo goes to another frame.
    vn_FieldSet fields =
        timesBefore.current == VN_frameCurrent ? changedFields(kind, before.content, after.content) : own;
    const vn_FieldSet fromTime = fields & ~own;
    // Whatever drives a model may set its values only after the command, so all values that can be driven are restored.
    if (relationsDiffer || curvesDiffer || before.isDriven != after.isDriven)
        fields |= kind == VN_CHAP_WAVES ? vn_placeFields : vn_drivenFields;
    if (relationsDiffer || curvesDiffer || settingsDiffer || fields != 0)
        changes->push_back({endOf(kind, index, after.object), before.content, after.content, relationsDiffer,
                            curvesDiffer, settingsDiffer, fields, fromTime});
}

// Other models that a new driver of this model moves at the next evaluation: the joints of its chain, and the partner
// in a symmetry constraint
static std::vector<__VN_Model *> movedWith(__VN_Elem *elem, __VN_Model *model)
{
    std::vector<__VN_Model *> others;
    __VN_Model *root = VN_skeChainRoot(model);
    if (vn_modelIsSkeletonPart(model) && root)
        for (__VN_Model *part = root->son; part && !vn_modelIsEffector(part); part = part->son)
            others.push_back(part);
    for (const __VN_Elem *partner : vn_relationTargets(vn_currentDict(), elem, VN_RELGR_TRANSFO,
                                                       VN_REL_SYMMETRY_CONSTRAINT, chapters::models))
        others.push_back(vn_modelOf(partner));
    return others;
}

// Adds models that are moved by a driver, since undo at another frame has to restore them although the command didn't
// change them.
static void addMovedWith(std::vector<SceneChanges::Change> *changes)
{
    std::set<const void *> own;
    for (const SceneChanges::Change &change : *changes)
        own.insert(change.owner.object);
    std::vector<SceneChanges::Change> added;
    for (const SceneChanges::Change &change : *changes) {
        const bool isDriven = change.owner.chapter == chapters::models && !change.wasAdded &&
                              !change.wasDeleted && (change.fields & vn_drivenFields) == vn_drivenFields;
        __VN_Elem *elem = isDriven ? change.owner.find() : nullptr;
        if (!elem)
            continue;
        for (__VN_Model *other : movedWith(elem, vn_modelOf(elem))) {
            const std::vector<KnownElement> &all = knownScene.elements[0];
            const KnownElement *kept =
                other && size_t(other->elem) < all.size() ? &all[size_t(other->elem)] : nullptr;
            if (kept && kept->content.record && own.insert(other).second)
                added.push_back({endOf(VN_CHAP_MODELS, other->elem, other), kept->content, kept->content,
                                 /*relationsDiffer=*/false, /*curvesDiffer=*/false, /*settingsDiffer=*/false,
                                 vn_placeFields, /*fromTime=*/vn_placeFields});
        }
    }
    std::ranges::move(added, std::back_inserter(*changes));
}

static std::vector<SceneChanges::Goal> changedGoals(const Goals &before, const Goals &after)
{
    std::vector<SceneChanges::Goal> changed;
    for (const auto &[index, goal] : before) {
        const auto now = after.find(index);
        const bool isThere = now != after.end() && now->second.first.isSame(goal.first);
        if (!isThere)
            changed.push_back({goal.first, goal.second, {}});
        else if (length(now->second.second - goal.second) > 0)
            changed.push_back({goal.first, goal.second, now->second.second});
    }
    for (const auto &[index, goal] : after)
        if (const auto former = before.find(index);
            former == before.end() || !former->second.first.isSame(goal.first))
            changed.push_back({goal.first, {}, goal.second});
    return changed;
}

namespace
{
// An element that has changed since the last comparison
struct ChangedElement {
    int index;
    KnownElement now;
    SceneChanges::ElementState withoutTime = {}; // for compare()
};
} // namespace

static void readRecords(int chapter, std::vector<ChangedElement> &changed,
                        SceneChanges::ElementState &(*contentOf)(ChangedElement &))
{
    std::vector<__VN_Model *> models;
    std::vector<SceneChanges::ElementState *> contents;
    for (ChangedElement &each : changed)
        if (__VN_Model *model = each.now.object ? modelOf(chapter, each.now.object) : nullptr) {
            models.push_back(model);
            contents.push_back(&contentOf(each));
        }
    std::vector<vn_ModelRecord> records = vn_modelRecordsOf(models);
    for (size_t i = 0; i < records.size(); ++i)
        contents[i]->record = std::make_shared<vn_ModelRecord>(std::move(records[i]));
}

static std::vector<ChangedElement> findChanged(VN_ChapKind kind, const VN_ElemList &list,
                                               const std::vector<KnownElement> &all)
{
    constexpr int PIECE = 1 << 10; // takes a tenth of a millisecond
    std::vector<std::vector<ChangedElement>> pieces(size_t(list.nbElems / PIECE + 1));
    VN_parallelFor(list.nbElems, PIECE, [&](int64_t first, int64_t last) {
        std::vector<ChangedElement> &own = pieces[size_t(first / PIECE)];
        for (int i = int(first); i < last; ++i) {
            const KnownElement &former = all[size_t(i)];
            KnownElement now = presentState(list.elems[i], kind, former);
            if (now.isSameObject(former) && (!now.object || (now.digest && now.digest == former.digest)))
                continue;
            if (now.object) {
                now.content.relations = relationsOf(list.elems[i], VN_cid.id[kind]);
                now.content.curves = KeptCurves::of(list.elems[i]);
            }
            own.push_back({i, std::move(now)});
        }
    });
    std::vector<ChangedElement> result;
    for (std::vector<ChangedElement> &piece : pieces)
        std::ranges::move(piece, std::back_inserter(result));
    for (ChangedElement &each : result) {
        __VN_Model *model = each.now.object ? modelOf(VN_cid.id[kind], each.now.object) : nullptr;
        if (model && model->role == VN_ALGO_CUS_ICON)
            each.now.content.effect = vn_iconSettings(model);
        if (const VN_MetaSystem *system = metaSystemOf(model))
            each.now.content.groups = std::make_shared<vn_MetaGrouping>(system);
    }
    readRecords(VN_cid.id[kind], result,
                [](ChangedElement &each) -> SceneChanges::ElementState & { return each.now.content; });
    return result;
}

static void readWithoutTime(int chapter, const VN_ElemList &list, std::vector<ChangedElement> &changed)
{
    for (ChangedElement &each : changed) {
        each.withoutTime = each.now.content;
        if (!each.withoutTime.effect.empty() && timesBefore.current != VN_frameCurrent)
            each.withoutTime.effect =
                vn_iconSettingsAt(modelOf(chapter, each.now.object), timesBefore.current);
    }
    const vn_WithoutTime still(changed.empty() ? nullptr : vn_currentDict(), vn_WithoutTime::COMMAND);
    if (!still.changesAny())
        return;
    for (ChangedElement &each : changed)
        if (each.now.content.relations)
            each.withoutTime.relations = relationsOf(list.elems[each.index], chapter);
    readRecords(chapter, changed,
                [](ChangedElement &each) -> SceneChanges::ElementState & { return each.withoutTime; });
}

// Compares all elements of a chapter with the last comparison, and adds the differences to `changes`, which may be null
static void compareChapter(VN_ChapKind kind, std::vector<KnownElement> *all,
                           std::vector<SceneChanges::Change> *changes)
{
    const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), VN_cid.id[kind]);
    if (!list)
        return;
    all->resize(std::max(all->size(), size_t(list->nbElems)));
    std::vector<ChangedElement> changed = findChanged(kind, *list, *all);
    if (changes)
        readWithoutTime(VN_cid.id[kind], *list, changed);
    for (ChangedElement &each : changed) {
        KnownElement &former = (*all)[size_t(each.index)];
        if (changes) {
            compare(kind, each.index, former, each.now, each.withoutTime, changes);
            tellUnsaved(former, each.now, list->elems[each.index]);
        }
        former = std::move(each.now);
    }
}

static void compareScene(std::vector<SceneChanges::Change> *changes)
{
    knownScene.formulas = KeptFormulas::ofScene(knownScene.formulas.get());
    knownScene.animations = LooseAnimations::ofScene(knownScene.animations.get());
    for (size_t i = 0; i < watchedChapters.size(); ++i)
        compareChapter(watchedChapters[i], &knownScene.elements[i], changes);
    knownScene.dict = VN_procData->dictIndex;
}

static void noteDevices()
{
    const _vn_Chns *devices = VN_chnGetChannelSetup();
    // Both texts are written now, since elements may have got other names, as by the scene's first save.
    const auto textOf = [](const _vn_Chns *setup) { return setup ? vn_chnSetupText(*setup) : ""; };
    if (textOf(devices) != textOf(knownScene.devices.get()))
        knownScene.devices = devices ? std::make_shared<_vn_Chns>(*devices) : nullptr;
}

void PlayTimes::apply() const
{
    vn_PlayTimes::apply();
    vn_enableEvaluation(evaluates);
}

void history::forgetScene()
{
    knownScene = {};
    isWatching = false;
}

void history::stopWatching()
{
    isWatching = false;
}

// Brings the kept state up to date before a command. Most elements are unchanged since the last command, so this is
// fast.
void history::watchScene()
{
    timesBefore = PlayTimes();
    vn_savedState(vn_currentDict()).values.beginCommand(*vn_currentDict());
    if (knownScene.dict != VN_procData->dictIndex)
        knownScene = {};
    compareScene(/*changes=*/nullptr);
    noteDevices();
    knownScene.goals = goalsNow();
    isWatching = true;
}

void vn_historyTellLostFormulas()
{
    if (isWatching && knownScene.formulas && knownScene.dict == VN_procData->dictIndex)
        knownScene.formulas->tellLost();
}

std::unique_ptr<SceneChanges> history::findSceneChanges()
{
    if (!std::exchange(isWatching, false) || knownScene.dict != VN_procData->dictIndex)
        return nullptr;
    auto sceneChanges = std::make_unique<SceneChanges>();
    const std::shared_ptr<const KeptFormulas> formulas = knownScene.formulas;
    const std::shared_ptr<const LooseAnimations> animations = knownScene.animations;
    compareScene(&sceneChanges->changes);
    addMovedWith(&sceneChanges->changes);
    if (!isSame(formulas, knownScene.formulas))
        sceneChanges->formulas.emplace(formulas, knownScene.formulas);
    if (!isSame(animations, knownScene.animations))
        sceneChanges->animations.emplace(animations, knownScene.animations);

    const std::shared_ptr<const _vn_Chns> devices = knownScene.devices;
    noteDevices();
    const bool isNewAndEmpty = !devices && VN_chnSetupDefault();
    if (devices != knownScene.devices && !isNewAndEmpty)
        sceneChanges->devices.emplace(devices, knownScene.devices);
    if (const PlayTimes times; !times.playsAs(timesBefore))
        sceneChanges->times.emplace(timesBefore, times);
    const Goals goals = std::exchange(knownScene.goals, goalsNow());
    sceneChanges->goals = changedGoals(goals, knownScene.goals);
    return sceneChanges->changes.empty() && sceneChanges->goals.empty() && sceneChanges->isIdle()
               ? nullptr
               : std::move(sceneChanges);
}

bool SceneChanges::isIdle() const
{
    return std::ranges::none_of(changes, &Change::isByCommand) && !formulas && !animations && !devices &&
           !times;
}

// ---- Undone, and done again

#ifdef LUMACAST_CHECKS
// Reports changes that only the comparison has found: those that commands saved are already restored here.
static void tellForgotten(const SceneChanges::Change &change, __VN_Elem *elem,
                          const SceneChanges::ElementState &wanted)
{
    std::string what;
    if (change.relationsDiffer && !isSame(relationsOf(elem, change.owner.chapter), wanted.relations))
        what += " relations";
    if (change.curvesDiffer && !isSame(KeptCurves::of(elem), wanted.curves))
        what += " curves";
    if (__VN_Model *model = wanted.record ? modelOf(change.owner.chapter, elem->data) : nullptr) {
        const vn_FieldSet fields = vn_modelRecordDifferences(vn_modelRecordOf(model), *wanted.record) &
                                   change.fields & ~change.fromTime;
        for (int code = 0; code < 64; ++code)
            if (fields & vn_field(code))
                what += " field " + std::to_string(code);
    }
    if (!what.empty())
        fprintf(stderr, "No saver had of %s:%s\n", elem->listNode ? elem->listNode->name : "", what.c_str());
}
#else
static void tellForgotten(const SceneChanges::Change &, __VN_Elem *, const SceneChanges::ElementState &) {}
#endif

// Restores the settings of an effect's icon or of a system of metaballs
static void restoreSettings(__VN_Model *model, const SceneChanges::ElementState &wanted)
{
    VN_MetaSystem *system = metaSystemOf(model);
    if (system && wanted.groups)
        wanted.groups->restoreIn(system);
    else if (!system)
        vn_iconSetSettings(model, wanted.effect);
}

static void setDevices(const _vn_Chns *devices)
{
    if (devices)
        *vn_vantChn = *devices;
    else
        vn_chnReset(*vn_vantChn);
}

void SceneChanges::restore(bool redo, Changes &updates)
{
    // Hierarchies whose relations change. The shapes of all others stay, since nothing would compute them again while
    // evaluation is off.
    std::set<__VN_Model *> tied;
    bool curvesDiffer = false;
    const LooseAnimations *loose =
        animations ? (redo ? animations->second : animations->first).get() : nullptr;
    if (animations)
        LooseAnimations::removeOthers(loose);
    std::vector<vn_RecordChange> records;
    std::set<const __VN_Model *> paths;
    for (Change &change : changes) {
        const bool isGone = redo ? change.wasDeleted : change.wasAdded; // another element may have its name
        __VN_Elem *elem = isGone ? nullptr : change.owner.find();
        const ElementState &wanted = redo ? change.after : change.before;
        if (!elem)
            continue;
        tellForgotten(change, elem, wanted);
        if (change.relationsDiffer) {
            static const Relations none;
            const std::shared_ptr<const Relations> now = relationsOf(elem, change.owner.chapter);
            Relations restored = wanted.relations ? *wanted.relations : Relations();
            restored.replace(elem, change.owner.chapter, now ? *now : none);
            if (__VN_Model *model = modelOf(change.owner.chapter, elem->data))
                tied.insert(VN_modelRoot(model));
        }
        if (change.curvesDiffer) {
            KeptCurves::apply(wanted.curves.get(), elem, change.owner.chapter, &paths);
            curvesDiffer = true;
        }
        if (change.settingsDiffer && change.owner.chapter == chapters::models)
            restoreSettings(vn_modelOf(elem), wanted);
        if (wanted.record)
            if (__VN_Model *model = modelOf(change.owner.chapter, elem->data))
                records.push_back({model, wanted.record.get(), change.fields});
    }
    vn_pathRenewMarks(paths);
    if (animations)
        LooseAnimations::addMissing(loose);
    if (formulas)
        KeptFormulas::apply((redo ? formulas->second : formulas->first).get());
    std::ranges::for_each(tied, vn_treeUpdateDeformers);
    const Goals others = goalsNow(); // restoring placements drops these goals, so they are set again
    vn_modelRecordsRestore(records);
    for (const auto &[index, goal] : others)
        setGoal(static_cast<__VN_Model *>(goal.first.object), goal.second);
    for (const Goal &goal : goals)
        if (const std::optional<VN_Vector> &wanted = redo ? goal.after : goal.before)
            if (__VN_Elem *elem = goal.end.find())
                setGoal(vn_modelOf(elem), *wanted);
    if (curvesDiffer) // keys of simulations, or the curves that switch them, may have changed
        vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) {
            if (!vn_dynaTransitionCurve(chain))
                VN_dynaAlgoTypeSet(chain, VN_ROLE_KINEMATIC);
            VN_dynaSimulationCheckExistence(chain);
        });
    if (times)
        (redo ? times->second : times->first).apply();
    if (devices && vn_vantChn)
        setDevices((redo ? devices->second : devices->first).get());
    updates.placement = true;
}

size_t SceneChanges::bytes() const
{
    size_t sum = 0;
    for (const Change &change : changes)
        for (const ElementState *content : {&change.before, &change.after})
            sum += (content->record ? content->record->bytes.size() : 0) +
                   (content->curves ? content->curves->bytes() : 0);
    return sum;
}
