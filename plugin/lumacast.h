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
// A scene is chosen by _dbPath and _fullScnName; `open` loads it and takes its render options into the settings.
// For each request `render` writes the settings into the scene's render control and has the scene API render the one
// frame. Its rows go into the host's image as they are done; a part of a frame, lines and what the external tracer
// makes come from a file. Functions that return an int answer 1 for done and 0
// for refused where nothing else stands. Everything runs on the host's thread.
class Lumacast : public DK_Tool, public LumacastSettings
{
  public:
    explicit Lumacast(DevKit &kit);
    ~Lumacast() override;

    void copy(const DK_Tool *other) override; // a Lumacast; loads its scene
    void init() override;                     // starts the scene API with the first tool
    const char *classID() const override { return "Lumacast"; }
    int willChange(float t1, float t2) override { return t1 != t2; }
    DK_IRect2 defaultRect(float time) override;
    int render(float time, DK_Image &image, DK_IRect2 &rect) override; // 2 handled, 0 no image
    std::string depthsFile() const override { return _depthsFile; }
    void write(FILE *project) override;
    void read(FILE *project) override; // loads the scene as well
    void getFrameRange(int &start, int &end) const override;
    int getFrameStep() const override { return std::max(_frameStep, 1); }
    int set(const char *setting, const char *value) override;
    std::string whyUseless(const char *setting) const override;
    int open() override;
    std::vector<std::string> inputNames() const override { return _textures.names(); }
    std::vector<std::string> picturesInUse() const override { return _textures.picturesInUse(); }
    std::string chosen() override;

    int IsPackageable() const { return 0; }
    void setDirtyFlag() { discardCachedResults(); } // after each change of a setting

    // ---- Scene ----

    int SceneInit(); // the one before should be cleared first
    int SceneDestroy();

    // Each loads a scene in place of the one in memory, which stays, with all settings, when there is none to load.
    // Another version of the same scene keeps settings and inputs; another scene begins with its own
    int chooseScene(const std::string &database, const std::string &file);
    bool losesWork(const std::string &database, const std::string &file) const; // that call, of the user's
    int resetSettings();           // those of the scene as it is on disk now; the inputs stay
    int takeSceneSettings();       // of the loaded one
    bool hasSceneSettings() const; // `resetSettings` would change none

    void askForPart();   // the host, for the sub-region that the settings tell
    void launchVant3d(); // the 3D application on the chosen scene; doesn't wait

    // ---- Size: the settings hold it before, these two after the host's scale ----

    int getXres() const;
    int getYres() const;
    void setXres(int width);
    void setYres(int height);
    void setVantCamera(); // which size is used
    void setPellorCamera();
    void setCustomCamera();

    // ---- The animation on the host's time ----

    void StretchAnimation(); // by _animStretchOffset and _animStretchScale
    void ResetAnimation();   // as it is in the scene
    void suspendStretch();   // the same, but offset and scale stay for the next time
    void applyStretch();     // as _animStretchActive tells

    double shownFrame(double own) const;   // where one of the scene is shown
    double sceneFrame(double frame) const; // which one of the scene a frame shows, also between two
    float sceneShutter(int frame,
                       float frames) const; // how much of the scene passes there meanwhile, in its frames

    // ---- Rendering ----

    int InitializeRenderOptions(); // from the scene into the settings
    int MakeRlePrefix();           // finds a folder that can be written and has room for a frame
    int renderScene(float time, DK_Image &image);
    int checkSubRegionActive(DK_Image &image);

    static std::string _rsrcPath; // the scene API's resource folder
    static int _quillonInitialized;

    int _previewMode = 0; // 1: the panel shows the scene itself, and nothing is rendered
    LumacastTex _textures;

    int _sceneLoaded = 0;
    int _database = 0;
    QLN_Scene _scene{-1, -1, -1, {}};

  private:
    bool isSameScene(const std::string &database, const std::string &file) const;
    static int QuillonInit();
    static void CallExit(int status, void *); // the status is the host's

    LumacastSettings chosenSettings() const; // without what follows from them, from the host or from frames
    int exchangeScene(const std::string &database, const std::string &file);
    int replaceScene(const std::string &database, const std::string &file, bool keepsInputs);
    void keepSettings(const LumacastSettings &former);
    int loadScene(); // with its inputs, stretched as the settings tell

    bool isStretched() const;
    std::pair<int, int> stretchedRange() const; // of the whole scene

    bool holdsFrame(const DK_IRect2 &part) const;
    int renderFrame(int frame, DK_Image &image);
    int SetupRenOptions(int frame,
                        int shown); // from the settings into the scene, for one frame and the scene's own
    std::string renderPrefix() const;
    std::string tracerFile() const;
    std::string ConstructFileName(int frame) const;
    int ReadImage(int frame, DK_Image &image);
    void keepDepths(int frame, int shown); // of that frame, for which the scene's own was shown
    int runMentalRayTracer(int frame);

    std::optional<LumacastSettings> _sceneSettings; // as it gave them; none: a project has brought others
    bool _pivotIsChosen = false;                    // else the pivot follows the first stretched frame
    int _fullStart = 0, _fullEnd = -1; // the frame range before it was stretched; the end first: not known
    WorkFolder _request;               // what the request under way writes
    std::string _depthsFile;           // that the last one has left
    std::optional<VN_KeepThreads> _threads; // from the first frame on
};
