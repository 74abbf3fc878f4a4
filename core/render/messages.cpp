#include "core/render/messages.h"

#include <signal.h>
#include <stdio.h>
#include <sys/times.h>
#include <time.h>
#include <unistd.h>

#include <map>
#include <string>
#include <vector>

#include "core/channel/tablet.h"
#include "core/render/framestate.h"
#include "core/render/rencontrol.h"
#include "core/render/space_tree.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

char VN_renMessage[1024];

const char *vn_RenderStopped::what() const noexcept
{
    return "the render was stopped";
}

// ---- Texts on the screen

struct Colour {
    short red, green, blue;
};
static constexpr Colour alert = {255, 0, 0}, erased = {0, 0, 1};

static void drawText(const std::string &text, int x, Colour colour)
{
    gl::font(VN_irisf);
    gl::RGBcolor(colour.red, colour.green, colour.blue);
    gl::cmov2i(x, VN_screenRes == 1 ? 60 : 80);
    gl::charstr(text.c_str());
}

static int centred(const std::string &text)
{
    gl::font(VN_irisf);
    return (VN_xmaxscreen + 1 - gl::strwidth(text.c_str())) / 2;
}

// Draws over what is seen, whatever buffers the window has
class OverPicture
{
  public:
    OverPicture() : isDouble(gl::getdisplaymode() > 1)
    {
        if (!isDouble)
            return;
        gl::pushviewport();
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        gl::frontbuffer(1);
    }
    ~OverPicture()
    {
        if (!isDouble)
            return;
        gl::frontbuffer(0);
        gl::popviewport();
    }
    OverPicture(const OverPicture &) = delete;
    OverPicture &operator=(const OverPicture &) = delete;

  private:
    const bool isDouble;
};

static void keepMessage(const std::string &text)
{
    snprintf(VN_renMessage, sizeof VN_renMessage, "%s", text.c_str());
}

static void print(const std::string &text)
{
    printf("%s\n", text.c_str());
    fflush(stdout);
}

void vn_fatal(const char *text1, const char *text2, int seconds)
{
    const std::string text = std::string(text1) + text2;
    if (VN_standaloneRenderer) {
        print(text);
        if (VN_ren.output == VN_RENDER_TRACER)
            VN_statusDisplayMessageToFileOnly(text.c_str(), 3);
    } else {
        keepMessage(text);
        const OverPicture over;
        drawText(text, centred(text), alert);
        gl::gflush();
        VN_pause(float(seconds));
    }
    throw vn_RenderStopped();
}

void VN_warning(const char *text1, const char *text2, int seconds)
{
    const std::string text = std::string(text1) + text2;
    if (VN_standaloneRenderer)
        return print(text);

    if (VN_ren.renmode == 1)
        keepMessage(text);
    const OverPicture over;
    drawText(text, centred(text), alert);
    gl::gflush();
    VN_pause(float(seconds));
    drawText(text, centred(text), erased);
}

// ---- The user's stop

static bool isPressed(int button)
{
    return gl::getbutton(button) || VN_tabletButton == button;
}

// The next event, and then one of the two buttons that answer. True: the middle one.
static bool waitForAnswer()
{
    if (!gl::inputPossible())
        return true;

    short value;
    while (VN_tabletActive && !gl::qtest())
        VN_tabletGetData();
    gl::qread(&value);
    for (;;) {
        if (isPressed(gl::MIDDLEMOUSE))
            return true;
        if (isPressed(gl::LEFTMOUSE))
            return false;
        if (VN_tabletActive)
            VN_tabletGetData();
    }
}

static bool userStops(int useStatusLine)
{
    static const char question[] = "<middle mouse> to exit, <left mouse> to continue";
    if (useStatusLine) {
        VN_statusDisplayMessage(question, 0);
        const bool stops = waitForAnswer();
        if (!stops)
            VN_statusDisplayMessage("", 0);
        return stops;
    }

    const OverPicture over;
    const int x = (VN_xmaxscreen + 1) / 2 - 200;
    drawText(question, x, alert);
    const bool stops = waitForAnswer();
    if (!stops)
        drawText(question, x, erased);
    return stops;
}

