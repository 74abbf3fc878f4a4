#include "core/system/hardware.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <string>

#include "core/system/event.h"

float VN_operSys = 0.0f;
int32_t VN_bitPlanes = 0, VN_olbitPlanes = 0;
int32_t VN_twoSide = 0, VN_zbuffer = 0, VN_zbufferMax = 0;
int32_t VN_screenRes = 0;
int32_t VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
int32_t VN_irisf = 1, VN_appf = 12, VN_logof = 2;

int64_t VN_getphysmem()
{
    const int64_t pages = sysconf(_SC_PHYS_PAGES);
    const int64_t size = sysconf(_SC_PAGESIZE);
    constexpr int64_t ifUnknown = 16 << 20;
    return pages > 0 && size > 0 ? pages * size : ifUnknown;
}

// The lowest limit of a control group and those above it. In a container the path may be that of the host machine; then
// the root has the limit.
static int64_t limitOfGroup(const std::string &folder, std::string group, const char *file)
{
    int64_t least = INT64_MAX, limit;
    for (;;) {
        // The text "max" means no limit, and isn't read as a number
        if (std::ifstream(folder + group + "/" + file) >> limit)
            least = std::min(least, limit);
        if (group.empty())
            return least;
        group.resize(group.find_last_of('/') == std::string::npos ? 0 : group.find_last_of('/'));
    }
}

int64_t vn_usableMemory()
{
    int64_t bytes = VN_getphysmem();
    for (const auto resource : {RLIMIT_AS, RLIMIT_DATA}) {
        rlimit limit;
        if (getrlimit(resource, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY)
            bytes = std::min(bytes, int64_t(limit.rlim_cur));
    }

    // Lines are "number:controllers:path". The line of the unified hierarchy (cgroup v2) has no controllers.
    std::ifstream groups("/proc/self/cgroup");
    for (std::string line; std::getline(groups, line);) {
        const size_t first = line.find(':'), second = line.find(':', first + 1);
        if (second == std::string::npos)
            continue;
        const std::string controllers = line.substr(first + 1, second - first - 1);
        const std::string path = line.substr(second + 1);
        if (controllers.empty())
            bytes = std::min(bytes, limitOfGroup("/sys/fs/cgroup", path, "memory.max"));
        else if (controllers == "memory")
            bytes = std::min(bytes, limitOfGroup("/sys/fs/cgroup/memory", path, "memory.limit_in_bytes"));
    }
    return bytes;
}

int32_t VN_sysid = 0;
