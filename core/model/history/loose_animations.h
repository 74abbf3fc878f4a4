#pragma once

#include <memory>
#include <stdint.h>
#include <vector>

#include "core/database/file_name.h"

struct __VN_Elem;
struct __VN_GrafNode;
struct VN_HierAnim;

namespace history
{

// Animation files that belong to no hierarchy, with their keys. Those of hierarchies come and go with their curves
class LooseAnimations
{
  public:
    // Null if there are no such files. Files that are unchanged since `former`, which may be null, are shared with it
    static std::shared_ptr<const LooseAnimations> ofScene(const LooseAnimations *former);

    // To restore the files, first call removeOthers, then let the hierarchies lose or get their curves, then add the
    // missing ones. wanted null: none
    static void removeOthers(const LooseAnimations *wanted);
    static void addMissing(const LooseAnimations *wanted);

    bool operator==(const LooseAnimations &other) const;

  private:
    struct File {
        explicit File(const __VN_Elem *elem);
        void copyLook(const __VN_GrafNode *icon); // icon null: no view shows the file
        void add() const;

        uint64_t digest;
        vn_FileName names;
        int isNew, colour, display;
        std::shared_ptr<const VN_HierAnim> record; // with copies of the curves
    };
    static bool has(const LooseAnimations *animations, uint64_t digest);

    std::vector<File> files;
};

} // namespace history
