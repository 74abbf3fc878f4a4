#pragma once

void VN_deleteAll(); // the command that empties the scene. It asks first if there is a screen
