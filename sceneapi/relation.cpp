/*
 * Creates, removes, switches and lists relations between the elements of a scene. A relation
 * starts at the passive element and points to the active one. Creating and removing first look for
 * the type in `specials`, whose rows lead through joinAll to functions that do more than add a
 * relation; other types go through eachRelation, which distributes the active elements over the
 * rules of the type, checks everything and then works pair by pair. The activation functions go
 * through withTable, which finds the existing relations of all pairs first. The last functions
 * count the relations of one element and then fill the caller's array with handles.
 */
#include "sceneapi/relation.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/construction/surface_frame.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/light.h"
#include "core/system/alloc.h"
#include "sceneapi/accessor.h"
#include "sceneapi/camera.h"
#include "sceneapi/constraint.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/light.h"
#include "sceneapi/material.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/types.h"

// --- types that need more than a relation

namespace
{
// With 4 active and 3 passive elements, ONE_EACH makes 3 calls, TWO_EACH makes 2 with a pair of
// active elements each, and ALL makes 12.
enum Layout { ONE_EACH, TWO_EACH, ALL }; // of the active elements, for each passive one

using Join = int (*)(const QLN_Scene *, const QLN_Elem *active, const QLN_Elem *passive);

// Joins get a pointer to the first active element of their block. With TWO_EACH they may also read
// active[1], but with the other layouts they must not, since it may belong to another pair or lie
// beyond the array.
struct Special {
    int type;
    Layout layout;
    Join create, destroy; // without `destroy`, removing the relation is enough
};
} // namespace

// For deformations: `surface` and `branch` as in qln_modelRelationDestroyDeform
static constexpr int onCurve = 0, onSurface = 1, alone = 0, withBranch = 1;

// Join is a plain function pointer and has no place for the fourth argument, so the value is fixed
// as a template argument. Each row of the table thus gets a function of its own.
template <int (*bend)(const QLN_Scene *, const QLN_Elem *, const QLN_Elem *, int), int branch>
static int createDeform(const QLN_Scene *scene, const QLN_Elem *active, const QLN_Elem *passive)
{
    return bend(scene, active, passive, branch);
}

// `surface` and `branch` must match the function that the same row uses for creating. The row for
// VN_REL_BRANCH_SURFACE_FITTING creates with withBranch, so it destroys with onSurface and
// withBranch.
template <int surface, int branch>
static int destroyDeform(const QLN_Scene *scene, const QLN_Elem *active, const QLN_Elem *passive)
{
    return qln_modelRelationDestroyDeform(scene, active, passive, surface, branch);
}

// One body serves all types of paths in the table, and pathRel tells them apart. `active` goes on
// as a pointer to the whole block of two.
template <int pathRel>
static int destroyPath(const QLN_Scene *scene, const QLN_Elem *active, const QLN_Elem *passive)
{
    return qln_relationDestroyPath(scene, active, passive, pathRel, /*fcurveType=*/0);
}

// Reads active[0] and active[1], so its row must have the layout TWO_EACH.
static int createClusterCentre(const QLN_Scene *scene, const QLN_Elem *active, const QLN_Elem *passive)
{
    return qln_modelRelationCreateClusterCtr(scene, &active[0], &active[1], passive);
}

// Puts a model on the list of a selective light, or removes it
template <bool isListed>
static int chooseLit(const QLN_Scene *scene, const QLN_Elem *model, const QLN_Elem *lamp)
{
    // The model is the active element and the light the passive one. Both are resolved before the
    // list is changed, so a wrong handle leaves the light as it was. A false result from
    // vn_lightSetListed becomes the error that the light isn't selective.
    return qln_withModel(scene, model, [=](__VN_Elem *, __VN_Model *lit) {
        __VN_Elem *elem;
        if (const int status =
                qln_elementOfKind(scene, lamp, VN_CHAP_LIGHTS, "QLN_relation: Element is not a Light", &elem))
            return status;
        return vn_lightSetListed(vn_lightOf(elem), lit, isListed)
                   ? 0
                   : VN_error(VN_ERR_ERROR, "QLN_relation: The Light is not selective");
    });
}

// Swaps the arguments for functions that take the passive element first
template <int (*join)(const QLN_Scene *, const QLN_Elem *, const QLN_Elem *)>
static int withArgumentsSwapped(const QLN_Scene *scene, const QLN_Elem *active, const QLN_Elem *passive)
{
    // For VN_REL_MODEL_MATERIAL the passive element is the model and the active one the material,
    // while QLN_modelRelationCreateMat takes the model first.
    return join(scene, passive, active);
}

