#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

struct VN_UpdNode;
struct __VN_Elem;
struct __VN_Model;

// What follows curves or a surface is made from them in a frame, and then placed by its own matrix. The frame hangs on the
// nearest model that all of them hang on, and goes where that goes, with the axis of a revolution: a group moves them once.
// Whoever joins or leaves a group lets the frame stand where it is. Commands that move many objects at once take it along.

// In the data of its relation
struct vn_SurfaceFrame {
    int32_t
        isSet; // 0: the world, whatever it hangs on. So it is in films that were made before there were frames
    float home[4][4]; // where that model stands in the frame, or the world if there is none. Key "FRAME"
    int32_t isLoose;  // it hangs on nothing, though there is such a model

    // Not in files, of a frame that hangs on nothing: that model while nothing moves it, or null
    const __VN_Model *resting;
    float rest[4][4]; // `home`, if it hung on that
};

// A new relation: the frame is the world as all stand now
void vn_surfaceFrameBegin(const __VN_Elem *surface, int relation);

// Surfaces of older scenes go along with their group from when something begins to move it, by whatever command. Those of a
// group that moved before stay as they are. Each evaluation notes who rests, the next one and the end of a command compare
void vn_surfaceFrameNote(const __VN_Elem *surface, int relation);
bool vn_surfaceFrameHang(const __VN_Elem *surface, int relation); // false: a cycle hides who moves, for all

// While a surface is made, its sources stand in the world as they do in the frame.
class vn_SourcesInFrame
{
  public:
    explicit vn_SourcesInFrame(const VN_UpdNode *surface);
    ~vn_SourcesInFrame();
    vn_SourcesInFrame(const vn_SourcesInFrame &) = delete;

  private:
    struct Placed {
        __VN_Model *model;
        float matrix[4][4];
    };
    std::vector<Placed> former;
};

// While a branch joins a hierarchy or leaves it, or its top is placed anew and all below stays where it is
class vn_FramesStay
{
  public:
    enum Members { FOLLOW, STAY };
    explicit vn_FramesStay(__VN_Model *branch, Members members = FOLLOW);
    ~vn_FramesStay();
    vn_FramesStay(const vn_FramesStay &) = delete;

  private:
    struct Held {
        const __VN_Elem *surface;
        int relation;
        const __VN_Model *group;
        float into[4][4];
    };
    std::vector<Held> frames;
    const __VN_Model *left; // null: it takes all along
    float before[4][4];
};

// From before a command moves objects of the user's choice. A surface that is moved with all that it is made from would go
// twice as far. Where all go the same way for good, the frame goes along. Else the surface itself stays, and follows the others
class vn_FramesAlong
{
  public:
    enum Keys { STAY, MOVE }; // the next evaluation takes back what has keys; or the keys have moved, too
    explicit vn_FramesAlong(Keys keys);

    void follow(); // after each step of the command, before anything is evaluated

    // One whose frame stays though all go the same way, since something of them is animated. Null: none
    const __VN_Model *leftBehind() const { return left; }

  private:
    struct Place {
        __VN_Model *model;
        VN_Vector values[3]; // scaling, rotation, translation
        float world[4][4];
    };
    struct Frame {
        const __VN_Elem *surface;
        int relation;
        vn_SurfaceFrame before;
        const __VN_Model *group; // that it hangs on
        const __VN_Model *next;  // and will, once it goes along
        bool isLoose;
        bool isTaken; // along, by an earlier step
        float into[4][4];
        std::vector<Place> made;   // the surface first, then what it is made from
        std::vector<Place> below;  // all that can move them apart from the group
        std::vector<Place> branch; // the surface with its parts
    };
    static Place placeOf(__VN_Model *model);
    static bool isChanged(const Place &before, int value);
    static bool isMoved(const Place &before);
    static bool goAlike(const Frame &frame, float back[4][4]);
    bool isTakenBack(const Place &before) const;
    static void putBack(const Frame &frame);

    Keys keys;
    std::vector<Frame> frames;
    const __VN_Model *left = nullptr;
};
