// Copies render options between the settings and the scene's render control.

#include <errno.h>
#include <stddef.h>
#include <stdlib.h>
#include <string.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "platform/hostkit/message.h"
#include "plugin/lumacast.h"
#include "sceneapi/settings.h"
#include "sceneapi/types.h"

namespace
{

// Gets or sets options one after the other. After the first failure, the others are skipped.
struct Control {
    const QLN_Scene *scene;
    // Turns false at the first call that returns nonzero and stays so. A caller can therefore list
    // its options without tests in between and check this once after the last one.
    bool hasSucceeded = true;

    // Values are filled in place, and one call can fill several, as for the red, green and blue
    // thresholds. Because && stops early, a read after a failure isn't called and its fields keep
    // what they had.
    template <typename... Values>
    void get(int (*read)(const QLN_Scene *, Values *...), Values &...values)
    {
        hasSucceeded = hasSucceeded && read(scene, &values...) == 0;
    }

    // The scene API writes flags as int, but the settings hold them as int16_t. The detour through
    // a local int keeps the API from writing past the smaller field.
    void get(int (*read)(const QLN_Scene *, int *), int16_t &flag)
    {
        // Starting from the present flag means that a skipped read stores the same flag again
        // instead of an undefined number.
        int value = flag;
        get(read, value);
        flag = static_cast<int16_t>(value);
    }

    // The types of the function's parameters and of the passed values are deduced separately. So
    // an int16_t flag can be passed where the function takes an int: it is converted at the call.
    template <typename... Parameters, typename... Values>
    void set(int (*write)(const QLN_Scene *, Parameters...), Values... values)
    {
        hasSucceeded = hasSucceeded && write(scene, values...) == 0;
    }
};

// Warns for each folder that fails, so one call of MakeRlePrefix can show several messages. An
// empty path counts as not writable.
bool dirWritable(const std::string &path)
{
    if (access(path.c_str(), W_OK) == 0)
        return true;

    const std::string text = "Cannot write to " + path + ". Will try to write rendered file to $TMPDIR\n";
    DK_WarningMsg(text.c_str(), nullptr).show();
    return false;
}

bool enoughDiskSpace(const std::string &prefix, int64_t bytes)
{
    struct statvfs disk;
    // Keeps the last slash: "/disk/out/room" gives "/disk/out/". Without a slash, rfind returns
    // npos, npos + 1 wraps to 0 and the folder is empty, so statvfs fails.
    const std::string folder = prefix.substr(0, prefix.rfind('/') + 1);
    // The test for a block size of zero has to come before the division below.
    if (statvfs(folder.c_str(), &disk) != 0 || disk.f_bsize == 0)
        return true; // an error will show when the frame is written
    if (bytes / disk.f_bsize < disk.f_bavail)
        return true;

    const std::string text = "No disk space left to write " + prefix;
    DK_WarningMsg(text.c_str(), nullptr).show();
    return false;
}

} // namespace

// Drops only the last dot and keeps what follows it: "room.3" becomes "room3", and "a.b.3" becomes
// "a.b3". keepSettings compares with this result to see whether the user has chosen another name,
// so both must use the same rule.
std::string LumacastSettings::ownOutputName() const
{
    std::string name = _scnName;
    if (const size_t dot = name.rfind('.'); dot != std::string::npos)
        name.erase(dot, 1);
    return name;
}

