/*
 * Declares the two cluster dialogs, for one node and for the selection.
 */
#pragma once

struct __VN_GrafNode;

// ---- Dialogs

void VN_dialogClusterInfo(__VN_GrafNode *node);
void VN_dialogModelSetCluster();
