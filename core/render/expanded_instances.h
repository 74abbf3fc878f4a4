#pragma once

struct __VN_Model;

// An instance is rendered through an expansion: a copy of its master's hierarchy that borrows the geometry. While the
// scene moves, expansions follow their instances and masters. vn_traverseExpandedInstance (framestate.h) does it for the
// models that a render begins with

// A part borrows the geometry that the model shows now, if it is of the same type
void vn_followGeometry(const __VN_Model *model, __VN_Model *part);

void VN_expandUpdateTransfo(__VN_Model *master, __VN_Model *instance, __VN_Model *expansion);
