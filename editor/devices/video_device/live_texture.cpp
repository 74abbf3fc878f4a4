// Shows the live picture of the video board as a texture in the views.

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <vector>

#include "core/database/elemdict.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/gprops.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "draw/gl_definitions.h"
#include "editor/devices/video_device.h"
#include "platform/gl/gl.h"
#include "platform/irix/video.h"

// Kept from one refresh to the next and shared by all views. `failed` remembers that the device
// couldn't be opened, so the warning appears once and not at each refresh.
static struct {
    irix::VideoInput input;
    std::vector<uint32_t> pixels; // of the last picture
    bool failed = false;
} video;

static bool isNeeded(VN_ElemDict *dict)
{
    const int count = dict->chapters[chapters::textures2D].nbElems;
    for (int i = 0; i < count; ++i)
        if (vn_elemIsSirius(dict, i))
            return true;
    return false;
}

void vn_siriusRefresh(VN_ElemDict *dict, VN_GraphicProps *props)
{
    // Off until a picture has been defined below, so the early returns leave it off.
    props->texture.video = 0;
    if (!props->texture.active)
        return;
    // Once no texture needs the video, the device is released. Clearing `failed` allows a new
    // attempt when one needs it again.
    if (!isNeeded(dict)) {
        video.input.close();
        video.pixels.clear();
        video.failed = false;
        return;
    }
    if (!video.input.isOpen() && !video.failed) {
        const char *given = getenv("VN_VIDEO"), *path = given ? given : "/dev/video0";
        video.failed = !video.input.open(path);
        if (video.failed)
            vn_printMessage(VN_SEVERITY_WARNING, "There is no live video from %s: %s", path, strerror(errno));
    }
    if (video.input.isOpen())
        video.input.take(&video.pixels);
    // Asked again after take(): if the input isn't open now, the last picture is dropped instead
    // of standing still in the views.
    if (!video.input.isOpen())
        video.pixels.clear();
    if (video.pixels.empty())
        return;

    // Pairs of a property and its value; the 0 ends the list.
    const float properties[] = {
        gl::TX_MINFILTER, gl::TX_BILINEAR, gl::TX_MAGFILTER, gl::TX_BILINEAR, gl::TX_WRAP, gl::TX_CLAMP, 0};
    gl::texdef2d(VN_LIVE_PICTURE, /*components=*/4, video.input.width(), video.input.height(),
                 video.pixels.data(),
                 /*unused=*/0, properties);
    props->texture.video = 1;
}
