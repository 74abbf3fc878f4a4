#pragma once

struct __VN_Model;
struct light;

void VN_modelDraw(__VN_Model *model, int withBrothers); // in GL

void VN_lightDrawWire(light *source, int interest); // interest 1: a spot light's interest instead
