// Operations on all the animation of an element. Most of them work on curves whose types are switched on in the f-curve
// type table.

#include "core/anim/element_anim.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/element_anim/value_curves.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/database/attdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"

// Applies operations to the curves of one element, of a model with its parts, of the selection or
// of the whole scene. Which types take part is mostly decided by the shared table VN_ATD: some
// functions switch on the types of a chapter first, while others, such as
// vn_elemdictSelectElemAnim, only read the switches, so these must be set before the call. Changes
// of time start in vn_sequenceOffsetAndScale, which fills a TimeChange and leads the elements of
// the selected nodes, or the whole dictionary, through it. Sets of visited elements or curves keep
// shared ones from being changed twice. Visitors of vn_anyCurve return false to go on to the next
// curve.
static bool isSwitchedOn(const fcurve *fcv)
{
    return VN_attdictGetFcurveFlag(&VN_ATD, fcv->type);
}

// --- one element

int VN_elemdictActiveFcvOper(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int, int oper,
                             VN_FcurveOper function, float v1, float v2, float v3, float v4, float v5)
{
    if (!elem || oper < VN_FCVOPER_HAS_STRUCTURE_KEY || oper > VN_FCVOPER_FUNCTION)
        return 0;
    // These switches stay set after the return, so a later operation that only reads the table
    // works on the types of this chapter.
    if (oper == VN_FCVOPER_OFFSET_AND_SCALE || oper == VN_FCVOPER_FUNCTION)
        VN_setFcvTableEntriesFromChap(chapter);

    int processed = 0;
    const bool found = vn_anyCurve(dict, elem, [&](fcurve *fcv) {
        if (!isSwitchedOn(fcv))
            return false;

        // Set as soon as one curve is switched on, whether or not the operation then changes any
        // of its keys.
        processed = 1;
        switch (oper) {
        case VN_FCVOPER_HAS_STRUCTURE_KEY:
            return vn_fcvCheckStructKey(fcv, v1, v2) != 0;
        case VN_FCVOPER_OFFSET_AND_SCALE:
            vn_fcurveOffsetAndScale(fcv, v1, v2, v3, v4, v5);
            break;
        case VN_FCVOPER_KEYS_ON_FRAMES:
            vn_fcvSetKeysOnFrames(fcv, v1, v2);
            break;
        case VN_FCVOPER_FRAME_STRETCH:
            // Frame numbers arrive as floats and are cut to whole numbers, so 12.9 becomes 12.
            vn_fcvFrameStretch(fcv, int(v1), int(v2), int(v3), int(v4), int(v5));
            break;
        case VN_FCVOPER_FUNCTION:
            // The function is called without a check, so it must not be null for this operation.
            // Only v1 reaches it, and the curve that it returns is ignored.
            function(fcv, v1);
            break;
        }
        return false;
    });
    return oper == VN_FCVOPER_HAS_STRUCTURE_KEY ? found : processed;
}

// --- a model with all its parts

// Elements that an operation has already reached. Several models may share materials and textures, which must be
// changed only once.
using VisitedElements = std::unordered_set<const __VN_Elem *>;

// Calls visit(element, chapter, index) for the model and its parts.
template <class Visit>
static void forEachFamilyElem(__VN_Model *model, VisitedElements &visited, Visit visit)
{
    // Null elements are skipped, so callers needn't check whether a part exists. insert().second
    // is true only the first time: if two models share a material and the same set, the second
    // model doesn't visit it again.
    const auto reach = [&](VN_ChapKind kind, __VN_Elem *elem) {
        if (elem && visited.insert(elem).second)
            visit(elem, VN_cid.id[kind], elem->index);
    };

    reach(VN_CHAP_MODELS, vn_elementOf(model));
    for (int branch : {0, 1})
        reach(VN_CHAP_LATTICES, VN_edGetElemFromLattice(model, branch, /*index=*/nullptr));

    // 2D textures form a list that is followed to its end, while there is at most one 3D texture.
    // Used for each material and then for the textures of the model itself.
    const auto reachTextures = [&](__VN_LclMap *first, __VN_Texture3D *solid) {
        for (__VN_LclMap *texture = first; texture; texture = texture->next)
            reach(VN_CHAP_TEXTURES2D, vn_elementOf(texture));
        if (solid)
            reach(VN_CHAP_TEXTURES3D, vn_elementOf(solid));
    };
    for (int i = 0; i < model->nbMtrl; ++i)
        if (__VN_Material *material = model->mtrl[i]) {
            reach(VN_CHAP_MATERIALS, vn_elementOf(material));
            reachTextures(material->texture2D, material->texture3D);
        }
    reachTextures(model->txt, model->txt3D);

    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->anim)
            reach(VN_CHAP_CLUSTERS, vn_elementOf(cluster));
    if (model->nbdef > 1)
        reach(VN_CHAP_SHAPES, VN_edGetElemFromShape(model, nullptr));
}

