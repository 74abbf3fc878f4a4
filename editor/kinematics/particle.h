#pragma once

struct __VN_Model;
struct VN_ParticleStatus;

void VN_particleAnimation(); // the command: asks for the settings and models, makes all repetitions

int vn_dialogParticle(VN_ParticleStatus *setup); // 1 accepted; -1 cancelled, and nothing has changed

// All repetitions, which show and repeat themselves as the setup says; the model that holds them. The user may stop it
// between two. Null: nothing was made
__VN_Model *vn_particleMakeAll(VN_ParticleStatus *setup);

// The user picks source, destination and particle. 1, or -1: given up, or no mesh, which the user is told
int vn_particleGetMeshes(VN_ParticleStatus *setup);
__VN_Model *vn_particlePickModel(); // null: given up
