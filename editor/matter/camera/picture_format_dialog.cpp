// The dialog for the format of the camera's picture

#include <array>

#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/thread.h"
#include "dialogs/picture_format.h"
#include "editor/matter/camera.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::picture_format::Item;

static constexpr int WITHOUT_ITEM = 5; // "70mm OMNIMAX"

// Returns the item of a format. The format WITHOUT_ITEM has none.
static constexpr int itemOf(int format)
{
    return FORMATS + format;
}

void VN_pictureFormatDialog()
{
    VN_Camera *camera = VN_procData->camera;
    __VN_Dialog *dialog = camera ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    // The dialog edits these copies, so Cancel can leave without restoring anything in the camera.
    float aspect = camera->customAspect, width = camera->customWidth, height = camera->customHeight;
    const std::array<vn_NumberField, 3> fields = {
        {{CUSTOM_ASPECT, &aspect}, {WIDTH, &width}, {HEIGHT, &height}}};
    int format = camera->pictureFormat;
    // The two custom formats use the values being edited, since the shared table still holds the
    // former ones. A width of 1920 and a height of 1080 give 1.778; other formats come from the
    // table.
    const auto aspectOf = [&](int which) {
        return which == VN_FORMAT_CUSTOM_ASPECT ? aspect
               : which == VN_FORMAT_CUSTOM_SIZE ? width / height
                                                : VN_fmtAspect[which];
    };
    const auto show = [&] {
        for (int i = 0; i <= VN_FORMAT_CUSTOM_SIZE; ++i)
            if (i != WITHOUT_ITEM)
                VN_setStateItem(dialog, itemOf(i), i == format);
        char text[32];
        snprintf(text, sizeof text, "%4.3f", double(aspectOf(format)));
        VN_setItemTitle(dialog, ASPECT, text);
    };
    vn_numberFieldsShow(dialog, fields);
    show();
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != OK && item != CANCEL) {
        item = vn_dialogGetItem(dialog);
        if (item <= 0)
            continue;
        vn_numberFieldsStore(dialog, fields);
        // Written as a negated comparison so that it catches NaN besides zero and negative
        // numbers. This also keeps the height from being a zero divisor in aspectOf.
        for (float *size : {&aspect, &width, &height}) // the picture needs a size above 0
            if (!(*size > 0))
                *size = 1;
        // The items of the formats are consecutive, so subtracting the first one gives the format.
        // The number without an item is excluded from the range.
        if (item >= itemOf(0) && item <= itemOf(VN_FORMAT_CUSTOM_SIZE) && item != itemOf(WITHOUT_ITEM))
            format = item - itemOf(0);
        show();
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;

    // Reached only with OK. Both custom entries of the shared table are set before
    // VN_changeCameraAspect, which is given just the number of the format and not its aspect.
    camera->pictureFormat = format;
    camera->customAspect = VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT] = aspect;
    camera->customWidth = width;
    camera->customHeight = height;
    VN_fmtAspect[VN_FORMAT_CUSTOM_SIZE] = width / height;
    VN_changeCameraAspect(camera, format);
    VN_validRenControlAutoY(&VN_defaultControl, VN_defaultControl.resautoy);
}
