// Distant samples fade into a colour, which is also the background.

#include <algorithm>

#include <stdint.h>
#include <string.h>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"

static void prepare(VN_Fade &fade)
{
    // Fading takes at least a distance of 1. In small scenes, where it ends nearer than 1 to the eye, it may be
    // shorter.
    if (fade.fdstop - fade.fdstrt < 1 && !(fade.fdstrt < fade.fdstop && fade.fdstop < 1))
        fade.fdstop = fade.fdstrt + 1;

    fade.fdalpha = 1 - fade.fdtransp;
    for (float *component : {&fade.fdred, &fade.fdgreen, &fade.fdblue, &fade.fdalpha})
        *component = std::clamp(*component, 0.0f, 1.0f);

    // Shading reads these copies of the two distances.
    fade.fdwstrt = fade.fdstrt;
    fade.fdwstop = fade.fdstop;
    fade.fdrate = fade.fdalpha / (fade.fdwstop - fade.fdwstrt);
}

void vn_initFade()
{
    VN_Fade &fade = VN_ren.fade;
    const VN_RGBAZO &clear = VN_database.clear;
    if (fade.fadactiv) {
        prepare(fade);
    } else {
        fade.fdred = clear.r;
        fade.fdgreen = clear.g;
        fade.fdblue = clear.b;
        fade.fdalpha = clear.a;
    }
    fade.fdz = fade.fdo = vn_noDistance;

    const float channels[4] = {fade.fdred, fade.fdgreen, fade.fdblue, fade.fdalpha};
    uint8_t *rows[4] = {VN_database.fadeR, VN_database.fadeG, VN_database.fadeB, VN_database.fadeA};
    for (int i = 0; i < 4; ++i) {
        VN_ren.bgcolor[i] = uint8_t(channels[i] * 255);
        if (rows[i])
            memset(rows[i], VN_ren.bgcolor[i], size_t(VN_ren.xres));
    }
}
