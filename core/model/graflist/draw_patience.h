#pragma once

// Who ends a mode with Escape isn't tired of the picture: VN_stopFunction ends a drawing once it has lasted half a second.
void vn_drawBegins();