int VN_voluntaryExit(int status, int useStatusLine)
{
    gl::qreset();
    if (VN_ren.renmode != 1) {
        if (!userStops(useStatusLine)) {
            short value;
            if (gl::qtest())
                gl::qread(&value);
            return 0;
        }
        keepMessage("Voluntary exit...");
    }

    if (status == 9)
        return 1;
    throw vn_RenderStopped();
}

int vn_renInterruptPoll()
{
    if (VN_standaloneRenderer)
        return 0;

    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    if (!isPressed(gl::MIDDLEMOUSE) && !gl::getbutton(gl::ESCKEY))
        return 0;

    VN_voluntaryExit(4, !VN_ren.dispfb);
    return 1;
}

// ---- Statistics

void VN_dtime(const char *label)
{
    static time_t before;
    static clock_t usedBefore;

    tms times_;
    times(&times_);
    const time_t now = time(nullptr);
    if (label && VN_ren.statfile) {
        const double seconds = double(times_.tms_utime - usedBefore) / double(sysconf(_SC_CLK_TCK));
        fprintf(VN_ren.statfile, "frame %d, %s: real %ld sec  CPU %1.2f sec\n", VN_ren.rcurfrm, label,
                long(now - before), seconds);
        fflush(VN_ren.statfile);
    }
    before = now;
    usedBefore = times_.tms_utime;
}

static double volume(const VN_Bound &box)
{
    return double(box.xMax - box.xMin) * double(box.yMax - box.yMin) * double(box.zMax - box.zMin);
}

struct TreeCounts {
    std::map<int, int> leavesByTriangles, leavesByDepth;
    double emptyVolume = 0;
};

static void countLeaf(const tree &leaf, const VN_Bound &box, TreeCounts *counts)
{
    int triangles = 0;
    for (const struct link *link = leaf.links; link; link = link->next)
        ++triangles;
    ++counts->leavesByTriangles[triangles];
    ++counts->leavesByDepth[leaf.level];
    if (triangles == 0)
        counts->emptyVolume += volume(box);
}

static TreeCounts countTree(const tree *root, const VN_Bound &scene)
{
    struct Node {
        const tree *node;
        VN_Bound box;
    };
    TreeCounts counts;
    std::vector<Node> open = {{root, scene}};
    while (!open.empty()) {
        const auto [node, box] = open.back();
        open.pop_back();
        if (!node)
            continue;
        if (node->kind < 1 || node->kind > 3) {
            countLeaf(*node, box, &counts);
            continue;
        }
        VN_Bound low = box, high = box;
        (node->kind == 1 ? low.xMax : node->kind == 2 ? low.yMax : low.zMax) = node->split;
        (node->kind == 1 ? high.xMin : node->kind == 2 ? high.yMin : high.zMin) = node->split;
        open.push_back({node->high, high});
        open.push_back({node->low, low});
    }
    return counts;
}

void vn_treestatus()
{
    FILE *file = VN_ren.statfile;
    if (!file || !VN_database.bspRoot)
        return;

    const VN_Bound &scene = VN_database.tracedBound;
    const TreeCounts counts = countTree(VN_database.bspRoot, scene);
    const double whole = volume(scene);

    fprintf(file, "\ntree statisics\n");
    for (auto [triangles, leaves] : counts.leavesByTriangles)
        fprintf(file, "%d triangles in %d leaves\n", triangles, leaves);
    fprintf(file, "\nempty leaves %f of total volume\n\n", whole > 0 ? counts.emptyVolume / whole : 0);
    for (auto [depth, leaves] : counts.leavesByDepth)
        fprintf(file, "depth %d: %d leaves\n", depth, leaves);
    fprintf(file, "\n");
    fflush(file);
}

// ---- Fatal signals of the interactive program

static void leaveInOrder(int number)
{
    signal(number, SIG_DFL);
    if (const VN_CrashFunction save = VN_emergencySaveFunc())
        save();
    raise(number);
}

void VN_signalInit(int mode)
{
    static int standing;
    if (mode != -1)
        standing = mode;
    if (VN_standaloneRenderer)
        return; // a host has its own

    signal(SIGQUIT, SIG_DFL);
    for (const int number : {SIGBUS, SIGSEGV, SIGFPE, SIGTERM})
        signal(number, standing == 0 ? leaveInOrder : SIG_DFL);
}
