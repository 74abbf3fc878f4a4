#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/gl/gl.h"

// Test helpers of the drawing layer: scripted input, a log of the calls, and pictures of windows.
namespace gl
{

// One action of the user. Positions are on the screen.
struct Step {
    enum Kind { POINTER, PRESS, RELEASE, TYPE, POST, POLLS, AT_ONCE } kind;
    int a = 0, b = 0; // the arguments of the function below that made the step
};
Step pointer(int x, int y);
Step press(int device); // a mouse button or a key
Step release(int device);
Step type(char character);        // presses and releases the key of a character
Step post(int device, int value); // puts an entry into the queue
Step polls(int questions);        // delays the next step by this many queries
Step atOnce(int steps); // takes this many steps without a query in between, as if the program were busy

// Starts a script, which replaces the rest of the last one. The next step is taken
// - by qread while the queue is empty;
// - by getbutton or getdev on a device that is down, once the pointer was read since the last step, or at the 16th try;
// - by qtest while a mouse button is down, at its second empty answer in a row.
// So a drag sees every position of the pointer. After the last step all devices are released.
void play(std::vector<Step> steps);
size_t stepsLeft();

// A simulated user instead of a script: when qread waits, `act` looks at the program and returns the next steps. It may
// read the program's records, but of this layer it may only call checksumOfPart. While isThere() is false, there is no
// input.
struct Person {
    std::function<bool()> isThere;
    std::function<std::vector<Step>()> act;
};
void simulateUser(Person person, std::vector<Step> first = {}); // `first`: steps taken before `act` is called

// Returns the calls that this thread makes during `work`, such as "viewport(10, 109, 20, 69)".
std::vector<std::string> record(const std::function<void()> &work);

// Closes all windows and forgets all definitions, input and scripts, so that each test starts with a clean screen.
void resetAll();

// Windows get no pixels from now on: in a forked process, allocating them takes most of the time.
void leaveUnpainted();

// The whole screen in display pixels, of which each screen pixel may cover several
Image displayed();
uint32_t checksum(const Image &image);
uint32_t checksumOfPart(int x1, int y1, int x2, int y2); // of the screen, as Person::act sees it

} // namespace gl
