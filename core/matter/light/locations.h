#pragma once

#include <stdint.h>

#include <string>
#include <vector>

// The places that the user can choose for a sun. They are stored in Location.rsrc in the home directory; until the user
// has saved there, the file in the resource directory is read. A line is "NAME/LATITUDE/LONGITUDE", as
// "Oslo/59 55 N/10 45 E".

struct vn_Location {
    std::string name;            // at most 25 characters, without blanks at the end
    int32_t latitude, longitude; // minutes of arc, north and east positive
};

// What an angle measures: values of `isLatitude`
enum vn_SunAngle : int { VN_LONGITUDE, VN_LATITUDE };

// Reads degrees, minutes and hemisphere, as "46 49 N". 0: not understood, and *minutes stays
int vn_angleParse(const char *text, int isLatitude, int32_t *minutes);
std::string vn_angleFormat(int32_t minutes, int isLatitude); // nine characters, as "  46 49 N"

std::vector<vn_Location> vn_locationListRead(); // sorted; lines that can't be understood are left out
int vn_locationListWrite(const std::vector<vn_Location> &list); // 0: not written, and the user was told

// Adds a location, or replaces the one of the same name
void vn_locationListPut(std::vector<vn_Location> *list, const vn_Location &location);

std::string vn_locationRow(const vn_Location &location); // as lists show it
