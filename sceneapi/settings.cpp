// Every setting of a scene's playback and renders, by name. What a setting takes and what else follows from it is the
// core's to say: here it has a number and a type.

#include "sceneapi/settings.h"

#include <string.h>

#include <string>

#include "core/system/errors.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/element.h"
#include "sceneapi/scene.h"

static int report(int code, const char *access, const char *name, const char *text)
{
    return VN_error(code, ("QLN_scene" + std::string(access) + name + "(): " + text).c_str());
}

static int nullArgument(const char *access, const char *name, const char *parameter)
{
    return report(VN_ERR_BAD_ARGUMENT, access, name, (std::string(parameter) + ":").c_str());
}

static int read(const QLN_Scene *scene, int track, QLN_ValueType type, QLN_AttributeValue *value)
{
    *value = {};
    const int status = QLN_sceneGetAttribute(scene, track, value);
    return status ? status : QLN_attributeValueConvert(type, value);
}

static int get(const QLN_Scene *scene, const void *receiver, const char *name, const char *parameter,
               int track, QLN_ValueType type, QLN_AttributeValue *value)
{
    if (!scene)
        return nullArgument("Get", name, "scene");
    if (!receiver)
        return nullArgument("Get", name, parameter);

    return read(scene, track, type, value);
}

static int set(const QLN_Scene *scene, const char *name, int track, const QLN_AttributeValue &value)
{
    return scene ? QLN_sceneSetAttribute(scene, track, &value) : nullArgument("Set", name, "scene");
}

// A component that fails leaves those before it with their new values.
static int getColour(const QLN_Scene *scene, const char *name, const char *const parameters[3], int track,
                     float *const components[3])
{
    if (!scene)
        return nullArgument("Get", name, "scene");
    for (int i = 0; i < 3; ++i)
        if (!components[i])
            return nullArgument("Get", name, parameters[i]);

    for (int i = 0; i < 3; ++i) {
        QLN_AttributeValue value;
        if (const int status = read(scene, track + i, QLN_TYPE_FLOAT, &value))
            return status;
        *components[i] = value.value.f;
    }
    return 0;
}

static int setColour(const QLN_Scene *scene, const char *name, int track, const float (&components)[3])
{
    for (int i = 0; i < 3; ++i) {
        QLN_AttributeValue value = {QLN_TYPE_FLOAT, {}};
        value.value.f = components[i];
        if (const int status = set(scene, name, track + i, value))
            return status;
    }
    return 0;
}

static int getLength(const QLN_Scene *scene, int *length, const char *name, const char *parameter, int track)
{
    QLN_AttributeValue value;
    const int status = get(scene, length, name, parameter, track, QLN_TYPE_STRING, &value);
    if (status == 0)
        *length = value.value.s ? int(strlen(value.value.s)) : 0;

    return status;
}

static int getText(const QLN_Scene *scene, int size, char *text, const char *name, const char *parameter,
                   int track)
{
    QLN_AttributeValue value;
    if (const int status = get(scene, text, name, parameter, track, QLN_TYPE_STRING, &value))
        return status;

    return qln_copyIfItFits(value.value.s, size, text)
               ? 0
               : report(VN_ERR_ERROR, "Get", name, "Output buffer size is too small");
}

// --- the settings: name, number, parameter in messages

