#pragma once

struct VN_NurbsSrf;
struct VN_trimLine;

// Before a new trim line joins the trims of a surface: gives it a loop round all of it if the line needs one to cut from, or
// notes that it does without. `keeps`: what the line surrounds stays; else it is a hole. The line has its box.
// 0 = it neither lies in a trim that matters nor round one, or there is no memory; the surface is as it was
int vn_handleAutoBorder(VN_NurbsSrf *srf, bool keeps, const VN_trimLine *line);
