#pragma once

#include <vector>

// The size of the screen: SCREEN_WIDTH x SCREEN_HEIGHT, until a program asks for the size of its display.
namespace gl
{

// The screen is never smaller than this; small displays show only a part of it.
enum : int { LEAST_WIDTH = 960, LEAST_HEIGHT = 700 };

enum : int { GD_XPMAX = 0 }; // the width, for getgdesc; GD_YPMAX is the height

// Call before the first window is opened. The screen takes all of the display that is free, or the part that `geometry`
// asks for ("1600x900+0+0"; null: everything). On displays with many lines, each screen pixel covers several display
// pixels. Returns false without a display: the screen stays as it is.
bool filldisplay(const char *geometry);
bool isgeometry(const char *text); // whether filldisplay accepts it

// Call after REDRAW: adapts the screen to the new size of its window on the display; the size of screen pixels may
// change too. Returns true if anything changed. The program's windows stay where they are.
bool followdisplay();

std::vector<int> childwindows(int window); // the children, for callers that resize the window

// Sets the size of the screen, as filldisplay and followdisplay do; `detail`: display pixels along the side of a screen
// pixel.
void screensize(int width, int height, int detail);

} // namespace gl
