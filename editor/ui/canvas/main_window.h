#pragma once

// Objects for drawing into the main window at any time. At the end of their life they restore the former state of
// drawing.

// Sets screen coordinates. Parts beside the views are drawn into both buffers, so that redrawing the views doesn't
// remove them; parts inside views only into the back buffer, like the views.
class OnWholeScreen
{
  public:
    enum Buffers { BACK, FRONT, BOTH };

    explicit OnWholeScreen(Buffers into = BOTH);
    ~OnWholeScreen();
    OnWholeScreen(const OnWholeScreen &) = delete;

  private:
    int window, planes, colour, mask, font, buffers;
};

// Makes the main window current for drawing with the window's own coordinates and buffers
class InMainWindow
{
  public:
    InMainWindow();
    ~InMainWindow();
    InMainWindow(const InMainWindow &) = delete;

  private:
    int window, planes, mask, colour, font;
};

bool hasMainWindow(); // false: there is no screen, and nothing is drawn