// The rows here bypass eachRelation when relations are created, and with it the rules of the
// dictionary, the check of chapters and the check of `data`. The functions in a new row therefore
// have to verify their own handles. Rows with a null `destroy` return to eachRelation for the
// removal. The first row with a matching type is used, so a second one would have no effect.
static constexpr Special specials[] = {
    {VN_REL_POSITION_LIMIT, ONE_EACH, qln_modelRelationCreateCnsPosLim, nullptr},
    {VN_REL_ROTATION_LIMIT, ONE_EACH, qln_modelRelationCreateCnsRotLim, nullptr},
    {VN_REL_DIRECTION_CONSTRAINT, ONE_EACH, qln_modelRelationCreateCnsDir, nullptr},
    {VN_REL_TANGENT_CONSTRAINT, ONE_EACH, qln_modelRelationCreateCnsTang, nullptr},
    {VN_REL_CLUSTER_CENTRE_MATRIX, TWO_EACH, createClusterCentre, nullptr},
    {VN_REL_NODE_CURVE_FITTING, TWO_EACH, createDeform<qln_modelRelationCreateSplDeform, alone>,
     destroyDeform<onCurve, alone>},
    {VN_REL_BRANCH_CURVE_FITTING, TWO_EACH, createDeform<qln_modelRelationCreateSplDeform, withBranch>,
     destroyDeform<onCurve, withBranch>},
    {VN_REL_NODE_SURFACE_FITTING, TWO_EACH, createDeform<qln_modelRelationCreatePtchDeform, alone>,
     destroyDeform<onSurface, alone>},
    {VN_REL_BRANCH_SURFACE_FITTING, TWO_EACH, createDeform<qln_modelRelationCreatePtchDeform, withBranch>,
     destroyDeform<onSurface, withBranch>},
    {VN_REL_MODEL_PATH, TWO_EACH, qln_modelRelationCreatePath, destroyPath<VN_REL_MODEL_PATH>},
    {VN_REL_CAMERA_PATH, TWO_EACH, qln_cameraRelationCreateCamPath, destroyPath<VN_REL_CAMERA_PATH>},
    {VN_REL_INTEREST_PATH, TWO_EACH, qln_cameraRelationCreateCamIntPath, destroyPath<VN_REL_INTEREST_PATH>},
    {VN_REL_LIGHT_PATH, TWO_EACH, qln_lightRelationCreateLigPath, destroyPath<VN_REL_LIGHT_PATH>},
    {VN_REL_LIGHT_INTEREST_PATH, TWO_EACH, qln_lightRelationCreateLigIntPath,
     destroyPath<VN_REL_LIGHT_INTEREST_PATH>},
    {VN_REL_SELECTIVE_MODELS, ALL, chooseLit<true>, chooseLit<false>},
    {VN_REL_MODEL_MATERIAL, ALL, withArgumentsSwapped<QLN_modelRelationCreateMat>,
     withArgumentsSwapped<QLN_modelRelationDestroyMat>},
    {VN_REL_GLOBAL_TEXTURE2D, ALL, withArgumentsSwapped<QLN_modelRelationCreateT2DGlb>,
     withArgumentsSwapped<QLN_modelRelationDestroyT2DGlb>},
    {VN_REL_GLOBAL_TEXTURE3D, ALL, withArgumentsSwapped<QLN_modelRelationCreateT3DGlb>,
     withArgumentsSwapped<QLN_modelRelationDestroyT3DGlb>},
    {VN_REL_LOCAL_TEXTURE2D, ALL, withArgumentsSwapped<QLN_materialRelationCreateT2DLoc>,
     withArgumentsSwapped<QLN_materialRelationDestroyT2DLoc>},
    {VN_REL_LOCAL_TEXTURE3D, ALL, withArgumentsSwapped<QLN_materialRelationCreateT3DLoc>,
     withArgumentsSwapped<QLN_materialRelationDestroyT3DLoc>},
};

// Null isn't an error. It sends the caller on to eachRelation.
static const Special *specialOf(int relation)
{
    const Special *match = std::find_if(std::begin(specials), std::end(specials),
                                        [=](const Special &s) { return s.type == relation; });
    return match == std::end(specials) ? nullptr : match;
}

static int joinAll(Join join, Layout layout, const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                   int nbPassive, const QLN_Elem *passive)
{
    int status = 0;
    if (layout == ALL) {
        // The outer loop has no test of its own, but after a failure the inner condition prevents
        // further calls, so the first error is returned. Relations made before it stay.
        for (int i = 0; i < nbActive; ++i)
            for (int j = 0; j < nbPassive && status == 0; ++j)
                status = join(scene, &active[i], &passive[j]);
        return status;
    }

    // With TWO_EACH, 5 active and 3 passive elements give min(5 / 2, 3) = 2 calls: active 0 and 1
    // with passive 0, then active 2 and 3 with passive 1. The fifth active and the third passive
    // element are left out without an error.
    const int step = layout == TWO_EACH ? 2 : 1;
    for (int i = 0; i < std::min(nbActive / step, nbPassive) && status == 0; ++i)
        status = join(scene, &active[size_t(i) * size_t(step)], &passive[i]);
    return status;
}

