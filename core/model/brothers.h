#pragma once

struct __VN_Model;

// The order of models that have the same father. Scene files keep the order of the elements.

// Does nothing unless both models have the same father
void vn_modelPlaceBefore(__VN_Model *model, __VN_Model *brother);

// Brings the elements of all sons into the order of their models
void vn_orderElementsOfSons(__VN_Model *father);
