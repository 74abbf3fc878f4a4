#pragma once

struct __VN_Model;
struct VN_ParticleStatus;

void VN_particleAnimation(); // the command: asks for the settings and the models, and makes all repetitions

int vn_dialogParticle(VN_ParticleStatus *setup); // 1: accepted; -1: cancelled, and nothing has changed

// Makes all repetitions and their animation by the setup. Returns the model that contains them; null: nothing was made.
// The user can stop it between two repetitions
__VN_Model *vn_particleMakeAll(VN_ParticleStatus *setup);

// The user picks source, destination and particle. Returns 1, or -1 if the user cancels or picks a model of the wrong
// type
int vn_particleGetMeshes(VN_ParticleStatus *setup);
__VN_Model *vn_particlePickModel(); // null: cancelled
