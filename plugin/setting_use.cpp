/*
 * Explains to a user why a setting, with the others as they are, is wrong or changes nothing. Two
 * static tables hold the knowledge: one pairs groups of keys with a test and with advice for when
 * it fails, the other names what determines the keys that the user doesn't set. The function looks
 * for invalid values first, then asks the first table, then the second, and returns at the first
 * answer. It only reads the settings, so a caller can change one and ask afterwards.
 */
#include "plugin/setting_use.h"

#include <stdlib.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "plugin/settings.h"
#include "sceneapi/types.h"

using Settings = LumacastSettings;

// One condition for a group of keys. The text is what the user reads when the test fails. Nothing
// compares the two, so they have to be changed together.
struct Use {
    std::vector<std::string> keys;
    const char *condition; // settings to change, for the user
    // A plain function pointer: the lambdas in the table convert to it only because they capture
    // nothing.
    bool (*holds)(const Settings &);
};

static bool always(const Settings &)
{
    return true;
}

static bool hasSurfaces(const Settings &s)
{
    return s._renderMethod == RENDER_BUILT_IN;
}

static bool isTraced(const Settings &s)
{
    return s._renderMethod == RENDER_RAY_TRACER;
}

// The search stops at the first entry with the key, so a key belongs in one entry only. Conditions
// include those of the switches above them: _noiseAmount tests the renderer, dithering and noise,
// because _noiseActive can still be 1 while dithering is off.
static const Use uses[] = {
    {{"_frameStart", "_frameEnd", "_frameStep", "_repeatLastFrame", "_renderMethod", "_cameraType",
      "_pixelRatio", "_subregionActive", "_animStretchActive"},
     "",
     always},
    {{"_outputFilePath", "_outputFileName"},
     "_zChannelFlag=1, for the depths",
     [](const Settings &s) { return (isTraced(s) && s._MRzpicFlag) || (hasSurfaces(s) && s._zChannelFlag); }},
    {{"_sfoLeft", "_sfoRight", "_sfoTop", "_sfoBottom"},
     "_subregionActive=1",
     [](const Settings &s) { return s._subregionActive != 0; }},
    {{"_animStretchOffset", "_animStretchScale", "_animStretchStart", "_animStretchPivot", "_animStretchEnd"},
     "_animStretchActive=1",
     [](const Settings &s) { return s._animStretchActive != 0; }},
    {{"_vantXres", "_vantYres"},
     "_cameraType=1",
     [](const Settings &s) { return s._cameraType == SIZE_OF_SCENE; }},
    {{"_customXres", "_customYres"},
     "_cameraType=2",
     [](const Settings &s) { return s._cameraType == SIZE_TYPED; }},
    {{"_texture2d", "_texture3d", "_reflection", "_refraction", "_shadow"},
     "_renderMethod=4 or 9",
     [](const Settings &s) { return hasSurfaces(s) || isTraced(s); }},
    {{"_zChannelFlag", "_antiAliasingActive", "_ditheringActive", "_motionBlurActive"},
     "_renderMethod=4",
     hasSurfaces},
    {{"_antiAliasingMethod"},
     "_renderMethod=4 and _antiAliasingActive=1",
     [](const Settings &s) { return hasSurfaces(s) && s._antiAliasingActive; }},
    {{"_filterValue"},
     "_renderMethod=4, _antiAliasingActive=1 and _antiAliasingMethod=0",
     [](const Settings &s) {
         return hasSurfaces(s) && s._antiAliasingActive && s._antiAliasingMethod == QLN_ANTIALIAS_BARTLETT;
     }},
    {{"_maxFilterValue", "_divThresholdValue"},
     "_renderMethod=4, _antiAliasingActive=1 and _antiAliasingMethod=1",
     [](const Settings &s) {
         return hasSurfaces(s) && s._antiAliasingActive && s._antiAliasingMethod == QLN_ANTIALIAS_ADAPTIVE;
     }},
    {{"_noiseActive"},
     "_renderMethod=4 and _ditheringActive=1",
     [](const Settings &s) { return hasSurfaces(s) && s._ditheringActive; }},
    {{"_noiseAmount"},
     "_renderMethod=4, _ditheringActive=1 and _noiseActive=1",
     [](const Settings &s) { return hasSurfaces(s) && s._ditheringActive && s._noiseActive; }},
    {{"_shutterSpeed", "_minMovement"},
     "_renderMethod=4 and _motionBlurActive=1",
     [](const Settings &s) { return hasSurfaces(s) && s._motionBlurActive; }},
    {{"_MRzpicFlag", "_MRantiAliasingActive", "_MRmotionBlurActive"}, "_renderMethod=9", isTraced},
    {{"_MRshutterSpeed"},
     "_renderMethod=9 and _MRmotionBlurActive=1",
     [](const Settings &s) { return isTraced(s) && s._MRmotionBlurActive; }},
    {{"_MRminSamples", "_MRmaxSamples", "_MRfilterType", "_MRadaptSuperSampActive"},
     "_renderMethod=9 and _MRantiAliasingActive=1",
     [](const Settings &s) { return isTraced(s) && s._MRantiAliasingActive; }},
    {{"_MRwidth", "_MRheight"},
     "_renderMethod=9, _MRantiAliasingActive=1 and _MRfilterType=2, 4 or 8",
     [](const Settings &s) {
         return isTraced(s) && s._MRantiAliasingActive && s._MRfilterType != QLN_MRFILTER_NONE;
     }},
    {{"_MRred", "_MRgreen", "_MRblue"},
     "_renderMethod=9, _MRantiAliasingActive=1 and _MRadaptSuperSampActive=1",
     [](const Settings &s) { return isTraced(s) && s._MRantiAliasingActive && s._MRadaptSuperSampActive; }},
};