// --- types that are relations only

namespace
{
// An active element as one part of a relation
struct ActiveElement {
    // Needed because listParts can leave elements out, so the place of a part in its vector may
    // differ from the place of its element.
    int active; // place in the array
    int rule;   // from 1
    // How often all rules were used before this element, from 0. It must stay below the fanout of
    // the rule.
    int pass;
    // The src values describe the passive element and the dst values the active one. srcGroup is
    // the group among the forward relations of the passive element in which findRelation searches.
    int srcChapter, dstChapter, srcGroup, dstGroup;
};
} // namespace

// Distributes the active elements over the rules of the type, again and again from the first rule on. Elements beyond
// what a rule can take are left out.
static int listParts(int relation, int nbActive, std::vector<ActiveElement> *parts)
{
    // A type without rules is unknown, so this is also the test of the caller's number.
    const int nbRules = VN_reldictGetRelNbRules(&VN_RD, relation);
    if (nbRules < 1)
        return VN_error(VN_ERR_RELATION_ID, "QLN_relation", relation);

    // With 2 rules, the active elements 0 to 3 get rule 1, rule 2, rule 1, rule 2, the first two
    // in pass 0 and the others in pass 1. If the fanout is 1 for rule 1 and 2 for rule 2, element
    // 2 is left out but element 3 is kept.
    for (int i = 0; i < nbActive; ++i) {
        ActiveElement part = {i, i % nbRules + 1, i / nbRules, -1, -1, 0, 0};
        int rank, fanout;
        // The rule lies within the number that the dictionary gave, so a failure means that the
        // dictionary contradicts itself, not that the caller made a mistake.
        if (!VN_reldictGetRelAttributes(&VN_RD, relation, part.rule, /*unused=*/0, &part.srcChapter,
                                        &part.dstChapter, &part.srcGroup, &part.dstGroup, &rank, &fanout))
            return VN_error(VN_ERR_INTERNAL, "build/reldict", __LINE__);
        if (part.pass < fanout)
            parts->push_back(part);
    }
    return 0;
}

// A chapter below 0 in the dictionary stands for all elements that have a place in the scene.
static bool fits(int chapter, int wanted)
{
    if (wanted >= 0)
        return chapter == wanted;
    const VN_ChapKind kind = vn_chapterKind(chapter);
    return kind == VN_CHAP_MODELS || kind == VN_CHAP_CAMERAS || kind == VN_CHAP_LIGHTS ||
           kind == VN_CHAP_CLUSTERS;
}

static int verifyChapters(const std::vector<ActiveElement> &parts, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation)
{
    if (relation == VN_REL_EXPRESSION_LINK) // joins a formula to elements of any kind
        return 0;
    // In QLN_relationCreate the arguments are scene, nbActive, active, nbPassive and passive, so
    // `active` is the third and `passive` the fifth. The messages give these places, so a change
    // of the signature must be followed here.
    enum { ACTIVE_ARGUMENT = 3, PASSIVE_ARGUMENT = 5 }; // their places in the calls of clients
    const char *function = "qln_relationVerifyElements(): ";
    for (const ActiveElement &part : parts) {
        const int chapter = active[part.active].chapid;
        if (!fits(chapter, part.dstChapter))
            return VN_error(VN_ERR_PARAMETER_CHAPTER, function, chapter, ACTIVE_ARGUMENT, part.dstChapter);
        // The passive elements are the same for each part, so they are gone through once, along
        // with active element 0. That element has rule 1, so the chapter of this rule decides.
        for (int i = 0; i < nbPassive && part.active == 0; ++i)
            if (!fits(passive[i].chapid, part.srcChapter))
                return VN_error(VN_ERR_PARAMETER_CHAPTER, function, passive[i].chapid, PASSIVE_ARGUMENT,
                                part.srcChapter);
    }
    return 0;
}

