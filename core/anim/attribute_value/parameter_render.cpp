// The settings of renders and of the playback, as parameters of the scene.

#include <cmath>

#include "core/anim/attribute_value/parameter.h"
#include "core/database/playctrl.h"
#include "core/render/rencontrol.h"

// --- playback

enum { CURRENT_FRAME = 355, START_FRAME, END_FRAME, FRAME_RATE, FRAME_STEP, FRAME_PAUSE = 545 };

static int32_t *frameNumber(int type)
{
    switch (type) {
    case CURRENT_FRAME:
        return &VN_frameCurrent;
    case START_FRAME:
        return &VN_frameStart;
    case END_FRAME:
        return &VN_frameEnd;
    case FRAME_STEP:
        return &VN_frameStep;
    case FRAME_PAUSE:
        return &VN_framePause;
    default:
        return nullptr;
    }
}

// The current frame stays inside the range, and the range has two frames at least.
static bool fits(int type, int frame)
{
    switch (type) {
    case CURRENT_FRAME:
        return VN_frameStart <= frame && frame <= VN_frameEnd;
    case START_FRAME:
        return frame <= VN_frameCurrent && frame < VN_frameEnd;
    case END_FRAME:
        return frame >= VN_frameCurrent && frame > VN_frameStart;
    default:
        return true;
    }
}

static int setFrameNumber(int type, int number)
{
    if (!fits(type, number))
        return 0;

    *frameNumber(type) = number;
    if (type == FRAME_STEP)
        VN_stepAdaptive = number == 0;
    return 1;
}

static int setFrameRate(float rate)
{
    if (!std::isfinite(rate) || rate <= 0) // every time would be lost
        return 0;

    VN_frameRate = rate;
    return 1;
}

// --- the render control

template <int16_t VN_RenControl::*textures>
static int setTextures(VN_RenControl *control, int on)
{
    control->*textures = int16_t(on);
    return VN_validRenControlDoTxt(control);
}

static int subregionWidth(VN_RenControl *control)
{
    return VN_validRenControlSfoRes(control, 1);
}

static int subregionHeight(VN_RenControl *control)
{
    return VN_validRenControlSfoRes(control, 0);
}

enum { RENDER_TYPE = 533, ANTIALIASING = 420 };
enum { NO_ANTIALIASING = -1 }; // stored as the fixed filter with one sample

static int setAntialiasing(VN_RenControl *control, int mode)
{
    if (mode != NO_ANTIALIASING)
        return VN_validRenControlAAlias(control, mode);

    const int refused = VN_validRenControlAAlias(control, 0);
    if (!refused)
        control->sampling = 1;
    return refused;
}

#define FIELD(member) VN_FIELD(VN_RenControl, member)

