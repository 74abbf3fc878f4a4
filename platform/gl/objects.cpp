/*
 * Records calls into numbered objects and plays them back. Between makeobj() and closeobj() the
 * commands belong to the thread; closeobj() moves them into the screen's table, where other
 * threads find them under the lock. callobj() and mapw() fetch a list with commandsOf() and run it
 * through callCommands(). The thread's `watched` flag has to follow its log and its open object,
 * so it is set anew wherever one of these changes.
 */
#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Objects: recorded calls that can be repeated.
namespace gl
{

using Commands = std::shared_ptr<const std::vector<Command>>;

int genobj()
{
    logCall(__func__);
    const auto lock = lockScreen();
    auto &objects = screen().objects;
    // One above the highest number in use: after 1, 2 and 7 comes 8. The empty entry made below
    // reserves it, so the next call gets another.
    const int number = objects.empty() ? 1 : objects.rbegin()->first + 1;
    objects[number] = std::make_shared<std::vector<Command>>();
    return number;
}

void makeobj(int object)
{
    logCall(__func__, object);
    Thread &own = thread();
    if (own.object)
        wrongUse("an object is made while another is open");
    // An object still open is given up here: its commands are cleared without being stored.
    own.object = object;
    own.commands.clear();
    own.watched = own.log || own.object;
}

void closeobj()
{
    logCall(__func__);
    Thread &own = thread();
    if (!own.object)
        return wrongUse("closeobj without a makeobj");
    {
        const auto lock = lockScreen();
        // Puts a new list in place of the old one instead of changing it, so a call that is still
        // running the old list isn't disturbed.
        screen().objects[own.object] = std::make_shared<std::vector<Command>>(std::move(own.commands));
    }
    own.object = 0;
    own.commands.clear();
    own.watched = own.log;
}

static Commands commandsOf(int object)
{
    // The lock is held for the search alone. The shared pointer keeps the list alive afterwards,
    // even if one of its own commands deletes the object.
    const auto lock = lockScreen();
    const auto entry = screen().objects.find(object);
    return entry == screen().objects.end() ? nullptr : entry->second;
}

// Makes the calls as if the program made them; a test's log shows only the call of the object.
static void callCommands(const Commands &commands)
{
    Thread &own = thread();
    if (!commands)
        return wrongUse("an object that does not exist is called");
    // Counts how deep calls are nested on this thread, which also ends a circle of several
    // objects.
    if (own.calls >= 100)
        return wrongUse("an object calls itself");

    own.calls++;
    std::vector<std::string> *log = std::exchange(own.log, nullptr);
    own.watched = false;
    for (const Command &command : *commands)
        command();
    own.log = log;
    own.watched = own.log || own.object;
    own.calls--;
}

void callobj(int object)
{
    if (!recorded<callobj>(__func__, object))
        callCommands(commandsOf(object));
}

void delobj(int object)
{
    logCall(__func__, object);
    const auto lock = lockScreen();
    screen().objects.erase(object);
}

// Calls the object on a temporary canvas, then uses the canvas's matrices and viewport.
void mapw(int object, int x, int y, float *x1, float *y1, float *z1, float *x2, float *y2, float *z2)
{
    logCall(__func__, object, x, y);
    // These stay 0 if there is no window or the matrix can't be inverted.
    for (float *value : {x1, y1, z1, x2, y2, z2})
        *value = 0;
    int width, height, before;
    {
        const LockedWindow window;
        if (!window)
            return;
        width = window->width;
        height = window->height;
        before = window->number;
    }

    // Taken away before canvas(), so that none of the helper calls down to winset() reaches the
    // log.
    std::vector<std::string> *log = std::exchange(thread().log, nullptr);
    const int temporary = canvas(width, height);
    callCommands(commandsOf(object));
    {
        const LockedWindow window;
        Matrix inverse;
        const Matrix view = window ? window->stack.back() : IDENTITY;
        if (window && invert(window->viewing ? view * window->projection : view, inverse)) {
            const Box &v = window->viewport;
            // Takes the centre of the pixel to -1..1: in a viewport of 100 columns from 0, x = 49
            // gives 49.5 * 2 / 100 - 1 = -0.01.
            const float nx = (static_cast<float>(x - v.left) + 0.5f) * 2 / static_cast<float>(v.width()) - 1;
            const float ny =
                (static_cast<float>(y - v.bottom) + 0.5f) * 2 / static_cast<float>(v.height()) - 1;
            const Point nearPoint = Point{nx, ny, -1, 1} * inverse, farPoint = Point{nx, ny, 1, 1} * inverse;
            *x1 = nearPoint.x / nearPoint.w;
            *y1 = nearPoint.y / nearPoint.w;
            *z1 = nearPoint.z / nearPoint.w;
            *x2 = farPoint.x / farPoint.w;
            *y2 = farPoint.y / farPoint.w;
            *z2 = farPoint.z / farPoint.w;
        }
    }
    winclose(temporary);
    winset(before);
    thread().log = log;
}

} // namespace gl