// Returns 0 if no folder can take a frame or an option can't be read. The flag is cleared first
// and set only after the last read, so after a failure isSameScene and losesWork act as if no
// scene had been taken over.
int Lumacast::InitializeRenderOptions()
{
    _renderOptionsInitialized = 0;
    // Starts again from the project's own folder and name. MakeRlePrefix may then put another
    // folder into _outputFilePath.
    _outputFilePath = _dbPath + "/RENDER_PICTURES";
    _outputFileName = ownOutputName();
    if (!MakeRlePrefix())
        return 0;

    Control scene{&_scene};
    scene.get(QLN_sceneGetRenCtrlZChannelsFlag, _zChannelFlag);
    scene.get(QLN_sceneGetPlayCtrlStartFrame, _frameStart);
    scene.get(QLN_sceneGetPlayCtrlEndFrame, _frameEnd);
    scene.get(QLN_sceneGetPlayCtrlFrameStep, _frameStep);
    // A step of 0 or less becomes 1, so the step is positive from here on.
    _frameStep = std::max(_frameStep, 1);

    scene.get(QLN_sceneGetRenCtrlXRes, _vantXres);
    scene.get(QLN_sceneGetRenCtrlYRes, _vantYres);
    // Has to wait until the scene's width and height have been read just above.
    if (_cameraType == SIZE_OF_SCENE)
        setVantCamera();
    scene.get(QLN_sceneGetRenCtrlPixelRatio, _pixelRatio);

    scene.get(QLN_sceneGetRenCtrlTexture2DFlag, _texture2d);
    scene.get(QLN_sceneGetRenCtrlTexture3DFlag, _texture3d);
    scene.get(QLN_sceneGetRenCtrlReflectionFlag, _reflection);
    scene.get(QLN_sceneGetRenCtrlRefractionFlag, _refraction);
    scene.get(QLN_sceneGetRenCtrlShadowFlag, _shadow);

    // In the scene, "off" is one of the methods.
    scene.get(QLN_sceneGetRenCtrlAntiAliasType, _antiAliasingMethod);
    // The tool keeps the switch apart from the method. A scene with "off" gets Bartlett as its
    // method here, so switching anti-aliasing on later has a real method to use. setBuiltInOptions
    // turns the switch back into "off".
    _antiAliasingActive = _antiAliasingMethod != QLN_ANTIALIAS_OFF;
    if (!_antiAliasingActive)
        _antiAliasingMethod = QLN_ANTIALIAS_BARTLETT;
    scene.get(QLN_sceneGetRenCtrlAntiAliasBartlettFilter, _filterValue);
    scene.get(QLN_sceneGetRenCtrlSuperSamplingMaxFilter, _maxFilterValue);
    scene.get(QLN_sceneGetRenCtrlSuperSamplingThreshold, _divThresholdValue);

    scene.get(QLN_sceneGetRenCtrlDitherFlag, _ditheringActive);
    scene.get(QLN_sceneGetRenCtrlDitherNoiseFlag, _noiseActive);
    scene.get(QLN_sceneGetRenCtrlDitherNoiseAmount, _noiseAmount);
    scene.get(QLN_sceneGetRenCtrlMotionBlurFlag, _motionBlurActive);
    scene.get(QLN_sceneGetRenCtrlMotionBlurShutterSpeed, _shutterSpeed);
    scene.get(QLN_sceneGetRenCtrlMotionBlurMinMovement, _minMovement);

    // The scene measures the right and top margins from the right and the top.
    float right = 0, top = 0;
    scene.get(QLN_sceneGetRenCtrlSubRegionRenderFlag, _subregionActive);
    scene.get(QLN_sceneGetRenCtrlLeftSFO, _sfoLeft);
    scene.get(QLN_sceneGetRenCtrlBottomSFO, _sfoBottom);
    scene.get(QLN_sceneGetRenCtrlRightSFO, right);
    scene.get(QLN_sceneGetRenCtrlTopSFO, top);
    // The tool measures both edges from the left and the bottom: a right margin of 0.25 becomes
    // 0.75. setSubRegion makes the opposite conversion, so the two must change together.
    _sfoRight = 1 - right;
    _sfoTop = 1 - top;

    scene.get(QLN_sceneGetRenCtrlMRZPicFlag, _MRzpicFlag);
    scene.get(QLN_sceneGetRenCtrlMRMotionBlurFlag, _MRmotionBlurActive);
    scene.get(QLN_sceneGetRenCtrlMRMotionBlurShutterSpeed, _MRshutterSpeed);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasFlag, _MRantiAliasingActive);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasMinSamples, _MRminSamples);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasMaxSamples, _MRmaxSamples);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasFilterType, _MRfilterType);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasFilterWidth, _MRwidth);
    scene.get(QLN_sceneGetRenCtrlMRAntiAliasFilterHeight, _MRheight);
    scene.get(QLN_sceneGetRenCtrlMRSuperSamplingFlag, _MRadaptSuperSampActive);
    scene.get(QLN_sceneGetRenCtrlMRSuperSamplingThreshold, _MRred, _MRgreen, _MRblue);
    // One test covers all the reads above. After a failure, the fields read before it already have
    // the scene's values, while the later ones keep their former values.
    if (!scene.hasSucceeded)
        return 0;

    _renderOptionsInitialized = 1;
    // Offset 0 and scale 1 leave the animation as it is. The start and the pivot come from
    // _frameStart, which must have been read by now.
    _animStretchActive = 0;
    _animStretchOffset = _animStretchRecordOffset = 0;
    _animStretchScale = _animStretchRecordScale = 1;
    _animStretchStart = _animStretchPivot = _frameStart;
    _pivotIsChosen = false;
    ResetAnimation();

    return 1;
}

