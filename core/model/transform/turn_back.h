#pragma once

struct __VN_Model;

// A mirror that goes through the points of a surface turns it inside out: it looks outwards again
void vn_modelTurnBack(__VN_Model *model);
