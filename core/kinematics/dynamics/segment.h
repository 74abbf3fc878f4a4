#pragma once

#include <stdint.h>

struct VN_Fcvkey;
struct __VN_Model;
struct fcurve;

// When a chain is simulated, and what a simulation leaves: segments, between transitions of the user, and raw keys.
//
// The transition curve has four keys for each segment: 0 on the frame before it, 1 on its first and on its last frame, 0 on
// the frame behind. A last segment without end goes on to the scene's last frame.

fcurve *vn_dynaTransitionCurve(__VN_Model *chain); // null: it was never given a transition

// The first simulated frame and the one behind the last: 1; 0 no keys, -1 wrong number of keys, -2 wrong values
int vn_dynaTransitionRange(__VN_Model *chain, int *first, int *last);

// Of all chains together; 0: none can run, and the user knows why. anyFrame 1: transitions don't matter
int vn_dynaSegmentRange(int *first, int *last, int anyFrame);

// A start where the chain is kinematic at the moment, else an end. Refused: the user knows why
enum vn_Transition { VN_TRANSITION_REFUSED, VN_TRANSITION_START, VN_TRANSITION_END };
vn_Transition vn_dynaTransitionKey(__VN_Model *chain, int frame);

// Before a run that starts at that frame, for which the scene was evaluated. reset 1: all starts from rest, also where a
// former simulation left it in motion
void vn_dynaSimulationSetup(int frame, int segment, int reset);
void vn_dynaRunningFlagsClear(); // after a run

// How a simulation left the model at that frame goes into its kineInfo; 0: none did
int VN_simulatedValuesGet(__VN_Model *model, int frame);

// Takes the raw keys away; the transitions stay. The chain is back where the simulation found it, or where the user has put it
// since: he does so in a frame before it. Where keys of his stay in later frames, that place gets one, too. restore 1: the scene
// goes to the first frame of the chain's animation, and the chain is kinematic again
void VN_dynaSimulationDispose(__VN_Model *chain, int restore);
void vn_dynaSimulationTrim(__VN_Model *chain); // only those that lie in none of its segments any more
void vn_dynaTransitionsClear(__VN_Model *chain);
void VN_dynaTransitionCrvDispose(
    __VN_Model *chain); // and the relation that keeps its settings: it is none any more

void VN_dynaSimulationCheckExistence(__VN_Model *chain); // sets simExist

// The list of transitions in the chain's record
void VN_simseginfoAddTransition(__VN_Model *chain, int frame);
void VN_simseginfoRecordTransition(__VN_Model *chain, int frame, int state);
