#pragma once

// Drawing into the main window, whatever is being drawn in it or elsewhere. When these end, all is as before.

// Screen coordinates for as long as it lives. What stays beside the views goes into both buffers, so that their redraws leave
// it; what lies below them only into the back one, as they do.
class OnMainWindow
{
  public:
    enum Buffers { BACK, FRONT, BOTH };

    explicit OnMainWindow(Buffers into = BOTH);
    ~OnMainWindow();
    OnMainWindow(const OnMainWindow &) = delete;

  private:
    int window, planes, colour, mask, font, buffers;
};

// The window alone, with the coordinates and buffers that it has
class InMainWindow
{
  public:
    InMainWindow();
    ~InMainWindow();
    InMainWindow(const InMainWindow &) = delete;

  private:
    int window, planes, mask, colour, font;
};

bool hasMainWindow(); // without a screen nothing is drawn
