#pragma once

#include <stdint.h>

#include <string>

// The settings of a render tool: exactly what a project file keeps of it, under these names. A number for yes or
// no is 0 or 1. Names with MR belong to the external ray tracer, their twins to the built-in renderer.
struct LumacastSettings {
    std::string _dbPath = "no-info";      // folder of the scene database
    std::string _scnName = "no-info";     // as the scene is called once it is loaded
    std::string _fullScnName = "no-info"; // its file as chosen, with ".dsc"
    std::string _outputFilePath = "no-info", _outputFileName = "no-info"; // of the rendered pictures
    std::string _mrOutFile;             // the scene as the ray tracer reads it
    std::string _rlePrefix = "no-info"; // the two output names as one path

    int _renderOptionsInitialized = 0; // 1: the scene's own options were taken over
    int _renderMethod = 0;             // one of RenderMethod

    // Frames of the scene; pixels before the host's scale
    int _frameStart = 0, _frameEnd = 1, _frameStep = 1;
    int _xres = 100, _yres = 100; // of the chosen camera type
    int _vantXres = 100, _vantYres = 100;
    int _pellorXres = 100, _pellorYres = 100;
    int _customXres = 100, _customYres = 100;
    int _cameraType = 1;    // whose size: 0 the host's camera, 1 the scene, 2 typed in the panel
    float _aspectRatio = 1; // height / width
    float _pixelRatio = 1;

    int16_t _texture2d = 0, _texture3d = 0, _reflection = 0, _refraction = 0, _shadow = 0;
    int16_t _zChannelFlag = 0, _MRzpicFlag = 0; // a picture of the depths as well

    int16_t _antiAliasingActive = 0, _MRantiAliasingActive = 0;
    int _antiAliasingMethod = 0; // 0 Bartlett filter, 1 adaptive
    int _filterValue = 2, _maxFilterValue = 2;
    float _divThresholdValue = 0.05f;
    int _MRminSamples = -1, _MRmaxSamples = 1;
    int _MRfilterType = 1; // 1 none: no width and height
    float _MRwidth = 2, _MRheight = 2;
    int16_t _MRadaptSuperSampActive = 1;
    float _MRred = 0.05f, _MRgreen = 0.05f, _MRblue = 0.05f; // contrast that asks for more samples

    int16_t _ditheringActive = 0, _noiseActive = 0;
    float _noiseAmount = 10;

    int16_t _motionBlurActive = 0, _MRmotionBlurActive = 0;
    float _shutterSpeed = 1, _minMovement = 5, _MRshutterSpeed = 0.7f;

    // The scene's animation on the host's time: frames between start and end are scaled about the pivot, then all
    // are moved. A scene begins at start and pivot, so that its first frame stays in place; a pivot that nobody sets follows
    // the start. The record tells what holds now.
    int16_t _animStretchActive = 0;
    int _animStretchOffset = 0;
    float _animStretchScale = 1;
    int _animStretchStart = 1, _animStretchPivot = 1, _animStretchEnd = 100000;
    int _animStretchRecordOffset = 0;
    float _animStretchRecordScale = 1;

    int _repeatLastFrame = 1; // outside the range the nearest frame stands still; 0: there is nothing

    // The part of the frame that the user has chosen or the host asked for last, in fractions from the left and from
    // the bottom
    int16_t _subregionActive = 0;
    float _sfoLeft = 0, _sfoRight = 1, _sfoTop = 1, _sfoBottom = 0;

    float _lastGlobalScale = 1; // the host's
    int _imgCaching = 1;        // kept, without effect

    std::string ownOutputName() const; // as the loaded version of the scene gives it

    bool operator==(const LumacastSettings &) const = default;
};

enum RenderMethod : int {
    RENDER_WIREFRAME,
    RENDER_HIDDEN_FACETED,
    RENDER_HIDDEN_SMOOTH,
    RENDER_BUILT_IN = 4,
    RENDER_RAY_TRACER = 9
};

inline bool drawsLines(int renderMethod)
{
    return renderMethod >= RENDER_WIREFRAME && renderMethod <= RENDER_HIDDEN_SMOOTH;
}
