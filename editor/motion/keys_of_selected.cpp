// Copies and pastes all keys of the selected object at a frame, and changes the type of keys.

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/commands.h"
#include "platform/gl/devices.h"

namespace
{
// A function for each kind of object
template <class Result, class... More>
struct ForKind {
    // The object comes first and the `More` arguments follow, the same for the three kinds. A
    // command can thus pass one set of arguments whatever is selected.
    Result (*forModel)(__VN_Model *, More...);
    Result (*forCamera)(VN_Camera *, More...);
    Result (*forLight)(light *, More...);

    // Calls `use` with the function for the object's kind. Returns false for other kinds.
    template <class Use>
    bool call(const __VN_GrafNode &node, const Use &use) const
    {
        // `use` runs at most once. The result tells whether the kind has a function, not whether
        // that function changed anything.
        if (vn_graftypeIsModel(node.type))
            use(forModel, vn_modelOf(&node));
        else if (vn_kindOfNode(node.type) == VN_CHAP_CAMERAS)
            use(forCamera, vn_cameraOf(&node));
        else if (vn_kindOfNode(node.type) == VN_CHAP_LIGHTS)
            use(forLight, vn_lightOf(&node));
        else
            return false;
        return true;
    }
};
} // namespace

// ---- At the current frame

void vn_frameKeysClick(VN_Event *event)
{
    // The last argument is nonzero for a cut, where the keys are also taken from the object.
    constexpr ForKind<int, float, int> copyOrCut = {vn_copyModelKeyToBuffer, vn_copyCameraKeyToBuffer,
                                                    vn_copyLightKeyToBuffer};
    constexpr ForKind<int, float> paste = {vn_pasteModelKeyFromBuffer, vn_pasteCameraKeyFromBuffer,
                                           vn_pasteLightKeyFromBuffer};
    // Has to come first, as the rest works with the single node that the count below hands out.
    if (vn_refusesSeveral())
        return;
    __VN_GrafNode *node = nullptr;
    if (!VN_graflistCountSelected(vn_currentGrafList(), &node))
        return VN_displayStatusError("A model must be selected.");

    const float time = VN_frameToSec(VN_frameCurrent);
    const int button = event->code;
    // Stays 0 for an object that is no model, camera or light. Such a click ends with "0 keys
    // copied." and no error.
    int count = 0;
    if (button == gl::RIGHTMOUSE)
        paste.call(*node, [&](auto function, auto *item) { count = function(item, time); });
    else
        copyOrCut.call(*node, [&](auto function, auto *item) {
            count = function(item, time, button == gl::MIDDLEMOUSE);
        });
    vn_printMessage(VN_SEVERITY_STATUS, "%d keys %s.", count,
                    button == gl::RIGHTMOUSE    ? "pasted"
                    : button == gl::MIDDLEMOUSE ? "cut"
                                                : "copied");
    // Copying leaves the scene as it is, so only a cut or a paste needs a redraw.
    if (button != gl::LEFTMOUSE)
        VN_sceneRefresh();
}

// ---- Type of keys

static void setKeyTypes(int type, bool atFrame)
{
    // The two int arguments are the key type and the flag for the current frame. The time is
    // passed in both cases.
    constexpr ForKind<void, int, int, float> set = {
        vn_setModelAnimFcurveKeyType, vn_setCameraAnimFcurveKeyType, vn_setLightAnimFcurveKeyType};
    bool isAnySet = false;
    // `|=` doesn't skip its right side, so nodes after the first match are changed too. The error
    // appears only if no selected node is a model, camera or light.
    for (const __VN_GrafNode *node : vn_selectedNodes())
        isAnySet |= set.call(*node, [&](auto function, auto *item) {
            function(item, type, atFrame, VN_frameToSec(VN_frameCurrent));
        });
    if (!isAnySet)
        return VN_displayStatusError("No valid item currently selected.");
}

void vn_setKeyTypes(int type)
{
    setKeyTypes(type, /*atFrame=*/false);
}

void vn_freeKeysAtFrame()
{
    setKeyTypes(VN_KEY_FREE, /*atFrame=*/true);
}
