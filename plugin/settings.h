#pragma once

#include <stdint.h>

#include <string>

// The settings of a render tool, all of which a project file stores under these names. Switches are 0 or 1. Names with
// MR are for the external ray tracer, the same names without MR for the built-in renderer.
struct LumacastSettings {
    std::string _dbPath = "no-info";      // folder of the scene database
    std::string _scnName = "no-info";     // name of the loaded scene
    std::string _fullScnName = "no-info"; // its file as chosen, with ".dsc"
    std::string _outputFilePath = "no-info", _outputFileName = "no-info"; // of the rendered pictures
    std::string _mrOutFile;                                               // scene file for the ray tracer
    std::string _rlePrefix = "no-info";                                   // both output names as one path

    int _renderOptionsInitialized = 0; // 1: the scene's options were copied
    int _renderMethod = 0;             // one of RenderMethod

    // Frames of the scene; sizes in pixels, without the host's scale
    int _frameStart = 0, _frameEnd = 1, _frameStep = 1;
    int _xres = 100, _yres = 100;             // of the chosen camera type
    int _vantXres = 100, _vantYres = 100;     // of the scene
    int _pellorXres = 100, _pellorYres = 100; // of the host's camera
    int _customXres = 100, _customYres = 100;
    int _cameraType = 1;    // a SizeSource, for _xres and _yres
    float _aspectRatio = 1; // height / width
    float _pixelRatio = 1;

    int16_t _texture2d = 0, _texture3d = 0, _reflection = 0, _refraction = 0, _shadow = 0;
    int16_t _zChannelFlag = 0, _MRzpicFlag = 0; // also write the depths

    int16_t _antiAliasingActive = 0, _MRantiAliasingActive = 0;
    int _antiAliasingMethod = 0;               // QLN_ANTIALIAS_BARTLETT or QLN_ANTIALIAS_ADAPTIVE
    int _filterValue = 2, _maxFilterValue = 2; // samples side by side; most divisions of a pixel
    float _divThresholdValue = 0.05f;
    int _MRminSamples = -1, _MRmaxSamples = 1;
    int _MRfilterType = 1;             // QLN_MRFILTER_NONE, which uses no width and height
    float _MRwidth = 2, _MRheight = 2; // of that filter, in pixels
    int16_t _MRadaptSuperSampActive = 1;
    float _MRred = 0.05f, _MRgreen = 0.05f, _MRblue = 0.05f; // contrast above which more samples are taken

    int16_t _ditheringActive = 0, _noiseActive = 0;
    float _noiseAmount = 10;

    int16_t _motionBlurActive = 0, _MRmotionBlurActive = 0;
    float _shutterSpeed = 1, _minMovement = 5, _MRshutterSpeed = 0.7f;

    // Maps the scene's animation to the host's time: frames between start and end are scaled about the pivot, then all
    // frames are moved by the offset. For a new scene, start and pivot are its first frame, so that this frame stays in
    // place. The pivot follows the start until it is set. The record values are those in use.
    int16_t _animStretchActive = 0;
    int _animStretchOffset = 0;
    float _animStretchScale = 1;
    int _animStretchStart = 1, _animStretchPivot = 1, _animStretchEnd = 100000;
    int _animStretchRecordOffset = 0;
    float _animStretchRecordScale = 1;

    int _repeatLastFrame = 1; // shows the nearest frame outside the range; 0: nothing

    // The part of the frame that the user has chosen or the host has last asked for, as fractions from the left and the
    // bottom
    int16_t _subregionActive = 0;
    float _sfoLeft = 0, _sfoRight = 1, _sfoTop = 1, _sfoBottom = 0;

    float _lastGlobalScale = 1; // of the host
    int _imgCaching = 1;        // still stored, but without effect

    std::string ownOutputName() const; // derived from the loaded version of the scene

    bool operator==(const LumacastSettings &) const = default;
};

// Where the size of the picture comes from: the host's camera, the scene, or the numbers that the user has typed
enum SizeSource : int { SIZE_OF_HOST, SIZE_OF_SCENE, SIZE_TYPED };

enum RenderMethod : int {
    RENDER_WIREFRAME,
    RENDER_HIDDEN_FACETED,
    RENDER_HIDDEN_SMOOTH,
    RENDER_DEPTH_CUE,
    RENDER_BUILT_IN,
    RENDER_RAY_TRACER = 9
};

inline bool drawsLines(int renderMethod)
{
    return renderMethod >= RENDER_WIREFRAME && renderMethod <= RENDER_HIDDEN_SMOOTH;
}
