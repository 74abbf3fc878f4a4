#pragma once

#include <chrono>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/panel.h"
#include "host/windows/file_states.h"
#include "host/windows/input_page.h"
#include "host/windows/picture_view.h"
#include "platform/hostkit/image.h"
#include "platform/hostkit/tool_gui.h"
#include "platform/viewkit/application.h"
#include "platform/viewkit/dialog.h"
#include "platform/viewkit/ticker.h"

class DK_TimeSplineCanvas;
class DK_Tool;
struct DevKit;

// A tool's panel and its picture, which follows every change. A frame is rendered when the user rests, and given up
// when he goes on meanwhile: no click waits for a picture that is out of date.
class Session
{
  public:
    Session(VkApp &app, DK_Tool &tool, DevKit &kit, DK_ToolGUI &panel, const PanelWork &work);
    Session(const Session &) = delete;
    Session &operator=(const Session &) = delete;
    ~Session();

    void run(); // until a window is closed

  private:
    struct Page {
        Widget frame, content; // the frame scrolls
        Dimension height;      // that the content needs
    };

    // A picture of a frame, with all that it was made from
    struct Rendered {
        int frame, settings; // these as the tool counted them
        FileStates files;
        std::shared_ptr<const DK_Image> picture; // null: none could be made
        std::string failure;                     // then the reason
        std::vector<std::string> lacks;          // sentences on what it doesn't show as it should
    };

    // An input's file may be gone, or just being written.
    struct Input {
        DK_Image picture; // as it could be read last
        std::string trouble;
    };

    // ---- Windows

    int createPanelWindow(); // its width
    Widget createSheet(Widget tabs, Widget sheets, const char *name, const char *title);
    void showSheet(Widget shown);
    void createPictureWindow();
    Widget createWindow(const char *name, const char *title);
    void placePicture(int panelWidth);
    void createFrameControls(Widget parent);
    void createFileControls(Widget parent);
    void fillPage(Widget frame, Widget content);
    static void fit(const Page &page);
    void say(const std::string &text, bool isComplaint = false);
    void insist(const std::string &text);   // stays for some seconds while frames follow each other
    void sayFrame(const std::string &text); // after that
    void complain(const std::string &text); // in red, in the dialog that is open, until the user has mended it
    void endComplaint();
    void showTroubles();       // of the scene and of the picture that is seen
    void close(Widget window); // unless the user wants to keep what he has changed
    std::string project();     // another text whenever there is something new to save

    // ---- The picture

    void lookForChanges();
    void takeChanges(); // of the tool's settings
    void readFrameRange();
    void showFrame(int frame);
    void fitCanvas(double largest = 2000); // it is only looked at
    void setScale(float scale);
    // Whether that is what the present frame, settings and files give: the one question for what is seen, kept or saved
    bool isPresent(const Rendered &rendered) const;
    bool isDue() const { return !seen || !isPresent(*seen); }
    std::shared_ptr<const Rendered> kept() const; // of the present frame, or null
    void renderInIdleTime();
    std::shared_ptr<const Rendered> render(); // null: given up
    std::vector<std::string> filesInUse() const;
    void keep(const std::shared_ptr<const Rendered> &rendered);
    void forgetFrames();
    void show(std::shared_ptr<const Rendered> rendered, const std::string &time = "");
    void showCanvas(const DK_TimeSplineCanvas *canvas); // null: rendered frames again

    // ---- What the user saves and connects

    std::string askForPlace(FileDialog &dialog, const char *title, const std::string &ending);
    void saveProject();
    void tellMissingPictures();
    void savePicture();
    void savePresentPicture(); // where the user wants it
    std::shared_ptr<const Rendered> inFullSize();
    void connectPictures();
    void choosePicture(size_t input);
    static std::string takeWarning(); // the last one that was told since; empty: none
    void addInputs();     // for all textures that the scene has
    void forgetInputs();  // that the tool no longer has
    void connectInputs(); // that have a picture from here
    bool hasLeg(const std::string &name) const;
    std::vector<std::string> waitingInputs() const; // sentences on those whose textures the scene lacks
    void connect(unsigned leg, const std::string &path);
    DK_Image readInput(const std::string &name, const std::string &path, int number); // of the frame
    std::string anyPictureOf(const std::string &path) const;
    std::vector<std::string> inputTroubles() const; // what can't be read now
    std::optional<std::string>
    pictureOf(unsigned leg) const; // of an input: the path, if it has one from here
    std::vector<std::string> inputLines() const;

    VkApp &app;
    DK_Tool &tool;
    DevKit &kit;
    DK_ToolGUI &panel;
    Job::Pairs &inputs;
    std::map<std::string, Input> inputFiles; // by path

    Widget panelWindow, pictureWindow, frameSlider, frameField, playToggle, status, troubles;
    FileDialog projectDialog{"projectFile"}, pictureDialog{"pictureFile"}, inputPictureDialog{"inputFile"};
    DialogT<InputPage> inputDialog{"inputs"};
    std::list<Page> pages;
    std::vector<std::pair<Widget, Widget>> sheets; // with the tab in front
    std::unique_ptr<PictureView> view;
    std::shared_ptr<const Rendered> seen;                  // in the window; one that has failed dims it
    std::map<int, std::shared_ptr<const Rendered>> frames; // to be seen again
    size_t frameBytes = 0;                                 // of these
    std::vector<std::string> messages; // of the tool, since the last frame that was rendered
    size_t told = 0;                   // of these
    std::vector<std::string> ofScene;  // told while it was loaded
    std::string shownTroubles;
    std::string frameLine;
    bool isFrameLineDue = false; // it waits until the user has read another one
    bool isComplaining = false;  // the line of status
    bool isGivenUp = false;      // the frame under way, or the last one

    int frame = 1, first = 1, last = 1;
    unsigned emptyInputs = 0;                                 // of the tool, when it was looked at last
    int discards = -1, durations = -1, loads, begins, clears; // of its images, at that time
    bool showsCanvas = false;
    const bool isSavedAfterwards;
    bool isClosing = false; // the user is being asked
    std::string saved;      // the project, as it was saved last

    struct Wish {
        std::string path;
        int frame, settings;
    };
    std::optional<Wish> toSave; // a picture that may still have to be rendered
    std::chrono::steady_clock::time_point start, readUntil;
    std::optional<Ticker> ticker;
    XtWorkProcId idleWork = 0;
};
