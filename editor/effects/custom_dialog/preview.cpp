// Tries the values of a dialog before it is accepted: in the scene, and on the ball that shows a shader. For this, the
// effect or shader gets copies of its values for a moment. Only saved shaders keep them, in their file.

#include <unistd.h>

#include <optional>
#include <string>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/scenefile.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/udf.h"
#include "core/model/present_frame.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/database/chosen_file.h"
#include "editor/effects/custom_dialog/parts.h"
#include "editor/render/shader_preview.h"
#include "editor/view/refresh.h"

namespace
{

// Replaces the values of a dialog by a copy with what the user has typed, for as long as this object exists.
class ShownValues
{
  public:
    explicit ShownValues(VN_CustomDialog *owner)
        : dialog(owner), former(std::exchange(owner->values.next, vn_customValueListCopy(owner->values.next)))
    {
        vn_cusTakeValues(dialog);
    }
    ~ShownValues() { vn_customValueListDispose(std::exchange(dialog->values.next, former)); }
    ShownValues(const ShownValues &) = delete;
    ShownValues &operator=(const ShownValues &) = delete;

  private:
    VN_CustomDialog *dialog;
    custom_value_struct *former;
};

// Also gives the copied values to the shader, and clears the text of its former values.
class ShownShader
{
  public:
    ShownShader(VN_CustomDialog *dialog, __VN_UDF *owner)
        : values(dialog), shader(owner), former(std::exchange(owner->values, dialog->values.next))
    {
        VN_strSet(&shader->valuesText, nullptr);
    }
    ~ShownShader()
    {
        VN_strSet(&shader->valuesText, nullptr);
        shader->values = former;
    }
    ShownShader(const ShownShader &) = delete;
    ShownShader &operator=(const ShownShader &) = delete;

  private:
    ShownValues values;
    __VN_UDF *shader;
    custom_value_struct *former;
};

} // namespace

void vn_cusTryValues(VN_CustomDialog *dialog, bool apply)
{
    const ShownValues shown(dialog);
    constexpr int frameItem = 7; // the item with the frame, as in run.cpp
    const int former = VN_frameCurrent;
    std::optional<vn_BackToPresentFrame> present(std::in_place);
    if (!apply && vn_dataOf<VN_TextEdit>(dialog->dialog, frameItem))
        VN_frameCurrent = VN_getTexedLong(dialog->dialog, frameItem);
    for (custom_value_struct *value = dialog->values.next; value; value = value->next)
        if (value->type == VN_CUSTOM_FLOAT && value->fcv[0])
            VN_fcurveAddKey(value->fcv[0], vn_newFrameKey(VN_frameCurrent, value->fvalue, VN_INTERP_SPLINE));
    if (VN_frameCurrent == former)
        present.reset();
    else // the views aren't drawn again afterwards, so they still show the tried values
        VN_sceneFrameUpdate(VN_frameCurrent);
    VN_redrawEverything(/*restoreColourMap=*/1);
}

// ---- Shaders

bool vn_cusSaveShader(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseElementPlace(shader->chapterId, "shd", shader->name ? shader->name : "");
    if (!chosen)
        return false;

    const ShownShader shown(dialog, shader);
    const bool isSaved = VN_elemdictWriteShader(chosen->file.c_str(), shader, shader->chapterId) == 1;
    isSaved ? VN_displayStatus("Shader saved.") : displayStatusWarning("Cannot save the shader.");
    return isSaved;
}

static struct {
    VN_CustomDialog *dialog;
    __VN_UDF *shader;
} preview;

void vn_cusBeginPreview(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    preview = {dialog, shader};
    VN_shdbInitialize(dialog, shader);
}

void vn_cusEndPreview()
{
    VN_shdbTerminate();
    preview = {};
}

// Returns whether all picture files exist, since a missing one would stop the ray tracer.
static bool areFilesThere(const __VN_Dialog *dialog)
{
    for (int i = 1; i <= dialog->nitems; ++i) {
        const VN_Scroll *button = vn_dialogItem(dialog, i);
        const auto *edit = button->type == VN_ITEM_BUTTON && vn_cusBeginsWith(button, "BROWSER")
                               ? vn_dataOf<VN_TextEdit>(dialog, vn_cusFieldOf(dialog, button))
                               : nullptr;
        if (!edit || vn_textIsEmpty(edit->text))
            continue;
        const std::string path = std::string(edit->text) + (button->symbol + sizeof "BROWSER" - 1);
        if (access(path.c_str(), R_OK) != 0) {
            vn_printMessage(VN_SEVERITY_ERROR, "Invalid path/unreadable: <%s>", path.c_str());
            return false;
        }
    }
    return true;
}

void VN_customShaderballRefresh()
{
    if (!preview.dialog || !preview.shader)
        return;
    VN_displayStatus("");
    if (!areFilesThere(preview.dialog->dialog))
        return;

    const ShownShader shown(preview.dialog, preview.shader);
    for (custom_value_struct *value = preview.shader->values; value; value = value->next)
        for (fcurve *&curve : value->fcv)
            if (curve)
                VN_fcurveRemove(&curve);
    VN_shdbCtrlParmsChanged(preview.shader);
}
