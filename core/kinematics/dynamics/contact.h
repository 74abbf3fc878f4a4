#pragma once

#include "core/kinematics/dynamics/shape.h"

struct __VN_DynaConstrInfo;

// Bodies that touch: impulses hold them apart, let them bounce and rub. All contacts of the scene are solved together, step by
// step, by sequential impulses; each step begins with those of the one before, which makes piles stand still.

struct vn_Side {
    vn_Mover *mover = nullptr;
    vn_Chain *chain = nullptr; // null: nothing here moves it
    int body = 0;              // in the chain
    const vn_Shape *shape = nullptr;
};

struct vn_ContactPoint {
    vn_Touch touch = {};
    VN_Dvector own = {0, 0, 0}; // the point in the first side's axes, by which the next step knows it again
    VN_Dvector tangent[2] = {};
    double normalMass = 0, tangentMass[2] = {}; // impulse that gives it speed 1; 0: it can't move that way
    double friction = 0, slid = 0;              // and how fast it slid at the end of the last step
    double approach = 0; // speed before the step's impulses, below 0: towards each other
    double normalImpulse = 0, tangentImpulse[2] = {}, strongest = 0;
    VN_Dvector carried = {0, 0, 0}; // impulse with which the next step begins; none after a bounce
};

// Two things that may touch. Mover, shapes and chains stay where they are
struct vn_BodyContact {
    vn_Side a, b;
    double elasticity = 0, stickFriction = 0, slideFriction = 0, rollFriction = 0;
    __VN_DynaConstrInfo *entry = nullptr; // of the obstacle: takes the impulses from frame to frame
    std::vector<vn_ContactPoint> points;
};

// Those that can meet each other soon
using vn_NearContacts = std::vector<vn_BodyContact *>;

// The part of a step after the forces and before the bodies move, and what comes after it
void vn_contactsFind(const vn_NearContacts &contacts, double step, double gravity);
void vn_contactsSolve(const vn_NearContacts &contacts, double step, double gravity);
void vn_contactsBounce(const vn_NearContacts &contacts, double step, double gravity);

// From the entry at the start of a frame, and added to it at its end
void vn_contactRemember(vn_BodyContact &contact);
void vn_contactRecord(const vn_BodyContact &contact);