// Whether the relation only mirrors a link between records. Without that link, the scene would contradict itself.
static bool tiesRecords(int relation)
{
    static constexpr int types[] = {
        VN_REL_PARENT_LINK,     VN_REL_SHAPE_ANIMATION,    VN_REL_NODE_LATTICE,  VN_REL_BRANCH_LATTICE,
        VN_REL_SHADER_INSTANCE, VN_REL_SHADER_REFERENCE,   VN_REL_MODEL_CLUSTER, VN_REL_CAMERA_PAIR,
        VN_REL_LIGHT_PAIR,      VN_REL_REFLECTION_TEXTURE, VN_REL_CUSTOM_EFFECT, VN_REL_EXPRESSION_LINK,
        VN_REL_PICTURE_SCRIPT};
    if (std::find(std::begin(types), std::end(types), relation) != std::end(types))
        return true;

    // Types whose first rule points to the animation chapter are refused as well, without being
    // listed. eachRelation runs listParts before this, so an unknown type has already ended with
    // its own error.
    int source, dest, srcGroup, dstGroup, rank, fanout;
    return VN_reldictGetRelAttributes(&VN_RD, relation, /*rule=*/1, /*unused=*/0, &source, &dest, &srcGroup,
                                      &dstGroup, &rank, &fanout) &&
           dest == chapters::animation;
}

// Whether only the editor makes relations of this type
static bool isOfEditor(int relation)
{
    static constexpr int types[] = {VN_REL_GLOBAL_ENVELOPE, VN_REL_MODEL_ENVELOPE, VN_REL_NODE_WAVE,
                                    VN_REL_BRANCH_WAVE,     VN_REL_WAVE_PATH,      VN_REL_INSTANCE_MASTER};
    return std::find(std::begin(types), std::end(types), relation) != std::end(types);
}

// Whether the evaluation needs the relation's data.
static bool needsData(int relation)
{
    // A type in this list has two effects in QLN_relationCreate: null `data` is refused, and the
    // surface frames of a passive model are kept while the relation is added.
    static constexpr int types[] = {
        VN_REL_SYMMETRY_CONSTRAINT, VN_REL_QUICK_STRETCH,    VN_REL_ANIMATED_BOOLEAN,
        VN_REL_EXTRUDED_SURFACE,    VN_REL_REVOLVED_SURFACE, VN_REL_SKINNED_SURFACE,
        VN_REL_FOUR_SIDED_SURFACE,  VN_REL_SURFACE_ZIP,      VN_REL_EXTRACTED_CURVE,
        VN_REL_TRIM_OR_PROJECTION,  VN_REL_SELECTION_MEMBER, VN_REL_EXPLICIT_PATH};
    return std::find(std::begin(types), std::end(types), relation) != std::end(types);
}

// A formula's relation is in the group of the parameter that the formula drives.
static VN_ARelation *findFormula(const __VN_Elem *driven, const QLN_Elem *formula)
{
    // The group isn't known from the rule, so all forward groups are searched. If the formula
    // drives several parameters of the element, the first link in the order of the lists is
    // returned.
    for (VN_ARelation &link : vn_relations(driven->forward))
        if (link.id == VN_REL_EXPRESSION_LINK && link.chapter == formula->chapid &&
            link.elem == formula->elemid)
            return &link;
    return nullptr;
}

static VN_ARelation *findRelation(const QLN_Elem *from, const QLN_Elem *to, int relation,
                                  const ActiveElement &part)
{
    // Searches the current dictionary, so the scene must have been made current, as qln_inScene
    // does for the callers.
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), from->chapid, from->elemid);
    if (elem && relation == VN_REL_EXPRESSION_LINK)
        return findFormula(elem, to);
    // A missing group means that the element has no such relation. It gives null like any other
    // relation that isn't found, and the caller decides whether that is an error.
    if (!elem || part.srcGroup < 0 || part.srcGroup >= elem->forward.nbGroups)
        return nullptr;

    const VN_RelList &list = elem->forward.groups[part.srcGroup];
    // Goes backwards, so among several equal relations the one nearest the end is found. The group
    // at the active element tells the rules apart. The pass isn't compared, so the same element
    // given in two passes of one rule finds the same relation twice.
    for (int i = list.nbRels - 1; i >= 0; --i) {
        VN_ARelation *result = list.rels[i];
        if (result->id == relation && result->chapter == to->chapid && result->elem == to->elemid &&
            result->group == part.dstGroup)
            return result;
    }
    return nullptr;
}

static int verifySameScene(const QLN_Scene *scene, int count, const QLN_Elem *elements)
{
    // An element belongs to the scene if it has the same dictionary number. Without this test, its
    // chapter and number would be looked up in the wrong dictionary and could hit another element.
    for (int i = 0; i < count; ++i)
        if (elements[i].ed != scene->dictIndex)
            return VN_error(QLN_ERR_OTHER_SCENE, "Elements do not belong to the same scene.");
    return 0;
}

