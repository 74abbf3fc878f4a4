#pragma once

void VN_deleteAll(); // the command that empties the scene: asks first, but not without a screen