// Settings that the tool sets itself
static const struct {
    // These keys are looked up only if no entry of uses has them. The sources complete the
    // sentence "it follows from ...".
    std::vector<std::string> keys;
    const char *sources;
} derivedSettings[] = {
    {{"_dbPath", "_scnName", "_fullScnName", "_renderOptionsInitialized"}, "the scene that is rendered"},
    {{"_rlePrefix"}, "_outputFilePath and _outputFileName"},
    {{"_xres", "_yres", "_aspectRatio"}, "_cameraType and the size that it chooses"},
    {{"_pellorXres", "_pellorYres", "_lastGlobalScale"}, "the host"},
    {{"_animStretchRecordOffset", "_animStretchRecordScale"},
     "_animStretchActive, _animStretchOffset and _animStretchScale"},
};

// Invalid values are reported before unmet conditions: _filterValue=9 gets its range as the answer
// even while anti-aliasing is off. Each check applies only to the key that was asked for, so a bad
// value of another setting isn't reported. An unknown key falls through to the last sentence.
std::string whySettingIsUseless(const Settings &settings, const std::string &key)
{
    // The variable only has to be set; whether it names a program that can run isn't tested here.
    if (key == "_renderMethod" && isTraced(settings) && !getenv("VN_MI_TRACER"))
        return "The render method 9 needs the external ray tracer: VN_MI_TRACER has to name its program.";
    // drawsLines accepts 0 to 2, and the two tests before it accept 4 and 9. So 3, 5 to 8,
    // negative numbers and those above 9 are refused.
    if (key == "_renderMethod" && !hasSurfaces(settings) && !isTraced(settings) &&
        !drawsLines(settings._renderMethod))
        return "There is no render method " + std::to_string(settings._renderMethod) + ".";

    // The region is clipped to the frame before it is measured: left -0.5 and right 0.25 leave 0
    // to 0.25, while left 1.2 and right 1.5 become 1.2 and 1, which is empty. Equal edges are
    // empty, too.
    const bool isPart = std::max(settings._sfoLeft, 0.0f) < std::min(settings._sfoRight, 1.0f) &&
                        std::max(settings._sfoBottom, 0.0f) < std::min(settings._sfoTop, 1.0f);
    // With the sub-region off, its edges aren't judged: the _sfo keys go on to the table and get
    // the hint to turn it on.
    if ((key == "_subregionActive" || key.starts_with("_sfo")) && settings._subregionActive && !isPart)
        return "Nothing of the frame lies in the sub-region: _sfoLeft has to be less than _sfoRight, and "
               "_sfoBottom less than _sfoTop.";

    // A render would silently use the nearest valid value.
    const struct {
        const char *name;
        int value, least, most;
    } ranges[] = {{"_cameraType", settings._cameraType, 0, 2},
                  {"_antiAliasingMethod", settings._antiAliasingMethod, 0, 1},
                  {"_filterValue", settings._filterValue, 2, 5}};
    // Both bounds are allowed: _cameraType=2 passes, 3 is refused.
    for (const auto &[name, value, least, most] : ranges)
        if (key == name && (value < least || value > most))
            return "The setting " + key + " goes from " + std::to_string(least) + " to " +
                   std::to_string(most) + ".";

    const std::pair<const char *, float> sizes[] = {{"_frameStep", float(settings._frameStep)},
                                                    {"_shutterSpeed", settings._shutterSpeed},
                                                    {"_MRshutterSpeed", settings._MRshutterSpeed},
                                                    {"_pixelRatio", settings._pixelRatio},
                                                    {"_customXres", float(settings._customXres)},
                                                    {"_customYres", float(settings._customYres)},
                                                    {"_vantXres", float(settings._vantXres)},
                                                    {"_vantYres", float(settings._vantYres)}};
    // Written as !(size > 0) so that NaN, which fails every such comparison, is refused along with
    // 0 and negative numbers.
    for (const auto &[name, size] : sizes)
        if (key == name && !(size > 0))
            return "The setting " + key + " has to be more than 0.";

    // Generic, because the two tables have different element types that share the member keys.
    const auto hasKey = [&key](const auto &each) {
        return std::find(each.keys.begin(), each.keys.end(), key) != each.keys.end();
    };
    // A key found here is answered here, with "" if its condition holds, and never reaches the
    // derived settings.
    if (const auto *use = std::find_if(std::begin(uses), std::end(uses), hasKey); use != std::end(uses))
        return use->holds(settings) ? ""
                                    : "The setting " + key + " matters only with " + use->condition + ".";
    // For _xres, the answer goes on with "it follows from _cameraType and the size that it
    // chooses". For _imgCaching, which is in neither table, it ends after "changes no picture".
    const auto *derived = std::find_if(std::begin(derivedSettings), std::end(derivedSettings), hasKey);
    return "The setting " + key + " changes no picture" +
           (derived != std::end(derivedSettings) ? std::string(": it follows from ") + derived->sources
                                                 : "") +
           ".";
}
