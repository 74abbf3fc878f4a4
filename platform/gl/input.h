#pragma once

#include <cstdint>
#include <mutex>

// Connects the input queue with its sources: the display, or a test's script. Call everything under the layer's lock.
namespace gl
{

// ---- What a source reports ----

void feedPointer(int x, int y); // on the screen
void feedButton(int device, bool down);
void feedWheel(int device);
void feedCharacter(int character);
void feedWindow(int device, int value); // events of windows
void postEntry(int device, int value);  // also for devices that qdevice wasn't called for

void pointerPosition(int &x, int &y);
bool anyMouseButton();
bool isDown(int device);
int firstDown();      // a device that is down and has no release waiting, or 0
void handleReports(); // handles all reports at once, even if a drag hasn't caught up
bool queueEmpty();
bool keysRepeat(); // whether held keys repeat
void resetInput();
void freePointer(); // lets the pointer go anywhere on the screen

// ---- Keys: one table for all sources ----

struct Key {
    int device;
    char plain, shifted; // 0: no character
    uint16_t symbol;     // the display's symbol, if it differs from the plain character
};
const Key *keyOfDevice(int device);
const Key *keyOfSymbol(uint32_t symbol);
const Key *keyOfCharacter(char character);

// ---- The script ----

bool scripted(); // a script was started: nothing else feeds the queue
bool scriptOver();
void questionAsked(); // called by getbutton, getdev and qtest
void downAsked();     // called if the query is about a device that is down
void pointerAsked();
void emptyAnswered(); // called if qtest finds an empty queue
bool takeStep();      // false: no step is left
void resetScript();

void catchUp(); // calls the function given to drawlater. Not under the lock

// ---- The display ----

bool displayConnected();
void showScreen();    // connects if a window is visible and a display exists
void showInPassing(); // for frequent calls: shows at most every 30 ms
void lookAtDisplay(); // handles the display's events, at most once a millisecond
void waitForDisplay(std::unique_lock<std::mutex> &lock); // until an event arrives; unlocks during the wait
void wakeDisplay();                                      // ends waitForDisplay
void closeDisplay();
void cursorChanged();
void movePointerOnDisplay(int x, int y);
void bellOnDisplay(int loudness);

} // namespace gl
