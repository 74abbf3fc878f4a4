#pragma once

#include "core/kinematics/dynamics/articulated.h"
#include "core/kinematics/dynamics/body.h"

struct __VN_DynaConstrInfo;

// One frame of a simulation. All chains that are due go through its steps together, so that they can push each other.

// A flat piece of a body's surface, for the wind; a triangle or a rectangle, in the body's axes
struct vn_Patch {
    std::vector<VN_Dvector> corners;
    VN_Dvector centre, normal;
    double area;
};

struct vn_ActedBody {
    vn_Chain *chain = nullptr;
    int index = 0;
    VN_Dvector gravity = {0, 0, 0};
    std::vector<vn_Patch> patches;             // only where the wind blows
    std::vector<__VN_DynaConstrInfo *> forces; // for it alone, and for its chain

    vn_Body &body() const { return chain->bodies[index]; }
};

// From the models and from where the last frame left them, and back
vn_Chain vn_chainBegin(__VN_Model *model, double duration);
void vn_chainEnd(const vn_Chain &chain);

// With all that acts on it
vn_ActedBody vn_actedBody(vn_Chain &chain, int index);

// Forces of a step: gravity, forces, wind and fans. Nails hold by impulses, after them
void vn_gatherForces(vn_ActedBody &acted);
void vn_holdNails(vn_ActedBody &acted, double step);

// Adds what obstacles answer to the forces of all bodies of the chain; those of a support change velocities, too
void vn_meetObstacles(vn_Chain &chain, double step);

// An obstacle that animation moves while the frame lasts
struct vn_MovingObstacle {
    __VN_Model *model;
    VN_Vector way;     // of its origin, in the world
    VN_Vector turning; // radians, about its own axes
};

int vn_simulationStopped(); // the right mouse button or Escape is down

// Frame by frame; 0: the user stopped it, and the models stand where it was. Obstacles that aren't listed stand still, or
// move with a body
int vn_simulateTogether(const std::vector<__VN_Model *> &chains, double duration,
                        const std::vector<vn_MovingObstacle> &obstacles = {});