void VN_modelAFunction(VN_FcurveOper function, __VN_Model *model, float value)
{
    if (!model)
        return;

    // The set lasts for this call only. A material that the model uses twice is handled once, but
    // calling this for two models that share it applies the function twice.
    VisitedElements visited;
    forEachFamilyElem(model, visited, [&](__VN_Elem *elem, int chapter, int index) {
        VN_elemdictActiveFcvOper(vn_currentDict(), elem, chapter, index, VN_FCVOPER_FUNCTION, function,
                                 value);
    });
}

// --- the animation stretch

namespace
{
// One change of time, with the memory of what it has already reached. vn_sequenceOffsetAndScale
// initialises it by position, so the order of the fields matters. The same object must serve for
// the whole selection; otherwise shared parts would be moved once per model.
struct TimeChange {
    VN_ElemDict *dict;
    float start, pivot, end; // seconds, like `offset`
    float offset, scale;
    VisitedElements visited;
    bool movesAll = true;

    // A trajectory has a point for each frame, so it can be moved to other frames, but not stretched.
    void moveTrajectory(__VN_Elem *elem)
    {
        VN_ARelation *trajectory = vn_explicitPathRelation(elem);
        if (!trajectory)
            return;
        // The last frame is inclusive: 50 points from frame 10 end at frame 59.
        const int first = vn_getExplPathFirstFrameFromRelation(trajectory),
                  last = first + vn_pathPoints(vn_explicitPath(elem)) - 1;
        const auto moved = [this](int frame) {
            return VN_secToFrame(
                vn_timeOffsetAndScale(VN_frameToSec(frame), start, pivot, end, offset, scale));
        };
        // Turning a range inside the trajectory may leave both ends where they are.
        const bool isTurned = scale < 0 && first < VN_secToFrame(end) && VN_secToFrame(start) < last;
        // Both ends must move by the same number of frames, as they do with a mere offset. If
        // frames 10 to 59 lie in the range and the scale is 2, their distance grows from 49 to 98,
        // so the trajectory stays as it is and the caller is told through movesAll.
        if (isTurned || moved(last) - moved(first) != last - first)
            movesAll = false;
        else if (trajectory->data)
            *static_cast<int32_t *>(trajectory->data) = moved(first);
    }

