// The f-curves of a wave: the height and spread of the ripple, and the placement of the icon.

#include <algorithm>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/key_types.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

// Finds, builds and keys the curves that belong to a wave's element in the scene, and adjusts the
// wave's own times. The lookup turns a curve type into its group and relation, then walks the
// curves of that relation until the type matches; it gives null for a wave without an element or a
// type out of range. The curves of the ripple are built from the wave's frame range and its
// periodic flag, so those must be set first. The functions that key the placement do nothing for a
// wave without an icon.
fcurve *VN_getWaveFcurvePointer(wave_list_struct *wave, int fcvType)
{
    __VN_Elem *elem = vn_elementOf(wave);
    if (!elem || fcvType < VN_FCV_WAVE_SCALING_X || fcvType > VN_FCV_WAVE_SPREAD)
        return nullptr;

    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    const int group = fcvType >= VN_FCV_WAVE_DECAY ? VN_RELGR_PARAM : VN_RELGR_TRANSFO;
    fcurve *fcv = VN_edFindFcv(elem, group, relation);
    while (fcv && fcv->type != fcvType)
        fcv = VN_edFindNextFcv(elem, group, relation);
    return fcv;
}

// --- the ripple

// Replaces an existing curve. Null: the wave isn't in the scene
static fcurve *newCurve(wave_list_struct *wave, int relation)
{
    __VN_Elem *elem = wave ? vn_elementOf(wave) : nullptr;
    if (!elem)
        return nullptr;

    vn_edFcvRemove(wave, chapters::waves, VN_RELGR_PARAM, relation, relation);
    fcurve *fcv = VN_fcurveAllocate(VN_relGetFcvType(relation), wave);
    // A curve that couldn't be added still belongs to this function, so it is disposed of here.
    // The tests of fcv below rely on the pointer being null afterwards.
    if (fcv && VN_edFcvAdd(fcv, elem, chapters::waves, elem->index) < 0)
        VN_fcurveDispose(&fcv);
    // The curves then repeat outside their keys just as the wave does, which lets vn_Ripple
    // evaluate them at a time that isn't wrapped.
    if (fcv && wave->periodic)
        fcv->preExtrap = fcv->postExtrap = VN_EXTRAP_CYCLE;
    return fcv;
}

// The height rises in the first tenth of the wave's time, and then fades.
void VN_waveInitDecay(wave_list_struct *wave)
{
    fcurve *fcv = newCurve(wave, VN_ATTR_WAVE_DECAY);
    if (!fcv)
        return;

    const int start = wave->frame_start, end = wave->frame_end;
    // The subtraction is done in 64 bits, because the distance between two frames can overflow an
    // int. Frames 10 to 60 give 10 + 50 / 10 = 15.
    const int top = int(start + (int64_t(end) - start) / 10);
    fcv->interp = VN_INTERP_SPLINE;
    for (auto [frame, value] : {std::pair{start, 0.0f}, {top, 1.0f}, {end, 0.0f}})
        VN_fcurveAddKey(fcv,
                        VN_fkeyFrameCreate(frame, value, /*slope=*/0, VN_SLOPE_SET_BY_USER, fcv->interp));
}

// Keys the value 1 at both ends of the run, a factor that leaves the length of the ripple as it
// is.
void VN_waveInitSpread(wave_list_struct *wave)
{
    if (fcurve *fcv = newCurve(wave, VN_ATTR_WAVE_SPREAD))
        for (int frame : {wave->frame_start, wave->frame_end})
            VN_fcurveAddKey(fcv, vn_newFrameKey(frame, /*value=*/1, fcv->interp));
}

// --- keys for the placement of the icon

static void keyIcon(wave_list_struct *wave, int attribute)
{
    if (__VN_Elem *elem = wave && wave->icon ? vn_elementOf(wave) : nullptr)
        vn_keyAttributes(elem, wave, {attribute});
}

void VN_saveKeyWaveScale(wave_list_struct *wave)
{
    keyIcon(wave, VN_ATTR_WAVE_SCALING);
}

void VN_saveKeyWaveRotate(wave_list_struct *wave)
{
    keyIcon(wave, VN_ATTR_WAVE_ROTATION);
}

void VN_saveKeyWaveETranslate(wave_list_struct *wave)
{
    if (vn_mayKeyTranslation(wave, VN_GRAF_WAVE))
        keyIcon(wave, VN_ATTR_WAVE_TRANSLATION);
}

void VN_saveKeyWaveTranslate(wave_list_struct *wave, VN_SplineType type, int link)
{
    if (!wave || !wave->icon || !vn_mayKeyOnPath(wave, VN_GRAF_WAVE))
        return;

    // The spline type matters just for the first key: a path that exists already is kept, and type
    // is ignored.
    if (!wave->icon->path) {
        __VN_Model *path = VN_pathNew(type);
        if (!path)
            return;
        vn_itemSetPath(wave, VN_GRAF_WAVE, path);
    }
    vn_keyOnPath(wave, VN_GRAF_WAVE, link);
}

void saveKeyWaveAll(wave_list_struct *wave)
{
    VN_saveKeyWaveScale(wave);
    VN_saveKeyWaveRotate(wave);
    VN_saveKeyWaveTranslate(wave, VN_SPLINETYPE_CARDINAL, /*link=*/0);
}

void VN_saveKeySingleWaveFcv(wave_list_struct *wave, int fcvType)
{
    __VN_Elem *elem = wave && wave->icon ? vn_elementOf(wave) : nullptr;
    if (!elem || fcvType < VN_FCV_WAVE_SCALING_X || fcvType > VN_FCV_WAVE_TRANSLATION_Z)
        return;
    // Relies on the translation types being the last ones in the range accepted above.
    if (fcvType >= VN_FCV_WAVE_TRANSLATION_X && !vn_mayKeyTranslation(wave, VN_GRAF_WAVE))
        return;

    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    if (const vn_CurveTarget *target = vn_curveTarget(relation, fcvType))
        vn_keyCurve(VN_fcurveCheckAdd(elem, fcvType), vn_valueForCurve(*target, wave->icon), VN_frameCurrent);
}

// --- its own times

void vn_waveSlowDown(wave_list_struct *wave, float factor)
{
    // The front travels velocity * t + acceleration * t * t / 2, so dividing by factor and by its
    // square makes it cover the same distance in factor times the time. With velocity 4,
    // acceleration 2 and factor 2 they become 2 and 0.5: the distance 5, once reached after 1
    // second, is reached after 2. The factor must not be 0.
    wave->velocity /= factor;
    wave->acceleration /= factor * factor;
}

void vn_waveFollowRate(wave_list_struct *wave, float formerRate)
{
    // Dividing by the former rate gives seconds: frame 48 at 24 frames per second is 2 seconds.
    // Just the former rate is passed in, so the new one must be in force before this call.
    for (int32_t *frame : {&wave->frame_start, &wave->frame_end})
        *frame = VN_secToFrame(float(*frame) / formerRate);
}
