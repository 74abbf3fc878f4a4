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

// A question without lines is about the render that is running
struct vn_Question {
    std::initializer_list<const char *> buttons;    // two to four; one for a notice
    std::initializer_list<const char *> lines;      // three, or five for a notice
    bool returnCancels = false;                     // Return chooses the button that changes nothing
    const std::vector<std::string> *list = nullptr; // of a notice, below its line
    // A name that the user can type. `lines` then holds only a title, and the first button accepts the name
    vn_AskedName *name = nullptr;
};

struct vn_Message {
    const char *text;
    int kind;          // a VN_SEVERITY_ value
    float seconds = 0; // for the message that ends a render: how long it stands over the picture
};

// All that computing needs from the person in front of the program. This class itself is the user of programs without a
// screen: gets texts on standard error, cancels every question, never stops the work.
class vn_User
{
  public:
    virtual ~vn_User() = default;

    virtual int ask(const vn_Question &) { return -1; } // the number of the button, from 0; -1: cancelled
    virtual void tell(const vn_Message &);

    // Names the work and the part of it that is being done. part null: the work begins; work null: it is done. percent
    // below 0: unknown, and the work is done when the program waits for the user
    virtual void showProgress(const char *work, const char *part, float percent);
    virtual void showActivity() {} // the work goes on; cheap enough for inner loops

    // By Escape or one of these mouse buttons, which then have no other effect. Cheap enough for each line of a picture
    virtual bool wantsToStop(std::initializer_list<int> = {}) { return false; }

    // The scene has changed, as in each frame of a simulation. The user sees it when the program waits or asks
    // wantsToStop. With a number of seconds, the work waits so long for the user to see it, or to read the last message
    virtual void showScene(float = 0) {}

    // The pictures of a render, while they are made: the size and title of each, then parts of it. A part includes both
    // corners, and its pixels come from the bottom row up. title null: none
    virtual void openPicture(int, int, const char *) {}
    virtual void showPart(const VN_Irect &, const uint32_t *) {}
    virtual void closePicture(bool /*waits*/) {} // waits: returns when the user has seen the last one
};

vn_User &vn_user();                 // of this program
vn_User *vn_setUser(vn_User *user); // must live until the next call. Returns the former one