static constexpr vn_Param<VN_RenControl> params[] = {
    {RENDER_TYPE, FIELD(output), VN_FORM_CHOICE, VN_validRenControlOutput},

    // Picture
    {551, FIELD(resautoy), VN_FORM_SWITCH, VN_validRenControlAutoY},
    {524, FIELD(xres), VN_FORM_INTEGER, VN_validRenControlXRes},
    {525, FIELD(yres), VN_FORM_INTEGER, VN_validRenControlYRes},
    {507, FIELD(ratio), VN_FORM_FLOAT, VN_validRenControlRatio},
    {502, FIELD(onfields), VN_FORM_SWITCH, VN_validRenControlOnFields},
    {435, FIELD(firstfld), VN_FORM_CHOICE, VN_validRenControlFirstField},
    {ANTIALIASING, FIELD(antalias), VN_FORM_CHOICE, setAntialiasing},
    {513, FIELD(sampling), VN_FORM_INTEGER, VN_validRenControlSampling},
    {439, FIELD(maxlevel), VN_FORM_INTEGER},
    {552, FIELD(divthres)},
    {428, FIELD(dither), VN_FORM_SWITCH},
    {419, FIELD(noise), VN_FORM_SWITCH},
    {501, FIELD(noiseamt)},

    // Frames and files
    {521, FIELD(rstrtfrm), VN_FORM_INTEGER},
    {433, FIELD(rendfrm), VN_FORM_INTEGER},
    {436, FIELD(rfrminc), VN_FORM_INTEGER},
    {423, FIELD(rcurfrm), VN_FORM_INTEGER},
    {553, FIELD(outtofil), VN_FORM_INTEGER},
    {511, FIELD(rleprefx), VN_FORM_TEXT},
    {504, FIELD(prescrpt), VN_FORM_TEXT},
    {503, FIELD(pstscrpt), VN_FORM_TEXT},
    {432, FIELD(dotabs), VN_FORM_SWITCH},
    {526, FIELD(zinfo), VN_FORM_SWITCH},
    {434, FIELD(finframe), VN_FORM_SWITCH},
    {554, FIELD(timestat), VN_FORM_SWITCH},
    {555, FIELD(treestat), VN_FORM_SWITCH},
    {556, FIELD(memstat), VN_FORM_SWITCH},

    // What is rendered
    {557, FIELD(ambiencr), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {558, FIELD(ambiencg), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {559, FIELD(ambiencb), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {426, FIELD(do3dtxt), VN_FORM_SWITCH, setTextures<&VN_RenControl::do3dtxt>},
    {425, FIELD(do2dtxt), VN_FORM_SWITCH, setTextures<&VN_RenControl::do2dtxt>},
    {430, FIELD(doreflct), VN_FORM_SWITCH},
    {431, FIELD(dorefrct), VN_FORM_SWITCH},
    {527, FIELD(doshadow), VN_FORM_SWITCH},
    {427, FIELD(dobkcull), VN_FORM_SWITCH},
    {438, FIELD(jump), VN_FORM_SWITCH},
    {523, FIELD(tpleaf), VN_FORM_INTEGER, VN_validRenControlTPLeaf},
    {440, FIELD(maxtd), VN_FORM_INTEGER, VN_validRenControlMaxTD},
    {512, FIELD(rtdepth), VN_FORM_INTEGER, VN_validRenControlRTDepth},
    {442, FIELD(motnblur), VN_FORM_SWITCH},
    {508, FIELD(rwshtspd)},
    {528, FIELD(rwminmov), VN_FORM_FLOAT, VN_validRenControlRawMinMove},

    // Sub-region
    {506, FIELD(prvsbfrm), VN_FORM_SWITCH},
    {510, FIELD(rndsbfrm), VN_FORM_SWITCH},
    {505, FIELD(prvdwsub), VN_FORM_SWITCH},
    {509, FIELD(rnddwsub), VN_FORM_SWITCH},
    {515, FIELD(lftsfo), VN_FORM_FLOAT, subregionWidth},
    {516, FIELD(rgtsfo), VN_FORM_FLOAT, subregionWidth},
    {517, FIELD(topsfo), VN_FORM_FLOAT, subregionHeight},
    {514, FIELD(botsfo), VN_FORM_FLOAT, subregionHeight},

    // Fog
    {531, FIELD(fog.fogactiv), VN_FORM_SWITCH},
    {198, FIELD(fog.fostrt)},
    {199, FIELD(fog.fostop)},
    {200, FIELD(fog.fored)},
    {201, FIELD(fog.fogreen)},
    {202, FIELD(fog.foblue)},
    {203, FIELD(fog.fodens)},
    {204, FIELD(fog.fobase)},
    {205, FIELD(fog.fothick)},

    // Depth fading
    {532, FIELD(fade.fadactiv), VN_FORM_SWITCH},
    {60, FIELD(fade.fdstrt)},
    {61, FIELD(fade.fdstop)},
    {62, FIELD(fade.fdred)},
    {63, FIELD(fade.fdgreen)},
    {64, FIELD(fade.fdblue)},
    {65, FIELD(fade.fdtransp)},
};

#undef FIELD
#define FIELD(member) VN_FIELD(VN_MentalRay, member)

template <int width>
static int setFilterSize(VN_MentalRay *tracer, float size)
{
    return VN_validRenControlMRFilterSize(tracer, size, width);
}

static constexpr vn_Param<VN_MentalRay> tracerParams[] = {
    // Samples
    {445, FIELD(mrantali), VN_FORM_SWITCH},
    {443, FIELD(mradapt), VN_FORM_SWITCH},
    {465, FIELD(mrmaxsmp), VN_FORM_INTEGER},
    {468, FIELD(mrminsmp), VN_FORM_INTEGER},
    {560, FIELD(mrcontrr), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {561, FIELD(mrcontrg), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {562, FIELD(mrcontrb), VN_FORM_FLOAT, VN_validRenControlPosColor},
    {459, FIELD(mrfiltt), VN_FORM_CHOICE},
    {460, FIELD(mrfiltw), VN_FORM_FLOAT, setFilterSize<1>},
    {458, FIELD(mrfilth), VN_FORM_FLOAT, setFilterSize<0>},
    {466, FIELD(mrmotblr), VN_FORM_SWITCH},
    {489, FIELD(mrshtspd), VN_FORM_FLOAT, VN_validRenControlMRShutterSpeed},

    // Rays
    {496, FIELD(mrtrace), VN_FORM_SWITCH},
    {488, FIELD(mrshadow), VN_FORM_SWITCH},
    {456, FIELD(mrface), VN_FORM_CHOICE},
    {497, FIELD(mrtrcdpr), VN_FORM_INTEGER},
    {498, FIELD(mrtrcdpt), VN_FORM_INTEGER},
    {487, FIELD(mrshddep), VN_FORM_INTEGER},
    {444, FIELD(mrameth), VN_FORM_CHOICE},
    {477, FIELD(mrprimrc), VN_FORM_INTEGER},
    {478, FIELD(mrsecrc), VN_FORM_INTEGER},
    {476, FIELD(mrmlimrc), VN_FORM_INTEGER},
    {449, FIELD(mrbspdep), VN_FORM_INTEGER},
    {450, FIELD(mrbspsiz), VN_FORM_INTEGER},

    // Output
    {470, FIELD(mrnotshd), VN_FORM_INTEGER, vn_Fixed()},
    {469, FIELD(mrnlnshd), VN_FORM_INTEGER, vn_Fixed()},
    {499, FIELD(mrverbos), VN_FORM_SWITCH},
    {474, FIELD(mroutfil), VN_FORM_SWITCH},
    {475, FIELD(mroutfrm), VN_FORM_SWITCH},
    {494, FIELD(mrsubtop), VN_FORM_CHOICE},
    {529, FIELD(mrlnkstr), VN_FORM_TEXT_OR_NONE},
    {530, FIELD(mroutnam), VN_FORM_TEXT_OR_NONE},
    {463, FIELD(mrgamma)},
    {453, FIELD(mrdesat), VN_FORM_SWITCH},
    {500, FIELD(mrzpic), VN_FORM_SWITCH},
    {473, FIELD(mrnormal), VN_FORM_SWITCH},
    {451, FIELD(mrcont), VN_FORM_SWITCH},
    {464, FIELD(mrlinwid)},
    {452, FIELD(mrcontdp)},
};

int VN_sceneGetParam(int fcvType, VN_RenControl *control, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    if (const int32_t *number = frameNumber(fcvType)) {
        value->type = VN_TYP_INTEGER;
        value->value.i = *number;
        return 1;
    }
    if (fcvType == FRAME_RATE) {
        value->value.f = VN_frameRate;
        return 1;
    }
    if (!control || (!vn_paramGet(params, fcvType, control, value) &&
                     !vn_paramGet(tracerParams, fcvType, &control->tracer, value)))
        return 0;

    if (fcvType == RENDER_TYPE)
        value->type = VN_TYP_ENUMERATED;
    if (fcvType == ANTIALIASING && control->antalias == 0 && control->sampling == 1)
        value->value.pair[1] = NO_ANTIALIASING;
    return 1;
}

int VN_sceneSetParam(int fcvType, VN_RenControl *control, fcurve *, VN_AttributeValue *value)
{
    if (frameNumber(fcvType))
        return setFrameNumber(fcvType, vn_valueWhole(value, VN_FORM_INTEGER));
    if (fcvType == FRAME_RATE)
        return setFrameRate(float(vn_valueNumber(value, VN_FORM_FLOAT)));
    if (!control)
        return 0;

    return vn_paramSet(params, fcvType, control, value) ||
           vn_paramSet(tracerParams, fcvType, &control->tracer, value);
}
