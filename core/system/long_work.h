#pragma once

#include <exception>
#include <stdint.h>

// Work of a command that may take long. While an object of this class exists, the status line names the work, the
// cursor turns, and Escape stops it: loops call vn_throwIfStopped(), which throws then. The client of the module
// catches that and undoes what the command has done.
//
//     const vn_LongWork work("Ordering the polygons");
//     for (__VN_GrafNode *node : nodes)
//         order(node);
//
// So functions that call vn_throwIfStopped(), or functions that do, have to own what they have made (vn_MeshPtr and the
// like). They change the scene only after the last such call, or after they have saved the old state for undo.
class vn_LongWork
{
  public:
    explicit vn_LongWork(const char *what);
    ~vn_LongWork();
    vn_LongWork(const vn_LongWork &) = delete;
};

// While an object of this class exists, its work can't be stopped: an object is evaluated completely or not at all
class vn_UnstoppableWork
{
  public:
    vn_UnstoppableWork();
    ~vn_UnstoppableWork();
    vn_UnstoppableWork(const vn_UnstoppableWork &) = delete;
};

struct vn_WorkStopped : std::exception {
};

// Does nothing outside of a vn_LongWork, as in renders and the scene API, and on other threads. This is cheap: most
// calls only look at the clock
void vn_throwIfStopped();
bool vn_isWorkStopped(); // for loops that can't be left by an exception
bool vn_wasStopped(); // whether work was stopped since the last call; for the code that ends the command
bool vn_isLongWork(); // whether this thread does such work

extern int32_t VN_busyCursor; // = 1; user's setting: the cursor turns while the program works
