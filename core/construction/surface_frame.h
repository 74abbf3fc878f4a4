#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

struct VN_UpdNode;
struct __VN_Elem;
struct __VN_Model;

// Surfaces and curves that follow other models are built in a coordinate system, their frame, and then placed by
// their own matrix. The frame is attached to the nearest common ancestor of the surface and all models that it
// follows, and moves with this ancestor. So a surface moves only once with its group. The frame keeps its place when
// a model joins or leaves a group. Commands that move several objects at once can move the frame along.

// Part of the data of the relation
struct vn_SurfaceFrame {
    int32_t isSet;    // 0: the frame is the world, even if there is a common ancestor; as in older scenes
    float home[4][4]; // the common ancestor's matrix in the frame; without one, the world's. File key "FRAME"
    int32_t isLoose;  // the frame isn't attached, although there is a common ancestor

    // Not stored. For a frame that isn't attached: the common ancestor while nothing animates it, else null
    const __VN_Model *resting;
    float rest[4][4]; // the value that `home` has once it is attached to `resting`
};

// Sets the frame of a new relation: it coincides with the world as it is now, and is attached to the common ancestor.
void vn_surfaceFrameBegin(const __VN_Elem *surface, int relation);

// For frames that aren't attached, as in older scenes: attach the frame to the common ancestor as soon as anything
// begins to animate this ancestor. Surfaces whose ancestor was animated before stay as they are. After each
// evaluation, vn_surfaceFrameNote notes the ancestors that aren't animated. Before the next evaluation and at the end
// of a command, vn_surfaceFrameAttach compares.
void vn_surfaceFrameNote(const __VN_Elem *surface, int relation);
bool vn_surfaceFrameAttach(const __VN_Elem *surface, int relation); // false: a cycle hides what is animated

// While an object of this class lives, the sources of a surface have their places in the frame instead of those in the
// world.
class vn_SourcesInFrame
{
  public:
    explicit vn_SourcesInFrame(const VN_UpdNode *surface);
    ~vn_SourcesInFrame();
    vn_SourcesInFrame(const vn_SourcesInFrame &) = delete;

  private:
    struct FormerMatrix {
        __VN_Model *model;
        float matrix[4][4];
    };
    std::vector<FormerMatrix> former;
};

// Keeps frames in place while a branch joins or leaves a hierarchy, or while its top is placed anew and its descendants
// stay.
class vn_KeepSurfaceFrames
{
  public:
    enum Members { FOLLOW, STAY };
    explicit vn_KeepSurfaceFrames(__VN_Model *branch, Members members = FOLLOW);
    ~vn_KeepSurfaceFrames();
    vn_KeepSurfaceFrames(const vn_KeepSurfaceFrames &) = delete;

  private:
    struct KeptFrame {
        const __VN_Elem *surface;
        int relation;
        const __VN_Model *group;
        float into[4][4];
    };
    std::vector<KeptFrame> frames;
    const __VN_Model *topThatMoves; // null: the descendants move along
    float before[4][4];
};

// Create it before a command moves objects of the user's choice. A surface that is moved together with its sources
// would move twice as far. If all of them move permanently in the same way, the frame moves along. Otherwise the
// surface itself isn't moved, and only follows its sources.
class vn_MoveSurfaceFrames
{
  public:
    enum Keys { STAY, MOVE }; // STAY: the next evaluation restores animated values; MOVE: the keys move, too
    explicit vn_MoveSurfaceFrames(Keys keys);

    void follow(); // after each step of the command, before an evaluation

    // A surface whose frame stays although all moved in the same way, because one of the models is animated. Null: none
    const __VN_Model *leftBehind() const { return leftSurface; }

  private:
    struct ModelPose {
        __VN_Model *model;
        VN_Vector values[3]; // scaling, rotation, translation
        float world[4][4];
    };
    struct Frame {
        const __VN_Elem *surface;
        int relation;
        vn_SurfaceFrame before;
        const __VN_Model *group; // to which the frame is attached
        const __VN_Model *next;  // to which it will be attached after it has moved along
        bool isLoose;
        bool hasFollowed; // an earlier step has moved the frame along
        float into[4][4];
        std::vector<ModelPose> made;   // the surface first, then its sources
        std::vector<ModelPose> below;  // all models below the group that can move them apart
        std::vector<ModelPose> branch; // the surface and its descendants
    };
    static ModelPose poseOf(__VN_Model *model);
    static bool isChanged(const ModelPose &before, int value);
    static bool isMoved(const ModelPose &before);
    static bool haveMovedAlike(const Frame &frame, float back[4][4]);
    bool willBeRestored(const ModelPose &before) const;
    static void putBack(const Frame &frame);

    Keys keys;
    std::vector<Frame> frames;
    const __VN_Model *leftSurface = nullptr;
};
