#pragma once

// Continues a picture that an earlier render has left unfinished. DONE: it is complete; NOTHING: there is no suitable
// picture, and the frame must be rendered completely; GOING_ON: the new file is open and contains the old lines.
// VN_ren.resume is set then, and resmline is the line to continue with, -1 if none is missing
enum class vn_Unfinished { DONE, NOTHING, GOING_ON };
vn_Unfinished vn_resumePicture();