// Calls work(part, active element, passive element) for each relation of the type that the arrays describe.
template <class Work>
static int eachRelation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                        const QLN_Elem *passive, int relation, Work work)
{
    return qln_inScene(scene, [&] {
        if (const int status = verifySameScene(scene, nbPassive, passive))
            return status;
        if (const int status = verifySameScene(scene, nbActive, active))
            return status;
        // All checks come before the first call of `work`, so a refused type or chapter leaves the
        // scene unchanged. listParts comes first because it refuses unknown types, which the later
        // tests then needn't handle.
        std::vector<ActiveElement> parts;
        if (const int status = listParts(relation, nbActive, &parts))
            return status;
        if (isOfEditor(relation))
            return VN_error(VN_ERR_NOT_SUPPORTED,
                            "QLN_relationCreate() and QLN_relationDestroy() for envelopes, "
                            "waves and instances");
        if (tiesRecords(relation))
            return VN_error(VN_ERR_NOT_SUPPORTED,
                            "QLN_relationCreate() and QLN_relationDestroy() for a type that "
                            "has functions of its own");

        if (const int status = verifyChapters(parts, active, nbPassive, passive, relation))
            return status;

        // Each part is joined to each passive element: 2 parts and 3 passive elements make 6
        // calls. The first failure ends the loop, and the pairs done before it aren't undone.
        // Active elements that listParts left out get no call and no error.
        for (const ActiveElement &part : parts)
            for (int i = 0; i < nbPassive; ++i)
                if (const int status = work(part, active[part.active], passive[i]))
                    return status;
        return 0;
    });
}

int QLN_relationCreate(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                       const QLN_Elem *passive, int relation, void *data)
{
    if (const int status = qln_refuseNull("QLN_relationCreate(): ",
                                          {{scene, "scene:"}, {active, "active:"}, {passive, "passive:"}}))
        return status;
    // An empty side means that there is nothing to join. This counts as success before the type is
    // looked at, so even an unknown type gives 0 here.
    if (nbActive <= 0 || nbPassive <= 0)
        return 0;
    // `data` isn't passed on for these types and isn't checked either.
    if (const Special *special = specialOf(relation))
        return joinAll(special->create, special->layout, scene, nbActive, active, nbPassive, passive);
    // `data` describes one relation, so it can't be shared by several pairs. A type that needs it
    // must therefore be created with one active and one passive element per call.
    if ((needsData(relation) && !data) || (data && (nbActive > 1 || nbPassive > 1)))
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_relationCreate(): data:");

    return eachRelation(
        scene, nbActive, active, nbPassive, passive, relation,
        [=](const ActiveElement &part, const QLN_Elem &to, const QLN_Elem &from) {
            VN_ElemDict *dict = vn_currentDict();
            const __VN_Elem *fromElem = VN_elemdictGetElem(dict, from.chapid, from.elemid);
            // Has to be asked before the relation is added, since afterwards the new relation
            // itself would be found.
            const bool isFirst = fromElem && vn_relCheck(&fromElem->forward, VN_RELGR_GEOM, relation) < 0;
            // The object is made before the relation is added and lives until the lambda ends, so
            // it spans the whole change, including the returns with an error. It stays empty for
            // other types and for elements that aren't models.
            std::optional<vn_KeepSurfaceFrames> frames; // also of a surface that gets one more curve
            if (fromElem && needsData(relation) && from.chapid == chapters::models)
                frames.emplace(vn_modelOf(fromElem));
            // The passive element comes first in both pairs of arguments, since the relation
            // starts there. With the arguments the other way round, the relation would be searched
            // at the wrong element later.
            if (!VN_elemdictAddUnCompleteRelation(dict, &VN_RD, from.chapid, to.chapid, from.elemid,
                                                  to.elemid, relation, part.rule, part.pass, data))
                return VN_error(VN_ERR_ADD_RELATION_PAIR, "relationCreateDestroy():", relation);
            // A surface that already had a relation of this type has its frame, so one more curve
            // doesn't begin another.
            if (frames && isFirst)
                vn_surfaceFrameBegin(fromElem, relation);
            // The plane may be a descendant of the model, and would then follow the model that stands on it.
            const bool isPlane = relation == VN_REL_BOUND_PLANE || relation == VN_REL_PIVOT_PLANE;
            // The cycle can be seen only with the relation in the dictionary. So it is added
            // first, then tested, and taken out below with the same rule and pass if it closes a
            // cycle. Types other than the two planes skip the test.
            if (!isPlane ||
                !vn_elemdictClosesCycle(&VN_RD, dict, VN_elemdictGetElem(dict, from.chapid, from.elemid)))
                return 0;
            VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, from.chapid, to.chapid, from.elemid, to.elemid,
                                               relation, part.rule, part.pass, /*serial=*/-1);
            return VN_error(VN_ERR_ERROR, "QLN_relationCreate(): The plane follows the model, not set");
        });
}

