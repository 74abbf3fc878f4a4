#pragma once

struct __VN_Model;

// An instance is rendered through an expansion: a copy of its master's hierarchy that borrows the geometry. When the
// scene moves, expansions must follow their instances and masters. vn_traverseExpandedInstance (frame.h) does this for
// the models of a render

// Lets a part of an expansion borrow the geometry that `model` shows now, if it has the same type
void vn_borrowGeometry(const __VN_Model *model, __VN_Model *part);

void VN_expandUpdateTransfo(__VN_Model *master, __VN_Model *instance, __VN_Model *expansion);
