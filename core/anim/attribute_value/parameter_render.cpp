// The settings of renders and of playback, as parameters of the scene.

#include <cmath>

#include "core/anim/attribute_value/curve_target.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"

// --- playback

static int32_t *frameNumber(int type)
{
    // Maps a parameter to the global that holds it, so reading and writing share one table of
    // cases. Null means that the type is not one of these frame numbers. VN_sceneGetParam and
    // VN_sceneSetParam use that as their test, and setFrameNumber relies on it having been made,
    // since it dereferences the result unchecked.
    switch (type) {
    case VN_FCV_PLAY_CURRENT_FRAME:
        return &VN_frameCurrent;
    case VN_FCV_PLAY_START_FRAME:
        return &VN_frameStart;
    case VN_FCV_PLAY_END_FRAME:
        return &VN_frameEnd;
    case VN_FCV_PLAY_FRAME_STEP:
        return &VN_frameStep;
    case VN_FCV_PLAY_FRAME_PAUSE:
        return &VN_framePause;
    default:
        return nullptr;
    }
}

// The current frame must stay inside the range.
static bool fits(int type, int frame)
{
    // The start and the end are compared with the current frame, not with each other, which still
    // keeps start <= current <= end. With the range 1 to 100 and frame 40 shown, the start may go
    // up to 40 and the end down to 40. To move to the range 200 to 300 from there, set the end to
    // 300 first, then the current frame to 200, then the start to 200; in another order a step is
    // refused.
    switch (type) {
    case VN_FCV_PLAY_CURRENT_FRAME:
        return VN_frameStart <= frame && frame <= VN_frameEnd;
    case VN_FCV_PLAY_START_FRAME:
        return frame <= VN_frameCurrent;
    case VN_FCV_PLAY_END_FRAME:
        return frame >= VN_frameCurrent;
    // The step and the pause are not positions in the range, so they are not limited by it.
    default:
        return true;
    }
}

static bool setFrameNumber(int type, int number)
{
    // Tested before the write, so a refused number leaves the playback globals as they were.
    if (!fits(type, number))
        return false;

    *frameNumber(type) = number;
    // A step of 0 stands for adaptive stepping. The flag follows each write of the step: 0 turns
    // it on, and 2, for instance, turns it off again.
    if (type == VN_FCV_PLAY_FRAME_STEP)
        VN_stepAdaptive = number == 0;
    return true;
}

static bool setFrameRate(float rate)
{
    // The test for finite numbers is needed besides the comparison, because NaN <= 0 is false and
    // NaN would pass, as would positive infinity.
    if (!std::isfinite(rate) || rate <= 0) // all times would become invalid
        return false;

    VN_frameRate = rate;
    return true;
}

// --- the render control

template <int16_t VN_RenControl::*textures>
static int setTextures(VN_RenControl *control, int on)
{
    // The member is a template argument, so one body serves both texture switches and still has
    // the plain signature that a row of the table takes. The check gets the control alone, so the
    // new switch must be in its field before the call.
    control->*textures = int16_t(on);
    return VN_validRenControlDoTxt(control);
}

static int updateSubregionWidth(VN_RenControl *control)
{
    // Serves the left and the right limit alike. It is given no value, so the changed limit has to
    // be in the control by the time it runs.
    return VN_validRenControlSfoRes(control, /*horizontal=*/1);
}

static int updateSubregionHeight(VN_RenControl *control)
{
    return VN_validRenControlSfoRes(control, /*horizontal=*/0);
}

// This number belongs to the parameter's value, not to the control's field. setAntialiasing
// translates it on the way in and VN_sceneGetParam on the way out, so the two must be changed
// together.
enum { NO_ANTIALIASING = -1 }; // stored as the fixed filter with one sample

// Gets the value as an argument and leaves the storing of the mode to VN_validRenControlAAlias. As
// with the other checks, a result other than 0 means refusal.
static int setAntialiasing(VN_RenControl *control, int mode)
{
    if (mode != NO_ANTIALIASING)
        return VN_validRenControlAAlias(control, mode);

    const int refused = VN_validRenControlAAlias(control, VN_ANTIALIAS_FIXED);
    // The sample count is touched after the filter has been accepted. Otherwise a refusal would
    // leave the old filter with its sampling lost.
    if (!refused)
        control->sampling = 1;
    return refused;
}

