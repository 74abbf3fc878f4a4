#pragma once

#include <chrono>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/job.h"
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
    Session(VkApp &app, DK_Tool &tool, DevKit &kit, DK_ToolGUI &panel, Job::Pairs &inputs);
    Session(const Session &) = delete;
    Session &operator=(const Session &) = delete;
    ~Session();

    void run(); // until a window is closed

  private:
    struct Page {
        Widget frame, content; // the frame scrolls
        Dimension height;      // that the content needs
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
    void say(const std::string &text);
    void insist(const std::string &text);   // stays for some seconds while frames follow each other
    void sayFrame(const std::string &text); // unless the user still reads that

    // ---- The picture

    void lookForChanges();
    void takeChanges(); // of the tool's settings
    void readFrameRange();
    void showFrame(int frame);
    void fitCanvas();
    void setScale(float scale);
    bool renderInIdleTime(); // true: done
    void renderFrame();
    void forgetFrames();                                       // the current one is out of date
    void keepFrame();                                          // that is seen
    void showPicture(std::shared_ptr<const DK_Image> picture); // of the current frame
    void showCanvas(const DK_TimeSplineCanvas *canvas); // null: rendered frames again

    // ---- What the user saves and connects

    std::string askForPlace(FileDialog &dialog, const char *title, const std::string &ending);
    void saveProject();
    void savePicture();
    void connectPictures();
    void choosePicture(size_t input);
    void forgetDeletedInputs();
    void connectKnownInputs();
    void connect(unsigned leg, const std::string &path);
    std::optional<std::string>
    pictureOf(unsigned leg) const; // of an input: the path, if it has one from here
    std::vector<std::string> inputLines() const;

    VkApp &app;
    DK_Tool &tool;
    DevKit &kit;
    DK_ToolGUI &panel;
    Job::Pairs &inputs;

    Widget panelWindow, pictureWindow, frameSlider, frameField, playToggle, status;
    FileDialog projectDialog{"projectFile"}, pictureDialog{"pictureFile"}, inputPictureDialog{"inputFile"};
    DialogT<InputPage> inputDialog{"inputs"};
    std::list<Page> pages;
    std::vector<std::pair<Widget, Widget>> sheets; // with the tab in front
    std::unique_ptr<PictureView> view;
    std::shared_ptr<const DK_Image> seen;                  // in the window
    std::map<int, std::shared_ptr<const DK_Image>> frames; // rendered with the present settings
    size_t frameBytes = 0;                                 // of these
    std::vector<std::string> messages; // of the tool, since the last frame that was rendered
    size_t told = 0;                   // of these
    bool isGivenUp = false;            // the frame under way, or the last one

    int frame = 1, first = 1, last = 1;
    unsigned legs = 0;                 // of the tool, when it was looked at last
    int discards = -1, durations = -1; // of its images, at that time
    bool outdated = false, showsCanvas = false;
    std::chrono::steady_clock::time_point start, readUntil;
    std::optional<Ticker> ticker;
    XtWorkProcId work = 0;
};
