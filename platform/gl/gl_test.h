#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/gl/gl.h"

// What only tests use of the drawing layer: a script in place of a person, the calls made, and pictures of
// windows.
namespace gl
{

// One thing that a person does. Positions are on the screen.
struct Step {
    enum Kind { POINTER, PRESS, RELEASE, TYPE, POST, POLLS, AT_ONCE } kind;
    int a = 0, b = 0;
};
Step pointer(int x, int y);
Step press(int device); // mouse button or key
Step release(int device);
Step type(char character);        // key down, character, key up
Step post(int device, int value); // an entry of the queue as it is
Step polls(int questions);        // holds the next step back until so many questions were asked
Step atOnce(int steps); // so many follow without a question in between, as while the program is busy

// Starts a script in place of what was left of the last. The next step is taken by qread on an empty queue
// until an entry is there; by getbutton or getdev about a device that is down, once the pointer was read
// since the last step, else at the 16th such question; by qtest while a mouse button is down, at its second
// empty answer in a row. So a drag sees every position of the pointer. After the last step all is released.
void play(std::vector<Step> steps);
size_t stepsLeft();

// A person who looks before each move, in place of a script: when qread waits, `act` tells the next steps. It may read
// the program's records, but call nothing of this layer. While isThere() is false nobody answers.
struct Person {
    std::function<bool()> isThere;
    std::function<std::vector<Step>()> act;
};
void seat(Person person, std::vector<Step> first = {}); // which he does without a look

// The calls that this thread makes during the work, as "viewport(10, 109, 20, 69)".
std::vector<std::string> record(const std::function<void()> &work);

// Closes all windows, forgets all definitions, input and scripts: each test starts on a clean screen.
void resetAll();

// From now on nothing gets pixels: in a process that was just forked they take most of the time.
void leaveUnpainted();

// The whole screen in pixels of the display, of which there may be several for each of its own
Image displayed();

} // namespace gl
