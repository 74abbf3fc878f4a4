#include "core/matter/camera/picture_format.h"

#include <utility>

#include "core/matter/camera.h"

// The user's format counts as overridden while the camera has the format of the picture behind the scene. This ends
// when other code, like a load, sets another format.
static struct {
    const VN_Camera *camera;
    vn_PictureFormat shown, chosen; // that of the picture behind the scene, and that of the user
} kept;

static vn_PictureFormat formatOf(const VN_Camera &camera)
{
    return {camera.pictureFormat, camera.customWidth, camera.customHeight};
}

static void setFormat(VN_Camera *camera, const vn_PictureFormat &format)
{
    camera->pictureFormat = format.number;
    camera->customWidth = format.width;
    camera->customHeight = format.height;
    if (format.height != 0)
        VN_fmtAspect[VN_FORMAT_CUSTOM_SIZE] = format.width / format.height;
}

static bool isOverridden(const VN_Camera &camera)
{
    return kept.camera == &camera && formatOf(camera) == kept.shown;
}

vn_PictureFormat vn_chosenFormat(const VN_Camera &camera)
{
    return isOverridden(camera) ? kept.chosen : formatOf(camera);
}

bool vn_chooseFormat(VN_Camera *camera, const vn_PictureFormat &format)
{
    if (isOverridden(*camera)) {
        kept.chosen = format;
        return false;
    }
    setFormat(camera, format);
    return true;
}

void vn_overrideFormat(VN_Camera *camera, float width, float height)
{
    kept = {camera, {VN_FORMAT_CUSTOM_SIZE, width, height}, vn_chosenFormat(*camera)};
    setFormat(camera, kept.shown);
}

void vn_restoreFormat(VN_Camera *camera)
{
    if (isOverridden(*camera)) {
        setFormat(camera, kept.chosen);
        VN_camAspSet(camera, kept.chosen.number);
    }
    kept.camera = nullptr;
}