int QLN_relationDestroy(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                        const QLN_Elem *passive, int relation)
{
    if (const int status = qln_refuseNull("QLN_relationDestroy(): ",
                                          {{scene, "scene:"}, {active, "active:"}, {passive, "passive:"}}))
        return status;
    if (nbActive <= 0 || nbPassive <= 0)
        return 0;
    const Special *special = specialOf(relation);
    // Special types without a function for removal go on to eachRelation, where the relation is
    // found and removed like a plain one.
    if (special && special->destroy)
        return joinAll(special->destroy, special->layout, scene, nbActive, active, nbPassive, passive);

    return eachRelation(
        scene, nbActive, active, nbPassive, passive, relation,
        [=](const ActiveElement &part, const QLN_Elem &to, const QLN_Elem &from) {
            // Looked up before the removal, since the number of its curve is stored in the
            // relation and would be lost with it.
            const VN_ARelation *existing = findRelation(&from, &to, relation, part);
            // The curve goes before the relation that refers to it, or it would be left without an
            // owner. After this, `existing` is just tested for null and not read again.
            if (existing && existing->fcvElem >= 0) { // the curve that switches the relation on and off
                QLN_Elem curve = {scene->dictIndex, chapters::animation, existing->fcvElem, -1, 0};
                QLN_fcurveDestroy(scene, &curve);
            }
            return existing && VN_elemdictRemoveUncompleteRelPair(vn_currentDict(), &VN_RD, from.chapid,
                                                                  to.chapid, from.elemid, to.elemid, relation,
                                                                  part.rule, part.pass, /*serial=*/-1)
                       ? 0
                       : VN_error(VN_ERR_REMOVE_RELATION_PAIR, "relationCreateDestroy():", relation);
        });
}

// --- tables of relations

int qln_relationVerifyElements(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation)
{
    // Handles are verified before their chapters are compared with the rules. Unlike eachRelation,
    // this doesn't refuse types of the editor or types that tie records, so their relations can
    // still be switched and given activation curves.
    for (int i = 0; i < nbActive; ++i)
        if (const int status = qln_elementVerify(scene, &active[i]))
            return status;
    for (int i = 0; i < nbPassive; ++i)
        if (const int status = qln_elementVerify(scene, &passive[i]))
            return status;

    std::vector<ActiveElement> parts;
    const int status = listParts(relation, nbActive, &parts);
    return status ? status : verifyChapters(parts, active, nbPassive, passive, relation);
}

int qln_relationAllocRelations(const QLN_Scene *, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation, VN_ARelation ***table)
{
    *table = nullptr;
    std::vector<ActiveElement> parts;
    if (const int status = listParts(relation, nbActive, &parts))
        return status;

    // The width counts all active elements, also those that listParts left out, so that callers
    // can compute places from their own arrays. At least one entry is allocated, since a request
    // for 0 bytes may return null and would look like a lack of memory.
    const size_t width = size_t(std::max(nbActive, 0)), height = size_t(std::max(nbPassive, 0));
    auto **relations =
        static_cast<VN_ARelation **>(VN_calloc(std::max<size_t>(width * height, 1), sizeof(VN_ARelation *)));
    if (!relations)
        return VN_error(VN_ERR_MEMORY, "qln_relationAllocRelations()");

    // There is a row for each passive element. With 2 active and 3 passive elements, passive 2 and
    // active 1 give 2 * 2 + 1 = 5, the last of 6 places. Entries without a relation, or with an
    // active element that was left out, are null.
    for (const ActiveElement &part : parts)
        for (int i = 0; i < nbPassive; ++i)
            relations[size_t(i) * width + size_t(part.active)] =
                findRelation(&passive[i], &active[part.active], relation, part);
    *table = relations;
    return 0;
}

namespace
{
// The arguments that all the activation functions share. nbActive is also the width of a row in
// the table, and thus in the caller's array of flags or curves.
struct Pairs {
    const char *function;
    const QLN_Scene *scene;
    int nbActive;
    const QLN_Elem *active;
    int nbPassive;
    const QLN_Elem *passive;
    int relation;
};
} // namespace

// Calls work(table of relations, their number) for the arrays of a call, with the scene made current.
template <class Work>
static int withTable(const Pairs &call, const void *values, const char *name, Work work)
{
    if (const int status = qln_refuseNull(
            call.function,
            {{call.scene, "scene:"}, {call.active, "active:"}, {call.passive, "passive:"}, {values, name}}))
        return status;
    // Returns before `values` is written. It also means that `work` can divide by nbActive.
    if (call.nbActive <= 0 || call.nbPassive <= 0)
        return 0;

    return qln_inScene(call.scene, [&] {
        if (const int status = qln_relationVerifyElements(call.scene, call.nbActive, call.active,
                                                          call.nbPassive, call.passive, call.relation))
            return status;
        VN_ARelation **table;
        if (const int status = qln_relationAllocRelations(
                call.scene, call.nbActive, call.active, call.nbPassive, call.passive, call.relation, &table))
            return status;

        // The status is kept until the table is freed, so that a failure of `work` doesn't leak
        // it. The table holds pointers to relations that belong to the elements, so just the table
        // itself is freed.
        const int status = work(table, size_t(call.nbActive) * size_t(call.nbPassive));
        free(table);
        return status;
    });
}

