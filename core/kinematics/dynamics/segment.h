#pragma once

#include <stdint.h>

struct VN_Fcvkey;
struct __VN_Model;
struct fcurve;

// Segments: the frames in which a chain is simulated, between transitions set by the user, and the raw keys that a
// simulation leaves.
//
// The transition curve has four keys for each segment: 0 on the frame before it, 1 on its first and on its last frame,
// 0 on the frame after it. If the last segment has no end, it continues to the last frame of the scene.

fcurve *vn_dynaTransitionCurve(__VN_Model *chain); // null: the chain has no transitions

// Whether a simulation moves the chain at this time, in seconds. False: animation, constraints and nails do, as they
// also do in segments that no run has reached yet. In the frame in which a run begins to simulate the chain, they place
// it once more
bool vn_dynaIsSimulatedAt(const __VN_Model *chain, fcurve *transitions, float time);

// Whether the run that is under way has to begin a segment of the chain now
bool vn_dynaStartsAt(const __VN_Model *chain, const fcurve *transitions, float time);

// Gets the first simulated frame, and the frame after the last, if the transitions are valid
enum vn_TransitionCheck {
    VN_TRANSITIONS_WITH_WRONG_VALUES = -2,
    VN_TRANSITIONS_INCOMPLETE, // wrong number of keys
    VN_TRANSITIONS_NONE,
    VN_TRANSITIONS_VALID
};
int vn_dynaTransitionRange(__VN_Model *chain, int *first, int *last);

// The same for all chains together. 0: none can run, with a message
enum { VN_WITH_TRANSITIONS, VN_WITHOUT_TRANSITIONS };
int vn_dynaSegmentRange(int *first, int *last, int anyFrame);

// Sets the start of a segment if the frame isn't in one, else an end. REFUSED: a message says why
enum vn_Transition { VN_TRANSITION_REFUSED, VN_TRANSITION_START, VN_TRANSITION_END };
vn_Transition vn_dynaTransitionKey(__VN_Model *chain, int frame);

// Prepare a run that starts at a frame, for which the scene must have been evaluated: of chains with a segment at this
// frame, or of all chains until they rest
void vn_prepareSegments(int frame, bool fromRest); // false: bodies start as a former simulation left them
void vn_prepareStabilizing(int frame);             // from rest
void vn_dynaRunningFlagsClear();                   // call it after a run

// Sets kineInfo to the motion that a simulation left at a frame. 0: there is none
int VN_simulatedValuesGet(__VN_Model *model, int frame);

// Removes the raw keys, but not the transitions. The chain returns to its place before the simulation, unless the user
// has moved it since in a frame before the simulation. If there are keys of the user in later frames, a key is set for
// this place, too. VN_BACK_TO_ANIMATION: also goes to the first frame of the chain's animation, and makes the chain
// kinematic
enum { VN_ONLY_REMOVE_KEYS, VN_BACK_TO_ANIMATION };
void VN_dynaSimulationDispose(__VN_Model *chain, int restore);
void vn_dynaSimulationTrim(__VN_Model *chain); // removes raw keys only outside of the chain's segments
void vn_dynaTransitionsClear(__VN_Model *chain);
// Also removes the relation with the settings of the chain
void VN_dynaTransitionCrvDispose(__VN_Model *chain);

void VN_dynaSimulationCheckExistence(__VN_Model *chain); // updates simExist

// Adds a transition to the list in the chain's record
void VN_simseginfoAddTransition(__VN_Model *chain, int frame);
// Sets the state of the transition at this frame, which is in the list already
void VN_simseginfoRecordTransition(__VN_Model *chain, int frame, int state);
