#pragma once

void vn_dialogRender(); // the render setup, VN_defaultControl; may start the render