int QLN_relationGetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, int *flags)
{
    return withTable({"QLN_relationGetActive(): ", scene, nbActive, active, nbPassive, passive, relation},
                     flags, "flag:", [=](VN_ARelation **table, size_t count) {
                         // `flags` needs nbActive * nbPassive places. A pair without a relation
                         // gives 0, the same as a relation that is switched off.
                         for (size_t i = 0; i < count; ++i)
                             flags[i] = table[i] ? table[i]->active : 0;
                         return 0;
                     });
}

int QLN_relationSetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, const int *flags)
{
    return withTable({"QLN_relationSetActive(): ", scene, nbActive, active, nbPassive, passive, relation},
                     flags, "flag:", [=](VN_ARelation **table, size_t count) {
                         for (size_t i = 0; i < count; ++i) {
                             // The division turns a place in the table back into its row: with 2
                             // active elements, place 5 belongs to passive[2]. The switch needs
                             // this element, because the relation is in its forward list.
                             const QLN_Elem &from = passive[i / size_t(nbActive)];
                             if (table[i])
                                 vn_relationSetActive(
                                     VN_elemdictGetElem(vn_currentDict(), from.chapid, from.elemid), table[i],
                                     flags[i] != 0);
                         }
                         // Done once after all pairs, and also if none of them had a relation.
                         vn_elemdictSetChanged(vn_currentDict());
                         vn_dopeRequest(VN_DOPE_ALL_NEW);
                         return 0;
                     });
}

static void setCurveHandle(const QLN_Scene *scene, const VN_ARelation *relation, QLN_Elem *fcurve)
{
    // A missing relation and a relation without a curve look the same to the caller: a handle in
    // the animation chapter with elemid -1.
    QLN_elemInit(fcurve, scene->dictIndex, scene->chapIds.id[VN_CHAP_ANIMATION],
                 relation ? relation->fcvElem : -1, /*groupid=*/-1);
}

int QLN_relationFcurveCreateActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                       int nbPassive, const QLN_Elem *passive, int relation,
                                       QLN_Elem *fcurves)
{
    return withTable(
        {"QLN_relationCreateActivation(): ", scene, nbActive, active, nbPassive, passive, relation}, fcurves,
        "fcurve:", [=](VN_ARelation **table, size_t count) {
            // The whole table is tested before the first curve is made. One existing curve refuses
            // the call, so no curves are created and `fcurves` stays as it was.
            if (std::any_of(table, table + count,
                            [](const VN_ARelation *r) { return r && r->fcvElem != -1; }))
                return VN_error(VN_ERR_FCURVE_EXISTS, "QLN_relationFcurveCreateActivation()");

            for (size_t i = 0; i < count; ++i) {
                const QLN_Elem &owner = passive[i / size_t(nbActive)];
                // A pair without a relation isn't an error. It gets no curve, and its handle gets
                // elemid -1.
                const int status =
                    table[i] ? qln_activationCreate(scene, table[i], owner.chapid, owner.elemid) : 0;
                // Written before the status is looked at, so the handle of the pair that failed is
                // also set. The handles after it aren't, and the curves before it remain.
                setCurveHandle(scene, table[i], &fcurves[i]);
                if (status)
                    return status;
            }
            return 0;
        });
}

int QLN_relationFcurveGetActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                    int nbPassive, const QLN_Elem *passive, int relation, QLN_Elem *fcurves)
{
    return withTable({"QLN_relationGetActivation(): ", scene, nbActive, active, nbPassive, passive, relation},
                     fcurves, "fcurve:", [=](VN_ARelation **table, size_t count) {
                         for (size_t i = 0; i < count; ++i)
                             setCurveHandle(scene, table[i], &fcurves[i]);
                         return 0;
                     });
}

// --- lists of what an element is related to

