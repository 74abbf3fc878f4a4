#pragma once

#include <exception>
#include <stdint.h>

// Work of a command that may take long. While one of these lives, the status line tells of it and the cursor turns, and
// Escape gives the work up: loops call vn_leaveIfGivenUp(), and the module's client, where that ends, takes back what the
// command did.
//
//     const vn_LongWork work("Ordering the polygons");
//     for (__VN_GrafNode *node : nodes)
//         order(node);
//
// So whoever asks, or calls what asks, owns what it has made (vn_MeshPtr and its kin), and changes the scene only once
// nothing will ask any more, or after it has saved what it changes for the undo history.
class vn_LongWork
{
  public:
    explicit vn_LongWork(const char *what);
    ~vn_LongWork();
    vn_LongWork(const vn_LongWork &) = delete;
};

// What is begun while one lives isn't left: an object is evaluated, or it isn't
class vn_FinishedWork
{
  public:
    vn_FinishedWork();
    ~vn_FinishedWork();
    vn_FinishedWork(const vn_FinishedWork &) = delete;
};

struct vn_GivenUp : std::exception {
};

// Nothing happens outside of such work, as in renders and the scene API, or on other threads. Cheap: mostly it only looks at the
// clock
void vn_leaveIfGivenUp();
bool vn_isGivenUp();  // for loops that have to leave by themselves
bool vn_wasGivenUp(); // since the last time that somebody asked: for who ends the command

extern int32_t VN_busyCursor; // = 1; a setting: the cursor shows that the program works
