#pragma once

// The clipboard for keys, which are kept until others are copied. Objects and curves are found by their names and
// types, so keys can be pasted into another scene.

void vn_dopeCopy();  // copies the keys of the zone
void vn_dopePaste(); // scales the keys to fit into the zone; a zone without frames grows to take them
