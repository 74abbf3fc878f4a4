/*
 * Fills the settings records with defaults and guards later changes to them. Setters clamp a value
 * or refuse it, then bring dependent fields into line: the output type and the anti-aliasing mode
 * restrict each other, and width, height, pixel ratio, fields and the automatic switch all lead to
 * updateHeight. That function takes the camera from VN_procData, so its result depends on more
 * than the record it is given.
 */
#include "core/matter/render/rencontrol.h"

#include <algorithm>

#include "core/matter/camera.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// Static storage is zeroed before any code runs, so the text pointers are null when
// VN_renControlInit first hands them to VN_strSet.
VN_RenControl VN_defaultControl;

// --- defaults

void VN_renControlInit(VN_RenControl *control)
{
    control->output = VN_RENDER_BUILT_IN;
    control->resautoy = 1;
    control->onfields = control->firstfld = 0;
    control->renrect = {255, 755, 319, 681};
    control->ratio = 1;

    control->sampling = 2;
    control->antalias = VN_ANTIALIAS_ADAPTIVE;
    control->maxlevel = 2;
    control->divthres = 0.05f;

    control->dispfb = control->outtofil = 1;
    VN_strSet(&control->rleprefx, "default");
    VN_strSet(&control->prescrpt, "");
    VN_strSet(&control->pstscrpt, "");

    control->tpleaf = 10;
    control->maxtd = 30;
    control->rtdepth = 1;
    control->timestat = control->treestat = control->memstat = 0;
    control->dispoff = 0;

    control->rstrtfrm = 1;
    control->rendfrm = 100;
    control->rfrminc = 1;
    control->ambiencr = control->ambiencg = control->ambiencb = 0.3f;
    control->dobkcull = 1;
    control->jump = 0;

    control->motnblur = 0;
    control->rwshtspd = 1;
    control->rwminmov = 5;

    control->prvsbfrm = control->rndsbfrm = 0;
    control->prvdwsub = control->rnddwsub = 1;
    control->lftsfo = control->rgtsfo = control->topsfo = control->botsfo = 0.2f;
    control->sfoxres = control->sfoyres = 0;

    control->dotabs = 0;
    control->resume = control->finframe = 0;
    control->resmline = 0;
    control->dither = control->noise = 0;
    control->noiseamt = 10;

    // Filled by position: the six ones are dotxt, do2dtxt, do3dtxt, doreflct, dorefrct and
    // doshadow. A field inserted into VN_RenSwitches shifts the values after it.
    control->prv = {1, 1, 1, 1, 1, 1, /*domotblr=*/0, /*xres=*/500, /*yres=*/424};
    control->dotxt = control->do2dtxt = control->do3dtxt = 1;
    control->doreflct = control->dorefrct = control->doshadow = 1;
    control->domotblr = 1;
    control->xres = 500;
    control->yres = 424;
}

void VN_renControlFreeTexts(VN_RenControl *control)
{
    // Takes the addresses of the fields, so that VN_strSet can change the pointers themselves. A
    // text field added to the record or its tracer needs an entry here.
    for (char **text : {&control->rleprefx, &control->prescrpt, &control->pstscrpt, &control->tracer.mrlnkstr,
                        &control->tracer.mroutnam})
        VN_strSet(text, nullptr);
}

// Leaves fdo and the fields marked `run` as they are; in a new record they keep the zeros it was
// created with.
void VN_fadeInit(VN_Fade *fade)
{
    fade->fadactiv = 0;
    fade->fdstrt = 20;
    fade->fdstop = 100;
    fade->fdred = fade->fdgreen = fade->fdblue = 0;
    fade->fdalpha = fade->fdz = 0;
    fade->fdtransp = 0;
}

// Replaces the whole record. The default layer reaches from height -1 to -1 + 5 = 4.
void VN_fogInit(VN_Fog *fog)
{
    *fog = {.fogactiv = 0,
            .fodens = 0.2f,
            .fobase = -1,
            .fothick = 5,
            .fostrt = 20,
            .fostop = 10000,
            .fored = 0.7f,
            .fogreen = 0.7f,
            .foblue = 0.7f};
}

