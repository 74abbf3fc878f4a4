#pragma once

#include <vector>

// How large the screen is: SCREEN_WIDTH x SCREEN_HEIGHT, until a program asks for all that its display has.
namespace gl
{

// The screen is never smaller; small displays show a part of it.
enum : int { LEAST_WIDTH = 960, LEAST_HEIGHT = 700 };

enum : int { GD_XPMAX = 0 }; // the width, for getgdesc; GD_YPMAX is the height

// Before the first window is opened. The screen takes what the display has to give, or as much of it as `geometry`
// says ("1600x900+0+0"; null: everything). On displays of many lines each of its pixels covers several of theirs.
// False without a display: the screen stays as it is.
bool filldisplay(const char *geometry);
bool isgeometry(const char *text); // whether filldisplay understands it

// After REDRAW: the screen becomes as large as its window on the display now is, and may cover it with pixels of another size.
// True when that changed something; the program's windows stay where they are.
bool followdisplay();

std::vector<int> childwindows(int window); // for whoever makes that one larger or smaller

// What both come to; `detail` is the number of the display's pixels along the side of one of the screen's.
void screensize(int width, int height, int detail);

} // namespace gl
