/*
 * Runs two windows, one with the tool's panel and one with the picture. A ticker calls
 * lookForChanges(), which compares the tool's counters with their last values and, if a picture is
 * due, queues a work procedure. That renders when no events are waiting, keeps the result for its
 * frame and shows it; later visits to the frame use it again while settings and files are the
 * same. Callbacks of the host kit reach the session through a static pointer, so there is one
 * session at a time. Errors of the renderer are collected behind a lock and become troubles shown
 * below the picture.
 */
#include "host/windows/session.h"

#include <Xm/Protocols.h>
#include <Xm/Scale.h>
#include <Xm/ScrolledW.h>

#include <algorithm>
#include <mutex>
#include <utility>

#include "core/matter/picture_path.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/user.h"
#include "host/frame.h"
#include "host/pictures.h"
#include "platform/hostkit/canvas.h"
#include "platform/hostkit/message.h"
#include "platform/hostkit/tool.h"
#include "platform/viewkit/help.h"
#include "platform/viewkit/widgets.h"

using Clock = std::chrono::steady_clock;

static Session *session; // for callbacks of the host kit, which are plain functions

static double secondsSince(Clock::time_point start)
{
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// While a mouse button is held, most controls haven't changed a setting yet.
static bool isButtonDown()
{
    Window root, child;
    int x, y, windowX, windowY;
    unsigned mask = 0;
    XQueryPointer(theApplication->display, DefaultRootWindow(theApplication->display), &root, &child, &x, &y,
                  &windowX, &windowY, &mask);
    return mask & (Button1Mask | Button2Mask | Button3Mask);
}

// ---- Messages of the renderer

static std::mutex heardGuard;
static std::vector<std::string> newMessages; // errors since the last takeNewMessages()
static std::string heardWarning;             // the last warning since takeWarning()
// Set by render() while the tool works; tell() drops messages on missing pictures at other times.
static bool isRendering;

static class : public vn_User
{
  public:
    vn_User *former; // also gets the messages

  private:
    void tell(const vn_Message &message) override
    {
        if (!isRendering && vn_isMissingPictureMessage(message.text))
            return; // an input can replace it; renders report missing pictures themselves
        if (message.kind == VN_SEVERITY_ERROR) {
            const std::lock_guard lock(heardGuard);
            newMessages.push_back(VN_utf8FromLatin(message.text));
        } else if (message.kind == VN_SEVERITY_WARNING) {
            const std::lock_guard lock(heardGuard);
            heardWarning = VN_utf8FromLatin(message.text);
        }
        former->tell(message);
    }
} user;

static std::vector<std::string> takeNewMessages()
{
    const std::lock_guard lock(heardGuard);
    return std::exchange(newMessages, {});
}

std::string Session::takeWarning()
{
    const std::lock_guard lock(heardGuard);
    return std::exchange(heardWarning, {});
}

// ---- Windows

struct Size {
    Dimension width, height;

    explicit Size(Widget widget) { XtVaGetValues(widget, XmNwidth, &width, XmNheight, &height, nullptr); }
};

Session::Session(VkApp &app, DK_Tool &tool, DevKit &kit, DK_ToolGUI &panel, const PanelWork &work)
    : app(app), tool(tool), kit(kit), panel(panel), inputs(work.inputs), sceneTroubles(work.troubles),
      loads(tool.loads), begins(tool.begins), clears(tool.clears), isSavedAfterwards(work.isSavedAfterwards)
{
    // Set first, as the callbacks below use it without a check.
    session = this;
    vk::tellFailure = [](const std::string &reason) { session->complain(reason); };
    vk::tellMended = [] { session->endComplaint(); };
    DK_MessageBase::recorder = &messages;
    DK_TimeSplineCanvas::changed = [](const DK_TimeSplineCanvas *canvas) { session->showCanvas(canvas); };
    // The answer is also kept in isGivenUp, by which render() tells a render that was broken off
    // from one that gave no picture.
    DK_Tool::isUnwanted = [] { return session->isGivenUp = session->app.userGoesOn(); };
    user.former = vn_setUser(&user);
    DK_Tool::progressShown = [](float done) {
        constexpr double shortRender = 0.3;
        // Short renders leave the status line alone, so that it doesn't flicker while frames are
        // played.
        if (secondsSince(session->start) < shortRender)
            return;
        session->sayFrame("Rendering frame " + std::to_string(session->frame) + ": " +
                          std::to_string(static_cast<int>(100 * done)) + " %");
        // Draws the label now, as control is still in the render and not in the event loop.
        XmUpdateDisplay(session->status);
    };

    // Made before the panel, as the callbacks above write to its status line and its view.
    createPictureWindow();
    const int panelWidth = createPanelWindow();
    for (auto &[texture, picture] : inputs)
        texture = VN_latinFromUtf8(texture);
    addInputs();
    readFrameRange();
    showFrame(first);
    placePicture(panelWidth);
    constexpr int pause = 40; // milliseconds
    ticker.emplace(app.context, pause, [this] { lookForChanges(); });
    // Comes last, so that what the steps above set up doesn't count as a change by the user.
    saved = project();
}

Session::~Session()
{
    if (idleWork)
        XtRemoveWorkProc(idleWork);
    ticker.reset();
    for (unsigned leg = 0; leg < tool.numLegs(); leg++)
        tool.connect(leg, nullptr); // they refer to this session
    // Comes before the widgets go, as its destructor still asks its widget for the display.
    view.reset();
    XtDestroyWidget(panelWindow);
    XtDestroyWidget(pictureWindow);
    DK_Tool::progressShown = nullptr;
    DK_Tool::isUnwanted = nullptr;
    vn_setUser(user.former);
    DK_TimeSplineCanvas::changed = nullptr;
    DK_MessageBase::recorder = nullptr;
    vk::tellFailure = nullptr;
    vk::tellMended = nullptr;
    session = nullptr;
}

Widget Session::createWindow(const char *name, const char *title)
{
    const Widget window = XtVaCreatePopupShell(name, topLevelShellWidgetClass, app.shell, XmNtitle, title,
                                               XmNiconName, title, // task bars show it
                                               XmNdeleteResponse, XmDO_NOTHING, nullptr);
    // The toolkit itself does nothing on this request (XmDO_NOTHING), so that close() can ask
    // first.
    XmAddWMProtocolCallback(
        window, XInternAtom(app.display, "WM_DELETE_WINDOW", False),
        [](Widget closed, XtPointer self, XtPointer) {
            vk::attempt([=] { static_cast<Session *>(self)->close(closed); });
        },
        this);
    return window;
}

void Session::close(Widget window)
{
    // Ignores another request to close while the question is open.
    if (isClosing)
        return;
    const TemporaryValue asking(isClosing, true);
    // Both steps come before the question, which depends on toSave, `saved` and project().
    takeChanges();
    vk::takeTyped(panelWindow);
    const char *const question =
        toSave ? "A picture is still to be rendered before it can be saved. Close all the same?"
        : !isSavedAfterwards && project() != saved
            ? "What you have changed isn't saved. \"Save Project...\" would keep it. Close all the same?"
            : nullptr;
    if (!question || confirm(question, "Close", window))
        app.quit();
}

// Fits the content of a page into its frame, beside the scroll bar if there is one. The size is computed from the page
// alone: the room that the toolkit offers depends on the content in turn, and would never settle.
void Session::fit(const Page &page)
{
    Widget bar;
    Dimension shadow, spacing;
    XtVaGetValues(page.frame, XmNverticalScrollBar, &bar, XmNshadowThickness, &shadow, XmNspacing, &spacing,
                  nullptr);
    const Size frame(page.frame);
    const int height = frame.height - 2 * shadow;
    // With shadows of 2 and a frame 600 high, 596 are left. Content of 900 needs the scroll bar,
    // so a bar of 15 and a spacing of 4 take 23 from the width.
    const int beside = page.height > height ? Size(bar).width + 2 * spacing : 0;
    XtVaSetValues(page.content, XmNwidth, std::max(frame.width - 2 * shadow - beside, 1), XmNheight,
                  std::max<int>(height, page.height), nullptr);
}

void Session::fillPage(Widget frame, Widget content)
{
    // The height is measured once, here, since fit() changes that of the widget. The handler below
    // keeps the address of the page, so `pages` has to be a container that doesn't move its
    // elements when it grows.
    pages.push_back({frame, content, Size(content).height});
    XtVaSetValues(content, XmNresizeWidth, False, nullptr); // otherwise columns shrink to fit their texts
    XtAddEventHandler(
        frame, StructureNotifyMask, False,
        [](Widget, XtPointer page, XEvent *event, Boolean *) {
            if (event->type == ConfigureNotify)
                fit(*static_cast<Page *>(page));
        },
        &pages.back());
    fit(pages.back());
}

// Makes the window large enough for the content of a page, if the screen has room. Widgets only know their size once
// they are realized. Returns the window's width, which the window manager may set later.
static int fitWindow(Widget window, Widget page, Widget content)
{
    constexpr int border = 10, scrollBar = 30;
    const Size wanted(content), around(window), now(page);
    const int room = HeightOfScreen(XtScreen(window)) * 9 / 10;
    // The difference of `around` and `now` is what the window needs beside the page. Content of
    // 700 in a page of 440 and a window of 500 gives 700 + 10 + 60 = 770. If that is more than
    // nine tenths of the screen, the height is cut and the width gets room for a scroll bar.
    const int height = wanted.height + border + around.height - now.height;
    const int width = wanted.width + (height > room ? scrollBar : border) + around.width - now.width;
    XtVaSetValues(window, XmNwidth, width, XmNheight, std::min(height, room), XmNminWidth, width,
                  XmNminHeight, 200, nullptr); // narrower fields would show a single digit
    return width;
}

Widget Session::createSheet(Widget tabs, Widget sheets, const char *name, const char *title)
{
    const Widget sheet =
        XtVaCreateWidget(name, xmScrolledWindowWidgetClass, sheets, XmNscrollingPolicy, XmAUTOMATIC,
                         XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment, XmATTACH_FORM,
                         XmNleftAttachment, XmATTACH_FORM, XmNrightAttachment, XmATTACH_FORM, nullptr);
    const std::string tab = name + std::string("Tab");
    this->sheets.push_back({vk::tab(tabs, tab.c_str(), title, [this, sheet] { showSheet(sheet); }), sheet});
    return sheet;
}

// Hidden sheets stay in the layout, so that they follow the window's size.
void Session::showSheet(Widget shown)
{
    for (const auto &[tab, sheet] : sheets) {
        vk::setOn(tab, sheet == shown);
        XtSetMappedWhenManaged(sheet, sheet == shown);
    }
}

int Session::createPanelWindow()
{
    panelWindow = createWindow("panelWindow", "Lumacast");
    const Widget page = vk::page(panelWindow, "page");
    const Widget tabs = vk::row(page, "tabs"), sheets = vk::form(page, "sheets");
    vk::stack({tabs, sheets}, /*grows=*/1);
    const Widget settings = createSheet(tabs, sheets, "settings", "Settings"),
                 textures = createSheet(tabs, sheets, "textures", "Textures");
    const Widget main = panel.create(settings, nullptr), extra = panel.createExtraTabs(1, tabs, textures);
    vk::manage(page);
    // Without extra tabs, the sheet for textures stays empty, so there is nothing to choose
    // between.
    if (!extra)
        XtUnmanageChild(tabs);
    showSheet(settings);
    XtPopup(panelWindow, XtGrabNone);
    // Measures the natural size of `main`, so it has to run before fillPage(), which stretches the
    // content to its frame. The widgets are realized since XtPopup().
    const int width = fitWindow(panelWindow, settings, main);

    fillPage(settings, main);
    if (extra)
        fillPage(textures, extra);
    return width;
}

void Session::createPictureWindow()
{
    pictureWindow = createWindow("pictureWindow", "Picture");
    const Widget page = vk::form(pictureWindow, "page");
    view = std::make_unique<PictureView>(page);
    const Widget controls = vk::page(page, "controls");
    const Widget frames = vk::form(controls, "frames"), files = vk::row(controls, "files");
    createFrameControls(frames);
    createFileControls(files);
    vk::stack({frames, files}, /*grows=*/0);
    status = vk::label(page, "status", "Loading");
    troubles = vk::label(page, "troubles", "");
    for (const Widget line : {status, troubles})
        XtVaSetValues(line, XmNrecomputeSize, False, nullptr);
    XtVaSetValues(troubles, XmNheight, 1, nullptr);
    say("Loading"); // reserves the lines of later texts, so that no control moves under the pointer
    vk::stack({view->area, troubles, controls, status},
              /*grows=*/0); // troubles don't move the controls, either
    vk::manage(page);
}

// Places the picture window next to the panel, in the room that is left on the screen.
void Session::placePicture(int panelWidth)
{
    constexpr int gap = 10, least = 400, most = 720;
    const int left = panelWidth + gap;
    // On a screen 1024 wide with a panel of 500, 1024 - 510 - 10 = 504 are left, and the picture
    // gets 504 x 378. Less than 400 isn't used, even if the window then reaches beyond the
    // screen's edge.
    const int width = std::clamp(WidthOfScreen(XtScreen(pictureWindow)) - left - gap, least, most);
    XtVaSetValues(view->area, XmNwidth, width, XmNheight, width * 3 / 4, nullptr);
    XtVaSetValues(pictureWindow, XmNx, left, XmNy, 0, XmNminWidth, least, XmNminHeight, 200, nullptr);
    XtPopup(pictureWindow, XtGrabNone);
}

void Session::createFrameControls(Widget parent)
{
    // Has no action of its own: lookForChanges() reads its state and moves on to the next frame.
    playToggle = vk::toggle(parent, "play", "Play", "Shows one frame after the other", [] {});
    frameSlider = XtVaCreateManagedWidget("frameSlider", xmScaleWidgetClass, parent, XmNorientation,
                                          XmHORIZONTAL, XmNminimum, -100000, XmNmaximum, 100000, nullptr);
    vk::setHelp(frameSlider, "Shows another frame");
    frameField = vk::textField(parent, "frame", 5, "The frame that is shown", [this] {
        const std::optional<int> typed = vk::wholeNumber(frameField);
        const bool exists = typed && *typed >= first && *typed <= last;
        if (exists)
            showFrame(*typed);
        else
            complain("There are frames " + std::to_string(first) + " to " + std::to_string(last));
        return exists;
    });
    const auto slide = [this] {
        int chosen;
        XmScaleGetValue(frameSlider, &chosen);
        showFrame(chosen);
    };
    vk::on(frameSlider, XmNdragCallback, slide);
    vk::on(frameSlider, XmNvalueChangedCallback, slide);

    const Widget size = vk::optionMenu(parent, "size",
                                       {{"full", "Full Size", [this] { setScale(1); }},
                                        {"half", "Half Size", [this] { setScale(0.5f); }},
                                        {"quarter", "Quarter Size", [this] { setScale(0.25f); }}});
    vk::setHelp(size, "Smaller pictures are rendered sooner; saved ones are always whole");
    vk::layOutRow({playToggle, frameSlider, frameField, size}, /*grows=*/1);
    XtVaSetValues(frameSlider, XmNbottomOffset, 8, nullptr); // aligns it with the other controls
}

void Session::createFileControls(Widget parent)
{
    vk::button(parent, "inputPictures", "Inputs...", "Pictures of your own on textures of the scene",
               [this] { chooseInputPictures(); });
    vk::button(parent, "savePicture", "Save Picture...", "Writes the picture as a PNG file",
               [this] { savePicture(); });
    vk::button(parent, "saveProject", "Save Project...", "Keeps all settings, for `lumahost --project`",
               [this] { saveProject(); });
}

// Only the first line is shown, as messages of the tool can end with an empty one.
void Session::say(const std::string &text, bool isComplaint)
{
    if (std::exchange(isComplaining, isComplaint) != isComplaint) {
        Pixel colour;
        XtVaGetValues(isComplaint ? troubles : XtParent(status), XmNforeground, &colour, nullptr);
        XtVaSetValues(status, XmNforeground, colour, nullptr);
    }
    constexpr int lines = 2; // fixed, so that the buttons above never move
    vk::setWrapped(status, text.substr(0, text.find('\n')), lines);
}

void Session::insist(const std::string &text)
{
    // For three seconds, sayFrame() holds back its texts, so that this one can be read.
    readUntil = Clock::now() + std::chrono::seconds(3);
    say(text);
}

void Session::complain(const std::string &text)
{
    // If a dialog takes the text, the status line stays as it is.
    if (VkGenericDialog::complain(text.substr(0, text.find('\n'))))
        return;
    readUntil = Clock::now() + std::chrono::seconds(3);
    say(text, /*isComplaint=*/true);
}

void Session::endComplaint()
{
    VkGenericDialog::complain("");
    if (!isComplaining)
        return;
    // Lets sayFrame() write at once. It gets a copy, since it assigns its argument to frameLine.
    readUntil = {};
    sayFrame(std::string(frameLine));
}

void Session::sayFrame(const std::string &text)
{
    // Kept even if it can't be shown yet: lookForChanges() tries again until readUntil has passed.
    frameLine = text;
    isFrameLineDue = Clock::now() < readUntil;
    if (!isFrameLineDue)
        say(frameLine);
}

void Session::showTroubles()
{
    std::vector<std::string> all = sceneTroubles, waiting = waitingInputs();
    all.insert(all.end(), waiting.begin(), waiting.end());
    if (displayed && !displayed->failure.empty())
        all.push_back(displayed->failure);
    if (displayed)
        all.insert(all.end(), displayed->lacks.begin(), displayed->lacks.end());

    // With 6 troubles, 4 are shown, then "And 2 more".
    constexpr size_t most = 4;
    std::string lines;
    for (size_t i = 0; i < std::min(all.size(), most); i++)
        lines += all[i].substr(0, all[i].find('\n')) + "\n";
    if (all.size() > most)
        lines += "And " + std::to_string(all.size() - most) + " more";
    if (std::exchange(shownTroubles, lines) != lines)
        vk::setWrapped(troubles, lines);
}

void Session::run()
{
    while (app.isRunning())
        app.handleEvent();
}

// ---- The picture

// The tool counts its changes; compares the counters with those of the last call.
void Session::takeChanges()
{
    // exchange() stores the tool's count and returns the former one, so a change is handled once.
    if (std::exchange(durationUpdates, tool.durationUpdates) != tool.durationUpdates)
        readFrameRange();
    // Both counts are taken before the condition. Inside it, || would skip the second one if the
    // first had changed, and the next call would see that change again.
    const bool isAnother = std::exchange(begins, tool.begins) != tool.begins,
               isCleared = std::exchange(clears, tool.clears) != tool.clears;
    if (isAnother || isCleared) {
        forgetInputs();
        showTroubles();
    }
    // Comes after forgetInputs(), which would otherwise drop what addInputs() has just added for
    // the new scene.
    if (std::exchange(loads, tool.loads) != tool.loads) {
        sceneTroubles = takeNewMessages();
        addInputs();
        showTroubles();
    }
    if (std::exchange(discards, tool.discards) != tool.discards) {
        forgetFrames();
        const DK_IVector2 former = panel.getCanvasSize();
        fitCanvas();
        if (showsCanvas && panel.getCanvasSize() != former)
            displayed.reset(); // the panel can have drawn it already, but in the former size
        isGivenUp = false;
    }
    // Comes after the steps above, so that a new start isn't taken for unsaved work. Changes after
    // this point make close() ask.
    if (isAnother)
        saved = project();
}

void Session::lookForChanges()
{
    takeChanges();

    // nbTold counts the messages that are already known; of several new ones, the last is shown.
    if (messages.size() > nbTold)
        complain(messages.back());
    const bool due = isDue();
    if (!due) // otherwise the messages can explain why nothing can be rendered
        messages.clear();
    nbTold = messages.size();
    connectInputs();
    unsigned nbEmpty = 0;
    for (unsigned leg = 0; leg < tool.numLegs(); leg++)
        nbEmpty += !tool.isConnected(leg);
    // Hints when the number of empty inputs grows, say from 1 to 2, but not when it shrinks or
    // stays.
    if (nbEmpty > std::exchange(emptyInputs, nbEmpty))
        insist("\"Inputs...\" gives the new input its picture");
    // Restores the number after an invalid one, once the user has left the field.
    vk::setText(frameField, std::to_string(frame));
    if (isFrameLineDue)
        sayFrame(std::string(frameLine));

    // Goes on once the current frame is no longer due, so playing waits for slow renders. After
    // the last frame comes the first.
    if (!due && vk::isOn(playToggle))
        showFrame(frame < last ? frame + 1 : first);
    if (due && showsCanvas)
        panel.update();
    const bool isClick = isGivenUp && isButtonDown(); // wait for its effect before rendering again
    // Asked again, as showFrame() and panel.update() above can change the answer. A nonzero
    // idleWork means that a render is already queued. Xt runs the procedure when no events are
    // waiting, so controls react first.
    if ((isDue() || toSave) && !idleWork && !isClick)
        idleWork = XtAppAddWorkProc(
            app.context,
            [](XtPointer self) -> Boolean {
                vk::attempt([self] { static_cast<Session *>(self)->renderInIdleTime(); });
                return true; // removes the work procedure
            },
            this);
}

void Session::readFrameRange()
{
    tool.getFrameRange(first, last);
    // A reversed range becomes the single frame `first`.
    last = std::max(first, last);
    const int shown = std::clamp(frame, first, last);
    const int jump = std::max((last - first) / 10, 1); // for a click beside the slider's knob
    // A scale needs a maximum above its minimum, so a single frame 5 gets the range 5 to 6 and an
    // insensitive slider.
    XtVaSetValues(frameSlider, XmNminimum, first, XmNmaximum, std::max(last, first + 1), XmNvalue, shown,
                  XmNscaleMultiple, jump, nullptr);
    XtSetSensitive(frameSlider, last > first);
    if (frame != shown)
        showFrame(shown);
}

void Session::showFrame(int chosen)
{
    // Not checked here: callers pass a number from first to last.
    frame = chosen;
    XmScaleSetValue(frameSlider, frame);
    vk::setText(frameField, std::to_string(frame));
    panel.setFrameNumber(static_cast<float>(frame));
    if (showsCanvas || !kept()) // for a kept frame, the update would only write the inputs' pictures again
        panel.update();
    isGivenUp = false;
}

// Gives the preview the shape of the frame.
void Session::fitCanvas(double largest)
{
    const DK_IVector2 size = tool.defaultRect(static_cast<float>(frame)).max; // also updates the tool's scale
    // Never enlarges: with `largest` 480, a frame of 1920 x 1080 gets 480 x 270, and one of 320 x
    // 240 stays as it is. The 1 prevents a division by zero.
    const double scale = std::min(1.0, largest / std::max({size.x, size.y, 1}));
    panel.setCanvasSize(
        {std::max(static_cast<int>(size.x * scale), 1), std::max(static_cast<int>(size.y * scale), 1)});
}

void Session::setScale(float scale)
{
    kit.globalScale = scale;
    tool.discardCachedResults();
}

bool Session::isUpToDate(const Rendered &rendered) const
{
    // The files come last, as checking them asks the disk about each one.
    return rendered.frame == frame && rendered.settings == tool.discards && rendered.files.isUnchanged();
}

std::shared_ptr<const Session::Rendered> Session::kept() const
{
    const auto known = frames.find(frame);
    // An outdated entry stays in the map until keep() or forgetFrames() removes it.
    return known != frames.end() && isUpToDate(*known->second) ? known->second : nullptr;
}

void Session::renderInIdleTime()
{
    // Cleared first, as Xt removes the procedure after this call. If something below throws,
    // lookForChanges() can still queue another.
    idleWork = 0;
    takeChanges();
    isGivenUp = false;
    if (isDue() && !showsCanvas) {
        if (const auto known = kept()) {
            show(known);
        } else if (const auto rendered = render()) {
            keep(rendered);
            char time[30];
            snprintf(time, sizeof time, ", in %.2f s", secondsSince(start));
            show(rendered, time);
        }
    }
    // A picture isn't saved while a newer one is due.
    if (toSave && !isDue())
        saveCurrentPicture();
}

std::vector<std::string> Session::filesInUse() const
{
    std::vector<std::string> files = tool.picturesInUse();
    for (const auto &[name, path] : inputs)
        files.push_back(pictureOfFrame(path, frame));
    return files;
}

std::shared_ptr<const Session::Rendered> Session::render()
{
    vk::hideHelp(pictureWindow);
    // Takes the count before the render, so that a setting changed meanwhile makes the result
    // outdated.
    const auto made = std::make_shared<Rendered>(Rendered{frame, tool.discards, {}, {}, {}, {}});
    const FileStates before(filesInUse()); // taken before the render, as a file can change meanwhile
    const size_t formerMessages = messages.size();
    // Drops earlier errors, so that the call after the render returns those of this one.
    takeNewMessages();
    start = Clock::now();
    // Exceptions end up as the failure's text, so a render that fails is kept and shown like
    // others.
    try {
        const TemporaryValue rendering(isRendering, true);
        const DK_IRect2 fullRect = tool.defaultRect(static_cast<float>(frame));
        checkSize(fullRect.width(), fullRect.height());
        DK_Image picture = renderFrame(tool, static_cast<float>(frame));
        // Without a picture, a render that the user has interrupted returns null, so nothing is
        // kept and the former picture stays.
        if (picture.isFilled())
            made->picture = std::make_shared<DK_Image>(std::move(picture));
        else if (isGivenUp)
            return nullptr;
    } catch (const std::exception &failure) {
        made->failure = failure.what();
    }
    isGivenUp = false;
    // Lists the files again, since the render can have added some. Those known before keep their
    // earlier state, so that a change during the render is noticed at the next isUpToDate().
    made->files = FileStates(filesInUse(), before);

    std::vector<std::string> &lacks = made->lacks;
    // Messages from this render become its troubles, and nbTold keeps lookForChanges() from
    // complaining about them once more.
    lacks.assign(messages.begin() + static_cast<ptrdiff_t>(formerMessages), messages.end());
    nbTold = messages.size();
    for (const std::string &sentence : takeNewMessages())
        if (std::find(lacks.begin(), lacks.end(), sentence) == lacks.end())
            lacks.push_back(sentence);
    const std::vector<std::string> ofInputs = inputTroubles();
    lacks.insert(lacks.end(), ofInputs.begin(), ofInputs.end());
    // No picture and no new reason: an earlier message is the best explanation left.
    if (!made->picture && made->failure.empty() && lacks.empty() && !messages.empty())
        made->failure = messages.back();
    return made;
}

void Session::forgetFrames()
{
    frames.clear();
    frameBytes = 0;
}

static size_t bytesOf(const std::shared_ptr<const DK_Image> &picture)
{
    // Computed as size_t, since the product could exceed an int. A frame of 1920 x 1080 takes
    // 8294400 bytes, so keep() has room for 129 of them.
    return picture ? size_t(picture->getRect().width()) * picture->getRect().height() * sizeof(uint32_t) : 0;
}

// If there is no room left, the first frames are kept: "Play" shows them first again.
void Session::keep(const std::shared_ptr<const Rendered> &rendered)
{
    constexpr size_t most = size_t{1} << 30;
    // Makes an empty entry if there is none, so it has to be erased again if the picture doesn't
    // fit.
    std::shared_ptr<const Rendered> &slot = frames[rendered->frame];
    // The new picture replaces the one of the same frame, which no longer counts.
    if (slot)
        frameBytes -= bytesOf(slot->picture);
    const size_t bytes = bytesOf(rendered->picture);
    if (frameBytes + bytes > most) {
        frames.erase(rendered->frame);
        return;
    }
    slot = rendered;
    frameBytes += bytes;
}

void Session::show(std::shared_ptr<const Rendered> rendered, const std::string &time)
{
    // Shares the result, which thus outlives forgetFrames() while it is on display.
    displayed = std::move(rendered);
    if (displayed->picture) {
        const DK_IRect2 &rect = displayed->picture->getRect();
        const uint32_t *pixels = displayed->picture->getDataPtr();
        // Copies the pixels, so the view doesn't depend on the result. The rows must follow each
        // other without gaps.
        view->show(rect.width(), rect.height(), {pixels, pixels + size_t(rect.width()) * rect.height()});
        sayFrame((showsCanvas ? "Preview of frame " : "Frame ") + std::to_string(frame) + " of " +
                 std::to_string(first) + " to " + std::to_string(last) + ", " + std::to_string(rect.width()) +
                 " x " + std::to_string(rect.height()) + " pixels" + time);
    } else {
        view->dim();
        sayFrame("Frame " + std::to_string(frame) + " could not be rendered");
    }
    showTroubles();
}

void Session::showCanvas(const DK_TimeSplineCanvas *canvas)
{
    // Set before show(), which chooses its words by it.
    showsCanvas = canvas != nullptr;
    if (!canvas) {
        // Without a canvas, its preview no longer counts as displayed, so that the frame can be
        // rendered.
        displayed.reset();
        return;
    }

    const gl::Image image = canvas->picture();
    DK_Image picture({{0, 0}, {image.width, image.height}});
    for (int y = 0; y < image.height; y++)
        for (int x = 0; x < image.width; x++)
            picture.getLine(y)[x] = image.at(x, y) | 0xff000000; // opaque, also in saved files
    // Goes straight to show() and not to keep(), so that a preview isn't taken for a rendered
    // frame later.
    show(std::make_shared<Rendered>(Rendered{frame,
                                             tool.discards,
                                             FileStates(filesInUse()),
                                             std::make_shared<DK_Image>(std::move(picture)),
                                             {},
                                             inputTroubles()}));
}
