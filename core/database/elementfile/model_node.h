#pragma once

#include "core/database/elementfile/records.h"

struct __VN_Material;
struct __VN_Model;

// A hierarchy as it stands in a model file. Each node's record holds that of its first child and that of its next
// sibling, so that the depth of records grows with every model of a scene: they are walked, not called.

// Fills `top` and makes what is below it, or, with `update`, brings new geometry to a hierarchy that has the same
// form. False when the form differs or memory ran out; the hierarchy then holds what was read. *envelopes: some
// node is part of an envelope.
bool vn_hierarchyRead(RecordReader &in, __VN_Model *top, bool update, bool *envelopes);

// Frees a hierarchy that was just read and has no elements. Materials may be shared between models without anybody
// knowing it, so that the end of such a model leaves their records; here they are known to have no other user.
void vn_hierarchyDispose(__VN_Model **top);

// Frees a material of the model's own file that never entered the scene: nobody else can have its solid texture. The
// model, whose triangles go too, may be null.
void vn_readMaterialDispose(__VN_Model *model, __VN_Material *material);

struct HierarchyWriting {
    bool children, siblings; // of the top; everything below them follows
    bool deformed;           // the working geometry, in its model's own frame, in place of the stored one
    bool triangles;          // surfaces as meshes of triangles
};

// 0 when the stream failed on the geometry of a node.
int vn_hierarchyWrite(RecordWriter &out, __VN_Model *top, HierarchyWriting options);

// One field of a node by its code, but for children and siblings: into a model that doesn't have it yet, or out of one.
void vn_modelFieldRead(RecordReader &in, int code, __VN_Model *model);
void vn_modelFieldWrite(RecordWriter &out, int code, __VN_Model *model);
int vn_roleWithoutSimulation(int role); // as files have it
