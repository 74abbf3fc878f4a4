#pragma once

#include <stdio.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/hostkit/geometry.h"
#include "platform/hostkit/image.h"

// Settings of the host for its tools. They may change at any time.
struct DevKit {
    float globalScale = 1;        // of all images, such as 0.5 for a fast preview
    DK_IVector2 camera{720, 576}; // the size of the host's frame
    int frameStart = 1, frameEnd = 100;
};

enum DK_LegColour : int { DK_LEG_PLAIN, DK_LEG_PICTURE = 4 };

// The base class of all tools. A tool gives the host an image for any time. Times are in frames. The host finds a tool
// by three functions of its shared object, which have C linkage:
//
//     DK_Tool *createTOOLInstance(DevKit &);
//     const char *getClassID();
//     DK_ToolGUI *createGUIInstance(TOOL *);       optional: a tool may have no panel
class DK_Tool
{
  public:
    explicit DK_Tool(DevKit &kit) : kit(kit) {}
    DK_Tool(const DK_Tool &) = delete;
    DK_Tool &operator=(const DK_Tool &) = delete;
    virtual ~DK_Tool();

    virtual void copy(const DK_Tool *other); // copies the settings of a tool of the same class
    virtual void init();                     // called once, after the tool was made
    virtual const char *classID() const = 0;
    virtual int willChange(float t1, float t2); // 1: the images of the two times differ
    virtual int isAttachable() const;           // 1: other tools may use its image as an input
    virtual int isPackageable() const;          // 1: it may be saved in a package with other tools
    virtual DK_IRect2 defaultRect(float time);  // the rectangle of the whole image
    // Fills the image, whose rectangle may be a part of the whole image. Returns 2 if done, 0 if failed.
    virtual int render(float time, DK_Image &image, DK_IRect2 &rect) = 0;
    virtual std::string depthsFile() const; // of the last image; the host may move the file; empty: none
    virtual void write(FILE *project);      // writes its settings at the file's present position
    virtual void read(FILE *project);
    virtual void getFrameRange(int &start, int &end) const;
    virtual int getFrameStep() const; // from 1; 2: only every other frame of the range has an image

    // For hosts without panels: set() does what the user would do in the panel. Settings have the names that `write`
    // uses; "input" makes a leg for the named input, if there is none. Returns 0 if there is no such setting
    virtual int set(const char *setting, const char *value);
    // Why a setting has no effect at present; empty: it has one
    virtual std::string whyUseless(const char *setting) const;
    virtual int open(); // loads what the settings name, takes over its own settings; 0: something is missing
    virtual std::vector<std::string> inputNames() const; // values for "input"

    // For hosts that load settings with a newer version of the content: takes over its size
    virtual void followContent();

    // For hosts that keep images, and ask before settings are lost
    virtual std::vector<std::string> picturesInUse() const; // files used by the last image, except inputs
    virtual std::string chosen(); // a text that changes whenever the user changes a setting

    // ---- Inputs, called legs, in the order in which the tool made them ----

    using Source = std::function<DK_Image(float time)>;

    void createLeg(const char *name, DK_LegColour colour, int, int);
    void deleteAllLegs();
    unsigned numLegs() const { return static_cast<unsigned>(legs.size()); }
    const std::string &legName(unsigned leg) const { return legs.at(leg).name; }
    void connect(unsigned leg, Source source); // called by the host; no source: disconnects the leg
    int isConnected(unsigned leg) const;
    DK_Image getChildImage(float time, unsigned leg) const; // has no pixels if the leg isn't connected

    // ---- Between tools and the host ----

    float getGlobalScale() const { return kit.globalScale; }
    DK_IVector2 getCurrentCamera() const { return kit.camera; }
    void discardCachedResults() { discards++; }  // tells the host that images it kept are out of date
    void updateDuration() { durationUpdates++; } // tells the host to ask for the frame range again

    // The part of the frame that the user wants to see, in fractions of its size, from the lower left corner. Hosts
    // that show one picture request only this part
    struct Part {
        float left = 0, right = 1, bottom = 0, top = 1;
        bool operator==(const Part &) const = default;
    } wantedPart;

    int discards = 0, durationUpdates = 0; // counters that a host compares if it keeps images or ranges
    int begins = 0;                        // how often other content replaced all settings and inputs by its own
    int clears = 0; // how often the user deleted all inputs. Inputs missing without this may only be out of reach
    int loads = 0;  // how often content was loaded, which makes earlier messages about it obsolete

    // Running work, the innermost last; `done` from 0 to 1.
    struct Progress {
        std::string text;
        float done;
    };

    static void pushProgress(const char *text);
    static void updateProgress(float done);
    static void popProgress();
    static const std::vector<Progress> &progress();
    static void (*progressShown)(float done); // set by the host, called at each update; may be null
    static bool (*isUnwanted)();              // set by the host: true stops the present frame; null: never

  private:
    struct Leg {
        std::string name;
        DK_LegColour colour;
        Source source;
    };

    DevKit &kit;
    std::vector<Leg> legs;
};
