#pragma once

#include <stdint.h>

struct __VN_Grafport;
struct VN_Event;

// A scroll bar in a view. It calls its owner back when it is moved.

struct __VN_Scrollbar {
    __VN_Grafport *grafport;
    int32_t x, y; // upper left corner
    int32_t length, vertical;
    uint32_t total, visible, position, page, stepLeft, stepMiddle, stepRight;
    int32_t firstDelay, repeatDelay; // ticks
    void *userData;
    void (*callback)(__VN_Scrollbar *, void *, int position);
    int32_t pressedPart;
};

using VN_ScrollbarFunc = void (*)(__VN_Scrollbar *bar, void *userData, int position);

// Returns a new scroll bar, which the caller frees
__VN_Scrollbar *VN_scrollbarCreate(__VN_Grafport *view, int x, int y, int length, int vertical, int total,
                                   int visible, int position, int page, int left, int middle, int right,
                                   void *userData, VN_ScrollbarFunc callback);

// notify 1: calls the callback after a change
void VN_scrollbarSetUnits(__VN_Scrollbar *bar, int total, int visible, int position, int page, int notify);
void VN_scrollbarSetSlider(__VN_Scrollbar *bar, int position, int notify); // clamps the position

// The step of an arrow for each mouse button
void VN_scrollbarSetIncrements(__VN_Scrollbar *bar, int left, int middle, int right);
// Repeat times for a held button, in milliseconds; = 250, 50
void VN_scrollbarSetDelays(__VN_Scrollbar *bar, int first, int repeat);
void VN_scrollbarSetPos(__VN_Scrollbar *bar, int x, int y, int length); // redraws
void VN_scrollbarSetUserData(__VN_Scrollbar *bar, void *userData);
void VN_scrollbarSetCallback(__VN_Scrollbar *bar, VN_ScrollbarFunc callback);
void VN_scrollbarMoveLeft(__VN_Scrollbar *bar, int units, int notify);
void VN_scrollbarMoveRight(__VN_Scrollbar *bar, int units, int notify);
void VN_scrollbarMoveUp(__VN_Scrollbar *bar, int units, int notify);
void VN_scrollbarMoveDown(__VN_Scrollbar *bar, int units, int notify);
void VN_scrollbarPageLeft(__VN_Scrollbar *bar, int notify);
void VN_scrollbarPageRight(__VN_Scrollbar *bar, int notify);
void VN_scrollbarPageUp(__VN_Scrollbar *bar, int notify);
void VN_scrollbarPageDown(__VN_Scrollbar *bar, int notify);
int VN_scrollbarIsVertical(__VN_Scrollbar *bar);
void VN_scrollbarDraw(__VN_Scrollbar *bar, int front);
void VN_scrollbarHandleEvent(__VN_Scrollbar *bar, VN_Event *event); // handles a press until the release