// Options of a feature that is switched off aren't written, so the scene keeps its earlier values
// for them. The settings aren't const because a Bartlett filter of 1 is raised to 2 in them too,
// not just in the scene.
static void setBuiltInOptions(Control &scene, LumacastSettings &tool, float shutter)
{
    if (!tool._antiAliasingActive) {
        scene.set(QLN_sceneSetRenCtrlAntiAliasType, QLN_ANTIALIAS_OFF);
    } else {
        scene.set(QLN_sceneSetRenCtrlAntiAliasType, tool._antiAliasingMethod);
        if (tool._antiAliasingMethod == QLN_ANTIALIAS_BARTLETT) {
            // A filter of one pixel has no effect.
            if (tool._filterValue == 1)
                tool._filterValue = 2;
            scene.set(QLN_sceneSetRenCtrlAntiAliasBartlettFilter, tool._filterValue);
        } else if (tool._antiAliasingMethod == QLN_ANTIALIAS_ADAPTIVE) {
            scene.set(QLN_sceneSetRenCtrlSuperSamplingMaxFilter, tool._maxFilterValue);
            scene.set(QLN_sceneSetRenCtrlSuperSamplingThreshold, tool._divThresholdValue);
        }
    }

    scene.set(QLN_sceneSetRenCtrlDitherFlag, tool._ditheringActive);
    if (tool._ditheringActive)
        scene.set(QLN_sceneSetRenCtrlDitherNoiseFlag, tool._noiseActive);
    if (tool._ditheringActive && tool._noiseActive)
        scene.set(QLN_sceneSetRenCtrlDitherNoiseAmount, tool._noiseAmount);

    scene.set(QLN_sceneSetRenCtrlMotionBlurFlag, tool._motionBlurActive);
    if (tool._motionBlurActive) {
        // This is the shutter that the caller got from sceneShutter for the frame, not the
        // _shutterSpeed of the settings.
        scene.set(QLN_sceneSetRenCtrlMotionBlurShutterSpeed, shutter);
        scene.set(QLN_sceneSetRenCtrlMotionBlurMinMovement, tool._minMovement);
    }
}

// Without a sub-region, just the flag is written and the margins in the scene stay as they were.
static void setSubRegion(Control &scene, const LumacastSettings &tool)
{
    scene.set(QLN_sceneSetRenCtrlSubRegionRenderFlag, tool._subregionActive);
    if (!tool._subregionActive)
        return;

    // Works on copies, so the settings keep edges outside the frame. With a width of 320, an image
    // from -20 to 340 has the edges -0.0625 and 1.0625. The built-in renderer gets 0 and 1, thus
    // margins of 0; for other methods both margins are -0.0625.
    float left = tool._sfoLeft, right = tool._sfoRight, bottom = tool._sfoBottom, top = tool._sfoTop;
    if (tool._renderMethod == RENDER_BUILT_IN) {
        left = std::max(left, 0.0f);
        bottom = std::max(bottom, 0.0f);
        right = std::min(right, 1.0f);
        top = std::min(top, 1.0f);
    }
    scene.set(QLN_sceneSetRenCtrlLeftSFO, left);
    scene.set(QLN_sceneSetRenCtrlBottomSFO, bottom);
    scene.set(QLN_sceneSetRenCtrlRightSFO, 1 - right);
    scene.set(QLN_sceneSetRenCtrlTopSFO, 1 - top);
}

// Makes the renderer write its scene to a file for the external ray tracer. The path has to be
// that of tracerFile, since runMentalRayTracer passes this file on and deletes it afterwards.
static void setRayTracerOptions(Control &scene, const LumacastSettings &tool, const std::string &file,
                                int frame, float shutter)
{
    scene.set(QLN_sceneSetRenCtrlMROutputToFileFlag, 1);
    scene.set(QLN_sceneSetRenCtrlMRZPicFlag, tool._MRzpicFlag);
    scene.set(QLN_sceneSetRenCtrlMROutName, file.c_str());
    // One file holds all frames, also the two needed for motion blur, because the ray tracer is
    // started with a single file.
    scene.set(QLN_sceneSetRenCtrlMROutputToFilePerFrameFlag, 0);

    // The ray tracer computes motion from the previous frame.
    scene.set(QLN_sceneSetRenCtrlMRMotionBlurFlag, tool._MRmotionBlurActive);
    if (tool._MRmotionBlurActive) {
        // Frame 10 gives the range 9 to 10, while frame 1 stays alone. This replaces the range of
        // one frame set in SetupRenOptions, so it must run after that.
        scene.set(QLN_sceneSetRenCtrlStartFrame, frame > 1 ? frame - 1 : frame);
        scene.set(QLN_sceneSetRenCtrlEndFrame, frame);
        scene.set(QLN_sceneSetRenCtrlMRMotionBlurShutterSpeed, shutter);
    }

    scene.set(QLN_sceneSetRenCtrlMRAntiAliasFlag, tool._MRantiAliasingActive);
    if (tool._MRantiAliasingActive) {
        scene.set(QLN_sceneSetRenCtrlMRAntiAliasMinSamples, tool._MRminSamples);
        scene.set(QLN_sceneSetRenCtrlMRAntiAliasMaxSamples, tool._MRmaxSamples);
        scene.set(QLN_sceneSetRenCtrlMRAntiAliasFilterType, tool._MRfilterType);
        if (tool._MRfilterType != QLN_MRFILTER_NONE) {
            scene.set(QLN_sceneSetRenCtrlMRAntiAliasFilterWidth, tool._MRwidth);
            scene.set(QLN_sceneSetRenCtrlMRAntiAliasFilterHeight, tool._MRheight);
        }
        scene.set(QLN_sceneSetRenCtrlMRSuperSamplingFlag, tool._MRadaptSuperSampActive);
        if (tool._MRadaptSuperSampActive)
            scene.set(QLN_sceneSetRenCtrlMRSuperSamplingThreshold, tool._MRred, tool._MRgreen, tool._MRblue);
    }
    scene.set(QLN_sceneSetRenCtrlMRVerbose, 0);
}

