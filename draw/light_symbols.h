#pragma once

struct light;

void VN_drawInfLight(light *light);    // symbol in GL, current colour
void VN_drawSun(light *light);         // symbol in GL, current colour
