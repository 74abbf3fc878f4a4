#pragma once

// Goes on with a picture that an earlier render left unfinished. DONE: it is complete; NOTHING: there is none that fits,
// the frame must be rendered whole; GOING_ON: the new file is open and holds the lines that there were, and
// VN_ren.resume and resmline tell where to go on, -1 for nowhere
enum class vn_Unfinished { DONE, NOTHING, GOING_ON };
vn_Unfinished vn_resumePicture();
