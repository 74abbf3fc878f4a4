#pragma once

#include <string>

#include "core/system/progress.h"

struct vn_Message;

// The message field of the status area. It shows a message until the user's next key or button press, so errors need no
// pause. Prompts (VN_SEVERITY_MODE) that come meanwhile appear after it. A blank text erases plain status texts only.
// What the program is working on (vn_statusWork) is shown at once, until the program waits for the user.

// Says why a click did nothing, always in the same words. Commands that need a selection say "A joint must be
// selected."
void vn_statusNothingPicked(const char *what); // "joint"

void vn_statusSaved(const char *path); // tells that the user's file has been written

void vn_statusNoteInput();  // call this when a button or key press is read from the queue
void vn_statusWorkDone();   // call this before the program waits for the user
void vn_statusRedraw();     // draws the message field again

void vn_statusShow(const vn_Message &message);
void vn_statusShowWork(const char *text);

// For a part of some work: its messages disappear at its end, and the message shown before comes back.
class vn_TemporaryWorkText
{
  public:
    vn_TemporaryWorkText();
    ~vn_TemporaryWorkText();
    vn_TemporaryWorkText(const vn_TemporaryWorkText &) = delete;

  private:
    const std::string before;
};