// Shortens the rows of the table below. It is defined anew for the tracer's table further down, so
// a row must stand under the definition for its own structure.
#define FIELD(member) VN_FIELD(VN_RenControl, member)

// Each row ties a parameter to a field, with the form of its value and, where a change needs a
// check or follow-up work, a function. Reading, writing and the curves go through these same rows.
// Functions that take a value, such as setAntialiasing, see to the storing themselves; those that
// take just the control, such as updateSubregionWidth, work from the field.
static constexpr vn_Param<VN_RenControl> params[] = {
    {VN_FCV_RENDER_OUTPUT, FIELD(output), VN_FORM_CHOICE, VN_validRenControlOutput},

    // Picture
    {VN_FCV_AUTO_Y_RES, FIELD(resautoy), VN_FORM_SWITCH, VN_validRenControlAutoY},
    {VN_FCV_RENDER_X_RES, FIELD(xres), VN_FORM_INTEGER, VN_validRenControlXRes},
    {VN_FCV_RENDER_Y_RES, FIELD(yres), VN_FORM_INTEGER, VN_validRenControlYRes},
    {VN_FCV_PIXEL_RATIO, FIELD(ratio), VN_FORM_FLOAT, VN_validRenControlRatio},
    {VN_FCV_RENDER_FIELDS, FIELD(onfields), VN_FORM_SWITCH, VN_validRenControlOnFields},
    {VN_FCV_DOMINANT_FIELD, FIELD(firstfld), VN_FORM_CHOICE, VN_validRenControlFirstField},
    {VN_FCV_ANTI_ALIAS_MODE, FIELD(antalias), VN_FORM_CHOICE, setAntialiasing},
    {VN_FCV_FILTER_SAMPLING, FIELD(sampling), VN_FORM_INTEGER, VN_validRenControlSampling},
    {VN_FCV_SUPERSAMPLE_LEVEL, FIELD(maxlevel), VN_FORM_INTEGER},
    {VN_FCV_SUPERSAMPLE_LIMIT, FIELD(divthres)},
    {VN_FCV_DITHER_ACTIVE, FIELD(dither), VN_FORM_SWITCH},
    {VN_FCV_DITHER_NOISE, FIELD(noise), VN_FORM_SWITCH},
    {VN_FCV_DITHER_AMOUNT, FIELD(noiseamt)},

    // Frames and files
    {VN_FCV_RENDER_START_FRAME, FIELD(rstrtfrm), VN_FORM_INTEGER},
    {VN_FCV_RENDER_END_FRAME, FIELD(rendfrm), VN_FORM_INTEGER},
    {VN_FCV_RENDER_FRAME_STEP, FIELD(rfrminc), VN_FORM_INTEGER},
    {VN_FCV_RENDER_CURRENT_FRAME, FIELD(rcurfrm), VN_FORM_INTEGER},
    {VN_FCV_RENDER_TO_FILE, FIELD(outtofil), VN_FORM_INTEGER},
    {VN_FCV_RENDER_FILE_PREFIX, FIELD(rleprefx), VN_FORM_TEXT},
    {VN_FCV_RENDER_PRE_SCRIPT, FIELD(prescrpt), VN_FORM_TEXT},
    {VN_FCV_RENDER_POST_SCRIPT, FIELD(pstscrpt), VN_FORM_TEXT},
    {VN_FCV_TAG_CHANNELS, FIELD(dotabs), VN_FORM_SWITCH},
    {VN_FCV_DEPTH_CHANNELS, FIELD(zinfo), VN_FORM_SWITCH},
    {VN_FCV_FINISH_FRAME, FIELD(finframe), VN_FORM_SWITCH},
    {VN_FCV_TIME_STATISTICS, FIELD(timestat), VN_FORM_SWITCH},
    {VN_FCV_TREE_STATISTICS, FIELD(treestat), VN_FORM_SWITCH},
    {VN_FCV_MEMORY_STATISTICS, FIELD(memstat), VN_FORM_SWITCH},

    // Parts of the scene that are rendered
    {VN_FCV_SCENE_AMBIENCE_RED, FIELD(ambiencr), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_SCENE_AMBIENCE_GREEN, FIELD(ambiencg), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_SCENE_AMBIENCE_BLUE, FIELD(ambiencb), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_RENDER_TEXTURES3D, FIELD(do3dtxt), VN_FORM_SWITCH, setTextures<&VN_RenControl::do3dtxt>},
    {VN_FCV_RENDER_TEXTURES2D, FIELD(do2dtxt), VN_FORM_SWITCH, setTextures<&VN_RenControl::do2dtxt>},
    {VN_FCV_RENDER_REFLECTIONS, FIELD(doreflct), VN_FORM_SWITCH},
    {VN_FCV_RENDER_REFRACTIONS, FIELD(dorefrct), VN_FORM_SWITCH},
    {VN_FCV_RENDER_SHADOWS, FIELD(doshadow), VN_FORM_SWITCH},
    {VN_FCV_BACKFACE_CULLING, FIELD(dobkcull), VN_FORM_SWITCH},
    {VN_FCV_RENDER_JUMP, FIELD(jump), VN_FORM_SWITCH},
    {VN_FCV_LEAF_TRIANGLES, FIELD(tpleaf), VN_FORM_INTEGER, VN_validRenControlTPLeaf},
    {VN_FCV_TREE_DEPTH, FIELD(maxtd), VN_FORM_INTEGER, VN_validRenControlMaxTD},
    {VN_FCV_RAY_DEPTH, FIELD(rtdepth), VN_FORM_INTEGER, VN_validRenControlRTDepth},
    {VN_FCV_MOTION_BLUR, FIELD(motnblur), VN_FORM_SWITCH},
    {VN_FCV_BLUR_SHUTTER, FIELD(rwshtspd)},
    {VN_FCV_BLUR_MOVEMENT, FIELD(rwminmov), VN_FORM_FLOAT, VN_validRenControlRawMinMove},

    // Sub-region
    {VN_FCV_PREVIEW_REGION, FIELD(prvsbfrm), VN_FORM_SWITCH},
    {VN_FCV_RENDER_REGION, FIELD(rndsbfrm), VN_FORM_SWITCH},
    {VN_FCV_PREVIEW_REGION_DRAW, FIELD(prvdwsub), VN_FORM_SWITCH},
    {VN_FCV_RENDER_REGION_DRAW, FIELD(rnddwsub), VN_FORM_SWITCH},
    {VN_FCV_REGION_LEFT, FIELD(lftsfo), VN_FORM_FLOAT, updateSubregionWidth},
    {VN_FCV_REGION_RIGHT, FIELD(rgtsfo), VN_FORM_FLOAT, updateSubregionWidth},
    {VN_FCV_REGION_TOP, FIELD(topsfo), VN_FORM_FLOAT, updateSubregionHeight},
    {VN_FCV_REGION_BOTTOM, FIELD(botsfo), VN_FORM_FLOAT, updateSubregionHeight},

    // Fog
    {VN_FCV_FOG_ACTIVE, FIELD(fog.fogactiv), VN_FORM_SWITCH},
    {VN_FCV_FOG_START, FIELD(fog.fostrt)},
    {VN_FCV_FOG_STOP, FIELD(fog.fostop)},
    {VN_FCV_FOG_COLOUR_RED, FIELD(fog.fored)},
    {VN_FCV_FOG_COLOUR_GREEN, FIELD(fog.fogreen)},
    {VN_FCV_FOG_COLOUR_BLUE, FIELD(fog.foblue)},
    {VN_FCV_FOG_DENSITY, FIELD(fog.fodens)},
    {VN_FCV_FOG_BASE, FIELD(fog.fobase)},
    {VN_FCV_FOG_THICKNESS, FIELD(fog.fothick)},

    // Depth fading
    {VN_FCV_FADE_ACTIVE, FIELD(fade.fadactiv), VN_FORM_SWITCH},
    {VN_FCV_FADE_START, FIELD(fade.fdstrt)},
    {VN_FCV_FADE_STOP, FIELD(fade.fdstop)},
    {VN_FCV_FADE_COLOUR_RED, FIELD(fade.fdred)},
    {VN_FCV_FADE_COLOUR_GREEN, FIELD(fade.fdgreen)},
    {VN_FCV_FADE_COLOUR_BLUE, FIELD(fade.fdblue)},
    {VN_FCV_FADE_TRANSPARENCY, FIELD(fade.fdtransp)},
};
// Hands the same rows to the curves, so the table stays the one place where these parameters are
// described.
static const vn_CurveRows driven(params);

