#include <algorithm>
#include <atomic>
#include <chrono>
#include <deque>
#include <set>

#include "platform/gl/call.h"
#include "platform/gl/input.h"
#include "platform/gl/waiting.h"

// The queue of input and the present state of the devices.
namespace gl
{

using Entry = QueueEntry;

static bool isMouseButton(int device)
{
    return device == LEFTMOUSE || device == MIDDLEMOUSE || device == RIGHTMOUSE;
}

// What a source has reported: a position of the pointer, or an action of a button, a key or the wheel
struct Report {
    enum Kind { POINTER, BUTTON, WHEEL, CHARACTER } kind;
    int a, b; // x and y; the device and whether it is down; the direction of the wheel; the character

    bool endsDrag() const { return kind == BUTTON && !b && isMouseButton(a); }
};

static constexpr int64_t MOST_QUESTIONS = 10000000; // with more, a loop that never reads is endless

static struct Input {
    std::deque<Entry> posted, waiting; // `posted` has the entries of callers, which are read first
    std::set<int> queued{REDRAW};
    std::map<int, std::pair<int, int>> ties;
    std::deque<Report> later; // reports that the program hasn't reached yet
    std::set<int> down;
    int x = SCREEN_WIDTH / 2, y = SCREEN_HEIGHT / 2;
    int range[2][2] = {{0, SCREEN_WIDTH - 1}, {0, SCREEN_HEIGHT - 1}};
    int attached[2] = {MOUSEX, MOUSEY};
    int under = 0;                         // the window under the pointer
    int dragged = 0, grabX = 0, grabY = 0; // the window that is dragged by its title bar
    int64_t questions = 0;                 // queries since the last input
    int askedFor = 0; // x or y of the pointer, if the other one wasn't queried yet; else 0
    struct {
        bool isAhead = false; // the pointer has moved since the drag last read its position
        int questions = 0;    // whether the button is down, since the press or the last read of the position
        int waited = 0;       // queries of any kind since the last report was handled
        std::chrono::steady_clock::time_point since; // the time of the first of these queries
    } drag;
    short keyRepeat[2] = {20, 4}, mouseWarp[2] = {1, 1};
    int bell = 1;
} input;

void resetInput()
{
    input = Input();
}

void freePointer()
{
    input.range[0][0] = input.range[1][0] = 0;
    input.range[0][1] = screen().width - 1;
    input.range[1][1] = screen().height - 1;
}

// ---- What the sources report ----

static int valuator(int device)
{
    if (device == input.attached[0] || device == MOUSEX)
        return input.x;
    if (device == input.attached[1] || device == MOUSEY)
        return input.y;
    return 0;
}

static void addToQueue(int device, int value)
{
    if (input.queued.count(device))
        input.waiting.push_back({device, value});
}

static void movePointer(int x, int y)
{
    const int formerX = std::exchange(input.x, std::clamp(x, input.range[0][0], input.range[0][1]));
    const int formerY = std::exchange(input.y, std::clamp(y, input.range[1][0], input.range[1][1]));
    if (input.x != formerX)
        addToQueue(input.attached[0], input.x);
    if (input.y != formerY)
        addToQueue(input.attached[1], input.y);
    input.drag.isAhead |= input.x != formerX || input.y != formerY;

    if (Window *dragged = screen().find(input.dragged)) {
        dragged->x = input.x - input.grabX;
        dragged->y = input.y - input.grabY;
        screen().noteAllChanged();
    }

    const Window *window = windowAt(input.x, input.y);
    const int under = window ? window->number : 0;
    if (under != input.under) {
        input.under = under;
        addToQueue(INPUTCHANGE, under);
        cursorChanged();
    }
}

// Returns the topmost window whose title bar is under the pointer; null if another window covers the bar there.
static Window *titleAt(int x, int y)
{
    const std::vector<int> &order = screen().order;
    for (size_t i = order.size(); i > 0; i--) {
        Window *w = screen().find(order[i - 1]);
        if (!w || w->hidden || x < w->x || x >= w->x + w->width || y < w->y)
            continue;
        if (y < w->y + w->height)
            return nullptr;
        if (w->border && y < w->y + w->height + TITLE_HEIGHT)
            return w;
    }
    return nullptr;
}

static bool dragTitle(int device, bool down)
{
    if (device != LEFTMOUSE)
        return false;
    if (!down)
        return std::exchange(input.dragged, 0) != 0;

    const Window *window = titleAt(input.x, input.y);
    if (!window)
        return false;
    input.dragged = window->number;
    input.grabX = input.x - window->x;
    input.grabY = input.y - window->y;
    return true;
}

static void changeButton(int device, bool down)
{
    if (down)
        input.down.insert(device);
    else
        input.down.erase(device);
    if (down && isMouseButton(device))
        input.drag = {};
    if (dragTitle(device, down) || !input.queued.count(device))
        return;

    addToQueue(device, down);
    const auto tie = input.ties.find(device);
    if (tie == input.ties.end())
        return;
    for (int follower : {tie->second.first, tie->second.second})
        if (follower)
            input.waiting.push_back({follower, valuator(follower)});
}

static void handle(const Report &report)
{
    switch (report.kind) {
    case Report::POINTER:
        return movePointer(report.a, report.b);
    case Report::BUTTON:
        return changeButton(report.a, report.b);
    case Report::WHEEL:
        return addToQueue(report.a, 1);
    case Report::CHARACTER:
        return addToQueue(KEYBD, report.a);
    }
}

static void handleNext()
{
    const Report next = input.later.front();
    input.later.pop_front();
    input.drag.waited = 0;
    handle(next);
}

// A drag queries in turn whether the button is still down and where the pointer is. While the program is busy, many
// reports arrive in between, and the drag has to end where the button was released. So the release is reported only
// after the drag has read that position, and later events only after the drag is over. Loops that don't read the
// position, or that follow the pointer without a button, get their reports after a short wait.
static void handleDueReports()
{
    constexpr int A_DRAG_ENDS = 4;
    constexpr std::chrono::milliseconds NO_DRAG(300);
    if (input.later.empty())
        return;
    const auto now = std::chrono::steady_clock::now();
    if (++input.drag.waited == 1)
        input.drag.since = now;
    if (input.later.front().endsDrag()) {
        if (!input.drag.isAhead || input.drag.questions > 1 || now - input.drag.since > NO_DRAG)
            handleNext();
    } else if (input.drag.waited > A_DRAG_ENDS) {
        while (!input.later.empty() && !input.later.front().endsDrag())
            handleNext();
    }
}

static void fillQueue()
{
    while (queueEmpty() && !input.later.empty())
        handleNext();
}

void handleReports()
{
    while (!input.later.empty())
        handleNext();
}

static void addReport(const Report &report)
{
    input.questions = 0;
    if (input.later.empty() && !report.endsDrag())
        handle(report);
    else
        input.later.push_back(report);
}

void feedPointer(int x, int y)
{
    addReport({Report::POINTER, x, y});
}

void feedButton(int device, bool down)
{
    addReport({Report::BUTTON, device, down});
}

void feedWheel(int device)
{
    addReport({Report::WHEEL, device, 1});
}

void feedCharacter(int character)
{
    addReport({Report::CHARACTER, character, 0});
}

void feedWindow(int device, int value)
{
    input.questions = 0;
    addToQueue(device, value);
}

void postEntry(int device, int value)
{
    input.questions = 0;
    input.waiting.push_back({device, value});
}

void pointerPosition(int &x, int &y)
{
    x = input.x;
    y = input.y;
}

bool isDown(int device)
{
    return input.down.count(device);
}

bool anyMouseButton()
{
    return isDown(LEFTMOUSE) || isDown(MIDDLEMOUSE) || isDown(RIGHTMOUSE);
}

int firstDown()
{
    for (const int device : input.down)
        if (std::ranges::none_of(input.later, [device](const Report &report) {
                return report.kind == Report::BUTTON && report.a == device && !report.b;
            }))
            return device;
    return 0;
}

bool queueEmpty()
{
    return input.posted.empty() && input.waiting.empty();
}

// ---- The queue ----

void qdevice(int device)
{
    logCall(__func__, device);
    const auto lock = lockScreen();
    input.queued.insert(device);
}

void unqdevice(int device)
{
    logCall(__func__, device);
    const auto lock = lockScreen();
    input.queued.erase(device);
}

void tie(int button, int valuator1, int valuator2)
{
    logCall(__func__, button, valuator1, valuator2);
    const auto lock = lockScreen();
    if (valuator1 || valuator2)
        input.ties[button] = {valuator1, valuator2};
    else
        input.ties.erase(button);
}

void qenter(int device, int value)
{
    logCall(__func__, device, value);
    const auto lock = lockScreen();
    input.posted.push_back({device, value});
    wakeDisplay();
}

void qreset()
{
    logCall(__func__);
    const auto lock = lockScreen();
    handleReports();
    input.posted.clear();
    input.waiting.clear();
}

bool inputPossible()
{
    const auto lock = lockScreen();
    if (!queueEmpty() || !input.later.empty())
        return true;
    return scripted() ? !scriptOver() : displayConnected();
}

static std::atomic<bool> awaited = true;

bool inputAwaited()
{
    return awaited;
}

void drawlater(void (*draw)())
{
    thread().later = draw;
}

void catchUp()
{
    Thread &own = thread();
    if (own.later && !own.picking.buffer)
        std::exchange(own.later, nullptr)();
}

int qread(short *value)
{
    logCall(__func__);
    auto lock = lockScreen();
    fillQueue();
    if (queueEmpty()) {
        lock.unlock();
        catchUp();
        lock.lock();
    }
    showScreen();
    lookAtDisplay();
    for (fillQueue(); queueEmpty(); fillQueue()) {
        if (scripted() ? !takeStep() : !displayConnected())
            throw NoInput();
        awaited = true;
        if (!scripted())
            waitForDisplay(lock);
        awaited = false;
        showScreen();
    }

    std::deque<Entry> &from = input.posted.empty() ? input.waiting : input.posted;
    const Entry entry = from.front();
    from.pop_front();
    if (value)
        *value = static_cast<short>(entry.value);
    return entry.device;
}

// Every query begins with this. Long work queries between its parts whether the user wants to stop. A loop that only
// queries and never reads would run for ever if no input can come, so it is ended by NoInput.
static void beginQuery()
{
    input.askedFor = 0;
    showInPassing();
    lookAtDisplay();
    questionAsked();
    handleDueReports();
    if (++input.questions < MOST_QUESTIONS || (displayConnected() && !scripted()))
        return;
    for (const auto &[number, window] : screen().windows)
        if (window->onScreen) {
            input.questions = 0;
            throw NoInput();
        }
}

int qtest()
{
    logCall(__func__);
    const auto lock = lockScreen();
    beginQuery();
    fillQueue();
    if (queueEmpty())
        emptyAnswered();
    fillQueue();
    if (queueEmpty())
        return 0;
    return (input.posted.empty() ? input.waiting : input.posted).front().device;
}

std::vector<QueueEntry> waiting()
{
    const auto lock = lockScreen();
    std::vector<QueueEntry> all(input.posted.begin(), input.posted.end());
    all.insert(all.end(), input.waiting.begin(), input.waiting.end());
    return all;
}

int qcontrol(int command, int inCount, const short *in, int outCount, short *out)
{
    logCall(__func__, command);
    const auto lock = lockScreen();
    short *values = command == QC_GETKEYWARP || command == QC_SETKEYWARP       ? input.keyRepeat
                    : command == QC_GETMOUSEWARP || command == QC_SETMOUSEWARP ? input.mouseWarp
                                                                               : nullptr;
    const bool sets = command == QC_SETKEYWARP || command == QC_SETMOUSEWARP;
    if (!values || (sets ? inCount != 2 || !in : outCount != 2 || !out))
        return -1;
    if (sets)
        std::copy_n(in, 2, values);
    else
        std::copy_n(values, 2, out);
    return 0;
}

bool keysRepeat()
{
    return input.keyRepeat[0] || input.keyRepeat[1];
}

// ---- The present state ----

static void notePositionRead()
{
    pointerAsked();
    if (std::exchange(input.drag.questions, 0))
        input.drag.isAhead = false;
}

int getbutton(int device)
{
    logCall(__func__, device);
    const auto lock = lockScreen();
    beginQuery();
    if (isDown(device))
        downAsked();
    input.drag.questions += isDown(device) && isMouseButton(device);
    return isDown(device);
}

int getvaluator(int device)
{
    logCall(__func__, device);
    const auto lock = lockScreen();
    // Callers query x and y one after the other and mean one position. So the pointer doesn't move in between, or quick
    // strokes would get corners.
    const bool completesPosition = input.askedFor && input.askedFor != device;
    if (!completesPosition) {
        showInPassing();
        lookAtDisplay();
    }
    input.askedFor = completesPosition ? 0 : device;
    notePositionRead();
    return valuator(device);
}

void getdev(int count, const short *devices, short *values)
{
    logCall(__func__, count);
    const auto lock = lockScreen();
    beginQuery();
    if (std::any_of(devices, devices + count, [](short device) { return isDown(device); }))
        downAsked();
    for (int i = 0; i < count; i++) {
        const bool moves = devices[i] >= MOUSEX && devices[i] <= BPADY;
        values[i] = static_cast<short>(moves ? valuator(devices[i]) : isDown(devices[i]));
        input.drag.questions += !moves && values[i] && isMouseButton(devices[i]);
    }
    if (std::any_of(devices, devices + count,
                    [](short device) { return device >= MOUSEX && device <= BPADY; }))
        notePositionRead();
}

void setvaluator(int device, int value, int min, int max)
{
    logCall(__func__, device, value, min, max);
    const auto lock = lockScreen();
    const int axis = device == input.attached[0] || device == MOUSEX   ? 0
                     : device == input.attached[1] || device == MOUSEY ? 1
                                                                       : -1;
    if (axis < 0)
        return;
    const int last = (axis ? screen().height : screen().width) - 1;
    input.range[axis][0] = std::clamp(min, 0, last);
    input.range[axis][1] = std::clamp(max, input.range[axis][0], last);
    input.questions = 0;
    movePointer(axis ? input.x : value, axis ? value : input.y);
    movePointerOnDisplay(input.x, input.y);
}

void attachcursor(int valuator1, int valuator2)
{
    logCall(__func__, valuator1, valuator2);
    const auto lock = lockScreen();
    input.attached[0] = valuator1;
    input.attached[1] = valuator2;
}

void setbell(int loudness)
{
    logCall(__func__, loudness);
    const auto lock = lockScreen();
    input.bell = loudness;
}

void ringbell()
{
    logCall(__func__);
    const auto lock = lockScreen();
    if (input.bell)
        bellOnDisplay(input.bell);
}

} // namespace gl