    // A wave has one speed, so it is scaled as a whole if the range covers all of it, or all that is played of it.
    // Otherwise it keeps its speed.
    void moveWave(const __VN_Elem *elem)
    {
        wave_list_struct *wave = vn_waveOf(elem);
        // A wave can be reached by its own node and by the links of several models. Without this
        // check it would be stretched and slowed down each time.
        if (!wave || !visited.insert(elem).second)
            return;
        // Has to come before the changes below, while the wave still has its old frames and speed.
        vn_waveSaveHistory(VN_findGlData(vn_currentGrafList(), wave, VN_GRAF_WAVE));
        const float first = VN_frameToSec(wave->frame_start), last = VN_frameToSec(wave->frame_end);
        const auto covers = [this](float from, float to) { return start <= from && to <= end; };
        // In seconds: a wave from 1 to 9 is scaled by a range from 0 to 10, which covers it. A
        // wave from 0 to 100 is also scaled by a range from 0 to 5 if only 0 to 4 is played, since
        // the range touches the wave and covers the playback.
        const bool isScaled =
            covers(first, last) ||
            (first < end && start < last && covers(VN_frameToSec(VN_frameStart), VN_frameToSec(VN_frameEnd)));
        // A scaled wave widens the range until it holds the whole wave, so that keys outside the
        // played part are scaled as well. In the example above, 0 to 5 becomes 0 to 100.
        const float from = isScaled ? std::min(start, first) : start,
                    to = isScaled ? std::max(end, last) : end;
        vn_anyCurve(dict, elem, [=, this](fcurve *curve) {
            vn_fcurveOffsetAndScale(curve, from, pivot, to, offset, scale);
            return false;
        });
        // A negative scale turns the keys of the range around. The wave itself can't run backwards; it lasts over all
        // frames to which its own have moved.
        const auto moved = [=, this](float time) {
            // Limits the time to the wave's own duration before it is moved. Otherwise a range
            // from 0 to 10 would lengthen a wave that lasts only from 2 to 4.
            const float own = std::max(first, std::min(time, last));
            return VN_secToFrame(vn_timeOffsetAndScale(own, from, pivot, to, offset, scale));
        };
        // With scale -1 about 5 and no offset, a wave from 2 to 4 seconds has its start moved to 8
        // and its end to 6; minmax puts them in order again, as 6 to 8. The moved ends of the
        // range count too, since a part turned inside the wave may reach beyond its ends.
        std::tie(wave->frame_start, wave->frame_end) =
            std::minmax({moved(first), moved(from), moved(to), moved(last)});
        // The speed takes only the size of the scale: -2 slows the wave down as much as 2 does.
        if (isScaled)
            vn_waveSlowDown(wave, std::fabs(scale));
    }

    void apply(__VN_Elem *elem, int chapter, int index)
    {
        // Waves leave here, since their frames and speed must change together with their curves,
        // which moveWave does.
        if (chapter == chapters::waves)
            return moveWave(elem);
        if (chapter == chapters::models)
            moveTrajectory(elem);
        VN_elemdictActiveFcvOper(dict, elem, chapter, index, VN_FCVOPER_OFFSET_AND_SCALE, nullptr, start,
                                 pivot, end, offset, scale);
        vn_anyCurve(dict, elem, [&](fcurve *curve) { // switches of relations are in no chapter's table
            if (curve->type == VN_FCV_ACTIVATION_CURVE)
                curveWork()(curve);
            return false;
        });
        for (const VN_ARelation &relation : vn_relations(elem->forward)) {
            // Of the relations, only those that lead to a live shader count. Several elements may
            // use the same shader, so it goes through `visited` too.
            const __VN_Elem *shader = vn_isShaderChapter(vn_chapterKind(relation.chapter))
                                          ? vn_elemdictLiveElem(dict, relation.chapter, relation.elem)
                                          : nullptr;
            if (shader && shader->data && visited.insert(shader).second)
                vn_eachCurveOfShader(vn_shaderOf(shader), curveWork());
        }
    }

    // The returned function refers to this object and reads its times at each call, so it must not
    // be used after the TimeChange has gone.
    vn_CurveWork curveWork() const
    {
        return [this](fcurve *curve) { vn_fcurveOffsetAndScale(curve, start, pivot, end, offset, scale); };
    }
};
} // namespace

// Calls visit(element, chapter, index) for the elements of an object
template <class Visit>
static void forEachElemOfNode(__VN_GrafNode *node, VisitedElements &visited, Visit visit)
{
    // Only models and their parts are entered in `visited` here. Lights, cameras and waves are
    // passed on directly, and moveWave makes its own check for waves.
    int chapter, index;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    if (!elem)
        return;

    // Interests are skipped, since their camera or light leads to the same element.
    if (__VN_Model *model = vn_modelOf(node))
        forEachFamilyElem(model, visited, visit);
    else if (vn_graftypeIsLight(node->type) || node->type == VN_GRAF_CAMERA || node->type == VN_GRAF_WAVE)
        visit(elem, chapter, index);
}