void VN_mentalRayInit(VN_MentalRay *tracer)
{
    tracer->mrshtspd = 0.7f;
    tracer->mrmaxsmp = 1;
    tracer->mrminsmp = -1;
    tracer->mrthread = 1;
    tracer->mrverbos = 0;
    tracer->mrnice = 10;
    tracer->mrtrace = tracer->mrshadow = 1;
    tracer->mrface = 3;
    snprintf(tracer->mrprefix, sizeof tracer->mrprefix, "default");
    tracer->mrcont = tracer->mrzpic = tracer->mrnormal = 0;

    // The counts go to 0 together with their arrays. The arrays themselves aren't freed here, so a
    // record that already owns some must release them first.
    tracer->mrnotshd = tracer->mrnlnshd = 0;
    tracer->mroutshd = tracer->mrlenshd = nullptr;
    tracer->mratmshd = nullptr;

    tracer->mrtrcdpr = 1;
    tracer->mrtrcdpt = tracer->mrshddep = 2;
    tracer->mrameth = 1;
    tracer->mrprimrc = tracer->mrsecrc = 0;
    tracer->mrmlimrc = 10;
    tracer->mrbspdep = 40;
    tracer->mrbspsiz = 6;

    tracer->mrgamma = 1;
    tracer->mrdither = 0;
    tracer->mrdesat = 0;
    tracer->mradapt = 1;
    tracer->mrcontrr = tracer->mrcontrg = tracer->mrcontrb = tracer->mrcontra = 0.1f;
    tracer->mrfiltw = tracer->mrfilth = 2;
    tracer->mrfiltt = 1;

    tracer->mrrefrr = tracer->mrrefri = 1;
    std::fill_n(tracer->mrtransm, 3, 1.0f);
    tracer->mrsubtop = VN_IMGFORMAT_PIC;
    VN_strSet(&tracer->mrlnkstr, nullptr);
    VN_strSet(&tracer->mroutnam, "out.mi");

    tracer->mrantali = 1;
    tracer->mrmotblr = 0;
    tracer->mrlinwid = 0.5f;
    tracer->mrcontdp = 0;
}

// --- checked setters: 0 accepted, 4 refused

enum : int { ACCEPTED = 0, REFUSED = 4 };

static int16_t rounded(float value)
{
    // Adding a half before the cut rounds positive values to the nearest number: 254.4 gives 254,
    // 254.5 gives 255. The clamp comes before the conversion, because converting a float outside
    // the range of int16_t is undefined.
    return int16_t(std::clamp(value + 0.5f, -32768.0f, 32767.0f));
}

// Limits the value while it is still an int: 40000 is stored as 32767, where a plain conversion
// would wrap to a negative number.
static int setAtLeast(int least, int value, int16_t *field)
{
    *field = int16_t(std::clamp(value, least, INT16_MAX));
    return ACCEPTED;
}

// With 0 as the first argument, std::max returns 0 for NaN too, since the comparison with NaN is
// false.
static int setNotNegative(float value, float *field)
{
    *field = std::max(0.0f, value);
    return ACCEPTED;
}

// Computes the height from the width, the camera's aspect and the ratio of the pixels.
static int updateHeight(VN_RenControl *control)
{
    const VN_Camera *camera = VN_procData->camera;
    if (!camera)
        return REFUSED;
    // A height set by hand stays as it is, even if it is odd and fields are on.
    if (!control->resautoy)
        return ACCEPTED;

    // Width 500, aspect 4 and ratio 1 give 125 lines. With fields, 125 % 2 = 1 line is dropped,
    // which leaves 124.
    const float height = float(control->xres) / camera->aspect * control->ratio;
    const int fields = control->onfields ? 2 : 1; // both fields have the same number of lines
    // A ratio or aspect that makes the height zero, negative or NaN ends here as 0 lines, which
    // the next step raises to one line, or one for each field.
    const int lines = height > 0 ? rounded(height) : 0;
    control->yres = int16_t(std::max(fields, lines - lines % fields));
    return ACCEPTED;
}

// Depth-cued and ghost renders are drawn by the graphics hardware, with its own anti-aliasing.
static bool isHardware(int type)
{
    return type == VN_RENDER_DEPTH_CUE || type == VN_RENDER_GHOST;
}

static bool isKnown(int type)
{
    // Relies on the order of VN_RenderType: a type added after VN_RENDER_TRACER is refused until
    // this upper end moves.
    return type >= VN_RENDER_WIRE && type <= VN_RENDER_TRACER;
}

