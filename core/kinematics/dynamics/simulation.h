#pragma once

#include "core/kinematics/dynamics/articulated.h"
#include "core/kinematics/dynamics/body.h"

struct __VN_DynaConstrInfo;

// Simulates a frame. All chains take each step together, so that they can push each other.
//
// - A run evaluates the scene frame by frame (command.cpp). When all animated objects of a frame are in place, the
//   chains that are due are simulated together, in 30 to 50 steps (drive.cpp). Bodies that can't reach each other are
//   simulated in parallel. Animated obstacles move evenly to their place in the next frame, and carry along the bodies
//   that rest on them.
// - Each step adds up the forces (acting.cpp). It finds the obstacles that a body touches (contact_detection.cpp, with
//   its surface overlap.cpp), and whether the body hits them or rests on them (contact_state.cpp). Bodies bounce off
//   (contact_impact.cpp) or are held (contact_support.cpp). Trees of joints respond to all forces together
//   (articulated.cpp).
// - The results are saved as keys.

// A flat piece of a body's surface, on which wind acts: a triangle or a rectangle, in the body's axes
struct vn_Patch {
    std::vector<VN_Dvector> corners;
    VN_Dvector centre, normal;
    double area;
};

// A body with everything that acts on it
struct vn_ActedBody {
    vn_Chain *chain = nullptr;
    int index = 0;
    VN_Dvector gravity = {0, 0, 0};
    std::vector<vn_Patch> patches;             // empty if there is no wind
    std::vector<__VN_DynaConstrInfo *> forces; // entries of the body and of its chain

    vn_Body &body() const { return chain->bodies[index]; }
};

// Read a chain from the models and from their state after the last frame, and write it back
vn_Chain vn_chainFromModels(__VN_Model *model, double duration);
void vn_chainToModels(const vn_Chain &chain);

// Collects everything that acts on a body
vn_ActedBody vn_actedBody(vn_Chain &chain, int index);

// Computes the forces for a step: gravity, forces, wind and fans. Nails act by impulses afterwards, in vn_holdNails
void vn_gatherForces(vn_ActedBody &acted);
void vn_holdNails(vn_ActedBody &acted, double step);

// Adds forces of obstacles to all bodies of a chain. Supports also change velocities
void vn_addObstacleForces(vn_Chain &chain, double step);

// An obstacle or a nail that animation moves during the frame
struct vn_MovingObstacle {
    __VN_Model *model;
    VN_Vector offset;  // of its origin during the frame, in the world
    VN_Vector turning; // rotation during the frame in radians, about its own axes
};

void vn_simulationBegins();
bool vn_simulationStopped(); // whether the user has stopped it since then, by the right mouse button or Escape

// Simulates one frame. False: the user stopped it, and the models stay where they were at that moment. Obstacles that
// aren't listed don't move, or move with a body
bool vn_simulateTogether(const std::vector<__VN_Model *> &chains, double duration,
                         const std::vector<vn_MovingObstacle> &obstacles = {});
