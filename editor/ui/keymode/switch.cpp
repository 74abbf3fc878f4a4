// From the keys that are down to the mode that they switch on, and what entering and leaving it does.

#include "editor/ui/keymode/keys.h"

#include "core/anim/updlist.h"
#include "core/anim/updlist/scene_refresh.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "editor/devices/tablet.h"
#include "editor/model/transform.h"
#include "editor/playbox.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

VN_TSupraMode VN_supraMode = VN_KEYMODE_NIL;

// ---- Which mode do the held keys select? ----

// The longest sequence wins, but before all others one with the key that was just pressed.
VN_TSupraMode vn_findCurrentMode(int pressed, const int keys[4], int *count)
{
    if (vn_supraDisabled)
        return VN_KEYMODE_ESCAPEMODE; // ends whatever loop the command runs

    const VN_SupraKey *modes = VN_getSupraKeyStruct();
    const _VN_supraKeysequence *best = nullptr;
    VN_TSupraMode bestMode = VN_KEYMODE_NIL;
    int bestLength = 0;
    bool bestHasPressed = false;
    for (int mode = 0; modes && mode < VN_KEYMODE_COUNT; ++mode) {
        for (const _VN_supraKeysequence &sequence : modes[mode].sequences) {
            const int length = vn_lengthIfHeld(sequence, keys);
            const bool hasPressed = length > 0 && pressed != 0 && vn_hasKey(sequence.keys, pressed);
            if (hasPressed == bestHasPressed ? length <= bestLength : !hasPressed)
                continue;
            best = &sequence;
            bestMode = static_cast<VN_TSupraMode>(mode);
            bestLength = length;
            bestHasPressed = hasPressed;
        }
    }

    if (best && vn_hasCtrlOrAlt(keys) && !vn_hasCtrlOrAlt(best->keys)) {
        bestMode = VN_KEYMODE_NIL;
        bestLength = 0;
    }
    *count = bestLength;
    return bestMode;
}

// ---- Scale, rotate, translate while their key is held: the mouse buttons choose the axes ----

template <class Condition>
static void waitWhile(Condition condition)
{
    while (condition()) {
        if (VN_tabletActive)
            VN_tabletGetButtonUpEvent();
        irix::pause(0.001);
    }
}

static VN_Group *transformGroup(VN_TSupraMode mode)
{
    const VN_Canvas *canvas = VN_activeCanvas;
    for (int i = 0; canvas && i < canvas->groupCount2; ++i)
        if (canvas->groups2[i].id == mode - VN_KEYMODE_SCALE + 1)
            return &canvas->groups2[i];
    return nullptr;
}

static void supraTransform(VN_TSupraMode mode)
{
    VN_Group *group = transformGroup(mode);
    if (!group)
        return;
    const auto chooseAxis = [group](int axis) {
        VN_groupSelect(VN_activeCanvas, group, axis < group->count ? &group->controls[axis] : nullptr);
    };

    VN_groupSelect(VN_activeCanvas, group, nullptr);
    VN_modeBoxRefresh();
    waitWhile([=] {
        if (!VN_isSupraModeValid(mode))
            return false;
        const bool left = vn_isPressed(gl::LEFTMOUSE), middle = vn_isPressed(gl::MIDDLEMOUSE);
        if (left && middle) {
            chooseAxis(0);
            vn_dropTypedAhead();
            vn_typeTransformation(mode - VN_KEYMODE_SCALE + 1);
            waitWhile([] { return vn_isPressed(gl::LEFTMOUSE) || vn_isPressed(gl::MIDDLEMOUSE); });
        } else if (left || middle || vn_isPressed(gl::RIGHTMOUSE)) {
            chooseAxis(left ? 0 : middle ? 1 : 2);
            VN_modeBoxRefresh();
            waitWhile([=] {
                return left     ? vn_isPressed(gl::LEFTMOUSE) && !vn_isPressed(gl::MIDDLEMOUSE)
                       : middle ? vn_isPressed(gl::MIDDLEMOUSE) && !vn_isPressed(gl::LEFTMOUSE)
                                : vn_isPressed(gl::RIGHTMOUSE);
            });
        }
        return true;
    });
    VN_modeBoxRefresh();
}

