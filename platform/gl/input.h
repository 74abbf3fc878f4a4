#pragma once

#include <cstdint>
#include <mutex>

// Between the queue and its sources, a display or a test's script. All under the lock of the layer.
namespace gl
{

// ---- What a source reports ----

void feedPointer(int x, int y); // on the screen
void feedButton(int device, bool down);
void feedWheel(int device);
void feedCharacter(int character);
void feedWindow(int device, int value); // window events
void postEntry(int device, int value);  // as it is, whether or not its device is queued

void pointerPlace(int &x, int &y);
bool anyMouseButton();
bool isDown(int device);
int firstDown();    // a device that is down, and of whose release nothing is known yet, or 0
void takeReports(); // at once, whatever a drag has seen of them
bool queueEmpty();
bool keysRepeat(); // while they are held
void resetInput();
void freePointer(); // may go everywhere on the screen

// ---- Keys: one table for all sources ----

struct Key {
    int device;
    char plain, shifted; // 0: no character
    uint16_t symbol;     // of the display, where it isn't the plain character
};
const Key *keyOfDevice(int device);
const Key *keyOfSymbol(uint32_t symbol);
const Key *keyOfCharacter(char character);

// ---- The script ----

bool scripted(); // a script was played: nothing else feeds the queue
bool scriptOver();
void questionAsked(); // one of getbutton, getdev, qtest
void downAsked();     // it was about a device that is down
void pointerAsked();
void emptyAnswered(); // by qtest
bool takeStep();      // false: none is left
void resetScript();

void catchUp(); // with what drawlater was told. Not under the lock

// ---- The display ----

bool displayConnected();
void showScreen();    // connects when a window is to be seen and a display is there
void showInPassing(); // for who asks again and again: at most every 30 ms
void lookAtDisplay(); // takes in what happened there, at most once a millisecond
void waitForDisplay(std::unique_lock<std::mutex> &lock); // until something happens there; lets go meanwhile
void wakeDisplay();                                      // ends the wait
void closeDisplay();
void cursorChanged();
void movePointerOnDisplay(int x, int y);
void bellOnDisplay(int loudness);

} // namespace gl
