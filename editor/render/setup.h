#pragma once

void vn_dialogRender(); // set-up dialog, may start the render
