#pragma once

#include <exception>

// Work of a command that may take long. While one of these lives, the status line tells of it and the cursor turns, and
// Escape gives the work up: loops ask vn_isGivenUp() and leave, however little is done, with a scene that is whole. Once the
// command has ended, the module's client takes back what it did.
//
//     const vn_LongWork work("Clipping the selection");
//     for (__VN_GrafNode *node : nodes) {
//         if (vn_isGivenUp())
//             break;
//         clip(node);
//     }
class vn_LongWork
{
  public:
    explicit vn_LongWork(const char *what);
    ~vn_LongWork();
    vn_LongWork(const vn_LongWork &) = delete;
};

bool vn_isGivenUp();   // false outside of such work, and on other threads. Cheap: mostly it only looks at the clock
bool vn_wasGivenUp();  // since the last time that somebody asked: for who ends the command

// The same for the depths of a computation, out of which only an exception leads
struct vn_GivenUp : std::exception {
};
void vn_leaveIfGivenUp();
