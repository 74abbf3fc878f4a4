#pragma once

#include <string>

// How long the message field shows something. What was told stays to be read until the user's next press, so a refusal needs
// no pause: prompts (VN_SEVERITY_MODE) that come meanwhile wait for it. A blank status erases what is no more than a status.

// "..., please wait": on the screen at once, and gone when the user is waited for
void vn_statusWork(const char *text);

// Why a click did nothing, in the same words everywhere. Who needs a selection says "A joint must be selected."
void vn_statusNothingPicked(const char *what); // "joint"

void vn_statusSaved(const char *path); // the user's file is there

std::string vn_andMore(int cases); // of a fault, behind the first, which is named: " and 3 more", or nothing

void vn_statusUserGoesOn(); // by whoever reads the queue: a button or key was pressed
void vn_statusWorkDone();   // and before it waits
void vn_statusRedraw();     // the message field, as it is

// A part of some work: what it tells of itself goes with it, and what was told before is seen again.
class vn_WorkPart
{
  public:
    vn_WorkPart();
    ~vn_WorkPart();
    vn_WorkPart(const vn_WorkPart &) = delete;

  private:
    const std::string before;
};
