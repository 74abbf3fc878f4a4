#pragma once

#include "core/database/elementfile/records.h"

struct __VN_Material;
struct __VN_Model;

// A hierarchy in a model file. The record of each node contains that of its first child and that of its next sibling,
// so records are nested as deeply as a scene has models: they are read and written in a loop, not by recursion.

// Fills `top` and creates its descendants. isUpdate: gives new geometry to an existing hierarchy of the same form.
// False: the form differs or memory ran out, and the hierarchy keeps what was read. *hasEnvelopes: a node belongs to an
// envelope.
bool vn_hierarchyRead(RecordReader &in, __VN_Model *top, bool isUpdate, bool *hasEnvelopes);

// Frees a hierarchy that was just read and has no elements. Usually materials aren't freed with a model, since other
// models may use them; here they are freed, since nothing else can use them.
void vn_hierarchyDispose(__VN_Model **top);

// Frees a material from the model's own file that was never added to the scene, so that nothing else has its solid
// texture. Also frees the model's triangles; the model may be null.
void vn_readMaterialDispose(__VN_Model *model, __VN_Material *material);

struct HierarchyWriting {
    bool children, siblings; // of the top node; its descendants are always written
    bool deformed;           // writes the working geometry in the model's own space, not the stored one
    bool triangles;          // writes surfaces as triangle meshes
};

// 0: writing the geometry of a node failed.
int vn_hierarchyWrite(RecordWriter &out, __VN_Model *top, HierarchyWriting options);

// Reads or writes one field of a node by its code, except children and siblings. Only read fields that a model lacks.
void vn_modelFieldRead(RecordReader &in, int code, __VN_Model *model);
void vn_modelFieldWrite(RecordWriter &out, int code, __VN_Model *model);
int vn_roleWithoutSimulation(int role); // the role as files store it
