// Finds the keys of an element around a frame, for stepping from key to key and for the colour of objects with keys.

#include "core/anim/element_anim.h"

#include <algorithm>
#include <math.h>

#include "core/anim/dopesheet.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/attdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/model/current_scene.h"

// Whether a curve is included: the dope sheet and the f-curve type table each have a flag for its type.
static bool isIncluded(const fcurve *fcv, bool byDopeSheet)
{
    if (!byDopeSheet)
        return VN_attdictGetFcurveFlag(&VN_ATD, fcv->type);
    return fcv->type >= 0 && fcv->type < int(std::size(VN_dopeFcvTable)) && VN_dopeFcvTable[fcv->type];
}

// --- the next key

// Returns the better of two keys. A key that lies ahead is better than one behind the current frame, which was found by
// continuing at the other end of the range. Ahead means later when going forward. If `best` is the current frame or
// outside of the range, there is no key yet.
static int betterKey(int best, int key, int currentFrame, int sign, int rangeEnd)
{
    const auto ahead = [&](int frame) { return sign * (frame - currentFrame) > 0; };
    const bool closer = int64_t(sign) * (int64_t(key) - best) < 0;

    const bool none = best == currentFrame || int64_t(sign) * (int64_t(best) - rangeEnd) > 0;
    if (none || (ahead(key) && !ahead(best)))
        return key;
    return ahead(key) == ahead(best) && closer ? key : best;
}

int vn_fcvNextBestKey(fcurve *fcv, int forward, int wrap, int start, int end, int *best)
{
    const auto step = forward ? VN_fcurveNextKey : VN_fcurvePreviousKey;
    int key = 0;
    if (!wrap) {
        if (!step(fcv, VN_frameCurrent, &key))
            return 0;
        *best = forward ? std::min(*best, key) : std::max(*best, key);
        return 1;
    }

    const int last = forward ? end : start, beforeFirst = forward ? start - 1 : end + 1;
    const auto inRange = [&] { return forward ? key <= last : key >= last; };
    const bool found =
        (step(fcv, VN_frameCurrent, &key) && inRange()) || (step(fcv, beforeFirst, &key) && inRange());
    if (found)
        *best = betterKey(*best, key, VN_frameCurrent, forward ? 1 : -1, last);
    return found;
}

static bool nextKeyOfElem(VN_ElemDict *dict, const __VN_Elem *elem, bool forward, bool wrap, bool byDopeSheet,
                          int *best)
{
    const bool zone = VN_dopeSh.zoneShown;
    const int start = zone ? VN_dopeSh.startFrame : VN_frameStart;
    const int end = zone ? VN_dopeSh.endFrame - 1 : VN_frameEnd;

    bool found = false;
    vn_anyCurve(dict, elem, [&](fcurve *fcv) {
        if (isIncluded(fcv, byDopeSheet))
            found |= vn_fcvNextBestKey(fcv, forward, wrap, start, end, best);
        return false;
    });
    return found;
}

int VN_edNextKeyElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int, int forward, int wrap,
                         int dope, int *best)
{
    if (!elem)
        return 0;

    const bool isModel = chapter == chapters::models;
    if (dope)
        VN_setDopFcvTableFromDopeMode();

    bool found = false;
    if (isModel)
        vn_forEachModelPart(dict, elem, [&](const VN_ModelPart &part) {
            if (!dope)
                VN_setFcvTableEntriesFromChap(part.chapter);
            found |= nextKeyOfElem(dict, part.elem, forward, wrap, dope, best);
        });

    if (!dope || !isModel)
        VN_setFcvTableEntriesFromChap(chapter);
    return found | nextKeyOfElem(dict, elem, forward, wrap, dope && isModel, best);
}

// --- objects with a key now

static bool hasKeyAt(const fcurve *fcv, float time)
{
    const double halfFrame = 0.5 / VN_frameRate;
    const VN_Fcvkey *keys = fcv->keys, *end = keys + fcv->nbKeys;
    const VN_Fcvkey *key = std::partition_point(
        keys, end, [&](const VN_Fcvkey &k) { return double(time) - double(k.time) > halfFrame; });
    for (; key != end && fabs(double(key->time) - double(time)) <= halfFrame; ++key)
        if (vn_fkeyType(*key) != VN_KEY_RAW)
            return true;
    return false;
}

void VN_sceneKeySetColor(float time, int all, int dope)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_GrafList *list = vn_currentGrafList();
    if (!dict || !list)
        return;

    if (dope)
        VN_setDopFcvTableFromDopeMode();
    else
        VN_fcvTableSet(VN_ALL_TYPES);

    for (__VN_GrafNode *node : vn_nodes(list)) {
        int chapter, index;
        const __VN_Elem *elem = all || node->selected != VN_SELECTED_NOT
                                    ? VN_elemdictFindElemFromGrafNode(node, &chapter, &index)
                                    : nullptr;
        if (!elem)
            continue;

        const bool byDopeSheet = dope && chapter == chapters::models;
        node->keyColour = VN_glbAnim.highlightKey && vn_anyCurve(dict, elem, [&](const fcurve *fcv) {
                              return isIncluded(fcv, byDopeSheet) && hasKeyAt(fcv, time);
                          });
    }
}
