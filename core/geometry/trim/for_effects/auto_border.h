#pragma once

struct VN_NurbsSrf;
struct VN_trimLine;

// Prepares a surface for a further trim line: adds a loop around the whole surface if the line needs one to be cut
// from, or records in `autoBorder` that none is needed. `line` has its bounding box. keeps: the part inside the line
// stays; otherwise, it becomes a hole. Returns 0 if the line is neither inside a relevant trim nor around one, or if
// memory is short; the surface is unchanged then.
int vn_handleAutoBorder(VN_NurbsSrf *srf, bool keeps, const VN_trimLine *line);
