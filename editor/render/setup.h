#pragma once

void vn_dialogRender(); // the render setup; edits VN_defaultControl and can start the render