static void stretchNode(__VN_GrafNode *node, TimeChange &change)
{
    forEachElemOfNode(node, change.visited,
                      [&](__VN_Elem *elem, int chapter, int index) { change.apply(elem, chapter, index); });
    __VN_Model *model = vn_modelOf(node);
    // Waves linked to a model move with it even if their own nodes aren't selected.
    for (const VN_WaveLink *link = model ? model->waves : nullptr; link; link = link->next)
        if (const __VN_Elem *wave = vn_elementOf(link->wave))
            change.moveWave(wave);
    if (model && model->role == VN_ALGO_CUS_ICON)
        vn_eachCurveOfIcon(model, change.curveWork());
}

std::vector<__VN_Elem *> vn_elemsOfSelection()
{
    std::vector<__VN_Elem *> elems;
    // One set for the whole loop, so a material of two selected models appears once in the result.
    VisitedElements visited;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (node->selected != VN_SELECTED_NOT)
            forEachElemOfNode(node, visited, [&](__VN_Elem *elem, int, int) { elems.push_back(elem); });
    return elems;
}

// Includes curves that no node of the scene leads to, and those of values of effects and shaders.
static void stretchAll(VN_ElemDict *dict, TimeChange &change)
{
    // Trajectories are moved separately, because the loop below handles curves and doesn't go
    // through apply.
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
        change.moveTrajectory(elem);
    const vn_CurveWork work = change.curveWork();
    // Remembers curves and not elements, because several elements may use the same curve, whose
    // keys would then be moved twice. The type switches aren't asked here: all curves move.
    std::unordered_set<const fcurve *> visited;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            if (chapter == chapters::waves) {
                change.moveWave(elem);
                continue;
            }
            vn_anyCurve(dict, elem, [&](fcurve *curve) {
                if (curve && visited.insert(curve).second)
                    work(curve);
                return false;
            });
        }
    vn_eachValueCurve(dict, work);
}

bool vn_sequenceOffsetAndScale(int all, int start, int pivot, int end, float offset, float scale)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_GrafList *list = vn_currentGrafList();
    if (!dict || !list)
        return true;

    const float first = VN_frameToSec(start), last = VN_frameToSec(end);
    // An even number of frames has two in its middle. Turned round at either of them, the range keeps its place.
    const bool isInMiddle = scale == -1 && std::fabs(2.0 * pivot - start - end) == 1;
    // Frames 1 to 10 have their middle at 5.5. For pivot 5, 2 * 5 - 1 - 10 is -1, and for pivot 6
    // it is 1, so both turn about 5.5 and frames 1 and 10 change places. Turned about frame 5
    // itself, they would land on 9 and 0.
    const float origin = isInMiddle ? (first + last) / 2 : VN_frameToSec(pivot);
    TimeChange change = {dict, first, origin, last, offset, scale, VisitedElements()};
    if (all)
        stretchAll(dict, change);
    else
        for (__VN_GrafNode *node : vn_nodes(list))
            if (node->selected != VN_SELECTED_NOT)
                stretchNode(node, change);
    return change.movesAll;
}

// --- what has keys

static bool hasKeys(const fcurve *fcv)
{
    // Null counts as a curve without keys, so results of a search can be passed on unchecked.
    return fcv && fcv->nbKeys > 0;
}

static bool hasKeyedCurve(VN_ElemDict *dict, const __VN_Elem *elem, int chapter)
{
    if (!elem)
        return false;

    // Changes the shared table even though this is only a question. After a hit, the types of the
    // chapter with the keys stay switched on.
    VN_setFcvTableEntriesFromChap(chapter);
    return vn_anyCurve(dict, elem, [](const fcurve *fcv) { return isSwitchedOn(fcv) && hasKeys(fcv); });
}

