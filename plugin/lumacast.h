#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "core/system/parallel.h"
#include "platform/hostkit/tool.h"
#include "plugin/settings.h"
#include "plugin/texture_inputs.h"
#include "plugin/work_folder.h"
#include "sceneapi/scene.h"

// The render tool: gives its host the image of any frame of an animated 3D scene.
//
// _dbPath and _fullScnName determine the scene. `open` loads it and copies its render options to the settings. For each
// request, `render` copies the settings to the scene's render control and lets the scene API render the frame. Its rows
// are copied to the host's image directly; parts of a frame, lines, and pictures of the external ray tracer are read
// from a file. Functions that return an int return 1 for success and 0 for failure unless noted otherwise. Everything
// runs on the host's thread.
class Lumacast : public DK_Tool, public LumacastSettings
{
  public:
    explicit Lumacast(DevKit &kit);
    ~Lumacast() override;

    void copy(const DK_Tool *other) override; // other: a Lumacast; also loads its scene
    void init() override;                     // the first tool also starts the scene API
    const char *classID() const override { return "Lumacast"; }
    int willChange(float t1, float t2) override { return t1 != t2; }
    DK_IRect2 defaultRect(float time) override;
    int render(float time, DK_Image &image, DK_IRect2 &rect) override; // 2: handled, 0: no image
    std::string depthsFile() const override { return _depthsFile; }
    void write(FILE *project) override;
    void read(FILE *project) override; // also loads the scene
    void getFrameRange(int &start, int &end) const override;
    int getFrameStep() const override { return std::max(_frameStep, 1); }
    int set(const char *setting, const char *value) override;
    std::string whyUseless(const char *setting) const override;
    int open() override;
    std::vector<std::string> inputNames() const override { return _textures.names(); }
    std::vector<std::string> picturesInUse() const override { return _textures.picturesInUse(); }
    void followContent() override;
    std::string chosen() override;

    int IsPackageable() const { return 0; }
    void setDirtyFlag() { discardCachedResults(); } // call it after each change of a setting

    // ---- Scene ----

    int SceneInit(); // LOADS the scene; call SceneDestroy() first
    int SceneDestroy();

    // Each of these loads a scene. If that fails, the current scene and all settings stay. Another version of the same
    // scene keeps settings and inputs; for another scene, both start with its own values.
    int chooseScene(const std::string &database, const std::string &file);
    // Returns whether chooseScene() would lose changes of the user.
    bool losesWork(const std::string &database, const std::string &file) const;
    int resetSettings();           // to those of the scene as it is now on disk; keeps the inputs
    int takeSceneSettings();       // copies those of the loaded scene
    bool hasSceneSettings() const; // whether resetSettings() wouldn't change anything

    void requestPart();  // asks the host for the sub-region in the settings
    void launchVant3d(); // starts the 3D application with the scene, without waiting for it

    // ---- Size. The settings store it without the host's scale, getXres() and getYres() return the scaled size ----

    int getXres() const;
    int getYres() const;
    void setXres(int width);
    void setYres(int height);
    void setVantCamera(); // these choose whose size is used: the scene's, the host's, or the typed one
    void setPellorCamera();
    void setCustomCamera();

    // ---- Mapping the animation to the host's time line ----

    void StretchAnimation(); // by _animStretchOffset and _animStretchScale
    void ResetAnimation();   // restores the scene's own frames
    void suspendStretch();   // the same, but keeps offset and scale for the next time
    void applyStretch();     // stretches or suspends, as _animStretchActive says

    double shownFrame(double frameOfScene) const; // the frame of the host that shows this frame of the scene
    // The frame of the scene that this frame of the host shows; can be fractional
    double sceneFrame(double frame) const;
    // How many scene frames pass during `frames` from `frame` on
    float sceneShutter(int frame, float frames) const;

    // ---- Rendering ----

    int InitializeRenderOptions(); // copies them from the scene to the settings
    int MakeRlePrefix();           // finds a folder with write access and room for a frame
    int renderScene(float time, DK_Image &image);
    // Sets the sub-region from the image's rectangle. 1: it is a part of the frame
    int checkSubRegionActive(DK_Image &image);

    static std::string _rsrcPath; // the scene API's resource folder
    static int _quillonInitialized;

    int _previewMode = 0; // 1: the panel shows a preview, and nothing is rendered
    LumacastTex _textures;

    int _sceneLoaded = 0;
    int _database = 0;
    QLN_Scene _scene{-1, -1, -1, {}};

  private:
    bool isSameScene(const std::string &database, const std::string &file) const;
    static int QuillonInit();
    static void CallExit(int status, void *); // ends with the host's exit code

    LumacastSettings chosenSettings() const; // without derived values and values set by the host
    int exchangeScene(const std::string &database, const std::string &file);
    int replaceScene(const std::string &database, const std::string &file, bool keepsInputs);
    void keepSettings(const LumacastSettings &former);
    int loadScene(); // with its inputs and the stretched animation

    bool isStretched() const;
    std::pair<int, int> stretchedRange() const; // of the whole scene

    bool overlapsFrame(const DK_IRect2 &part) const;
    int renderFrame(int frame, DK_Image &image);
    // Copies the settings to the scene; shown: the scene's frame
    int SetupRenOptions(int frame, int shownFrame);
    std::string renderPrefix() const;
    std::string tracerFile() const;
    std::string ConstructFileName(int frame) const;
    int ReadImage(int frame, DK_Image &image);
    void keepDepths(int frame, int shown); // of that frame; shown: the scene's frame
    int runMentalRayTracer(int frame);

    std::optional<LumacastSettings> _sceneSettings; // settings of the scene; none: they came from a project
    bool _pivotIsChosen = false;                    // false: the pivot follows _animStretchStart
    int _fullStart = 0, _fullEnd = -1;              // frame range before it was stretched; -1: unknown
    WorkFolder _request;                            // files of the current request
    std::string _depthsFile;                        // depths of the last request
    std::optional<VN_KeepThreads> _threads;         // since the first frame
};
