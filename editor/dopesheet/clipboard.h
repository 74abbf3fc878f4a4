#pragma once

// Keys on their way from one place to another. They are kept until others are copied; objects and curves go by their
// names and types, so they may come from another scene.

void vn_dopeCopy();  // those of the zone
void vn_dopePaste(); // scaled into the zone; one without frames grows to take them
