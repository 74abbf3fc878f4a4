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

// A tool's panel and its picture, which is updated after each change. Frames are rendered while the user does nothing.
// Input that may change something cancels the render (DK_Tool::isUnwanted), so that no click has to wait; scrolling
// doesn't (VkApp::userGoesOn).
//
// Rendered frames are kept with the state of the settings and files that they show. Session::isUpToDate compares these
// states, to decide whether a kept frame can be shown or saved, and whether the visible one is outdated.
class Session
{
  public:
    Session(VkApp &app, DK_Tool &tool, DevKit &kit, DK_ToolGUI &panel, const PanelWork &work);
    Session(const Session &) = delete;
    Session &operator=(const Session &) = delete;
    ~Session();

    void run(); // returns when a window is closed

  private:
    struct Page {
        Widget frame, content; // the frame has the scroll bar
        Dimension height;      // needed by the content
    };

    // The picture of a frame, with the state from which it was rendered
    struct Rendered {
        int frame, settings; // settings: DK_Tool::discards at that time
        FileStates files;
        std::shared_ptr<const DK_Image> picture; // null: the frame couldn't be rendered
        std::string failure;                     // why there is no picture
        std::vector<std::string> lacks;          // sentences on what the picture doesn't show correctly
    };

    // The file of an input. It can be missing or incomplete at any time.
    struct Input {
        DK_Image picture; // the last one that could be read
        std::string trouble;
    };

    // ---- Windows

    int createPanelWindow(); // returns the window's width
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
    void insist(const std::string &text);   // shows it for some seconds, even if frames follow each other
    void sayFrame(const std::string &text); // shown after such a message
    void complain(const std::string &text); // in red, in an open dialog if there is one, until corrected
    void endComplaint();
    void showTroubles();       // of the scene and the shown picture
    void close(Widget window); // asks first if there are unsaved changes
    std::string project();     // a text that differs whenever there is something to save

    // ---- The picture

    void lookForChanges();
    void takeChanges(); // of the tool's settings
    void readFrameRange();
    void showFrame(int frame);
    void fitCanvas(double largest = 2000); // `largest` limits the size for display
    void setScale(float scale);
    // Returns whether the picture matches the current frame, settings and files. Everything that is shown, kept or
    // saved is checked by this.
    bool isUpToDate(const Rendered &rendered) const;
    bool isDue() const { return !displayed || !isUpToDate(*displayed); }
    std::shared_ptr<const Rendered> kept() const; // the kept picture of the current frame, or null
    void renderInIdleTime();
    std::shared_ptr<const Rendered> render(); // null: cancelled
    std::vector<std::string> filesInUse() const;
    void keep(const std::shared_ptr<const Rendered> &rendered);
    void forgetFrames();
    void show(std::shared_ptr<const Rendered> rendered, const std::string &time = "");
    void showCanvas(const DK_TimeSplineCanvas *canvas); // null: shows rendered frames again

    // ---- Saving, and connecting inputs

    std::string askForPlace(FileDialog &dialog, const char *title, const std::string &ending);
    void saveProject();
    void tellMissingPictures();
    void savePicture();
    void saveCurrentPicture(); // to the path that the user has chosen
    std::shared_ptr<const Rendered> inFullSize();
    void chooseInputPictures();
    void choosePicture(size_t input);
    static std::string takeWarning(); // the last warning since the previous call, or ""
    void addInputs();                 // for all textures in the scene
    void forgetInputs();              // those that the tool no longer has
    void connectInputs();             // those with a picture that was chosen here
    bool hasLeg(const std::string &name) const;
    std::vector<std::string> waitingInputs() const; // sentences on inputs whose textures are missing
    void connect(unsigned leg, const std::string &path);
    DK_Image readInput(const std::string &name, const std::string &path, int number); // number: of the frame
    std::string anyPictureOf(const std::string &path) const;
    std::vector<std::string> inputTroubles() const; // sentences on files that can't be read
    // Path of an input's picture, if it was chosen here
    std::optional<std::string> pictureOf(unsigned leg) const;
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
    std::vector<std::pair<Widget, Widget>> sheets; // tab, sheet
    std::unique_ptr<PictureView> view;
    std::shared_ptr<const Rendered> displayed;             // shown in the window; dimmed if it has failed
    std::map<int, std::shared_ptr<const Rendered>> frames; // kept to be shown again
    size_t frameBytes = 0;                                 // memory of these frames
    std::vector<std::string> messages;                     // of the tool, since the last render
    size_t nbTold = 0;                                     // number of messages that were shown
    std::vector<std::string> sceneTroubles;                // messages from the loading of the scene
    std::string shownTroubles;
    std::string frameLine;
    bool isFrameLineDue = false; // it waits for the end of another message
    bool isComplaining = false;  // the status line shows an error
    bool isGivenUp = false;      // the current or the last render was cancelled

    int frame = 1, first = 1, last = 1;
    unsigned emptyInputs = 0;                                       // unconnected inputs at the last check
    int discards = -1, durationUpdates = -1, loads, begins, clears; // counters of the tool at the last check
    bool showsCanvas = false;
    const bool isSavedAfterwards;
    bool isClosing = false; // the user is being asked whether to save
    std::string saved;      // content of the project when it was last saved

    struct Wish {
        std::string path;
        int frame, settings;
    };
    std::optional<Wish> toSave; // a picture to save as soon as it is rendered
    std::chrono::steady_clock::time_point start, readUntil;
    std::optional<Ticker> ticker;
    XtWorkProcId idleWork = 0;
};