#undef FIELD
// The fields are now those of VN_MentalRay, so these rows must be used with &control->tracer and
// not with the control itself.
#define FIELD(member) VN_FIELD(VN_MentalRay, member)

// One check serves both sizes of the filter and tells them apart by its last argument. A row's
// function has no place for such an argument, hence this wrapper and the next.
static int setFilterWidth(VN_MentalRay *tracer, float size)
{
    return VN_validRenControlMRFilterSize(tracer, size, /*width=*/1);
}

static int setFilterHeight(VN_MentalRay *tracer, float size)
{
    return VN_validRenControlMRFilterSize(tracer, size, /*width=*/0);
}

// Tried after `params`, and with the tracer's part of the control as the object. The contrast
// colours share their check with the scene's ambience above.
static constexpr vn_Param<VN_MentalRay> tracerParams[] = {
    // Samples
    {VN_FCV_TRACER_ANTI_ALIAS, FIELD(mrantali), VN_FORM_SWITCH},
    {VN_FCV_TRACER_ADAPTIVE, FIELD(mradapt), VN_FORM_SWITCH},
    {VN_FCV_TRACER_MAX_SAMPLES, FIELD(mrmaxsmp), VN_FORM_INTEGER},
    {VN_FCV_TRACER_MIN_SAMPLES, FIELD(mrminsmp), VN_FORM_INTEGER},
    {VN_FCV_TRACER_CONTRAST_RED, FIELD(mrcontrr), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_TRACER_CONTRAST_GREEN, FIELD(mrcontrg), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_TRACER_CONTRAST_BLUE, FIELD(mrcontrb), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {VN_FCV_TRACER_FILTER_TYPE, FIELD(mrfiltt), VN_FORM_CHOICE},
    {VN_FCV_TRACER_FILTER_WIDTH, FIELD(mrfiltw), VN_FORM_FLOAT, setFilterWidth},
    {VN_FCV_TRACER_FILTER_HEIGHT, FIELD(mrfilth), VN_FORM_FLOAT, setFilterHeight},
    {VN_FCV_TRACER_MOTION_BLUR, FIELD(mrmotblr), VN_FORM_SWITCH},
    {VN_FCV_TRACER_SHUTTER, FIELD(mrshtspd), VN_FORM_FLOAT, VN_validRenControlMRShutterSpeed},

    // Rays
    {VN_FCV_TRACER_RAY_TRACING, FIELD(mrtrace), VN_FORM_SWITCH},
    {VN_FCV_TRACER_SHADOWS, FIELD(mrshadow), VN_FORM_SWITCH},
    {VN_FCV_TRACER_FACE_TYPE, FIELD(mrface), VN_FORM_CHOICE},
    {VN_FCV_TRACER_REFLECT_DEPTH, FIELD(mrtrcdpr), VN_FORM_INTEGER},
    {VN_FCV_TRACER_REFRACT_DEPTH, FIELD(mrtrcdpt), VN_FORM_INTEGER},
    {VN_FCV_TRACER_SHADE_DEPTH, FIELD(mrshddep), VN_FORM_INTEGER},
    {VN_FCV_TRACER_ACCELERATION, FIELD(mrameth), VN_FORM_CHOICE},
    {VN_FCV_TRACER_RAY_VISIBLE, FIELD(mrprimrc), VN_FORM_INTEGER},
    {VN_FCV_TRACER_RAY_SHADOW, FIELD(mrsecrc), VN_FORM_INTEGER},
    {VN_FCV_TRACER_RAY_MEMORY, FIELD(mrmlimrc), VN_FORM_INTEGER},
    {VN_FCV_TRACER_BSP_DEPTH, FIELD(mrbspdep), VN_FORM_INTEGER},
    {VN_FCV_TRACER_BSP_SIZE, FIELD(mrbspsiz), VN_FORM_INTEGER},

    // Output
    {VN_FCV_TRACER_OUTPUT_SHADERS, FIELD(mrnotshd), VN_FORM_INTEGER, vn_Fixed()},
    {VN_FCV_TRACER_LENS_SHADERS, FIELD(mrnlnshd), VN_FORM_INTEGER, vn_Fixed()},
    {VN_FCV_TRACER_VERBOSE, FIELD(mrverbos), VN_FORM_SWITCH},
    {VN_FCV_TRACER_TO_FILE, FIELD(mroutfil), VN_FORM_SWITCH},
    {VN_FCV_TRACER_FILE_PER_FRAME, FIELD(mroutfrm), VN_FORM_SWITCH},
    {VN_FCV_TRACER_FILE_TYPE, FIELD(mrsubtop), VN_FORM_CHOICE},
    {VN_FCV_TRACER_LINK_LINES, FIELD(mrlnkstr), VN_FORM_TEXT_OR_NONE},
    {VN_FCV_TRACER_OUTPUT_NAME, FIELD(mroutnam), VN_FORM_TEXT_OR_NONE},
    {VN_FCV_TRACER_GAMMA, FIELD(mrgamma)},
    {VN_FCV_TRACER_DESATURATE, FIELD(mrdesat), VN_FORM_SWITCH},
    {VN_FCV_TRACER_DEPTH_PICTURE, FIELD(mrzpic), VN_FORM_SWITCH},
    {VN_FCV_TRACER_NORMALS, FIELD(mrnormal), VN_FORM_SWITCH},
    {VN_FCV_TRACER_CONTOURS, FIELD(mrcont), VN_FORM_SWITCH},
    {VN_FCV_TRACER_CONTOUR_WIDTH, FIELD(mrlinwid)},
    {VN_FCV_TRACER_CONTOUR_DEPTH, FIELD(mrcontdp)},
};

// Looks for the type among the playback numbers, then the frame rate, then the two tables.
// Playback lives in globals, so those parameters can be read with a null control. Returns 1 with
// the value filled in, or 0 if none of these places has the parameter.
int VN_sceneGetParam(int fcvType, VN_RenControl *control, fcurve *, VN_AttributeValue *value)
{
    // Must come first: the branch for the frame rate sets no type and relies on the one that the
    // reset leaves.
    vn_valueReset(value);
    if (const int32_t *number = frameNumber(fcvType)) {
        value->type = VN_TYP_INTEGER;
        value->value.i = *number;
        return 1;
    }
    if (fcvType == VN_FCV_PLAY_FRAME_RATE) {
        value->value.f = VN_frameRate;
        return 1;
    }
    // The order of the tests matters. A null control ends here before either table is given an
    // object, and the tracer's table is searched if the first one yields nothing.
    if (!control || (!vn_paramGet(params, fcvType, control, value) &&
                     !vn_paramGet(tracerParams, fcvType, &control->tracer, value)))
        return 0;

    // The row reads the output as a choice. Just the type is replaced here; the number stays as
    // read.
    if (fcvType == VN_FCV_RENDER_OUTPUT)
        value->type = VN_TYP_ENUMERATED;
    // Undoes the translation of setAntialiasing. The fixed filter with 1 sample reads as -1, while
    // with 4 samples it reads as the fixed filter itself. The state of the fields decides, not how
    // it came about, so setting the sampling to 1 under the fixed filter also makes this parameter
    // read as -1.
    if (fcvType == VN_FCV_ANTI_ALIAS_MODE && control->antalias == VN_ANTIALIAS_FIXED &&
        control->sampling == 1)
        value->value.pair[1] = NO_ANTIALIASING;
    return 1;
}

// Searches in the same order as VN_sceneGetParam. Returns 1 if the value was taken and 0 if it was
// refused or the parameter is not found.
int VN_sceneSetParam(int fcvType, VN_RenControl *control, fcurve *, VN_AttributeValue *value)
{
    // The pointer serves as a test here; setFrameNumber fetches it again once the number has
    // passed the range check.
    if (frameNumber(fcvType))
        return setFrameNumber(fcvType, vn_valueWhole(value, VN_FORM_INTEGER));
    if (fcvType == VN_FCV_PLAY_FRAME_RATE)
        return setFrameRate(float(vn_valueNumber(value, VN_FORM_FLOAT)));
    if (!control)
        return 0;

    // A value refused by the first table also leads on to the second. That does no harm, since the
    // tracer's rows are for other parameters, and the result remains 0.
    return vn_paramSet(params, fcvType, control, value) ||
           vn_paramSet(tracerParams, fcvType, &control->tracer, value);
}
