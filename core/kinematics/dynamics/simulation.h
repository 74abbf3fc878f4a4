#pragma once

#include "core/kinematics/dynamics/articulated.h"
#include "core/kinematics/dynamics/body.h"

struct __VN_DynaConstrInfo;

// One frame of a simulation. All chains that are due go through its steps together, so that they can push each other.

// A piece of a body's surface, for the wind
struct vn_Patch {
    VN_Dvector centre, normal; // in the body's axes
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

int vn_simulationStopped(); // the right mouse button or Escape is down

// Frame by frame; 0: the user stopped it, and the models stand where it was
int vn_simulateTogether(const std::vector<__VN_Model *> &chains, double duration);
