#pragma once

// Renders the frames of VN_defaultControl into files, as its render type says, and shows nothing meanwhile. 0 done; an error
// for types that need the screen
int VN_callRender();
