#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// The model that commands for deformers work on. Null: no model is selected, or several can be, with a message.
// purpose: begins that message, as in "To remove a lattice,"
__VN_GrafNode *vn_nodeToDeform(const char *purpose);
__VN_Model *vn_modelToDeform(const char *purpose);

// Warn that the selected model has no such deformer.
void vn_tellMissingLattice(bool ofBranch);
void vn_tellMissingFitting(bool onCurve);

// Save the selected model for undo before a change: its deformers, and in vn_saveBeforeFreeze also the shapes that will
// be changed. branch 1: also the shapes of all models below
void vn_saveDeformers();
void vn_saveBeforeFreeze(bool branch);