#define READ(name, track, parameter, Type, valueType, member)                                                \
    int QLN_sceneGet##name(const QLN_Scene *scene, Type *receiver)                                           \
    {                                                                                                        \
        QLN_AttributeValue value;                                                                            \
        const int status = get(scene, receiver, #name, parameter, track, valueType, &value);                 \
        if (status == 0)                                                                                     \
            *receiver = value.value.member;                                                                  \
        return status;                                                                                       \
    }

#define NUMBER(name, track, parameter, Type, valueType, member)                                              \
    READ(name, track, parameter, Type, valueType, member)                                                    \
    int QLN_sceneSet##name(const QLN_Scene *scene, Type given)                                               \
    {                                                                                                        \
        QLN_AttributeValue value = {valueType, {}};                                                          \
        value.value.member = decltype(value.value.member)(given);                                            \
        return set(scene, #name, track, value);                                                              \
    }

#define BOOLEAN(name, track, parameter) NUMBER(name, track, parameter, int, QLN_TYPE_BOOLEAN, h)
#define INTEGER(name, track, parameter) NUMBER(name, track, parameter, int, QLN_TYPE_INTEGER, i)
#define REAL(name, track, parameter) NUMBER(name, track, parameter, float, QLN_TYPE_FLOAT, f)
#define READ_ONLY(name, track, parameter) READ(name, track, parameter, int, QLN_TYPE_INTEGER, i)

#define COLOUR(name, track, ...)                                                                             \
    int QLN_sceneGet##name(const QLN_Scene *scene, float *red, float *green, float *blue)                    \
    {                                                                                                        \
        const char *const parameters[] = {__VA_ARGS__};                                                      \
        float *const components[] = {red, green, blue};                                                      \
        return getColour(scene, #name, parameters, track, components);                                       \
    }                                                                                                        \
    int QLN_sceneSet##name(const QLN_Scene *scene, float red, float green, float blue)                       \
    {                                                                                                        \
        return setColour(scene, #name, track, {red, green, blue});                                           \
    }

#define TEXT(name, track, parameter)                                                                         \
    int QLN_sceneGet##name##Length(const QLN_Scene *scene, int *length)                                      \
    {                                                                                                        \
        return getLength(scene, length, #name, parameter "Length", track);                                   \
    }                                                                                                        \
    int QLN_sceneGet##name(const QLN_Scene *scene, int size, char *text)                                     \
    {                                                                                                        \
        return getText(scene, size, text, #name, parameter, track);                                          \
    }                                                                                                        \
    int QLN_sceneSet##name(const QLN_Scene *scene, const char *text)                                         \
    {                                                                                                        \
        QLN_AttributeValue value = {QLN_TYPE_STRING, {}};                                                    \
        value.value.s = text;                                                                                \
        return set(scene, #name, track, value);                                                              \
    }

INTEGER(PlayCtrlCurrentFrame, 355, "curfrm");
INTEGER(PlayCtrlStartFrame, 356, "startf");
INTEGER(PlayCtrlEndFrame, 357, "endfrm");
REAL(PlayCtrlFrameRate, 358, "frate");
INTEGER(PlayCtrlFrameStep, 359, "fstep");
INTEGER(PlayCtrlFramePause, 545, "fpause");

INTEGER(RenCtrlRenderType, 533, "output");
BOOLEAN(RenCtrlFadeActive, 532, "fadactiv");
REAL(RenCtrlFadeStart, 60, "fdstrt");
REAL(RenCtrlFadeStop, 61, "fdstop");
REAL(RenCtrlFadeTransparency, 65, "fdtransp");
COLOUR(RenCtrlFadeColor, 62, "fdred", "fdgreen", "fdblue");
BOOLEAN(RenCtrlFogActive, 531, "fogactiv");
REAL(RenCtrlFogStart, 198, "fostrt");
REAL(RenCtrlFogStop, 199, "fostop");
REAL(RenCtrlFogDensity, 203, "fodens");
COLOUR(RenCtrlFogColor, 200, "fored", "fogreen", "foblue");
REAL(RenCtrlFogBase, 204, "fobase");
REAL(RenCtrlFogThickness, 205, "fothick");
COLOUR(RenCtrlAmbience, 557, "ambiencr", "ambiencg", "ambiencb");
BOOLEAN(RenCtrlSubRegionPreviewDrawFlag, 505, "prvdwsub");
BOOLEAN(RenCtrlSubRegionPreviewFlag, 506, "prvsbfrm");
BOOLEAN(RenCtrlTexture2DFlag, 425, "do2dtxt");
BOOLEAN(RenCtrlTexture3DFlag, 426, "do3dtxt");
BOOLEAN(RenCtrlReflectionFlag, 430, "doreflct");
BOOLEAN(RenCtrlRefractionFlag, 431, "dorefrct");
BOOLEAN(RenCtrlShadowFlag, 527, "doshadow");
INTEGER(RenCtrlAntiAliasType, 420, "antalias");
INTEGER(RenCtrlAntiAliasBartlettFilter, 513, "sampling");
INTEGER(RenCtrlSuperSamplingMaxFilter, 439, "maxlevel");
REAL(RenCtrlSuperSamplingThreshold, 552, "divthres");
BOOLEAN(RenCtrlFieldRenderFlag, 502, "onfields");
INTEGER(RenCtrlFieldRenderDominantField, 435, "firstfld");
BOOLEAN(RenCtrlDitherFlag, 428, "dither");
BOOLEAN(RenCtrlDitherNoiseFlag, 419, "noise");
REAL(RenCtrlDitherNoiseAmount, 501, "noiseamt");
BOOLEAN(RenCtrlMotionBlurFlag, 442, "motnblur");
REAL(RenCtrlMotionBlurShutterSpeed, 508, "rwshtspd");
REAL(RenCtrlMotionBlurMinMovement, 528, "rwminmov");
BOOLEAN(RenCtrlSubRegionRenderFlag, 510, "rndsbfrm");
BOOLEAN(RenCtrlSubRegionRenderDrawFlag, 509, "rnddwsub");
INTEGER(RenCtrlXRes, 524, "xres");
INTEGER(RenCtrlYRes, 525, "yres");
BOOLEAN(RenCtrlYResAutoFlag, 551, "resautoy");
REAL(RenCtrlPixelRatio, 507, "ratio");
INTEGER(RenCtrlRayTraceDepth, 512, "rtdepth");
INTEGER(RenCtrlTrianglesPerLeaf, 523, "tpleaf");
INTEGER(RenCtrlMaxTreeDepth, 440, "maxtd");
BOOLEAN(RenCtrlBackfaceCullingFlag, 427, "dobkcull");
BOOLEAN(RenCtrlTagChannelsFlag, 432, "dotabs");
BOOLEAN(RenCtrlZChannelsFlag, 526, "zinfo");
BOOLEAN(RenCtrlFinishFrameFlag, 434, "finframe");
BOOLEAN(RenCtrlTimeStatsFlag, 554, "timestat");
BOOLEAN(RenCtrlTreeStatsFlag, 555, "treestat");
BOOLEAN(RenCtrlMemoryStatsFlag, 556, "memstat");
INTEGER(RenCtrlCurrentFrame, 423, "rcurfrm");
INTEGER(RenCtrlStartFrame, 521, "rstrtfrm");
INTEGER(RenCtrlEndFrame, 433, "rendfrm");
INTEGER(RenCtrlFrameIncrement, 436, "rfrminc");
REAL(RenCtrlBottomSFO, 514, "botsfo");
REAL(RenCtrlLeftSFO, 515, "lftsfo");
REAL(RenCtrlRightSFO, 516, "rgtsfo");
REAL(RenCtrlTopSFO, 517, "topsfo");
BOOLEAN(RenCtrlJump, 438, "jump");
INTEGER(RenCtrlOutToFile, 553, "outtofil");
TEXT(RenCtrlRlePrefix, 511, "rleprefx");
TEXT(RenCtrlPreScript, 504, "prescrpt");
TEXT(RenCtrlPostScript, 503, "pstscrpt");

// of the external ray tracer
INTEGER(RenCtrlMRAccelerationMethod, 444, "mrameth");
BOOLEAN(RenCtrlMRAntiAliasFlag, 445, "mrantali");
BOOLEAN(RenCtrlMRSuperSamplingFlag, 443, "mradapt");
COLOUR(RenCtrlMRSuperSamplingThreshold, 560, "mrcontrr", "mrcontrg", "mrcontrb");
INTEGER(RenCtrlMRAntiAliasFilterType, 459, "mrfiltt");
REAL(RenCtrlMRAntiAliasFilterWidth, 460, "mrfiltw");
REAL(RenCtrlMRAntiAliasFilterHeight, 458, "mrfilth");
INTEGER(RenCtrlMRAntiAliasMinSamples, 468, "mrminsmp");
INTEGER(RenCtrlMRAntiAliasMaxSamples, 465, "mrmaxsmp");
INTEGER(RenCtrlMRBspTreeDepth, 449, "mrbspdep");
INTEGER(RenCtrlMRBspTreeSize, 450, "mrbspsiz");
BOOLEAN(RenCtrlMRContourRenderFlag, 451, "mrcont");
REAL(RenCtrlMRContourDepth, 452, "mrcontdp");
REAL(RenCtrlMRContourLineWidth, 464, "mrlinwid");
BOOLEAN(RenCtrlMRDesaturateFlag, 453, "mrdesat");
INTEGER(RenCtrlMRFaceType, 456, "mrface");
REAL(RenCtrlMRGamma, 463, "mrgamma");
BOOLEAN(RenCtrlMRMotionBlurFlag, 466, "mrmotblr");
REAL(RenCtrlMRMotionBlurShutterSpeed, 489, "mrshtspd");
BOOLEAN(RenCtrlMRNormalsFlag, 473, "mrnormal");
BOOLEAN(RenCtrlMROutputToFileFlag, 474, "mroutfil");
BOOLEAN(RenCtrlMROutputToFilePerFrameFlag, 475, "mroutfrm");
INTEGER(RenCtrlMRRayClassificationMaxMemory, 476, "mrmlimrc");
INTEGER(RenCtrlMRRayClassificationVisible, 477, "mrprimrc");
INTEGER(RenCtrlMRRayClassificationShadow, 478, "mrsecrc");
BOOLEAN(RenCtrlMRShadowFlag, 488, "mrshadow");
INTEGER(RenCtrlMROutputFileType, 494, "mrsubtop");
BOOLEAN(RenCtrlMRTraceFlag, 496, "mrtrace");
INTEGER(RenCtrlMRTraceDepthReflected, 497, "mrtrcdpr");
INTEGER(RenCtrlMRTraceDepthRefracted, 498, "mrtrcdpt");
INTEGER(RenCtrlMRShadeDepth, 487, "mrshddep");
BOOLEAN(RenCtrlMRVerbose, 499, "mrverbos");
BOOLEAN(RenCtrlMRZPicFlag, 500, "mrzpic");
READ_ONLY(RenCtrlMRNbLensShd, 469, "mrnlnshd");
READ_ONLY(RenCtrlMRNbOutShd, 470, "mrnotshd");
TEXT(RenCtrlMRLinkString, 529, "mrlnkstr");
TEXT(RenCtrlMROutName, 530, "mroutnam");

// --- frames and seconds

// A scene without a rate counts seconds.
static int getFrameRate(const QLN_Scene *scene, float *rate)
{
    const int status = QLN_sceneGetPlayCtrlFrameRate(scene, rate);
    if (status == 0 && !(*rate > 0))
        *rate = 1;

    return status;
}

int QLN_seconds2Frame(const QLN_Scene *scene, float seconds, int *frame)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_seconds2Frame():scn:");
    if (!frame)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_seconds2Frame():frame:");

    float rate;
    if (const int status = getFrameRate(scene, &rate))
        return status;

    const float frames = seconds * rate;
    *frame = int(frames + (seconds > 0 ? 0.5 : -0.5));

    return 0;
}

int QLN_frame2Seconds(const QLN_Scene *scene, int frame, float *seconds)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_frame2Seconds():scn:");
    if (!seconds)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_frame2Seconds():time:");

    float rate;
    if (const int status = getFrameRate(scene, &rate))
        return status;

    *seconds = float(frame) / rate;

    return 0;
}
