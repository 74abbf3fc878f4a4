#pragma once

struct __VN_Grafport;

void vn_dialogLayout(__VN_Grafport *view); // view settings

void VN_ghostSetDefault(__VN_Grafport *view);
void vn_ghostRelease(__VN_Grafport *view); // out of GHOST: frees its frames
