// Properties of elements and of scenes, each reached by the number of its track

#include <algorithm>
#include <string>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "sceneapi/accessor.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"

// `index` may be used only if this returns true.
static bool findAttribute(int track, VN_AttGrpIndex *index)
{
    return VN_attdictGetGrpIndexFromFcurve(&VN_ATD, track, index) == 1;
}

// ---- Elements

// A parameter of materials that the attribute dictionary may not know
static constexpr int materialTrack = VN_FCV_MATERIAL_SCALE;

// Looks the track up in the attribute dictionary first and falls back to the material's own
// parameters for materialTrack alone. The scene must be current and the element verified, which
// qln_elementReadAttribute and its callers see to.
static int readElement(const QLN_Scene *scene, const QLN_Elem *el, int track, VN_AttributeValue *value)
{
    VN_AttGrpIndex index;
    if (findAttribute(track, &index)) {
        // The dictionary route finds the element by the numbers of its chapter and element, so no
        // record has to be fetched here.
        VN_ElemIdentity identity = {el->chapid, el->elemid, -1, nullptr};
        if (VN_edElementAttValueGet(&identity, &index, value) == 1)
            return 0;
        return VN_error(VN_ERR_ERROR, "QLN_elementGetAttribute(): Cannot get requested value");
    }

    if (track != materialTrack)
        return VN_error(VN_ERR_ERROR, "QLN_elementGetAttribute(): Invalid track id.");

    __VN_Elem *elem;
    __VN_Material *material;
    // Reached only if the dictionary doesn't know the track. The parameter is read from the
    // material's record, so the handle must first be resolved to one.
    if (const int status = qln_elemGetMaterial(scene, el, &elem, &material))
        return status;
    if (VN_materialGetParam(track, material, /*unused=*/nullptr, value) != 1)
        return VN_error(VN_ERR_ERROR, "QLN_elementGetAttribute(): Cannot get requested value");

    return 0;
}

int qln_elementReadAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track, QLN_AttributeValue *value)
{
    if (const int status = qln_elementVerify(scene, el))
        return status;

    // `value` is both input and output: its value.i is read before anything is written to it. The
    // result is collected in `core` and converted at the end, so a failed read leaves the caller's
    // value as it was.
    VN_AttributeValue core = {};
    core.value.i = value->value.i; // which coordinate system the caller asks for
    const int status = readElement(scene, el, track, &core);
    return status ? status : qln_attributeValueVN2QLN(&core, value);
}

int QLN_elementGetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track, QLN_AttributeValue *value)
{
    // The null tests come before qln_inScene, since the scene is needed to enter it. If several
    // arguments are null, the value is reported first, then the scene, then the element.
    if (!value)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetAttribute(): attval:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetAttribute(): scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetAttribute(): element:");

    return qln_inScene(scene, [&] { return qln_elementReadAttribute(scene, el, track, value); });
}

int QLN_elementSetAttribute(const QLN_Scene *scene, const QLN_Elem *el, int track,
                            const QLN_AttributeValue *value)
{
    if (!value)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSetAttribute(): attval:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSetAttribute(): scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSetAttribute(): element:");

    // The steps go from verifying the handle to finding the track, converting and writing, so
    // nothing is changed in the element if one of the earlier steps fails.
    return qln_inScene(scene, [&] {
        if (const int status = qln_elementVerify(scene, el))
            return status;

        VN_AttGrpIndex index;
        if (!findAttribute(track, &index))
            return VN_error(VN_ERR_ERROR, "QLN_elementGetAttribute(): Invalid track id.");

        VN_AttributeValue core = {};
        const int status = qln_attributeValueQLN2VN(value, &index, &core);
        // A warning means that the value had to be converted. It is still written, and the warning
        // is returned after the write succeeds, so callers must not take every status other than 0
        // for a failure.
        if (status != 0 && status != VN_ERR_WARNING)
            return status;

        VN_ElemIdentity identity = {el->chapid, el->elemid, -1, nullptr};
        if (VN_edElementAttValueSet(&identity, &index, &core) != 1)
            return VN_error(VN_ERR_ERROR, "QLN_elementSetAttribute(): Cannot set requested value");
        return status;
    });
}

// ---- Scenes

// Settings of the render control that aren't attributes of the scene's element
static bool isRenderControlSetting(int track)
{
    // The list is ordered by the numbers of the tracks, not by their names, because the binary
    // search needs it. A new track must go to its numeric place, else the assertion below stops
    // the build.
    static constexpr int tracks[] = {
        VN_FCV_RENDER_CURRENT_FRAME, VN_FCV_RENDER_END_FRAME,    VN_FCV_RENDER_FRAME_STEP,
        VN_FCV_RENDER_JUMP,          VN_FCV_TRACER_LENS_SHADERS, VN_FCV_TRACER_OUTPUT_SHADERS,
        VN_FCV_RENDER_POST_SCRIPT,   VN_FCV_RENDER_PRE_SCRIPT,   VN_FCV_RENDER_FILE_PREFIX,
        VN_FCV_REGION_BOTTOM,        VN_FCV_REGION_LEFT,         VN_FCV_REGION_RIGHT,
        VN_FCV_REGION_TOP,           VN_FCV_RENDER_START_FRAME,  VN_FCV_TRACER_LINK_LINES,
        VN_FCV_TRACER_OUTPUT_NAME,   VN_FCV_RENDER_TO_FILE};
    static_assert(std::ranges::is_sorted(tracks));
    return std::binary_search(std::begin(tracks), std::end(tracks), track);
}

