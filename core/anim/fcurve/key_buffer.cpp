// Copies keys of one curve, or the keys of an object at a time to another object or time. Both buffers live as long as
// the process.

#include "core/anim/fcurve.h"

#include <cmath>
#include <unordered_map>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/history.h"

// --- of one curve

static std::vector<VN_Fcvkey> copied; // outside of curves, with the first one at time 0

int vn_copyFkeyToBuffer(fcurve *fcv, int taggedOnly)
{
    std::vector<VN_Fcvkey> keys;
    for (int i = 0; fcv && i < fcv->nbKeys; ++i)
        if (!taggedOnly || fcv->keys[i].tag == 1)
            keys.push_back(fcv->keys[i]);
    if (keys.empty())
        return 0;

    const float start = keys[0].time;
    for (VN_Fcvkey &key : keys) {
        key.owner = nullptr;
        key.time -= start;
        key.tag = 0;
        key.keyType = VN_KEY_FREE;
        key.pathPoint = -1;
    }
    copied = std::move(keys);
    return int(copied.size());
}

int vn_pasteFkeyToBuffer(fcurve *fcv, float time)
{
    if (!fcv)
        return 0;

    for (const VN_Fcvkey &from : copied) {
        VN_Fcvkey *key = VN_fkeyCopy(&from);
        if (!key)
            break;
        key->time += time;
        const int slot = VN_fcurveAddKey(fcv, key);
        if (slot >= 0)
            fcv->keys[slot].tag = 1;
    }
    return int(copied.size());
}

// --- of an object, by the types of its curves

static std::unordered_map<int, VN_Fcvkey> keyOfType; // the owner of a key is the curve that it comes from

// Visits the curves of the object, but not those of render settings and effects. Returns the sum of the results.
template <class Visit>
static int visitOwnCurves(const __VN_Elem *elem, Visit visit)
{
    int count = 0;
    if (VN_ElemDict *dict = vn_currentDict(); dict && elem)
        vn_anyRelated(dict, elem, chapters::animation,
                      [&](__VN_Elem *curve, const VN_ARelation &rel, int group) {
                          fcurve *fcv = vn_curveOf(curve);
                          if (fcv && group <= VN_RELGR_GEOM && !vn_isAnimFileRelation(rel.id))
                              count += visit(fcv);
                          return false;
                      });
    return count;
}

static int copyKeys(const __VN_Elem *elem, float time, bool cut)
{
    const int frame = VN_secToFrame(time); // keys can lie between frames, for instance after "Timing"
    return visitOwnCurves(elem, [=](fcurve *fcv) {
        keyOfType.erase(fcv->type);
        const VN_Fcvkey *nearest = nullptr;
        for (const VN_Fcvkey *key = fcv->keys; key != fcv->keys + fcv->nbKeys; ++key)
            if (VN_fkeyFrame(key) == frame &&
                (!nearest || std::fabs(key->time - time) < std::fabs(nearest->time - time)))
                nearest = key;
        if (!nearest)
            return 0;
        keyOfType[fcv->type] = *nearest;
        if (cut)
            VN_fcurveRemoveKeyIndex(fcv, int(nearest - fcv->keys) + 1);
        return 1;
    });
}

static int pasteKeys(const __VN_Elem *elem, float time)
{
    return visitOwnCurves(elem, [=](fcurve *fcv) {
        const auto entry = keyOfType.find(fcv->type);
        VN_Fcvkey *key = entry != keyOfType.end() ? VN_fkeyCopy(&entry->second) : nullptr;
        if (!key)
            return 0;

        key->time = time;
        // A key of another curve is linked to a point of another path
        if (entry->second.owner != fcv && vn_fkeyType(*key) == VN_KEY_PATH) {
            vn_fkeySetType(*key, VN_KEY_FREE);
            key->pathPoint = -1;
        }
        VN_fcurveAddKey(fcv, key);
        return 1;
    });
}

int vn_copyModelKeyToBuffer(__VN_Model *model, float time, int cut)
{
    return copyKeys(vn_elementOf(model), time, cut);
}

int vn_copyCameraKeyToBuffer(VN_Camera *camera, float time, int cut)
{
    return copyKeys(vn_elementOf(camera), time, cut);
}

int vn_copyLightKeyToBuffer(light *lit, float time, int cut)
{
    return copyKeys(vn_elementOf(lit), time, cut);
}

int vn_pasteModelKeyFromBuffer(__VN_Model *model, float time)
{
    return pasteKeys(vn_elementOf(model), time);
}

int vn_pasteCameraKeyFromBuffer(VN_Camera *camera, float time)
{
    return pasteKeys(vn_elementOf(camera), time);
}

int vn_pasteLightKeyFromBuffer(light *lit, float time)
{
    return pasteKeys(vn_elementOf(lit), time);
}