// ---- Entering ----

// The module's client hands it to VN_fastKey.
static void makeFastKey(int code)
{
    if (VN_activeEvent) {
        VN_activeEvent->type = VN_EVENT_FASTKEY;
        VN_activeEvent->code = code;
    }
}

static void makeFastKeyAtPointer(int code)
{
    makeFastKey(code);
    if (VN_activeEvent)
        VN_activeEvent->x = gl::getvaluator(gl::MOUSEX);
}

static void recallMemoCamera(int camera)
{
    static constexpr int keys[] = {gl::ONEKEY, gl::TWOKEY, gl::THREEKEY, gl::FOURKEY};
    VN_Event *event = VN_activeEvent;
    if (!event)
        return;

    VN_viewGrafportSelect(VN_activeCanvas, event, gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    if (event->type == VN_EVENT_NONE)
        return; // over no view
    makeFastKey(VN_KEYMODE_MEMOCAM1);
    event->value = keys[camera];
    event->x = event->y = 0;
}

void vn_enterSupraMode(VN_TSupraMode mode)
{
    if (mode != VN_KEYMODE_NIL && VN_getSupraKeyStruct()) {
        VN_log(VN_LOGTYPE_USER, "[%d] entering supramode %s", mode, VN_getSupraDescription(mode));
        if (VN_getSupraIdKey(mode) != -1)
            VN_activeSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    }
    VN_displayMessages(mode);

    switch (mode) {
    case VN_KEYMODE_SELECT:
    case VN_KEYMODE_RECTANGULAR_SELECT:
    case VN_KEYMODE_RECTANGULAR_UNSELECT:
        VN_modeBoxRefresh(); // writes help of its own
        VN_displayMessages(mode);
        break;
    case VN_KEYMODE_HORIZONTAL_ZOOM:
    case VN_KEYMODE_VERTICAL_ZOOM:
        VN_supraMode = VN_KEYMODE_ZOOM;
        break;

    case VN_KEYMODE_REFRESH_SCENE:
    case VN_KEYMODE_REFRESH_ALL:
    case VN_KEYMODE_FIRSTFRAME:
    case VN_KEYMODE_LASTFRAME:
        makeFastKey(mode);
        break;
    case VN_KEYMODE_NEXTFRAME:
        makeFastKey(VN_actKeyfrm ? VN_KEYMODE_NEXTKEY : VN_KEYMODE_NEXTFRAME);
        break;
    case VN_KEYMODE_PREVIOUSFRAME:
        makeFastKey(VN_actKeyfrm ? VN_KEYMODE_PREVIOUSKEY : VN_KEYMODE_PREVIOUSFRAME);
        break;
    case VN_KEYMODE_SELECTBYNAME:
        makeFastKeyAtPointer(mode);
        break;
    case VN_KEYMODE_FRAMESELECTION:
    case VN_KEYMODE_FRAMESELECTIONALL:
        makeFastKeyAtPointer(VN_KEYMODE_FRAMESELECTION);
        break;
    case VN_KEYMODE_FRAME:
    case VN_KEYMODE_FRAMEALL:
        makeFastKeyAtPointer(VN_KEYMODE_FRAME);
        break;
    case VN_KEYMODE_MEMOCAM1:
    case VN_KEYMODE_MEMOCAM2:
    case VN_KEYMODE_MEMOCAM3:
    case VN_KEYMODE_MEMOCAM4:
        recallMemoCamera(mode - VN_KEYMODE_MEMOCAM1);
        break;

    case VN_KEYMODE_SCALE:
    case VN_KEYMODE_ROTATION:
    case VN_KEYMODE_TRANSLATION:
        supraTransform(mode);
        break;
    case VN_KEYMODE_MODEL:
    case VN_KEYMODE_MOTION:
    case VN_KEYMODE_ACTOR:
    case VN_KEYMODE_MATTER:
    case VN_KEYMODE_TOOLS:
        vn_setActiveCanvas(mode - VN_KEYMODE_MODEL);
        break;
    case VN_KEYMODE_OBJMANIP:
    case VN_KEYMODE_TAGMANIP:
    case VN_KEYMODE_CENTERMANIP:
    case VN_KEYMODE_TEXTUREMANIP:
    case VN_KEYMODE_POLYGONMANIP:
        vn_modeBoxActivate(0, mode - VN_KEYMODE_OBJMANIP);
        break;
    case VN_KEYMODE_MANIP1:
    case VN_KEYMODE_MANIP2:
    case VN_KEYMODE_MANIP3:
    case VN_KEYMODE_MANIP4:
    case VN_KEYMODE_MANIP5:
        if (VN_activeCanvas)
            vn_modeBoxActivate(VN_activeCanvas->transformGroup, mode - VN_KEYMODE_MANIP1);
        break;

    case VN_KEYMODE_LEARNMODE:
        makeFastKey(mode);
        vn_learnDirectKey();
        break;
    case VN_KEYMODE_INTERACTIVE_UPDATE:
        VN_glbManip.interactiveUpdate = !VN_glbManip.interactiveUpdate;
        break;
    default:
        break; // acts on clicks, or when it is left
    }
}

// ---- Leaving ----

void vn_leaveSupraMode(VN_TSupraMode mode)
{
    if (mode != VN_KEYMODE_NIL && VN_getSupraKeyStruct()) {
        VN_log(VN_LOGTYPE_USER, "[%d] leaving supramode %s", mode, VN_getSupraDescription(mode));
        if (VN_getSupraIdKey(mode) != -1)
            VN_deactiveSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    }

    switch (mode) {
    case VN_KEYMODE_ZOOM:
    case VN_KEYMODE_RECTANGULAR_ZOOM:
    case VN_KEYMODE_HORIZONTAL_ZOOM:
    case VN_KEYMODE_VERTICAL_ZOOM:
        vn_dropTypedAhead(); // clicks that the last zoom was too slow for
        break;
    case VN_KEYMODE_SELECT:
    case VN_KEYMODE_RECTANGULAR_SELECT:
    case VN_KEYMODE_RECTANGULAR_UNSELECT:
        VN_modeBoxRefresh();
        break;
    case VN_KEYMODE_ESCAPEMODE:
        makeFastKeyAtPointer(mode);
        break;
    case VN_KEYMODE_INTERACTIVE_UPDATE:
        VN_glbManip.interactiveUpdate = !VN_glbManip.interactiveUpdate;
        if (VN_glbManip.interactiveUpdate)
            VN_sceneRefresh();
        break;
    case VN_KEYMODE_CUSTOM_LAYOUT:
        vn_winCusLayClear();
        break;
    default:
        break;
    }
}

int vn_deactivateSupraMode(VN_TSupraMode mode)
{
    if (mode == VN_KEYMODE_NIL || mode == VN_KEYMODE_COLORBOX)
        return 0;
    if (VN_isSupraModeValid(mode))
        return 1;

    // Clears VN_supraMode, so that a mode with a group in the panel needs no leaving.
    if (VN_getSupraKeyStruct() && VN_getSupraIdKey(mode) != -1)
        VN_deactiveSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    vn_leaveSupraMode(VN_supraMode);

    int held[VN_KEYS_OF_SEQUENCE], count = 0;
    vn_getKeySequence(held);
    VN_supraMode = vn_findCurrentMode(0, held, &count);
    vn_enterSupraMode(VN_supraMode);
    return 0;
}
