#pragma once

struct __VN_Model;

// The order of models that have one father. Files follow that of their elements.

// Nothing unless both have one father
void vn_modelPlaceBefore(__VN_Model *model, __VN_Model *brother);

// Brings the elements of all sons into the order of the models
void vn_orderSonsOfElement(__VN_Model *father);
