#pragma once

struct __VN_GrafNode;

void VN_dialogModelSetCluster();                // makes clusters of tagged points
void VN_dialogClusterInfo(__VN_GrafNode *node); // chooses, renames and deletes clusters of a model
