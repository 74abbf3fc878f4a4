#pragma once

#include <stdint.h>

#include <initializer_list>
#include <string>
#include <vector>

struct VN_DbInfo;
struct VN_Irect;

// A name that the user may change. For a file in a database, the user can look at the other names in its chapter
struct vn_AskedName {
    std::string prefix, name;
    VN_DbInfo *db = nullptr;
    int chapter = -1;
};

struct vn_Question {
    std::initializer_list<const char *> buttons; // two to four; one for a notice
    std::initializer_list<const char *> lines;   // three, or five for a notice
    bool returnCancels = false;                  // Return chooses the button that changes nothing
    const std::vector<std::string> *list = nullptr; // of a notice, below its line
    vn_AskedName *name = nullptr; // is typed, below a title in place of the lines; 0: changed
};

struct vn_Message {
    const char *text;
    int kind; // a VN_SEVERITY_ value
};

// All that computing needs from the person in front of the program. This class itself is the user of programs without a
// screen: sees nothing, cancels every question, never stops the work.
class vn_User
{
  public:
    virtual ~vn_User() = default;

    virtual int ask(const vn_Question &) { return -1; } // the number of the button, from 0; -1: cancelled
    virtual void tell(const vn_Message &) {}

    // Names the work and the part of it that is being done; percent below 0: unknown. work null: all is done
    virtual void showProgress(const char *, const char *, float) {}
    virtual bool wantsToStop() { return false; } // cheap enough for inner loops
    virtual void showScene() {}                  // a frame of a simulation, while it runs

    // The picture of a render, while it is made: its size, then parts of it. A part includes both corners, and its
    // pixels come from the bottom row up
    virtual void openPicture(int, int) {}
    virtual void showPart(const VN_Irect &, const uint32_t *) {}
    virtual void closePicture() {} // returns when the user has seen it
};

vn_User &vn_user();             // of this program
void vn_setUser(vn_User *user); // null: a program without a screen. Must live until the next call
