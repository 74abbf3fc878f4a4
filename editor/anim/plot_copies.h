#pragma once

void VN_duplicateFromAnim(float step, int instance); // selected models, range and count from VN_glbDuplic