// The first frame is the host's and the second the one the scene shows for it. The scene's range
// uses the second; the shutter and the textures use the first. If this returns 0, renderFrame
// refuses the request before anything is rendered.
int Lumacast::SetupRenOptions(int frame, int shownFrame)
{
    if (!MakeRlePrefix())
        return 0;

    Control scene{&_scene};
    // The prefix lies in the folder of the request, so renderFrame must have made that folder
    // before. ConstructFileName builds on the same prefix, which is how ReadImage finds the
    // picture.
    scene.set(QLN_sceneSetRenCtrlRlePrefix, renderPrefix().c_str());
    scene.set(QLN_sceneSetRenCtrlRenderType, _renderMethod);
    scene.set(QLN_sceneSetRenCtrlZChannelsFlag, _zChannelFlag);
    // The same start and end limit the render to a single frame.
    scene.set(QLN_sceneSetRenCtrlStartFrame, shownFrame);
    scene.set(QLN_sceneSetRenCtrlEndFrame, shownFrame);
    scene.set(QLN_sceneSetRenCtrlFrameIncrement, 1);

    // The host gets whole frames; it can make fields of them.
    scene.set(QLN_sceneSetRenCtrlYResAutoFlag, 0);
    scene.set(QLN_sceneSetRenCtrlFieldRenderFlag, 0);
    scene.set(QLN_sceneSetRenCtrlXRes, getXres());
    scene.set(QLN_sceneSetRenCtrlYRes, getYres());
    scene.set(QLN_sceneSetRenCtrlPixelRatio, _pixelRatio);

    scene.set(QLN_sceneSetRenCtrlTexture2DFlag, _texture2d);
    scene.set(QLN_sceneSetRenCtrlTexture3DFlag, _texture3d);
    scene.set(QLN_sceneSetRenCtrlReflectionFlag, _reflection);
    scene.set(QLN_sceneSetRenCtrlRefractionFlag, _refraction);
    scene.set(QLN_sceneSetRenCtrlShadowFlag, _shadow);

    if (_renderMethod == RENDER_BUILT_IN || _renderMethod == RENDER_DEPTH_CUE)
        setBuiltInOptions(scene, *this, sceneShutter(frame, _shutterSpeed));
    setSubRegion(scene, *this);
    if (_renderMethod == RENDER_RAY_TRACER)
        setRayTracerOptions(scene, *this, tracerFile(), shownFrame, sceneShutter(frame, _MRshutterSpeed));
    // Failed options end the setup before the textures are touched.
    if (!scene.hasSucceeded)
        return 0;

    return _textures.SetupTextures(static_cast<float>(frame));
}

// Chooses the first folder with room for a frame.
int Lumacast::MakeRlePrefix()
{
    const char *temporary = getenv("TMPDIR");
    std::error_code ignored;
    // The list holds copies, so _outputFilePath can be changed inside the loop. If the current
    // folder can't be found, its entry is empty and dirWritable rejects it.
    const std::string folders[] = {_outputFilePath, temporary ? temporary : "/var/tmp",
                                   std::filesystem::current_path(ignored)};
    for (const std::string &folder : folders) {
        const std::string prefix = folder + "/" + _outputFileName;
        // Counts one byte for each pixel: 720 by 486 asks for 349920 bytes. The int64_t keeps
        // large sizes from overflowing in the multiplication.
        if (!dirWritable(folder) || !enoughDiskSpace(prefix, int64_t{getXres()} * getYres()))
            continue;
        // The folder found becomes the output folder, so the next call tries it first.
        _outputFilePath = folder;
        _rlePrefix = prefix;
        return 1;
    }
    // The former folder and prefix are still in place here, and renderFrame can name that prefix
    // in its message.
    return 0;
}
