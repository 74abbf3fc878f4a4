#pragma once

#include <stdio.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/hostkit/geometry.h"
#include "platform/hostkit/image.h"

// What the host tells its tools. It may change at any time.
struct DevKit {
    float globalScale = 1;        // of all images: 0.5 for a quick look
    DK_IVector2 camera{720, 576}; // the size of the host's own frame
    int frameStart = 1, frameEnd = 100;
};

enum DK_LegColour : int { DK_LEG_PLAIN, DK_LEG_PICTURE = 4 };

// The base of all tools, which give the host an image for any time. Times are in frames. The host finds a tool
// by three functions of its shared object, without C++ names:
//
//     DK_Tool *createTOOLInstance(DevKit &);
//     const char *getClassID();
//     DK_ToolGUI *createGUIInstance(TOOL *);       a tool may have no panel
class DK_Tool
{
  public:
    explicit DK_Tool(DevKit &kit) : kit(kit) {}
    DK_Tool(const DK_Tool &) = delete;
    DK_Tool &operator=(const DK_Tool &) = delete;
    virtual ~DK_Tool();

    virtual void copy(const DK_Tool *other); // the settings of a tool of the same class
    virtual void init();                     // once, after it was made
    virtual const char *classID() const = 0;
    virtual int willChange(float t1, float t2); // 1: the two times have different images
    virtual int isAttachable() const;           // 1: other tools may take its image
    virtual int isPackageable() const;          // 1: it may be saved with others as one
    virtual DK_IRect2 defaultRect(float time);  // of the whole image
    // Fills the image, whose rectangle may be a part of the whole; 2 handled, 0 failed.
    virtual int render(float time, DK_Image &image, DK_IRect2 &rect) = 0;
    virtual std::string depthsFile() const; // of the last image, which the host may move; empty: it has none
    virtual void write(FILE *project);      // its settings, at the place of the file
    virtual void read(FILE *project);
    virtual void getFrameRange(int &start, int &end) const;
    virtual int getFrameStep() const; // from 1; 2: every other frame of the range

    // For a host without panels: what the user does there first. Settings have the names that `write` gives them;
    // "input" makes a leg for what the value names, if it has none. 0: none such
    virtual int set(const char *setting, const char *value);
    virtual std::string
    whyUseless(const char *setting) const; // as the others are now; empty: it matters to pictures
    virtual int open(); // loads what the settings name and takes its own settings over; 0: not all of it
    virtual std::vector<std::string> inputNames() const; // what "input" takes

    // For a host that keeps images, and asks before settings are lost
    virtual std::vector<std::string> picturesInUse() const; // files in its last image, beside its inputs
    virtual std::string chosen(); // a text that is another one whenever the user has changed a setting

    // ---- Inputs, called legs, in the order in which the tool made them ----

    using Source = std::function<DK_Image(float time)>;

    void createLeg(const char *name, DK_LegColour colour, int, int);
    void deleteAllLegs();
    unsigned numLegs() const { return static_cast<unsigned>(legs.size()); }
    const std::string &legName(unsigned leg) const { return legs.at(leg).name; }
    void connect(unsigned leg, Source source); // the host's; no source: not connected
    int isConnected(unsigned leg) const;
    DK_Image getChildImage(float time, unsigned leg) const; // no pixels when it isn't connected

    // ---- What tools ask and tell the host ----

    float getGlobalScale() const { return kit.globalScale; }
    DK_IVector2 getCurrentCamera() const { return kit.camera; }
    void discardCachedResults() { discards++; } // images that the host kept are out of date
    void updateDuration() { durations++; }      // ask for the frame range again

    // The part of the frame that the user wants to see, in fractions of its size, from the lower left. A host that
    // shows one picture asks for no more
    struct Part {
        float left = 0, right = 1, bottom = 0, top = 1;
        bool operator==(const Part &) const = default;
    } wantedPart;

    int discards = 0, durations = 0; // a host that keeps images or ranges compares these counts
    int begins = 0; // with other content, as the user wants it: its settings and inputs took the place of all others
    int clears = 0; // the user has deleted all inputs. Others may only miss what they lay on
    int loads = 0;  // of what its images show: what was told of the one before is of no interest then

    // Work under way, the innermost last; `done` from 0 to 1.
    struct Progress {
        std::string text;
        float done;
    };

    static void pushProgress(const char *text);
    static void updateProgress(float done);
    static void popProgress();
    static const std::vector<Progress> &progress();
    static void (*progressShown)(float done); // the host's, for each update; null: it doesn't care
    static bool (*isUnwanted)(); // the host's: true gives up the frame under way; null: all are wanted

  private:
    struct Leg {
        std::string name;
        DK_LegColour colour;
        Source source;
    };

    DevKit &kit;
    std::vector<Leg> legs;
};
