#pragma once

#include <stdint.h>

#include <string>
#include <vector>

// The places from which the user chooses where a sun shines: Location.rsrc in the home directory, and until something
// was saved there, the one in the resource directory. A line is "NAME/LATITUDE/LONGITUDE", as "Oslo/59 55 N/10 45 E".

struct vn_Location {
    std::string name;            // at most 25 characters, without blanks at the end
    int32_t latitude, longitude; // minutes of arc, north and east positive
};

// "46 49 N": degrees, minutes, hemisphere; 0 not understood, minutes as they were
int vn_angleParse(const char *text, int isLatitude, int32_t *minutes);
std::string vn_angleFormat(int32_t minutes, int isLatitude); // nine characters, as "  46 49 N"

std::vector<vn_Location> vn_locationListRead(); // sorted; lines that make no sense are left out
int vn_locationListWrite(const std::vector<vn_Location> &list); // 0 not written: the user is told
void vn_locationListPut(std::vector<vn_Location> *list, const vn_Location &location); // in place of its name
std::string vn_locationRow(const vn_Location &location);                              // as lists show it
