#pragma once

struct __VN_Model;

// An instance is rendered through an expansion: a copy of its master's hierarchy that borrows the geometry. While the
// scene moves, expansions follow their instances and masters. vn_traverseExpandedInstance (framestate.h) does it for the
// models that a render begins with

void VN_expandUpdateTransfo(__VN_Model *master, __VN_Model *instance, __VN_Model *expansion);