int VN_validRenControlOutput(VN_RenControl *control, int type)
{
    if (!isKnown(type))
        return REFUSED;

    control->output = int16_t(type);
    // Keeps the pair valid for VN_validRenControlAAlias. Switching to a hardware type overwrites
    // the earlier mode, so switching back gives fixed anti-aliasing, even if it was adaptive
    // before.
    if (isHardware(type))
        control->antalias = VN_ANTIALIAS_HARDWARE;
    else if (control->antalias == VN_ANTIALIAS_HARDWARE)
        control->antalias = VN_ANTIALIAS_FIXED;
    return ACCEPTED;
}

int VN_validRenControlAAlias(VN_RenControl *control, int mode)
{
    // Refuses if just one of the two is hardware. If the stored output type is unknown, there is
    // nothing to compare with and the mode is accepted.
    if (isKnown(control->output) && isHardware(control->output) != (mode == VN_ANTIALIAS_HARDWARE))
        return REFUSED;

    control->antalias = int16_t(mode);
    return ACCEPTED;
}

int VN_validRenControlSampling(VN_RenControl *control, int sampling)
{
    // 1, which means off, can't be set here: it becomes 2.
    control->sampling = int16_t(std::clamp(sampling, 2, 5));
    return ACCEPTED;
}

int VN_validRenControlXRes(VN_RenControl *control, int width)
{
    setAtLeast(1, width, &control->xres);
    return updateHeight(control);
}

int VN_validRenControlYRes(VN_RenControl *control, int height)
{
    // Tested before anything is stored, so this refusal leaves the record unchanged, unlike one in
    // VN_validRenControlXRes.
    if (control->resautoy && !VN_procData->camera)
        return REFUSED;

    // Lasts only with a manual height; with an automatic one, updateHeight replaces it at once.
    setAtLeast(1, height, &control->yres);
    return updateHeight(control);
}

int VN_validRenControlAutoY(VN_RenControl *control, int on)
{
    control->resautoy = int16_t(on);
    return updateHeight(control);
}

int VN_validRenControlOnFields(VN_RenControl *control, int on)
{
    // The automatic height is computed afresh from the width, so a line dropped for fields returns
    // when they are switched off.
    control->onfields = int16_t(on);
    return updateHeight(control);
}

int VN_validRenControlRatio(VN_RenControl *control, float ratio)
{
    control->ratio = ratio;
    return updateHeight(control);
}

int VN_validRenControlFirstField(VN_RenControl *control, int field)
{
    if (field != 0 && field != 1)
        return REFUSED;

    control->firstfld = int16_t(field);
    return ACCEPTED;
}

int VN_validRenControlTPLeaf(VN_RenControl *control, int count)
{
    return setAtLeast(1, count, &control->tpleaf);
}

int VN_validRenControlMaxTD(VN_RenControl *control, int depth)
{
    return setAtLeast(1, depth, &control->maxtd);
}

int VN_validRenControlRTDepth(VN_RenControl *control, int depth)
{
    return setAtLeast(1, depth, &control->rtdepth);
}

int VN_validRenControlRawMinMove(VN_RenControl *control, float pixels)
{
    control->rwminmov = std::max(1.0f, pixels);
    return ACCEPTED;
}

int VN_validRenControlDoTxt(VN_RenControl *control)
{
    control->dotxt = control->do2dtxt || control->do3dtxt;
    return ACCEPTED;
}

int VN_validRenControlSfoRes(VN_RenControl *control, int horizontal)
{
    // The margins are fractions, so the defaults give 500 x (1 - 0.2 - 0.2) = 300 columns and 424
    // x 0.6 = 254.4, rounded to 254 lines. The size isn't updated when `xres` or `yres` changes;
    // it needs another call for that.
    if (horizontal)
        control->sfoxres = rounded(float(control->xres) * (1 - control->rgtsfo - control->lftsfo));
    else
        control->sfoyres = rounded(float(control->yres) * (1 - control->topsfo - control->botsfo));
    return ACCEPTED;
}

int VN_validRenControlPosColor(float *component, float value)
{
    // Has no upper limit, so components above 1 are kept.
    return setNotNegative(value, component);
}

int VN_validRenControlMRShutterSpeed(VN_MentalRay *tracer, float speed)
{
    return setNotNegative(speed, &tracer->mrshtspd);
}

int VN_validRenControlMRFilterSize(VN_MentalRay *tracer, float size, int width)
{
    return setNotNegative(size, width ? &tracer->mrfiltw : &tracer->mrfilth);
}