// Calls work(relation) for each relation of the type. repeats false: only the first of several in a row to one element;
// fcurves false: none to a curve
template <class Work>
static void eachRelated(const VN_RelList &list, int relation, bool repeats, bool fcurves, Work work)
{
    // The last relation that was passed to `work`. Without repeats, relations to A, A, B, A give
    // A, B, A, because just neighbours are compared. A relation of another type between two to A
    // doesn't count as a break, so the second A is still skipped.
    const VN_ARelation *last = nullptr;
    for (const VN_ARelation &rel : vn_relations(list)) {
        if (rel.id != relation)
            continue;
        if (!repeats && last && last->chapter == rel.chapter && last->elem == rel.elem)
            continue;
        // A curve is left out only if it is related through the group of parameters. Since it
        // doesn't become `last`, two relations to one element with a curve between them still
        // count as neighbours.
        if (!fcurves && rel.chapter == chapters::animation && rel.group == VN_RELGR_PARAM)
            continue;
        last = &rel;
        work(rel);
    }
}

int QLN_relationGetNbElements(const QLN_Scene *scene, const QLN_Elem *element, int direction, int relation,
                              VN_RelList **relations, int *count)
{
    return QLN_relationGetNbElementsExtended(scene, element, direction, relation, /*repeats=*/1,
                                             /*fcurves=*/1, relations, count);
}

int QLN_relationGetNbElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int direction,
                                      int relation, int repeats, int fcurves, VN_RelList **relations,
                                      int *count)
{
    if (const int status = qln_refuseNull("QLN_relationGetNbElementsExtended(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {count, "nb:"}}))
        return status;

    return qln_withElement(scene, element, [&](const __VN_Elem *elem) {
        *count = 0;
        if (relations)
            *relations = nullptr;

        int source, dest, srcGroup, dstGroup, rank, fanout;
        // Takes the groups from rule 1, so for a type with several rules the list is that of the
        // first rule's group. The count and the pointer have been reset before this, so an unknown
        // type leaves them at 0 and null.
        if (!VN_reldictGetRelAttributes(&VN_RD, relation, /*rule=*/1, /*unused=*/0, &source, &dest, &srcGroup,
                                        &dstGroup, &rank, &fanout))
            return int(VN_ERR_RELATION_ID);

        // Direction 1 asks for the relations that end at the element, and any other value for
        // those that start there. The group has to come from the same side.
        const bool ending = direction == 1;
        const VN_Relations &side = ending ? elem->backward : elem->forward;
        const int group = ending ? dstGroup : srcGroup;
        // An element without this group has no such relations, which is a success with the count
        // 0.
        if (group < 0 || group >= side.nbGroups)
            return 0;
        eachRelated(side.groups[group], relation, repeats, fcurves, [=](const VN_ARelation &) { ++*count; });
        // This points into the element itself and isn't a copy, so the caller must not free it and
        // should use it before the relations change. The list can hold relations of other types
        // too, so the count may be lower than its length.
        if (relations && *count > 0)
            *relations = &side.groups[group];
        return 0;
    });
}

int QLN_relationGetElements(const QLN_Scene *scene, const QLN_Elem *element, int relation,
                            VN_RelList *relations, int count, QLN_Elem *elements)
{
    return QLN_relationGetElementsExtended(scene, element, relation, /*repeats=*/1, /*fcurves=*/1, relations,
                                           count, elements);
}

// Compares addresses and doesn't read through `list`, so a pointer from another element, or one
// that is out of date, can be refused before its contents are used.
static bool isListOf(const __VN_Elem *elem, const VN_RelList *list)
{
    for (const VN_Relations *side : {&elem->forward, &elem->backward})
        for (int group = 0; group < side->nbGroups; ++group)
            if (&side->groups[group] == list)
                return true;
    return false;
}

int QLN_relationGetElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int relation,
                                    int repeats, int fcurves, VN_RelList *relations, int count,
                                    QLN_Elem *elements)
{
    if (const int status = qln_refuseNull("QLN_relationGetElementsExtended(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {elements, "els:"}}))
        return status;

    return qln_withElement(scene, element, [&](const __VN_Elem *elem) {
        // Null is allowed for an element without relations, as the counting function returns it,
        // and then fits a count of 0.
        if (relations && !isListOf(elem, relations))
            return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_relationGetElementsExtended(): relations:");

        int index = 0;
        if (relations)
            eachRelated(*relations, relation, repeats, fcurves, [&](const VN_ARelation &rel) {
                // Writing stops at `count`, but the counting goes on, so that the total can be
                // compared below. With a count of 2 and 3 relations, two handles are filled and
                // the call gives QLN_ERR_COUNT.
                if (index < count)
                    QLN_elemInit(&elements[index], scene->dictIndex, rel.chapter, rel.elem, rel.group);
                ++index;
            });
        // Too few relations are an error as well. `repeats` and `fcurves` must therefore have the
        // values with which the caller counted, or the numbers can differ. A negative count is
        // taken as 0.
        return index == std::max(count, 0)
                   ? 0
                   : VN_error(QLN_ERR_COUNT, "Incorrect number of related elements expected.");
    });
}