// Fills in the identity of the scene's own element, number 0 in the chapter of scenes, and tells
// whether the current scene has such an element. The identity is filled in either way, so callers
// must look at the result.
static bool findScene(VN_ElemIdentity *identity)
{
    *identity = {chapters::scenes, 0, -1, nullptr};
    return VN_edGetElemFromScene(nullptr) != nullptr;
}

// Works on the current scene and on the global VN_defaultControl, so it has to run inside
// qln_inScene. The dictionary is asked first, and the render control serves only tracks that it
// doesn't know.
static int readScene(int track, VN_AttributeValue *value)
{
    VN_AttGrpIndex index;
    VN_ElemIdentity identity;
    int isRead;
    if (findAttribute(track, &index))
        isRead = findScene(&identity) && VN_edElementAttValueGet(&identity, &index, value) == 1;
    else if (isRenderControlSetting(track))
        isRead = VN_sceneGetParam(track, &VN_defaultControl, /*unused=*/nullptr, value) == 1;
    else
        return VN_error(VN_ERR_ERROR, "QLN_sceneGetAttribute(): Invalid track id.");

    return isRead ? 0 : VN_error(VN_ERR_ERROR, "QLN_sceneGetAttribute(): Cannot get requested value");
}

int QLN_sceneGetAttribute(const QLN_Scene *scene, int track, QLN_AttributeValue *value)
{
    if (!value)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetAttribute(): attval:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetAttribute(): scene:");

    // As with elements, value.i goes in as a request before the result comes out, and the caller's
    // value is untouched if readScene fails.
    return qln_inScene(scene, [&] {
        VN_AttributeValue core = {};
        core.value.i = value->value.i;
        const int status = readScene(track, &core);
        return status ? status : qln_attributeValueVN2QLN(&core, value);
    });
}

static int cannotSet()
{
    return VN_error(VN_ERR_ERROR, "QLN_sceneSetAttribute(): Cannot set requested value");
}

// Reads a setting of the scene as a whole number, whatever type it is stored in. `*frame` is set
// only on success.
static int getFrame(const QLN_Scene *scene, int track, int *frame)
{
    QLN_AttributeValue value = {};
    if (const int status = QLN_sceneGetAttribute(scene, track, &value))
        return status;
    if (const int status = QLN_attributeValueConvert(QLN_TYPE_INTEGER, &value))
        return status;

    *frame = value.value.i;

    return 0;
}

// The scene moves to the frame, which stays within the range of playback.
static int setCurrentFrame(const QLN_Scene *scene, VN_AttributeValue *value)
{
    // No conversion is tried here: a value that didn't arrive as an integer is refused before the
    // range is read.
    if (value->type != VN_TYP_INTEGER)
        return cannotSet();

    int start, end;
    if (const int status = getFrame(scene, VN_FCV_PLAY_START_FRAME, &start))
        return status;
    if (const int status = getFrame(scene, VN_FCV_PLAY_END_FRAME, &end))
        return status;

    // `frame` refers to the number inside `value`, so the limited frame is what gets stored below.
    // With a range of 1 to 120, 0 becomes 1, 500 becomes 120 and 50 stays. The start is tested
    // first, so the result is defined even for a reversed range, where std::clamp's would not be:
    // with 10 to 5, 7 becomes 10 and 12 becomes 5.
    int &frame = value->value.i;
    frame = frame < start ? start : std::min(frame, end);
    if (VN_sceneSetParam(VN_FCV_PLAY_CURRENT_FRAME, &VN_defaultControl, /*unused=*/nullptr, value) != 1)
        return cannotSet();
    // Items are updated for a time, which is the frame divided by the rate: frame 45 at rate 30
    // gives 1.5. A rate of zero or less counts as 1, which avoids a division by zero. This must
    // follow the change of the frame.
    VN_sceneUpdateItems(float(VN_frameCurrent) / (VN_frameRate > 0 ? VN_frameRate : 1));

    return 0;
}

static int writeScene(const QLN_Scene *scene, int track, const QLN_AttributeValue *value)
{
    VN_AttGrpIndex index;
    // The current frame is kept off the dictionary route even if the dictionary knows it, because
    // a plain write would neither limit it to the playback range nor update the scene's items.
    const bool isAttribute = track != VN_FCV_PLAY_CURRENT_FRAME && findAttribute(track, &index);

    VN_AttributeValue core = {};
    // `index` is set only for attributes of the dictionary, so other tracks pass null in its
    // place. Conversion comes before the track is judged, so a value that can't be converted is
    // reported ahead of an invalid track.
    const int status = qln_attributeValueQLN2VN(value, isAttribute ? &index : nullptr, &core);
    if (status != 0 && status != VN_ERR_WARNING)
        return status;

    if (isAttribute) {
        VN_ElemIdentity identity;
        if (!findScene(&identity) || VN_edElementAttValueSet(&identity, &index, &core) != 1)
            return cannotSet();
    } else if (isRenderControlSetting(track)) {
        if (VN_sceneSetParam(track, &VN_defaultControl, /*unused=*/nullptr, &core) != 1)
            return cannotSet();
    } else if (track == VN_FCV_PLAY_CURRENT_FRAME) {
        return setCurrentFrame(scene, &core);
    } else {
        return VN_error(VN_ERR_ERROR, "QLN_sceneSetAttribute(): Invalid track id.");
    }
    // Either 0 or VN_ERR_WARNING, which tells the caller that the value was stored after a
    // conversion.
    return status;
}

int QLN_sceneSetAttribute(const QLN_Scene *scene, int track, const QLN_AttributeValue *value)
{
    if (!value)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetAttribute(): attval:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSetAttribute(): scene:");

    // The whole write runs with the scene current, since writeScene and its helpers work on global
    // state such as VN_defaultControl and VN_frameCurrent.
    return qln_inScene(scene, [&] { return writeScene(scene, track, value); });
}