static bool hasKeyedWaveCurve(wave_list_struct *wave)
{
    // Asks for each type in turn, so the wave types must be consecutive from VN_FCV_WAVE_SCALING_X
    // to VN_FCV_WAVE_SPREAD. The type table is neither read nor changed.
    for (int type = VN_FCV_WAVE_SCALING_X; type <= VN_FCV_WAVE_SPREAD; ++type)
        if (hasKeys(VN_getWaveFcurvePointer(wave, type)))
            return true;
    return false;
}

// Checks the model's shapes, clusters and lattices, its current material with the current textures, and its own
// textures
static bool hasKeyedPart(VN_ElemDict *dict, const __VN_Elem *elem)
{
    bool found = false;
    vn_forEachModelPart(dict, elem, [&](const VN_ModelPart &part) {
        // Once a part has keys, the later ones are no longer checked, so the table keeps the types
        // of the part that was found.
        found = found || hasKeyedCurve(dict, part.elem, part.chapter);
    });
    if (found)
        return true;

    const __VN_Model *model = vn_modelOf(elem);
    if (__VN_Material *material = vn_modelCurrentMaterial(model)) {
        if (hasKeyedCurve(dict, vn_elementOf(material), chapters::materials))
            return true;
        // Only this one texture is checked, whereas forEachFamilyElem goes through the material's
        // whole list.
        __VN_LclMap *texture = material->lastTexture2D;
        if (texture && hasKeyedCurve(dict, vn_elementOf(texture), chapters::textures2D))
            return true;
        if (material->texture3D &&
            hasKeyedCurve(dict, vn_elementOf(material->texture3D), chapters::textures3D))
            return true;
    }

    // Returns true at the first match, which ends the search. Without a match the result is null,
    // which hasKeyedCurve takes as no keys.
    const auto firstTexture = [&](int relid, int chapter) {
        __VN_Elem *texture = nullptr;
        vn_anyRelated(dict, elem, chapter, [&](__VN_Elem *other, const VN_ARelation &rel, int group) {
            if (group == VN_RELGR_RENDER && rel.id == relid)
                texture = other;
            return texture != nullptr;
        });
        return texture;
    };
    return hasKeyedCurve(dict, firstTexture(VN_REL_GLOBAL_TEXTURE2D, chapters::textures2D),
                         chapters::textures2D) ||
           hasKeyedCurve(dict, firstTexture(VN_REL_GLOBAL_TEXTURE3D, chapters::textures3D),
                         chapters::textures3D);
}

int vn_elemdictValidFcurve(VN_ElemDict *dict, __VN_Elem *elem, int chapter)
{
    if (!elem)
        return 0;
    if (chapter == chapters::waves)
        return hasKeyedWaveCurve(vn_waveOf(elem));
    // The parts come before the model's own curves, so if both have keys, the table is left with
    // the types of the part's chapter.
    if (chapter == chapters::models && hasKeyedPart(dict, elem))
        return 1;
    if (hasKeyedCurve(dict, elem, chapter))
        return 1;

    // The failed checks have left types of the last chapter switched on, so they are switched off
    // again. After a result of 1 they stay on, for the chapter in which keys were found.
    VN_fcvTableSet(VN_NO_TYPES);
    return 0;
}

// --- into the f-curve editor

int vn_elemdictSelectElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int)
{
    if (!elem)
        return 0;

    int count = 0;
    // The parts are added first, each with its own chapter. Curves whose types aren't switched on
    // are left out, and this function doesn't set the switches itself.
    if (chapter == chapters::models)
        vn_forEachModelPart(dict, elem, [&](const VN_ModelPart &part) {
            count += vn_elemdictSelectElemAnim(dict, part.elem, part.chapter, part.elem->index);
        });

    // Only the first curve of each element asks to be selected. As the parts come first, the
    // element's own first curve is the last to ask.
    bool first = true;
    vn_anyCurve(dict, elem, [&](fcurve *fcv) {
        if (isSwitchedOn(fcv)) {
            VN_fcvScnglAdd(fcv, elem->listNode ? elem->listNode->name : nullptr, first);
            first = false;
            ++count;
        }
        return false;
    });
    return count;
}
