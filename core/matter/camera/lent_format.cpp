/*
 * Puts a temporary custom size into a camera and gives the user's format back afterwards.
 * vn_lendFormat starts the loan and vn_endLentFormat ends it; in between, vn_chosenFormat and
 * vn_chooseFormat read and write the kept format instead of the camera. A single record serves the
 * whole program, so one camera at a time can be on loan.
 */
#include "core/matter/camera/lent_format.h"

#include <utility>

#include "core/matter/camera.h"

static constexpr int CUSTOM_SIZE = 14;

// The format is lent as long as the camera still has it: code that sets another one, like a load, ends the loan.
static struct {
    const VN_Camera *camera;
    vn_PictureFormat lent, chosen;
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
        VN_fmtAspect[CUSTOM_SIZE] = format.width / format.height;
}

static bool isLent(const VN_Camera &camera)
{
    return kept.camera == &camera && formatOf(camera) == kept.lent;
}

vn_PictureFormat vn_chosenFormat(const VN_Camera &camera)
{
    return isLent(camera) ? kept.chosen : formatOf(camera);
}

bool vn_chooseFormat(VN_Camera *camera, const vn_PictureFormat &format)
{
    if (isLent(*camera)) {
        kept.chosen = format;
        return false;
    }
    setFormat(camera, format);
    return true;
}

void vn_lendFormat(VN_Camera *camera, float width, float height)
{
    // vn_chosenFormat runs before `kept` is overwritten, so lending twice in a row still keeps the
    // user's format and not the first picture's.
    kept = {camera, {CUSTOM_SIZE, width, height}, vn_chosenFormat(*camera)};
    setFormat(camera, kept.lent);
}

void vn_endLentFormat(VN_Camera *camera)
{
    if (isLent(*camera)) {
        setFormat(camera, kept.chosen);
        VN_camAspSet(camera, kept.chosen.number);
    }
    // Cleared even if the loan had already lapsed, or else the old record would match again once
    // the camera happened to get the same size.
    kept.camera = nullptr;
}
