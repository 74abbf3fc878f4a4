/*
 * Creates, resets, copies and frees camera records, and holds the tables of picture formats. A new
 * camera is zero-filled, gets its own name and then takes its defaults from VN_resetCamera, which
 * computes the projection plane last because that plane depends on other defaults. copyCamera
 * starts from such a new camera, so a copy never shares its name with the source. Freeing takes
 * two calls in a fixed order, since disposeCamera drops the pointer through which cameraFree
 * reaches the name.
 */
#include "core/matter/camera.h"

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include "core/system/alloc.h"
#include "core/system/text.h"

const char *const VN_fmtName[VN_NB_FORMATS] = {
    "35mm 1.37/1", "35mm 1.66/1",   "35mm 1.85/1", "70mm Panavision", "70mm IMAX", "70mm OMNIMAX",
    "NTSC",        "PAL",           "HDTV",        "Slide 35mm",      "6cm X 6cm", "6cm X 9cm",
    "4 X 5",       "Custom aspect", "Custom size"};

// Shares its index with VN_fmtName, so a format must stand at the same position in both tables.
float VN_fmtAspect[VN_NB_FORMATS] = {1.37f,     1.6667f, 1.85f, 2.19f, 1.364f, 1.364f, 1.3333f, 1.3333f,
                                     1.777778f, 1.5f,    1.0f,  1.5f,  1.25f,  1.18f,  1.0f};

VN_Camera *VN_newCamera(const char *name, int mode)
{
    // The zeros matter: VN_resetCamera doesn't touch viewType, schematicFlags, window, frustum and
    // some other fields.
    auto *camera = static_cast<VN_Camera *>(VN_calloc(1, sizeof(VN_Camera)));
    if (!camera)
        return nullptr;

    camera->name = stringCopy(name);
    // A null name is allowed; only a given name that couldn't be copied counts as failure.
    if (name && !camera->name) {
        free(camera);
        return nullptr;
    }
    VN_resetCamera(camera, mode);
    return camera;
}

VN_Camera *copyCamera(VN_Camera *camera)
{
    VN_Camera *copy = camera ? VN_newCamera(camera->name, camera->mode) : nullptr;
    if (!copy)
        return nullptr;

    // The assignment of the whole record overwrites the name pointer, so the copy's own name is
    // set aside and put back. Otherwise both cameras would free the same string.
    char *name = copy->name;
    *copy = *camera;
    copy->name = name;
    return copy;
}

void cameraFree(VN_Camera *camera)
{
    if (!camera)
        return;

    free(camera->name);
    camera->name = nullptr;
}

void disposeCamera(VN_Camera **camera)
{
    if (!camera)
        return;

    free(*camera);
    *camera = nullptr;
}

void VN_resetCamera(VN_Camera *camera, int mode)
{
    if (!camera)
        return;

    camera->orientMode = 0;
    camera->mode = int16_t(mode);
    camera->position = {0, 0, 100};
    camera->interest = {0, 0, 0};
    camera->rotation = {0, 0, 0};
    camera->nearPlane = 0.1f;
    camera->farPlane = 32768;
    camera->autoFov = 0;
    camera->fov = mode == VN_CAMERA_PERSPECTIVE ? 0.7853982f : 20.0f;

    camera->pictureFit = 0;
    camera->pan[0] = camera->pan[1] = 0;
    camera->zoom = 1;
    camera->pictureFormat = VN_FORMAT_CUSTOM_ASPECT;
    // Read from the table at the time of the call, so a changed custom entry reaches cameras that
    // are reset later.
    camera->customAspect = VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT];
    camera->customWidth = camera->customHeight = 1;
    camera->aspect = camera->aspectScale = 1;

    camera->dofType = VN_DOF_NONE;
    camera->focalLength = 50;
    camera->focusDistance = 20;
    camera->nearFocus = 15;
    camera->farFocus = 25;
    camera->outOfFocus = 40;
    camera->fStop = 5.6f;
    camera->maxCoc = 20;

    camera->fileFlag = 0;
    camera->positionPath = camera->interestPath = nullptr;
    camera->layoutFlag = 1;
    camera->pathValues[0] = camera->pathValues[1] = 0;
    camera->pathFlag2 = 0;

    VN_resetCamProjPlane(camera);
    camera->userData = nullptr;
}

void VN_resetCamProjPlane(VN_Camera *camera)
{
    if (!camera)
        return;

    camera->projPlaneActive = 0;
    camera->projPlaneDistance = camera->focalLength;
    // The height that the field of view covers at this distance: with 50 and pi/4 it is 2 * 50 *
    // tan(pi/8), about 41.4.
    camera->projPlaneHeight = float(2.0 * camera->projPlaneDistance * tan(camera->fov * 0.5));
    camera->projPlaneWidth = camera->projPlaneHeight * camera->aspect;
    camera->projPlaneOffset[0] = camera->projPlaneOffset[1] = 0;
}

void VN_cameraTransfer(VN_Camera *source, VN_Camera *destination)
{
    if (!source || !destination || source == destination)
        return;

    // Everything is copied first and the exceptions are restored afterwards, so a field added to
    // the record is transferred unless it is listed here.
    const VN_Camera kept = *destination;
    *destination = *source;

    // These belong to the camera itself, or to the view or renderer that uses it now
    destination->name = kept.name;
    destination->userData = kept.userData;
    destination->positionPath = kept.positionPath;
    destination->interestPath = kept.interestPath;
    destination->layoutFlag = kept.layoutFlag;
    memcpy(destination->pathValues, kept.pathValues, sizeof kept.pathValues);
    destination->pathFlag2 = kept.pathFlag2;
    destination->blurDepth = kept.blurDepth;
    memcpy(destination->window, kept.window, sizeof kept.window);
    memcpy(destination->screenMatrix, kept.screenMatrix, sizeof kept.screenMatrix);
    memcpy(destination->frustum, kept.frustum, sizeof kept.frustum);
    destination->fieldGuide = kept.fieldGuide;
    destination->pixelRatioOn = kept.pixelRatioOn;
}

int VN_camAspSet(VN_Camera *camera, int format)
{
    // The number may come from a damaged file
    if (format < 0 || format >= VN_NB_FORMATS)
        format = VN_FORMAT_CUSTOM_ASPECT;
    // From aspect 1, PAL sets 1.3333 and gives 1; a second call finds no difference and gives 0.
    if (!camera || !(fabsf(camera->aspect - VN_fmtAspect[format]) > 0.0001f))
        return 0;

    camera->aspect = VN_fmtAspect[format];
    return 1;
}
